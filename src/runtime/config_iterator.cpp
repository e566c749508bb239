/*
 * Walks over a plug-in's keys one at a time: Next fetches a record, makes a ConfigKey from it and
 * keeps both until the following Next or the destructor. Next must be called before GetKey.
 */
#include "runtime/config_iterator.h"

#include <boost/make_shared.hpp>

#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Dunex {

ConfigIteratorImpl::ConfigIteratorImpl(const DUNEX_CONFIG_MODULE_T& plugin, void* context, void* iterator)
    : plugin_(plugin), context_(context), iterator_(iterator) {}

ConfigIteratorImpl::~ConfigIteratorImpl() {
    // The last record goes back before the iterator that delivered it is closed.
    ReleaseRecord();
    if (iterator_) plugin_.close_iterator(iterator_);
}

bool ConfigIteratorImpl::Next() {
    // Set even when nothing follows, so that GetKey can tell an iterator that was never moved from
    // one at its end.
    started_ = true;
    ReleaseRecord();
    if (!iterator_) atEnd_ = true;
    if (atEnd_) return false;

    const std::uint32_t status = plugin_.next(iterator_, &record_);
    // Once set, this stays, and the plug-in is not asked again after its end.
    atEnd_ = status == DUNEX_CONFIG_END;
    if (atEnd_) return false;
    if (status != DUNEX_CONFIG_OK) throw ZOLT::Exception(Here(), "Error during call of next");
    // Must come before the key is made: its constructor throws on an unknown scope, and the record
    // still has to go back.
    holdsRecord_ = true;
    key_.emplace(static_cast<ConfigScope>(record_.scope), record_.path);
    return true;
}

void ConfigIteratorImpl::ReleaseRecord() {
    // Ends the life of the key that GetKey refers to.
    key_.reset();
    if (!holdsRecord_) return;
    // Cleared before the call, so a release that fails is not tried a second time.
    holdsRecord_ = false;
    if (plugin_.release_key(context_, &record_) != DUNEX_CONFIG_OK) {
        Log_WriteAt(Here(), "warning: failed to destroy DLL allocated key");
    }
}

bool ConfigIteratorImpl::HasChildren() {
    bool answer = false;
    if (iterator_) plugin_.has_children(iterator_, &answer);
    return answer;
}

boost::shared_ptr<ConfigIterator> ConfigIteratorImpl::GetChildren() {
    if (!iterator_) throw ZOLT::Exception(Here(), "Error during call of GetChildren, invalid argument.");

    void* children = nullptr;
    if (plugin_.children(iterator_, &children) != DUNEX_CONFIG_OK) {
        throw ZOLT::Exception(Here(), "Error during call of GetChildren");
    }
    if (!children) throw ZOLT::Exception(Here(), "Cannot create iterator.");
    // The new object owns the handle of the children and closes it independently of this one.
    return boost::make_shared<ConfigIteratorImpl>(plugin_, context_, children);
}

const ConfigKey& ConfigIteratorImpl::GetKey() const {
    if (!started_) {
        throw ZOLT::PermissionException(Here(),
                                        "Cannot call GetKey before Next have been called atleast once");
    }
    if (!key_) {
        throw ZOLT::PermissionException(Here(), "Cannot call GetKey when end of iterator have been reached");
    }
    return *key_;
}

}  // namespace Dunex
