#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "legacy/catalogue/mission/records.h"
#include "legacy/catalogue/model/catalogue.h"

// The steps of Load, a file for each, in their order: each finds there what it links to.

namespace Legacy {

/// Throws MissionFileError for definitions that would harm whoever works with them: numbers that others use
/// as an index or a bound, and segments without an end. Nobody behind the import looks at these again.
void CheckDefinitions(const Mission::File& file);

/// Logs definitions that are read in another way than their author may think.
void ReportMisreadings(const Mission::File& file);

/// Logs the sets and fields that others name and the catalogue does not have.
void ReportMissingDefinitions(const Model::Catalogue& catalogue);

/// The fields that hold free text, each with what it is at the end of a set, where text keeps its lines.
using FreeTextFields = std::unordered_map<const Model::Field*, const Model::Field*>;

/// Loads codes, fields and formats, and links them.
FreeTextFields LoadFields(const Mission::File& file, Model::Catalogue& catalogue);
void LoadSets(const std::vector<Mission::Set>& sets, const FreeTextFields& freeTextFields,
              Model::Catalogue& catalogue);
void LoadClasses(const std::vector<Mission::Class>& classes, Model::Catalogue& catalogue);
void LoadMessages(const std::vector<Mission::Message>& messages, Model::Catalogue& catalogue);
void LoadEncodings(const std::vector<Mission::FieldEncoding>& encodings, Model::Catalogue& catalogue);

// ---- What several of them need

/// The bit by which fields name a class of characters. Where the file gives none, or just counts the classes,
/// its place decides.
std::uint32_t BitOf(const Mission::Class& messageClass, std::size_t number);

/// Adds a row and links its set. Repetition is for the caller: classes and messages understand it
/// differently.
Model::Row& AddRow(const Mission::Row& source, const Model::Catalogue& catalogue,
                   Store::List<Model::Row>& rows);
void LoadDefaults(const std::vector<Mission::Default>& source, Store::List<Model::Default>& defaults);

}  // namespace Legacy
