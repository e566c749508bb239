#include "legacy/catalogue/answers/lists.h"

#include <set>
#include <string>
#include <utility>
#include <vector>

#include <boost/make_shared.hpp>

#include "legacy/catalogue/answers/identification.h"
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

/// The form of a message that an entry is about: hosts name none. Most leave the dates alone, and list the
/// forms in their order. Null when the catalogue does not have the message, or no form that is not `taken`.
const Model::Message* FindFormOf(const Catalogue& catalogue, const MtfMfmMessageTree& entry,
                                 const std::set<const Model::Message*>& taken) {
    const Model::MessageSettings wanted = SettingsIn(entry);
    const Model::Message* first = nullptr;
    for (std::size_t number = 0;
         const auto* const form = catalogue.FindForm(entry.mtfId, entry.className, number); ++number) {
        if (taken.contains(form)) continue;
        const Model::MessageSettings& settings = catalogue.SettingsOf(*form);
        if (settings.startDate == wanted.startDate && settings.expiryDate == wanted.expiryDate) return form;
        if (!first) first = form;
    }
    return first;
}

using Changes = std::vector<std::pair<const Model::Message*, Model::MessageSettings>>;

/// What the entry wants otherwise than the catalogue has it. The host may have got its messages before the
/// last import, which may have dropped some.
Changes ChangesIn(const MtfMfmLmcList& entry, const Catalogue& catalogue) {
    Changes changes;
    std::set<const Model::Message*> taken;
    for (const auto& message : entry.messages) {
        const Model::Message* const form = message ? FindFormOf(catalogue, *message, taken) : nullptr;
        if (!form) continue;
        taken.insert(form);
        if (catalogue.SettingsOf(*form) != SettingsIn(*message))
            changes.emplace_back(form, SettingsIn(*message));
    }
    return changes;
}

void Save(const Changes& changes, const Catalogue& catalogue, Model::Settings& settings) {
    for (const auto& [changed, wanted] : changes) {
        for (std::size_t number = 0;; ++number) {
            const Model::Message& form = *catalogue.FindForm(changed->id, changed->className, number);
            Model::SavedMessage* saved = settings.messages.FindExactly(form.id, form.className, number);
            if (!saved) {
                saved = &settings.messages.Add(form.id, form.className);
                saved->settings = form.settings;
            }
            if (&form != changed) continue;
            saved->settings = wanted;
            break;
        }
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
        differs = TextsOf(catalogue) != texts || !ChangesIn(entry, catalogue).empty();
        return 0;
    });
    if (status != 0 || !differs) return status;
    return ChangeSettings(kOperation, entry.zoroId,
                          [&](const Catalogue& catalogue, Model::Settings& settings) {
                              settings.name = texts.name;
                              settings.version = texts.version;
                              settings.description = texts.description;
                              Save(ChangesIn(entry, catalogue), catalogue, settings);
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
        if (!IsCurrent(catalogue, *message)) continue;
        MTF_MESSAGE_LIST_T& listed = list.Append();
        CopyText(listed.mtf_id, message->id);
        CopyText(listed.class_name, message->className);
        listed.name = NewTextOrNull(message->name);
        listed.state = settings.prepare == 'Y' || settings.prepare == 'y' ? 'Y' : 'N';
    }
    return Owned<MTF_MESSAGE_LIST_T>(list.Take());
}

}  // namespace Legacy
