#pragma once

#include <boost/filesystem/path.hpp>

#include "store/mapped_store.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {

// Each reads one schema file into the standard that `store` holds. The order is that below, since each file
// refers to the ones before. The first refusal ends the import with an exception.

void ImportElementalFields(const boost::filesystem::path& file, MappedStore& store);
void ImportCompositeFields(const boost::filesystem::path& file, MappedStore& store);
void ImportSets(const boost::filesystem::path& file, MappedStore& store);
void ImportMessages(const boost::filesystem::path& file, MappedStore& store);

}  // namespace Zireru4
