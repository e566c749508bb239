#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

/// A mission file in memory: the definitions of a legacy catalogue as they are handed over, in the order of
/// the file. Whatever version the file has, its records come out like these; what an older file lacks is
/// empty. `layout.h` says how they lie in files.
///
/// Texts are UTF-8, and one that is not there is empty. Characters that mean "none" are 0.
namespace Legacy::Mission {

/// A legal value of a field, or a range of them. Fields name it by its key.
struct Code {
    std::int32_t key = 0;
    std::string code = {};  ///< the value as it stands in messages; a range has "THROUGH" in it
    std::string item = {};  ///< what it means
    std::string explanation = {};
};

/// An elemental field of a composite one.
struct Component {
    std::string fieldId = {};
    std::string className = {};
    std::string label = {};
    char checksum = 0;
};

/// What have those fields in common whose ids begin with `number` and that name this class as
/// `formatClassName`.
struct FieldFormat {
    std::string number = {};  ///< four characters
    std::string className = {};
    std::string definition = {};
    std::string remarks = {};
    std::string relatedDocuments = {};
    std::vector<Component> components = {};
};

struct FieldCode {
    std::int32_t key = 0;  ///< of a Code
};

struct Field {
    std::int32_t fieldNumber = 0;  ///< says nothing: sets name the field by its id
    std::string id = {};           ///< such as "0012/003": number of the format, then of its use
    std::string className = {};
    std::string formatClassName = {};
    char kind = 'E';  ///< 'E' elemental, 'C' composite, 'F' free text, 'T' with a template
    std::uint32_t minimumLength = 0;
    std::uint32_t maximumLength = 0;
    std::uint32_t characterMask = 0;  ///< bits of the classes of characters that may stand in it
    char acnType = 0;                 ///< how conditions compare values: 'I' whole, 'F' decimal, 'S' as text
    std::string name = {};
    std::string help = {};
    std::string explanation = {};
    /// Describes the value by its elements, such as "F(A3,N2),V(ALL),V(1-12):".
    std::string fieldTemplate = {};
    std::string mfsLabel = {};
    std::vector<FieldCode> codes = {};
};

/// How a field lies in a binary message.
struct FieldEncoding {
    std::string fieldId = {};
    std::string className = {};
    char type = 0;
    std::uint32_t bitSize = 0;
    std::uint32_t decimalPlaces = 0;
    std::uint32_t pIncrement = 0;
    std::uint32_t qIncrement = 0;
    std::uint32_t offset = 0;
    std::uint32_t postOffset = 0;
    std::uint32_t length = 0;
    std::string regularExpression = {};
};

struct FieldFunction {
    char mode = 0;
    std::string name = {};
};

/// A field that may stand at a position of a set. Rows with equal position are alternatives.
struct Alternative {
    std::int32_t fieldNumber = 0;
    std::string fieldId = {};
    std::string className = {};  ///< of the field
    char justification = 0;      ///< 'L' or 'R', in columns
    std::int32_t position = 0;
    char occurrence = 0;
    char repeated = 0;  ///< '*' in the rows that repeat together
    std::string descriptor = {};
    std::string label = {};
    std::string help = {};
    std::string mfsLabel = {};
    std::vector<FieldFunction> functions = {};
};

struct FieldDefault {
    std::int32_t position = 0;
    char operatorCode = 0;  ///< '!' forces the value
    std::string value = {};
};

struct Position {
    std::int32_t position = 0;
    std::string help = {};
    std::string name = {};
    std::string mfsLabel = {};
    std::string label = {};
};

struct Set {
    std::string id = {};
    std::string className = {};
    std::uint32_t type = 0;  ///< 0 linear, 1 free text, 2 columnar, 4 SCODAF
    std::string columnHeader = {};
    std::string help = {};
    std::string name = {};
    std::string plainConditions = {};
    std::string remarks = {};
    std::string example = {};
    std::string note = {};
    std::vector<Alternative> alternatives = {};
    std::vector<FieldDefault> defaults = {};
    std::vector<Position> positions = {};
};

/// A set of a message or class, or a bound of a segment: "(START)" or "(END)".
struct Row {
    std::string id = {};
    std::string className = {};
    std::int32_t position = 0;  ///< number of the row, counted on from the rows of the class
    char occurrence = 0;        ///< 'M' mandatory, 'O' optional, 'C' by the rules
    char repetition = 0;        ///< '*' or 'R' repeats, 'I' is one of a choice, '+' is both, '-' neither
    char sequence = 0;          ///< neighbours with the same letter may stand in any order
    std::string label = {};
    std::string help = {};
};

struct Default {
    std::int32_t setNumber = 0;
    std::int32_t fieldNumber = 0;  ///< the position in the set
    char operatorCode = 0;         ///< '!' forces the value
    std::string value = {};
};

struct MessageFunction {
    std::string name = {};
    char mode = 0;
};

struct Message {
    std::string id = {};
    std::string className = {};
    std::string help = {};
    std::string rules = {};
    std::string purpose = {};
    std::string name = {};
    std::string plainConditions = {};
    char prepare = 0;                             ///< 'Y': hosts may offer it for writing
    std::uint32_t startDate = 0, expiryDate = 0;  ///< seconds since 1970, UTC; 0 is none
    std::string acnConditions = {};
    std::string notes = {};
    std::string sponsors = {};
    std::string remarks = {};
    std::string relatedDocuments = {};
    std::vector<Row> rows = {};
    std::vector<Default> defaults = {};
    std::vector<MessageFunction> functions = {};
};

/// Characters that fields may ask for together.
struct CharacterClass {
    std::int32_t bit = 0;  ///< by which fields name the class: 1, 2, 4 ...
    char letter = 0;       ///< its name in field templates
    char base = 0;
    char quantifier = 0;  ///< 'Y': such characters count only at the end of a value
    /// For each code of windows-1252 0, the code itself when the character belongs to the class, or the code
    /// of the character that it is converted to.
    std::array<unsigned char, 256> table = {};
};

struct Class {
    std::string name = {};
    char fieldMarker = 0;
    char noDataMarker = 0;
    char descriptorMarker = 0;
    std::string endOfSetMarker = {};  ///< at most 3 characters
    std::int32_t maximumLineLength = 0;
    std::string setContinuation = {};
    std::string freeTextContinuation = {};
    std::int32_t maximumLines = 0;
    /// The numbers of formats of elemental and of composite fields lie between these; at most 4 characters.
    std::string firstElemental = {}, lastElemental = {}, firstComposite = {}, lastComposite = {};
    /// Special sets. One without a class does not count.
    std::string setInformation = {}, setInformationClass = {};
    std::string groupInformation = {}, groupInformationClass = {};
    std::string messageInformation = {}, messageInformationClass = {};
    std::string dummy = {}, dummyClass = {};
    std::string rules = {};
    std::string plainConditions = {};
    std::string acnConditions = {};
    char wildCard = 0;
    char decimalPoint = 0;
    std::string help = {};
    std::string type = {};  ///< such as "USMTF"; at most 79 characters
    std::vector<Row> rows = {};
    std::vector<Default> defaults = {};
    std::vector<CharacterClass> characterClasses = {};
};

struct File {
    std::string version = {};
    std::string name = {};
    std::string id = {};  ///< ten digits
    std::string description = {};
    std::vector<Code> codes = {};
    std::vector<FieldFormat> formats = {};
    std::vector<Field> fields = {};
    std::vector<FieldEncoding> encodings = {};
    std::vector<Set> sets = {};
    std::vector<Message> messages = {};
    std::vector<Class> classes = {};
};

}  // namespace Legacy::Mission
