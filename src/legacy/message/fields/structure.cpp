#include "legacy/message/fields/structure.h"

#include <algorithm>
#include <string>

#include "legacy/catalogue/answers/value_check.h"
#include "legacy/catalogue/files/catalogue.h"

namespace Legacy {

namespace {

/// The marker counts although its first half is the field marker in front of the value.
std::size_t FindEndOfSet(const Model::Class& messageClass, std::string_view value) {
    const std::string_view marker = messageClass.endOfSetMarker;
    if (marker.empty()) return std::string_view::npos;
    const bool beginsWithHalf = marker.size() > 1 && marker.front() == messageClass.fieldMarker &&
                                value.starts_with(marker.substr(1));
    return beginsWithHalf ? 0 : value.find(marker);
}

}  // namespace

const Model::Class& ClassOfField(const ValueRules& rules, std::string_view className) {
    if (className.empty() || className == std::string_view(rules.messageClass.name))
        return rules.messageClass;
    const Model::Class* const found = rules.catalogue.Root().classes.Find(className);
    return found ? *found : rules.messageClass;
}

std::optional<WrongPlace> FindWrongCharacter(const ValueRules& rules, const Model::Class& fieldClass,
                                             std::string_view value, std::uint32_t mask, char kind) {
    const Model::Class& markers = rules.messageClass;
    if (const auto illegal = FindIllegalCharacter(value, fieldClass, mask, kind, markers.fieldMarker,
                                                  markers.descriptorMarker))
        return illegal;
    const std::size_t end = FindEndOfSet(markers, value);
    if (end == std::string_view::npos) return std::nullopt;
    const std::string_view before = value.substr(0, end);
    const std::size_t lineBegin = before.rfind('\n') + 1;  // 0 without a line feed
    return WrongPlace{static_cast<int>(std::ranges::count(before, '\n')), static_cast<int>(end - lineBegin)};
}

}  // namespace Legacy
