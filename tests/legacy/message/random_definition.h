#pragma once

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "shared/message_view/definition_index.h"

/// Makes up definitions for ShortMessage, and messages that are legal by them.
class RandomDefinition {
public:
    explicit RandomDefinition(unsigned seed) : chance_(seed) {}

    std::string Text(int depth = 2) {
        std::string text;
        for (int count = Number(1, 4); count > 0; --count) {
            const int kind = Number(0, depth > 0 ? 9 : 5);
            const std::string marks[] = {"", "?", "?", "*", "+"};
            if (kind < 6) text += std::string(1, static_cast<char>('A' + Number(0, 3))) + marks[Number(0, 4)];
            if (kind == 6 || kind == 7) {
                const std::string opening = Number(0, 3) ? "" : "A?|B?|C? ";
                text += "(" + opening + Text(depth - 1) + ")" + marks[Number(0, 4)];
            }
            if (kind > 7) {
                text += "{" + Text(0);
                if (Number(0, 2) == 0) text += "(" + Text(0) + ")" + marks[Number(0, 4)];
                text += "}";
            }
            // Behind the first set of a segment these would be other ways to begin it.
            if (depth == 2 && Number(0, 5) == 0) {
                const std::string choices[] = {" A?|B?", " C|D", " (D A?)?|B?|(C B)?"};
                text += choices[Number(0, 2)];
            }
            text += ' ';
        }
        return text;
    }

    int Number(int from, int to) { return std::uniform_int_distribution(from, to)(chance_); }

    /// Sets of a legal message: the rows of a level in order, some of them again.
    void Message(const Shared::DefinitionIndex& index, int level, std::string& sets) {
        std::vector<std::vector<int>> units;
        int group = 0;
        for (int row = 1; row <= index.RowCount(); ++row) {
            const Shared::IndexedSet& set = *index.FindSet(row);
            if (set.segmentEnd || set.parentSegment != level) continue;
            // The rows inside a segment of a group have its number, too.
            const int start = set.sequenceGroupStart;
            const int own = start > 0 && index.FindSet(start)->parentSegment == level ? start : 0;
            if (own == 0 || own != group) units.emplace_back();
            units.back().push_back(row);
            group = own;
        }
        const auto isAlternative = [&](const auto& unit) { return index.FindSet(unit.front())->initial; };
        for (auto begin = units.begin(); begin != units.end(); ++begin) {
            const auto end = std::find_if_not(begin, units.end(), isAlternative);
            if (end == begin) continue;
            std::swap(*begin, begin[Number(0, static_cast<int>(end - begin) - 1)]);
            units.erase(begin + 1, end);
        }
        bool isFirst = level > 0;
        for (std::vector<int>& unit : units) {
            std::ranges::shuffle(unit, chance_);
            bool mustCome = isFirst;
            for (const int row : unit) {
                const Shared::IndexedSet& set = *index.FindSet(row);
                int times = set.occurrence == 'M' || mustCome ? 1 : Number(0, 1);
                if (times && (set.repeatable || set.segmentStart)) times = Number(1, 2);
                for (; times > 0; --times) {
                    if (set.segmentStart) {
                        Message(index, row, sets);
                    } else {
                        sets += std::string(set.sfi) + ' ';
                    }
                }
                mustCome = false;
            }
            isFirst = false;
        }
    }

private:
    std::mt19937 chance_;
};
