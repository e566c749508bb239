#include "legacy/message/fields/template_value.h"

#include <algorithm>
#include <limits>
#include <string>

#include "api/plain/error_codes.h"
#include "legacy/catalogue/answers/value_check.h"
#include "legacy/catalogue/model/catalogue.h"
#include "runtime/characters.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

/// Works out, from the last element to the first, how many elements must be wrong when one begins at a place.
class TemplateCut {
public:
    TemplateCut(const ValueRules& rules, const Model::Field& field, std::string_view value)
        : rules_(rules), field_(field), class_(ClassOfField(rules, field.className)), value_(value),
          ways_(field.elements.size(), std::vector<Way>(value_.Length() + 1)) {
        for (std::size_t element = field.elements.size(); element-- > 0;) {
            for (std::size_t begin = 0; begin <= value_.Length(); ++begin)
                ways_[element][begin] = FindWay(element, begin);
        }
    }

    TemplateParts Result() const {
        TemplateParts result;
        std::size_t begin = 0;
        for (std::size_t element = 0; element < ways_.size();) {
            const Way& way = ways_[element][begin];
            if (way.isMissing) {
                result.parts.resize(way.next);
            } else {
                result.parts.push_back(value_.Part(begin, way.end));
                const ErrorCode code = Judge(element, begin, way.end);
                if (code != ErrorCode::None) result.errors.push_back({static_cast<int>(way.next), code});
            }
            element = way.next;
            begin = way.end;
        }
        return result;
    }

private:
    struct Way {
        int errors = std::numeric_limits<int>::max();
        std::size_t end = 0;     ///< of the element
        std::size_t next = 0;    ///< the element behind it
        bool isMissing = false;  ///< the elements up to that one are left out
    };

    Way FindWay(std::size_t element, std::size_t begin) const {
        const std::size_t length = value_.Length();
        const bool isLast = element + 1 == ways_.size();
        const Model::FieldElement& definition = field_.elements[element];
        std::size_t longest = length, shortest = length;
        if (!isLast) {
            longest = std::min<std::size_t>(length, begin + definition.maximumLength);
            shortest = std::min<std::size_t>(longest, begin + definition.minimumLength);
        }
        Way best;
        for (std::size_t end = longest + 1; end-- > shortest;) {
            const int behind = isLast ? 0 : ways_[element + 1][end].errors;
            if (behind >= best.errors) continue;
            const int errors = behind + (Judge(element, begin, end) != ErrorCode::None);
            if (errors < best.errors) best = {errors, end, element + 1};
        }
        LeaveOutGroups(element, begin, best);
        return best;
    }

    /// The optional groups that begin with the element may be missing, each as a whole.
    void LeaveOutGroups(std::size_t element, std::size_t begin, Way& best) const {
        std::uint32_t open = 0, left = field_.elements[element].startBreak;
        for (std::size_t i = element; i < ways_.size() && left > 0; ++i) {
            open += field_.elements[i].startBreak;
            open -= std::min(open, field_.elements[i].stopBreak);
            if (open >= left) continue;
            left = open;
            const std::size_t next = i + 1;
            if (next == ways_.size() && begin != value_.Length()) return;
            const int errors = next == ways_.size() ? 0 : ways_[next][begin].errors;
            if (errors < best.errors) best = {errors, begin, next, true};
        }
    }

    ErrorCode Judge(std::size_t element, std::size_t begin, std::size_t end) const {
        const Model::FieldElement& definition = field_.elements[element];
        const std::size_t length = end - begin;
        if (length < definition.minimumLength) return ErrorCode::FieldTooShort;
        if (length > definition.maximumLength) return ErrorCode::FieldTooLong;
        const std::string_view part = value_.Part(begin, end);
        if (FindWrongCharacter(rules_, class_, part, definition.characterMask, 'T'))
            return ErrorCode::IllegalCombination;
        const int number = static_cast<int>(element) + 1;
        return CheckLegalValue(rules_.catalogue, field_, class_, part, number).code;
    }

    const ValueRules& rules_;
    const Model::Field& field_;
    const Model::Class& class_;
    const CharacterText value_;
    std::vector<std::vector<Way>> ways_;  ///< for each element and place
};

}  // namespace

TemplateParts CutTemplate(const ValueRules& rules, const Model::Field& field, std::string_view value) {
    if (field.elements.empty()) {
        Log_WriteAt(Here(), "Missing template specification for fieldid %s", std::string(field.id).c_str());
        return {{value}, {}};
    }
    return TemplateCut(rules, field, value).Result();
}

}  // namespace Legacy
