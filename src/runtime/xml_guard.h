#pragma once

#include <boost/filesystem/path.hpp>

/// While one lives, XML that this thread reads through libxml2 cannot load other documents: no external
/// entity, no DTD, nothing from the network. Other threads, and the host before and after, are not touched.
class XmlGuard {
public:
    XmlGuard();
    /// Admits files that lie directly in this folder.
    explicit XmlGuard(boost::filesystem::path folder);
    XmlGuard(const XmlGuard&) = delete;
    XmlGuard& operator=(const XmlGuard&) = delete;
    ~XmlGuard();

private:
    const XmlGuard* outer_;
    boost::filesystem::path folder_;
};
