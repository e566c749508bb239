#include "zireru4/store/import_order.h"

#include <algorithm>
#include <iterator>
#include <sstream>
#include <string>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

// A folder name on each line, the latest import last.
constexpr char kAccepted[] = "import_order.txt", kWaiting[] = "import_order.unc2";

std::vector<std::string> ReadNames(const fs::path& file) {
    std::vector<std::string> names;
    if (!fs::exists(file)) return names;
    std::istringstream lines(ReadFileContents(file));
    for (std::string name; std::getline(lines, name);) names.push_back(name);
    return names;
}

std::vector<fs::path> FoldersAsIn(const fs::path& file) {
    const std::vector<std::string> names = ReadNames(file);
    std::vector<fs::path> folders = ListFolders(file.parent_path());
    std::ranges::stable_sort(folders, {}, [&](const fs::path& folder) {
        const auto place = std::ranges::find(names, folder.filename().string());
        return place == names.end() ? 0 : place - names.begin() + 1;
    });
    return folders;
}

void Write(const fs::path& baselineFolder, const std::vector<fs::path>& folders) {
    std::string text;
    for (const fs::path& folder : folders) text += folder.filename().string() + "\n";
    WriteWholeFile(baselineFolder / kWaiting, text);
}

}  // namespace

std::vector<fs::path> FoldersInImportOrder(const fs::path& baselineFolder) {
    return FoldersAsIn(baselineFolder / (fs::exists(baselineFolder / kWaiting) ? kWaiting : kAccepted));
}

void StageImportOrder(const fs::path& standardFolder) {
    std::vector<fs::path> folders = FoldersInImportOrder(standardFolder.parent_path());
    std::erase(folders, standardFolder);
    folders.push_back(standardFolder);
    Write(standardFolder.parent_path(), folders);
}

void StageImportOrder(const fs::path& baselineFolder, const std::set<fs::path>& standardFolders) {
    const auto isNew = [&](const fs::path& folder) { return standardFolders.contains(folder); };
    std::vector<fs::path> folders = FoldersAsIn(baselineFolder / kAccepted);
    std::erase_if(folders, isNew);
    std::ranges::copy_if(FoldersInImportOrder(baselineFolder), std::back_inserter(folders), isNew);
    Write(baselineFolder, folders);
}

void AcceptImportOrder(const fs::path& baselineFolder) {
    if (fs::exists(baselineFolder / kWaiting)) {
        ReplaceFile(baselineFolder / kWaiting, baselineFolder / kAccepted);
    }
}

}  // namespace Zireru4
