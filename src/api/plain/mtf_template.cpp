#include <dunex/results.h>

#include "api/plain/ownership.h"

namespace Dunex::Engine {

MtfTemplate::MtfTemplate(const MtfTemplate& other)
    : message_(other.message_), flags_(other.flags_), settings_(other.settings_),
      customFile_(other.customFile_) {
    SetTree(other.tree_.get());
}

MtfNode* MtfTemplate::GetTree() const {
    return CopyTree(tree_.get(), CopyLines::Yes);
}

void MtfTemplate::SetTree(const MtfNode* tree) {
    tree_.reset(CopyTree(tree, CopyLines::Yes));
}

const MTF_TEMPLATE_SETTINGS_T* MtfTemplate::GetSettings() const {
    return settings_ ? *settings_ : nullptr;
}

void MtfTemplate::AddSettings(MTF_TEMPLATE_SETTINGS_T* settings) {
    Owned<MTF_TEMPLATE_SETTINGS_T> taken(settings);
    if (!taken) return;
    if (!settings_) {
        settings_ = {new MTF_TEMPLATE_SETTINGS_T*(nullptr), [](MTF_TEMPLATE_SETTINGS_T** first) {
                         ReleaseAll(*first);
                         delete first;
                     }};
    }

    MTF_TEMPLATE_SETTINGS_T** place = settings_.get();
    while (*place && (*place)->set_prod_no < taken->set_prod_no) place = &(*place)->next;
    MTF_TEMPLATE_SETTINGS_T* last = taken.get();
    while (last->next) last = last->next;
    last->next = *place;
    *place = taken.release();
}

}  // namespace Dunex::Engine
