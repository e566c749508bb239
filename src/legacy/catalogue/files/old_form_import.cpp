#include "legacy/catalogue/files/old_form_import.h"

#include <string>
#include <vector>

#include <boost/algorithm/string/join.hpp>

#include "runtime/configuration.h"
#include "runtime/files.h"
#include "runtime/platform/child_process.h"
#include "runtime/source_location.h"

namespace Legacy {

void RunLoader(const Mission::OldForm& mission, const boost::filesystem::path& folder, bool available) {
    const auto home = Dunex::GetConfigPath(Dunex::GetConfiguration(), Dunex::ConfigKeys::kZoltHome, "");
    if (home.empty()) {
        throw ZOLT::Exception(Here(), "Old mission files need a loader: the setting " +
                                          Dunex::ConfigKeys::kZoltHome.Path() + " says where it lies");
    }
    for (const auto& [name, content] : mission.files) WriteWholeFile(folder / name, content);

    std::vector<std::string> command{
        (home / "bin" / "ZoltLoad").string(), "-m", folder.string(), "-d", folder.string(), "-v"};
    if (!available) command.push_back("-u");

    const int status = RunProgram(command);
    if (status == 0) return;
    throw ZOLT::Exception(Here(), boost::join(command, " ") + " error " + std::to_string(status) +
                                      " : loading failed");
}

}  // namespace Legacy
