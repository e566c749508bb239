#include "api/packages/known_messages.h"

#include <fstream>
#include <sstream>

#include <boost/algorithm/hex.hpp>
#include <boost/filesystem/operations.hpp>

#include "api/dispatch/dispatcher.h"
#include "api/plain/record_state.h"
#include "runtime/configuration.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace fs = boost::filesystem;

namespace Dunex::Engine {

namespace {

/// Its first line names the package, each other one a message.
fs::path Note() {
    return GetConfigPath(GetConfiguration(), ConfigKeys::kZoltData, "") / "known_before_import.txt";
}

KnownMessages MessagesOfSite() {
    KnownMessages known;
    Dispatcher::Call()->Standards().OpenInstalled();
    const auto catalogues = Dispatcher::Call()->GetAllZoroList();
    for (const auto& catalogue : catalogues.result) {
        for (const auto& message : catalogue->messages) {
            if (message->state != static_cast<int>(RecordState::Deleted))
                known.emplace(message->className, message->mtfId);
        }
    }
    return known;
}

}  // namespace

std::string IdentityOf(const fs::path& package) {
    std::string end(8, '\0');
    std::ifstream file(package.string(), std::ios::binary);
    file.seekg(-8, std::ios::end).read(end.data(), 8);
    return file ? boost::algorithm::hex(end) : "";
}

KnownMessages MessagesKnownBefore(const fs::path& package) try {
    KnownMessages known;
    const std::string identity = IdentityOf(package);
    if (fs::exists(Note())) {
        std::istringstream note(ReadFileContents(Note()));
        std::string line, id;
        if (std::getline(note, line) && line == identity) {
            while (std::getline(note, line, '\t') && std::getline(note, id)) known.emplace(line, id);
            return known;
        }
    }
    known = MessagesOfSite();
    std::string text = identity + "\n";
    for (const auto& [className, id] : known) text += className + "\t" + id + "\n";
    fs::create_directories(Note().parent_path());
    WriteWholeFileForHost(Note(), text);
    return known;
} catch (const std::exception& failure) {  // an account that may not write there can import all the same
    Log_WriteAt(Here(), "Cannot note which messages are known: %s", failure.what());
    return MessagesOfSite();
}

void ForgetKnownMessages() {
    boost::system::error_code ignored;  // it will be found to be that of another package
    fs::remove(Note(), ignored);
}

}  // namespace Dunex::Engine
