#pragma once

#include <cstdint>
#include <ctime>

#include <dunex/plain_types.h>

#include "api/plain/record_state.h"
#include "legacy/catalogue/model/stored.h"

/// What lies in a legacy catalogue: a tree of plain structs, made by the loaders from a mission file and
/// never changed afterwards. Reading a member is all that it takes to ask something about a definition.
///
/// Links are null where the catalogue lacks what is named. Texts that are empty and texts that are not there
/// are the same. Lists have the order of the mission file.
///
/// Whoever changes a struct raises the kLayout of its root, Catalogue or Settings, below.
namespace Legacy::Model {

/// Of a set or message: 20 characters, in the bytes that hosts have for them.
using Identifier = ShortText<50, 20>;

struct Field;
struct Set;

/// A function of the host, for a field or a message.
struct Function : Stored {
    using Stored::Stored;

    Text name{InHeap()};
    char mode = 0;
};

// ---- Fields

/// A legal value or a range of them, shared by the fields that name it.
struct Code : Stored {
    using Stored::Stored;

    Text code{InHeap()};  ///< as it stands in messages
    Text item{InHeap()};  ///< what it means
    Text explanation{InHeap()};
};

struct FieldCode {
    Ref<const Code> code;
    char kind = 'V';  ///< 'V' value, 'R' range
};

/// An elemental field of a composite one.
struct Component : Stored {
    using Stored::Stored;

    ShortText<8> fieldId;
    ShortText<10> className;
    Ref<const Field> field;
    Text label{InHeap()};
    char checksum = 0;
};

/// What fields have in common whose ids begin with the same four characters.
struct FieldFormat : Stored {
    using Stored::Stored;

    Text definition{InHeap()}, remarks{InHeap()}, relatedDocuments{InHeap()};
    List<Component> components{InHeap()};
};

/// A piece of the value of a field with a template.
struct FieldElement : Stored {
    using Stored::Stored;

    std::uint32_t characterMask = 0, startBreak = 0, stopBreak = 0, minimumLength = 0, maximumLength = 0;
    /// 'N' none, 'V' values, 'R' ranges, 'B' both; 'P': `texts` are ids of fields
    char legalValuesType = 'N';
    List<Text> texts{InHeap()};   ///< in the order of the template
    List<Text> values{InHeap()};  ///< only 'V': the same, sorted

    bool HasValuesOfOthers() const { return legalValuesType == 'P'; }
};

struct Field : Stored {
    using Stored::Stored;

    ShortText<8> id;  ///< such as "0012/003": its format, then its use
    ShortText<10> className;
    char kind = 'E';  ///< 'E' elemental, 'C' composite, 'T' with a template, 'F', 'f' or 'B' free text
    /// 'N' none, 'V' values, 'S' a single one, 'R' ranges, 'B' both, 'P' those of others, 'l' literal, 'L'
    /// literal with values
    char legalValuesType = 'N';
    char acnType = 0;                                    ///< 'I' whole number, 'F' decimal, 'S' text
    std::uint32_t minimumLength = 0, maximumLength = 0;  ///< in characters
    std::uint32_t characterMask = 0;                     ///< of Class::characters
    Text name{InHeap()}, help{InHeap()}, explanation{InHeap()};
    Ref<const FieldFormat> format;    ///< null for fields with a template
    List<FieldCode> codes{InHeap()};  ///< in the order of the mission file
    List<Text> values{InHeap()};      ///< out of `codes`, sorted
    List<Text> ranges{InHeap()};      ///< out of `codes`
    List<FieldElement> elements{InHeap()};

    bool IsComposite() const { return kind == 'C'; }
    bool HasTemplate() const { return kind == 'T'; }
};

/// How a field lies in a binary message.
struct FieldEncoding : Stored {
    using Stored::Stored;

    ShortText<8> id;
    ShortText<10> className;
    char type = 0;
    std::uint32_t bitSize = 0, decimalPlaces = 0, pIncrement = 0, qIncrement = 0, offset = 0, postOffset = 0,
                  length = 0;
    Text regularExpression{InHeap()};
};

// ---- Sets

/// A field that may stand at a position of a set. Those of one position follow each other.
struct Alternative : Stored {
    using Stored::Stored;

    ShortText<8> fieldId;
    ShortText<10> className;
    Ref<const Field> field;
    char justification = 0, occurrence = 0;
    std::int32_t position = 0;
    /// Number of the alternative, from 1, at which the repeated run begins; 0 for none.
    std::int32_t group = 0;
    Text descriptor{InHeap()}, label{InHeap()}, mfsLabel{InHeap()}, help{InHeap()};
    List<Function> functions{InHeap()};
};

struct FieldDefault : Stored {
    using Stored::Stored;

    std::int32_t position = 0;
    char operatorCode = 0;  ///< '!' forces the value
    Text value{InHeap()};
};

struct Position : Stored {
    using Stored::Stored;

    std::int32_t position = 0;
    Text name{InHeap()}, label{InHeap()}, mfsLabel{InHeap()}, help{InHeap()};
};

/// What Set::type consists of. Mission files have further bits, which say nothing.
enum SetTypeBit : std::uint32_t {
    kFreeTextSet = 1,
    kColumnarSet = 2,
    kScodafSet = 4,
    kOtherFreeTextSet = 8,
    kSetTypeBits = 15,
};

struct Set : Stored {
    using Stored::Stored;

    Identifier id;
    ShortText<10> className;
    std::uint32_t type = 0;          ///< bits of SetTypeBit; see LetterOfType
    std::int32_t positionCount = 0;  ///< how often the position changes from one alternative to the next
    std::int32_t firstRepeated = 0, lastRepeated = 0;  ///< positions; 0 when nothing repeats
    Text name{InHeap()}, columnHeader{InHeap()}, help{InHeap()}, plainConditions{InHeap()}, remarks{InHeap()},
        example{InHeap()}, note{InHeap()};
    List<Alternative> alternatives{InHeap()};
    List<FieldDefault> defaults{InHeap()};
    List<Position> positions{InHeap()};
};

// ---- Classes and messages

/// A set of a message or class, or a bound of a segment: "(START)" or "(END)".
struct Row : Stored {
    using Stored::Stored;

    Identifier id;
    ShortText<10> className;
    Ref<const Set> set;  ///< null for bounds
    char occurrence = 0, repetition = 0, sequence = 0;
    Text label{InHeap()}, help{InHeap()};
};

struct Default : Stored {
    using Stored::Stored;

    std::int32_t setNumber = 0, fieldNumber = 0;
    char operatorCode = 0;  ///< '!' forces the value
    Text value{InHeap()};
};

struct SetName {
    Identifier id;  ///< empty: the class has no such set
    ShortText<10> className;
};

struct Class : Stored {
    using Stored::Stored;

    ShortText<10> name;
    Text type{InHeap()};  ///< such as "USMTF"; see StandardOf
    char fieldMarker = 0, noDataMarker = 0, descriptorMarker = 0, wildCard = 0, decimalPoint = 0;
    ShortText<3> endOfSetMarker;
    std::int32_t maximumLineLength = 0, maximumLines = 0;
    ShortText<24> setContinuation, freeTextContinuation;
    ShortText<4> firstElemental, lastElemental, firstComposite, lastComposite;
    SetName setInformation, groupInformation, messageInformation, dummy;
    CLASS_CHARACTERS_T characters{};  ///< as hosts get it
    Text rules{InHeap()}, acnConditions{InHeap()}, help{InHeap()}, plainConditions{InHeap()};
    List<Row> rows{InHeap()};  ///< they stand before those of each message
    List<Default> defaults{InHeap()};
};

/// What hosts may change of a message.
struct MessageSettings {
    char state = 1;                               ///< the number of a RecordState
    char prepare = 0;                             ///< 'Y': may be offered for writing
    std::uint32_t startDate = 0, expiryDate = 0;  ///< seconds since 1970, UTC; 0 for none
    std::int32_t classification = 0;

    bool Is(RecordState known) const { return state == static_cast<char>(known); }
    bool operator==(const MessageSettings&) const = default;
};

struct Message : Stored {
    using Stored::Stored;

    Identifier id;
    ShortText<10> className;
    MessageSettings settings;  ///< as the mission file has them; see Legacy::Catalogue::SettingsOf
    std::int32_t remarksPosition = 0;
    Text name{InHeap()}, rules{InHeap()}, acnConditions{InHeap()}, help{InHeap()}, purpose{InHeap()},
        plainConditions{InHeap()}, notes{InHeap()}, sponsors{InHeap()}, remarks{InHeap()},
        relatedDocuments{InHeap()};
    List<Row> rows{InHeap()};
    List<Default> defaults{InHeap()};
    List<Function> functions{InHeap()};
};

// ---- Roots

/// The root of "catalogue.store". It never changes after its import.
struct Catalogue : Stored {
    static constexpr char kStoredAs[] = "Catalogue";
    static constexpr std::uint32_t kLayout = 2;

    using Stored::Stored;

    ShortText<10> id;
    Text version{InHeap()}, name{InHeap()}, description{InHeap()};
    std::uint64_t importId = 0;  ///< by chance: another one for each import
    List<Ref<Code>> codes{InHeap()};
    List<Ref<FieldFormat>> formats{InHeap()};
    Table<Field> fields{InHeap()};
    Table<FieldEncoding> encodings{InHeap()};
    Table<Set> sets{InHeap()};
    Table<Class> classes{InHeap()};
    Table<Message> messages{InHeap()};
};

struct SavedMessage : Stored {
    using Stored::Stored;

    Identifier id;
    ShortText<10> className;
    MessageSettings settings;
};

/// A template of a message, whole but for its content.
struct Template : Stored {
    using Stored::Stored;

    std::uint32_t number = 0;
    std::uint32_t lastUsed = 0;  ///< seconds since 1970; 0 for never
    std::uint32_t useCount = 0;
    char type = 'I';  ///< 'M' default of a message, 'I' a user's own, 'D' deleted: in no list
    /// Empty for a default: id and name of its message stand for them.
    Text name{InHeap()}, description{InHeap()};
    Identifier messageId;  ///< blank until the first saving
    ShortText<10> className;
    Text file{InHeap()};  ///< "templates/ack.fmt" in the catalogue's folder; empty until then

    bool IsDefault() const { return type == 'M'; }
};

/// The root of "settings.store": what hosts change.
struct Settings : Stored {
    static constexpr char kStoredAs[] = "Settings";
    static constexpr std::uint32_t kLayout = 3;

    using Stored::Stored;

    std::uint64_t importId = 0;  ///< of the catalogue that the rest was saved for
    Text version{InHeap()}, name{InHeap()}, description{InHeap()};
    Table<SavedMessage> messages{InHeap()};  ///< also such as the catalogue does not have
    std::uint32_t nextTemplate = 1;
    List<Template> templates{InHeap()};
};

// Stops whoever forgets the layout number; the compiler tells both sums.
static_assert(
    kTotalSize<Catalogue, Code, FieldCode, Component, FieldFormat, FieldElement, Field, FieldEncoding,
               Alternative, FieldDefault, Position, Set, Row, Default, Class, Message, Function> == 4984,
    "A struct has changed that lies with Catalogue: raise kLayout, then put the new sum here.");
static_assert(kTotalSize<Settings, SavedMessage, Template> == 504,
              "A struct has changed that lies with Settings: raise kLayout, then put the new sum here.");

// ---- Small questions about them

/// The text format of the class, as in CLASS_DEFINITION_T::class_type; an unknown type counts as ADatP-3.
int StandardOf(const Class& messageClass);
bool IsBinary(const Class& messageClass);

/// 'L' linear, 'F' or 'f' free text, 'C' columnar, 'S' SCODAF, 'O' free text of SCODAF.
char LetterOfType(const Set& set);

/// The number of the row behind which the class's set for information on the message may stand; 0 when it may
/// not.
std::int32_t RemarksPositionOf(const Class& messageClass, const Message& message);

/// Both dates count as whole days of local time. An expiry date that is not later than the start date is
/// none.
bool DatesCover(const MessageSettings& settings, std::time_t time);
/// Active, and today is a day for it.
bool IsValidNow(const MessageSettings& settings);

}  // namespace Legacy::Model
