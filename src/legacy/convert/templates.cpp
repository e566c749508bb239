#include "legacy/convert/templates.h"

#include "legacy/convert/identities.h"

namespace Dunex::Engine {

namespace {

void FillTemplate(MtfTemplate& content, const MTF_TEMPLATE_T& record) {
    content.SetMessage(*MakeMsgId(&record.id));
    content.SetFlags(record.flags);
    content.SetTree(record.tree);
    content.AddSettings(CopyAll(record.settings));
    content.SetCustomFile(std::string(TextOf(record.custom_file)));
}

}  // namespace

Owned<MTF_TEMPLATE_T> CreateMtfTemplateRecord(const MtfTemplate* content) {
    if (!content) return nullptr;
    Owned<MTF_TEMPLATE_T> record(NewZeroed<MTF_TEMPLATE_T>());
    record->id = *CreateMsgIdRecord(&content->GetMessage());
    record->flags = content->GetFlags();
    record->tree = content->GetTree();
    record->settings = CopyAll(content->GetSettings());
    record->custom_file = NewText(content->GetCustomFile());
    return record;
}

std::unique_ptr<MtfTemplate> MakeMtfTemplate(const MTF_TEMPLATE_T* record) {
    if (!record) return nullptr;
    auto content = std::make_unique<MtfTemplate>();
    FillTemplate(*content, *record);
    return content;
}

Owned<MTF_TEMPLATE_FILE> CreateMtfTemplateFileList(const MtfTemplateFile* entries) {
    ListBuilder<MTF_TEMPLATE_FILE> records;
    for (; entries; entries = entries->next.get()) {
        MTF_TEMPLATE_FILE& record = records.Append();
        record.name = NewTextOrNull(entries->name);
        record.description = NewTextOrNull(entries->description);
        record.content = CreateMtfTemplateRecord(&entries->content).release();
    }
    return Owned<MTF_TEMPLATE_FILE>(records.Take());
}

std::unique_ptr<MtfTemplateFile> MakeMtfTemplateFile(const MTF_TEMPLATE_FILE* records) {
    std::unique_ptr<MtfTemplateFile> first;
    for (auto* end = &first; records; records = records->next, end = &(*end)->next) {
        *end = std::make_unique<MtfTemplateFile>(std::string(TextOf(records->name)),
                                                 std::string(TextOf(records->description)), MtfTemplate());
        if (records->content) FillTemplate((*end)->content, *records->content);
    }
    return first;
}

}  // namespace Dunex::Engine
