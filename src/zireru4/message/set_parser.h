#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "zireru4/message/set_nodes.h"
#include "zireru4/message/text_tokenizer.h"

// The second stage of reading a text: tokens become sets and fields.
//
// The word that opens a line names the format of its set. From then on the parser goes through the text and
// through the positions of the format side by side: the format tells the tokenizer where free text begins and
// whether lines are rows, and says which formats the next value may have. Fields go into the nodes of their
// sets. These stay in one list: a set that could stand at several places of the message finds its own only
// when all sets are known. What a field says is the matter of value_parser.h.

namespace Zireru4 {

/// Reads the sets and fields of a message text.
class MtfSetParser {
public:
    MtfSetParser(const MessageIndex& index, std::string_view text, ParsedMessage& message,
                 ValidationErrors& errors)
        : index_(index),
          tokenizer_(
              text, [&index](std::string_view word) { return index.FindSet(word) != nullptr; }, errors),
          message_(message), errors_(errors), values_(errors), nodes_(message) {}

    /// False when a part of the text became no set, so that there can be no tree. A line that opens no set of
    /// the message is such a part, unless it is accepted as an unrecognised set.
    bool ParseSets(bool acceptUnrecognised);

private:
    bool ParseSet(const SetEntry& format);  ///< false when no other set can be read
    void BeginSet(const SetEntry& format);
    bool EndSet(TextPoint start);
    void AddMissingFields(TextPoint start);

    void ParseColumnHeaders();
    void ParseRows();
    void ParseRow();
    void PassValuesBehindRow();
    void ParseField();
    FieldText ReadField();
    void PassField(ScanMode modeOfNext = ScanMode::Normal);
    void PassEmptyField();
    ScanMode ModeOfNextField() const;

    void AddField(const FieldEntry& entry, const FieldText& field, ScanMode mode);
    void AddEmptyField(const FieldEntry& entry);

    bool IsColumnar() const { return format_->shape == SetShape::Columnar; }
    bool IsAtField() const { return tokenizer_.IsAtFieldStart() && next_ < format_->fields.size(); }
    void Report(ErrorCode code, NodeLocation location) { AddLineError(errors_, code, location); }

    const MessageIndex& index_;
    MtfTextTokenizer tokenizer_;
    ParsedMessage& message_;
    ValidationErrors& errors_;
    MtfValueParser values_;
    SetNodes nodes_;
    const SetEntry* format_ = nullptr;       ///< of the set
    std::string identifier_;                 ///< of an unrecognised set
    std::size_t next_ = 0;                   ///< index of the next field position of the set
    std::optional<std::size_t> firstOfRow_;  ///< the field with which rows begin; none in front of them
    TextPoint fieldEnd_;                     ///< behind the field read last
};

}  // namespace Zireru4
