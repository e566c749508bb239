#include "zireru4/store/import_order.h"

#include <algorithm>
#include <sstream>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "zireru4/store/baseline_lock.h"
#include "zireru4/store/kept_schemas.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

/// Names come out of schemas.
std::string OneWord(std::string_view name) {
    std::string word(name);
    std::ranges::replace_if(
        word, [](char c) { return static_cast<unsigned char>(c) < ' '; }, ' ');
    return word;
}

ListedImport ReadLine(const std::string& line) {
    ListedImport import;
    std::istringstream words(line);
    std::getline(words, import.folder, '\t');
    std::getline(words, import.schemaSet, '\t');
    for (std::string message; std::getline(words, message, '\t');) import.messages.push_back(message);
    return import;
}

}  // namespace

std::vector<ListedImport> ReadImportOrder(const fs::path& baselineFolder) {
    std::vector<ListedImport> imports;
    const fs::path file = baselineFolder / kImportOrderFile;
    const auto store =
        MappedStore::Open<SchemaData>(AcceptedStore(baselineFolder), MappedStore::Access::Read);
    const auto* const baseline = store ? store->FindRoot<SchemaData>() : nullptr;
    if (baseline || fs::exists(file)) {
        std::istringstream lines(baseline ? ImportOrderText(*baseline) : ReadFileContents(file));
        for (std::string line; std::getline(lines, line);) imports.push_back(ReadLine(line));
        std::erase_if(imports, [](const ListedImport& import) { return !IsPlainFileName(import.folder); });
        return imports;
    }
    for (const fs::path& folder : ListFolders(baselineFolder)) {
        const std::string name = folder.filename().string();
        if (KeepsSchemas(folder)) imports.push_back({name, name, {}});
    }
    return imports;
}

std::string ImportOrderText(const SchemaData& baseline) {
    std::string text;
    for (const ImportData& import : baseline.imports) {
        text += OneWord(import.folder) + "\t" + OneWord(import.schemaSet);
        for (const Text& message : import.messages) text += "\t" + OneWord(message);
        text += "\n";
    }
    return text;
}

void UpdateImportOrder(const fs::path& baselineFolder) try {
    const fs::path file = baselineFolder / kImportOrderFile;
    std::string text;
    const auto isInStep = [&] {
        const auto store = OpenStore<SchemaData>(AcceptedStore(baselineFolder));
        if (store) text = ImportOrderText(*store->FindRoot<SchemaData>());
        return !store || (fs::exists(file) && ReadFileContents(file) == text);
    };
    if (isInStep()) return;
    const BaselineRight update = RightToUpdate(baselineFolder);  // nobody accepts something just now
    if (!isInStep()) WriteWholeFile(file, text);
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "Cannot write the order of imports: %s", failure.what());
}

bool IsImportOrderEmpty(const fs::path& baselineFolder) {
    return fs::exists(baselineFolder / kImportOrderFile) && fs::is_empty(baselineFolder / kImportOrderFile);
}

}  // namespace Zireru4
