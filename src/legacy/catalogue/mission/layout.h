#pragma once

#include <cstddef>
#include <tuple>

#include "legacy/catalogue/mission/records.h"

/// How the records lie in mission files: the members of each in the order of the file. Readers and writers of
/// all versions and of both forms follow these lists, so a new member is one line in `records.h` and one
/// here, with the new version since which files have it.
namespace Legacy::Mission {

/// The version that is written today; older ones have fewer members.
constexpr int kNewestVersion = 6;

/// A member that files have from this version on.
template <class Member> struct Since {
    int version;
    Member member;
};
template <class Member> Since(int, Member) -> Since<Member>;

/// A member that the engine reads over.
template <class T> struct Unused {};

/// In a list of codes each key may be followed by the code itself, which stands in the list of codes anyway.
struct UnusedCode {};

/// A member in which blanks may count; see filled_columns.h.
template <class Member> struct WithBlanks { Member member; };
template <class Member> WithBlanks(Member) -> WithBlanks<Member>;

/// A text that takes this many characters in the file, filled up with zeros.
template <class Record> struct FixedText {
    std::size_t width;
    std::string Record::*member;
};
template <class Record> FixedText(int, std::string Record::*) -> FixedText<Record>;

using UnusedText = Unused<std::string>;
using UnusedNumber = Unused<std::int32_t>;
using UnusedCharacter = Unused<char>;

/// The members of a record; each record has a list of its own.
template <class Record> extern const int layout;

template <>
inline constexpr auto layout<Code> = std::tuple{
    &Code::key,
    WithBlanks{&Code::code},
    &Code::item,
    &Code::explanation,
};

template <>
inline constexpr auto layout<Component> = std::tuple{
    &Component::fieldId,
    &Component::className,
    Since{4, &Component::label},
    Since{5, &Component::checksum},
};

template <>
inline constexpr auto layout<FieldFormat> = std::tuple{
    &FieldFormat::number,
    &FieldFormat::className,
    &FieldFormat::definition,
    UnusedText{},
    Since{4, &FieldFormat::remarks},
    Since{4, &FieldFormat::relatedDocuments},
    &FieldFormat::components,
};

template <>
inline constexpr auto layout<FieldCode> = std::tuple{
    &FieldCode::key,
    UnusedCode{},
};

template <>
inline constexpr auto layout<Field> = std::tuple{
    &Field::fieldNumber,
    &Field::id,
    &Field::className,
    Since{4, &Field::formatClassName},
    UnusedNumber{},
    UnusedText{},
    &Field::kind,
    &Field::minimumLength,
    &Field::maximumLength,
    &Field::characterMask,
    Since{2, UnusedText{}},
    &Field::acnType,
    &Field::name,
    &Field::help,
    &Field::explanation,
    &Field::fieldTemplate,
    Since{5, &Field::mfsLabel},
    &Field::codes,
};

template <>
inline constexpr auto layout<FieldEncoding> = std::tuple{
    &FieldEncoding::fieldId,
    &FieldEncoding::className,
    &FieldEncoding::type,
    &FieldEncoding::bitSize,
    &FieldEncoding::decimalPlaces,
    &FieldEncoding::pIncrement,
    &FieldEncoding::qIncrement,
    &FieldEncoding::offset,
    Since{6, &FieldEncoding::postOffset},
    Since{6, &FieldEncoding::length},
    Since{6, &FieldEncoding::regularExpression},
};

template <>
inline constexpr auto layout<FieldFunction> = std::tuple{
    &FieldFunction::mode,
    &FieldFunction::name,
    UnusedText{},
};

template <>
inline constexpr auto layout<Alternative> = std::tuple{
    &Alternative::fieldNumber,
    &Alternative::fieldId,
    &Alternative::className,
    &Alternative::justification,
    &Alternative::position,
    &Alternative::occurrence,
    &Alternative::repeated,
    &Alternative::descriptor,
    &Alternative::label,
    UnusedCharacter{},  // ambiguity
    UnusedCharacter{},  // prefix
    &Alternative::help,
    UnusedCharacter{},
    Since{5, &Alternative::mfsLabel},
    Since{3, &Alternative::functions},
};

template <>
inline constexpr auto layout<FieldDefault> = std::tuple{
    &FieldDefault::position,
    &FieldDefault::operatorCode,
    &FieldDefault::value,
};

template <>
inline constexpr auto layout<Position> = std::tuple{
    &Position::position, &Position::help, &Position::name, Since{5, &Position::mfsLabel}, &Position::label,
};

template <>
inline constexpr auto layout<Set> = std::tuple{
    &Set::id,
    &Set::className,
    UnusedNumber{},
    &Set::type,
    UnusedText{},  // conditions
    WithBlanks{&Set::columnHeader},
    UnusedText{},
    &Set::help,
    &Set::name,
    &Set::plainConditions,
    Since{5, UnusedText{}},  // comment on the conditions
    &Set::remarks,
    &Set::example,
    &Set::note,
    &Set::alternatives,
    &Set::defaults,
    &Set::positions,
};

template <>
inline constexpr auto layout<Row> = std::tuple{
    &Row::id,         &Row::className, &Row::position, &Row::occurrence,
    &Row::repetition, &Row::sequence,  &Row::label,    &Row::help,
};

template <>
inline constexpr auto layout<Default> = std::tuple{
    &Default::setNumber,
    &Default::fieldNumber,
    &Default::operatorCode,
    &Default::value,
};

template <>
inline constexpr auto layout<MessageFunction> = std::tuple{
    &MessageFunction::name,
    &MessageFunction::mode,
};

template <>
inline constexpr auto layout<Message> = std::tuple{
    &Message::id,
    UnusedNumber{},
    &Message::className,
    &Message::help,
    &Message::rules,
    &Message::purpose,
    &Message::name,
    UnusedText{},
    UnusedText{},  // texts for sending
    &Message::plainConditions,
    Since{5, UnusedText{}},
    &Message::prepare,
    &Message::startDate,
    &Message::expiryDate,
    UnusedNumber{},
    &Message::acnConditions,
    &Message::notes,
    &Message::sponsors,
    &Message::remarks,
    Since{4, &Message::relatedDocuments},
    UnusedText{},
    &Message::rows,
    &Message::defaults,
    &Message::functions,
};

template <>
inline constexpr auto layout<CharacterClass> = std::tuple{
    &CharacterClass::bit,        &CharacterClass::letter, &CharacterClass::base,
    &CharacterClass::quantifier, &CharacterClass::table,
};

template <>
inline constexpr auto layout<Class> = std::tuple{
    UnusedNumber{},
    &Class::name,
    WithBlanks{&Class::fieldMarker},
    WithBlanks{&Class::noDataMarker},
    WithBlanks{&Class::descriptorMarker},
    FixedText{3, &Class::endOfSetMarker},
    &Class::maximumLineLength,
    Since{2, WithBlanks{&Class::setContinuation}},
    Since{2, WithBlanks{&Class::freeTextContinuation}},
    Since{5, &Class::maximumLines},
    FixedText{5, &Class::firstElemental},
    FixedText{5, &Class::lastElemental},
    FixedText{5, &Class::firstComposite},
    FixedText{5, &Class::lastComposite},
    &Class::setInformation,
    &Class::setInformationClass,
    &Class::groupInformation,
    &Class::groupInformationClass,
    &Class::messageInformation,
    &Class::messageInformationClass,
    &Class::dummy,
    &Class::dummyClass,
    &Class::rules,
    Since{5, &Class::plainConditions},
    &Class::acnConditions,
    &Class::wildCard,
    &Class::decimalPoint,
    &Class::help,
    FixedText{80, &Class::type},
    UnusedText{},  // description
    UnusedText{},
    &Class::rows,
    &Class::defaults,
    &Class::characterClasses,
};

}  // namespace Legacy::Mission
