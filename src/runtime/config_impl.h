#pragma once

#include <map>
#include <optional>
#include <string>

#include "runtime/configuration.h"

namespace Dunex {

/// The settings that a plug-in keeps, behind a cache. Volatile settings live in the cache alone.
class ConfigImpl final : public Config {
public:
    /// Opens the plug-in's settings, which nobody closes: hosts may call until their very end. Throws
    /// ZOLT::Exception. The plug-in must outlive the object.
    ConfigImpl(const DUNEX_CONFIG_MODULE_T& plugin, const std::string& options);

    void SetInt(const ConfigKey& key, int value) override;
    void SetBool(const ConfigKey& key, bool value) override;
    void SetString(const ConfigKey& key, const std::string& value) override;
    void SetNoValue(const ConfigKey& key) override;
    void Delete(const ConfigKey& key) override;
    int GetInt(const ConfigKey& key, bool throwIfMissing) override;
    bool GetBool(const ConfigKey& key, bool throwIfMissing) override;
    std::string GetString(const ConfigKey& key, bool throwIfMissing) override;
    int GetType(const ConfigKey& key) override;
    bool IsReadOnly(const ConfigKey& key) override;
    bool Exists(const ConfigKey& key) override;
    boost::shared_ptr<ConfigIterator> CreateIterator(const ConfigKey& key) override;

private:
    struct Value {
        int type;
        int number = 0;
        std::string text = {};
    };
    using Cache = std::map<std::string, std::optional<Value>>;  // by path; no value: the key is missing

    Cache& CacheOf(const ConfigKey& key);
    std::optional<Value> Fetch(const ConfigKey& key);
    std::optional<Value> FetchOfType(const ConfigKey& key, int type, bool throwIfMissing);
    std::optional<Value> AskPlugin(const ConfigKey& key) const;
    unsigned AccessOf(const ConfigKey& key) const;
    void Write(const ConfigKey& key, const Value& value);
    void DeleteChildren(const ConfigKey& key);

    const DUNEX_CONFIG_MODULE_T& plugin_;
    void* context_ = nullptr;
    Cache caches_[3];  // one for each scope
};

}  // namespace Dunex
