#include "legacy/catalogue/load/load.h"

#include "legacy/catalogue/load/steps.h"
#include "runtime/characters.h"

namespace Legacy {

void Load(const Mission::File& file, Model::Catalogue& catalogue) {
    CheckDefinitions(file);
    ReportMisreadings(file);
    catalogue.id = file.id;
    catalogue.version = SubCharacters(file.version, 0, 49);
    catalogue.name = SubCharacters(file.name, 0, 49);
    catalogue.description = SubCharacters(file.description, 0, 79);

    // Each finds there what it links to.
    const FreeTextFields freeTextFields = LoadFields(file, catalogue);
    LoadSets(file.sets, freeTextFields, catalogue);
    LoadClasses(file.classes, catalogue);
    LoadMessages(file.messages, catalogue);
    LoadEncodings(file.encodings, catalogue);
    ReportMissingDefinitions(catalogue);
}

}  // namespace Legacy
