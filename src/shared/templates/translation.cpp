#include "shared/templates/translation.h"

#include <algorithm>
#include <map>
#include <sstream>
#include <utility>
#include <vector>

#include "runtime/log.h"
#include "runtime/xml_writer.h"
#include "shared/message_xml/element_reader.h"
#include "shared/message_xml/names.h"

namespace Shared {

namespace {

/// An element with all that is in it, and what the list says about it.
struct Part {
    Element element;
    int number = 0;
    std::vector<Part> inside = {};
};

Part ReadPart(ElementReader& document, Element element, std::istream& numbers) {
    Part part{std::move(element)};
    numbers >> part.number;
    while (part.element.hasElements) {
        std::optional<Element> next = document.NextElement();
        if (!next) break;
        part.inside.push_back(ReadPart(document, std::move(*next), numbers));
    }
    return part;
}

std::string StartTag(const XmlName& name, int number, bool isNil = false) {
    return "<" + name.text + " zoltno=\"" + std::to_string(number) + (isNil ? "\" xsi:nil=\"true\">" : "\">");
}

std::string EndTag(std::string_view name) {
    return "</" + std::string(name) + ">";
}

std::string ContentOf(const Part& part) {
    std::string content;
    AppendXmlText(content, part.element.text);
    for (const Part& inside : part.inside)
        content += "<" + inside.element.name + ">" + ContentOf(inside) + EndTag(inside.element.name);
    return content;
}

void LeaveOut(const Part& part) {
    if (ContentOf(part).empty()) return;
    Log_Write("'%s' in a template is left out: its message no longer has it", part.element.name.c_str());
}

class Translator {
public:
    Translator(const EditionChange& change, const MessageView& message)
        : change_(change), index_(*message.index), names_(*message.names) {}

    std::string Translate(const Part& message) {
        AddSets(message);
        CloseSegments(0);
        return std::move(xml_);
    }

private:
    void AddSets(const Part& level) {
        for (const Part& part : level.inside) {
            const IndexedSet* const set = index_.FindSet(change_.SetOf(part.number));
            if (change_.IsSegment(part.number)) {
                const std::size_t open = open_.size();
                AddSets(part);
                if (open_.size() > open) CloseSegments(open_.size() - 1);
                continue;
            }
            // Most special sets belong to what stands before them.
            if (set && (set->position != 0 || set->setNumber == kMessageInformation)) OpenSegments(*set);
            xml_ += SetText(part);
        }
    }

    // ---- Segments are not looked up: each set opens those in which it stands now

    void OpenSegments(const IndexedSet& set) {
        std::vector<int> around;
        for (int row = set.parentSegment; row != 0; row = index_.FindSet(row)->parentSegment)
            around.insert(around.begin(), row);
        const auto differs = std::ranges::mismatch(around, open_, {}, {}, &Segment::row).in1;
        auto same = static_cast<std::size_t>(differs - around.begin());
        // A set that cannot come again begins its segment anew.
        const bool isLater = set.repeatable || set.sequenceGroupStart != 0 || same == 0 ||
                             set.position > open_[same - 1].lastSet;
        if (same == around.size() && !isLater) --same;
        CloseSegments(same);
        for (; same < around.size(); ++same) {
            open_.push_back({around[same]});
            xml_ += StartTag(names_.Of(*index_.FindSet(around[same])), around[same]);
        }
        if (!open_.empty()) open_.back().lastSet = set.position;
    }

    void CloseSegments(std::size_t left) {
        for (; open_.size() > left; open_.pop_back())
            xml_ += EndTag(names_.Of(*index_.FindSet(open_.back().row)).text);
    }

    // ---- Sets

    struct Field {
        bool hasValue = false;
        std::string text = {};
    };
    /// By position. A group is known by its first position and how often it has come before; that is -1 for a
    /// field that does not repeat.
    using Fields = std::map<std::pair<int, int>, std::map<int, Field>>;

    /// Of a set that is gone, what tells more about it stays.
    std::string SetText(const Part& part) const {
        const IndexedSet* const set = index_.FindSet(change_.SetOf(part.number));
        const bool isKnown = set && !set->sfi.empty();
        std::string text;
        Fields fields;
        int group = 0, times = 0;
        for (const Part& inside : part.inside) {
            times = inside.number < 0 && inside.number == group ? times + 1 : 0;
            group = inside.number;
            if (inside.number >= kUnrecognisedSet)
                text += SetText(inside);
            else if (isKnown && inside.number < 0)
                for (const Part& field : inside.inside) AddField(field, part.number, *set, times, fields);
            else if (isKnown)
                AddField(inside, part.number, *set, 0, fields);
        }
        if (!isKnown) {
            LeaveOut(part);
            return text;
        }
        for (const auto& [place, ofGroup] : fields) {
            const bool isGroup = place.second >= 0;
            if (isGroup) text.append("<").append(kFieldGroupName).append(">");
            for (const auto& [position, field] : ofGroup) text += field.text;
            if (isGroup) text += EndTag(kFieldGroupName);
        }
        const XmlName& name = names_.Of(*set);
        return StartTag(name, set->position ? set->position : set->setNumber) + text + EndTag(name.text);
    }

    void AddField(const Part& part, int formerSet, const IndexedSet& set, int times, Fields& fields) const {
        // The element of an alternative stands in that of its position.
        const bool isPosition = !part.inside.empty() && part.inside.front().number != 0;
        const Part& field = isPosition ? part.inside.front() : part;
        const int number = change_.FieldOf(formerSet, field.number);
        const auto count = set.definition ? std::ssize(set.definition->alternatives) : 0;
        if (number < 1 || number > count) return LeaveOut(field);

        const auto& all = set.definition->alternatives;
        const FieldAlternative& definition = all[static_cast<std::size_t>(number) - 1];
        const int position = definition.position;
        const auto first = std::ranges::find(all, definition.group, &FieldAlternative::group);
        const std::pair group =
            definition.group ? std::pair(first->position, times) : std::pair(position, -1);
        Field& kept = fields[group][position];
        if (kept.hasValue) return LeaveOut(field);

        std::string content = ContentOf(field);
        kept.hasValue = !content.empty() || field.element.isNil;
        bool isNil = field.element.isNil;
        for (const XmlName* name : {&names_.OfAlternative(set, number), &names_.OfPosition(set, position)}) {
            if (name->text.empty()) continue;
            content = StartTag(*name, number, std::exchange(isNil, false)) + content + EndTag(name->text);
        }
        kept.text = content;
    }

    struct Segment {
        int row = 0, lastSet = 0;
    };

    const EditionChange& change_;
    const DefinitionIndex& index_;
    const XmlNames& names_;
    std::string xml_;
    std::vector<Segment> open_;
};

}  // namespace

std::optional<std::string> Translate(std::string_view document, const std::string& elements,
                                     const EditionChange& change, const MessageView& message) try {
    ElementReader reader(document);
    std::istringstream numbers("0 " + elements);  // the root element has none
    const Part root = ReadPart(reader, reader.ReadRoot(), numbers);
    const bool isComplete = !numbers.fail() && (numbers >> std::ws).eof();
    if (!isComplete) return std::nullopt;
    return Translator(change, message).Translate(root);
} catch (const ReadingFailed&) {
    return std::nullopt;
}

}  // namespace Shared
