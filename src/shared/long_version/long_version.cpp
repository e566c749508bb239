/*
 * Appends the message to one string in a depth-first walk of the node tree. WriteLevel hands the
 * definition of the current set down to its fields, which find their names and descriptors there.
 * Whether the output ends with free text is remembered from node to node, and LongVersion asks for
 * it after the walk.
 */
#include "shared/long_version/long_version.h"

#include <string_view>

#include "api/tree/node_kinds.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"

namespace Shared {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

constexpr std::size_t kNameColumn = 55;  ///< values begin behind so many characters
constexpr std::string_view kFieldIndent = "    ";
constexpr std::string_view kTextIndent = "        ";

/// Each node writes its lines at once. Those that the definition does not know are passed over.
class LongVersionWriter {
public:
    LongVersionWriter(const DefinitionIndex& index, std::string& text) : index_(index), text_(text) {}

    // Nodes of other kinds print nothing themselves, but their children count as part of the same
    // set. Components are left out, and so is a field outside any set, where set is null.
    void WriteLevel(const MtfNode* first, const SetDefinition* set) {
        for (const MtfNode* node = first; node; node = node->next) {
            if (node->GetKind() == MtfNodeKind::Set)
                WriteSet(*node);
            else if (IsField(*node))
                WriteField(*node, set);
            else if (node->GetKind() != MtfNodeKind::Component)
                WriteLevel(node->GetFirstChild(), set);
        }
    }

    bool EndsWithFreeText() const { return endsWithFreeText_; }

private:
    void WriteSet(const MtfNode& node) {
        const IndexedSet* const set = index_.FindSet(node.GetProd());
        // Returning here drops everything below the node, too.
        if (!set || set->sfi.empty()) return;
        text_.append(set->sfi).append(" = ").append(set->name).append("\n");
        endsWithFreeText_ = false;
        WriteLevel(node.GetFirstChild(), set->definition);
    }

    void WriteField(const MtfNode& node, const SetDefinition* set) {
        const FieldAlternative* const field = set ? set->FindField(node.GetApos()) : nullptr;
        if (!field) return;

        std::string value(field->descriptor);
        if (!value.empty()) value += ':';
        const std::string content = Dunex::Engine::GetMtfNodeValue(&node);
        const std::string_view trimmed = Ascii::Trim(content);
        text_.append(kFieldIndent).append(field->name);
        // The line break is looked for before trimming, so a value that merely ends with one also
        // goes below its name.
        endsWithFreeText_ = field->kind == 'F' || content.find('\n') != content.npos;
        if (endsWithFreeText_)
            WriteLines(value.append(trimmed));
        else
            WriteBesideName(field->name, trimmed.empty() ? value : value.append(content));
    }

    void WriteBesideName(std::string_view name, std::string_view value) {
        std::size_t length = CountCharacters(name);
        // MESSAGE NAME has 12 characters and gets 43 dots. From 55 on, the subtraction would leave
        // no dot or wrap around, so the dots begin on a further line.
        if (length >= kNameColumn) {
            text_.append("\n").append(kFieldIndent);
            length = 0;
        }
        text_.append(kNameColumn - length, '.').append(value).append("\n");
    }

    void WriteLines(std::string_view lines) {
        text_ += '\n';
        for (bool isLast = false; !isLast;) {
            // An empty text still gives one line, of the indent alone.
            const std::size_t end = lines.find('\n');
            isLast = end == std::string_view::npos;
            text_.append(kTextIndent).append(lines.substr(0, end)).append("\n");
            if (!isLast) lines.remove_prefix(end + 1);
        }
    }

    const DefinitionIndex& index_;
    std::string& text_;
    bool endsWithFreeText_ = false;
};

}  // namespace

std::string LongVersion(const DefinitionIndex& index, const MtfNode* tree) {
    std::string text;
    LongVersionWriter writer(index, text);
    writer.WriteLevel(tree, nullptr);
    if (writer.EndsWithFreeText()) text.append(kTextIndent).append("\n");  // hosts know it so
    return text;
}

}  // namespace Shared
