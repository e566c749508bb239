#pragma once

#include <memory>
#include <optional>
#include <string>

#include <dunex/identifiers.h>
#include <dunex/plain_types.h>

// Identities of messages, sets, fields and templates as records of fixed width and back.
//
// A record cuts the id of a catalogue to 10 characters. That is enough for legacy catalogues, not for message
// standards, whose id has to travel beside the record.

namespace Dunex::Engine {

/// No record for null.
std::optional<MSG_ID_T> CreateMsgIdRecord(const MsgId* message);
std::optional<SET_ID_T> CreateSetIdRecord(const SetId* set);
std::optional<FLD_ID_T> CreateFldIdRecord(const FieldId* field);

/// No record when the id names no catalogue.
std::optional<MTF_TEMPLATE_ID_T> CreateMtfTemplateId(const TemplateId& id);

/// The name as records hold it; none for an empty one.
std::optional<std::string> CreateClassNameText(const std::string& className);

/// Null for null.
std::unique_ptr<MsgId> MakeMsgId(const MSG_ID_T* record);

}  // namespace Dunex::Engine
