#include "legacy/catalogue/load/steps.h"

namespace Legacy {

Model::Row& AddRow(const Mission::Row& source, const Model::Catalogue& catalogue,
                   Store::List<Model::Row>& rows) {
    Model::Row& row = rows.emplace_back(Store::HeapOf(rows));
    row.id = source.id;
    row.className = source.className;
    row.set = catalogue.sets.Find(source.id, source.className);
    row.occurrence = source.occurrence;
    return row;
}

void LoadDefaults(const std::vector<Mission::Default>& source, Store::List<Model::Default>& defaults) {
    defaults.reserve(source.size());
    for (const auto& [setNumber, fieldNumber, operatorCode, value] : source) {
        Model::Default& one = defaults.emplace_back(Store::HeapOf(defaults));
        one.setNumber = setNumber;
        one.fieldNumber = fieldNumber;
        one.operatorCode = operatorCode;
        one.value = value;
    }
}

}  // namespace Legacy
