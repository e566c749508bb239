#include "legacy/catalogue/model/catalogue.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "api/plain/class_type.h"
#include "runtime/local_day.h"

namespace Legacy::Model {
namespace {

constexpr std::pair<std::string_view, ClassType> kStandards[] = {
    {"ADatP-3", kAdatp3},  {"SCODAF", kScodaf}, {"USMTF", kUsmtf},     {"ASMTF", kUsmtf},
    {"ADFORMS", kAdforms}, {"VMF", kVmf},       {"OTHGOLD", kOthGold}, {"TEDIR", kTedir},
};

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
    const auto is = [&](std::uint32_t bits) { return (set.type & bits) != 0; };
    if (is(kFreeTextSet | kOtherFreeTextSet) && is(kScodafSet)) return 'O';
    if (is(kFreeTextSet)) return 'F';
    if (is(kOtherFreeTextSet)) return 'f';
    if (is(kColumnarSet)) return 'C';
    return is(kScodafSet) ? 'S' : 'L';
}

std::int32_t RemarksPositionOf(const Class& messageClass, const Message& message) {
    return messageClass.messageInformation.id.empty() || message.rows.empty() ? 0 : message.remarksPosition;
}

bool DatesCover(const MessageSettings& settings, std::time_t time) {
    if (settings.startDate == 0 && settings.expiryDate == 0) return true;
    if (OnLocalDayOf(settings.startDate, 0, 0, 0) > time) return false;
    return time < OnLocalDayOf(settings.expiryDate, 23, 59, 59) || settings.expiryDate <= settings.startDate;
}

bool IsValidNow(const MessageSettings& settings) {
    return settings.Is(RecordState::Active) && DatesCover(settings, std::time(nullptr));
}

}  // namespace Legacy::Model
