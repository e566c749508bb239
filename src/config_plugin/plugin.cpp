#include <cstdlib>
#include <cstring>
#include <exception>
#include <memory>
#include <new>
#include <set>
#include <stdexcept>
#include <string>

#include <sys/stat.h>

#include <dunex/config_plugin.h>

#include "settings_file.h"
#include "settings_folder.h"

// The functions that the engine finds in this library. Exceptions end here: as a line in the log and a
// status.

namespace {

constexpr std::uint32_t kFailed = 0x82010001u;

/// The open settings.
struct Context {
    SettingsFile personal;
    SettingsFile shared;
    LogFunction log;

    SettingsFile& FileOf(std::int32_t scope) {
        if (scope == DUNEX_CONFIG_PERSONAL) return personal;
        if (scope == DUNEX_CONFIG_SHARED) return shared;
        throw std::invalid_argument("there is no scope " + std::to_string(scope));
    }
};

template <class Step> std::uint32_t Guarded(LogFunction log, Step step) {
    try {
        return step();
    } catch (const std::exception& failure) {
        log("Settings: %s", failure.what());
        return kFailed;
    }
}

char* MallocCopy(const std::string& text) {
    char* const copy = ::strdup(text.c_str());
    if (!copy) throw std::bad_alloc();
    return copy;
}

// --- Keys below keys: "a/b" lies below "a", which needs no setting of its own ---

std::set<std::string> ChildrenOf(const Settings& settings, const std::string& path) {
    const std::string above = path + "/";
    std::set<std::string> children;
    for (auto next = settings.lower_bound(above); next != settings.end() && next->first.starts_with(above);
         ++next) {
        children.insert(next->first.substr(0, next->first.find('/', above.size())));
    }
    return children;
}

bool HasChildren(const Settings& settings, const std::string& path) {
    const std::string above = path + "/";
    const auto child = settings.lower_bound(above);
    return child != settings.end() && child->first.starts_with(above);
}

bool Exists(const Settings& settings, const std::string& path) {
    return settings.contains(path) || HasChildren(settings, path);
}

// --- Opening ---

std::uint32_t Open(const char* options, LogFunction log, void** context) {
    return Guarded(log, [&] {
        const std::filesystem::path folder = SettingsFolder(options);
        create_directories(folder.parent_path());
        ::mkdir(folder.c_str(), 0700);  // where that fails there is a folder, or making the files fails too

        auto opened = std::make_unique<Context>(Context{SettingsFile(folder / "personal.conf", log),
                                                        SettingsFile(folder / "shared.conf", log), log});
        for (SettingsFile* file : {&opened->personal, &opened->shared}) file->RemoveUnfinished();
        if (opened->shared.Read().empty()) opened->shared.Create(MakeEngineFolders(folder));
        *context = opened.release();
        return DUNEX_CONFIG_OK;
    });
}

std::uint32_t Close(void* context) {
    delete static_cast<Context*>(context);
    return DUNEX_CONFIG_OK;
}

// --- Single settings ---

std::uint32_t Set(void* context, const DUNEX_CONFIG_KEY_T* key, const DUNEX_CONFIG_VALUE_T* value) {
    auto& settings = *static_cast<Context*>(context);
    return Guarded(settings.log, [&] {
        Setting setting{value->type};
        if (value->type == DUNEX_CONFIG_NUMBER) setting.number = value->value.number;
        if (value->type == DUNEX_CONFIG_TEXT) setting.text = value->value.text;
        settings.FileOf(key->scope).Set(key->path, setting);
        return DUNEX_CONFIG_OK;
    });
}

std::uint32_t Remove(void* context, const DUNEX_CONFIG_KEY_T* key) {
    auto& settings = *static_cast<Context*>(context);
    return Guarded(settings.log, [&] {
        settings.FileOf(key->scope).Remove(key->path);
        return DUNEX_CONFIG_OK;
    });
}

std::uint32_t Get(void* context, const DUNEX_CONFIG_KEY_T* key, DUNEX_CONFIG_VALUE_T* value) {
    auto& opened = *static_cast<Context*>(context);
    return Guarded(opened.log, [&] {
        const Settings& settings = opened.FileOf(key->scope).Read();
        const auto found = settings.find(key->path);
        if (found == settings.end()) {
            value->type = DUNEX_CONFIG_NODE;
            return HasChildren(settings, key->path) ? DUNEX_CONFIG_OK : DUNEX_CONFIG_NOT_FOUND;
        }
        const Setting& setting = found->second;
        value->type = setting.type;
        if (setting.type == DUNEX_CONFIG_NUMBER) value->value.number = setting.number;
        if (setting.type == DUNEX_CONFIG_TEXT) value->value.text = MallocCopy(setting.text);
        return DUNEX_CONFIG_OK;
    });
}

std::uint32_t ReleaseValue(void*, DUNEX_CONFIG_VALUE_T* value) {
    if (value->type == DUNEX_CONFIG_TEXT) std::free(const_cast<char*>(value->value.text));
    *value = {};
    return DUNEX_CONFIG_OK;
}

std::uint32_t Access(void* context, const DUNEX_CONFIG_KEY_T* key, unsigned* access) {
    auto& opened = *static_cast<Context*>(context);
    return Guarded(opened.log, [&] {
        SettingsFile& file = opened.FileOf(key->scope);
        *access = 0;
        if (file.IsWritable()) *access |= DUNEX_CONFIG_WRITABLE;
        if (Exists(file.Read(), key->path)) *access |= DUNEX_CONFIG_EXISTS;
        return DUNEX_CONFIG_OK;
    });
}

// --- The keys below a key ---

/// Runs over the keys that were there when it was made.
struct Iterator {
    Context& context;
    std::int32_t scope;
    std::set<std::string> rest;
    std::string current = {};

    const Settings& Read() const { return context.FileOf(scope).Read(); }
};

std::uint32_t Iterate(void* context, const DUNEX_CONFIG_KEY_T* key, void** iterator) {
    auto& opened = *static_cast<Context*>(context);
    return Guarded(opened.log, [&] {
        const Settings& settings = opened.FileOf(key->scope).Read();
        if (!Exists(settings, key->path)) return DUNEX_CONFIG_NOT_FOUND;
        *iterator = new Iterator{opened, key->scope, ChildrenOf(settings, key->path)};
        return DUNEX_CONFIG_OK;
    });
}

std::uint32_t Next(void* iterator, DUNEX_CONFIG_KEY_T* key) {
    auto& keys = *static_cast<Iterator*>(iterator);
    return Guarded(keys.context.log, [&] {
        if (keys.rest.empty()) return DUNEX_CONFIG_END;
        keys.current = keys.rest.extract(keys.rest.begin()).value();
        *key = {};
        key->scope = keys.scope;
        key->path = MallocCopy(keys.current);
        return DUNEX_CONFIG_OK;
    });
}

std::uint32_t HasChildren(void* iterator, bool* answer) {
    const auto& keys = *static_cast<Iterator*>(iterator);
    return Guarded(keys.context.log, [&] {
        *answer = HasChildren(keys.Read(), keys.current);
        return DUNEX_CONFIG_OK;
    });
}

std::uint32_t Children(void* iterator, void** childIterator) {
    const auto& keys = *static_cast<Iterator*>(iterator);
    return Guarded(keys.context.log, [&] {
        *childIterator = new Iterator{keys.context, keys.scope, ChildrenOf(keys.Read(), keys.current)};
        return DUNEX_CONFIG_OK;
    });
}

std::uint32_t ReleaseKey(void*, DUNEX_CONFIG_KEY_T* key) {
    std::free(key->path);
    *key = {};
    return DUNEX_CONFIG_OK;
}

std::uint32_t CloseIterator(void* iterator) {
    delete static_cast<Iterator*>(iterator);
    return DUNEX_CONFIG_OK;
}

}  // namespace

const DUNEX_CONFIG_MODULE_T Dunex_Config_Module_V1 = {
    .open = Open,
    .close = Close,
    .set = Set,
    .remove = Remove,
    .get = Get,
    .release_value = ReleaseValue,
    .access = Access,
    .iterate = Iterate,
    .next = Next,
    .has_children = HasChildren,
    .children = Children,
    .release_key = ReleaseKey,
    .close_iterator = CloseIterator,
};
