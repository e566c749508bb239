#include "shared/templates/template_codec.h"

namespace Shared {

std::optional<std::string> FormatTemplateEntry(const Dunex::Engine::MtfTemplateFile&, const MessageView&) {
    return std::nullopt;
}

std::string TemplateFileText(std::string_view elements) {
    std::string text = "<?xml version=\"1.0\"?>\n"
                       "<mtf_template_file_list xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\">\n";
    return text.append(elements).append("</mtf_template_file_list>");
}

std::unique_ptr<Dunex::Engine::MtfTemplateFile> ParseTemplates(std::string_view, const FindView&) {
    return {};
}

std::optional<TemplateHead> ReadTemplateHead(std::string_view) {
    return std::nullopt;
}

}  // namespace Shared
