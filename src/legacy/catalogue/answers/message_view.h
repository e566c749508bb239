#pragma once

#include <cstdint>

#include "api/plain/row_flags.h"
#include "legacy/catalogue/model/catalogue.h"
#include "shared/message_view/definition_index.h"

namespace Legacy {

class Catalogue;

/// A message of a catalogue for code that serves both back-ends:
/// catalogue.Get<LegacyMessageView>(message).Index().
class LegacyMessageView {
public:
    LegacyMessageView(const Catalogue& catalogue, const Model::Message& message);
    LegacyMessageView(const LegacyMessageView&) = delete;  // others keep pointers into the index

    const Shared::DefinitionIndex& Index() const { return index_; }

private:
    Shared::DefinitionIndex index_;
};

/// The definition of a set, made once for all messages of its catalogue. Null when the set names a field that
/// the catalogue lacks.
const Shared::SetDefinition* FindSetDefinition(const Catalogue& catalogue, const Model::Set& set);
/// The same for "UNRECOG", the set for lines that no set of the message fits, in messages of this class.
const Shared::SetDefinition* FindUnrecognisedSet(const Catalogue& catalogue,
                                                 const Model::Class& messageClass);

/// The id of the only field of "UNRECOG". Wherever it stands, it has a marker of its own for missing data.
inline constexpr std::string_view kTextOfLineField = "999/001";

/// What a row is, in bits of RowFlag.
std::uint32_t FlagsOf(const Model::Row& row);

CLASS_DEFINITION_T ClassDefinitionOf(const Model::Class& messageClass);

}  // namespace Legacy
