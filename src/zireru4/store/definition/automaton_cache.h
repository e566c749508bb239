#pragma once

#include <map>
#include <memory>

#include "zireru4/store/definition/message_automata.h"

namespace Zireru4::Definition {

/// The automata that this process has built. Each lives until the store of its message format is closed.
class AutomatonCache {
public:
    static AutomatonCache& Instance();

    const MessageAutomata& Get(const MessageFormat& format);  ///< built on first use
    /// An Index(format), made on first use; there is one type of it. It goes with the automaton.
    template <class Index> const Index& Get(const MessageFormat& format) {
        std::shared_ptr<const void>& index = indexes_[&format];
        if (!index) index = std::make_shared<const Index>(format);
        return *static_cast<const Index*>(index.get());
    }
    void Forget(const void* begin, const void* end);  ///< all formats between the two addresses

private:
    std::map<const MessageFormat*, std::unique_ptr<MessageAutomata>> automata_;
    std::map<const MessageFormat*, std::shared_ptr<const void>> indexes_;
};

}  // namespace Zireru4::Definition
