#include <cstdint>
#include <string_view>

#include "fuzz/installed_standards.h"
#include "own_settings.h"
#include "runtime/files.h"
#include "zireru4/store/store_files.h"

/// Any schema set may be imported. The first letter of the input names the file of a small standard that the
/// rest replaces.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view input(reinterpret_cast<const char*>(data), size);
    if (input.empty() || std::string_view("fcsm").find(input.front()) == input.npos) return -1;
    LoadOwnSettings();
    static const TemporaryDirectory folder;
    const boost::filesystem::path standard = DUNEX_SOURCE_DIR "/tests/zireru4/import/small_standard";
    for (const std::string name : Zireru4::kSchemaFiles) {
        const bool isMeant = input.front() == name.front();
        WriteWholeFile(folder.GetPath() / name,
                       isMeant ? input.substr(1) : ReadFileContents(standard / name));
    }
    TryImport((folder.GetPath() / "messages.xsd").string());
    return 0;
}
