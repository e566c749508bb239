/*
 * Reads and writes settings through a plug-in's table of functions and remembers what it learns. A
 * read runs from the typed getters through Get and Fetch to the cache and, if nothing is known
 * there, on to the plug-in; a write goes to the plug-in first and into the cache after that.
 * Volatile settings exist in the cache alone. Keys are checked when they are made, and their
 * printed form is the index of the cache. What the plug-in lends, values and keys alike, is copied
 * and then handed back.
 */
#include <utility>
#include <vector>

#include "runtime/configuration.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Dunex {

namespace {

// The number of a scope is the index, so the order must follow ConfigScope.
constexpr const char* kScopeNames[] = {"Personal", "Shared", "Volatile"};

}  // namespace

ConfigKey::ConfigKey(ConfigScope scope, std::string path) : scope_(scope), path_(std::move(path)) {
    // Scopes also come from plug-ins, as numbers.
    const auto number = static_cast<std::size_t>(scope);
    // One comparison is enough: 3 is too large, and a negative scope turns into a huge unsigned
    // number. ToString relies on this check when it indexes the names.
    if (number >= std::size(kScopeNames)) {
        throw ZOLT::Exception(Here(), "Non-existing scope: " + std::to_string(static_cast<int>(scope)));
    }
}

ConfigKey::ConfigKey(const ConfigKey& parent, const std::string& name)
    : ConfigKey(parent.scope_, parent.path_ + "/" + name) {}

std::string ConfigKey::LeafName() const {
    // In Engine/DatabasePath the slash is at 6, so the name starts at 7. Without a slash, npos + 1
    // wraps around to 0.
    return path_.substr(path_.rfind('/') + 1);  // the whole path when it has no "/"
}

std::string ConfigKey::ToString() const {
    // The scope is part of the text, so equal paths in two scopes get separate entries in the
    // cache.
    return std::string(kScopeNames[static_cast<std::size_t>(scope_)]) + ":" + path_;
}

Config::Config(const DUNEX_CONFIG_MODULE_T& plugin, const std::string& options) : plugin_(plugin) {
    // The plug-in fills context_ here, and the later calls for keys and values pass it back.
    if (plugin_.open(options.c_str(), &Log_Write, &context_) != DUNEX_CONFIG_OK) {
        throw ZOLT::Exception(Here(), "Error initialising plugin");
    }
}

/// The key as plug-ins see it. Valid as long as key and fallback.
DUNEX_CONFIG_KEY_T Config::RecordOf(const ConfigKey& key, const Value& fallback) {
    DUNEX_CONFIG_KEY_T record = {};
    record.scope = static_cast<std::int32_t>(key.Scope());
    record.path = const_cast<char*>(key.Path().c_str());
    record.default_type = fallback.type;
    record.default_number = fallback.number;
    if (fallback.type == DUNEX_CONFIG_TEXT) record.default_text = const_cast<char*>(fallback.text.c_str());
    return record;
}

// --- Reading ---

int Config::GetInt(const ConfigKey& key, int fallback) {
    return Get(key, {DUNEX_CONFIG_NUMBER, fallback}).number;
}

bool Config::GetBool(const ConfigKey& key, bool fallback) {
    // Truth values are kept as numbers: anything but 0 reads as true, and the fallback travels as
    // 1 or 0.
    return GetInt(key, fallback) != 0;
}

std::string Config::GetString(const ConfigKey& key, const std::string& fallback) {
    return Get(key, {DUNEX_CONFIG_TEXT, 0, fallback}).text;
}

int Config::GetType(const ConfigKey& key) {
    const std::optional<Value> value = Fetch(key, {});
    if (!value) throw ZOLT::IOException(Here(), "Key does not exist: " + key.ToString());
    // Relies on NONE being the lowest number of a type and NODE the highest.
    if (value->type < DUNEX_CONFIG_NONE || value->type > DUNEX_CONFIG_NODE) {
        throw ZOLT::Exception(Here(), "Non-existing type: " + std::to_string(value->type));
    }
    return value->type;
}

/// A value of the type that the fallback has.
Config::Value Config::Get(const ConfigKey& key, const Value& fallback) {
    const std::optional<Value> value = Fetch(key, fallback);
    // The fallback stands in for a missing key only. A key that exists with another type throws,
    // whether the answer came from the cache or from the plug-in.
    if (value && value->type != fallback.type) {
        throw WrongTypeException(Here(), "Wrong type of key: " + key.ToString() + ", expected " +
                                             std::to_string(fallback.type) + ", but got " +
                                             std::to_string(value->type));
    }
    return value.value_or(fallback);
}

std::optional<Config::Value> Config::Fetch(const ConfigKey& key, const Value& fallback) {
    // An entry may hold no value. That also settles the question: the plug-in has already said
    // that the key is missing.
    if (const auto known = known_.find(key.ToString()); known != known_.end()) return known->second;
    if (key.Scope() == ConfigScope::Volatile) return std::nullopt;

    const std::optional<Value> value = AskPlugin(key, fallback);
    // Missing keys are remembered too, so repeated reads of an absent setting ask the plug-in
    // once. An answer holds until Set stores another or Delete drops it. Nodes and keys without a
    // value are asked for anew each time.
    const bool remember = !value || (value->type != DUNEX_CONFIG_NONE && value->type != DUNEX_CONFIG_NODE);
    if (remember) known_[key.ToString()] = value;
    return value;
}

std::optional<Config::Value> Config::AskPlugin(const ConfigKey& key, const Value& fallback) const {
    const DUNEX_CONFIG_KEY_T record = RecordOf(key, fallback);
    DUNEX_CONFIG_VALUE_T answer = {};
    const std::uint32_t status = plugin_.get(context_, &record, &answer);
    if (status == DUNEX_CONFIG_NOT_FOUND) return std::nullopt;
    if (status != DUNEX_CONFIG_OK) throw ZOLT::IOException(Here(), "Error reading value: " + key.ToString());

    Value value{answer.type};
    if (answer.type == DUNEX_CONFIG_NUMBER) value.number = answer.value.number;
    if (answer.type == DUNEX_CONFIG_TEXT && answer.value.text) value.text = answer.value.text;
    // The text belongs to the plug-in and must be copied before this call. A failed release does
    // not harm the copy, so it is logged and the read still succeeds.
    if (plugin_.release_value(context_, &answer) != DUNEX_CONFIG_OK) {
        Log_WriteAt(Here(), "warning: failed to destroy DLL allocated value");
    }
    return value;
}

// --- Writing ---

void Config::SetInt(const ConfigKey& key, int value) {
    Set(key, {DUNEX_CONFIG_NUMBER, value});
}

void Config::SetBool(const ConfigKey& key, bool value) {
    SetInt(key, value ? 1 : 0);
}

void Config::SetString(const ConfigKey& key, const std::string& value) {
    Set(key, {DUNEX_CONFIG_TEXT, 0, value});
}

void Config::SetNoValue(const ConfigKey& key) {
    Set(key, {DUNEX_CONFIG_NODE});
}

void Config::Set(const ConfigKey& key, const Value& value) {
    if (key.Scope() != ConfigScope::Volatile) {
        const DUNEX_CONFIG_KEY_T record = RecordOf(key, {});
        DUNEX_CONFIG_VALUE_T written = {};
        written.type = value.type;
        if (value.type == DUNEX_CONFIG_NUMBER) written.value.number = value.number;
        if (value.type == DUNEX_CONFIG_TEXT) written.value.text = value.text.c_str();
        if (plugin_.set(context_, &record, &written) != DUNEX_CONFIG_OK) {
            throw ZOLT::IOException(Here(), "Error writing value to: " + key.ToString());
        }
    }
    // A write that the plug-in refuses has thrown by now, so the cache never holds a value that
    // was not stored. Nodes are left out, as in Fetch.
    if (value.type != DUNEX_CONFIG_NODE) known_[key.ToString()] = value;
}

void Config::Delete(const ConfigKey& key) {
    if (key.Scope() == ConfigScope::Volatile) return;
    // GetType throws for a key that does not exist, so deleting a missing key is an error.
    // Children go first and take their own children along: for A/B/C the order is C, B, A.
    if (GetType(key) == DUNEX_CONFIG_NODE) DeleteChildren(key);

    const DUNEX_CONFIG_KEY_T record = RecordOf(key, {});
    if (plugin_.remove(context_, &record) != DUNEX_CONFIG_OK) {
        throw ZOLT::IOException(Here(), "Error deleting value: " + key.ToString());
    }
    // The entry is dropped, not marked as missing, so the next read asks the plug-in again.
    known_.erase(key.ToString());
}

void Config::DeleteChildren(const ConfigKey& key) {
    try {
        // The keys are gathered first, and the iterator ends with its loop, so nothing is deleted
        // while the plug-in is still iterating.
        std::vector<ConfigKey> children;
        for (ConfigIterator iterator = CreateIterator(key); iterator.Next();)
            children.push_back(iterator.GetKey());
        for (const ConfigKey& child : children) Delete(child);
    } catch (const ZOLT::Exception& cause) {
        // Each level of the recursion wraps the cause once more, so a failure deep in the tree
        // repeats this opening for each level above it.
        throw ZOLT::Exception(
            Here(), std::string("Configuration iterator produced an error: ") + cause.what(), cause);
    }
}

// --- The rest ---

bool Config::IsReadOnly(const ConfigKey& key) const {
    return key.Scope() != ConfigScope::Volatile && (AccessOf(key) & DUNEX_CONFIG_WRITABLE) == 0;
}

bool Config::Exists(const ConfigKey& key) const {
    // Fetch never remembers a missing Volatile key, so an entry means that the key was set.
    if (key.Scope() == ConfigScope::Volatile) return known_.contains(key.ToString());
    return (AccessOf(key) & DUNEX_CONFIG_EXISTS) != 0;
}

unsigned Config::AccessOf(const ConfigKey& key) const {
    const DUNEX_CONFIG_KEY_T record = RecordOf(key, {});
    unsigned access = 0;
    if (plugin_.access(context_, &record, &access) != DUNEX_CONFIG_OK) {
        throw ZOLT::IOException(Here(), "Error getting access information for: " + key.ToString());
    }
    return access;
}

ConfigIterator Config::CreateIterator(const ConfigKey& key) const {
    void* iterator = nullptr;
    // For a Volatile key the handle stays null, and Next then returns false at once. A key that
    // the plug-in does not find is no error either.
    if (key.Scope() != ConfigScope::Volatile) {
        const DUNEX_CONFIG_KEY_T record = RecordOf(key, {});
        const std::uint32_t status = plugin_.iterate(context_, &record, &iterator);
        if (status != DUNEX_CONFIG_OK && status != DUNEX_CONFIG_NOT_FOUND) {
            throw ZOLT::Exception(Here(), "Cannot create iterator for: " + key.ToString());
        }
    }
    return {plugin_, context_, iterator};
}

ConfigIterator::ConfigIterator(const DUNEX_CONFIG_MODULE_T& plugin, void* context, void* iterator)
    : plugin_(plugin), context_(context), iterator_(iterator, plugin.close_iterator) {}

bool ConfigIterator::Next() {
    key_.reset();
    if (!iterator_) return false;

    DUNEX_CONFIG_KEY_T record = {};
    const std::uint32_t status = plugin_.next(iterator_.get(), &record);
    if (status == DUNEX_CONFIG_END) {
        // Lets go of the plug-in's iterator as soon as it is exhausted. Later calls of Next stop
        // at the null test, and GetKey chooses its message by the same null.
        iterator_.reset();
        return false;
    }
    if (status != DUNEX_CONFIG_OK) throw ZOLT::Exception(Here(), "Error during call of next");

    const auto scope = static_cast<ConfigScope>(record.scope);
    // The path must be copied before the record goes back. The key is made only after the release,
    // because its constructor throws on an unknown scope and the record would then never be
    // returned.
    std::string path = record.path;
    if (plugin_.release_key(context_, &record) != DUNEX_CONFIG_OK) {
        Log_WriteAt(Here(), "warning: failed to destroy DLL allocated key");
    }
    key_.emplace(scope, std::move(path));
    return true;
}

bool ConfigIterator::HasChildren() const {
    bool answer = false;
    // The status is not looked at: an answer that the plug-in does not fill in stays false.
    if (iterator_) plugin_.has_children(iterator_.get(), &answer);
    return answer;
}

ConfigIterator ConfigIterator::GetChildren() const {
    if (!iterator_) throw ZOLT::Exception(Here(), "Error during call of GetChildren, invalid argument.");

    void* children = nullptr;
    if (plugin_.children(iterator_.get(), &children) != DUNEX_CONFIG_OK) {
        throw ZOLT::Exception(Here(), "Error during call of GetChildren");
    }
    if (!children) throw ZOLT::Exception(Here(), "Cannot create iterator.");
    return {plugin_, context_, children};
}

const ConfigKey& ConfigIterator::GetKey() const {
    if (key_) return *key_;
    throw ZOLT::PermissionException(Here(),
                                    iterator_ ? "Cannot call GetKey before Next have been called atleast once"
                                              : "Cannot call GetKey when end of iterator have been reached");
}

}  // namespace Dunex
