#include "shared/templates/template_settings.h"

#include <algorithm>
#include <iterator>
#include <sstream>
#include <vector>

#include "api/tree/owned_tree.h"

namespace Shared {

namespace {

using Rows = std::vector<std::string>;

Rows Words(const std::string& text) {
    std::istringstream words(text);
    return Rows(std::istream_iterator<std::string>(words), {});
}

/// For each former row, counted from 1, the one that it has become: 0 for those that are gone. As many as
/// possible stay.
std::vector<std::uint32_t> FollowRows(const Rows& former, const Rows& now) {
    std::vector<std::vector<std::uint32_t>> staying(former.size() + 1,
                                                    std::vector<std::uint32_t>(now.size() + 1));
    for (std::size_t i = former.size(); i-- > 0;) {
        for (std::size_t j = now.size(); j-- > 0;) {
            staying[i][j] = former[i] == now[j] ? staying[i + 1][j + 1] + 1
                                                : std::max(staying[i + 1][j], staying[i][j + 1]);
        }
    }
    std::vector<std::uint32_t> rows(former.size() + 1);
    for (std::size_t i = 0, j = 0; i < former.size() && j < now.size();) {
        if (former[i] == now[j])
            rows[++i] = static_cast<std::uint32_t>(++j);
        else if (staying[i + 1][j] >= staying[i][j + 1])
            ++i;
        else
            ++j;
    }
    return rows;
}

}  // namespace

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

std::string RowsOf(const DefinitionIndex& message) {
    std::string rows;
    for (int row = 1; row <= message.RowCount(); ++row) {
        const IndexedSet* set = message.FindSet(row);
        rows += set->sfi;
        // Segments are known by the first set in them.
        for (int inside = row; set->segmentStart && inside < message.RowCount();) {
            set = message.FindSet(++inside);
            rows += set->sfi;
        }
        rows += ' ';
    }
    return rows;
}

Dunex::Engine::MtfTemplate WithSettingsMoved(const Dunex::Engine::MtfTemplate& content,
                                             const std::string& formerRows, const DefinitionIndex& message) {
    constexpr std::size_t kMostPairs = 10'000'000;  // all are compared, and a damaged file may say anything
    const Rows former = Words(formerRows), now = Words(RowsOf(message));
    if (former == now || former.size() * now.size() > kMostPairs) return content;

    Dunex::Engine::MtfTemplate moved;
    moved.SetMessage(content.GetMessage());
    moved.SetFlags(content.GetFlags());
    moved.SetCustomFile(content.GetCustomFile());
    moved.SetTree(Dunex::Engine::OwnedTree(content.GetTree()).get());
    const std::vector<std::uint32_t> rows = FollowRows(former, now);
    ListBuilder<MTF_TEMPLATE_SETTINGS_T> settings;
    for (const MTF_TEMPLATE_SETTINGS_T* set = content.GetSettings(); set; set = set->next) {
        const std::uint32_t row = set->set_prod_no < rows.size() ? rows[set->set_prod_no] : set->set_prod_no;
        if (row == 0 && set->set_prod_no != 0) continue;
        MTF_TEMPLATE_SETTINGS_T& copy = settings.Append();
        CopyContent(*set, copy);
        copy.set_prod_no = row;
    }
    moved.AddSettings(settings.Take());
    return moved;
}

}  // namespace Shared
