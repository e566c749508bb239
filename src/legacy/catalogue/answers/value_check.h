#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "api/plain/error_codes.h"
#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

class Catalogue;

struct ValueCheck {
    /// ValueOutOfRange when outside of all ranges. IllegalValue when in no list, and for a number that lies
    /// within a range but has too many or too few digits.
    ErrorCode code = ErrorCode::None;
    /// Of a wrong value, when the only range is one of numbers. They last as long as the catalogue is
    /// open.
    std::string_view lowest = {}, highest = {};
    bool plainNumbers = false;  ///< that range does not speak of decimal places
};

/// Judges a value by the legal values and ranges of a field, or of an element of its template, from 1. Where
/// the catalogue says nothing that can be understood, every value is legal.
ValueCheck CheckLegalValue(const Catalogue& catalogue, const Model::Field& field,
                           const Model::Class& messageClass, std::string_view value, int element = 0);

/// Whether the catalogue lists a number as legal for a field, however many digits it has. Its decimal point
/// is a full stop.
bool ListsNumber(const Catalogue& catalogue, const Model::Field& field, std::string_view number);

/// A place in a text that has a wrong character.
struct WrongPlace {
    int line = 0;    ///< how many lines further down
    int column = 0;  ///< how many bytes behind the beginning of that line
};

/// Where a value has its first character that belongs to no class in the mask. `kind` is that of the field:
/// free text may have line feeds and tabs, and it and those of kind 'f' may have the two markers, too.
/// Without a mask all characters of the class may stand there, and where that has none, any but the field
/// marker.
std::optional<WrongPlace> FindIllegalCharacter(std::string_view value, const Model::Class& messageClass,
                                               std::uint32_t mask, char kind, char marker = 0,
                                               char otherMarker = 0);

}  // namespace Legacy
