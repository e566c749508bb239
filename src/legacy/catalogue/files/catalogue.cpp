#include "legacy/catalogue/files/catalogue.h"

#include <ctime>
#include <utility>

#include <boost/filesystem/operations.hpp>

#include "legacy/catalogue/files/root_lock.h"
#include "legacy/templates/renewal.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "store/store_change.h"

namespace Legacy {
namespace {

using Store::MappedStore;

constexpr std::size_t kNewSettingsSize = 40'000;

/// Null when the store is missing, damaged or of another layout. Throws when it cannot be opened: what is in
/// the way may pass, and the store may be sound.
template <class Root> std::unique_ptr<MappedStore> OpenStore(const boost::filesystem::path& file) {
    auto store = MappedStore::Open<Root>(file, MappedStore::Access::Read);
    return store && store->template FindRoot<Root>() ? std::move(store) : nullptr;
}

/// Who may not read the settings gets his answers without them.
std::unique_ptr<MappedStore> OpenSettings(const boost::filesystem::path& file, bool isFirstTry) try {
    return OpenStore<Model::Settings>(file);
} catch (const ZOLT::PermissionException& failure) {
    if (isFirstTry) Log_WriteAt(Here(), "Cannot read the store %s: %s", file.c_str(), failure.what());
    return nullptr;
}

std::unique_ptr<MappedStore> NewSettings(const boost::filesystem::path& file) {
    if (boost::filesystem::exists(file))
        Log_WriteAt(Here(), "Begins anew, since it cannot be read: %s", file.c_str());
    auto store = MappedStore::Create<Model::Settings>(file.string() + ".new", kNewSettingsSize);
    store->MakeRoot<Model::Settings>();
    store->Publish(file);
    return store;
}

}  // namespace

std::shared_ptr<Catalogue> Catalogue::Open(const boost::filesystem::path& folder) {
    // In this order: an import puts the definitions in place before it renews the settings. So old
    // definitions never meet new settings, which would bring back for one answer what was set aside.
    auto settings = OpenSettings(folder / "settings.store", true);
    auto definitions = OpenStore<Model::Catalogue>(folder / "catalogue.store");
    if (!definitions) return nullptr;
    return std::make_shared<Catalogue>(std::move(definitions), std::move(settings));
}

Catalogue::Catalogue(std::unique_ptr<MappedStore> definitions, std::unique_ptr<MappedStore> settings)
    : definitions_(std::move(definitions)), settings_(std::move(settings)),
      root_(*definitions_->FindRoot<Model::Catalogue>()) {}

const Model::Settings* Catalogue::Settings() const {
    const auto* settings = settings_ ? settings_->FindRoot<Model::Settings>() : nullptr;
    return settings && settings->importId == root_.importId ? settings : nullptr;
}

const Model::MessageSettings& Catalogue::SettingsOf(const Model::Message& message) const {
    const Model::Settings* settings = Settings();
    const Model::SavedMessage* saved =
        settings ? settings->messages.FindExactly(message.id, message.className) : nullptr;
    // Each form of a message has its own, in the same order.
    for (std::size_t form = 0; saved && FindForm(message.id, message.className, form) != &message;)
        saved = settings->messages.FindExactly(message.id, message.className, ++form);
    return saved ? saved->settings : message.settings;
}

const Model::Message* Catalogue::FindMessage(std::string_view id, std::string_view className) const {
    const Model::Message* found = root_.messages.Find(id, className);
    if (!found) return nullptr;
    const auto fitness = [&](const Model::Message& form) {
        const Model::MessageSettings& settings = SettingsOf(form);
        return std::pair(Model::DatesCover(settings, std::time(nullptr)), settings.Is(RecordState::Active));
    };
    for (std::size_t number = 1; const auto* const form = FindForm(found->id, found->className, number);
         ++number) {
        if (fitness(*form) > fitness(*found)) found = form;
    }
    return found;
}

bool Catalogue::IsLatest() const {
    if (definitions_->IsLatest()) return true;
    // The file may tell another date each time.
    const auto named = OpenStore<Model::Catalogue>(definitions_->File());
    return named && named->FindRoot<Model::Catalogue>()->importId == root_.importId;
}

bool Catalogue::RefreshSettings() try {
    if (settings_ && !settings_->IsReplaced()) return false;
    const bool hadSettings = settings_ != nullptr;
    settings_ = OpenSettings(SettingsFile(), hadSettings);
    return hadSettings || settings_;
} catch (const std::exception&) {
    if (settings_) throw;
    return false;  // who works without them goes on, also while a network drive is away
}

bool Catalogue::EnsureSettings() {
    if (Settings()) return true;
    const RootLock lock(RootLock::For::Changes);
    RefreshSettings();
    if (Settings()) return true;
    if (!IsLatest()) return false;
    ChangeSettings([](Model::Settings&) { return 0; });
    return true;
}

int Catalogue::ChangeSettings(const std::function<int(Model::Settings&)>& work) {
    if (!settings_ || !settings_->IsLatest()) {
        auto latest = OpenStore<Model::Settings>(SettingsFile());  // throws: what is there stays
        settings_ = latest ? std::move(latest) : NewSettings(SettingsFile());
    }
    Store::StoreChange change(settings_);
    auto& settings = *settings_->FindRoot<Model::Settings>();
    if (settings.importId != root_.importId) RenewSettings(*this, settings);
    const int status = work(settings);
    if (status == 0) change.Commit(SettingsFile());
    return status;
}

void RenewSettings(const Catalogue& catalogue, Model::Settings& settings) {
    const Model::Catalogue& root = catalogue.Root();
    settings.importId = root.importId;
    settings.version = root.version;
    settings.name = root.name;
    settings.description = root.description;
    settings.messages.Clear();
    if (settings.nextTemplate == 1) RestoreTemplates(catalogue.Folder(), settings);
    AddDefaultTemplates(root, catalogue.Folder(), settings);
}

}  // namespace Legacy
