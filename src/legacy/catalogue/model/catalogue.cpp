#include "legacy/catalogue/model/catalogue.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "api/plain/class_type.h"

namespace Legacy::Model {
namespace {

constexpr std::pair<std::string_view, ClassType> kStandards[] = {
    {"ADatP-3", kAdatp3},  {"SCODAF", kScodaf}, {"USMTF", kUsmtf},     {"ASMTF", kUsmtf},
    {"ADFORMS", kAdforms}, {"VMF", kVmf},       {"OTHGOLD", kOthGold}, {"TEDIR", kTedir},
};

/// The time moved to this hour of its local day; as it is when that cannot be told.
std::time_t AtTimeOfDay(std::uint32_t time, int hour, int minute, int second) {
    const std::time_t widened = time;
    std::tm day{};
    if (!localtime_r(&widened, &day)) return widened;
    day.tm_hour = hour;
    day.tm_min = minute;
    day.tm_sec = second;
    day.tm_isdst = -1;
    const std::time_t moved = std::mktime(&day);
    return moved == -1 ? widened : moved;
}

}  // namespace

int StandardOf(const Class& messageClass) {
    const std::string_view type = messageClass.type;
    const auto found = std::find_if(std::begin(kStandards), std::end(kStandards),
                                    [&](const auto& standard) { return standard.first == type; });
    return found == std::end(kStandards) ? kAdatp3 : found->second;
}

bool IsBinary(const Class& messageClass) {
    return StandardOf(messageClass) == kVmf;
}

char LetterOfType(const Set& set) {
    constexpr std::uint32_t kFreeText = 1, kColumnar = 2, kScodafSet = 4, kOtherFreeText = 8;
    const auto is = [&](std::uint32_t bits) { return (set.type & bits) != 0; };
    if (is(kFreeText | kOtherFreeText) && is(kScodafSet)) return 'O';
    if (is(kFreeText)) return 'F';
    if (is(kOtherFreeText)) return 'f';
    if (is(kColumnar)) return 'C';
    return is(kScodafSet) ? 'S' : 'L';
}

std::int32_t RemarksPositionOf(const Class& messageClass, const Message& message) {
    return messageClass.messageInformation.id.empty() || message.rows.empty() ? 0 : message.remarksPosition;
}

bool DatesCover(const MessageSettings& settings, std::time_t time) {
    if (settings.startDate == 0 && settings.expiryDate == 0) return true;
    if (AtTimeOfDay(settings.startDate, 0, 0, 0) > time) return false;
    return time < AtTimeOfDay(settings.expiryDate, 23, 59, 59) || settings.expiryDate <= settings.startDate;
}

bool IsValidNow(const MessageSettings& settings) {
    return settings.state == 1 && DatesCover(settings, std::time(nullptr));
}

}  // namespace Legacy::Model
