#include "legacy/message/fields/template_value.h"

#include <algorithm>
#include <limits>
#include <string>

#include "api/plain/error_codes.h"
#include "legacy/catalogue/answers/value_check.h"
#include "legacy/catalogue/model/catalogue.h"
#include "legacy/message/fields/structure.h"
#include "runtime/characters.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

/// Works out, from the last element to the first, how many elements must be wrong when one begins at a place.
class TemplateCut {
public:
    TemplateCut(const ValueRules& rules, const Model::Field& field, std::string_view value)
        : rules_(rules), field_(field), class_(ClassOfField(rules, field.className)) {
        for (std::size_t i = 0; i < value.size(); ++i) {
            if (BeginsCharacter(value[i])) begins_.push_back(i);
        }
        begins_.push_back(value.size());
        value_ = value;
        ways_.assign(field.elements.size(), std::vector<Way>(begins_.size()));
        for (std::size_t element = field.elements.size(); element-- > 0;) {
            for (std::size_t begin = 0; begin < begins_.size(); ++begin)
                ways_[element][begin] = FindWay(element, begin);
        }
    }

    TemplateParts Result() const {
        TemplateParts result;
        std::size_t begin = 0;
        for (std::size_t element = 0; element < ways_.size(); ++element) {
            const std::size_t end = ways_[element][begin].end;
            result.parts.push_back(Part(begin, end));
            const ErrorCode code = Judge(element, begin, end);
            if (code != ErrorCode::None) result.errors.push_back({static_cast<int>(element) + 1, code});
            begin = end;
        }
        return result;
    }

private:
    struct Way {
        int errors = std::numeric_limits<int>::max();
        std::size_t end = 0;
    };

    Way FindWay(std::size_t element, std::size_t begin) const {
        const std::size_t length = begins_.size() - 1;
        Way best;
        const auto tryEnd = [&](std::size_t end) {
            const int behind = element + 1 == ways_.size() ? 0 : ways_[element + 1][end].errors;
            if (behind >= best.errors) return;
            const int errors = behind + (Judge(element, begin, end) != ErrorCode::None);
            if (errors < best.errors) best = {errors, end};
        };
        if (element + 1 == ways_.size()) {
            tryEnd(length);
            return best;
        }
        const Model::FieldElement& definition = field_.elements[element];
        const std::size_t longest = std::min<std::size_t>(length, begin + definition.maximumLength);
        const std::size_t shortest = std::min<std::size_t>(longest, begin + definition.minimumLength);
        for (std::size_t end = longest + 1; end-- > shortest;) tryEnd(end);
        if (MayBeMissing(element)) tryEnd(begin);
        return best;
    }

    /// Only an element with something in front of it can be left out together with that.
    bool MayBeMissing(std::size_t element) const { return field_.elements[element].startBreak > 0; }

    ErrorCode Judge(std::size_t element, std::size_t begin, std::size_t end) const {
        const Model::FieldElement& definition = field_.elements[element];
        const std::size_t length = end - begin;
        if (length == 0 && MayBeMissing(element)) return ErrorCode::None;
        if (length < definition.minimumLength) return ErrorCode::FieldTooShort;
        if (length > definition.maximumLength) return ErrorCode::FieldTooLong;
        const std::string_view part = Part(begin, end);
        if (FindWrongCharacter(class_, part, definition.characterMask, 'T'))
            return ErrorCode::IllegalCombination;
        const int number = static_cast<int>(element) + 1;
        return static_cast<ErrorCode>(CheckValue(rules_.catalogue, field_, class_, part, number).code);
    }

    std::string_view Part(std::size_t begin, std::size_t end) const {
        return value_.substr(begins_[begin], begins_[end] - begins_[begin]);
    }

    const ValueRules& rules_;
    const Model::Field& field_;
    const Model::Class& class_;
    std::string_view value_;
    std::vector<std::size_t> begins_;     ///< of the characters, and the end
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
