#include "legacy/catalogue/load/steps.h"

#include <algorithm>
#include <bit>

#include "legacy/catalogue/mission/mission_file_error.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"

namespace Legacy {
namespace {

CLASS_CHARACTERS_T CharactersOf(const Mission::Class& source) {
    if (source.characterClasses.size() > std::size(CLASS_CHARACTERS_T{}.letters))
        throw MissionFileError("Class " + source.name + " has too many classes of characters");

    CLASS_CHARACTERS_T characters{};
    for (unsigned code = 0; code < 256; ++code) {
        const char c = static_cast<char>(code);
        if (Ascii::IsLetter(c))
            characters.equivalents[code] =
                static_cast<unsigned char>(Ascii::IsUpper(c) ? Ascii::ToLower(c) : Ascii::ToUpper(c));
    }
    for (std::size_t i = 0; i < source.characterClasses.size(); ++i) {
        const Mission::CharacterClass& characterClass = source.characterClasses[i];
        const std::uint32_t bit = BitOf(source, i);
        const auto place = static_cast<std::size_t>(std::countr_zero(bit));
        for (unsigned code = 0; code < 256; ++code) {
            const unsigned char member = characterClass.table[code];
            if (member == 0) continue;
            if (member == code)
                characters.masks[code] |= bit;
            else
                characters.equivalents[code] = member;
        }
        characters.letters[place] = characterClass.letter;
        characters.unused[place] = static_cast<unsigned char>(characterClass.base);
        if (characterClass.quantifier == 'Y') characters.last_only |= bit;
    }
    return characters;
}

/// A special set counts only with its class. Some mission files have blanks for one that is not there.
void LoadSetName(const std::string& id, const std::string& className, Model::SetName& name) {
    if (StripTrailingBlanks(id).empty() || className.empty()) return;
    name.id = id;
    name.className = className;
}

}  // namespace

std::uint32_t BitOf(const Mission::Class& messageClass, std::size_t number) {
    const auto& classes = messageClass.characterClasses;
    std::int32_t count = 0;
    const bool areCounted = std::ranges::all_of(classes, [&](const auto& one) { return one.bit == ++count; });
    const auto bit = static_cast<std::uint32_t>(classes[number].bit);
    return !areCounted && std::has_single_bit(bit) ? bit : 1u << number;
}

void LoadClasses(const std::vector<Mission::Class>& classes, Model::Catalogue& catalogue) {
    for (const Mission::Class& source : classes) {
        Model::Class& messageClass = catalogue.classes.Add(source.name, source.name);
        messageClass.type = SubCharacters(source.type, 0, 79);
        messageClass.fieldMarker = source.fieldMarker;
        messageClass.noDataMarker = source.noDataMarker;
        messageClass.descriptorMarker = source.descriptorMarker;
        messageClass.wildCard = source.wildCard;
        messageClass.decimalPoint = source.decimalPoint;
        messageClass.endOfSetMarker = source.endOfSetMarker;
        messageClass.maximumLineLength = source.maximumLineLength;
        messageClass.maximumLines = source.maximumLines;
        messageClass.setContinuation = source.setContinuation;
        messageClass.freeTextContinuation = source.freeTextContinuation;
        messageClass.firstElemental = source.firstElemental;
        messageClass.lastElemental = source.lastElemental;
        messageClass.firstComposite = source.firstComposite;
        messageClass.lastComposite = source.lastComposite;
        LoadSetName(source.setInformation, source.setInformationClass, messageClass.setInformation);
        LoadSetName(source.groupInformation, source.groupInformationClass, messageClass.groupInformation);
        LoadSetName(source.messageInformation, source.messageInformationClass,
                    messageClass.messageInformation);
        LoadSetName(source.dummy, source.dummyClass, messageClass.dummy);
        messageClass.characters = CharactersOf(source);
        if (source.type == "ADFORM") {
            messageClass.acnConditions = source.acnConditions;
        } else {
            messageClass.rules = source.rules;
            messageClass.help = source.help;
            messageClass.plainConditions = source.plainConditions;
        }

        messageClass.rows.reserve(source.rows.size());
        for (const Mission::Row& one : source.rows)
            AddRow(one, catalogue, messageClass.rows).repetition = one.repetition;
        LoadDefaults(source.defaults, messageClass.defaults);
    }
}

}  // namespace Legacy
