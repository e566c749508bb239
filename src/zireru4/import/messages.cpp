#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include <boost/lexical_cast.hpp>

#include "runtime/ascii.h"
#include "runtime/capitalize_words.h"
#include "zireru4/import/appinfo.h"
#include "zireru4/import/builders.h"
#include "zireru4/import/occurrence_category.h"
#include "zireru4/import/special_sets.h"
#include "zireru4/import/xsd/documents.h"
#include "zireru4/import/xsd/placed_errors.h"

// A message is a segment: a sequence of alternatives, one for each element or choice in its type. An element
// with a set type is a set position; an element that holds a sequence or a choice is a segment again.

namespace Zireru4 {
namespace {

using namespace Definition;

constexpr std::string_view kTopSegmentName = "Top level segment";
constexpr std::string_view kRule = "MtfStructuralRelationshipRule";

struct AlternativeType {
    std::string_view text;
    AlternativeKind kind;
};
constexpr AlternativeType kAlternativeTypes[] = {
    {"Mutually Exclusive, One Required", AlternativeKind::OneRequired},
    {"Mutually Exclusive, None Required", AlternativeKind::NoneRequired},
    {"At Least One Required", AlternativeKind::AtLeastOneRequired},
};

AlternativeKind ParseAlternativeType(std::string_view text) {
    for (const AlternativeType& type : kAlternativeTypes) {
        if (type.text == Ascii::Trim(text)) return type.kind;
    }
    return AlternativeKind::Unknown;
}

/// What sets and segments say in the same way.
void Describe(SegmentComponent& component, const XSD::Element& element, std::string_view nameKey) {
    component.xmlName = element.name;
    component.minimumRepeatability = element.minOccurs;
    component.maximumRepeatability = element.maxOccurs;

    const AppInfos texts(element);
    component.name = texts.First(nameKey);
    component.occurrence = ReadOccurrenceCategory(texts.First("OccurrenceCategory"));
    component.required = component.occurrence == 'M';
    const std::string_view minimum = Ascii::Trim(texts.First("MinimumRepeatability"));
    if (!minimum.empty()) component.minimumRepeatability = boost::lexical_cast<std::int32_t>(minimum);
}

using Parts = std::vector<std::shared_ptr<XSD::Node>>;

/// What there is to choose from, as reports call a choice.
std::string NamesOf(const XSD::Choice& choice) {
    std::string names;
    for (const auto& child : choice.children) {
        const auto* const element = dynamic_cast<const XSD::Element*>(child.get());
        if (element) names += (names.empty() ? "" : " | ") + element->name;
    }
    return "'" + names + "'";
}

class BuildMessages {
public:
    BuildMessages(const boost::filesystem::path& file, MappedStore& store)
        : file_(file), errors_(file, [this] { return place_; }), store_(store),
          standard_(*store.FindRoot<Standard>()), specialSets_(GetSpecialSets(standard_)) {}

    void Build() {
        const auto schema = XSD::OpenMessageSchema(file_);
        standard_.ismNamespace = schema->ismNamespace;
        standard_.xmlLang = schema->xmlLang;
        errors_.Watch([&] {
            for (const auto& type : schema->children) AddMessage(*type);
            if (schema->children.empty()) errors_.ReportAndThrow(Here(), "The standard has no message.");
        });
    }

private:
    void AddMessage(const XSD::Node& node) {
        place_ = node.place;
        // Whatever is no sequence throws std::bad_cast: it is no message.
        const auto& type = dynamic_cast<const XSD::Sequence&>(node);
        const AppInfos texts = AppInfos(type).OnlyFirst();
        const std::string_view name = Ascii::Trim(texts.First("MtfIdentifier"));
        if (name.empty()) errors_.ReportAndThrow(Here(), "Message '" + type.name + "' has no MtfIdentifier.");
        if (standard_.FindMessageFormat(name, Report::No)) {
            return errors_.ReportError(
                Here(), "Another message has the same MtfIdentifier, and this one does not count.");
        }

        message_ = store_.Make<MessageFormat>(&standard_);
        message_->name = name;
        message_->identifier = texts.First("MtfName");
        message_->xmlName = type.name;
        const std::vector<std::string> rules = texts.All(kRule);
        for (const std::string& rule : rules) message_->rules.emplace_back(HeapOf(message_->rules), rule);
        for (const std::string& rule : AppInfos(type).All(kRule)) {
            if (std::ranges::find(rules, rule) != rules.end()) continue;
            errors_.ReportError(Here(), "Only rules in the first appinfo count, and not this one: " + rule);
        }
        AddMainStructure(type);
        AddSpecialStructure();
        place_ = node.place;
        BuildIndexes();
        standard_.messageFormats.push_back(message_);
    }

    void BuildIndexes() try {
        for (const std::string& fault : message_->BuildIndexes()) errors_.ReportError(Here(), fault);
    } catch (const ZOLT::Exception& tooManyComponents) {
        errors_.ReportAndThrow(tooManyComponents.GetLocation(), tooManyComponents.what());
    }

    void AddMainStructure(const XSD::Sequence& type) {
        SegmentStructure& segment = *store_.Make<SegmentStructure>();
        segment.name = kTopSegmentName;
        segment.xmlName = "Top level dummy segment";
        segment.required = false;
        segment.maximumRepeatability = 1;
        AddAlternatives(segment, type.children);
        message_->mainStructure = &segment;
    }

    void AddSpecialStructure() {
        SegmentStructure& segment = *store_.Make<SegmentStructure>();
        for (const SpecialSet& special : specialSets_) {
            auto* const alternative = store_.Make<Alternative>();
            auto* const position = store_.Make<SetFormatPosition>();
            position->name = special.name;
            position->xmlName = special.xmlName;
            position->setSequenceNumber = special.number;
            position->setFormat = &standard_.GetSetFormat(special.name);
            alternative->components.push_back(position);
            segment.alternatives.push_back(alternative);
        }
        message_->specialStructure = &segment;
    }

    // ---- Segments

    void AddSegment(const XSD::Element& element, const Parts& content, Alternative& alternative) {
        SegmentStructure& segment = *store_.Make<SegmentStructure>();
        alternative.components.push_back(&segment);
        Describe(segment, element, "SegmentStructureName");
        if (!element.annotation) segment.name = kTopSegmentName;
        CheckOccurrence(segment, element, alternative);
        if (segment.required) alternative.required = true;
        AddAlternatives(segment, content);
    }

    void AddAlternatives(SegmentStructure& segment, const Parts& content) {
        for (const auto& child : content) {
            auto* const alternative = store_.Make<Alternative>();
            if (child->place.line > 0) place_ = child->place;
            if (const auto* const choice = dynamic_cast<const XSD::Choice*>(child.get())) {
                AddChoice(*choice, *alternative);
            } else if (const auto* const element = dynamic_cast<const XSD::Element*>(child.get())) {
                AddElement(*element, *alternative);
            }
            segment.alternatives.push_back(alternative);
        }
    }

    void AddChoice(const XSD::Choice& choice, Alternative& alternative) {
        alternative.kind = ParseAlternativeType(AppInfos(choice).OnlyFirst().First("AlternativeType"));
        if (alternative.kind == AlternativeKind::AtLeastOneRequired)
            errors_.ReportAndThrow(Here(), "At Least One Required not supported!");
        CheckOccurrence(choice, alternative.kind);
        for (const auto& child : choice.children) {
            const auto* const element = dynamic_cast<const XSD::Element*>(child.get());
            if (!element) continue;
            place_ = element->place;
            AddElement(*element, alternative);
        }
    }

    void AddElement(const XSD::Element& element, Alternative& alternative) {
        if (element.children.empty()) {
            AddSet(element, element.type, kFreeTextNumber, alternative);
        } else {
            AddContent(element, alternative);
        }
    }

    void AddContent(const XSD::Element& element, Alternative& alternative) {
        const XSD::Node* const content = element.children.front().get();
        if (const auto* const segment = dynamic_cast<const XSD::Sequence*>(content)) {
            AddSegment(element, segment->children, alternative);
        } else if (dynamic_cast<const XSD::Choice*>(content)) {
            AddSegment(element, element.children, alternative);
        } else if (const auto* const set = dynamic_cast<const XSD::Extension*>(content)) {
            const std::string& number = set->GetAttribute("setSeq");
            AddSet(element, set->base, number.empty() ? -1 : boost::lexical_cast<std::int32_t>(number),
                   alternative);
        } else {
            errors_.ReportError(Here(), "Element '" + element.name +
                                            "' is neither a set nor a segment, and does not count.");
        }
    }

    // ---- What minOccurs and maxOccurs say, and does not count

    /// Without the word an element is optional that the schema requires.
    void CheckOccurrence(const SegmentComponent& component, const XSD::Element& element,
                         const Alternative& alternative) {
        const bool isOptional = element.minOccurs == 0 || alternative.kind != AlternativeKind::Plain;
        if (component.required || isOptional) return;
        const std::string_view word = Ascii::Trim(AppInfos(element).First("OccurrenceCategory"));
        if (word == "Conditional" || word == "Optional") return;
        errors_.ReportError(Here(), "'" + element.name +
                                        "' may be missing, whatever its minOccurs says, since its "
                                        "OccurrenceCategory is not 'Mandatory'.");
    }

    void CheckOccurrence(const XSD::Choice& choice, AlternativeKind kind) {
        const std::string name = "The choice " + NamesOf(choice);
        if (choice.maxOccurs != 1) {
            errors_.ReportError(Here(), name + " does not repeat, whatever its maxOccurs says. What stands "
                                               "in it may.");
        }
        if (choice.minOccurs == 0 && kind == AlternativeKind::OneRequired) {
            errors_.ReportError(Here(), name + " cannot be missing, whatever its minOccurs says, since its "
                                               "AlternativeType requires one.");
        }
        if (choice.minOccurs != 0 && kind == AlternativeKind::Unknown) {
            errors_.ReportError(Here(), name + " may be missing, whatever its minOccurs says, since its "
                                               "AlternativeType does not require one.");
        }
    }

    // ---- Sets

    void AddSet(const XSD::Element& element, const std::string& setType, std::int32_t number,
                Alternative& alternative) {
        auto* const position = store_.Make<SetFormatPosition>();
        Describe(*position, element, "SetFormatPositionName");
        position->setSequenceNumber = number;
        position->useDescription = AppInfos(element).First("SetFormatPositionUseDescription");
        if (!element.annotation) {
            position->name = UpperCase(SplitWords(element.name));
            position->occurrence = 'C';
            position->required = element.minOccurs > 0;
        }
        CheckOccurrence(*position, element, alternative);
        if (alternative.kind == AlternativeKind::OneRequired) {
            position->occurrence = 'C';
            position->required = false;
        }

        // Types of sets have a prefix of two characters: "s:".
        if (setType.size() < 2)
            errors_.ReportAndThrow(Here(), "Element '" + element.name + "' has no type of a set.");
        SetFormat& set = standard_.GetSetFormatByXsdName(setType.substr(2));
        if (number == kFreeTextNumber) set.freeText = true;
        position->setFormat = &set;
        position->hasFollowers = !set.freeText;
        message_->AddSetFormat(&set);
        alternative.components.push_back(position);
    }

    const boost::filesystem::path file_;
    XSD::PlacedErrors errors_;
    XSD::Place place_;  ///< of what is being built
    MappedStore& store_;
    Standard& standard_;
    const std::array<SpecialSet, 3> specialSets_;
    MessageFormat* message_ = nullptr;  ///< being built
};

}  // namespace

void ImportMessages(const boost::filesystem::path& file, MappedStore& store) {
    BuildMessages(file, store).Build();
}

}  // namespace Zireru4
