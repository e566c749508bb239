#include "zireru4/message/xml_parser.h"

#include <algorithm>
#include <string>
#include <vector>

#include <boost/algorithm/string/join.hpp>

#include "api/tree/growing_tree.h"
#include "runtime/ascii.h"
#include "runtime/xml_reader.h"
#include "zireru4/message/special_places.h"
#include "zireru4/store/definition/standard.h"

// One function for each kind of element. Each begins at the start of its element and leaves the reader behind
// the end. An element without a place in the message ends the reading with an exception.

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Dunex::Engine::OwnedTree;

namespace Zireru4 {

using namespace Definition;

namespace {

/// Why the document is no message of this format.
struct DoesNotFit {
    ErrorCode code;
    int line;
    std::string name;  ///< of the element without a place, or a text that stands where one should
};

/// A text may begin with "<", too, and even with a tag.
bool IsXml(std::string_view text) {
    const std::size_t behindTag = text.find('>') + 1;  // 0 without one
    return BeginsAsXml(text) || (behindTag && Ascii::TrimLeft(text.substr(behindTag)).starts_with('<'));
}

using Level = Dunex::Engine::GrowingTree::Level;

/// The fields of a set, or those of one of its groups.
struct FieldLevel : Level {
    const SetFormatPosition& place;
    bool isGroup = false;
    int next = 1;  ///< number of the first field position without a node

    const SetFormat& Set() const { return *place.setFormat; }

    /// Null behind the last one. A position without a format can have no node.
    const FieldFormatPosition* Next() {
        const FieldFormatPosition* position = Set().GetFieldFormatPosition(next);
        while (position && position->assignedFieldFormats.empty()) {
            position = Set().GetFieldFormatPosition(++next);
        }
        return position;
    }
};

/// The places of a segment, for elements that come one after the other. Several may have one name: then the
/// last one counts as long as it may come again, and else the next one.
class PlacesInOrder {
public:
    explicit PlacesInOrder(const SegmentStructure& segment) : segment_(segment) {}

    /// By the name of the element, or else by that of the set. Null when none has it.
    const SegmentComponent* Find(std::string_view name) {
        const auto hasName = [&](const SegmentComponent& place) { return place.xmlName == name; };
        const auto hasSet = [&](const SegmentComponent& place) { return place.GetSetFormatName() == name; };
        const SegmentComponent* place = FindNext(hasName);
        if (!place) place = FindNext(hasSet);
        if (!place) return nullptr;
        times_ = place == last_ ? times_ + 1 : 1;
        return last_ = place;
    }

private:
    /// In a document out of order it may stand before the last one.
    const SegmentComponent* FindNext(auto isMeant) const {
        const bool mayRepeat = last_ && times_ < static_cast<std::uint32_t>(last_->maximumRepeatability);
        if (mayRepeat && isMeant(*last_)) return last_;
        const int lastNumber = last_ ? last_->alternative->GetLastAutomatNumber() : -1;
        const SegmentComponent* nearest = nullptr;
        for (const auto& alternative : segment_.alternatives) {
            for (const auto& place : alternative->components) {
                if (!isMeant(*place)) continue;
                nearest = place.get();
                if (nearest->automatNumber > lastNumber) return nearest;
            }
        }
        return nearest;
    }

    const SegmentStructure& segment_;
    const SegmentComponent* last_ = nullptr;
    std::uint32_t times_ = 0;  ///< that it has come
};

bool IsInGroup(const FieldFormatPosition& position) {
    return position.groupAutomatNumber != -1;
}

class MessageReader {
public:
    MessageReader(const MessageFormat& messageFormat, std::string_view text)
        : messageFormat_(messageFormat), reader_(text) {}

    OwnedTree Read() {
        while (!reader_.IsStartElement()) Next();
        Next();
        Level top;
        ReadComponents(top, *messageFormat_.mainStructure);
        if (!IsAtEndTag()) Refuse();
        OwnedTree tree = tree_.Take();
        if (!tree) EndEarly();
        return tree;
    }

private:
    // ---- Elements

    /// There is no place for the element, or the text, at which the reader stands.
    [[noreturn]] void Refuse() const {
        const std::string_view name =
            reader_.IsText() ? Ascii::Trim(reader_.ValueView()) : reader_.LocalNameView();
        throw DoesNotFit{ErrorCode::ElementOutOfPlace, reader_.GetLine(), std::string(name)};
    }
    [[noreturn]] void EndEarly() const {
        throw DoesNotFit{ErrorCode::ReadingEndedEarly, reader_.GetLine(), ""};
    }

    void Next() {
        do {
            if (!reader_.Read()) EndEarly();
        } while (reader_.IsProcessingInstruction());
    }

    bool IsAtEndTag() const { return reader_.IsEndElement(); }

    /// Moves to the content of an element; false, and past the element, when it has none.
    bool Enter() {
        const bool isEmpty = reader_.IsEmptyElement();
        Next();
        if (isEmpty) return false;
        if (!IsAtEndTag()) return true;
        Next();
        return false;
    }

    void Leave() {
        if (!IsAtEndTag()) Refuse();
        Next();
    }

    /// Comments and processing instructions may divide a text.
    std::string ReadText() {
        std::string text;
        for (; reader_.IsText(); Next()) text += reader_.ValueView();
        return text;
    }

    // ---- Segments and sets

    void ReadComponents(Level& level, const SegmentStructure& segment) {
        PlacesInOrder places(segment);
        while (reader_.IsStartElement()) {
            const SegmentComponent& component = FindComponent(segment, places, reader_.LocalNameView());
            if (const SegmentStructure* const inside = component.AsSegment()) {
                ReadSegment(level, *inside);
            } else {
                ReadSet(level, *component.AsSetPosition());
            }
        }
    }

    /// A name may occur again in nested segments: those come last.
    const SegmentComponent& FindComponent(const SegmentStructure& segment, PlacesInOrder& places,
                                          std::string_view name) const {
        if (const SegmentComponent* const own = places.Find(name)) return *own;
        if (const SegmentComponent* const special = FindSpecialSet(name)) return *special;
        const Alternative* const alternative = segment.FindAlternative(name);
        if (!alternative) Refuse();
        return *alternative->FindComponent(name);
    }

    const SegmentComponent* FindSpecialSet(std::string_view name) const {
        return PlacesInOrder(*messageFormat_.specialStructure).Find(name);
    }

    void ReadSegment(Level& level, const SegmentStructure& segment) {
        Level inside{tree_.Append(level, MtfNodeKind::Segment, segment.automatNumber)};
        if (!Enter()) return;
        ReadComponents(inside, segment);
        Leave();
    }

    void ReadSet(Level& level, const SetFormatPosition& place) {
        MtfNode* const set = tree_.Append(level, MtfNodeKind::Set, place.automatNumber);
        FieldLevel fields{{set}, place};
        if (Enter()) {
            ReadSetsInside(level);
            while (reader_.IsStartElement() && !IsAtGroup()) ReadField(fields);
            while (IsAtGroup()) ReadGroup(fields);
            Leave();
        }
        AddAbsentFields(fields);
        if (IsUnrecognised(*set)) SplitLine(*set);
    }

    /// Amplifications and the like stand inside the element of their set, but behind the set in the tree.
    void ReadSetsInside(Level& level) {
        while (reader_.IsStartElement()) {
            const SegmentComponent* const special = FindSpecialSet(reader_.LocalNameView());
            if (!special) return;
            ReadSet(level, *special->AsSetPosition());
        }
    }

    /// The text of an unrecognised set is its whole line.
    static void SplitLine(MtfNode& set) {
        MtfNode& field = *set.GetFirstChild();
        const std::string line = field.GetValue() ? field.GetValue() : "";
        const std::size_t separator = line.find(Standard::kFieldSeparator);
        set.SetText(line.substr(0, separator));
        const bool hasMore = separator != line.npos;
        field.SetValue(hasMore ? line.c_str() + separator + 1 : nullptr);
        field.SetAbsent(!hasMore);
    }

    // ---- Fields

    bool IsAtGroup() const { return reader_.IsStartElementNamed("GroupOfFields"); }

    void ReadGroup(FieldLevel& set) {
        if (!Enter()) return;
        const int first = set.Set().FirstGroupPositionIndex() + 1;
        if (first == 0) Refuse();
        AddEmptyFields(set, first);
        FieldLevel group = AddGroup(set, first);
        while (reader_.IsStartElement()) ReadField(group);
        Leave();
        // As in a text: were a required field absent, the next row would hide that it is missing.
        while (const FieldFormatPosition* const position = group.Next()) {
            AddNextFieldWithoutValue(group, !position->IsRequired());
        }
        set.next = group.next;
    }

    void ReadField(FieldLevel& fields) {
        const FieldFormatPosition& position = FindPosition(fields, reader_.LocalNameView());
        if (IsInGroup(position) && !fields.isGroup) Refuse();

        const bool isNil = reader_.IsNil();
        const bool isMissing = reader_.IsEmptyElement() && !isNil;
        const AssignedFieldFormat* format = position.assignedFieldFormats.front().get();
        std::string value;
        if (!Enter()) {
            if (isMissing) return;
            if (isNil) value += Standard::kNoDataMarker;
        } else {
            if (position.HasSeveralFieldFormats()) {
                format = position.FindAssignedFieldFormat(reader_.LocalNameView());
                if (!format) Refuse();
                value = ReadAlternative(*format->fieldFormat);
            } else {
                value = format->fieldFormat->IsComposite() ? ReadParts(*format->fieldFormat->composite)
                                                           : ReadValue(*format->fieldFormat->elemental);
            }
            Leave();
        }
        AddEmptyFields(fields, position.positionNumber);
        AddNextField(fields, *format, value);
    }

    /// Fields come in the order of the definition, each once.
    const FieldFormatPosition& FindPosition(const FieldLevel& fields, std::string_view name) const {
        const SetFormat& set = fields.Set();
        const FieldFormatPosition* position;
        for (int number = fields.next; (position = set.GetFieldFormatPosition(number)); ++number) {
            if (position->xmlName == name) break;
        }
        if (!position) position = set.FindFieldFormatPosition(name);
        const bool fits = position && position->positionNumber >= fields.next;
        if (!fits || position->assignedFieldFormats.empty()) Refuse();
        return *position;
    }

    std::string ReadAlternative(const FieldFormat& format) {
        if (!format.IsComposite()) return ReadPart(*format.elemental);
        if (!Enter()) return "";
        std::string value = ReadParts(*format.composite);
        Leave();
        return value;
    }

    std::string ReadParts(const CompositeFieldFormat& format) {
        std::vector<std::string> parts(format.elements.size());
        for (std::size_t next = 0; reader_.IsStartElement(); ++next) {
            next = FindPart(format, reader_.LocalNameView(), next);
            parts[next] = ReadPart(*format.elements[next]);
        }
        return boost::algorithm::join(parts, "");
    }

    /// Several parts may have one name, such as those for blanks. One may also be called after its type.
    std::size_t FindPart(const CompositeFieldFormat& format, std::string_view name, std::size_t next) const {
        for (std::size_t i = next; i < format.elements.size(); ++i) {
            if (format.elementNames[i] == name) return i;
        }
        for (std::size_t i = 0; i < format.elements.size(); ++i) {
            if (format.elementNames[i] == name || format.elements[i]->format.name == name) return i;
        }
        Refuse();
    }

    /// Programs that indent documents put blanks around texts. Around a number they say nothing, unless the
    /// document preserves them.
    std::string ReadValue(const ElementalFieldFormat& format) {
        std::string text = ReadText();
        const std::string_view number = Ascii::Trim(text);
        const bool hasBlanks = format.IsNumber() && number.size() != text.size();
        return hasBlanks && reader_.GetAttribute("xml:space") != "preserve" ? std::string(number) : text;
    }

    /// XML readers drop a single blank unless the document preserves it.
    std::string ReadPart(const ElementalFieldFormat& format) {
        const bool isEmptyElement = reader_.IsEmptyElement();
        if (!Enter()) return !isEmptyElement && format.IsValid(" ") ? " " : "";
        std::string value = ReadValue(format);
        Leave();
        return value;
    }

    // ---- Nodes

    FieldLevel AddGroup(FieldLevel& set, int firstPosition) {
        const int number = set.Set().GetFieldFormatPosition(firstPosition)->groupAutomatNumber;
        MtfNode* const group = tree_.Append(set, MtfNodeKind::FieldGroup, set.place.automatNumber, number);
        return {{group}, set.place, true, firstPosition};
    }

    void AddNextField(FieldLevel& fields, const AssignedFieldFormat& format, std::string_view value) {
        tree_.AppendValue(fields, KindOf(format), fields.place.automatNumber, NextNumber(fields, format),
                          value);
    }

    void AddNextFieldWithoutValue(FieldLevel& fields, bool absent) {
        const AssignedFieldFormat& format = *fields.Next()->assignedFieldFormats.front();
        tree_.Append(fields, KindOf(format), fields.place.automatNumber, NextNumber(fields, format))
            ->SetAbsent(absent);
    }

    static MtfNodeKind KindOf(const AssignedFieldFormat& format) {
        return format.fieldFormat->IsComposite() ? MtfNodeKind::CompositeValue : MtfNodeKind::ElementalField;
    }

    static int NextNumber(FieldLevel& fields, const AssignedFieldFormat& format) {
        const int number = fields.Next()->automatNumber + format.index;
        ++fields.next;
        return number;
    }

    /// For the positions before `end` that the document leaves out.
    void AddEmptyFields(FieldLevel& fields, int end) {
        while (const FieldFormatPosition* const position = fields.Next()) {
            if (fields.next >= end) return;
            AddNextField(fields, *position->assignedFieldFormats.front(), "");
        }
    }

    /// For all positions that are left. Those of a group stand in one, as in a tree that was read from text.
    void AddAbsentFields(FieldLevel& fields) {
        while (const FieldFormatPosition* const position = fields.Next()) {
            if (IsInGroup(*position) && !fields.isGroup) {
                FieldLevel group = AddGroup(fields, fields.next);
                return AddAbsentFields(group);
            }
            AddNextFieldWithoutValue(fields, true);
        }
    }

    const MessageFormat& messageFormat_;
    XmlReader reader_;
    Dunex::Engine::GrowingTree tree_;
};

}  // namespace

OwnedTree ParseXml(const MessageFormat& messageFormat, std::string_view text, ValidationErrors* findings) {
    const std::string_view document = Ascii::Trim(text);
    try {
        return MessageReader(messageFormat, document).Read();
    } catch (const DoesNotFit& fault) {
        if (!findings || !IsXml(document)) return {};
        const auto linesBefore = std::count(text.data(), document.data(), '\n');
        const NodeLocation place{.line = static_cast<std::uint32_t>(fault.line + linesBefore)};
        AddTextError(*findings, fault.code, place, fault.name);
        return {};
    }
}

}  // namespace Zireru4
