#pragma once

#include <memory>

#include <dunex/results.h>

#include "api/plain/ownership.h"

// Templates as plain records and back. Trees and settings are copied; null gives null.

namespace Dunex::Engine {

Owned<MTF_TEMPLATE_T> CreateMtfTemplateRecord(const MtfTemplate* content);
std::unique_ptr<MtfTemplate> MakeMtfTemplate(const MTF_TEMPLATE_T* record);

/// All templates of a template file, in their order.
Owned<MTF_TEMPLATE_FILE> CreateMtfTemplateFileList(const MtfTemplateFile* entries);
std::unique_ptr<MtfTemplateFile> MakeMtfTemplateFile(const MTF_TEMPLATE_FILE* records);

}  // namespace Dunex::Engine
