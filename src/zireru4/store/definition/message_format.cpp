#include "zireru4/store/definition/message_format.h"

#include <algorithm>
#include <string>

#include "api/plain/special_sets.h"
#include "runtime/source_location.h"
#include "store/derived.h"
#include "zireru4/sn/syntax/assignment.h"
#include "zireru4/sn/syntax/parser.h"
#include "zireru4/store/definition/message_automata.h"
#include "zireru4/store/definition/rule_check.h"

namespace Zireru4::Definition {

namespace {

/// The numbers that components of a structure may have. A message tree has room for none above.
struct NumberRange {
    int next, last;
};
constexpr NumberRange kMainNumbers{1, kUnrecognisedSet - 1};
constexpr NumberRange kSpecialNumbers{kUnrecognisedSet, 1023};

void EnterSetFormat(TextMap<Ref<SetFormat>>& setFormats, std::string_view key, SetFormat* setFormat) {
    setFormats.insert_or_assign(Text(HeapOf(setFormats), key), setFormat);
}

/// Goes through a structure once: links it upwards, numbers it, and enters what it meets in the message's
/// maps.
class Numbering {
public:
    Numbering(MessageFormat& message, NumberRange numbers) : message_(message), numbers_(numbers) {}

    void Number(SegmentStructure& segment) {
        for (const Ref<Alternative>& alternative : segment.alternatives) {
            alternative->parentSegment = &segment;
            for (const Ref<SegmentComponent>& component : alternative->components) {
                component->alternative = alternative;
                component->automatNumber = NextNumber();
                message_.components[component->automatNumber] = component;
                if (SetFormatPosition* position = component->AsSetPosition()) {
                    Enter(*position);
                } else {
                    NumberNested(*component->AsSegment());
                }
            }
        }
    }

private:
    void NumberNested(SegmentStructure& segment) {
        Number(segment);
        for (const int sequenceNumber : segment.CollectSetSequenceNumbers()) {
            message_.segmentsBySequence[sequenceNumber] = &segment;
        }
        segment.closingNumber = NextNumber();
    }

    void Enter(SetFormatPosition& position) {
        message_.positionsBySequence[position.setSequenceNumber] = &position;
        EnterSetFormat(message_.setFormats, position.setFormat->identifier, position.setFormat.get());
    }

    int NextNumber() {
        if (numbers_.next > numbers_.last) {
            throw ZOLT::Exception(Here(), "Too many sets and segments in message format: " +
                                              std::string(message_.name));
        }
        return numbers_.next++;
    }

    MessageFormat& message_;
    NumberRange numbers_;
};

/// Notes the value at the first place of the set.
void Assign(const MessageFormat& message, const SN::Assignment& assignment) {
    for (const auto& [automatNumber, component] : message.components) {
        SetFormatPosition* const position = component->AsSetPosition();
        if (!position || position->setSequenceNumber != assignment.setNumber) continue;
        auto& values = position->assignedValues;
        values.insert_or_assign(assignment.fieldNumber, Text(HeapOf(values), assignment.value));
        return;
    }
}

/// Texts know a set by its identifier alone, and so only one of several types that share it.
void ReportHiddenSets(const MessageFormat& message, std::vector<std::string>& faults) {
    for (const auto& [number, component] : message.components) {
        const SetFormatPosition* const position = component->AsSetPosition();
        const std::string_view set = component->GetSetFormatName();
        if (set.empty() || message.FindSetFormatById(set) == position->setFormat.get()) continue;
        faults.push_back("No set of a text is read as '" + std::string(position->xmlName) +
                         "', since another type of the message has its identifier, " + std::string(set) +
                         ", too.");
    }
}

/// Null when the map does not hold the number.
template <class T> T* Find(const Map<std::int32_t, Ref<T>>& map, int number) {
    const auto found = map.find(number);
    return found == map.end() ? nullptr : found->second.get();
}

}  // namespace

MessageFormat::MessageFormat(Heap* heap, Standard* owner)
    : standard(owner), name(heap), identifier(heap), xmlName(heap), rules(heap), setFormats(heap),
      components(heap), positionsBySequence(heap), segmentsBySequence(heap) {}

void MessageFormat::AddSetFormat(SetFormat* setFormat) {
    EnterSetFormat(setFormats, setFormat->formatIdentifier, setFormat);
}

std::vector<std::string> MessageFormat::BuildIndexes() {
    Numbering(*this, kMainNumbers).Number(*mainStructure);
    Numbering(*this, kSpecialNumbers).Number(*specialStructure);

    std::vector<std::string> faults;
    ReportHiddenSets(*this, faults);
    auto endOfKept = rules.begin();
    for (auto text = rules.begin(); text != rules.end(); ++text) {
        const auto rule = SN::ParseRule(*text);
        if (rule && AsksForTheImpossible(*rule, *mainStructure)) {
            faults.push_back("SN rule asks for what the message cannot have: " + std::string(text->View()));
            continue;
        }
        if (rule && NamesTheImpossible(*rule, *mainStructure)) {
            faults.push_back("SN rule names a place that the message does not have, such as a set of a "
                             "segment without the segment: " +
                             std::string(text->View()));
        }
        if (!rule) {
            faults.push_back("Error parsing SN rule: " + std::string(text->View()));
        } else if (const auto assignment = SN::ExtractAssignment(*rule)) {
            Assign(*this, *assignment);
        }
        std::iter_swap(endOfKept++, text);
    }
    rules.erase(endOfKept, rules.end());
    return faults;
}

const SegmentComponent* MessageFormat::FindSegmentComponent(int automatNumber) const {
    return automatNumber == kUnrecognisedSet ? nullptr : Find(components, automatNumber);
}

const SetFormatPosition* MessageFormat::FindComponentSetFormatPosition(int automatNumber) const {
    const SegmentComponent* component = Find(components, automatNumber);
    return component ? component->AsSetPosition() : nullptr;
}

const SetFormatPosition* MessageFormat::FindSetFormatPosition(int setSequenceNumber) const {
    return Find(positionsBySequence, setSequenceNumber);
}

const SegmentStructure* MessageFormat::FindSegmentStructure(int setSequenceNumber) const {
    return Find(segmentsBySequence, setSequenceNumber);
}

const SetFormat* MessageFormat::FindSetFormatById(std::string_view setIdentifier) const {
    const auto found = setFormats.find(setIdentifier);
    return found == setFormats.end() ? nullptr : found->second.get();
}

int MessageFormat::GetLastAutomatNumber() const {
    int last = 0;
    for (const Ref<Alternative>& alternative : mainStructure->alternatives) {
        last = std::max(last, alternative->GetLastAutomatNumber());
    }
    return last;
}

const MessageAutomata& MessageFormat::GetAutomaton() const {
    return DerivedFrom<MessageAutomata>(*this);
}

}  // namespace Zireru4::Definition
