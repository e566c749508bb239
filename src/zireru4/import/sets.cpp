#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "api/plain/special_sets.h"
#include "runtime/ascii.h"
#include "runtime/capitalize_words.h"
#include "zireru4/import/builders.h"
#include "zireru4/import/field_numbers.h"
#include "zireru4/import/occurrence_category.h"
#include "zireru4/import/refusing_visitor.h"
#include "zireru4/import/special_sets.h"

// A set type becomes a set format: one that extends the base type of all sets, or a plain sequence of fields.
// The fields in it become field positions, and each reference to a type of fields.xsd or composites.xsd
// inside a field becomes one of the formats that the position allows.

namespace Zireru4 {
namespace {

using namespace Definition;

constexpr std::string_view kBaseType = "SetBaseType";
constexpr std::string_view kFieldsPrefix = "f:";  ///< of the types in fields.xsd

constexpr Refusal kRefusals[] = {
    {typeid(XSD::Decimal), "Elements of type xsd:decimal in simpleType are not allowed for sets."},
    {typeid(XSD::Integer), "Elements of type xsd:integer in simpleType are not allowed for sets."},
    {typeid(XSD::String), "Elements of type xsd:string in simpleType are not allowed for sets."},
    {typeid(XSD::Enumeration), "Elements of type xsd:enumeration in simpleType are not allowed for sets."},
};

/// What elements say about the next field format inside them.
struct FormatTexts {
    std::string descriptor, justification, useDescription, defaultVariable;
};

struct FormatKey {
    std::string_view key;
    std::string FormatTexts::*member;
};
constexpr FormatKey kFormatKeys[] = {
    {"FieldDescriptor", &FormatTexts::descriptor},
    {"Justification", &FormatTexts::justification},
    {"AssignedFfirnFudUseDescription", &FormatTexts::useDescription},
    {"DefaultVariable", &FormatTexts::defaultVariable},
};

/// Texts have it between descriptor and value, and so have some authors.
std::string_view WithoutSeparator(std::string_view descriptor) {
    if (descriptor.ends_with(Standard::kDescriptorSeparator))
        descriptor.remove_suffix(Standard::kDescriptorSeparator.size());
    return Ascii::Trim(descriptor);
}

Justification ParseJustification(std::string_view word) {
    if (Ascii::EqualIgnoringCase(word, "Left")) return Justification::Left;
    if (Ascii::EqualIgnoringCase(word, "Right")) return Justification::Right;
    return Justification::None;
}

class BuildSets final : public RefusingVisitor {
public:
    BuildSets(const boost::filesystem::path& file, MappedStore& store)
        : RefusingVisitor(file, kRefusals), store_(store), standard_(*store.FindRoot<Standard>()) {}

    void Visit(XSD::Schema& schema) override {
        AddUnrecognisedSet();
        VisitChildren(schema, Place::Schema);
        visited = {};
        MarkSpecialSets();
    }

    void Visit(XSD::Extension& type) override {
        const bool isSet = type.base.substr(type.base.find(':') + 1) == kBaseType;
        if (place_ != Place::Schema || !isSet) return AddFieldFormat(type, type.name, type.base);
        if (SetFormat* const set = StartSet(type)) {
            DescribeGroup(*set, AppInfos(type));
            FinishSet(type);
        }
    }

    void Visit(XSD::Sequence& type) override {
        if (place_ == Place::Field) {
            ReportInSet("'" + elementName_ +
                        "' is not called GroupOfFields, and each field in it counts alone");
        }
        if (place_ != Place::Schema) return VisitChildren(type, Place::Set);
        if (type.name == kBaseType) return NameSpecialSets(type);
        if (StartSet(type)) FinishSet(type);
    }

    void Visit(XSD::Element& element) override {
        if (element.name == standard_.GetAmplificationName() || element.name == standard_.GetNarrativeName())
            return ReportLostField(element);
        if (element.name == "GroupOfFields") return AddGroup(element);
        if (!set_) return;  // a choice at the top level is no set

        elementName_ = element.name;
        const std::string justificationOfColumn = formatTexts_.justification;  // when this is an alternative
        ReadFormatTexts(element);
        if (!position_) position_ = MakePosition(element);
        if (element.type.empty()) {
            VisitChildren(element, Place::Field);
        } else if (FieldFormat* const format = FindByName(element.type)) {
            AssignFormat(*format);
        } else {
            ReportInSet("Field '" + element.name + "' has no format, since '" + element.type +
                        "' is neither a type of fields, whose prefix is 'f:', nor one of composites");
        }
        if (position_ && element.maxOccurs > 1)
            ReportInSet("Only a GroupOfFields repeats, and field '" + element.name + "' counts once");
        if (place_ == Place::Set) FinishPosition();
        formatTexts_ = {};
        formatTexts_.justification = justificationOfColumn;
    }

    void Visit(XSD::Choice& choice) override {
        if (place_ == Place::Set && !position_) {
            errors_.ReportAndThrow(Here(), "Choice '" + choice.name + "' stands among the fields of a set.");
        }
        if (position_ && (choice.maxOccurs > 1 || (choice.minOccurs == 0 && position_->IsRequired()))) {
            ReportInSet("A choice has one value, and '" + elementName_ +
                        "' does not follow its minOccurs and maxOccurs");
        }
        VisitChildren(choice, Place::Field);
    }

    void Visit(XSD::SimpleContent& type) override { AddFieldFormat(type, type.typeName, type.base); }

private:
    /// What the visited nodes are part of.
    enum class Place { Schema, Set, Field };

    void VisitChildren(const XSD::Collection& node, Place place) {
        const Place outside = std::exchange(place_, place);
        for (const auto& child : node.children) child->Accept(*this);
        place_ = outside;
    }

    /// What the schema says and the set does not follow.
    void ReportInSet(const std::string& text) {
        errors_.ReportError(Here(), text + ", in set type '" + std::string(set_->xsdName) + "'.");
    }

    // ---- Sets

    /// For lines of a message that are no set.
    void AddUnrecognisedSet() {
        ElementalFieldFormat& text = standard_.GetElementalFieldFormat("FreeTextType");
        auto* const position = store_.Make<FieldFormatPosition>();
        position->positionNumber = 1;
        position->name = "FREE TEXT";
        position->xmlName = "FreeTextType";
        position->minimum = position->maximum = 1;
        position->nillable = true;
        position->occurrence = 'M';
        position->assignedFieldFormats.push_back(store_.Make<AssignedFieldFormat>(&text.format));

        auto* const set = store_.Make<SetFormat>();
        set->xsdName = Standard::kUnrecognisedSetDescription;
        set->name = UpperCase(SplitWords(Standard::kUnrecognisedSetDescription));
        set->identifier = kUnrecognisedSetName;
        set->formatIdentifier = kUnrecognisedSetName;
        set->fieldPositions.push_back(position);
        set->NumberPositions();
        standard_.AddSetFormat(set);
    }

    /// The first two elements of the base type are the sets that may follow any other.
    void NameSpecialSets(const XSD::Sequence& baseType) {
        std::vector<std::string_view> names;
        for (const auto& child : baseType.children) {
            if (const auto* const element = dynamic_cast<const XSD::Element*>(child.get()))
                names.push_back(element->name);
        }
        if (names.size() < 2) errors_.ReportAndThrow(Here(), "SetBaseType base set incomplete.");
        standard_.amplificationName = names[0];
        standard_.narrativeName = names[1];
    }

    void MarkSpecialSets() {
        const auto specialSets = GetSpecialSets(standard_);
        for (const auto& set : standard_.setFormats) {
            for (const SpecialSet& special : specialSets) {
                if (set->name != special.name) continue;
                const SetFormat& first = standard_.GetSetFormat(special.name);
                if (set.get() != &first) {
                    errors_.ReportError(
                        Here(), "Set type '" + std::string(set->xsdName) + "' has the SetFormatName of '" +
                                    std::string(first.xsdName) + "', which alone may follow any set.");
                }
                set->freeText = true;
                set->specialSetNumber = special.number;
                break;
            }
        }
    }

    /// Null when the standard has a set of this type already.
    SetFormat* StartSet(const XSD::ComplexType& type) {
        if (standard_.Find(kSetByXsdName, type.name, Report::No)) return nullptr;
        set_ = store_.Make<SetFormat>();
        set_->xsdName = type.name;
        set_->identifier = Ascii::Trim(type.GetAttribute("setid"));
        if (type.annotation) {
            const AppInfos texts(type);
            set_->name = texts.Last("SetFormatName");
            set_->formatIdentifier = Ascii::Trim(texts.Last("SetFormatIdentifier"));
            const std::string_view columnar = Ascii::Trim(texts.Last("ColumnarIndicator"));
            set_->columnar = columnar == "Y";
            if (!set_->columnar && !columnar.empty() && columnar != "N")
                ReportInSet("The ColumnarIndicator is neither Y nor N, and there is no table");
            if (set_->identifier.empty()) set_->identifier = set_->formatIdentifier;
        } else {
            std::string_view name = type.name;
            if (name.ends_with("Type")) name.remove_suffix(4);
            set_->name = UpperCase(SplitWords(name));
            set_->formatIdentifier = set_->identifier;
        }
        return set_;
    }

    static void DescribeGroup(SetFormat& set, const AppInfos& texts) {
        const std::string_view maximum = Ascii::Trim(texts.Last("MaximumRepeatabilityForGroupOfFields"));
        const std::string_view occurrence = Ascii::Trim(texts.Last("GroupOfFieldsOccurrenceCategory"));
        set.groupMaximumText = maximum == "unbounded" ? "-1" : maximum;
        set.groupMinimumText = Ascii::Trim(texts.Last("MinimumRepeatabilityForGroupOfFields"));
        set.groupOccurrence = occurrence.empty() ? '\0' : occurrence.front();
    }

    void FinishSet(const XSD::ComplexType& type) {
        VisitChildren(type, Place::Set);
        visited = type.place;
        if (set_->identifier.empty())
            ReportInSet("No text has a set with neither setid nor SetFormatIdentifier");
        if (set_->columnar && !set_->hasGroup) ReportInSet("A table without GroupOfFields has a single row");
        set_->NumberPositions();
        standard_.AddSetFormat(set_);
        set_ = nullptr;
    }

    // ---- Fields

    /// Sets may repeat the special sets of their base type. Whatever has a value was meant as a field.
    void ReportLostField(const XSD::Element& element) {
        const auto* const content = element.children.empty() ? nullptr : element.children.front().get();
        const auto* const extension = dynamic_cast<const XSD::Extension*>(content);
        const bool isField = dynamic_cast<const XSD::SimpleContent*>(content) ||
                             FindByName(extension ? extension->base : element.type);
        if (set_ && isField)
            ReportInSet("Field '" + element.name + "' has the name of a special set, and is left out");
    }

    void AddGroup(const XSD::Element& group) {
        if (!set_) errors_.ReportAndThrow(Here(), "Element 'GroupOfFields' stands outside a set.");
        if (set_->hasGroup) ReportInSet("The fields of a second GroupOfFields belong to the first one");
        if (!group.type.empty())
            ReportInSet("The GroupOfFields has no field, since it names its type: '" + group.type + "'");
        set_->hasGroup = true;
        set_->groupMaximum = group.maxOccurs;
        set_->groupMinimum = group.minOccurs;
        isInGroup_ = true;
        VisitChildren(group, Place::Set);
        isInGroup_ = false;
    }

    FieldFormatPosition* MakePosition(const XSD::Element& element) {
        const AppInfos texts(element);
        const std::string_view name = Ascii::Trim(texts.Last("FieldFormatPositionName"));
        auto* const position = store_.Make<FieldFormatPosition>();
        position->positionNumber = static_cast<std::int32_t>(set_->fieldPositions.size()) + 1;
        position->name = name.empty() ? std::string_view(element.name) : name;
        position->xmlName = element.name;
        position->positionConcept = texts.Last("FieldFormatPositionConcept");
        position->columnHeader = Ascii::Trim(texts.Last("ColumnHeader"));
        position->minimum = element.minOccurs;
        position->maximum = element.maxOccurs;
        position->nillable = element.nillable == "true";
        position->occurrence =
            position->IsRequired() ? 'M' : ReadOccurrenceCategory(texts.Last("OccurrenceCategory"));
        if (isInGroup_) position->groupAutomatNumber = 0;  // NumberPositions knows the number
        return position;
    }

    void FinishPosition() {
        if (!position_) return;  // it ended with an element inside it
        position_->NumberAssignedFieldFormats();
        if (set_->groupMaximum > 1 && !isInGroup_ && !position_->KeepsMarkers()) {
            ReportInSet("Texts have field '" + std::string(position_->xmlName) +
                        "' only behind a single row, since their GroupOfFields repeats");
        }
        set_->fieldPositions.push_back(position_);
        position_ = nullptr;
    }

    // ---- Formats of a field

    void ReadFormatTexts(const XSD::Node& node) {
        const AppInfos texts(node);
        for (const auto& [key, member] : kFormatKeys) {
            formatTexts_.*member = std::string(Ascii::Trim(texts.Last(key, formatTexts_.*member)));
        }
    }

    void AddFieldFormat(const XSD::ComplexType& reference, const std::string& typeName,
                        const std::string& fieldType) {
        if (!position_) {
            errors_.ReportAndThrow(Here(), "Type '" + (set_ ? std::string(set_->xsdName) : typeName) +
                                               "' has a field format outside a field: " + fieldType);
        }
        ReadFormatTexts(reference);
        AssignFormat(FindFieldFormat(fieldType, ParseFfirnFudn(reference.GetAttribute("ffirnFudn"))));
    }

    void AssignFormat(FieldFormat& format) {
        auto* const assigned = store_.Make<AssignedFieldFormat>(&format);
        assigned->elementName = elementName_;
        assigned->descriptor = WithoutSeparator(formatTexts_.descriptor);
        assigned->useDescription = formatTexts_.useDescription;
        assigned->defaultVariable = formatTexts_.defaultVariable;
        if (set_->columnar) assigned->justification = ParseJustification(formatTexts_.justification);
        position_->assignedFieldFormats.push_back(assigned);
    }

    /// Null when there is none. The prefix tells the two kinds of formats apart.
    FieldFormat* FindByName(const std::string& fieldType) {
        const std::string name = fieldType.substr(fieldType.find(':') + 1);
        if (fieldType.starts_with(kFieldsPrefix)) {
            auto* const elemental = standard_.Find(kElementalByName, name, Report::No);
            return elemental ? &elemental->format : nullptr;
        }
        auto* const composite = standard_.Find(kCompositeByName, name, Report::No);
        return composite ? &composite->format : nullptr;
    }

    /// By its numbers, else by its name.
    FieldFormat& FindFieldFormat(const std::string& fieldType, const FieldNumbers& numbers) {
        const std::string name = fieldType.substr(fieldType.find(':') + 1);
        if (fieldType.starts_with(kFieldsPrefix)) {
            auto* const numbered =
                numbers.AreSet() ? standard_.Find(kElementalByKey, numbers.Key(), Report::No) : nullptr;
            if (!numbered) return standard_.GetElementalFieldFormat(name).format;
            CompareNumbers(numbered->format, standard_.Find(kElementalByName, name, Report::No));
            return numbered->format;
        }
        auto* format =
            numbers.AreSet() ? standard_.Find(kCompositeByKey, numbers.Key(), Report::Yes) : nullptr;
        if (format) {
            CompareNumbers(format->format, standard_.Find(kCompositeByName, name, Report::No));
            return format->format;
        }
        format = standard_.Find(kCompositeByName, name, Report::Yes);
        if (!format) errors_.ReportAndThrow(Here(), "Unable to find field format in standard, name: " + name);
        return format->format;
    }

    /// A type without numbers of its own, such as that of free text, may have those of another.
    void CompareNumbers(const FieldFormat& numbered, const auto* named) {
        if (named && named->format.ffirn != 0) ReportOtherName(errors_, named->format.name, numbered);
    }

    MappedStore& store_;
    Standard& standard_;
    Place place_ = Place::Schema;
    SetFormat* set_ = nullptr;  ///< being read; null between sets
    bool isInGroup_ = false;
    FieldFormatPosition* position_ = nullptr;  ///< being read; null between fields
    std::string elementName_;                  ///< of the field, or of an alternative inside it
    FormatTexts formatTexts_;
};

}  // namespace

void ImportSets(const boost::filesystem::path& file, MappedStore& store) {
    BuildSets(file, store).Build();
}

}  // namespace Zireru4
