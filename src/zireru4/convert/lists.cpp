#include "zireru4/convert/lists.h"

#include <algorithm>
#include <string>
#include <vector>

#include <boost/make_shared.hpp>

#include "runtime/text_codec.h"

namespace Zireru4 {

using namespace Dunex::Engine;

namespace {

/// The entry whose `key` is the text, which is added when there is none.
template <class Entry>
Entry& FindOrAdd(std::vector<boost::shared_ptr<Entry>>& entries, std::string Entry::*key, const Text& text) {
    const auto found = std::find_if(entries.begin(), entries.end(),
                                    [&](const auto& entry) { return text == (*entry).*key; });
    if (found != entries.end()) return **found;

    Entry& added = *entries.emplace_back(boost::make_shared<Entry>());
    added.*key = text.View();
    return added;
}

char YesOrNo(bool value) {
    return value ? 'Y' : 'N';
}

/// While an import waits, hosts go on changing what counts: the import gets it when it is accepted.
MessageMarks MarksOf(const MessageData& message, SchemaManager& store) {
    SchemaManager* const accepted = store.Accepted();
    if (!accepted || accepted == &store) return message;
    return store.Root().MarksAfter(accepted->Root(), message);
}

}  // namespace

Owned<MTF_MESSAGE_LIST_T> CreateMtfMessageList(SchemaManager& store) {
    const SchemaData& baseline = store.Root();
    ListBuilder<MTF_MESSAGE_LIST_T> records;
    for (const auto& message : baseline.messages) {
        MTF_MESSAGE_LIST_T& record = records.Append();
        CopyText(record.mtf_id, message->name);
        CopyText(record.class_name, baseline.title);
        record.name = NewText(message->identifier);
        record.state = YesOrNo(MarksOf(*message, store).enabled);
    }
    return Owned<MTF_MESSAGE_LIST_T>(records.Take());
}

void FillMtfMfmLmcLists(const OpenStores& stores, CatalogueList& catalogues) {
    for (const auto& store : stores) {
        const SchemaData& baseline = store->Root();
        // Who saves the list would delete it again, also when it has been imported anew.
        if (baseline.state == RecordState::Deleted) continue;
        MtfMfmLmcList& catalogue = FindOrAdd(catalogues, &MtfMfmLmcList::zoroId, baseline.zoroId);
        catalogue.name = baseline.title.View();
        catalogue.version = baseline.version.View();
        catalogue.description = baseline.description.View();
        catalogue.state = static_cast<char>(baseline.state);

        for (const auto& message : baseline.messages) {
            MtfMfmMessageTree& entry =
                FindOrAdd(catalogue.messages, &MtfMfmMessageTree::mtfId, message->name);
            const MessageMarks marks = MarksOf(*message, *store);
            entry.className = baseline.title.View();
            entry.state = static_cast<int>(marks.state);
            entry.enabled = YesOrNo(marks.enabled);
            entry.validFrom = static_cast<int>(marks.validFrom);
            entry.validTo = static_cast<int>(marks.validTo);
        }
    }
}

std::unique_ptr<MtfTemplateList> CreateMtfTemplateListEntry(const SchemaData& baseline,
                                                            const MessageData& message,
                                                            const TemplateData& record) {
    auto entry = std::make_unique<MtfTemplateList>();
    entry->name = record.name.View();
    entry->description = record.description.View();
    entry->language = baseline.xmlLang.View();
    entry->enabled = message.enabled;
    entry->state = static_cast<int>(message.state);
    entry->catalogueName = baseline.standard.View();
    entry->custom = record.book != "shared";
    entry->type = record.type;
    entry->lastUsed = record.lastUsed;
    entry->useCount = record.usageCount;
    entry->id = {{std::string(baseline.zoroId), std::string(baseline.title), std::string(message.name)},
                 record.number};
    return entry;
}

}  // namespace Zireru4
