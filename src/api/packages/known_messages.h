#pragma once

#include <set>
#include <string>
#include <utility>

#include <boost/filesystem/path.hpp>

namespace Dunex::Engine {

/// Class and id of messages.
using KnownMessages = std::set<std::pair<std::string, std::string>>;

/// Sum and length of the content, with which a gzip file ends; empty when they cannot be read.
std::string IdentityOf(const boost::filesystem::path& package);

/// Those that the site had and had not deleted, whatever their catalogue, when it first tried to import the
/// package. A note in its data folder says so: an import that was interrupted may have brought half of it.
KnownMessages MessagesKnownBefore(const boost::filesystem::path& package);

/// The package has arrived, or something else is imported.
void ForgetKnownMessages();

}  // namespace Dunex::Engine
