#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "store/heap_fixture.h"
#include "zireru4/store/definition/field_format.h"

/// Makes field formats like those of an imported standard:
///
///     FieldBuilder fields;
///     auto* direction = fields.Composite({fields.Pattern("[0-9]{1,3}", 1, 3), fields.Values({"LEFT",
///     "RIGHT"}, 4, 5)});
struct FieldBuilder {
    using Elemental = Zireru4::Definition::ElementalFieldFormat;

    Elemental* Field(Zireru4::Definition::FieldKind kind, std::uint32_t minimum, std::uint32_t maximum) {
        auto* field = heap.Make<Elemental>();
        field->kind = kind;
        field->minimumLength = minimum;
        field->maximumLength = maximum;
        return field;
    }

    /// Described by a pattern.
    Elemental* Pattern(std::string_view pattern, std::uint32_t minimum, std::uint32_t maximum) {
        auto* field = Field(Zireru4::Definition::FieldKind::Instructive, minimum, maximum);
        field->instructive = true;
        field->instructiveEntry = heap.Make<Zireru4::Definition::Entry::Instructive>();
        field->instructiveEntry->patterns.emplace_back(heap.Get(), pattern);
        field->format.AddPattern(pattern);
        return field;
    }

    /// One of a list of values.
    Elemental* Values(const std::vector<std::string_view>& values, std::uint32_t minimum,
                      std::uint32_t maximum) {
        auto* field = Field(Zireru4::Definition::FieldKind::IndividualValues, minimum, maximum);
        field->listEntry = heap.Make<Zireru4::Definition::Entry::ListEntry>();
        std::string characters;
        for (const std::string_view value : values) {
            field->listEntry->individuals.emplace_back(heap.Get(), value, value);
            characters += value;
        }
        field->format.AddComposedPattern(characters);
        return field;
    }

    /// A number between two others; of a fixed length when these are equally long.
    Elemental* Number(std::string_view lowest, std::string_view highest) {
        auto* field =
            Field(Zireru4::Definition::FieldKind::IntegerRange, static_cast<std::uint32_t>(lowest.size()),
                  static_cast<std::uint32_t>(highest.size()));
        field->integerRange = heap.Make<Zireru4::Definition::Entry::Range::Integer>();
        field->integerRange->patterns.emplace_back(heap.Get(), "[0-9]+");
        field->integerRange->lowerBound = lowest;
        field->integerRange->upperBound = highest;
        field->format.AddPattern("[0-9]+");
        return field;
    }

    Zireru4::Definition::CompositeFieldFormat* Composite(const std::vector<Elemental*>& elements) {
        auto* composite = heap.Make<Zireru4::Definition::CompositeFieldFormat>();
        for (Elemental* element : elements) {
            composite->elements.push_back(element);
            composite->elementNames.emplace_back(heap.Get(),
                                                 "Element" + std::to_string(composite->elements.size()));
        }
        return composite;
    }

    HeapFixture heap;
};
