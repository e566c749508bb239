#include "zireru4/import/default_variables.h"

#include <boost/filesystem/operations.hpp>

#include "runtime/configuration.h"
#include "zireru4/import/xsd/frame.h"

namespace Zireru4::Storage {

// <DefaultVariables><Name value="text"/>...</DefaultVariables>
std::map<std::string, std::string> ReadDefaultVariables(const boost::filesystem::path& file,
                                                        ErrorHandler::IErrorHandler& errors) {
    if (!exists(file)) errors.Fatal(Here(), "File does not exist");

    std::map<std::string, std::string> variables;
    XmlReader reader(file);
    while (reader.Read()) {
        if (!reader.IsStartElementNamed("DefaultVariables")) continue;
        XSD::ForEachNode(reader, [&](std::string_view name) {
            if (reader.IsStartElement()) variables[std::string(name)] = reader.GetAttribute("value");
        });
    }
    if (!reader.IsOpen()) errors.Error(Here(), "Unable to parse: " + file.string());
    return variables;
}

void ImportDefaultVariables(const boost::filesystem::path& file, ErrorHandler::IErrorHandler& errors) {
    Dunex::Config& settings = Dunex::GetConfiguration();
    for (const auto& [name, value] : ReadDefaultVariables(file, errors)) {
        const Dunex::ConfigKey key(Dunex::ConfigKeys::kDefaultValues, name);
        if (!settings.Exists(key)) SetConfigString(settings, key, value);
    }
}

}  // namespace Zireru4::Storage
