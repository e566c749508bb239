#include "legacy/message/fields/tree_value.h"

#include "api/plain/error_codes.h"
#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/answers/value_check.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/message/fields/binary_value.h"
#include "legacy/message/fields/composite_value.h"
#include "legacy/message/fields/template_value.h"
#include "legacy/message/grammar/forced_values.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/log.h"
#include "runtime/regex.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

/// The pattern of a field in binary messages: catalogue.Get<ValuePattern>(encoding).
class ValuePattern {
public:
    ValuePattern(const Catalogue&, const Model::FieldEncoding& encoding) {
        const std::string pattern(encoding.regularExpression);
        if (pattern.empty()) return;
        try {
            pattern_.emplace(pattern);
        } catch (const boost::regex_error& error) {
            Log_WriteAt(Here(), "Illegal regular expression '%s' of field %s: %s", pattern.c_str(),
                        std::string(encoding.id).c_str(), error.what());
        }
    }

    /// The whole value has this form. A faulty pattern accepts everything.
    bool Matches(std::string_view value) const {
        try {
            return !pattern_ || boost::regex_match(value.begin(), value.end(), *pattern_);
        } catch (const std::runtime_error&) {  // it would take too long
            return false;
        }
    }

private:
    std::optional<Regex> pattern_;
};

/// The judgement of one value of a message.
class ValueJudge {
public:
    ValueJudge(const ValueRules& rules, std::string_view messageId, const JudgedValue& judged,
               std::vector<Finding>& found)
        : rules_(rules), messageId_(messageId), judged_(judged), found_(found),
          isBinary_(Model::IsBinary(rules.messageClass)) {}

    void Judge() {
        const std::size_t before = found_.size();
        if (HasNoData()) {
            const bool isMarkerOfField =
                judged_.field.id == kTextOfLineField && !judged_.value.empty() && !judged_.leavesGap;
            if (judged_.occurrence == 'R' || isMarkerOfField) return Add(ErrorCode::IllegalValue);
        } else {
            if (!JudgeByKind() || found_.size() != before) return;
        }
        JudgeFixedValue();
        JudgeEncoding(judged_.field, judged_.value, judged_.component);
    }

private:
    bool HasNoData() const {
        return judged_.value.empty() ||
               (judged_.component == 0 && IsOnly(rules_.messageClass.noDataMarker, judged_.value));
    }

    /// False when nothing more is to be said of a field of this kind.
    bool JudgeByKind() {
        const Model::Field& field = judged_.field;
        switch (field.kind) {
        case 'B':
        case 'F':
        case 'f':
            if (JudgeElemental(field, judged_.value, field.kind, judged_.component) && isBinary_ &&
                field.maximumLength > 0 && CountCharacters(judged_.value) > field.maximumLength) {
                Add(ErrorCode::FieldTooLong);
            }
            return true;
        case 'E':
            return JudgeElemental(field, judged_.value, 'E', judged_.component);
        case 'C':
            judged_.components ? JudgeComponents() : JudgeComposite();
            return true;
        case 'T':
            for (const TemplateParts::Error& error : CutTemplate(rules_, field, judged_.value).errors) {
                Add(error.code, error.element);
            }
            return false;
        default:
            return false;
        }
    }

    // ---- Composite fields

    void JudgeComposite() {
        const std::string_view value = judged_.value;
        const std::size_t length = CountCharacters(value);
        if (length < judged_.field.minimumLength) return Add(ErrorCode::FieldTooShort);
        if (length > judged_.field.maximumLength) return Add(ErrorCode::FieldTooLong);
        if (value.front() == ' ') return Add(ErrorCode::LeadingBlank);
        if (value.back() == ' ') return Add(ErrorCode::TrailingBlank);
        const CompositeParts cut = CutComposite(rules_, judged_.field, value, true);
        if (cut.code != ErrorCode::None) return Add(cut.code, judged_.component);
        for (std::size_t i = 0; isBinary_ && i < cut.parts.size(); ++i) {
            JudgeBits(*judged_.field.format->components[i].field, cut.parts[i], static_cast<int>(i) + 1);
        }
    }

    void JudgeComponents() {
        if (!judged_.field.format) return;
        Checksum sum;
        int number = 0;
        for (const Model::Component& component : judged_.field.format->components) {
            const auto index = static_cast<std::size_t>(number++);
            if (!component.field) return;
            const bool isThere = index < judged_.components->size();
            const std::string_view value = isThere ? (*judged_.components)[index] : "";
            if (!JudgeElemental(*component.field, value, 'C', number)) continue;
            if (!sum.Add(component.checksum, value)) Add(ErrorCode::WrongChecksum, number);
            if (!value.empty())
                JudgeEncoding(*component.field, value, number);
            else if (isBinary_)  // it has bits all the same
                JudgeBits(*component.field, value, number);
        }
    }

    // ---- One elemental value

    /// Appends the first thing that is wrong; true when there is none.
    bool JudgeElemental(const Model::Field& field, std::string_view value, char kind, int component) {
        const bool isFreeText = IsFreeTextField(kind);
        const char letter = field.legalValuesType;
        const bool hasValues = letter == 'S' || letter == 'V';
        const std::size_t length = CountCharacters(value);
        const std::size_t shortest = field.minimumLength, longest = field.maximumLength;
        const bool isOneCharacter = shortest == 1 && longest == 1;
        const bool blanksCount = !hasValues && !isFreeText && !isOneCharacter && !isBinary_;
        const bool leading = blanksCount && value.starts_with(' ');
        const bool trailing = blanksCount && value.ends_with(' ');
        const Model::Class& fieldClass = ClassOfField(rules_, field.className);

        const bool hasLength = isFreeText || (shortest <= length && length <= longest);
        const bool hasStructure = hasLength && !leading && !trailing &&
                                  !FindWrongCharacter(rules_, fieldClass, value, field.characterMask, kind);
        if (isFreeText && hasStructure) return true;
        ValueCheck check;
        if (!isFreeText && (hasStructure || letter == 'R'))
            check = CheckLegalValue(rules_.catalogue, field, fieldClass, value);
        if (hasStructure && check.code == ErrorCode::None) return true;

        const auto add = [&](ErrorCode code) {
            Add(code, component);
            Finding& finding = found_.back();
            finding.min_length = static_cast<int>(shortest);
            finding.max_length = static_cast<int>(longest);
            finding.lower_bound = check.lowest;
            finding.upper_bound = check.highest;
        };
        if (!hasLength) {
            add(shortest == longest ? ErrorCode::WrongFixedLength : ErrorCode::LengthOutOfBounds);
        } else if (letter == 'R' && check.code == ErrorCode::ValueOutOfRange && !check.lowest.empty() &&
                   !check.highest.empty()) {
            add(ErrorCode::NumberOutOfRange);
            std::string& lowest = found_.back().lower_bound;
            const bool isPadded = check.plainNumbers && shortest == longest && lowest.size() < shortest &&
                                  !lowest.starts_with('-');
            if (isPadded) lowest.insert(0, shortest - lowest.size(), '0');
        } else if (hasValues) {
            add(ErrorCode::NotInList);
        } else if (leading || trailing) {
            if (leading) add(ErrorCode::LeadingBlank);
            if (trailing) add(ErrorCode::TrailingBlank);
        } else if (!hasStructure) {
            const bool mayBeCase = letter == 'l' || isFreeText;
            const bool isCase = mayBeCase && !FindWrongCharacter(rules_, fieldClass, Ascii::ToUpper(value),
                                                                 field.characterMask, kind);
            add(isCase ? ErrorCode::OnlyUpperCaseMatches : ErrorCode::IllegalCombination);
        } else {
            add(check.code);
        }
        return false;
    }

    // ---- What the place says

    void JudgeFixedValue() {
        if (!judged_.fixedValue || ForcesNothing(*judged_.fixedValue)) return;
        const std::string_view fixed = Ascii::Trim(*judged_.fixedValue);
        if (judged_.value != (fixed == kMessageIdWord ? messageId_ : fixed)) Add(ErrorCode::IllegalValue);
    }

    /// A value of a binary message must have the form that its bits ask for, and fit them.
    void JudgeEncoding(const Model::Field& field, std::string_view value, int component) {
        if (!isBinary_ || value.empty()) return;
        const Model::FieldEncoding* const encoding =
            rules_.catalogue.Root().encodings.Find(field.id, field.className);
        if (!encoding) return;
        const ValuePattern& pattern = rules_.catalogue.Get<ValuePattern>(*encoding);
        if (pattern.Matches(value)) return JudgeBits(field, value, component);
        const std::string upper = Ascii::ToUpper(value);
        Add(upper != value && pattern.Matches(upper) ? ErrorCode::OnlyUpperCaseMatches
                                                     : ErrorCode::IllegalValue,
            component);
    }

    void JudgeBits(const Model::Field& field, std::string_view value, int component) {
        const std::string_view className = component ? "" : std::string_view(field.className);
        const std::optional<ValueEncoding> encoding =
            EncodingOf(rules_.catalogue, field.id, className, &field);
        const ErrorCode code = encoding ? CheckBits(value, *encoding) : ErrorCode::None;
        if (code != ErrorCode::None) Add(code, component);
    }

    void Add(ErrorCode code, int component = 0) {
        Finding& finding = found_.emplace_back();
        finding.code = code;
        finding.field_number = judged_.number;
        finding.component_number = component;
    }

    const ValueRules& rules_;
    const std::string_view messageId_;
    const JudgedValue& judged_;
    std::vector<Finding>& found_;
    const bool isBinary_;
};

}  // namespace

void JudgeTreeValue(const ValueRules& rules, std::string_view messageId, const JudgedValue& judged,
                    std::vector<Finding>& found) {
    ValueJudge(rules, messageId, judged, found).Judge();
}

}  // namespace Legacy
