#include "legacy/catalogue/files/old_form_import.h"

#include <string>
#include <vector>

#include "runtime/configuration.h"
#include "runtime/files.h"
#include "runtime/platform/child_process.h"
#include "runtime/source_location.h"

namespace Legacy {

void RunLoader(const Mission::OldForm& mission, const boost::filesystem::path& folder, bool available) {
    for (const auto& [name, content] : mission.files) WriteWholeFile(folder / name, content);

    const auto home = Dunex::GetConfigPath(Dunex::GetConfiguration(), Dunex::ConfigKeys::kZoltHome, "");
    const boost::filesystem::path program = home / "bin" / "ZoltLoad";
    std::vector<std::string> arguments{"-m", folder.string(), "-d", folder.string(), "-v"};
    if (!available) arguments.push_back("-u");

    const int status = RunProgram(program, arguments);
    if (status == 0) return;
    std::string command = program.string();
    for (const std::string& argument : arguments) command += " " + argument;
    throw ZOLT::Exception(Here(), command + " error " + std::to_string(status) + " : loading failed");
}

}  // namespace Legacy
