#include "runtime/default_variables.h"

#include <boost/filesystem/operations.hpp>
#include <libxml/tree.h>

#include "runtime/configuration.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/report.h"
#include "runtime/xml_reader.h"
#include "runtime/xml_writer.h"

namespace Dunex {

std::map<std::string, std::string> ReadDefaultVariables(const boost::filesystem::path& file) {
    if (!exists(file)) ReportAndThrow(Here(), "File does not exist");

    std::map<std::string, std::string> variables;
    XmlReader reader(file);
    int listDepth = -1;  // of the list that is open
    while (reader.Read()) {
        if (reader.GetDepth() <= listDepth) listDepth = -1;
        if (!reader.IsStartElement()) continue;
        if (listDepth >= 0) {
            variables[std::string(reader.LocalNameView())] = reader.GetAttribute("value");
        } else if (reader.IsStartElementNamed("DefaultVariables") && !reader.IsEmptyElement()) {
            listDepth = reader.GetDepth();
        }
    }
    if (!reader.IsOpen()) ReportError(Here(), "Unable to parse: " + file.string());
    return variables;
}

void ImportDefaultVariables(const boost::filesystem::path& file) {
    Config& settings = GetConfiguration();
    for (const auto& [name, value] : ReadDefaultVariables(file)) {
        const ConfigKey key(ConfigKeys::kDefaultValues, name);
        if (!settings.Exists(key)) SetConfigString(settings, key, value);
    }
}

void ExportDefaultVariables(const boost::filesystem::path& file) {
    Config& settings = GetConfiguration();
    XmlWriter document;
    document.StartElement("DefaultVariables");
    for (ConfigIterator variable = settings.CreateIterator(ConfigKeys::kDefaultValues); variable.Next();) {
        const std::string name = variable.GetKey().LeafName();
        // A reader takes what stands in front of a colon for a prefix.
        if (xmlValidateNCName(reinterpret_cast<const xmlChar*>(name.c_str()), 0) != 0) {
            Log_Write("Default variable '%s' is not exported: its name is no XML name", name.c_str());
            continue;
        }
        document.StartElement(name);
        document.WriteAttribute("value", GetConfigString(settings, variable.GetKey(), ""));
        document.EndElement();
    }
    WriteWholeFile(file, document.Finish());
}

}  // namespace Dunex
