#pragma once

#include "shared/message_view/message_view.h"
#include "shared/message_xml/names.h"

namespace Shared {

/// MSGID (LOCN)* CLOSE in a few lines: a text field with an alternative, a composite field and free text.
struct SmallDefinition {
    SetDefinition heading{
        .sfi = "MSGID",
        .name = "MESSAGE IDENTIFICATION",
        .positionCount = 2,
        .alternatives = {{.name = "MESSAGE NAME", .label = "name", .position = 1},
                         {.name = "DAY", .label = "day", .position = 2},
                         {.name = "MONTH", .descriptor = "MON", .label = "month", .position = 2}}};
    SetDefinition location{.sfi = "LOCN",
                           .name = "LOCATION",
                           .positionCount = 1,
                           .alternatives = {{.name = "PLACE",
                                             .label = "place",
                                             .kind = 'C',
                                             .position = 1,
                                             .components = {{.name = "COUNTRY"}, {.name = "TOWN"}}}}};
    SetDefinition closing{
        .sfi = "CLOSE",
        .name = "CLOSING REMARKS",
        .type = 'F',
        .positionCount = 1,
        .alternatives = {{.name = "FREE TEXT", .label = "text", .kind = 'F', .position = 1}}};
    DefinitionIndex index{.catalogueId = "2005010101",
                          .className = "ADatP-3",
                          .messageId = "ABC",
                          .sets = {{}, {}, {}, {}, Row(1, heading), Row(2, location), Row(3, closing)}};
    XmlNames names{(index.classDefinition.no_data_marker = '-', index)};

    MessageView View() const {
        return {&index, &names, [](const FieldAlternative&, std::string_view value) {
                    return std::vector{value.substr(0, 2), value.size() > 2 ? value.substr(2) : ""};
                }};
    }

private:
    static IndexedSet Row(int number, const SetDefinition& definition) {
        return {.sfi = definition.sfi,
                .name = definition.name,
                .repeatable = number == 2,
                .position = number,
                .setNumber = number,
                .definition = &definition};
    }
};

}  // namespace Shared
