#pragma once

#include <cstdint>
#include <string_view>

#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

class Catalogue;

struct ValueCheck {
    int code = 0;  ///< 0 legal, 19 outside of all ranges, 20 none of the legal values
    /// With 19, when the only range is one of numbers. They last as long as the catalogue is open.
    std::string_view lowest = {}, highest = {};
    bool plainNumbers = false;  ///< that range does not speak of decimal places
};

/// Judges a value by the legal values and ranges of a field, or of an element of its template, from 1. Where
/// the catalogue says nothing that can be understood, every value is legal.
ValueCheck CheckValue(const Catalogue& catalogue, const Model::Field& field, const Model::Class& messageClass,
                      std::string_view value, int element = 0);

struct CharacterCheck {
    int code = 0;  ///< 0 legal, 109 there is a character that may not stand here
    int line = 0;  ///< how many lines further down it stands
    /// How many bytes of its line stand before it; on further lines the line feed counts, too.
    int column = 0;
};

/// Whether all characters of a value belong to classes in the mask. `kind` is that of the field: free text
/// may have line feeds, and it and those of kind 'f' may have the two markers, too.
CharacterCheck CheckCharacters(std::string_view value, const Model::Class& messageClass, std::uint32_t mask,
                               char kind, char marker = 0, char otherMarker = 0);

}  // namespace Legacy
