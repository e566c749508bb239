#pragma once

#include <string>
#include <string_view>

#include "api/tree/mtf_visitor.h"
#include "zireru4/store/definition/message_format.h"

// A message tree as text, the reverse of reading one.
//
// Each node names its place by number; all else, the words that open sets, descriptors, columns, comes from
// the definition. A text must give the same tree when it is read again, which decides what is written of
// empty fields: those behind the last one that is needed are left out, those before it become "-", since
// fields are told apart by their order alone. One for which a host has made no node is as good as empty.

namespace Zireru4 {

/// Writes the marks of message text and knows how full the current line is.
class LineWriter {
public:
    int GetColumn() const { return column_; }  ///< characters on the current line, and all of its values
    std::string_view LastLine() const { return std::string_view(out).substr(out.rfind('\n') + 1); }
    void WriteText(std::string_view text);
    void WriteSeparator();
    void WriteField(std::string_view value);
    void NewLine();
    void EndSet();

    std::string out;

private:
    int column_ = 0;
};

/// Writes a message tree as text, one line for each set. Tables have a line for each row, and long lines are
/// broken when that is asked for.
///
///     Formatter formatter(messageFormat, wrapLines, 69, trimFields);
///     const std::string text = formatter.Format(tree);
class Formatter : public Dunex::Engine::MtfVisitor {
public:
    /// `trimBySiblingValues`: an empty field at the end of a set is left out even where the set requires it.
    Formatter(const Definition::MessageFormat& messageFormat, bool wrapLines, int maxLineLength,
              bool trimBySiblingValues);

    std::string Format(const Dunex::Engine::MtfNode* tree);  ///< without a line end behind the last set

    // What the last Format met.
    bool NoDataWritten() const { return noDataWritten_; }  ///< an empty field became "-"
    bool LineTooLong() const { return lineTooLong_; }      ///< a value did not fit into one

    void VisitField(const Dunex::Engine::MtfNode* field) override;
    void VisitFieldGroup(const Dunex::Engine::MtfNode* group) override;
    void VisitSet(const Dunex::Engine::MtfNode* set) override;

private:
    void MakeRoomForEnd();
    void WriteFields(const Dunex::Engine::MtfNode* set);
    const Dunex::Engine::MtfNode* FindLastNeededField(const Dunex::Engine::MtfNode* set) const;
    void WriteTable(const Dunex::Engine::MtfNode* set);
    bool IsBehindRow(const Dunex::Engine::MtfNode* field) const;
    void BeginGroup();
    int BeginOfGroups() const;
    void WriteEmptyBefore(int number);
    void WriteField(const Definition::FieldFormatPosition& position, int number, std::string value);
    void WriteValue(std::string_view value, bool isFreeText);
    void WriteWrappedText(std::string_view value);
    void WriteWrappedLine(std::string_view line, int reserve);

    const Definition::MessageFormat& messageFormat_;
    const bool wrapLines_;
    const int maxLineLength_;
    const bool trimBySiblingValues_;

    LineWriter writer_;
    const Definition::SetFormat* set_ = nullptr;  ///< of the node that is visited
    int next_ = 1;  ///< number of the first field behind the position that was written last
    const Definition::FieldFormat* lastFormat_ = nullptr;  ///< of the value there; null without one
    bool noDataWritten_ = false;
    bool lineTooLong_ = false;
};

}  // namespace Zireru4
