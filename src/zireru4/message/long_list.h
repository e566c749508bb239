#pragma once

#include <boost/container/deque.hpp>

namespace Zireru4 {

/// A std::deque that takes its memory in larger pieces. Reading a message fills several of them, whose small
/// pieces were a third of all requests for memory.
template <class T>
using LongList =
    boost::container::deque<T, void, boost::container::deque_options_t<boost::container::block_bytes<4096>>>;

}  // namespace Zireru4
