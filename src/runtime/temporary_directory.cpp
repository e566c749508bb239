#include "runtime/temporary_directory.h"

#include <boost/filesystem/operations.hpp>
#include <boost/uuid/random_generator.hpp>
#include <boost/uuid/uuid_io.hpp>

namespace fs = boost::filesystem;

TemporaryDirectory::TemporaryDirectory()
    : path_(fs::temp_directory_path() / to_string(boost::uuids::random_generator()())) {
    fs::create_directory(path_);
    fs::permissions(path_, fs::owner_all);  // The folder of temporary files is open to everybody.
}

TemporaryDirectory::~TemporaryDirectory() {
    boost::system::error_code ignored;
    fs::remove_all(path_, ignored);
}
