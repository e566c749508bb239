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

struct ListedMessage {
    std::string_view id, className, name;
    const Model::MessageSettings& settings;
};

/// In the order of the mission file; what hosts have added comes last, and has no name.
template <class Use> void ForEachMessage(const Catalogue& catalogue, Use&& use) {
    const auto& messages = catalogue.Root().messages;
    for (const auto& message : messages.all) {
        use(ListedMessage{message->id, message->className, message->name, catalogue.SettingsOf(*message)});
    }
    const Model::Settings* settings = catalogue.Settings();
    if (!settings) return;
    for (const auto& saved : settings->messages.all) {
        if (!messages.FindExactly(saved->id, saved->className)) {
            use(ListedMessage{saved->id, saved->className, {}, saved->settings});
        }
    }
}

/// Null for a message that the catalogue does not know.
const Model::MessageSettings* FindSettings(const Catalogue& catalogue, std::string_view id,
                                           std::string_view className) {
    if (const auto* message = catalogue.Root().messages.FindExactly(id, className)) {
        return &catalogue.SettingsOf(*message);
    }
    const Model::Settings* settings = catalogue.Settings();
    const auto* saved = settings ? settings->messages.FindExactly(id, className) : nullptr;
    return saved ? &saved->settings : nullptr;
}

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

/// Those messages of the entry that differ from what the catalogue has.
std::vector<const MtfMfmMessageTree*> ChangedMessages(const Catalogue& catalogue,
                                                      const MtfMfmLmcList& entry) {
    std::vector<const MtfMfmMessageTree*> changed;
    for (const auto& message : entry.messages) {
        const auto* present = message ? FindSettings(catalogue, message->mtfId, message->className) : nullptr;
        if (message && (!present || *present != SettingsIn(*message))) changed.push_back(message.get());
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
    ForEachMessage(catalogue, [&](const ListedMessage& listed) {
        auto message = boost::make_shared<MtfMfmMessageTree>();
        message->className = listed.className;
        message->mtfId = listed.id;
        message->state = listed.settings.state;
        message->enabled = listed.settings.prepare;
        message->validFrom = static_cast<int>(listed.settings.startDate);
        message->validTo = static_cast<int>(listed.settings.expiryDate);
        message->classification = listed.settings.classification;
        entry->messages.push_back(message);
    });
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
    ForEachMessage(catalogue, [&](const ListedMessage& listed) {
        if (!Model::IsValidNow(listed.settings)) return;
        MTF_MESSAGE_LIST_T& message = list.Append();
        CopyText(message.mtf_id, listed.id);
        CopyText(message.class_name, listed.className);
        message.name = NewTextOrNull(listed.name);
        const char prepare = listed.settings.prepare;
        message.state = prepare == 'Y' || prepare == 'y' ? 'Y' : 'N';
    });
    return Owned<MTF_MESSAGE_LIST_T>(list.Take());
}

}  // namespace Legacy
