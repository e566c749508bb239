#pragma once

#include <algorithm>
#include <cctype>
#include <cstring>
#include <deque>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "legacy/message/grammar/message_grammar.h"

/// The sets for information that stand outside the rows; empty when the class has none.
struct InformationSets {
    std::string_view set = {}, group = {}, message = {};
    int remarksPosition = 0;
};

/// A message definition out of a short text:
///
///     ShortMessage message("MSGID EXER? (UNIT POSN)* {REF? MAP?} RMKS?");
///
///     A  mandatory   A?  optional   A+  repeatable   A*  optional and repeatable
///     ( )  a segment, with the same marks          { }  sets and segments in any order
///     A|B  alternatives: the row is marked as one that opens a segment or a choice
class ShortMessage {
public:
    /// Sets get a definition when `sets` has one with their identifier.
    explicit ShortMessage(std::string_view text, const InformationSets& information = {},
                          const std::vector<Shared::SetDefinition>& sets = {})
        : text_(text), definitions_(sets.begin(), sets.end()) {
        index.className = "TEST";
        index.messageId = "SHORT";
        index.remarksPosition = information.remarksPosition;
        index.classDefinition.field_marker = '/';
        index.classDefinition.no_data_marker = '-';
        index.classDefinition.descriptor_marker = ':';
        std::strcpy(index.classDefinition.end_of_set_marker, "//");
        index.classDefinition.max_line_length = 69;
        int number = kUnrecognisedSet;
        for (const std::string_view sfi :
             {std::string_view("UNRECOG"), information.set, information.group, information.message}) {
            Shared::IndexedSet& special = index.sets.emplace_back();
            special.sfi = sfi;
            special.className = index.className;
            special.setNumber = number++;
            special.definition = DefinitionOf(sfi);
        }
        ReadLevel(0, 0);
        if (!text_.empty()) throw std::invalid_argument("unexpected: " + std::string(text_));
    }

    ShortMessage(const ShortMessage&) = delete;

    /// Make the grammar when the index is as the test wants it.
    Legacy::MessageGrammar Grammar() const { return Legacy::MessageGrammar(index); }

    Shared::DefinitionIndex index;

private:
    void SkipBlanks() { text_.remove_prefix(std::min(text_.find_first_not_of(' '), text_.size())); }
    bool Accept(std::string_view start) {
        SkipBlanks();
        if (!text_.starts_with(start)) return false;
        text_.remove_prefix(start.size());
        return true;
    }

    void ReadLevel(int segment, int group) {
        bool isAlternative = false;
        for (SkipBlanks(); !text_.empty() && text_.front() != ')' && text_.front() != '}'; SkipBlanks()) {
            if (Accept("{")) {
                ReadLevel(segment, index.RowCount() + 1);
                if (!Accept("}")) throw std::invalid_argument("} is missing");
                continue;
            }
            const int row = ReadItem(segment, group);
            const bool hasAlternative = Accept("|");
            At(row).initial = isAlternative || hasAlternative;
            isAlternative = hasAlternative;
        }
    }

    int ReadItem(int segment, int group) {
        const int row = AddRow(segment, group);
        if (Accept("(")) {
            At(row).sfi = "(START)";
            At(row).segmentStart = true;
            At(row).setNumber = setNumber_;
            ReadLevel(row, group);
            if (!Accept(")")) throw std::invalid_argument(") is missing");
            const int end = AddRow(segment, group);
            At(end).sfi = "(END)";
            At(end).segmentEnd = true;
            At(end).setNumber = setNumber_ - 1;
            At(end).parentSegment = row;
            At(row).lastRow = end;
        } else {
            std::size_t length = 0;
            while (length < text_.size() && std::isalnum(static_cast<unsigned char>(text_[length]))) ++length;
            if (length == 0) throw std::invalid_argument("a set is missing: " + std::string(text_));
            At(row).sfi = names_.emplace_back(text_.substr(0, length));
            At(row).definition = DefinitionOf(At(row).sfi);
            At(row).setNumber = setNumber_++;
            text_.remove_prefix(length);
        }
        const char mark = text_.empty() ? ' ' : text_.front();
        if (mark == '?' || mark == '*' || mark == '+') text_.remove_prefix(1);
        At(row).occurrence = mark == '?' || mark == '*' ? 'O' : 'M';
        At(row).repeatable = mark == '*' || mark == '+';
        return row;
    }

    int AddRow(int segment, int group) {
        Shared::IndexedSet& set = index.sets.emplace_back();
        set.className = index.className;
        set.position = set.lastRow = index.RowCount();
        set.parentSegment = segment;
        set.sequenceGroupStart = group;
        return set.position;
    }

    Shared::IndexedSet& At(int row) { return index.sets[static_cast<std::size_t>(row + 3)]; }

    const Shared::SetDefinition* DefinitionOf(std::string_view sfi) const {
        for (const Shared::SetDefinition& definition : definitions_) {
            if (definition.sfi == sfi) return &definition;
        }
        return nullptr;
    }

    std::string_view text_;
    std::deque<std::string> names_;
    std::deque<Shared::SetDefinition> definitions_;
    int setNumber_ = 1;
};
