/*
 * Builds from short texts the two inputs that rule tests need: a definition index, and the node
 * tree of a message that follows it. TestDefinition splits its line at spaces and appends a row
 * for each set and for each start and end of a segment. TestMessage walks those rows beside the
 * message text, so that the nodes carry the row number of their place. It keeps a reference to the
 * index, whose rows point into storage of the TestDefinition, so the definition must outlive the
 * message.
 */
#pragma once

#include <algorithm>
#include <cstdio>
#include <deque>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "api/tree/owned_tree.h"
#include "shared/message_view/definition_index.h"

/// A message definition out of one line, for tests of the rule languages that need no catalogue:
///
///     TestDefinition definition("MSGID/M/O {UNIT/M/(O/O) |CREW/O 5POS+/(M/O)}+ RMKS/O");
///
/// Behind a set stand its positions, each with a letter for the occurrence of each alternative. Parentheses
/// enclose the fields that repeat, braces a segment. '+' marks what may be repeated, '|' a further set that
/// may open its segment. A set with a digit in front is columnar. Field 2 of set 4 has the id "0004/002".
/// ACN conditions take fields for texts, but one with 'i' behind its letter for a whole number, with 'f' for
/// a decimal one, and with 'x' for nothing.
class TestDefinition {
public:
    explicit TestDefinition(std::string_view line) {
        index.catalogueId = "99000001";
        index.className = "TEST";
        index.messageId = "SAMPLE";
        index.messageName = "SAMPLE MESSAGE";
        index.classDefinition.field_marker = '/';
        index.classDefinition.no_data_marker = '-';
        index.classDefinition.end_of_set_marker[0] = index.classDefinition.end_of_set_marker[1] = '/';
        index.classDefinition.class_type = 1;
        int special = kUnrecognisedSet;
        // The special sets must go in before the first word of the line, because Row() skips
        // kSpecialSets entries to reach row 1.
        for (const char* sfi : {"UNRECOG", "AMPN", "NARR", "RMKS"})
            AddSet(std::string(sfi) + "/O", special++);
        for (std::size_t begin = 0; begin < line.size();) {
            // For the last word find() answers npos, which min() turns into the end of the line.
            // Two spaces in a row give an empty word, which adds nothing.
            const std::size_t end = std::min(line.find(' ', begin), line.size());
            AddWord(line.substr(begin, end - begin));
            begin = end + 1;
        }
    }
    // The rows hold pointers and views into sets_ and texts_, so the index of a copy would still
    // refer to the storage of the original.
    TestDefinition(const TestDefinition&) = delete;

    Shared::DefinitionIndex index;

private:
    void AddWord(std::string_view word) {
        bool initial = false;
        for (; word.starts_with('{'); word.remove_prefix(1)) {
            // AddRow() runs before the push, so the parent of a start row is the segment around it
            // and not the row itself.
            open_.push_back(AddRow({.sfi = "(START)", .segmentStart = true}));
            initial = true;
        }
        if (word.starts_with('|')) {
            word.remove_prefix(1);
            initial = true;
        }
        const std::size_t close = std::min(word.find('}'), word.size());
        if (close > 0) {
            // Set numbers count sets alone, while rows count starts and ends too: in "A/O {B/O}"
            // set 2 stands in row 3.
            const int row = AddSet(word.substr(0, close), ++setCount_);
            Row(row).initial = initial;
        }
        for (word.remove_prefix(close); !word.empty(); word.remove_prefix(1)) {
            if (word[0] == '+') {
                Row(Row(last_).parentSegment).repeatable = true;  // see below: an "(END)" lies in its segment
            } else {
                // The end row is added while its segment is still open, which makes the start row
                // its parent. Popping first would tie it to the segment outside, and a '+' behind
                // the brace would then mark the wrong row.
                last_ = AddRow({.sfi = "(END)", .segmentEnd = true});
                Row(open_.back()).lastRow = last_;
                open_.pop_back();
            }
        }
    }

    /// Adds the set and answers its row.
    int AddSet(std::string_view text, int number) {
        // A deque leaves its elements in place as it grows, so the row can keep a pointer to this
        // set. The views into texts_ rely on the same.
        Shared::SetDefinition& set = sets_.emplace_back();
        const std::size_t nameEnd = std::min(text.find_first_of("+/"), text.size());
        set.sfi = Keep(std::string(text.substr(0, nameEnd)));
        set.className = index.className;
        set.name = Keep(std::string(set.sfi) + " NAME");
        set.type = set.sfi[0] >= '0' && set.sfi[0] <= '9' ? 'C' : 'L';
        bool repeated = false;
        // A slash is counted before the parenthesis or letter behind it: "/M/(O/O)" has three
        // positions, of which 2 and 3 repeat. Letters without a slash between them are
        // alternatives of one position. There is room for one repeating group in a set.
        for (const char letter : text.substr(nameEnd)) {
            if (letter == '/') ++set.positionCount;
            if (letter == '(') {
                repeated = true;
                set.firstRepeated = set.positionCount;
            }
            if (letter == ')') {
                repeated = false;
                set.lastRepeated = set.positionCount;
            }
            // A small letter changes the alternative added last, so it must stand behind a
            // capital.
            if (letter == 'i' || letter == 'f') set.alternatives.back().acnType = letter == 'i' ? 'I' : 'F';
            if (letter == 'x') set.alternatives.back().acnType = 0;
            if (letter < 'A' || letter > 'Z') continue;
            char id[24];
            // The second half counts alternatives, not positions: in "X/AB/C" the letter C is
            // field 3 at position 2.
            std::snprintf(id, sizeof id, "%04d/%03d", number, static_cast<int>(set.alternatives.size()) + 1);
            set.alternatives.push_back({.fieldId = Keep(id),
                                        .className = set.className,
                                        .occurrence = letter,
                                        .acnType = 'S',
                                        .acnNoDataMarker = '-',
                                        .position = set.positionCount,
                                        .group = repeated ? 1 : 0});
        }
        Shared::IndexedSet row{.sfi = set.sfi, .className = set.className, .name = set.name};
        row.setNumber = number;
        row.definition = &set;
        row.repeatable = text.substr(nameEnd).starts_with('+');
        // Special sets have no fixed place in the message, so they get neither a position nor a
        // parent.
        if (number >= kUnrecognisedSet) {
            index.sets.push_back(row);
            return 0;
        }
        return AddRow(row);
    }

    int AddRow(Shared::IndexedSet row) {
        // For a start row, AddWord() later moves lastRow to the matching end row.
        row.position = row.lastRow = index.RowCount() + 1;
        row.parentSegment = open_.empty() ? 0 : open_.back();
        index.sets.push_back(row);
        return row.position;
    }

    Shared::IndexedSet& Row(int number) {
        return index.sets.at(static_cast<std::size_t>(number + Shared::kSpecialSets - 1));
    }
    std::string_view Keep(std::string text) { return texts_.emplace_back(std::move(text)); }

    std::deque<Shared::SetDefinition> sets_;
    std::deque<std::string> texts_;
    // Start rows of the segments still open, the innermost last.
    std::vector<int> open_;
    int setCount_ = 0, last_ = 0;
};

/// The tree of a message; braces enclose each occurrence of a segment:
///
///     TestMessage(definition, "MSGID/A/B//{UNIT/1/A/B/C/D//}{UNIT/2//5POS/N/E/S/W//}")
///
/// "X~2" is the value of the second alternative of its position. Missing fields are there as absent nodes.
class TestMessage {
public:
    TestMessage(const TestDefinition& definition, std::string_view text)
        : TestMessage(definition.index, text) {}
    TestMessage(const Shared::DefinitionIndex& index, std::string_view text) : index_(index), rest_(text) {
        // The outermost level stops at the end of the text or at a '}' without a partner, so
        // whatever is left over is an error.
        tree_.reset(ReadLevel(0));
        if (!rest_.empty()) Fail("closes a segment twice");
    }

    const Dunex::Engine::MtfNode* Tree() const { return tree_.get(); }

private:
    using MtfNode = Dunex::Engine::MtfNode;

    // Reads siblings until the text or the segment ends and answers the first, or null if there
    // are none. The closing brace stays in rest_ for the caller to check and remove.
    MtfNode* ReadLevel(int segment) {
        MtfNode* first = nullptr;
        int row = segment + 1;
        while (!rest_.empty() && rest_[0] != '}') {
            MtfNode* node = nullptr;
            const std::string_view name = rest_.substr(rest_.find_first_not_of('{'));
            const bool isSegment = rest_[0] == '{';
            // The search starts at the row used last, so a repeated set or segment finds its own
            // row again.
            row = FindRow(segment, row, name.substr(0, name.find('/')), isSegment);
            if (isSegment) {
                rest_.remove_prefix(1);
                node = Dunex::Engine::CreateSegmentNode(row);
                if (MtfNode* children = ReadLevel(row)) {
                    node->firstChild = children;
                    // ReadLevel() links the children only to each other, and the chain is attached
                    // by hand, so each still needs its parent.
                    for (MtfNode* child = children; child; child = child->next) child->SetParent(node);
                }
                if (rest_.empty()) Fail("leaves a segment open");
                rest_.remove_prefix(1);
            } else {
                node = ReadSet(row);
            }
            if (first) {
                first->AddSibling(node);
            } else {
                first = node;
            }
        }
        return first;
    }

    /// The next row of a level that has the set, or whose segment holds it.
    int FindRow(int segment, int from, std::string_view sfi, bool isSegment) {
        for (int row = from; row <= index_.RowCount(); ++row) {
            const Shared::IndexedSet& entry = *index_.FindSet(row);
            // Inner segments are skipped as a whole, so an end row met here closes the level
            // itself.
            if (entry.segmentEnd) break;
            if (!isSegment && entry.sfi == sfi) return row;
            if (!entry.segmentStart) continue;
            // Looks at every depth inside, so "{{POS" first finds the outer segment and, one level
            // down, the inner one.
            for (int inside = row + 1; isSegment && inside < entry.lastRow; ++inside) {
                if (index_.FindSet(inside)->sfi == sfi) return row;
            }
            row = entry.lastRow;
        }
        // A set out of order is sought once more from the start of the level. The second call
        // begins there, so it cannot repeat itself.
        if (from > segment + 1) return FindRow(segment, segment + 1, sfi, isSegment);
        int special = kUnrecognisedSet;
        while (special < kMessageInformation && index_.FindSet(special)->sfi != sfi) ++special;
        if (isSegment || index_.FindSet(special)->sfi != sfi) Fail("has no place for " + std::string(sfi));
        return special;
    }

    MtfNode* ReadSet(int row) {
        // The first double slash ends the set, so fields can be left out only at the end; an empty
        // one in the middle cannot be written.
        const std::size_t end = rest_.find("//");
        if (end == std::string_view::npos) Fail("leaves a set open");
        std::string_view text = rest_.substr(0, end);
        rest_.remove_prefix(end + 2);
        std::vector<std::string> values;
        for (std::size_t slash = text.find('/'); slash != std::string_view::npos; slash = text.find('/')) {
            text.remove_prefix(slash + 1);
            values.emplace_back(text.substr(0, text.find('/')));
        }

        const Shared::SetDefinition& set = *index_.FindSet(row)->definition;
        MtfNode* node = Dunex::Engine::CreateSetNode(row);
        std::size_t used = 0;
        for (int position = 1; position <= set.positionCount; ++position) {
            if (position != set.firstRepeated) {
                node->AddChild(MakeField(row, set, position, values, used));
                continue;
            }
            // Runs once even without values, so that the group is there, marked absent. Otherwise
            // it goes on until the values are used up: for "UNIT/O/(O/O)", "UNIT/1/A/B/C//" gives
            // the groups (A, B) and (C, absent).
            do {
                MtfNode* group = node->AddChild(Dunex::Engine::CreateFieldGroupNode(row, 1));
                group->SetAbsent(used >= values.size());
                for (int field = position; field <= set.lastRepeated; ++field)
                    group->AddChild(MakeField(row, set, field, values, used));
            } while (used < values.size());
            position = set.lastRepeated;
        }
        if (used < values.size()) Fail("has too many fields");
        return node;
    }

    MtfNode* MakeField(int row, const Shared::SetDefinition& set, int position,
                       std::vector<std::string>& values, std::size_t& used) {
        // The place among the alternatives is the field number. "X~2" moves it on by one from the
        // first alternative of the position, and the mark is cut off the value.
        const auto first = std::ranges::find(set.alternatives, position, &Shared::FieldAlternative::position);
        int number = static_cast<int>(first - set.alternatives.begin()) + 1;
        const bool absent = used >= values.size();
        std::string value = absent ? "" : values[used++];
        if (const std::size_t mark = value.find('~'); mark != std::string::npos) {
            number += std::stoi(value.substr(mark + 1)) - 1;
            value.resize(mark);
        }
        MtfNode* node = Dunex::Engine::CreateElementalFieldNode(row, number);
        if (!value.empty()) node->SetValue(value.c_str());
        node->SetAbsent(absent);
        return node;
    }

    [[noreturn]] void Fail(const std::string& why) {
        throw std::invalid_argument("the message of the test " + why);
    }

    const Shared::DefinitionIndex& index_;
    std::string_view rest_;
    Dunex::Engine::OwnedTree tree_;
};
