#include "shared/templates/template_settings.h"

#include <algorithm>
#include <vector>

namespace Shared {

void AddInOrder(Dunex::Engine::MtfTemplate& content, MTF_TEMPLATE_SETTINGS_T* settings) {
    Owned<MTF_TEMPLATE_SETTINGS_T> owner(settings);
    std::vector<MTF_TEMPLATE_SETTINGS_T*> sets;
    for (MTF_TEMPLATE_SETTINGS_T* set = settings; set; set = set->next) sets.push_back(set);
    std::ranges::stable_sort(sets, {}, &MTF_TEMPLATE_SETTINGS_T::set_prod_no);

    owner.release();
    MTF_TEMPLATE_SETTINGS_T* first = nullptr;
    for (auto set = sets.rbegin(); set != sets.rend(); ++set) {
        (*set)->next = first;
        first = *set;
    }
    content.AddSettings(first);
}

}  // namespace Shared
