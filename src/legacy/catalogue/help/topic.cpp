#include "legacy/catalogue/help/topic.h"

namespace Legacy {

std::string FileNameOf(std::string_view text) {
    std::string name(text);
    for (char& c : name) {
        if (static_cast<unsigned char>(c) <= ' ' || c == '.' || c == '/') c = '_';
    }
    return name;
}

std::string HelpFileOf(const HelpTopic& topic) {
    constexpr const char* kFolders[] = {"/msg/", "/set/", "/fld/", "/grp/"};
    return FileNameOf(topic.className) + kFolders[topic.kind] + FileNameOf(topic.id) +
           (topic.kind == HelpTopic::Repetition ? std::to_string(topic.position) : "") + ".html";
}

std::string KeyOf(const HelpTopic& topic) {
    const std::string key = std::string(topic.id) + std::string(topic.className);
    return topic.kind == HelpTopic::Repetition ? FileNameOf(key + std::to_string(topic.position) + "rep")
                                               : key;
}

}  // namespace Legacy
