#include <algorithm>
#include <set>
#include <string>
#include <string_view>

#include <boost/lexical_cast.hpp>
#include <gmpxx.h>

#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "zireru4/import/builders.h"
#include "zireru4/import/field_numbers.h"
#include "zireru4/import/refusing_visitor.h"

// Every simple type becomes one format. Free text and the blank inside composites need two types, since only
// a complex one can have attributes: the simple one says what the text may hold, the complex one is what sets
// and composites refer to. The latter gets its patterns and lengths when all types have been read.

namespace Zireru4 {
namespace {

using namespace Definition;

constexpr Refusal kRefusals[] = {
    {typeid(XSD::Choice), "Elements of type choice in complexType are not allowed for elemental fields."},
    {typeid(XSD::Element),
     "Elements of type element in choice/sequence are not allowed for elemental fields."},
    {typeid(XSD::Extension),
     "Elements of type extension in complexContent are not allowed for elemental fields."},
    {typeid(XSD::Sequence), "Elements of type sequence in complexType are not allowed for elemental fields."},
};

/// How the names of the two types of a pair end.
struct TypePair {
    std::string_view simple, complex;
    FieldKind kind;  ///< of the complex one
};
constexpr TypePair kTypePairs[] = {
    {"FreeTextBaseType", "FreeTextType", FieldKind::FreeText},
    {"BlankSpaceCharacterBaseType", "BlankSpaceCharacterType", FieldKind::Instructive},
};

/// Null when the name is not that of the simple type of a pair.
const TypePair* FindTypePair(std::string_view typeName) {
    for (const TypePair& pair : kTypePairs) {
        if (typeName.ends_with(pair.simple)) return &pair;
    }
    return nullptr;
}

struct RangeValues {
    std::string_view key;
    List<Text> Entry::Range::AlphaNumeric::*member;
};
constexpr RangeValues kRangeValues[] = {
    {"StartValue", &Entry::Range::AlphaNumeric::startValues},
    {"NextValue", &Entry::Range::AlphaNumeric::nextValues},
    {"FinishValue", &Entry::Range::AlphaNumeric::finishValues},
    {"OmitValue", &Entry::Range::AlphaNumeric::omittedValues},
};

// What types without patterns allow: all values of their base. Of characters that make no number their check
// finds out.
constexpr std::string_view kAnyText = R"([\s\S]*)", kAnyInteger = R"([+\-0-9]+)",
                           kAnyDecimal = R"([+\-0-9.]+)";

std::vector<std::string> PatternsOf(const auto& type, std::string_view anyValue) {
    return type.patterns.empty() ? std::vector{std::string(anyValue)} : type.patterns;
}

bool IsBlankSpace(std::string_view typeName) {
    return typeName.ends_with("BlankSpaceCharacterType");
}

void Append(List<Text>& list, const auto& texts) {
    for (const auto& text : texts) list.emplace_back(HeapOf(list), text);
}

void AddCharacterPatterns(FieldFormat& format, const auto& patterns) {
    for (const auto& pattern : patterns) format.AddPattern(pattern);
}

// ---- Lengths

/// Decimal, or hexadecimal behind "0x". Throws std::invalid_argument for anything else.
mpz_class ReadNumber(const std::string& text) {
    const bool isHexadecimal = text.find_first_of("xX") != std::string::npos;
    return mpz_class(text, isHexadecimal ? 0 : 10);
}

std::uint32_t ToUint32(const mpz_class& number) {
    return static_cast<std::uint32_t>(number.get_ui());
}

struct Lengths {
    mpz_class minimum = -1, maximum = -1;  ///< -1: not known
};

Lengths ReadLengths(const AppInfos& texts) {
    return {ReadNumber(texts.First("MinimumLength")), ReadNumber(texts.First("MaximumLength"))};
}

/// What the schema itself says counts more than what stands beside it.
Lengths LengthsOf(const XSD::String& type) {
    const Lengths annotated = type.annotation ? ReadLengths(AppInfos(type)) : Lengths();
    if (type.length > 0) return {type.length, type.length};
    if (type.minLength > 0 && type.maxLength > 0) return {type.minLength, type.maxLength};
    return annotated;
}

/// A list is at least as wide as its codes: its lengths may be those of the one that it was copied from. A
/// value that stands for none is no matter of length.
Lengths WidenFor(const List<Entry::Individual>& values, Lengths lengths) {
    const auto lengthOf = [](const Entry::Individual& value) {
        return mpz_class(static_cast<unsigned long>(CountCharacters(value.dataCode)));
    };
    if (lengths.maximum == -1 && !values.empty())
        lengths.minimum = lengths.maximum = lengthOf(values.front());
    for (const Entry::Individual& value : values) {
        if (value.dataCode == Standard::kNoDataMarker) continue;
        lengths.minimum = std::min(lengths.minimum, lengthOf(value));
        lengths.maximum = std::max(lengths.maximum, lengthOf(value));
    }
    return lengths;
}

void SetLengths(ElementalFieldFormat& format, const Lengths& lengths) {
    format.minimumLength = ToUint32(lengths.minimum);
    format.maximumLength = ToUint32(lengths.maximum);
}

// ---- The types

class BuildElemental final : public RefusingVisitor {
public:
    BuildElemental(const boost::filesystem::path& file, MappedStore& store)
        : RefusingVisitor(file, kRefusals), store_(store), standard_(*store.FindRoot<Standard>()) {}

    void Visit(XSD::Schema& schema) override {
        for (const auto& type : schema.children) {
            if (type->annotation) RememberNumbers(AppInfos(*type));
        }
        for (const auto& type : schema.children) type->Accept(*this);
        for (const auto& format : standard_.elementalFieldFormats) CompleteComplexType(*format);
    }

    void Visit(XSD::String& type) override {
        ElementalFieldFormat* const format = MakeFormat(type, type.name);
        if (!format) return;
        format->blankSpace = IsBlankSpace(type.name);
        format->format.explanation = AppInfos(type).First("FudExplanation");
        if (format->format.fudn == 0) format->format.fudn = NextFudNumber(format->format.ffirn);
        AddEntry(*format, type);

        Lengths lengths = LengthsOf(type);
        if (format->listEntry) lengths = WidenFor(format->listEntry->individuals, lengths);
        SetLengths(*format, lengths);
        if (!format->listEntry && !type.children.empty()) {
            errors_.ReportError(Here(), "The enumeration of '" + type.name +
                                            "' does not count, since its EntryType is not Individual.");
        }
        if (lengths.maximum == -1) format->kind = FieldKind::FreeText;
        standard_.AddElementalFieldFormat(format);
    }

    void Visit(XSD::Integer& type) override {
        ElementalFieldFormat* const format = MakeFormat(type, type.name);
        if (!format) return;
        auto* const range = store_.Make<Entry::Range::Integer>();
        range->lowerBound = type.minInclusive.get_str();
        range->upperBound = type.maxInclusive.get_str();
        format->integerRange = range;
        format->kind = FieldKind::IntegerRange;
        AddNumber(*format, *range, type, kAnyInteger);
    }

    void Visit(XSD::Decimal& type) override {
        ElementalFieldFormat* const format = MakeFormat(type, type.name);
        if (!format) return;
        auto* const range = store_.Make<Entry::Range::Decimal>();
        range->lowerBound = type.minInclusive;
        range->upperBound = type.maxInclusive;
        if (type.annotation) {
            const AppInfos texts(type);
            range->minimumDecimalPlaces = ToUint32(ReadNumber(texts.First("MinimumDecimalPlaces")));
            range->maximumDecimalPlaces = ToUint32(ReadNumber(texts.First("MaximumDecimalPlaces")));
        }
        format->decimalRange = range;
        format->kind = FieldKind::DecimalRange;
        AddNumber(*format, *range, type, kAnyDecimal);
    }

    void Visit(XSD::SimpleContent& type) override {
        const TypePair* const pair = FindTypePair(type.base);
        if (!pair) {
            errors_.ReportAndThrow(Here(), "Invalid complexType '" + type.typeName +
                                               "', extension base must be FreeTextBaseType or "
                                               "BlankSpaceCharacterBaseType.");
        }
        if (standard_.Find(kElementalByName, type.typeName, Report::No)) return;
        auto* const format = store_.Make<ElementalFieldFormat>();
        format->format.name = type.typeName;
        format->format.fudn = NextFudNumber(0);
        format->instructiveEntry = store_.Make<Entry::Instructive>();
        format->kind = pair->kind;
        format->blankSpace = IsBlankSpace(type.typeName);
        standard_.AddElementalFieldFormat(format);
    }

private:
    void RememberNumbers(const AppInfos& texts) try {
        const FieldNumbers numbers = ReadFieldNumbers(texts);
        if (numbers.AreSet()) givenNumbers_.insert(numbers.Key());
    } catch (const boost::bad_lexical_cast&) {  // ends the import when the type has its turn
    }

    /// For a format that has none of its own.
    std::uint32_t NextFudNumber(std::uint32_t ffirn) {
        while (givenNumbers_.contains(FieldNumbers{ffirn, nextFudNumber_}.Key())) ++nextFudNumber_;
        return nextFudNumber_++;
    }

    /// With names and numbers; null when the standard has the format already.
    ElementalFieldFormat* MakeFormat(const XSD::Node& type, const std::string& typeName) {
        const AppInfos texts(type);
        const FieldNumbers numbers = type.annotation ? ReadFieldNumbers(texts) : FieldNumbers();
        const auto* const known = numbers.AreSet()
                                      ? standard_.Find(kElementalByKey, numbers.Key(), Report::No)
                                      : standard_.Find(kElementalByName, typeName, Report::No);
        if (known) {
            ReportOtherName(errors_, typeName, known->format);
            return nullptr;
        }

        auto* const format = store_.Make<ElementalFieldFormat>();
        format->format.name = typeName;
        format->format.fudName = texts.First("FudName");
        format->format.ffirn = numbers.ffirn;
        format->format.fudn = numbers.fudn;
        return format;
    }

    // What describes the values of a string type.

    void AddEntry(ElementalFieldFormat& format, const XSD::String& type) {
        if (FindTypePair(type.name)) return AddInstructive(format, type);
        const std::string entryType = Ascii::ToLower(Ascii::Trim(AppInfos(type).First("EntryType")));
        if (entryType.empty() && type.children.empty()) return AddInstructive(format, type);
        for (const auto& [name, add] : kEntryTypes) {
            if (name == entryType) return (this->*add)(format, type);
        }
        errors_.ReportAndThrow(Here(),
                               "Error reading elemental field: " + type.name + " - unsupported entry type");
    }

    void AddInstructive(ElementalFieldFormat& format, const XSD::String& type) {
        auto* const entry = store_.Make<Entry::Instructive>();
        const std::vector<std::string> patterns = PatternsOf(type, kAnyText);
        Append(entry->patterns, patterns);
        entry->inputAssistance = AppInfos(type).First("InputAssistance");
        format.instructiveEntry = entry;
        format.instructive = true;
        format.kind = FieldKind::Instructive;
        AddCharacterPatterns(format.format, patterns);
    }

    void AddRange(ElementalFieldFormat& format, const XSD::String& type) {
        const AppInfos texts(type);
        const std::string_view dataType = Ascii::Trim(texts.First("DataType"));
        if (dataType != "Literal" && dataType != "String") {
            return errors_.ReportError(Here(), "The DataType of '" + type.name +
                                                   "' is neither Literal nor String, and it has no values.");
        }

        auto* const range = store_.Make<Entry::Range::AlphaNumeric>();
        const std::vector<std::string> patterns = PatternsOf(type, kAnyText);
        Append(range->patterns, patterns);
        for (const auto& [key, member] : kRangeValues) {
            List<Text>& values = (*range).*member;
            values.emplace_back(HeapOf(values), texts.First(key));
        }
        range->dataType = dataType;
        format.alphaNumericRange = range;
        format.kind = FieldKind::AlphaNumericRange;
        AddCharacterPatterns(format.format, patterns);
    }

    /// The values of the list stand in the appinfos of the enumerations, one value in each.
    void AddList(ElementalFieldFormat& format, const XSD::String& type) {
        auto* const list = store_.Make<Entry::ListEntry>();
        std::string characters;
        std::size_t lost = 0;
        for (const auto& enumeration : type.children) {
            const std::size_t known = list->individuals.size();
            for (const AppInfos& value : AppInfos(*enumeration).OneByOne()) {
                const std::string_view code = value.Last("DataCode");
                const std::string_view item = value.Last("DataItem");
                if (code.empty() || item.empty()) continue;
                Entry::Individual& individual =
                    list->individuals.emplace_back(HeapOf(list->individuals), code, item);
                individual.explanation = value.Last("Explanation");
                individual.inputAssistance = value.Last("InputAssistance");
                characters += code;
            }
            if (list->individuals.size() == known) ++lost;
        }
        if (lost > 0) {
            errors_.ReportError(Here(), "Values without DataCode or DataItem do not count, in '" + type.name +
                                            "': " + std::to_string(lost));
        }
        format.listEntry = list;
        format.kind = FieldKind::IndividualValues;
        format.format.AddComposedPattern(characters);
    }

    struct EntryType {
        std::string_view name;
        void (BuildElemental::*add)(ElementalFieldFormat& format, const XSD::String& type);
    };
    static constexpr EntryType kEntryTypes[] = {
        {"instructive", &BuildElemental::AddInstructive},
        {"range", &BuildElemental::AddRange},
        {"individual", &BuildElemental::AddList},
        {"", &BuildElemental::AddList},
    };

    /// What integer and decimal types have in common.
    void AddNumber(ElementalFieldFormat& format, auto& range, const XSD::Base& type,
                   std::string_view anyNumber) {
        const std::vector<std::string> patterns = PatternsOf(type, anyNumber);
        Append(range.patterns, patterns);
        range.inputAssistance = AppInfos(type).First("InputAssistance");
        AddCharacterPatterns(format.format, patterns);
        const Lengths any{1, 20};  // 18 digits, a sign and a point
        SetLengths(format, type.annotation ? ReadLengths(AppInfos(type)) : any);
        standard_.AddElementalFieldFormat(&format);
    }

    /// Copies to the complex type of a pair what its simple one says.
    void CompleteComplexType(const ElementalFieldFormat& simple) {
        const std::string_view name = simple.format.name;
        const TypePair* const pair = FindTypePair(name);
        if (!pair) return;
        const std::string complexName =
            std::string(name.substr(0, name.size() - pair->simple.size())).append(pair->complex);

        ElementalFieldFormat& format = standard_.GetElementalFieldFormat(complexName);
        if (simple.instructiveEntry && format.instructiveEntry) {
            Append(format.instructiveEntry->patterns, simple.instructiveEntry->patterns);
            format.instructiveEntry->inputAssistance = simple.instructiveEntry->inputAssistance;
        }
        AddCharacterPatterns(format.format, simple.format.characterPatterns);
        format.minimumLength = simple.minimumLength;
        format.maximumLength = simple.maximumLength;
    }

    MappedStore& store_;
    Standard& standard_;
    std::set<std::string> givenNumbers_;  ///< by the schema itself
    std::uint32_t nextFudNumber_ = 0;
};

}  // namespace

void ImportElementalFields(const boost::filesystem::path& file, MappedStore& store) {
    BuildElemental(file, store).Build();
}

}  // namespace Zireru4
