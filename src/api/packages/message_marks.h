#pragma once

#include <string>
#include <vector>

#include <boost/filesystem/path.hpp>

#include <dunex/results.h>

#include "api/packages/known_messages.h"

// What a site says of its messages, in the file "unused templates.xml" of a package: whether they may be used
// to create new ones, and which are deleted.

namespace Dunex::Engine {

/// Writes the marks of the messages that are named as zoroId + ":" + mtfId + className, or of all for none.
/// What else an exported legacy catalogue has is marked, too: active messages as deleted.
void ExportMessageMarks(const boost::filesystem::path& file, const std::vector<std::string>& messages,
                        const std::vector<std::string>& exportedCatalogues);

/// Gives the messages of the imported catalogues their marks, also in `imported`: a host may save this list.
/// Known ones are not deleted. Throws when the marks cannot be saved.
void ImportMessageMarks(const boost::filesystem::path& file, CatalogueList& imported,
                        const KnownMessages& known);

}  // namespace Dunex::Engine
