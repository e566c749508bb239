#include "zireru4/import/appinfo.h"

#include <iterator>

namespace Zireru4 {

AppInfos::AppInfos(const XSD::Node& node) {
    if (node.annotation) appInfos_ = node.annotation->appInfos;
}

const std::string& AppInfos::First(std::string_view key) const {
    static const auto& none = *new std::string;
    for (const XSD::AppInfo& appInfo : appInfos_) {
        // Not find: that may answer any of several entries.
        const auto entry = appInfo.lower_bound(key);
        if (entry != appInfo.end() && entry->first == key) return entry->second;
    }
    return none;
}

std::string_view AppInfos::Last(std::string_view key, std::string_view otherwise) const {
    for (auto appInfo = appInfos_.rbegin(); appInfo != appInfos_.rend(); ++appInfo) {
        const auto [begin, end] = appInfo->equal_range(key);
        if (begin != end) return std::prev(end)->second;
    }
    return otherwise;
}

std::vector<AppInfos> AppInfos::OneByOne() const {
    std::vector<AppInfos> single;
    for (const XSD::AppInfo& appInfo : appInfos_) single.push_back(AppInfos(std::span(&appInfo, 1)));
    return single;
}

AppInfos AppInfos::OnlyFirst() const {
    return AppInfos(appInfos_.first(appInfos_.empty() ? 0 : 1));
}

std::vector<std::string> AppInfos::All(std::string_view key) const {
    std::vector<std::string> texts;
    for (const XSD::AppInfo& appInfo : appInfos_) {
        const auto [begin, end] = appInfo.equal_range(key);
        for (auto entry = begin; entry != end; ++entry) texts.push_back(entry->second);
    }
    return texts;
}

}  // namespace Zireru4
