#include <cstdint>
#include <string_view>

#include <boost/filesystem/operations.hpp>

#include <dunex/exception.h>

#include "api/packages/message_marks.h"
#include "api/packages/package_file.h"
#include "fuzz/require.h"
#include "own_settings.h"
#include "runtime/default_variables.h"
#include "runtime/files.h"
#include "runtime/gzip_file.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/temporary_directory.h"

/// Anybody can make a package. The input is its tar archive.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace Dunex::Engine;
    LoadOwnSettings();
    Log_Suspend();
    const TemporaryDirectory folder;
    const boost::filesystem::path content = folder.GetPath() / "content";
    const boost::filesystem::path package = folder.GetPath() / "site.icp";
    create_directory(content);
    WriteWholeFile(folder.GetPath() / "tar", {reinterpret_cast<const char*>(data), size});
    GzipFile(folder.GetPath() / "tar", package);
    try {
        UnpackPackage(package, content);
        CatalogueList imported;
        ImportMessageMarks(content / "unused templates.xml", imported, {});
        const auto variables = content / "Zolt-Default-Variables.xml";
        if (exists(variables)) Dunex::ReadDefaultVariables(variables);
    } catch (const Exception& failure) {
        Require(failure.code == 40052, "Another exception than that of a damaged package");
    }
    Require(ListFolder(folder.GetPath()).size() == 3, "The package has written elsewhere");
    return 0;
}
