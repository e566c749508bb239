#include "shared/message_xml/reader.h"

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "api/plain/status.h"
#include "api/tree/growing_tree.h"
#include "api/tree/node_kinds.h"
#include "runtime/ascii.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "shared/message_xml/composite_parts.h"

// One function for each kind of element. One without a place in the message ends the reading with an
// exception.

namespace Shared {

using Dunex::Engine::GrowingTree;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Level = GrowingTree::Level;
namespace Status = Dunex::Engine::Status;

namespace {

constexpr char kNoSet[] = "Failed to parse XML. Cannot find segment or set corresponding to the tag '%.*s'";
constexpr char kNoField[] =
    "xml_parse failed, can not find field or field group that corresponds to the tag <%.*s>";
constexpr char kNoGroup[] = "xml_parse failed, cannot find the field group <%.*s>";
constexpr char kFieldInField[] = "xml_parse failed, field inclosed in another field <%.*s>";
constexpr char kTooManyComponents[] = "xml_parse failed, too many components <%.*s>";

bool IsBlank(std::string_view text) {
    return text.find_first_not_of(" \t\r\n") == text.npos;
}

class MessageReader {
public:
    MessageReader(const MessageView& message, const XmlReadOptions& options)
        : index_(*message.index), names_(*message.names), split_(message.split), options_(options) {}

    Dunex::Engine::OwnedTree Read(const XmlElement& message) {
        RefuseText(message.text, message);
        Level top;
        ReadSets(top, message, 0);
        return tree_.Take();
    }

private:
    /// Ends the reading, unless what does not fit may be left out.
    void NoteMisfit(const char* message, const XmlElement& element) const {
        Log_WriteAt(Here(), message, static_cast<int>(element.name.size()), element.name.data());
        if (!options_.leaveOutUnknown) throw ReadingFailed{Status::kDoesNotFit, element.line, element.name};
    }

    /// Between sets there may only be blanks. The text stands in the element, or behind it.
    static void RefuseText(std::string_view text, const XmlElement& element) {
        if (IsBlank(text)) return;
        Log_WriteAt(Here(), "xml_parse failed, Sub-tree has not been created due to incorrect "
                            "structuring of the xml file");
        throw ReadingFailed{kMalformed, element.line, std::string(Ascii::Trim(text))};
    }

    // ---- Segments and sets

    /// Reads what a segment holds, or for row 0 the message.
    void ReadSets(Level& level, const XmlElement& outer, int segment) {
        int from = segment + 1;  // no row before it can come any more in a right message
        for (const XmlElement& element : outer.inside) {
            const IndexedSet* const set = FindSet(element, segment, from);
            if (!set) {
                NoteMisfit(kNoSet, element);
            } else if (set->segmentStart) {
                Level inside{tree_.Append(level, MtfNodeKind::Segment, set->position)};
                ReadSets(inside, element, set->position);
            } else {
                ReadSet(level, *set, element);
            }
            if (set && set->position) from = NextRow(*set);
            if (segment == 0) RefuseText(element.behind, element);
        }
    }

    /// Null when there is none.
    const IndexedSet* FindSet(const XmlElement& element, int segment, int from) const {
        if (index_.remarksPosition != 0) {
            const IndexedSet* const remarks =
                FindSpecialSet(element, kMessageInformation, kMessageInformation);
            if (remarks) return remarks;
        }

        int row = FindRow(element, segment, from);
        // A set that stands twice or too late is there all the same.
        if (!row) row = options_.isDraft ? FindRowAnywhere(element, segment) : FindRow(element, segment, 1);
        if (!row) {
            // Lines of no set, and amplification that has no set before it.
            const int last = options_.isDraft ? kMessageInformation : kGroupInformation;
            if (const IndexedSet* const special = FindSpecialSet(element, kUnrecognisedSet, last))
                return special;
            // Also one outside of its segment is there.
            row = options_.isDraft ? FindRenumbered(element.name, segment, from)
                                   : FindRowAnywhere(element, segment);
        }
        return row ? index_.FindSet(row) : nullptr;
    }

    int FindRow(const XmlElement& element, int segment, int from) const {
        const std::vector<int>& rows = names_.RowsOf(element.name);
        for (auto row = std::ranges::lower_bound(rows, from); row != rows.end(); ++row) {
            if (element.IsNumber(*row) && index_.FindSet(*row)->parentSegment == segment) return *row;
        }
        return 0;
    }

    /// The first one in the open segment, else the first one of the message.
    int FindRowAnywhere(const XmlElement& element, int segment) const {
        if (const int row = FindRow(element, segment, 1)) return row;
        const std::vector<int>& rows = names_.RowsOf(element.name);
        const auto row = std::ranges::find_if(rows, [&](int number) { return element.IsNumber(number); });
        return row == rows.end() ? 0 : *row;
    }

    /// Sets of one name are numbered, segments called after them. An edition with more or fewer of them has
    /// other names.
    int FindRenumbered(std::string name, int segment, int from) const {
        constexpr std::string_view kSegment = "_segment";
        const bool isSegment = name.ends_with(kSegment);
        if (isSegment) name.resize(name.size() - kSegment.size());
        const std::size_t end = name.find_last_not_of("0123456789");
        if (end != name.npos && end + 1 < name.size() && name[end] == '_') name.resize(end);
        int first = 0;
        for (int number = 0;; ++number) {
            XmlElement other{number == 0 ? name : name + '_' + std::to_string(number)};
            if (isSegment) other.name += kSegment;
            if (number > 0 && names_.RowsOf(other.name).empty()) return first;
            if (const int row = FindRow(other, segment, from)) return row;
            if (first == 0) first = FindRowAnywhere(other, segment);
        }
    }

    /// The one of these that the element means.
    const IndexedSet* FindSpecialSet(const XmlElement& element, int first, int last) const {
        for (int number = first; number <= last; ++number) {
            const IndexedSet* const set = index_.FindSet(number);
            const bool isCalledSo = set && !set->sfi.empty() && names_.Of(*set).text == element.name;
            if (isCalledSo && element.IsNumber(number)) return set;
        }
        return nullptr;
    }

    static int NextRow(const IndexedSet& set) {
        if (set.sequenceGroupStart != 0) return set.sequenceGroupStart;
        return set.repeatable || set.segmentStart ? set.position : set.position + 1;
    }

    /// Amplification that stands inside the set becomes nodes behind it.
    void ReadSet(Level& level, const IndexedSet& set, const XmlElement& element) {
        const int number = set.position ? set.position : set.setNumber;
        MtfNode* const node = tree_.Append(level, MtfNodeKind::Set, number);
        FieldLevel fields{{node}, set.Definition(), number};
        for (const XmlElement& inner : element.inside) {
            const bool isField = IsField(fields.set, inner);
            const bool isGroup = !isField && inner.number == 0 && inner.name == kFieldGroupName;
            const IndexedSet* const amplification =
                isField ? nullptr : FindSpecialSet(inner, kSetInformation, kGroupInformation);
            if (amplification && !(isGroup && HasGroups(fields.set)))
                ReadSet(level, *amplification, inner);
            else if (isGroup)
                ReadGroup(fields, inner);
            else
                ReadField(fields, inner, PositionCount(fields.set));
        }
        AddAbsentFields(fields, PositionCount(fields.set) + 1);
        if (options_.isDraft) KeepEmptyRows(fields);
        if (number == kUnrecognisedSet) TakeIdentifier(*node);
    }

    /// One that holds its text itself is a field, whatever it is called. An empty one may be a set or a
    /// group.
    bool IsField(const SetDefinition& set, const XmlElement& element) const {
        if (!element.inside.empty()) return false;
        return !IsBlank(element.text) || std::ranges::any_of(set.alternatives, [&](const auto& field) {
            return names_.OfPosition(set, field.position).text == element.name;
        });
    }

    /// The identifier of a set that no definition has stands in front of its text. Lines of tables begin with
    /// a marker, which belongs to it.
    void TakeIdentifier(MtfNode& set) {
        MtfNode* const field = set.GetFirstChild();
        const std::string text = field && field->GetValue() ? field->GetValue() : "";
        const std::size_t end = std::min(text.find('/', 1), text.size());
        set.SetText(text.substr(0, end));
        if (!field) return;
        field->SetValue(end == text.size() ? nullptr : text.substr(end + 1).c_str());
        if (end == text.size()) field->SetAbsent(true);
    }

    // ---- Fields

    /// Fields that repeat together.
    struct Group {
        int number = 0;           ///< of its nodes; 0 for none
        int first = 0, last = 0;  ///< positions
    };

    /// The fields of a set, or those of one of its groups.
    struct FieldLevel : Level {
        const SetDefinition& set;
        int production;
        int next = 1;  ///< the first position without a node
        bool isGroup = false;
        int lastGroup = 0;  ///< where the group begins that has been read last; it may come again
    };

    static int PositionCount(const SetDefinition& set) {
        return set.alternatives.empty() ? 0 : set.alternatives.back().position;
    }

    /// The number of the first alternative at a position or behind it.
    static int FirstAt(const SetDefinition& set, int position) {
        const auto& all = set.alternatives;
        const auto found =
            std::ranges::find_if(all, [position](const auto& field) { return field.position >= position; });
        return found == all.end() ? 0 : static_cast<int>(found - all.begin()) + 1;
    }

    static bool HasGroups(const SetDefinition& set) {
        return std::ranges::any_of(set.alternatives, [](const auto& field) { return field.group != 0; });
    }

    /// All groups are called the same: the first field tells which one it is.
    void ReadGroup(FieldLevel& fields, const XmlElement& element) {
        Group group;
        if (element.inside.empty()) {
            group = NextGroup(fields);
            if (!group.number) NoteMisfit(kNoGroup, element);
        }
        auto inner = element.inside.begin();
        for (; inner != element.inside.end(); ++inner) {
            group = FindGroup(fields, *inner);
            if (group.number) break;
            NoteMisfit(kNoGroup, *inner);
            ReadField(fields, *inner, PositionCount(fields.set));
        }
        if (!group.number) return;

        AddAbsentFields(fields, group.first);
        FieldLevel inside = AppendGroup(fields, group);
        for (; inner != element.inside.end(); ++inner) ReadField(inside, *inner, group.last);
        AddAbsentFields(inside, group.last + 1);
        fields.next = group.last + 1;
        fields.lastGroup = group.first;
    }

    FieldLevel AppendGroup(FieldLevel& fields, const Group& group) {
        return {{tree_.Append(fields, MtfNodeKind::FieldGroup, fields.production, group.number)},
                fields.set,
                fields.production,
                group.first,
                true};
    }

    static Group NextGroup(const FieldLevel& fields) {
        Group group;
        for (int position = BeginOfGroups(fields); !group.number && position <= PositionCount(fields.set);)
            group = GroupAt(fields.set, position++);
        return group;
    }

    /// From where on the next group may be: the last one may come again.
    static int BeginOfGroups(const FieldLevel& fields) {
        return fields.lastGroup ? fields.lastGroup : fields.next;
    }

    Group FindGroup(const FieldLevel& fields, const XmlElement& field) const {
        const Group group = GroupFrom(BeginOfGroups(fields), fields.set, field);
        // A draft may have fields of the group in front of it.
        return group.number || !options_.isDraft ? group : GroupFrom(1, fields.set, field);
    }

    Group GroupFrom(int position, const SetDefinition& set, const XmlElement& field) const {
        for (const int last = PositionCount(set); position <= last; ++position) {
            if (!IsCalled(set, position, field)) continue;
            if (const Group group = GroupAt(set, position); group.number) return group;
        }
        return {};
    }

    static Group GroupAt(const SetDefinition& set, int position) {
        const int number = FirstAt(set, position);
        const int group = number ? set.FindField(number)->group : 0;
        if (group == 0) return {};
        Group result{group};
        for (const FieldAlternative& field : set.alternatives) {
            if (field.group != group) continue;
            if (!result.first) result.first = field.position;
            result.last = field.position;
        }
        return result;
    }

    bool IsCalled(const SetDefinition& set, int position, const XmlElement& field) const {
        if (names_.OfPosition(set, position).text != field.name) return false;
        const FieldAlternative* const meant = set.FindField(field.number);
        return field.number == 0 || (meant && meant->position == position);
    }

    /// Elements have the name of their position. One with several alternatives holds the element of one of
    /// them.
    void ReadField(FieldLevel& fields, const XmlElement& element, int lastPosition) {
        int position = fields.next;
        while (position <= lastPosition && !IsCalled(fields.set, position, element)) ++position;
        const int first = position <= lastPosition ? FirstAt(fields.set, position) : 0;
        if (!first) return NoteMisfit(kNoField, element);
        AddAbsentFields(fields, position);
        fields.next = position + 1;
        if (names_.OfAlternative(fields.set, first).text.empty())
            return ReadContent(fields, first, element, element.isNil);
        if (element.inside.empty()) {
            const std::string_view text = IsBlank(element.text) ? std::string_view() : element.text;
            return AddField(fields, element.number ? element.number : first, text, element.isNil);
        }

        const XmlElement& inner = element.inside.front();
        const bool isNil = element.isNil || inner.isNil;
        const int number = FindAlternative(fields.set, first, inner);
        if (number) {
            ReadContent(fields, number, inner, isNil);
            if (element.inside.size() > 1) NoteMisfit(kFieldInField, element.inside.back());
        } else {
            NoteMisfit(kFieldInField, inner);
            AddField(fields, first, element.AllText(), isNil);
        }
    }

    /// The one of this name at the position of `first`; 0 when there is none.
    int FindAlternative(const SetDefinition& set, int first, const XmlElement& field) const {
        const int position = set.FindField(first)->position;
        for (int number = first; set.FindField(number) && set.FindField(number)->position == position;
             ++number) {
            if (names_.OfAlternative(set, number).text == field.name && field.IsNumber(number)) return number;
        }
        return 0;
    }

    /// Reads a value. The parts of a composite or template value stand in elements of their own, or it comes
    /// in one piece.
    void ReadContent(FieldLevel& fields, int number, const XmlElement& element, bool isNil) {
        const FieldAlternative& field = *fields.set.FindField(number);
        const bool isComposite = !field.components.empty();
        if (element.inside.empty()) {
            const bool isEmpty = isComposite && !options_.isDraft && IsBlank(element.text);
            return AddField(fields, number, isEmpty ? std::string_view() : element.text, isNil);
        }
        const std::vector<std::size_t> places = FindComponents(fields, number, element);
        const auto isPart = [&](std::size_t place) { return place < field.components.size(); };
        if (std::ranges::all_of(places, isPart) ||
            (std::ranges::any_of(places, isPart) && !StayWhenCutAnew(field, element, places)))
            return ReadComponents(fields, number, element, places);
        const XmlElement& first = element.inside.front();
        NoteMisfit(isComposite ? kTooManyComponents : kFieldInField, first);
        AddField(fields, number, element.AllText(), isNil || first.isNil);
    }

    /// `places`: see FindComponents.
    void ReadComponents(FieldLevel& fields, int number, const XmlElement& element,
                        const std::vector<std::size_t>& places) {
        std::vector<std::string> values(fields.set.FindField(number)->components.size());
        auto place = places.begin();
        for (const XmlElement& part : element.inside) {
            const std::size_t index = *place++;
            if (index == values.size() || !part.inside.empty()) NoteMisfit(kTooManyComponents, part);
            if (index < values.size() && values[index].empty()) values[index] = part.AllText();
        }
        if (options_.buildComponents) return AddComposite(fields, number, {values.begin(), values.end()});
        std::string value;
        for (const std::string& text : values) value += text;
        AddField(fields, number, value, false);
    }

    /// For each element in a field the component that it is, from 0, or their number for none.
    std::vector<std::size_t> FindComponents(const FieldLevel& fields, int number,
                                            const XmlElement& element) const {
        const FieldAlternative& field = *fields.set.FindField(number);
        const std::size_t count = field.components.size();
        std::vector<std::size_t> places;
        std::size_t next = 0;
        for (const XmlElement& part : element.inside) {
            std::size_t index = FindComponent(fields, number, next, part.name);
            if (index == count && options_.leaveOutUnknown)  // another edition may have another order
                index = FindComponent(fields, number, 0, part.name);
            places.push_back(index);
            if (index < count) next = index + 1;
        }
        if (options_.leaveOutUnknown && field.IsComposite()) FindRenamed(places, count);
        return places;
    }

    /// Another edition may have other names. Elements between two that kept theirs are the components there,
    /// when these are as many and none of them has an element of its own.
    static void FindRenamed(std::vector<std::size_t>& places, std::size_t count) {
        std::size_t begin = 0, first = 0;  // of those behind the last one with a known name
        for (std::size_t end = 0; end <= places.size(); ++end) {
            if (end < places.size() && places[end] == count) continue;
            const std::size_t last = end < places.size() ? places[end] : count;
            const auto isThere = [&](std::size_t place) { return first <= place && place < last; };
            if (begin < end && first + (end - begin) == last && std::ranges::none_of(places, isThere))
                std::iota(places.data() + begin, places.data() + end, first);
            begin = end + 1;
            first = last + 1;
        }
    }

    /// Whether the parts that a value of another edition still has are the same when it is cut anew. Then
    /// that edition has cut it elsewhere, and nothing has to be left out. Where nobody can cut it, a first
    /// part without a place says so.
    bool StayWhenCutAnew(const FieldAlternative& field, const XmlElement& element,
                         const std::vector<std::size_t>& places) const {
        if (!options_.leaveOutUnknown || !field.IsComposite()) return false;
        if (!split_) return places.front() == field.components.size();
        const std::string value = element.AllText();
        const std::vector<std::string_view> parts = PartsOf(value, field, split_);
        return std::ranges::equal(element.inside, places, [&](const XmlElement& part, std::size_t place) {
            return place >= parts.size() || part.AllText() == parts[place];
        });
    }

    /// The first one of this name from `index` on, else their number.
    std::size_t FindComponent(const FieldLevel& fields, int number, std::size_t index,
                              std::string_view name) const {
        const std::size_t count = fields.set.FindField(number)->components.size();
        while (index < count && names_.OfComponent(fields.set, number, static_cast<int>(index) + 1) != name)
            ++index;
        return index;
    }

    // ---- Nodes of fields

    void AddField(FieldLevel& fields, int number, std::string_view value, bool isNil) {
        const FieldAlternative& field = *fields.set.FindField(number);
        // In a binary message a composite field without data has no marker but a bit.
        if (value.empty() && isNil && !(index_.binary && field.IsComposite()))
            value = index_.NoDataMarker(field);
        if (field.IsComposite() && options_.buildComponents && (split_ || value.empty())) {
            return AddComposite(fields, number,
                                value.empty() ? std::vector<std::string_view>()
                                              : PartsOf(value, field, split_));
        }
        const MtfNodeKind kind =
            field.IsComposite() ? MtfNodeKind::CompositeValue : MtfNodeKind::ElementalField;
        if (value.empty())
            tree_.Append(fields, kind, fields.production, number)->SetAbsent(options_.isDraft);
        else
            tree_.AppendValue(fields, kind, fields.production, number, value);
    }

    void AddComposite(FieldLevel& fields, int number, const std::vector<std::string_view>& values) {
        Level components{tree_.Append(fields, MtfNodeKind::CompositeField, fields.production, number)};
        const bool hasValue =
            std::ranges::any_of(values, [](std::string_view value) { return !value.empty(); });
        if (options_.isDraft && !hasValue) components.parent->SetAbsent(true);
        const std::size_t count = fields.set.FindField(number)->components.size();
        for (std::size_t i = 0; i < count; ++i) {
            const std::string_view value = i < values.size() ? values[i] : std::string_view();
            const int component = static_cast<int>(i) + 1;
            if (value.empty())
                tree_.Append(components, MtfNodeKind::Component, fields.production, number, component);
            else
                tree_.AppendValue(components, MtfNodeKind::Component, fields.production, number, value,
                                  component);
        }
    }

    /// Fills up to a position with fields that the message does not have.
    void AddAbsentFields(FieldLevel& fields, int end) {
        while (fields.next < end) {
            const int number = FirstAt(fields.set, fields.next);
            if (!number || fields.set.FindField(number)->position >= end) break;
            const FieldAlternative& field = *fields.set.FindField(number);
            fields.next = field.position + 1;
            if (field.group != 0 && !fields.isGroup) {
                const Group group = GroupAt(fields.set, field.position);
                FieldLevel inside = AppendGroup(fields, group);
                inside.parent->SetAbsent(true);
                AddAbsentFields(inside, group.last + 1);
                fields.next = group.last + 1;
                continue;
            }
            const MtfNodeKind kind =
                field.IsComposite() ? MtfNodeKind::CompositeValue : MtfNodeKind::ElementalField;
            tree_.Append(fields, kind, fields.production, number)->SetAbsent(true);
        }
        fields.next = std::max(fields.next, end);
    }

    /// An empty row beside others was there. As in a text, it has a place for each value that it must have.
    static void KeepEmptyRows(const FieldLevel& fields) {
        const MtfNode* before = nullptr;
        for (MtfNode* node = fields.parent->firstChild; node; before = node, node = node->next) {
            const bool isRow = AreRepetitions(*node, before) || AreRepetitions(*node, node->next);
            if (!isRow || HasText(*node)) continue;
            for (MtfNode* field = node->firstChild; field; field = field->next) {
                const bool isRequired = IsRequired(fields.set.FindField(field->GetApos())->occurrence);
                if (isRequired) field->SetAbsent(false);
            }
        }
    }

    const DefinitionIndex& index_;
    const XmlNames& names_;
    const CompositeSplitter& split_;
    const XmlReadOptions& options_;
    GrowingTree tree_;
};

}  // namespace

Dunex::Engine::OwnedTree ReadXmlMessage(const MessageView& message, const XmlElement& document,
                                        const XmlReadOptions& options) {
    return MessageReader(message, options).Read(document);
}

}  // namespace Shared
