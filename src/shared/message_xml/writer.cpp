#include "shared/message_xml/writer.h"

#include <algorithm>
#include <ranges>
#include <utility>
#include <vector>

#include "api/plain/status.h"
#include "api/tree/field_walk.h"
#include "api/tree/node_kinds.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "runtime/xml_writer.h"
#include "shared/message_xml/composite_parts.h"

namespace Shared {

using Dunex::Engine::IsSpareField;
using Dunex::Engine::IsSpareGroup;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Dunex::Engine::OnlyField;

namespace {

constexpr std::string_view kNil = "xsi:nil=\"true\"";
constexpr std::string_view kPreserve = "xml:space=\"preserve\"";

/// Amplification and narrative sets stand inside the set that they belong to.
bool IsAmplification(const MtfNode& node) {
    return node.GetKind() == MtfNodeKind::Set &&
           (node.GetProd() == kSetInformation || node.GetProd() == kGroupInformation);
}

/// Thrown at a node that has no place in a document.
struct Unwritable {};

/// Writes the elements of one document.
class BodyWriter {
public:
    BodyWriter(const MessageView& message, const XmlWriteOptions& options, std::string& xml)
        : index_(*message.index), names_(*message.names), split_(message.split), options_(options),
          xml_(xml) {}

    /// Writes the nodes of a level, and what could be inserted between them.
    void WriteLevel(const MtfNode* first, const GHOST_ITEM_T* ghosts) {
        path_.push_back(0);
        int count = 0;             // nodes of this level
        bool isBehindSet = false;  // amplification goes into that set
        const MtfNode* before = nullptr;
        for (const MtfNode* node = first; node; node = node->next) {
            path_.back() = count;
            ghosts = WriteGhosts(ghosts, count);
            ++count;
            if (isBehindSet && IsAmplification(*node)) {
                ++count_;
                continue;
            }
            if (IsSpare(*node, before)) continue;
            before = node;
            WriteNode(*node, GhostsInside(ghosts, count));
            isBehindSet = node->GetKind() == MtfNodeKind::Set;
        }
        WriteGhosts(ghosts, count);
        path_.pop_back();
    }

private:
    using Attributes = std::vector<std::string_view>;

    /// Of an element.
    struct Name {
        std::string_view text;
        int number = 0;
        bool isShared = false;  ///< then it says its number, too
    };

    static Name NameOf(const XmlName& name, int number) { return {name.text, number, name.isShared}; }

    void WriteNode(const MtfNode& node, const GHOST_ITEM_T* ghostsInside) {
        const bool isInsideSet = set_ != nullptr;  // where only fields may stand
        if (node.GetKind() == MtfNodeKind::Segment && !isInsideSet)
            WriteSegment(node, ghostsInside);
        else if (node.GetKind() == MtfNodeKind::Set && !isInsideSet)
            WriteSet(node);
        else if (node.GetKind() == MtfNodeKind::FieldGroup)
            WriteGroup(node);
        else if (IsField(node))
            WriteField(node);
        else
            throw Unwritable();
    }

    void WriteSegment(const MtfNode& node, const GHOST_ITEM_T* ghosts) {
        const IndexedSet* const start = index_.FindSet(node.GetProd());
        if (!start) return PassOver(node);
        const int outer = segment_;
        segment_ = ++count_;
        const Name name = NameOf(names_.Of(*start), node.GetProd());
        StartTag(name);
        WriteLevel(node.GetFirstChild(), ghosts);
        EndTag(name);
        segment_ = outer;
    }

    /// What the message no longer has is left out. It counts all the same.
    void PassOver(const MtfNode& node) {
        ++count_;
        if (node.GetKind() != MtfNodeKind::Segment) return;
        for (const MtfNode* inner = node.GetFirstChild(); inner; inner = inner->next) PassOver(*inner);
    }

    // ---- Sets

    void WriteSet(const MtfNode& node) {
        const IndexedSet* const set = index_.FindSet(node.GetProd());
        if (!set) return PassOver(node);
        ++count_;
        set_ = set;
        Name name = NameOf(names_.Of(*set), node.GetProd());
        if (set->position == 0 && !names_.RowsOf(name.text).empty()) name.isShared = true;
        StartTag(name);
        for (const MtfNode* next = node.next; next && IsAmplification(*next); next = next->next)
            WriteAmplification(*next);
        if (set->setNumber == kUnrecognisedSet)
            WriteUnrecognised(node);
        else
            WriteFields(node.GetFirstChild());
        EndTag(name);
        set_ = nullptr;
    }

    void WriteAmplification(const MtfNode& node) {
        const IndexedSet* const set = index_.FindSet(node.GetProd());
        if (!set) return;
        const MtfNode* const text = OnlyField(node);
        const Name name = NameOf(names_.Of(*set), node.GetProd());
        StartTag(name);
        WriteElement(NameOf(names_.OfPosition(set->Definition(), 1), 1), {kPreserve},
                     text ? GetMtfNodeValue(text) : "", true);
        EndTag(name);
    }

    /// Its identifier goes with the text: "XYZ/SOME TEXT".
    void WriteUnrecognised(const MtfNode& node) {
        std::string text = node.GetText();
        const MtfNode* const field = OnlyField(node);
        const bool hasValue = field && (!options_.isDraft || field->GetValue());
        if (hasValue) text += '/' + GetMtfNodeValue(field);
        path_.push_back(0);
        WriteElement(NameOf(names_.OfPosition(set_->Definition(), 1), 1), {kPreserve}, text, true);
        path_.pop_back();
    }

    // ---- Fields

    /// Writes nodes inside a set, those of a draft in the order of their places. Nobody judges it before it
    /// is saved, and its reader finds a value only where the set has it, not where a host has appended it.
    template <class Place, class Write>
    void WriteInOrder(const MtfNode* first, Place placeOf, Write write) const {
        if (!options_.isDraft || !first) return write(first);
        std::vector<MtfNode> nodes;  // copies, to be linked
        for (const MtfNode* node = first; node; node = node->next) nodes.push_back(*node);
        std::ranges::stable_sort(nodes, {}, placeOf);
        for (std::size_t i = 0; i < nodes.size(); ++i)
            nodes[i].next = i + 1 < nodes.size() ? &nodes[i + 1] : nullptr;
        write(nodes.data());
    }

    /// Those of a set or of a row.
    void WriteFields(const MtfNode* first) {
        WriteInOrder(
            first, [this](const MtfNode& node) { return PlaceOf(node); },
            [this](const MtfNode* ordered) { WriteLevel(ordered, nullptr); });
    }

    /// The position of a field; of a row, whichever fields it has, that of the last one that repeats there:
    /// fields that stand alone come before the rows of their group.
    std::pair<int, bool> PlaceOf(const MtfNode& node) const {
        const bool isRow = node.GetKind() == MtfNodeKind::FieldGroup && node.GetFirstChild();
        const FieldAlternative* const field = DefinitionOf(isRow ? *node.GetFirstChild() : node);
        if (!field) return {};
        if (!isRow || field->group == 0) return {field->position, isRow};
        const auto fromLast = set_->Definition().alternatives | std::views::reverse;
        return {std::ranges::find(fromLast, field->group, &FieldAlternative::group)->position, true};
    }

    void WriteGroup(const MtfNode& group) {
        const bool repeats = AreRepetitions(group, group.next);
        bool isWritten = allFields_ || repeats;
        for (const MtfNode* field = group.GetFirstChild(); field && !isWritten; field = field->next) {
            const FieldAlternative* const definition = DefinitionOf(*field);
            isWritten = !GetMtfNodeValue(field).empty() || (definition && definition->IsMandatory());
        }
        if (!isWritten || !group.GetFirstChild()) return;
        const std::size_t before = xml_.size();
        const bool wasEndTag = lastWasEndTag_;
        StartTag({kFieldGroupName, -group.GetApos()});
        const std::size_t begin = xml_.size();
        WriteFields(group.GetFirstChild());
        if (xml_.size() == begin && repeats) {  // without data it keeps its place
            const bool outer = std::exchange(allFields_, true);
            WriteFields(group.GetFirstChild());
            allFields_ = outer;
        }
        if (xml_.size() != begin) {
            EndTag({kFieldGroupName});
        } else {
            xml_.resize(before);
            lastWasEndTag_ = wasEndTag;
        }
    }

    const FieldAlternative* DefinitionOf(const MtfNode& field) const {
        return set_ ? set_->Definition().FindField(field.GetApos()) : nullptr;
    }

    /// What has no place beside other nodes. Of fields this only matters where empty ones are written, too.
    bool IsSpare(const MtfNode& node, const MtfNode* before) const {
        if (node.GetKind() == MtfNodeKind::FieldGroup)
            return IsSpareGroup(node, AreRepetitions(node, before));
        if (!allFields_ || !IsField(node) || HasText(node)) return false;
        const FieldAlternative* const field = DefinitionOf(node);
        if (!field) return false;
        const FieldAlternative* const other = before && IsField(*before) ? DefinitionOf(*before) : nullptr;
        int end = node.GetApos();
        for (const FieldAlternative* next = field; next && next->position == field->position;)
            next = set_->Definition().FindField(++end);
        return IsSpareField(node, end, other && other->position >= field->position);
    }

    struct Field {
        const FieldAlternative& definition;
        int number;               ///< among the alternatives of the set
        std::string_view noData;  ///< the marker of a field without data
    };

    void WriteField(const MtfNode& node) {
        const FieldAlternative* const definition = DefinitionOf(node);
        if (!definition) throw Unwritable();
        const Field field{*definition, node.GetApos(), index_.NoDataMarker(*definition)};
        const std::string value = GetMtfNodeValue(&node);
        const bool isNoData = !value.empty() && value == field.noData, hasData = !value.empty() && !isNoData;
        const bool mayBeMissing = value.empty() && !definition->IsMandatory();

        // Only the parts of a composite field have names. All others are written as one value.
        if (node.GetKind() == MtfNodeKind::CompositeField && definition->IsComposite()) {
            if (HasComponentWithData(node, field))
                WriteContent(field, false, [&] { WriteComponents(field, node); });
            else if ((node.GetFirstChild() && !mayBeMissing) || allFields_)
                WriteEmpty(field, isNoData || !(options_.isDraft || mayBeMissing), false);
        } else if (node.GetKind() == MtfNodeKind::CompositeValue && definition->IsComposite() &&
                   !options_.isDraft && split_) {
            if (hasData)
                WriteContent(field, true, [&] { WriteParts(field, value); });
            else if ((isNoData && definition->IsMandatory()) || allFields_)
                WriteEmpty(field, isNoData, false);
        } else if (hasData) {
            WriteContent(field, false, [&] { AppendXmlText(xml_, value); });
        } else if (isNoData || allFields_) {
            WriteEmpty(field, isNoData, !definition->IsMandatory());
        }
    }

    Name PositionOf(const Field& field) const {
        return NameOf(names_.OfPosition(set_->Definition(), field.definition.position), field.number);
    }

    /// Empty when the position has no other.
    Name AlternativeOf(const Field& field) const {
        return NameOf(names_.OfAlternative(set_->Definition(), field.number), field.number);
    }

    /// Writes what is in a field, inside the element of its position and, where that may have others, in one
    /// of its own. `hasPlace`: that one says its place, too.
    template <class Write> void WriteContent(const Field& field, bool hasPlace, Write write) {
        const Name position = PositionOf(field), alternative = AlternativeOf(field);
        const bool isAlone = alternative.text.empty();
        if (!isAlone) StartTag(position);
        StartTag(isAlone ? position : alternative, AttributesOf(field), isAlone || hasPlace);
        write();
        if (!isAlone) EndTag(alternative);
        EndTag(position);
    }

    /// `isNil`: the message says that there are no data.
    void WriteEmpty(const Field& field, bool isNil, bool mayBeComment) {
        const Name position = PositionOf(field), alternative = AlternativeOf(field);
        const bool hasDashes = position.text.find("--") != position.text.npos;  // no comment may have them
        if (options_.isDraft && !alternative.text.empty()) {
            StartTag(position);
            EmptyElement(alternative, AttributesOf(field, isNil), false);
            EndTag(position);
        } else if (isNil && mayBeComment && !position.isShared && !hasDashes) {
            xml_.append("<!--xsi:nil(").append(position.text).append(")-->");
            NoteNumber(position);
        } else {
            EmptyElement(position, AttributesOf(field, isNil), true);
        }
    }

    static Attributes AttributesOf(const Field& field, bool isNil = false) {
        Attributes attributes;
        if (isNil) attributes.push_back(kNil);
        if (field.definition.kind == 'F') attributes.push_back(kPreserve);
        return attributes;
    }

    /// Binary messages know no marker: there it is a value like others.
    bool HasComponentWithData(const MtfNode& node, const Field& field) const {
        for (const MtfNode* part = node.GetFirstChild(); part; part = part->next) {
            const std::string_view value = part->GetValue() ? part->GetValue() : "";
            if (!value.empty() && (index_.binary || value != field.noData)) return true;
        }
        return false;
    }

    void WriteComponents(const Field& field, const MtfNode& composite) {
        path_.push_back(0);
        WriteInOrder(
            composite.GetFirstChild(),
            [](const MtfNode& part) { return std::pair(part.GetCompNo(), HasText(part)); },
            [&](const MtfNode* part) {
                for (; part; part = part->next, ++path_.back()) WriteComponent(field, *part);
            });
        path_.pop_back();
    }

    void WriteComponent(const Field& field, const MtfNode& part) {
        const bool isRepeated = part.next && part.next->GetCompNo() == part.GetCompNo();
        if (options_.isDraft && isRepeated) return;  // a host has typed its value anew
        const std::string_view name = names_.OfComponent(set_->Definition(), field.number, part.GetCompNo());
        if (name.empty()) return;
        const bool withPlace = AlternativeOf(field).text.empty();
        const std::string_view value = part.GetValue() ? part.GetValue() : "";
        if (value.empty())
            EmptyElement({name}, {}, withPlace);
        else
            WriteElement({name}, {}, value, withPlace);
    }

    /// Of a composite value that the tree holds in one piece.
    void WriteParts(const Field& field, std::string_view value) {
        int number = 0;
        for (const std::string_view part : PartsOf(value, field.definition, split_))
            WriteElement({names_.OfComponent(set_->Definition(), field.number, ++number)}, {}, part, false);
    }

    // ---- What could be inserted

    /// The items inside the segment in front of a place.
    static const GHOST_ITEM_T* GhostsInside(const GHOST_ITEM_T* item, int place) {
        while (item && item->position <= place && !item->children) item = item->next;
        return item && item->position == place ? item->children : nullptr;
    }

    /// Writes the items for a place, and answers the first one behind it.
    const GHOST_ITEM_T* WriteGhosts(const GHOST_ITEM_T* item, int place) {
        for (; item && item->position <= place; item = item->next) {
            for (int row = item->first; row > 0 && row <= item->last;)
                row = WriteGhost(row, item->last, place);
        }
        return item;
    }

    /// Answers the row behind it.
    int WriteGhost(int row, int last, int place) {
        const IndexedSet* const set = index_.FindSet(row);
        if (!set || set->segmentEnd) return row + 1;
        const std::string name = "ghost:" + names_.Of(*set).text;
        const std::string create = "zolt-create=\"" + std::to_string(segment_) + ':' + std::to_string(row) +
                                   ':' + std::to_string(place) + '"';
        if (!set->segmentStart) {
            std::vector<std::string_view> attributes;
            if (CanBeCreated(*set)) attributes.push_back(create);
            EmptyElement({name}, attributes, true);
            return row + 1;
        }
        StartTag({name}, {create});
        int inside = row + 1;
        while (inside <= last && inside < set->lastRow) inside = WriteGhost(inside, last, place);
        EndTag({name});
        return set->lastRow > row ? set->lastRow + 1 : inside;
    }

    /// Editors have no form for sets that are tables.
    static bool CanBeCreated(const IndexedSet& set) {
        if (!set.definition) return true;
        const std::vector<FieldAlternative>& fields = set.definition->alternatives;
        const bool isOneGroup =
            !fields.empty() && fields.front().group != 0 && fields.front().group == fields.back().group;
        const bool isLinear = set.definition->type == 'L';
        return !set.definition->IsColumnar() && !(isLinear && (set.repeatable || isOneGroup));
    }

    // ---- Tags

    void StartTag(const Name& name, const Attributes& attributes = {}, bool withPlace = true) {
        OpenTag(name, attributes, true, withPlace);
    }
    void EmptyElement(const Name& name, const Attributes& attributes, bool withPlace) {
        OpenTag(name, attributes, false, withPlace);
    }

    /// A start tag, or that of an empty element.
    void OpenTag(const Name& name, const Attributes& attributes, bool isStart, bool withPlace) {
        if (isStart && options_.lineBreaks) xml_ += '\n';
        xml_.append("<").append(name.text);
        if (options_.identifiers && withPlace) {
            xml_ += " zoltid=\"";
            for (std::size_t level = 0; level < path_.size(); ++level) {
                if (level > 0) xml_ += ':';
                xml_ += std::to_string(path_[level]);
            }
            xml_ += '"';
        }
        NoteNumber(name);
        if (name.isShared) xml_.append(" zoltno=\"").append(std::to_string(name.number)).append("\"");
        for (const std::string_view attribute : attributes) xml_.append(" ").append(attribute);
        xml_ += isStart ? ">" : "/>";
        if (isStart) lastWasEndTag_ = false;
    }

    void NoteNumber(const Name& name) {
        if (options_.elements) options_.elements->append(std::to_string(name.number)).append(" ");
    }

    void EndTag(const Name& name) {
        if (options_.lineBreaks && lastWasEndTag_) xml_ += '\n';
        xml_.append("</").append(name.text).append(">");
        lastWasEndTag_ = true;
    }

    void WriteElement(const Name& name, const Attributes& attributes, std::string_view value,
                      bool withPlace) {
        StartTag(name, attributes, withPlace);
        AppendXmlText(xml_, value);
        EndTag(name);
    }

    const DefinitionIndex& index_;
    const XmlNames& names_;
    const CompositeSplitter& split_;
    const XmlWriteOptions& options_;
    std::string& xml_;

    const IndexedSet* set_ = nullptr;  ///< whose fields are written
    std::vector<int> path_;            ///< for each level the number of the node, from 0
    int count_ = 0;                    ///< sets and segments written so far
    int segment_ = 0;                  ///< what the open segment counted as
    bool allFields_ = options_.allFields;
    bool lastWasEndTag_ = false;
};

}  // namespace

int WriteXmlBody(const MessageView& message, const MtfNode* tree, const GHOST_ITEM_T* ghosts,
                 const XmlWriteOptions& options, std::string& xml) try {
    BodyWriter(message, options, xml).WriteLevel(tree, ghosts);
    return 0;
} catch (const Unwritable&) {
    Log_WriteAt(Here(), "xml_formatter failed, alt group or unknown node type found");
    return Dunex::Engine::Status::kUnwritable;
}

}  // namespace Shared
