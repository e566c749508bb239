#pragma once

#include <optional>

#include "runtime/configuration.h"

namespace Dunex {

/// Runs over the keys below a key, as the plug-in delivers them.
class ConfigIteratorImpl final : public ConfigIterator {
public:
    /// Closes the plug-in's iterator at the end. Null iterates over nothing.
    ConfigIteratorImpl(const DUNEX_CONFIG_MODULE_T& plugin, void* context, void* iterator);
    ConfigIteratorImpl(const ConfigIteratorImpl&) = delete;
    ConfigIteratorImpl& operator=(const ConfigIteratorImpl&) = delete;
    ~ConfigIteratorImpl() override;

    bool Next() override;
    bool HasChildren() override;
    boost::shared_ptr<ConfigIterator> GetChildren() override;
    const ConfigKey& GetKey() const override;

private:
    void ReleaseRecord();

    const DUNEX_CONFIG_MODULE_T& plugin_;
    void* const context_;
    void* const iterator_;
    bool started_ = false;
    bool atEnd_ = false;
    bool holdsRecord_ = false;
    DUNEX_CONFIG_KEY_T record_ = {};  // belongs to the plug-in
    std::optional<ConfigKey> key_;    // made from record_
};

}  // namespace Dunex
