#pragma once

#include <array>
#include <map>
#include <string>

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/help/topic.h"

namespace Legacy {

/// Takes finished pages: into a map, where they go by the name of their file, or into the folder of a
/// catalogue.
///
/// Messages share sets, and sets share fields. So two lists in the folder, "spHtml.tmp" and "fpHtml.tmp",
/// tell of which sets and fields there are pages already.
class PageStore {
public:
    using Pages = std::map<std::string, std::string>;

    /// `pages` is null for files.
    PageStore(const boost::filesystem::path& catalogueFolder, Pages* pages);

    /// Whether the page is there, or somebody has tried to write it. Messages get a new one each time.
    bool Has(const HelpTopic& topic) const;
    /// A page that cannot be written costs a line in the log.
    void Add(const HelpTopic& topic, const std::string& html);
    void SaveLists() const;

private:
    bool Write(const std::string& file, const std::string& html) const;

    const boost::filesystem::path folder_;
    Pages* const pages_;
    /// Keys of pages of sets, then of fields, and whether they could be written.
    std::array<std::map<std::string, bool>, 2> lists_;
};

}  // namespace Legacy
