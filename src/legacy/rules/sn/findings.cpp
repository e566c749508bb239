/*
 * Turns a judged tree of instances into findings. It walks the tree depth first, carrying the
 * closest segment along, and stops at the deepest broken place of each branch. Two flags, fixed by
 * the kind of comparison, tell where the descent ends: at a field when values are compared, and at
 * once when occurrences are counted.
 */
#include "legacy/rules/sn/findings.h"

namespace Legacy {

namespace {

class Collector {
public:
    // Relies on the order of SnComparison: whatever stands before CountEqual is taken to compare
    // values, unless a letter has paired the occurrences.
    Collector(SnComparison comparison, bool isPaired, const std::string& ruleText,
              const SN_MESSAGE_T& message, std::vector<Finding>& found)
        : countsOccurrences_(ComparesCounts(comparison)),
          comparesValues_(comparison < SnComparison::CountEqual && !isPaired), ruleText_(ruleText),
          message_(message), found_(found) {}

    /// `segment` is the closest one around the places; null for none.
    void Collect(const SnInstances& places, const SN_INSTANCE_T* segment) {
        for (std::size_t i = 0; i < places.size(); ++i) {
            const SN_INSTANCE_T& place = places[i];
            if (place.verdict != SnVerdict::Broken) continue;
            const SN_INSTANCE_T* around = place.kind == SnLevel::Segment ? &place : segment;
            const bool isField = comparesValues_ && place.kind == SnLevel::Field;
            // A field in a comparison of values is named itself, whatever hangs below it. In a
            // paired comparison fields are descended into like other places.
            if (!isField && !countsOccurrences_ && !place.children.empty()) {
                const std::size_t before = found_.size();
                Collect(place.children, around);
                // With ",0" what stands below holds, and the place is broken for that.
                if (found_.size() == before) Append(place, around);
            } else if (!countsOccurrences_ || !RepeatsInSet(places, i)) {
                Append(place, around);
            }
        }
    }

private:
    /// Of the repetitions in a set only the last one is named when their number is wrong.
    static bool RepeatsInSet(const SnInstances& places, std::size_t i) {
        // Compares neighbours, so the repetitions of one set must stand together in the list. Of
        // three in the set at place 7, the first two are passed over and the third is named.
        return places[i].kind == SnLevel::FieldGroup && i + 1 < places.size() &&
               places[i + 1].kind == SnLevel::FieldGroup && places[i + 1].firstSet == places[i].firstSet;
    }

    void Append(const SN_INSTANCE_T& place, const SN_INSTANCE_T* segment) {
        Finding& finding = found_.emplace_back();
        finding.code = ErrorCode::BrokenRule;
        finding.condition = ruleText_;
        if (segment) {
            const SN_SET_LINE_T& first = message_.Set(segment->firstSet);
            finding.segment = segment->firstSet;
            finding.segment_name = first.sfi;
            finding.line = first.line;
            if (place.kind == SnLevel::Segment) finding.element_name = first.text;
        }
        // From here on the more precise place overwrites the line and the name that the segment
        // gave.
        if (place.kind == SnLevel::Message || place.kind == SnLevel::Segment) return;
        const SN_SET_LINE_T& set = message_.Set(place.firstSet);
        finding.set_ordinal = place.firstSet;
        finding.set_number = set.setNumber;
        finding.set_name = set.sfi;
        finding.element_name = set.text;
        finding.line = set.line;
        if (place.kind != SnLevel::Field) return;
        // The place among the fields of the set, not the number in the definition: the two differ
        // once fields repeat.
        finding.field_number = place.firstField;
        finding.line = message_.Field(place.firstSet, place.firstField).line;
    }

    const bool countsOccurrences_, comparesValues_;
    const std::string& ruleText_;
    const SN_MESSAGE_T& message_;
    std::vector<Finding>& found_;
};

}  // namespace

void sn_collect_errors(SnComparison comparison, bool isPaired, const SnInstances& places,
                       const std::string& ruleText, const SN_MESSAGE_T& message,
                       std::vector<Finding>& found) {
    Collector(comparison, isPaired, ruleText, message, found).Collect(places, nullptr);
}

}  // namespace Legacy
