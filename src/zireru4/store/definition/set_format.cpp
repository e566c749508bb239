#include "zireru4/store/definition/set_format.h"

#include <algorithm>
#include <stdexcept>

#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/report.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4::Definition {
namespace {

constexpr std::int32_t kOutsideGroup = -1;

/// How well a value fits a format; 0 when it does not. The more parts a composite finds the better; a value
/// of a list is better than one that patterns describe, and that is better than a composite with one part.
std::size_t Fit(const FieldFormat& format, std::string_view value) {
    if (!format.IsComposite()) {
        if (!format.elemental->IsValid(value)) return 0;
        return format.elemental->instructive ? 2 : 3;
    }
    std::vector<std::string> parts;
    if (format.CheckAndSplit(value, parts) != ErrorCode::None) return 0;
    return parts.size() > 1 ? 2 + parts.size() : 1;
}

/// What stands for an empty field: a format that needs no descriptor, when there is one.
const AssignedFieldFormat* FormatWithoutData(const List<Ref<AssignedFieldFormat>>& formats) {
    for (const auto& assigned : formats) {
        if (assigned->descriptor.empty()) return assigned.get();
    }
    return formats.empty() ? nullptr : formats.front().get();
}

}  // namespace

FieldFormatPosition::FieldFormatPosition(Heap* heap)
    : assignedFieldFormats(heap), name(heap), xmlName(heap), columnHeader(heap), positionConcept(heap) {}

bool FieldFormatPosition::IsFreeText() const {
    return !assignedFieldFormats.empty() && assignedFieldFormats.front()->fieldFormat->IsFreeText();
}

bool FieldFormatPosition::KeepsLines() const {
    return std::ranges::any_of(assignedFieldFormats,
                               [](const auto& assigned) { return assigned->fieldFormat->KeepsLines(); });
}

bool FieldFormatPosition::KeepsMarkers() const {
    return std::ranges::any_of(assignedFieldFormats,
                               [](const auto& assigned) { return assigned->fieldFormat->KeepsMarkers(); });
}

const AssignedFieldFormat* FieldFormatPosition::FindAssignedFieldFormat(std::string_view wantedName) const {
    // Two of them can share a type, so that its name decides only when no element has the name.
    for (const auto& assigned : assignedFieldFormats) {
        if (assigned->elementName == wantedName) return assigned.get();
    }
    for (const auto& assigned : assignedFieldFormats) {
        if (assigned->fieldFormat->name == wantedName) return assigned.get();
    }
    return nullptr;
}

const AssignedFieldFormat* FieldFormatPosition::ElementFromAutomatNumber(int number) const {
    const std::size_t elementIndex = static_cast<std::size_t>(number - automatNumber);
    if (elementIndex >= assignedFieldFormats.size()) {
        throw std::out_of_range("FieldFormatPosition::ElementFromAutomatNumber");
    }
    return assignedFieldFormats[elementIndex].get();
}

std::uint32_t FieldFormatPosition::GetColumnWidth() const {
    std::uint32_t width = 0;
    for (const auto& assigned : assignedFieldFormats) {
        const FieldFormat& format = *assigned->fieldFormat;
        std::size_t length =
            format.IsComposite() ? format.composite->GetMaximumLength() : format.elemental->maximumLength;
        if (!assigned->descriptor.empty()) {
            length += CountCharacters(assigned->descriptor) + Standard::kDescriptorSeparator.size();
        }
        width = std::max(width, static_cast<std::uint32_t>(length));
    }
    return width;
}

std::string_view FieldFormatPosition::SplitDescriptor(std::string_view& text) {
    const std::size_t separator = text.find(Standard::kDescriptorSeparator);
    if (separator == 0 || separator == text.npos) return "";
    const std::string_view descriptor = text.substr(0, separator);
    text.remove_prefix(separator + Standard::kDescriptorSeparator.size());
    return descriptor;
}

const AssignedFieldFormat* FieldFormatPosition::MatchFieldText(std::string_view descriptor,
                                                               std::string_view& text, bool ignoreDescriptors,
                                                               bool* isAccepted) const {
    while (!descriptor.empty() && Ascii::IsSpace(descriptor.front())) descriptor.remove_prefix(1);

    const std::string_view trimmed = Ascii::Trim(text);
    if (trimmed.empty() || trimmed == Standard::kNoDataMarker) {
        text = trimmed;
        return FormatWithoutData(assignedFieldFormats);
    }

    const AssignedFieldFormat* chosen = nullptr;
    std::string_view chosenValue = text;
    std::size_t bestFit = 0;
    for (const auto& assigned : assignedFieldFormats) {
        if (!ignoreDescriptors && assigned->descriptor != descriptor) continue;
        if (!chosen) chosen = assigned.get();

        const std::string_view value = assigned->justification == Justification::None ? text : trimmed;
        // Most positions have one format and values without blanks around them: nothing is left to decide.
        if (!HasSeveralFieldFormats() && value.size() == text.size()) break;
        const std::size_t fit = Fit(*assigned->fieldFormat, value);
        if (fit <= bestFit) continue;
        bestFit = fit;
        chosen = assigned.get();
        chosenValue = value;
    }
    text = chosenValue;
    if (isAccepted) *isAccepted = bestFit > 0 && !chosen->fieldFormat->IsComposite();
    return chosen;
}

void FieldFormatPosition::NumberAssignedFieldFormats() {
    std::int32_t next = 0;
    for (const auto& assigned : assignedFieldFormats) assigned->index = next++;
}

SetFormat::SetFormat(Heap* heap)
    : fieldPositions(heap), name(heap), xsdName(heap), identifier(heap), formatIdentifier(heap),
      groupMaximumText(heap), groupMinimumText(heap) {}

const FieldFormatPosition* SetFormat::GetFieldFormatPosition(int number) const {
    const std::size_t index = static_cast<std::size_t>(number) - 1;
    return index < fieldPositions.size() ? fieldPositions[index].get() : nullptr;
}

const FieldFormatPosition* SetFormat::FindFieldFormatPosition(std::string_view wantedName) const {
    for (const auto& position : fieldPositions) {
        if (position->xmlName == wantedName || position->name == wantedName ||
            (position->HasSeveralFieldFormats() && position->FindAssignedFieldFormat(wantedName))) {
            return position.get();
        }
    }
    return nullptr;
}

const FieldFormatPosition* SetFormat::PositionFromAutomatNumber(int number) const {
    std::size_t index = static_cast<std::size_t>(number) - 1;
    for (const auto& position : fieldPositions) {
        const std::size_t count = position->assignedFieldFormats.size();
        if (index < count) return position.get();
        index -= count;
    }
    ReportAndThrow(Here(), "AutomatNumber out of range");
}

const FieldFormat* SetFormat::ElementFromAutomatNumber(int number) const {
    return PositionFromAutomatNumber(number)->ElementFromAutomatNumber(number)->fieldFormat.get();
}

bool SetFormat::IsFreeText() const {
    const auto isFreeText = [](const auto& position) { return position->IsFreeText(); };
    const bool hasRows = hasGroup || columnar;
    return freeText &&
           (specialSetNumber != 0 || (!hasRows && std::ranges::all_of(fieldPositions, isFreeText)));
}

int SetFormat::CountFieldPositions() const {
    return static_cast<int>(
        std::count_if(fieldPositions.begin(), fieldPositions.end(),
                      [](const auto& position) { return !position->assignedFieldFormats.empty(); }));
}

int SetFormat::CountAssignedFieldFormats() const {
    std::size_t count = 0;
    for (const auto& position : fieldPositions) count += position->assignedFieldFormats.size();
    return static_cast<int>(count);
}

int SetFormat::FirstGroupPositionIndex() const {
    const auto first = std::find_if(fieldPositions.begin(), fieldPositions.end(), [](const auto& position) {
        return position->groupAutomatNumber != kOutsideGroup;
    });
    return first == fieldPositions.end() ? -1 : static_cast<int>(first - fieldPositions.begin());
}

bool SetFormat::GroupBeginsAtFirstField() const {
    return FirstGroupPositionIndex() <= 0;
}

bool SetFormat::MayLackGroup() const {
    return groupOccurrence ? groupOccurrence != 'M' : groupMinimum == 0;
}

void SetFormat::NumberPositions() {
    std::int32_t nextPosition = 1, nextFormat = 1;
    std::int32_t firstOfGroup = 0;
    for (const auto& position : fieldPositions) {
        if (position->positionNumber == -1) position->positionNumber = nextPosition;
        ++nextPosition;
        position->automatNumber = nextFormat;
        nextFormat += static_cast<std::int32_t>(position->assignedFieldFormats.size());

        if (position->groupAutomatNumber == kOutsideGroup) continue;
        if (firstOfGroup == 0) firstOfGroup = position->automatNumber;
        position->groupAutomatNumber = firstOfGroup;  // the import has only marked the fields of the group
    }
}

}  // namespace Zireru4::Definition
