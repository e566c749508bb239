#pragma once

#include <string>
#include <vector>

#include <boost/filesystem/path.hpp>

#include "zireru4/store/records.h"

// The list of imports in a store, once more as text: "import_order.txt" beside it, and in packages. Engines
// that cannot read the store import by it. A line for each import, the last one last: its folder, its schema
// set and its messages, with tabs between them.

namespace Zireru4 {

inline constexpr char kImportOrderFile[] = "import_order.txt";

struct ListedImport {
    std::string folder, schemaSet;
    std::vector<std::string> messages;
};

/// What counts: as the store says, whichever engine has written it, else as the text does. Without both all
/// folders that keep schemas, by their names.
std::vector<ListedImport> ReadImportOrder(const boost::filesystem::path& baselineFolder);

std::string ImportOrderText(const SchemaData& baseline);

/// Brings the text in step with the store: who was killed behind an acceptance has left that of the one
/// before. A failure is logged, and the next start tries again. An account that may not write can work, too.
void UpdateImportOrder(const boost::filesystem::path& baselineFolder);

/// Whether the text says that nothing counts any more.
bool IsImportOrderEmpty(const boost::filesystem::path& baselineFolder);

}  // namespace Zireru4
