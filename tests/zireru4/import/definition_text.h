#pragma once

#include <sstream>
#include <string>
#include <string_view>

#include "zireru4/store/definition/standard.h"

namespace Zireru4::Definition {

/// Writes what an import has made, in lines for people:
///
///     0001/001 WordsType "WORDS" pattern 1..12 /[A-Z0-9 ]{1,12}/
///     LINE "A LINEAR SET" LinearType
///       1 WHERE <Where> 1..1 M: AT:PlaceType <Exact>, WordsType <Rough>
///     SOME NAME "TITLE OF THE MESSAGE" <SomeName>
///       1 IDENTITY <Identity> MSGID #1 1..1 M, then 995 996 997
///
/// "*" stands for an unlimited number.
class DefinitionText {
public:
    static std::string Of(const Standard& standard) {
        DefinitionText text;
        for (const auto& format : standard.elementalFieldFormats) text.Write(*format);
        text.out_ << '\n';
        for (const auto& format : standard.compositeFieldFormats) text.Write(*format);
        text.out_ << '\n';
        for (const auto& set : standard.setFormats) text.Write(*set);
        text.out_ << '\n';
        for (const auto& message : standard.messageFormats) text.Write(*message);
        return text.out_.str();
    }

    template <class Definition> static std::string Of(const Definition& definition) {
        DefinitionText text;
        text.Write(definition);
        return text.out_.str();
    }

private:
    // ---- Fields

    void Write(const FieldFormat& format) {
        out_ << format.GetFirnFudn() << ' ' << format.name.View();
        Write(" \"", format.fudName, "\"");
        Write(" (", format.explanation, ")");
    }

    void Write(const ElementalFieldFormat& field) {
        static constexpr std::string_view kKinds[] = {"pattern", "integer", "range",     "decimal",
                                                      "nothing", "list",    "free text", "undefined"};
        Write(field.format);
        out_ << ' ' << kKinds[static_cast<int>(field.kind)] << ' ' << field.minimumLength << ".."
             << field.maximumLength;
        if (field.blankSpace) out_ << " blank";
        if (const auto* entry = field.instructiveEntry.get()) {
            if (field.instructive) out_ << " instructive";
            WritePatterns(entry->patterns, entry->inputAssistance);
        }
        if (const auto* range = field.integerRange.get()) {
            out_ << " [" << range->lowerBound.View() << ", " << range->upperBound.View() << "]";
            WritePatterns(range->patterns, range->inputAssistance);
        }
        if (const auto* range = field.decimalRange.get()) {
            out_ << " [" << range->lowerBound.View() << ", " << range->upperBound.View() << "] places "
                 << range->minimumDecimalPlaces << ".." << range->maximumDecimalPlaces;
            WritePatterns(range->patterns, range->inputAssistance);
        }
        if (const auto* range = field.alphaNumericRange.get()) {
            out_ << ' ' << range->dataType.View();
            for (const auto* values :
                 {&range->startValues, &range->nextValues, &range->finishValues, &range->omittedValues}) {
                for (const Text& value : *values) out_ << " '" << value.View() << "'";
            }
            WritePatterns(range->patterns, {});
        }
        if (const auto* list = field.listEntry.get()) {
            for (const Entry::Individual& value : list->individuals) {
                out_ << ' ' << value.dataCode.View() << '=' << value.dataItem.View();
                Write(" (", value.explanation, ")");
                Write(" help: ", value.inputAssistance, ";");
            }
        }
        WriteCharacters(field.format);
    }

    void Write(const CompositeFieldFormat& field) {
        Write(field.format);
        for (std::size_t i = 0; i < field.elements.size(); ++i) {
            out_ << ' ' << field.elements[i]->format.name.View() << " <" << field.elementNames[i].View()
                 << ">";
        }
        WriteCharacters(field.format);
    }

    void WritePatterns(const List<Text>& patterns, std::string_view inputAssistance) {
        for (const Text& pattern : patterns) out_ << " /" << pattern.View() << '/';
        Write(" help: ", inputAssistance, ";");
    }

    void WriteCharacters(const FieldFormat& format) {
        out_ << " of";
        for (const Text& pattern : format.characterPatterns) out_ << ' ' << pattern.View();
        out_ << '\n';
    }

    // ---- Sets

    void Write(const SetFormat& set) {
        out_ << set.identifier.View() << " \"" << set.name.View() << "\" " << set.xsdName.View();
        if (set.formatIdentifier != set.identifier.View()) out_ << " id " << set.formatIdentifier.View();
        if (set.columnar) out_ << " columnar";
        if (set.freeText) out_ << " free text";
        if (set.specialSetNumber != 0) out_ << " #" << set.specialSetNumber;
        if (set.hasGroup) WriteOccurrences(" group ", set.groupMinimum, set.groupMaximum);
        if (!set.groupMaximumText.empty() || !set.groupMinimumText.empty() || set.groupOccurrence) {
            out_ << " '" << set.groupMinimumText.View() << "'..'" << set.groupMaximumText.View() << "' "
                 << set.groupOccurrence;
        }
        out_ << '\n';
        for (const auto& position : set.fieldPositions) Write(*position);
    }

    void Write(const FieldFormatPosition& position) {
        out_ << "  " << position.positionNumber << ' ' << position.name.View() << " <"
             << position.xmlName.View() << ">";
        Write(" (", position.positionConcept, ")");
        Write(" column ", position.columnHeader, "");
        WriteOccurrences(" ", position.minimum, position.maximum);
        out_ << ' ' << position.occurrence;
        if (position.nillable) out_ << " nillable";
        out_ << " =" << position.automatNumber;
        if (position.groupAutomatNumber != -1) out_ << " in group from =" << position.groupAutomatNumber;
        std::string_view separator = ": ";
        for (const auto& assigned : position.assignedFieldFormats) {
            out_ << separator;
            separator = ", ";
            Write("", assigned->descriptor, ":");
            out_ << assigned->fieldFormat->name.View() << ' ' << assigned->fieldFormat->GetFirnFudn();
            if (assigned->elementName != position.xmlName.View()) Write(" <", assigned->elementName, ">");
            Write(" $", assigned->defaultVariable, "");
            Write(" (", assigned->useDescription, ")");
            if (assigned->justification == Justification::Left) out_ << " left";
            if (assigned->justification == Justification::Right) out_ << " right";
        }
        out_ << '\n';
    }

    // ---- Messages

    void Write(const MessageFormat& message) {
        out_ << message.name.View() << " \"" << message.identifier.View() << "\" <" << message.xmlName.View()
             << ">\n";
        for (const Text& rule : message.rules) out_ << "  rule " << rule.View() << '\n';
        Write(*message.mainStructure, "  ");
        Write(*message.specialStructure, "  ");
        for (const auto& [identifier, set] : message.setFormats)
            out_ << "  " << identifier.View() << " is " << set->xsdName.View() << '\n';
    }

    void Write(const SegmentStructure& segment, const std::string& indent) {
        WriteComponent(segment, indent);
        out_ << '\n';
        for (const auto& alternative : segment.alternatives) {
            std::string inside = indent + "  ";
            if (alternative->kind != AlternativeKind::Plain || alternative->components.size() != 1) {
                out_ << inside << "choice of kind " << static_cast<int>(alternative->kind) << '\n';
                inside += "| ";
            }
            if (alternative->required) out_ << inside << "required:\n";
            for (const auto& component : alternative->components) {
                if (const SegmentStructure* nested = component->AsSegment()) {
                    Write(*nested, inside);
                } else {
                    Write(*component->AsSetPosition(), inside);
                }
            }
        }
    }

    void Write(const SetFormatPosition& position, const std::string& indent) {
        WriteComponent(position, indent);
        out_ << ' ' << position.setFormat->identifier.View() << " #" << position.setSequenceNumber;
        Write(" (", position.useDescription, ")");
        for (const auto& [field, value] : position.assignedValues) {
            out_ << " F" << field << '=' << value.View();
        }
        if (position.hasFollowers) out_ << " +followers";
        out_ << '\n';
    }

    void WriteComponent(const SegmentComponent& component, const std::string& indent) {
        out_ << indent << component.automatNumber << ' ' << component.name.View() << " <"
             << component.xmlName.View() << ">";
        WriteOccurrences(" ", component.minimumRepeatability, component.maximumRepeatability);
        out_ << ' ' << component.occurrence;
        if (component.required) out_ << " required";
    }

    // ---- Parts of lines

    void Write(std::string_view before, std::string_view text, std::string_view after) {
        if (!text.empty()) out_ << before << text << after;
    }

    void WriteOccurrences(std::string_view before, std::int32_t minimum, std::int32_t maximum) {
        out_ << before << minimum << "..";
        if (maximum == kUnbounded) {
            out_ << '*';
        } else {
            out_ << maximum;
        }
    }

    std::ostringstream out_;
};

}  // namespace Zireru4::Definition
