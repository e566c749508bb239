/*
 * Keeps settings in a plug-in and answers repeated reads from its own caches. Reads of values and
 * types go through Fetch, which looks in the cache of the key's scope before it asks the plug-in;
 * FetchOfType adds the check of the type, and the default that the key carries fills in for a
 * missing setting. Writes must succeed in the plug-in before they reach the cache. Volatile keys
 * never get to the plug-in. Its failures come out as ZOLT exceptions, except for failed releases,
 * which are only logged.
 */
#include "runtime/config_impl.h"

#include <vector>

#include <boost/make_shared.hpp>

#include "runtime/config_iterator.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Dunex {

namespace {

/// The key as plug-ins see it. Valid as long as the key.
DUNEX_CONFIG_KEY_T RecordOf(const ConfigKey& key) {
    DUNEX_CONFIG_KEY_T record = {};
    record.scope = static_cast<std::int32_t>(key.Scope());
    record.path = const_cast<char*>(key.Path().c_str());
    // A default is a number, a text or neither; in the last case the members for it stay zero.
    if (const int* const number = std::get_if<int>(&key.GetDefault())) {
        record.default_type = DUNEX_CONFIG_NUMBER;
        record.default_number = *number;
    }
    if (const std::string* const text = std::get_if<std::string>(&key.GetDefault())) {
        record.default_type = DUNEX_CONFIG_TEXT;
        record.default_text = const_cast<char*>(text->c_str());
    }
    return record;
}

/// A value that the plug-in has filled and takes back.
class LentValue {
public:
    LentValue(const DUNEX_CONFIG_MODULE_T& plugin, void* context, DUNEX_CONFIG_VALUE_T& value)
        : plugin_(plugin), context_(context), value_(value) {}
    // A copy would give the same value back twice.
    LentValue(const LentValue&) = delete;
    LentValue& operator=(const LentValue&) = delete;
    ~LentValue() {
        // Runs in a destructor, which must not throw, so a failure is only logged.
        if (plugin_.release_value(context_, &value_) != DUNEX_CONFIG_OK) {
            Log_WriteAt(Here(), "warning: failed to destroy DLL allocated value");
        }
    }

private:
    const DUNEX_CONFIG_MODULE_T& plugin_;
    void* const context_;
    DUNEX_CONFIG_VALUE_T& value_;
};

}  // namespace

ConfigImpl::ConfigImpl(const DUNEX_CONFIG_MODULE_T& plugin, const std::string& options) : plugin_(plugin) {
    if (plugin_.open(options.c_str(), &Log_Write, &context_) != DUNEX_CONFIG_OK) {
        throw ZOLT::Exception(Here(), "Error initialising plugin");
    }
}

// --- Reading ---

int ConfigImpl::GetInt(const ConfigKey& key, bool throwIfMissing) {
    const std::optional<Value> value = FetchOfType(key, DUNEX_CONFIG_NUMBER, throwIfMissing);
    if (value) return value->number;
    // Reached only when the key is missing. A default of the other kind does not count: a key with
    // a text as default gives 0.
    const int* const number = std::get_if<int>(&key.GetDefault());
    return number ? *number : 0;
}

bool ConfigImpl::GetBool(const ConfigKey& key, bool throwIfMissing) {
    return GetInt(key, throwIfMissing) != 0;
}

std::string ConfigImpl::GetString(const ConfigKey& key, bool throwIfMissing) {
    const std::optional<Value> value = FetchOfType(key, DUNEX_CONFIG_TEXT, throwIfMissing);
    if (value) return value->text;
    // A number as default is not converted; the result is then an empty text.
    const std::string* const text = std::get_if<std::string>(&key.GetDefault());
    return text ? *text : std::string();
}

int ConfigImpl::GetType(const ConfigKey& key) {
    const std::optional<Value> value = Fetch(key);
    if (!value) throw ZOLT::IOException(Here(), "Key does not exist: " + key.ToString());
    if (value->type < DUNEX_CONFIG_NONE || value->type > DUNEX_CONFIG_NODE) {
        throw ZOLT::Exception(Here(), "Non-existing type: " + std::to_string(value->type));
    }
    return value->type;
}

std::optional<ConfigImpl::Value> ConfigImpl::FetchOfType(const ConfigKey& key, int type,
                                                         bool throwIfMissing) {
    std::optional<Value> value = Fetch(key);
    // The flag decides about missing keys alone. A value of another type throws below in either
    // case, so a text read by GetInt never turns silently into the default.
    if (!value && throwIfMissing) {
        throw ZOLT::NotFoundException(Here(), "Key does not exist: " + key.ToString());
    }
    if (value && value->type != type) {
        throw WrongTypeException(Here(), "Wrong type of key: " + key.ToString() + ", expected " +
                                             std::to_string(type) + ", but got " +
                                             std::to_string(value->type));
    }
    return value;
}

std::optional<ConfigImpl::Value> ConfigImpl::Fetch(const ConfigKey& key) {
    Cache& cache = CacheOf(key);
    // An entry without a value counts as known: it records that the plug-in does not have the key.
    if (const auto known = cache.find(key.Path()); known != cache.end()) return known->second;
    if (key.Scope() == ConfigScope::Volatile) return std::nullopt;

    const std::optional<Value> value = AskPlugin(key);
    // A missing key is worth remembering, since it spares the plug-in the next question; the
    // default is not stored with it, so each caller still gets the one of its own key. Nodes and
    // keys without a value are not cached.
    const bool remember = !value || (value->type != DUNEX_CONFIG_NONE && value->type != DUNEX_CONFIG_NODE);
    if (remember) cache[key.Path()] = value;
    return value;
}

std::optional<ConfigImpl::Value> ConfigImpl::AskPlugin(const ConfigKey& key) const {
    const DUNEX_CONFIG_KEY_T record = RecordOf(key);
    DUNEX_CONFIG_VALUE_T answer = {};
    const std::uint32_t status = plugin_.get(context_, &record, &answer);
    if (status == DUNEX_CONFIG_NOT_FOUND) return std::nullopt;
    if (status != DUNEX_CONFIG_OK) throw ZOLT::IOException(Here(), "Error reading value: " + key.ToString());

    // Made after the checks of the status, so only a successful answer is given back, and before
    // the copying, so that it is given back even if copying the text throws. The result is
    // complete before the destructor runs.
    const LentValue lent(plugin_, context_, answer);
    Value value{answer.type};
    if (answer.type == DUNEX_CONFIG_NUMBER) value.number = answer.value.number;
    if (answer.type == DUNEX_CONFIG_TEXT && answer.value.text) value.text = answer.value.text;
    return value;
}

// --- Writing ---

void ConfigImpl::SetInt(const ConfigKey& key, int value) {
    Write(key, {DUNEX_CONFIG_NUMBER, value});
}

void ConfigImpl::SetBool(const ConfigKey& key, bool value) {
    SetInt(key, value ? 1 : 0);
}

void ConfigImpl::SetString(const ConfigKey& key, const std::string& value) {
    Write(key, {DUNEX_CONFIG_TEXT, 0, value});
}

void ConfigImpl::SetNoValue(const ConfigKey& key) {
    Write(key, {DUNEX_CONFIG_NODE});
}

void ConfigImpl::Write(const ConfigKey& key, const Value& value) {
    if (key.Scope() != ConfigScope::Volatile) {
        const DUNEX_CONFIG_KEY_T record = RecordOf(key);
        DUNEX_CONFIG_VALUE_T written = {};
        written.type = value.type;
        if (value.type == DUNEX_CONFIG_NUMBER) written.value.number = value.number;
        if (value.type == DUNEX_CONFIG_TEXT) written.value.text = value.text.c_str();
        if (plugin_.set(context_, &record, &written) != DUNEX_CONFIG_OK) {
            throw ZOLT::IOException(Here(), "Error writing value to: " + key.ToString());
        }
    }
    // Comes after the plug-in has accepted the value. If it refuses, the exception leaves the
    // cache as it was.
    if (value.type != DUNEX_CONFIG_NODE) CacheOf(key)[key.Path()] = value;
}

void ConfigImpl::Delete(const ConfigKey& key) {
    if (key.Scope() == ConfigScope::Volatile) return;
    // The type decides whether there are children to remove first. Finding it out throws when the
    // key does not exist.
    if (GetType(key) == DUNEX_CONFIG_NODE) DeleteChildren(key);

    const DUNEX_CONFIG_KEY_T record = RecordOf(key);
    if (plugin_.remove(context_, &record) != DUNEX_CONFIG_OK) {
        throw ZOLT::IOException(Here(), "Error deleting value: " + key.ToString());
    }
    // Without this, reads would go on finding the deleted value in the cache. Children have
    // dropped their own entries in their own calls of Delete.
    CacheOf(key).erase(key.Path());
}

void ConfigImpl::DeleteChildren(const ConfigKey& key) {
    try {
        // GetKey returns a reference that the following Next makes invalid, so the keys are copied
        // here. The iterator is closed at the end of its loop, before the first deletion.
        std::vector<ConfigKey> children;
        for (const auto iterator = CreateIterator(key); iterator->Next();)
            children.push_back(iterator->GetKey());
        for (const ConfigKey& child : children) Delete(child);
    } catch (const ZOLT::Exception& cause) {
        // An error from two levels down passes here twice and carries the opening words twice.
        throw ZOLT::Exception(
            Here(), std::string("Configuration iterator produced an error: ") + cause.what(), cause);
    }
}

// --- The rest ---

bool ConfigImpl::IsReadOnly(const ConfigKey& key) {
    // Volatile keys can always be written. For others the plug-in is asked on each call, as access
    // bits are not cached.
    return key.Scope() != ConfigScope::Volatile && (AccessOf(key) & DUNEX_CONFIG_WRITABLE) == 0;
}

bool ConfigImpl::Exists(const ConfigKey& key) {
    // Only Write makes entries for Volatile keys, so finding one means that the key was set.
    if (key.Scope() == ConfigScope::Volatile) return CacheOf(key).contains(key.Path());
    return (AccessOf(key) & DUNEX_CONFIG_EXISTS) != 0;
}

unsigned ConfigImpl::AccessOf(const ConfigKey& key) const {
    const DUNEX_CONFIG_KEY_T record = RecordOf(key);
    unsigned access = 0;
    if (plugin_.access(context_, &record, &access) != DUNEX_CONFIG_OK) {
        throw ZOLT::IOException(Here(), "Error getting access information for: " + key.ToString());
    }
    return access;
}

boost::shared_ptr<ConfigIterator> ConfigImpl::CreateIterator(const ConfigKey& key) {
    if (key.Scope() == ConfigScope::Volatile) {
        // A null handle makes an iterator that is at its end from the start, so callers need no
        // special case for Volatile keys.
        return boost::make_shared<ConfigIteratorImpl>(plugin_, context_, nullptr);
    }
    const DUNEX_CONFIG_KEY_T record = RecordOf(key);
    void* iterator = nullptr;
    const std::uint32_t status = plugin_.iterate(context_, &record, &iterator);
    // A key that the plug-in does not find is not an error here, unlike in GetType.
    if (status != DUNEX_CONFIG_OK && status != DUNEX_CONFIG_NOT_FOUND) {
        throw ZOLT::Exception(Here(), "Cannot create iterator for: " + key.ToString());
    }
    return boost::make_shared<ConfigIteratorImpl>(plugin_, context_, iterator);
}

ConfigImpl::Cache& ConfigImpl::CacheOf(const ConfigKey& key) {
    // The index stays within the three caches because the constructor of ConfigKey refuses other
    // scopes. Paths alone are enough as keys within one cache.
    return caches_[static_cast<std::size_t>(key.Scope())];
}

}  // namespace Dunex
