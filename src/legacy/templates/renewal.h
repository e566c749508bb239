#pragma once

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

/// A name for the file of a user's own template, such as "templates/ack.fmt", that neither an entry nor a
/// file has.
std::string NewTemplateFile(const boost::filesystem::path& catalogueFolder, const Model::Settings& settings,
                            std::string_view messageId);

/// What the file of a deleted template is called, so that it does not come back.
inline constexpr std::string_view kDeletedTemplate = ".deleted";

}  // namespace Legacy
