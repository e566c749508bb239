#include "api/dispatch/free_text_repair.h"

#include "api/plain/class_type.h"
#include "runtime/ascii.h"
#include "runtime/mtf_tokenizer.h"

// One pass over the tokens of the text. What becomes of a line end depends on the place: in the fields of a
// set it joins two lines, in free text it belongs to the value, behind a set it separates.
//
// Columns and free-text sets keep their lines from the set identifier on, other sets in their fields of free
// text. The set "GENTEXT" has one behind its subject, whatever its definition says.
//
// Texts of the class OTHGOLD have no end-of-set markers: there, the next set identifier at the start of a
// line ends a set.

namespace Dunex::Engine {

namespace {

const SetType& kGentext = *new SetType{'F', {false, true}};

class FreeTextRepair {
public:
    FreeTextRepair(const SetTypes& types, const CLASS_DEFINITION_T& messageClass)
        : types_(types), fieldMarker_(1, messageClass.field_marker),
          endOfSetMarker_(messageClass.end_of_set_marker), othGold_(messageClass.class_type == kOthGold),
          setContinuation_(messageClass.set_continuation) {}

    /// `before` is how much of the host's text stands before this one.
    std::string Repair(std::string_view text, std::size_t before, TextOrigin& origin) {
        origin_ = &origin;
        out_.reserve(text.size());
        MtfTokenizer tokens(text, fieldMarker_, endOfSetMarker_, setContinuation_);
        while (tokens.Next() && tokens.Kind() != Kind::End) {
            const std::string_view token = tokens.TokenText();
            tokenStart_ = before + static_cast<std::size_t>(token.data() - text.data());
            switch (tokens.Kind()) {
            case Kind::EndOfSet:
                TakeEndOfSet(token);
                break;
            case Kind::FieldMarker:
                TakeFieldMarker(token);
                break;
            case Kind::LineEnd:
                TakeLineEnd(token);
                break;
            case Kind::SetContinuation:
                TakeSetContinuation(token);
                break;
            default:
                TakeText(token);
            }
        }
        return std::move(out_);
    }

private:
    using Kind = MtfTokenizer::TokenKind;

    void TakeEndOfSet(std::string_view marker) {
        // "HTTP://..." does not end a set.
        if (inFreeText_ && IsInLastField() && !marker.empty() && out_.ends_with(':')) {
            return Write(Kind::Text, marker);
        }
        if (othGold_) return;
        if (previous_ == Kind::EndOfSet) out_ += '\n';
        inFreeText_ = inGentext_ = false;
        set_ = nullptr;
        Write(Kind::EndOfSet, marker);
    }

    void TakeFieldMarker(std::string_view marker) {
        if (previous_ == Kind::EndOfSet) return;  // one marker too many
        if (!IsInLastField()) BeginField();
        Write(Kind::FieldMarker, marker);
    }

    /// Also in a set without fields of its own. Free text there has field markers.
    bool IsInLastField() const { return !set_ || field_ == set_->freeText.size(); }

    void BeginField() {
        inFreeText_ = set_->freeText[field_++];
        if (inFreeText_) inGentext_ = false;
        if (IsInLastField()) field_ -= set_->repeated;
    }

    void TakeLineEnd(std::string_view lineEnd) {
        if (inFreeText_ || previous_ == Kind::EndOfSet) return Write(Kind::LineEnd, lineEnd);
        if (!othGold_) {
            if (previous_ == Kind::LineEnd) return;  // an empty line
            if (inGentext_) return;
        }
        Write(Kind::LineEnd, {&kJoint, 1});
    }

    /// A joint says the same.
    void TakeSetContinuation(std::string_view marker) {
        if (!out_.ends_with(kJoint)) return Write(Kind::SetContinuation, marker);
        previous_ = Kind::SetContinuation;
    }

    void TakeText(std::string_view text) {
        if (previous_ == Kind::EndOfSet) {
            // The next set follows on the same line.
            Write(Kind::LineEnd, "\n");
            if (Ascii::Trim(text).empty()) return;
        }
        const bool canBeginSet = previous_ == Kind::LineEnd && (!inFreeText_ || othGold_);
        if (canBeginSet) {
            const auto set = types_.find(text);
            const bool isGentext = text == "GENTEXT";
            if (isGentext || set != types_.end()) {
                inGentext_ = isGentext;
                set_ = isGentext ? &kGentext : &set->second;
                field_ = 0;
            }
            if (set != types_.end()) BeginSet(set->second.letter);
        }
        Write(Kind::Text, text);
    }

    void BeginSet(char type) {
        const bool keepsLines = !inGentext_ && (type == 'C' || type == 'F');
        if (keepsLines || othGold_) inFreeText_ = keepsLines;
        // The set before has no end-of-set marker.
        if (out_.ends_with(kJoint)) out_.back() = '\n';
    }

    void Write(Kind kind, std::string_view text) {
        origin_->Add(out_.size(), tokenStart_);
        out_ += text;
        previous_ = kind;
    }

    const SetTypes& types_;
    const std::string fieldMarker_;
    const std::string endOfSetMarker_;
    const bool othGold_;
    const std::string setContinuation_;

    Kind previous_ = Kind::LineEnd;  // the text begins at the start of a line
    bool inFreeText_ = false;        // line ends belong to the value
    bool inGentext_ = false;         // between "GENTEXT" and its free text
    const SetType* set_ = nullptr;   // null also when it is unknown
    std::size_t field_ = 0;          // fields of the set that have begun
    std::string out_;
    TextOrigin* origin_ = nullptr;
    std::size_t tokenStart_ = 0;  ///< in the host's text
};

}  // namespace

std::string RepairFreeText(std::string_view text, const SetTypes& types,
                           const CLASS_DEFINITION_T& messageClass, TextOrigin* origin) {
    const std::string_view trimmed = Ascii::Trim(text);
    const std::size_t before = trimmed.empty() ? 0 : static_cast<std::size_t>(trimmed.data() - text.data());
    TextOrigin spare;
    return FreeTextRepair(types, messageClass).Repair(trimmed, before, origin ? *origin : spare);
}

}  // namespace Dunex::Engine
