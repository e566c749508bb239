#pragma once

#include <stdexcept>
#include <string>
#include <typeinfo>

#include <dunex/engine.h>

#include "end_to_end/message_trips.h"
#include "fuzz/require.h"

/// Asks all about a message, and reads one that has each of its sets once.
inline void UseMessage(const Dunex::Engine::MsgId& message) {
    using namespace Dunex::Engine;
    const auto definitions = GetDeepMsgDef(message);
    std::string text;
    for (const auto* set = definitions.get<1>().get(); set; set = set->next) {
        text += set->definition->set_id;
        for (const auto* field = set->definition->fields; field; field = field->next) {
            const FieldId id{message, field->field_key};
            GetLegalFieldValues(id);
            text += "/" + LegalChars(nullptr, &id, 0, 0).substr(0, 1);
        }
        text += "//\n";
    }
    const std::string fault = MessageTrips(message).FindFault(text);
    Require(fault.empty(), fault);
    MsgGhost(message, nullptr);
}

/// Calls visit(catalogue) for each installed one.
template <class Visit> void ForEachCatalogue(const Visit& visit) {
    const Dunex::Engine::CatalogueListHandle catalogues = Dunex::Engine::GetAllZoroList();
    if (!catalogues) return;
    for (const auto& catalogue : *catalogues) visit(*catalogue);
}

/// Imports a file that may be refused, and uses and deletes what is installed then.
inline void TryImport(const std::string& file) {
    using namespace Dunex::Engine;
    struct : MtfProgress {
        bool Report(int, const char*) override { return true; }
    } progress;
    try {
        ImportMissionFile(&progress, file.c_str(), true);
    } catch (const Exception&) {
    } catch (const ZOLT::Exception&) {
    } catch (const std::runtime_error&) {     // a schema refers to what is not there
    } catch (const std::bad_cast&) {          // a number is none
    } catch (const std::invalid_argument&) {  // so is a large one
    }
    ForEachCatalogue([](const auto& catalogue) {
        for (const auto& message : catalogue.messages) {
            try {
                UseMessage({catalogue.zoroId, message->className, message->mtfId});
            } catch (const Exception&) {
                // A part of the definition is missing.
            }
        }
    });
    ForEachCatalogue([](const auto& catalogue) {
        const ZoroId id{catalogue.zoroId};
        DeleteZoro(&id);
    });
}
