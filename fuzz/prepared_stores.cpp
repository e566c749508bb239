#include <cstdint>
#include <sstream>
#include <string>

#include <boost/filesystem/operations.hpp>

#include "fuzz/installed_standards.h"
#include "own_settings.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/temporary_directory.h"
#include "zireru4/import/identity.h"
#include "zireru4/import/import_schemas.h"
#include "zireru4/store/store_files.h"

namespace fs = boost::filesystem;
using namespace Zireru4;

namespace {

/// The sample standard, imported elsewhere.
class PreparedStandard {
public:
    PreparedStandard() {
        const fs::path schemas = DUNEX_SOURCE_DIR "/examples/standard/schema";
        const auto identity = ReadStandardInfo(schemas);
        BaselineImport import(BaselineFolderFor(identity, folder_.GetPath() / "schemas"));
        ImportSchemas(nullptr, import, identity, schemas);
        import.Accept();
        file_ = AcceptedStore(import.BaselineFolder());
        content_ = ReadFileContents(file_);
    }

    /// Its schema data store with other texts, one for each line; what has an empty line stays as it is. The
    /// check sum is right.
    std::string WithTexts(const std::string& lines) const {
        WriteWholeFile(file_, content_);
        const auto store = MappedStore::Open<SchemaData>(file_, MappedStore::Access::Write);
        SchemaData& baseline = *store->FindRoot<SchemaData>();
        MessageData& message = *baseline.messages.front();
        TemplateData& record = *message.templates.front();
        record.type = 'I';  // a user's own, which the import leaves out with its file
        std::istringstream texts(lines);
        std::string text;
        for (Text* const stored :
             {&baseline.imports.front().folder, &record.fileName, &message.name, &message.identifier,
              &message.xmlName, &baseline.organization, &baseline.standard, &baseline.version,
              &baseline.zoroId, &baseline.title, &baseline.targetNamespace}) {
            if (std::getline(texts, text) && !text.empty()) *stored = text;
        }
        return file_.string();
    }

private:
    const TemporaryDirectory folder_;
    fs::path file_;
    std::string content_;
};

}  // namespace

/// Stores that another installation has prepared may hold any texts.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    LoadOwnSettings();
    Log_Suspend();
    static const PreparedStandard standard;
    TryImport(standard.WithTexts({reinterpret_cast<const char*>(data), size}));
    return 0;
}
