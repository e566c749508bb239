#include "legacy/catalogue/answers/lists.h"

#include <string>

#include <boost/make_shared.hpp>

#include "legacy/catalogue/files/frame.h"
#include "legacy/catalogue/files/open_catalogues.h"
#include "legacy/catalogue/files/removal.h"
#include "legacy/catalogue/files/root_folder.h"
#include "legacy/catalogue/files/root_lock.h"
#include "runtime/text_codec.h"

namespace Legacy {
namespace {

using Dunex::Engine::CatalogueList;
using Dunex::Engine::MtfMfmLmcList;
using Dunex::Engine::MtfMfmMessageTree;

Model::MessageSettings SettingsIn(const MtfMfmMessageTree& entry) {
    return {.state = static_cast<char>(entry.state),
            .prepare = static_cast<char>(entry.enabled),
            .startDate = static_cast<std::uint32_t>(entry.validFrom),
            .expiryDate = static_cast<std::uint32_t>(entry.validTo),
            .classification = entry.classification};
}

/// The texts of a catalogue that hosts may change.
struct CatalogueTexts {
    std::string_view name, version, description;
    bool operator==(const CatalogueTexts&) const = default;
};

CatalogueTexts TextsOf(const Catalogue& catalogue) {
    const Model::Catalogue& root = catalogue.Root();
    const Model::Settings* settings = catalogue.Settings();
    return settings ? CatalogueTexts{settings->name, settings->version, settings->description}
                    : CatalogueTexts{root.name, root.version, root.description};
}

/// Those messages of the entry that differ from what the catalogue has. The host may have got them before the
/// last import, which may have dropped some.
std::vector<const MtfMfmMessageTree*> ChangedMessages(const Catalogue& catalogue,
                                                      const MtfMfmLmcList& entry) {
    std::vector<const MtfMfmMessageTree*> changed;
    for (const auto& message : entry.messages) {
        if (!message) continue;
        const auto* known = catalogue.Root().messages.FindExactly(message->mtfId, message->className);
        if (known && catalogue.SettingsOf(*known) != SettingsIn(*message)) changed.push_back(message.get());
    }
    return changed;
}

void Save(const std::vector<const MtfMfmMessageTree*>& messages, Model::Settings& settings) {
    for (const MtfMfmMessageTree* message : messages) {
        Model::SavedMessage* saved = settings.messages.FindExactly(message->mtfId, message->className);
        if (!saved) saved = &settings.messages.Add(message->mtfId, message->className);
        saved->settings = SettingsIn(*message);
    }
}

void SaveState(const Path& folder, CatalogueState state) {
    const auto present = ReadCatalogueVersion(folder);
    if (present && present->state == state) return;
    const RootLock lock(RootLock::For::Changes);
    WriteCatalogueState(folder, state);
}

int SaveCatalogue(const MtfMfmLmcList& entry) {
    constexpr char kOperation[] = "mtfss_SaveAllZoroList";
    const CatalogueTexts texts{entry.name, entry.version, entry.description};
    bool differs = false;
    const int status = WithCatalogue(kOperation, entry.zoroId, [&](const Catalogue& catalogue) {
        SaveState(catalogue.Folder(), static_cast<CatalogueState>(entry.state));
        differs = TextsOf(catalogue) != texts || !ChangedMessages(catalogue, entry).empty();
        return 0;
    });
    if (status != 0 || !differs) return status;
    return ChangeSettings(kOperation, entry.zoroId,
                          [&](const Catalogue& catalogue, Model::Settings& settings) {
                              settings.name = texts.name;
                              settings.version = texts.version;
                              settings.description = texts.description;
                              Save(ChangedMessages(catalogue, entry), settings);
                              return 0;
                          });
}

}  // namespace

boost::shared_ptr<MtfMfmLmcList> DescribeCatalogue(const Catalogue& catalogue, int state) {
    auto entry = boost::make_shared<MtfMfmLmcList>();
    const CatalogueTexts texts = TextsOf(catalogue);
    entry->zoroId = catalogue.Root().id.View();
    entry->name = texts.name;
    entry->version = texts.version;
    entry->description = texts.description;
    entry->state = static_cast<char>(state == 0 ? 1 : state);
    for (const auto& message : catalogue.Root().messages.all) {
        const Model::MessageSettings& settings = catalogue.SettingsOf(*message);
        auto listed = boost::make_shared<MtfMfmMessageTree>();
        listed->className = message->className;
        listed->mtfId = message->id;
        listed->state = settings.state;
        listed->enabled = settings.prepare;
        listed->validFrom = static_cast<int>(settings.startDate);
        listed->validTo = static_cast<int>(settings.expiryDate);
        listed->classification = settings.classification;
        entry->messages.push_back(listed);
    }
    return entry;
}

CatalogueList DescribeCatalogues() {
    CatalogueList list;
    for (const auto& listed : ListReadableCatalogues()) {
        if (listed.state == CatalogueState::Waiting) continue;
        WithCatalogue("mtfss_GetAllZoroList", listed.id, [&](const Catalogue& catalogue) {
            list.push_back(DescribeCatalogue(catalogue, static_cast<int>(listed.state)));
            return 0;
        });
    }
    return list;
}

int SaveCatalogues(const CatalogueList& catalogues) {
    int result = 0;
    for (const auto& entry : catalogues) {
        const int status = entry ? SaveCatalogue(*entry) : 0;
        if (status != 0 && status != CannotOpenCatalogue::kMissing) result = -1;
    }
    return RemoveDeletedCatalogues() ? result : -1;
}

Owned<TEXT_LIST_T> ListAvailableCatalogues() {
    ListBuilder<TEXT_LIST_T> list;
    for (const auto& [id, state] : ListReadableCatalogues()) {
        if (state == CatalogueState::Available) list.Append().text = NewText(id);
    }
    return Owned<TEXT_LIST_T>(list.Take());
}

Owned<MTF_MESSAGE_LIST_T> ListValidMessages(const Catalogue& catalogue) {
    ListBuilder<MTF_MESSAGE_LIST_T> list;
    for (const auto& message : catalogue.Root().messages.all) {
        const Model::MessageSettings& settings = catalogue.SettingsOf(*message);
        if (!Model::IsValidNow(settings)) continue;
        MTF_MESSAGE_LIST_T& listed = list.Append();
        CopyText(listed.mtf_id, message->id);
        CopyText(listed.class_name, message->className);
        listed.name = NewTextOrNull(message->name);
        listed.state = settings.prepare == 'Y' || settings.prepare == 'y' ? 'Y' : 'N';
    }
    return Owned<MTF_MESSAGE_LIST_T>(list.Take());
}

}  // namespace Legacy
