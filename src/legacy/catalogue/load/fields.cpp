#include "legacy/catalogue/load/steps.h"

#include <algorithm>
#include <limits>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "legacy/catalogue/language/field_templates.h"
#include "legacy/catalogue/mission/mission_file_error.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/log.h"

namespace Legacy {
namespace {

/// The maximum length of free text that a template describes.
constexpr std::uint32_t kFreeTextLength = 99;

bool Contains(std::string_view text, std::string_view part) {
    return text.find(part) != text.npos;
}

void Append(Store::List<Store::Text>& list, std::string_view text) {
    list.emplace_back(Store::HeapOf(list), text);
}

// Legal values of a template

std::string_view WithoutQuotes(std::string_view text) {
    if (text.ends_with('"')) text.remove_suffix(1);
    if (text.starts_with('"')) text.remove_prefix(1);
    return text;
}

/// "12K" as 12000, "3M" as 3000000; any other text is empty.
std::string WrittenOut(std::string_view text) {
    const std::string_view digits =
        text.substr(0, std::min(text.find_first_not_of("0123456789"), text.size()));
    const std::string_view unit = text.substr(digits.size());
    if (digits.empty() || (unit != "K" && unit != "M")) return {};
    return std::string(digits) + (unit == "K" ? "000" : "000000");
}

std::string RangeText(std::string_view low, std::string_view high, const TemplateItem& item) {
    std::string text = "[" + std::string(low) + " THROUGH " + std::string(high) + "]";
    if (item.maximumDecimals > 0) {
        text += "(" + std::to_string(item.minimumDecimals) + " TO " + std::to_string(item.maximumDecimals) +
                " DECIMAL PLACES)";
    }
    return text;
}

/// Values with a unit are legal as they are written and with all their zeros.
void LoadElementValues(const TemplateItem& item, Model::FieldElement& element) {
    bool hasValues = false, hasRanges = false;
    for (const auto& [lowText, highText] : item.values) {
        const std::string_view low = WithoutQuotes(lowText);
        const std::string lowNumber = WrittenOut(low);
        if (highText) {
            hasRanges = true;
            const std::string_view high = WithoutQuotes(*highText);
            const std::string highNumber = WrittenOut(high);
            Append(element.texts, RangeText(low, high, item));
            if (!lowNumber.empty() || !highNumber.empty()) {
                Append(element.texts, RangeText(lowNumber.empty() ? low : lowNumber,
                                                highNumber.empty() ? high : highNumber, item));
            }
        } else {
            hasValues = true;
            Append(element.texts, low);
            if (!lowNumber.empty()) Append(element.texts, lowNumber);
        }
    }
    element.legalValuesType = hasValues && hasRanges ? 'B' : hasRanges ? 'R' : 'V';
    if (!hasRanges) {
        element.values = element.texts;
        std::sort(element.values.begin(), element.values.end(),
                  [](std::string_view a, std::string_view b) { return a < b; });
    }
}

/// Goes through codes, fields and formats, and keeps what later ones link to.
class FieldLoader {
public:
    FieldLoader(const Mission::File& file, Model::Catalogue& catalogue) : file_(file), catalogue_(catalogue) {
        for (const Mission::Class& messageClass : file.classes) classes_[messageClass.name] = &messageClass;
    }

    FreeTextFields Load() {
        for (const Mission::Code& code : file_.codes) LoadCode(code);
        for (const Mission::Field& field : file_.fields) LoadField(field);
        for (const Mission::FieldFormat& format : file_.formats) LoadFormat(format);
        for (bool mayKnowMore = true; mayKnowMore;) {  // parts may be composite, too
            mayKnowMore = false;
            for (const auto& field : catalogue_.fields.all) mayKnowMore |= CompleteLengths(*field);
        }
        return std::move(freeTextFields_);
    }

private:
    void LoadCode(const Mission::Code& source) {
        Model::Code& code = Add(catalogue_.codes);
        code.code = source.code;
        code.item = source.item;
        code.explanation = source.explanation;
        codes_.emplace(source.key, &code);
    }

    void LoadField(const Mission::Field& source) {
        const auto messageClass = classes_.find(source.className);
        if (messageClass == classes_.end())
            throw MissionFileError("Field " + source.id + " has the unknown class " + source.className);

        Model::Field& field = catalogue_.fields.Add(source.id, source.className);
        field.kind = source.kind;
        field.acnType = source.acnType;
        field.minimumLength = source.minimumLength;
        field.maximumLength = source.maximumLength;
        field.characterMask = source.characterMask;
        field.name = source.name;
        field.help = source.help;
        field.explanation = source.explanation;

        bool isFreeText = source.kind == 'F';
        if (!source.fieldTemplate.empty()) {
            LoadTemplate(source, *messageClass->second, isFreeText, field);
            if (isFreeText) field.maximumLength = kFreeTextLength;
        } else {
            const std::int32_t lineLength = messageClass->second->maximumLineLength;
            if (std::cmp_greater_equal(source.maximumLength, lineLength)) {
                Log_Write(
                    "Width of %s (%u) is larger than the maximum allowed width (%d). Regarding field as free "
                    "text field.",
                    source.id.c_str(), source.maximumLength, lineLength);
                isFreeText = true;
            }
            field.format = &FormatOf(source.id, source.formatClassName);
        }
        LoadLegalValues(source, field);
        if (isFreeText)
            freeTextFields_.emplace(&field,
                                    HasLines(source, *messageClass->second) ? &TextOf(field) : &field);
    }

    /// Free text of another type, which needs several lines and may have any words.
    static bool HasLines(const Mission::Field& source, const Mission::Class& messageClass) {
        return source.kind == 'E' && source.fieldTemplate.empty() && source.codes.empty() &&
               std::cmp_greater(source.maximumLength, messageClass.maximumLineLength) &&
               messageClass.type != "VMF" && MayHaveBlanks(source, messageClass);
    }

    static bool MayHaveBlanks(const Mission::Field& source, const Mission::Class& messageClass) {
        const auto& classes = messageClass.characterClasses;
        if (source.characterMask == 0 || classes.empty()) return true;
        for (std::size_t i = 0; i < classes.size(); ++i) {
            if ((BitOf(messageClass, i) & source.characterMask) != 0 && classes[i].table[' '] != 0)
                return true;
        }
        return false;
    }

    /// The same field as free text. Whoever asks by its id finds the first one.
    const Model::Field& TextOf(const Model::Field& field) {
        Model::Field& text = catalogue_.fields.Add(field.id, field.className);
        text = field;
        text.kind = 'F';
        return text;
    }

    void LoadTemplate(const Mission::Field& source, const Mission::Class& messageClass, bool isFreeText,
                      Model::Field& field) {
        const auto items = ParseFieldTemplate(source.fieldTemplate);
        if (!items) throw MissionFileError("Found error in template of field " + source.id);

        field.elements.reserve(items->size());
        for (const TemplateItem& item : *items) {
            Model::FieldElement& element = field.elements.emplace_back(field.InHeap());
            element.characterMask = MaskOf(item.classes, messageClass);
            if (element.characterMask == 0)
                throw MissionFileError("The character class of field " + source.id +
                                       " is illegal: " + item.classes);
            element.startBreak = item.startCount;
            element.stopBreak = item.stopCount;
            element.minimumLength = item.minimumLength;
            // "T" has no length of its own.
            const bool hasLength = !isFreeText && item.classes != "T";
            element.maximumLength = hasLength ? item.maximumLength : kFreeTextLength;
            if (!item.values.empty()) {
                LoadElementValues(item, element);
            } else if (!item.words.empty()) {
                element.legalValuesType = 'P';
                for (const std::string& word : item.words) Append(element.texts, word);
            }
        }
    }

    /// The character classes with these letters; 0 when the message class lacks one of them.
    static std::uint32_t MaskOf(std::string_view letters, const Mission::Class& messageClass) {
        std::uint32_t mask = 0;
        for (const char letter : letters) {
            const auto& all = messageClass.characterClasses;
            const auto found =
                std::find_if(all.begin(), all.end(), [&](auto& one) { return one.letter == letter; });
            if (found == all.end() || found - all.begin() >= 32) return 0;
            mask |= BitOf(messageClass, static_cast<std::size_t>(found - all.begin()));
        }
        return mask;
    }

    void LoadLegalValues(const Mission::Field& source, Model::Field& field) {
        std::vector<std::string_view> values;
        bool isLiteral = false;  // the last code decides
        field.codes.reserve(source.codes.size());
        for (const auto& [key] : source.codes) {
            const auto code = codes_.find(key);
            if (code == codes_.end())
                throw MissionFileError("Could not locate code " + std::to_string(key) + " of field " +
                                       source.id);
            std::string_view text = code->second->code;
            // A code that is a blank may be filled up.
            if (text.size() > source.maximumLength && Ascii::Trim(text).empty()) text = text.substr(0, 1);
            isLiteral = Contains(text, "LITERAL");
            const bool isRange = isLiteral || Contains(text, "THROUGH");
            field.codes.push_back({code->second, isRange ? 'R' : 'V'});
            if (isRange)
                Append(field.ranges, text);
            else
                values.push_back(text);
        }

        std::sort(values.begin(), values.end());
        if (!values.empty() && !values.back().empty()) {
            field.values.reserve(values.size());
            for (const std::string_view value : values) Append(field.values, value);
            FitLengths(field);
        }
        field.legalValuesType = TypeOfLegalValues(field, isLiteral);
    }

    static char TypeOfLegalValues(const Model::Field& field, bool isLiteral) {
        const bool hasValues = !field.values.empty();
        if (std::any_of(field.elements.begin(), field.elements.end(),
                        [](const Model::FieldElement& element) { return element.HasValuesOfOthers(); }))
            return 'P';
        if (isLiteral) return hasValues ? 'L' : 'l';
        if (!field.ranges.empty()) return hasValues ? 'B' : 'R';
        if (hasValues) return field.values.size() == 1 ? 'S' : 'V';
        return 'N';
    }

    /// A legal value has a legal length.
    static void FitLengths(Model::Field& field) {
        std::uint32_t shortest = std::numeric_limits<std::uint32_t>::max(), longest = 0;
        for (const Store::Text& value : field.values) {
            const auto length = static_cast<std::uint32_t>(CountCharacters(value));
            shortest = std::min(shortest, length);
            longest = std::max(longest, length);
        }
        const std::string id(field.id);
        if (field.maximumLength < longest) {
            Log_Write("field max len to short for dicode in %s", id.c_str());
            field.maximumLength = longest;
        }
        if (field.minimumLength > shortest) {
            Log_Write("field min len to short for dicode in %s", id.c_str());
            field.minimumLength = shortest;
        }
    }

    /// "0901" of "0901/001", and "901" of "901/001".
    static std::string_view FormatNumber(std::string_view fieldId) {
        const std::size_t end = fieldId.find('/');
        return fieldId.substr(0, end == fieldId.npos ? 4 : end);
    }

    /// What the fields share whose ids begin alike.
    Model::FieldFormat& FormatOf(std::string_view fieldId, std::string_view className) {
        Model::FieldFormat*& format = formats_[{FormatNumber(fieldId), className}];
        if (!format) format = &Add(catalogue_.formats);
        return *format;
    }

    /// A composite field without lengths of its own is as long as its parts. True when it was one.
    static bool CompleteLengths(Model::Field& field) {
        if (!field.IsComposite() || field.maximumLength != 0 || !field.format) return false;
        std::uint32_t shortest = 0, longest = 0;
        for (const Model::Component& part : field.format->components) {
            if (!part.field) continue;
            if (part.field->IsComposite() && part.field->maximumLength == 0) return false;  // not yet
            shortest += part.field->minimumLength;
            longest += part.field->maximumLength;
        }
        field.minimumLength = shortest;
        field.maximumLength = longest;
        return longest != 0;
    }

    void LoadFormat(const Mission::FieldFormat& source) {
        const auto found = formats_.find({source.number, source.className});
        if (found == formats_.end()) return;  // of no field
        Model::FieldFormat& format = *found->second;
        if (!source.definition.empty()) format.definition = source.definition;
        if (!source.remarks.empty()) format.remarks = source.remarks;
        if (!source.relatedDocuments.empty()) format.relatedDocuments = source.relatedDocuments;

        if (source.components.empty()) return;
        if (!format.components.empty()) {
            throw MissionFileError("Format " + source.number + " of class " + source.className +
                                   " has components twice");
        }
        format.components.reserve(source.components.size());
        for (const Mission::Component& part : source.components) {
            Model::Component& component = format.components.emplace_back(format.InHeap());
            component.fieldId = part.fieldId;
            component.className = part.className;
            component.field = catalogue_.fields.Find(part.fieldId, part.className);
            component.label = SubCharacters(part.label, 0, 19);
            component.checksum = part.checksum;
        }
    }

    /// Makes an object that keeps its place, for others to link to.
    template <class T> static T& Add(Store::List<Store::Ref<T>>& list) {
        Store::Heap* heap = Store::HeapOf(list);
        T* object = new (Store::Allocate(heap, sizeof(T))) T(heap);
        list.push_back(object);
        return *object;
    }

    const Mission::File& file_;
    Model::Catalogue& catalogue_;
    std::map<std::string_view, const Mission::Class*> classes_;
    std::unordered_map<std::int32_t, const Model::Code*> codes_;
    std::map<std::pair<std::string_view, std::string_view>, Model::FieldFormat*> formats_;
    FreeTextFields freeTextFields_;
};

/// Without a scale, one step is one in the last decimal place.
void SetStep(const Mission::FieldEncoding& source, Model::FieldEncoding& encoding) {
    constexpr std::int32_t kMostPlaces = 9;  // of a step that fits
    encoding.pIncrement = source.pIncrement == 0 ? 1 : source.pIncrement;
    encoding.qIncrement = source.qIncrement;
    if (source.qIncrement != 0) return;
    encoding.qIncrement = 1;
    const auto places = std::min(static_cast<std::int32_t>(source.decimalPlaces), kMostPlaces);
    for (std::int32_t i = 0; i < places; ++i) encoding.qIncrement *= 10;
}

}  // namespace

FreeTextFields LoadFields(const Mission::File& file, Model::Catalogue& catalogue) {
    return FieldLoader(file, catalogue).Load();
}

void LoadEncodings(const std::vector<Mission::FieldEncoding>& encodings, Model::Catalogue& catalogue) {
    for (const Mission::FieldEncoding& source : encodings) {
        Model::FieldEncoding& encoding = catalogue.encodings.Add(source.fieldId, source.className);
        encoding.type = source.type;
        encoding.bitSize = source.bitSize;
        encoding.decimalPlaces = source.decimalPlaces;
        SetStep(source, encoding);
        encoding.offset = source.offset;
        encoding.postOffset = source.postOffset;
        encoding.length = source.length;
        encoding.regularExpression = source.regularExpression;
    }
}

}  // namespace Legacy
