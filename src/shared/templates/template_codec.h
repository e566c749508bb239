#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include <boost/filesystem/path.hpp>
#include <dunex/results.h>

#include "shared/message_view/message_view.h"

/// Templates and the text of their files, for both back-ends.
namespace Shared {

using FindView = std::function<MessageView(const Dunex::Engine::MsgId&)>;

/// One <mtf_template_file> element with a line feed behind it. None: the message is unknown or its tree does
/// not fit. `elements` gets the numbers of the message's elements, see XmlWriteOptions.
std::optional<std::string> FormatTemplateEntry(const Dunex::Engine::MtfTemplateFile& entry,
                                               const MessageView& view, std::string* elements = nullptr);

/// Gives the template in a file another name and description; nothing when there is no such file.
void RenameTemplate(const boost::filesystem::path& file, std::string_view name, std::string_view description);

/// A template file with these elements: declaration and root element around them.
std::string TemplateFileText(std::string_view elements);

/// The templates in a text, in its order, old binary ones too. A broken one costs only itself and a log line.
std::unique_ptr<Dunex::Engine::MtfTemplateFile> ParseTemplates(std::string_view text, const FindView& find);

/// The file in which a template is stored; nothing where FormatTemplateEntry has none. It also says for which
/// edition of the message the template was written, so that it can be read in others.
std::optional<std::string> StoredTemplateText(const Dunex::Engine::MtfTemplateFile& entry,
                                              const MessageView& view);

/// The content of a stored template, whatever message its file names. What the message does not have any more
/// is left out. Null when it cannot be read.
std::unique_ptr<Dunex::Engine::MtfTemplate> ReadStoredTemplate(std::string_view text,
                                                               const MessageView& view);

/// The first template in a file without settings and message. Null when it cannot be read; the log says why.
std::unique_ptr<Dunex::Engine::MtfTemplateFile> ReadTemplateHead(const boost::filesystem::path& file);

}  // namespace Shared
