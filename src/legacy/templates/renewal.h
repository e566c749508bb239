#pragma once

#include <set>
#include <string>
#include <string_view>

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

/// A new template with the next number.
Model::Template& AddTemplate(Model::Settings& settings, char type);

/// Makes entries of the template files of a catalogue, for settings that begin anew.
void RestoreTemplates(const boost::filesystem::path& catalogueFolder, Model::Settings& settings);

/// Gives each message that has no default template an empty one, with its file. One that cannot be made is
/// left out.
void AddDefaultTemplates(const Model::Catalogue& catalogue, const boost::filesystem::path& catalogueFolder,
                         Model::Settings& settings);

/// Names for the files of templates, such as "templates/ack.fmt", that no entry of the catalogue has. Deleted
/// ones keep theirs.
class TemplateFileNames {
public:
    explicit TemplateFileNames(const Model::Settings& settings);

    /// The first free one of "templates/ack.fmt", "templates/ack_1.fmt" and so on.
    std::string Take(char type, std::string_view messageId);
    /// The same for a new template of a user, which replaces nothing but what a killed process has left.
    std::string TakeNew(const boost::filesystem::path& catalogueFolder, std::string_view messageId);

private:
    std::set<std::string> taken_;
};

/// What the file of a deleted template is called, so that it does not come back.
inline constexpr std::string_view kDeletedTemplate = ".deleted";

}  // namespace Legacy
