#include "runtime/temporary_directory.h"

#include <string>

#include <boost/filesystem/operations.hpp>
#include <boost/uuid/random_generator.hpp>
#include <boost/uuid/uuid_io.hpp>
#include <dunex/internal_exception.h>

#include "runtime/platform/folders.h"

namespace fs = boost::filesystem;

namespace {

constexpr char kOurs[] = ".dunex-temporary";

void RemoveLeftovers(const fs::path& temporary) try {
    for (const std::string& name : ListFolder(temporary)) {
        if (!name.ends_with(kOurs)) continue;
        boost::system::error_code ignored;  // the next one tries again
        if (const FolderLock lock(temporary / name); lock) fs::remove_all(temporary / name, ignored);
    }
} catch (const ZOLT::IOException&) {  // some systems let nobody list that folder
}

}  // namespace

/// Gets the name by which leftovers are known when it is locked.
TemporaryDirectory::TemporaryDirectory() {
    const fs::path temporary = fs::temp_directory_path();
    RemoveLeftovers(temporary);
    const std::string name = to_string(boost::uuids::random_generator()());
    MakePrivateFolder(temporary / name);  // the folder of temporary files is open to everybody
    lock_.emplace(temporary / name);
    path_ = temporary / (name + kOurs);
    fs::rename(temporary / name, path_);
}

TemporaryDirectory::~TemporaryDirectory() {
    boost::system::error_code ignored;
    fs::remove_all(path_, ignored);
}
