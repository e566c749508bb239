#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "zireru4/import/xsd/nodes.h"

namespace Zireru4 {

/// What the authors of a standard say about a part of a schema beside the schema itself: texts by key, in one
/// or more appinfo elements. A key may occur again, in the same element or in another one, and every kind of
/// definition has its own rule for the text that counts:
///
///     AppInfos(type).First("FudName")                              the first one
///     AppInfos(set).Last("SetFormatName")                          the last one
///     for (const AppInfos& use : AppInfos(composite).OneByOne())   each appinfo element for itself
///         use.First("FudName");
///
/// Texts keep the blanks around them, which may belong to a value. Whoever looks for a word or a number trims
/// them.
///
/// The node must outlive its AppInfos.
class AppInfos {
public:
    explicit AppInfos(const XSD::Node& node);

    /// The first text of the first appinfo that has the key; empty when none has it.
    const std::string& First(std::string_view key) const;

    /// The last text of the last appinfo that has the key; `otherwise` when none has it.
    std::string_view Last(std::string_view key, std::string_view otherwise = {}) const;

    /// One entry for each appinfo; none without annotation.
    std::vector<AppInfos> OneByOne() const;

    /// Without all appinfos but the first.
    AppInfos OnlyFirst() const;

    /// All texts of a key, in the order of the schema.
    std::vector<std::string> All(std::string_view key) const;

private:
    explicit AppInfos(std::span<const XSD::AppInfo> appInfos) : appInfos_(appInfos) {}

    std::span<const XSD::AppInfo> appInfos_;
};

}  // namespace Zireru4
