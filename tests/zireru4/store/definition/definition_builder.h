#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "api/plain/special_sets.h"
#include "runtime/ascii.h"
#include "zireru4/store/definition/field_builder.h"
#include "zireru4/store/definition/message_format.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4::Definition {

/// A field position of a set.
struct Field {
    std::string_view name;              ///< of its XML element
    std::vector<FieldFormat*> formats;  ///< several: a choice
    bool required = true;
    bool inGroup = false;
    Justification justification = Justification::None;
    std::vector<std::string_view> descriptors = {};  ///< of the formats
};

/// How a set or segment stands in a message.
struct Occurrence {
    int number = -1;  ///< set sequence number, for sets; 998 makes the set free text
    bool required = false;
    int maximum = 1;
};

/// Builds message definitions by hand, in the shape in which the schema import leaves them:
///
///     DefinitionBuilder build;
///     const MessageFormat* trip = build.Message("TRIP", {
///         build.Set("MSGID", {.number = 1, .required = true}),
///         build.Segment("Leg", {build.Set("FROM", {.number = 2}), build.Set("TO", {.number = 3})}),
///         build.Choice(AlternativeKind::OneRequired, {build.Set("CAR"), build.Set("TRAIN")}),
///     });
///
/// A set that DefineSet has not described has no fields.
class DefinitionBuilder {
public:
    DefinitionBuilder() : standard(*heap.Make<Standard>()) {
        standard.name = "road-1";
        standard.version = "B";
        standard.title = "road-1 B";
        standard.targetNamespace = "urn:dunex:mtf:road-1:B:trip";
        standard.amplificationName = "Amplification";
        standard.narrativeName = "Narrative";

        ElementalFieldFormat* text =
            fields.Pattern(R"((://)?([A-Z0-9 .,()?\-\n\t:]+(/|://)?)*[A-Z0-9 .,()?\-\n\t])", 1, 1);
        text->kind = FieldKind::FreeText;
        freeText = DefineField("FreeTextType", text);
        for (const Special& special : kSpecials) {
            SetFormat* set = NewSet(special.identifier, special.element, {{"FreeText", {freeText}}});
            set->freeText = true;
            set->specialSetNumber = special.number;
            standard.AddSetFormat(set);
        }
    }

    DefinitionBuilder(const DefinitionBuilder&) = delete;
    DefinitionBuilder& operator=(const DefinitionBuilder&) = delete;

    /// Gives a format of `fields` its name and number and adds it to the standard.
    FieldFormat* DefineField(std::string_view name, ElementalFieldFormat* elemental) {
        Name(elemental->format, name);
        standard.AddElementalFieldFormat(elemental);
        return &elemental->format;
    }
    FieldFormat* DefineField(std::string_view name, CompositeFieldFormat* composite) {
        Name(composite->format, name);
        standard.AddCompositeFieldFormat(composite);
        return &composite->format;
    }

    /// `element` names it in XML; its name is the same in capitals.
    SetFormat* DefineSet(std::string_view identifier, std::string_view element,
                         std::initializer_list<Field> positions) {
        SetFormat* set = NewSet(identifier, element, positions);
        standard.AddSetFormat(set);
        return set;
    }

    // The structure of a message.

    using Piece = std::variant<SegmentComponent*, Alternative*>;

    SetFormatPosition* Set(std::string_view identifier, const Occurrence& occurrence = {}) {
        const auto known = standard.setsById.find(identifier);
        SetFormatPosition* position = Position(
            known == standard.setsById.end() ? DefineSet(identifier, identifier, {}) : known->second.get(),
            occurrence);
        if (occurrence.number == kFreeTextNumber) position->setFormat->freeText = true;
        position->hasFollowers = !position->setFormat->freeText;
        return position;
    }

    SegmentStructure* Segment(std::string_view name, const std::vector<Piece>& pieces,
                              const Occurrence& occurrence = {.maximum = 2147483646}) {
        auto* segment = heap.Make<SegmentStructure>();
        Describe(*segment, name, occurrence);
        for (const Piece& piece : pieces) {
            auto* const* choice = std::get_if<Alternative*>(&piece);
            segment->alternatives.push_back(choice ? *choice : Single(std::get<SegmentComponent*>(piece)));
        }
        return segment;
    }

    Alternative* Choice(AlternativeKind kind, std::initializer_list<SegmentComponent*> components) {
        auto* choice = heap.Make<Alternative>();
        choice->kind = kind;
        for (SegmentComponent* component : components) {
            choice->components.push_back(component);
            if (kind != AlternativeKind::OneRequired || component->IsSegmentStructure()) continue;
            component->required = false;
            component->occurrence = 'C';
        }
        return choice;
    }

    MessageFormat* Message(std::string_view name, const std::vector<Piece>& pieces,
                           const std::vector<std::string>& rules = {}) {
        auto* message = heap.Make<MessageFormat>(&standard);
        message->name = name;
        message->identifier = name;
        message->xmlName = name;
        for (const std::string& rule : rules) message->rules.emplace_back(heap.Get(), rule);

        message->mainStructure = Segment("Top level dummy segment", pieces, {});
        message->mainStructure->name = "Top level segment";
        message->specialStructure = heap.Make<SegmentStructure>();
        for (const Special& special : kSpecials) {
            message->specialStructure->alternatives.push_back(Single(SpecialPosition(special)));
        }
        Register(*message, *message->mainStructure);
        Register(*message, *message->specialStructure);

        message->BuildIndexes();
        standard.messageFormats.push_back(message);
        return message;
    }

    FieldBuilder fields;
    HeapFixture& heap = fields.heap;
    Standard& standard;
    FieldFormat* freeText = nullptr;

private:
    struct Special {
        int number;
        std::string_view identifier, element;
    };
    static constexpr Special kSpecials[] = {{kUnrecognisedSet, "UNRECOG", "Unrecognised"},
                                            {kSetInformation, "AMPN", "Amplification"},
                                            {kGroupInformation, "NARR", "Narrative"}};

    void Name(FieldFormat& format, std::string_view name) {
        format.name = name;
        format.ffirn = ++lastFieldFormat_;
        format.fudn = 1;
    }

    SetFormat* NewSet(std::string_view identifier, std::string_view element,
                      std::initializer_list<Field> positions) {
        auto* set = heap.Make<SetFormat>();
        set->identifier = identifier;
        set->formatIdentifier = identifier;
        set->name = Ascii::ToUpper(element);
        set->xsdName = element;
        for (const Field& field : positions) {
            set->fieldPositions.push_back(Position(field));
            set->fieldPositions.back()->positionNumber = static_cast<int>(set->fieldPositions.size());
            if (field.inGroup) set->hasGroup = true;
        }
        set->NumberPositions();
        return set;
    }

    FieldFormatPosition* Position(const Field& field) {
        auto* position = heap.Make<FieldFormatPosition>();
        position->name = field.name;
        position->xmlName = field.name;
        position->minimum = field.required ? 1 : 0;
        position->maximum = 1;
        position->occurrence = field.required ? 'M' : 'O';
        position->groupAutomatNumber = field.inGroup ? 42 : -1;
        for (std::size_t i = 0; i < field.formats.size(); ++i) {
            auto* assigned = heap.Make<AssignedFieldFormat>(field.formats[i]);
            assigned->elementName = field.name;
            assigned->justification = field.justification;
            if (i < field.descriptors.size()) assigned->descriptor = field.descriptors[i];
            position->assignedFieldFormats.push_back(assigned);
        }
        position->NumberAssignedFieldFormats();
        return position;
    }

    SetFormatPosition* Position(SetFormat* set, const Occurrence& occurrence) {
        auto* position = heap.Make<SetFormatPosition>();
        Describe(*position, set->xsdName, occurrence);
        position->name = set->name;
        position->setFormat = set;
        position->setSequenceNumber = occurrence.number;
        return position;
    }

    SetFormatPosition* SpecialPosition(const Special& special) {
        return Position(standard.Find(kSetById, special.identifier, Report::Yes),
                        {.number = special.number, .maximum = 0});
    }

    static void Describe(SegmentComponent& component, std::string_view name, const Occurrence& occurrence) {
        component.name = name;
        component.xmlName = name;
        component.required = occurrence.required;
        component.occurrence = occurrence.required ? 'M' : 'O';
        component.minimumRepeatability = occurrence.required ? 1 : 0;
        component.maximumRepeatability = occurrence.maximum;
    }

    Alternative* Single(SegmentComponent* component) {
        auto* alternative = heap.Make<Alternative>();
        alternative->required = component->IsSegmentStructure() && component->required;
        alternative->components.push_back(component);
        return alternative;
    }

    static void Register(MessageFormat& message, SegmentStructure& segment) {
        for (const Ref<Alternative>& alternative : segment.alternatives) {
            for (const Ref<SegmentComponent>& component : alternative->components) {
                if (SegmentStructure* nested = component->AsSegment()) {
                    Register(message, *nested);
                } else {
                    message.AddSetFormat(component->AsSetPosition()->setFormat.get());
                }
            }
        }
    }

    std::uint32_t lastFieldFormat_ = 0;
};

}  // namespace Zireru4::Definition
