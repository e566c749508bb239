#include "legacy/catalogue/load/steps.h"

#include "runtime/characters.h"

namespace Legacy {
namespace {

/// In a set whose fields repeat a run of them is marked; in a columnar set all of them repeat.
class RepeatedFields {
public:
    RepeatedFields(Model::Set& set)
        : set_(set), isColumnar_((set.type & Model::kColumnarSet) != 0), group_(isColumnar_) {}

    /// The number, from 1, of the alternative at which the run of this one began; 0 when it does not repeat.
    std::int32_t Add(const Mission::Alternative& alternative, std::int32_t number) {
        if (isColumnar_) return group_;
        if (alternative.repeated == 0 || alternative.repeated == ' ') {
            group_ = 0;
        } else {
            if (group_ == 0) {
                group_ = number;
                set_.firstRepeated = alternative.position;
            }
            set_.lastRepeated = alternative.position;
        }
        return group_;
    }

    void Finish() {
        if (!isColumnar_) return;
        set_.firstRepeated = 1;
        set_.lastRepeated = set_.positionCount;
    }

private:
    Model::Set& set_;
    bool isColumnar_;
    std::int32_t group_;
};

void LoadAlternative(const Mission::Alternative& source, const Model::Catalogue& catalogue,
                     Model::Alternative& alternative) {
    alternative.fieldId = source.fieldId;
    alternative.className = source.className;
    alternative.field = catalogue.fields.Find(source.fieldId, source.className);
    alternative.justification = source.justification;
    alternative.occurrence = source.occurrence;
    alternative.position = source.position;
    alternative.descriptor = SubCharacters(source.descriptor, 0, 8);
    alternative.label = SubCharacters(source.label, 0, 20);
    alternative.mfsLabel = source.mfsLabel;
    alternative.help = source.help;
    for (const Mission::FieldFunction& one : source.functions) {
        Model::Function& function = alternative.functions.emplace_back(alternative.InHeap());
        function.name = SubCharacters(one.name, 0, 40);
        function.mode = one.mode;
    }
}

void LoadAlternatives(const Mission::Set& source, const FreeTextFields& freeTextFields,
                      const Model::Catalogue& catalogue, Model::Set& set) {
    RepeatedFields repeated(set);
    bool hasFreeText = false;
    set.alternatives.reserve(source.alternatives.size());
    for (const Mission::Alternative& one : source.alternatives) {
        const bool isNewPosition =
            set.alternatives.empty() || set.alternatives.back().position != one.position;
        if (isNewPosition) ++set.positionCount;
        Model::Alternative& alternative = set.alternatives.emplace_back(set.InHeap());
        LoadAlternative(one, catalogue, alternative);
        alternative.group = repeated.Add(one, static_cast<std::int32_t>(set.alternatives.size()));
        hasFreeText = hasFreeText || freeTextFields.contains(alternative.field.get());
    }
    repeated.Finish();
    if (hasFreeText && set.type == 0) set.type = Model::kFreeTextSet;
    if (hasFreeText && set.firstRepeated == 0 && IsFreeTextSet(Model::LetterOfType(set))) {
        Model::Alternative& last = set.alternatives.back();
        const auto text = freeTextFields.find(last.field.get());
        if (text != freeTextFields.end()) last.field = text->second;
    }
}

}  // namespace

void LoadSets(const std::vector<Mission::Set>& sets, const FreeTextFields& freeTextFields,
              Model::Catalogue& catalogue) {
    for (const Mission::Set& source : sets) {
        Model::Set& set = catalogue.sets.Add(source.id, source.className);
        set.type = source.type & Model::kSetTypeBits;
        set.name = source.name;
        set.columnHeader = source.columnHeader;
        set.help = source.help;
        set.plainConditions = source.plainConditions;
        set.remarks = source.remarks;
        set.example = source.example;
        set.note = source.note;
        LoadAlternatives(source, freeTextFields, catalogue, set);

        set.defaults.reserve(source.defaults.size());
        for (const Mission::FieldDefault& one : source.defaults) {
            Model::FieldDefault& fieldDefault = set.defaults.emplace_back(set.InHeap());
            fieldDefault.position = one.position;
            fieldDefault.operatorCode = one.operatorCode;
            fieldDefault.value = one.value;
        }
        set.positions.reserve(source.positions.size());
        for (const Mission::Position& one : source.positions) {
            Model::Position& position = set.positions.emplace_back(set.InHeap());
            position.position = one.position;
            position.name = one.name;
            position.label = SubCharacters(one.label, 0, 20);
            position.mfsLabel = one.mfsLabel;
            position.help = one.help;
        }
    }
}

}  // namespace Legacy
