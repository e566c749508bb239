#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <boost/filesystem/path.hpp>

/// The folder in which all legacy catalogues lie, and what there is beside their stores:
///
///     <root>/zoro.lock
///     <root>/2024061501/catalogue.store     the definitions
///                       settings.store      what hosts have changed
///                       lmcver.txt          "17 1": a version, and the state of the catalogue
///                       backup/             the mission file
///                       HARBOR/msg/…        help pages, and the lists "spHtml.tmp", "fpHtml.tmp"
///     <root>/.import/                       while an import or a removal works
namespace Legacy {

using Path = boost::filesystem::path;

/// The back-end names the folder when it is made. Catalogues that are open from another one are closed.
void SetRootFolder(const Path& folder);
const Path& RootFolder();

/// As the folders are named: texts of identifiers are cut at 10 bytes.
std::string FolderNameOf(std::string_view catalogueId);
/// Whether a catalogue may have the id: it is the name of a folder.
bool IsCatalogueId(std::string_view id);
/// Its name may lack the century: "24061501" for 2024061501. Empty when there is none.
Path FindCatalogueFolder(std::string_view id);
/// For who replaces or removes it: that one only when it does not hold another catalogue, which has just this
/// name for its id. Else the one that is named by the whole id, whether there is such a folder or not.
Path OwnFolderOf(std::string_view id);

enum class CatalogueState { Waiting = 0, Available = 1, SetAside = 2, Deleted = 3 };

/// What "lmcver.txt" says.
struct CatalogueVersion {
    int version = 0;  ///< 17 in all catalogues that can be used
    CatalogueState state = CatalogueState::Available;
};

/// None when the folder has no such file.
std::optional<CatalogueVersion> ReadCatalogueVersion(const Path& catalogueFolder);
/// Throws when the file cannot be written.
void WriteCatalogueState(const Path& catalogueFolder, CatalogueState state);

struct ListedCatalogue {
    std::string id;
    CatalogueState state;
};

/// In the order of their folders. Those of another version cost a line in the log. While the root folder
/// cannot be read, those that were there before; throws when it never could.
std::vector<ListedCatalogue> ListCatalogues();
/// For questions about messages: none where that throws, which costs a line in the log.
std::vector<ListedCatalogue> ListReadableCatalogues();

}  // namespace Legacy
