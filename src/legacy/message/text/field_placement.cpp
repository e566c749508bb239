#include "legacy/message/text/field_placement.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <ranges>
#include <span>
#include <utility>

#include "api/plain/error_codes.h"
#include "legacy/catalogue/model/catalogue.h"
#include "legacy/message/text/field_candidate.h"
#include "runtime/characters.h"

namespace Legacy {

namespace {

class FieldPlacement {
public:
    FieldPlacement(const ValueRules& rules, const SetGrammar& set, std::span<const ParsedField> fields)
        : rules_(rules), set_(set), fields_(fields) {}

    /// One for each field.
    std::vector<Candidate> Find() {
        std::vector<Candidate> result = TakeNextPositions();
        if (!set_.HasChoices() || IsRight(result)) return result;
        return TakeBestPositions();
    }

    /// Fields behind the last position are part of the free text there, when the position before it may be
    /// passed over.
    bool TakesAllFields(int entry) const {
        if (entry < 2 || entry != set_.EntryCount() || !Shared::MayBePassedOver(set_.Occurrence(entry - 1)))
            return false;
        return set_.Entry(entry).kind == 'F' || set_.Entry(entry).kind == 'f';
    }

    Candidate JudgeAsLast(const ParsedField& field) const { return Judge(field, set_.EntryCount()); }

    /// The last entry that a field has.
    static int LastEntry(const std::vector<Candidate>& placed) {
        const auto last =
            std::find_if(placed.rbegin(), placed.rend(), [](const Candidate& c) { return c.entry != 0; });
        return last == placed.rend() ? 0 : last->entry;
    }

private:
    /// What is wrong with fields; see wrong_.
    using Cost = std::int64_t;

    /// A position that a field may take, and the best way on from there.
    struct Option {
        int first = 0;  ///< entry of the position; 0 for the beginning of the set
        int entry = 0;  ///< the one whose value fits best
        Cost own = 0;
        Cost cost = 0;  ///< of all fields from here to the end
        int next = -1;  ///< option of the next field
    };

    /// Where a descriptor is one, it counts as such.
    Cost CostOf(const Candidate& candidate) const {
        return candidate.IsRight() ? Cost{candidate.isWhole} : wrong_;
    }

    bool IsRight(const std::vector<Candidate>& placed) const {
        const auto isRight = [&](const Candidate& c) { return c.entry != 0 && CostOf(c) == 0; };
        return std::ranges::all_of(placed, isRight) && set_.MayEndBehind(LastEntry(placed));
    }

    /// The columns of a row do not repeat.
    bool MayFollow(int entry, int next) const {
        const bool isBehind = entry == 0 || set_.Entry(next).position > set_.Entry(entry).position;
        return (isBehind || !set_.Definition().IsColumnar()) && set_.MayFollow(entry, next);
    }

    /// The first entries of all positions that may follow, in ascending order.
    template <class Take> void ForEachFollower(int entry, Take take) const {
        for (int next = 1; next <= set_.EntryCount(); next = set_.LastAlternative(next) + 1) {
            if (MayFollow(entry, next) && !take(next)) return;
        }
    }

    /// In most sets each field stands at the position behind that of the field before it.
    std::vector<Candidate> TakeNextPositions() const {
        std::vector<Candidate> result(fields_.size());
        int entry = 0;
        for (std::size_t i = 0; i < fields_.size(); ++i) {
            const bool isLast = i + 1 == fields_.size();
            ForEachFollower(entry, [&](int next) {
                Candidate candidate = Judge(fields_[i], next);
                const bool isFirst = result[i].entry == 0;
                if (isFirst || candidate.IsRight()) result[i] = std::move(candidate);
                return isLast && !result[i].IsRight();
            });
            if (result[i].entry == 0) break;
            entry = result[i].entry;
        }
        return result;
    }

    /// Where positions may be passed over or repeated: the way with the fewest errors, worked out from the
    /// last field to the first.
    std::vector<Candidate> TakeBestPositions() const {
        std::vector<std::vector<Option>> options(fields_.size() + 1);  // behind those of the field before
        options.front().emplace_back();
        // By the first entry of a position: the fields up to this one have their options there.
        std::vector<std::size_t> fieldsKnown(static_cast<std::size_t>(set_.EntryCount()) + 1);
        for (std::size_t field = 0; field < fields_.size(); ++field) {
            std::vector<Option>& added = options[field + 1];
            const auto add = [&](int next) {
                if (std::exchange(fieldsKnown[static_cast<std::size_t>(next)], field + 1) == field + 1)
                    return true;
                const Candidate candidate = Judge(fields_[field], next);
                added.push_back({.first = next, .entry = candidate.entry, .own = CostOf(candidate)});
                return true;
            };
            for (const Option& option : options[field]) ForEachFollower(option.entry, add);
            std::ranges::sort(added, {}, &Option::first);
        }

        for (Option& option : options.back()) {
            option.cost = option.own + (set_.MayEndBehind(option.entry) ? 0 : wrong_);
        }
        for (std::size_t field = fields_.size(); field-- > 0;) {
            for (Option& option : options[field])
                FindWayOn(option, options[field + 1], fields_.size() - field);
        }

        std::vector<Candidate> result(fields_.size());
        const Option* option = &options.front().front();
        for (std::size_t field = 0; option->next >= 0; ++field) {
            option = &options[field + 1][static_cast<std::size_t>(option->next)];
            result[field] = Judge(fields_[field], option->first);
        }
        return result;
    }

    /// Goes on with the cheapest option that may follow, and of several with the lowest one.
    void FindWayOn(Option& option, const std::vector<Option>& nextOptions, std::size_t fieldsLeft) const {
        Cost best = std::numeric_limits<Cost>::max();
        for (std::size_t i = 0; i < nextOptions.size(); ++i) {
            const Option& next = nextOptions[i];
            if (next.cost >= best || !MayFollow(option.entry, next.entry)) continue;
            best = next.cost;
            option.next = static_cast<int>(i);
        }
        // Fields that are left are wrong, and so is the set.
        if (option.next < 0) {
            best = TakesAllFields(option.entry) ? 0 : (static_cast<Cost>(fieldsLeft) + 1) * wrong_;
        }
        option.cost = best + option.own;
    }

    Candidate Judge(const ParsedField& field, int first) const {
        return JudgeField(rules_, set_, field, first);
    }

    const ValueRules& rules_;
    const SetGrammar& set_;
    std::span<const ParsedField> fields_;
    /// Of a wrong field. More than that of all fields whose descriptors are parts of their values.
    const Cost wrong_ = static_cast<Cost>(fields_.size()) + 1;
};

/// Writes down what was found, and appends the findings.
class PlacementReport {
public:
    /// The fields from `first` on were placed.
    PlacementReport(const SetGrammar& set, std::size_t first, std::vector<Finding>& found)
        : set_(set), first_(static_cast<int>(first)), found_(found) {}

    void ReportField(ParsedField& field, Candidate& placed, int number) {
        if (placed.isWhole) field.TakeDescriptorIntoValue();
        std::string_view written = field.value;
        if (placed.entry != 0) field.value = field.ValueAs(set_.Entry(placed.entry).kind);
        if (placed.descriptor > 0) {
            field.descriptor = field.value.substr(0, placed.descriptor);
            field.value.remove_prefix(placed.descriptor + 1);
            written.remove_prefix(placed.descriptor + 1);
        }
        field.entry = placed.entry;
        field.isFaulty = placed.IsWrong() || placed.isMissing;
        field.components = std::move(placed.fit.components);
        if (placed.isMissing) {
            hasMissingField_ = true;
            Add(ErrorCode::EmptyField, number, field.line, field.column, 0);
        }
        if (placed.IsWrong()) ReportWrongField(field, placed.fit, number);
        if (placed.entry != 0) ReportBlanks(field, written, number);
    }

    /// `last` is the entry of the last field. Only rows of a table have a `line` of their own.
    void ReportSet(int last, int fieldCount, bool hasFieldsLeft, int line) {
        if (hasFieldsLeft)
            Add(ErrorCode::TooManyFields, fieldCount, line, 0, 0);
        else if (!set_.MayEndBehind(last) && !hasMissingField_)
            Add(ErrorCode::EmptyField, fieldCount + 1, line, 0, 0);
    }

    /// The columns of a row are as wide as their heads.
    void ReportColumns(std::span<const ParsedField> fields) {
        const std::vector<std::string_view>& heads = set_.ColumnHeads();
        for (std::size_t i = 0; i < std::min(fields.size(), heads.size()); ++i) {
            const ParsedField& field = fields[i];
            const std::size_t descriptor =
                field.descriptor.empty() ? 0 : CountCharacters(field.descriptor) + 1;
            if (CountCharacters(field.value) + descriptor == CountCharacters(heads[i])) continue;
            const int number = static_cast<int>(i) + 1;
            const bool isLast = number >= set_.EntryCount() || i + 1 == fields.size();
            if (!isLast)
                Add(ErrorCode::WrongColumnLayout, number, field.line, 0, 0);
            else if (field.entry != 0 && set_.Entry(field.entry).justification == 'R') {
                Add(ErrorCode::NotRightJustified, number, field.line, 0, 0);
            }
        }
    }

private:
    void ReportWrongField(const ParsedField& field, const ContentFit& fit, int number) {
        if (fit.code == ErrorCode::WrongDescriptor && !field.descriptor.empty()) {
            Add(fit.code, number, field.line, field.column, static_cast<int>(field.descriptor.size()));
            found_.back().detail = field.descriptor;
            return;
        }
        int column = fit.column + 1;
        if (fit.line == 0) {
            const std::size_t descriptor = field.descriptor.empty() ? 0 : field.descriptor.size() + 1;
            column = fit.column + field.column + static_cast<int>(descriptor);
        }
        Add(fit.code, number, field.line + fit.line, column, fit.length);
    }

    void ReportBlanks(const ParsedField& field, std::string_view written, int number) {
        const Shared::FieldAlternative& entry = set_.Entry(field.entry);
        const bool isOneCharacter = entry.minimumLength == 1 && entry.maximumLength == 1;
        if (set_.Definition().IsColumnar() || entry.kind == 'F' || entry.kind == 'f' || isOneCharacter)
            return;
        const int length = static_cast<int>(std::min(written.find('\n'), written.size()));
        if (field.value.starts_with(' ')) AddBlank(ErrorCode::LeadingBlank, field, number, length);
        if (!written.ends_with(' ')) return;
        AddBlank(ErrorCode::TrailingBlank, field, number, length);
        found_.back().isAboutLayout = !field.value.ends_with(' ');  // they stand at the end of a line
    }

    void AddBlank(ErrorCode code, const ParsedField& field, int number, int length) {
        Add(code, number, field.line, field.column, length);
        found_.back().component_number = field.entry;
    }

    void Add(ErrorCode code, int field, int line, int column, int length) {
        Finding& finding = found_.emplace_back();
        finding.code = code;
        finding.line = line;
        finding.column = column;
        finding.end_column = column == 0 ? 0 : column + length - 1;
        finding.field_number = first_ + field;
    }

    const SetGrammar& set_;
    const int first_;
    std::vector<Finding>& found_;
    bool hasMissingField_ = false;
};

/// Adds the fields behind `text` to it.
void JoinFields(const Model::Class& messageClass, std::vector<ParsedField>& fields, std::size_t text,
                std::list<std::string>& joined) {
    const std::size_t descriptor = fields[text].DescriptorLength();
    const std::string_view first = fields[text].value;
    std::string& value = joined.emplace_back(first.data() - descriptor, first.size() + descriptor);
    for (std::size_t i = text + 1; i < fields.size(); ++i) {
        const ParsedField& next = fields[i];
        value += next.line == fields[i - 1].line ? messageClass.fieldMarker : '\n';
        if (!next.descriptor.empty()) value.append(next.descriptor) += messageClass.descriptorMarker;
        value += next.value;
    }
    fields[text].value = std::string_view(value).substr(descriptor);
    fields.resize(text + 1);
}

}  // namespace

void PlaceFields(const ValueRules& rules, const SetGrammar& set, std::vector<ParsedField>& fields,
                 std::size_t first, std::list<std::string>& joined, std::vector<Finding>& found) {
    PlacementReport report(set, first, found);
    if (first == fields.size()) {
        const auto isRequired = [&](int entry) { return Shared::IsRequired(set.Occurrence(entry)); };
        if (std::ranges::any_of(std::views::iota(1, set.EntryCount() + 1), isRequired))
            found.push_back({.code = ErrorCode::EmptyField});
        return;
    }
    FieldPlacement placement(rules, set, std::span(fields).subspan(first));
    std::vector<Candidate> placed = placement.Find();
    const int last = FieldPlacement::LastEntry(placed);
    if (placed.back().entry == 0 && placement.TakesAllFields(last)) {
        while (placed.back().entry == 0) placed.pop_back();
        JoinFields(rules.messageClass, fields, first + placed.size() - 1, joined);
        placed.back() = placement.JudgeAsLast(fields.back());
    }
    for (std::size_t i = 0; i < placed.size(); ++i) {
        report.ReportField(fields[first + i], placed[i], static_cast<int>(i) + 1);
    }
    const bool hasFieldsLeft = placed.back().entry == 0;
    const bool isRow = set.Definition().IsColumnar();
    report.ReportSet(last, static_cast<int>(placed.size()), hasFieldsLeft, isRow ? fields[first].line : 0);
    if (isRow) report.ReportColumns(std::span(fields).subspan(first));
}

}  // namespace Legacy
