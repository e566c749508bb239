#include <charconv>
#include <vector>

#include "api/tree/node_kinds.h"
#include "legacy/message/processing.h"
#include "legacy/text/legacy_text.h"
#include "runtime/characters.h"

namespace Legacy {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

constexpr std::size_t kIdWidth = 20;
constexpr std::string_view kNoData = "-";

int ToNumber(std::string_view text, int fallback) {
    int number = fallback;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

/// "0012/003" as "12-3", "7" as "7-1".
std::string FieldNumbers(std::string_view fieldId) {
    const std::size_t slash = fieldId.find('/');
    const int use = slash == std::string_view::npos ? 1 : ToNumber(fieldId.substr(slash + 1), 0);
    return std::to_string(ToNumber(fieldId, 0)) + '-' + std::to_string(use);
}

class RepresentationWriter {
public:
    explicit RepresentationWriter(const MessageGrammar& message) : index_(message.Index()) {}

    std::string Write(const MtfNode* tree) {
        WriteSegments();
        text_ += "\n!!";
        for (int row = 1; row <= index_.RowCount(); ++row) {
            const Shared::IndexedSet& set = *index_.FindSet(row);
            if (!set.segmentStart && !set.segmentEnd) WriteDefinition(set);
        }
        text_ += "\n!!";
        WriteLevel(tree);
        return std::move(text_) + "\n!";
    }

private:
    /// A segment with its last set, its first one, and the others with which it may begin.
    void WriteSegments() {
        std::string id(SubCharacters(index_.messageId, 0, kIdWidth));
        id.append(kIdWidth - CountCharacters(id), ' ');
        text_.append("!").append(id).append("\n");
        for (int row = 1; row <= index_.RowCount(); ++row) {
            const Shared::IndexedSet& start = *index_.FindSet(row);
            if (!start.segmentStart) continue;
            const Shared::IndexedSet* const end = index_.FindSet(start.lastRow);
            text_ += '!' + std::to_string(end ? end->setNumber : 0) + ',' + std::to_string(start.setNumber);
            for (int next = row + 2; next <= index_.RowCount() && index_.FindSet(next)->initial; ++next) {
                text_ += ',' + std::to_string(index_.FindSet(next)->setNumber);
            }
        }
    }

    void WriteDefinition(const Shared::IndexedSet& set) {
        text_.append("\n").append(set.sfi);
        if (set.definition) {
            const Shared::SetDefinition& definition = *set.definition;
            int position = 0;
            for (const Shared::FieldAlternative& field : definition.alternatives) {
                text_ += (field.position == position ? '!' : '/') + FieldNumbers(field.fieldId);
                position = field.position;
            }
            if (IsFreeTextSet(definition.type))
                text_ += '/' + std::to_string(definition.positionCount);
            else if (definition.firstRepeated > 0)
                text_ += '/' + std::to_string(definition.firstRepeated);
        }
        text_ += "//";
    }

    void WriteLevel(const MtfNode* node) {
        for (; node; node = node->next) {
            if (node->GetKind() == MtfNodeKind::Segment && node->GetFirstChild()) {
                WriteLevel(node->GetFirstChild());
                continue;
            }
            const Shared::IndexedSet* const set = index_.FindSet(node->GetProd());
            if (!set) continue;
            text_ += '\n' + std::to_string(set->setNumber);
            if (set->definition) WriteFields(*set->definition, node->GetFirstChild());
            text_ += "//";
        }
    }

    void WriteFields(const Shared::SetDefinition& set, const MtfNode* first) {
        // Empty fields count only in front of others.
        const MtfNode* end = set.IsColumnar() ? nullptr : first;
        for (const MtfNode* node = end; node; node = node->next) {
            if (HasText(*node)) end = node->next;
        }
        const std::vector<std::string_view> heads = ColumnHeadsOf(set);
        std::size_t column = 0;
        for (const MtfNode* node = first; node != end; node = node->next) {
            if (node->GetKind() == MtfNodeKind::FieldGroup) {
                WriteFields(set, node->GetFirstChild());
                continue;
            }
            const Shared::FieldAlternative* const field = set.FindField(node->GetApos());
            if (!field) continue;
            const std::size_t width = column < heads.size() ? CountCharacters(heads[column++]) : 0;
            WriteField(set, *field, GetMtfNodeValue(node), width);
        }
    }

    void WriteField(const Shared::SetDefinition& set, const Shared::FieldAlternative& field,
                    std::string value, std::size_t width) {
        if (value.empty()) value = kNoData;
        value.erase(0, std::min(value.find_first_not_of('\n'), value.size()));
        text_ += '/';
        if (!field.descriptor.empty() && value != kNoData) text_.append(field.descriptor).append(":");

        const std::size_t length =
            CountCharacters(value) + (field.descriptor.empty() ? 0 : CountCharacters(field.descriptor) + 1);
        const bool isLeft = field.justification == 'L';
        const bool isFilled =
            width > length && !(isLeft && field.position == set.alternatives.back().position);
        const std::string blanks(isFilled ? width - length : 0, ' ');
        text_ += isLeft ? value + blanks : blanks + value;
        const auto choices =
            std::ranges::count(set.alternatives, field.position, &Shared::FieldAlternative::position);
        if (choices > 1) text_ += '!' + FieldNumbers(field.fieldId);
    }

    const Shared::DefinitionIndex& index_;
    std::string text_;
};

}  // namespace

std::string FormatParseRepresentation(const MessageGrammar& message, const MtfNode* tree) {
    return RepresentationWriter(message).Write(tree);
}

}  // namespace Legacy
