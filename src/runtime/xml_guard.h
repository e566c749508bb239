#pragma once

#include <utility>

#include <boost/filesystem/path.hpp>
#include <libxml/globals.h>

/// While one lives, XML that this thread reads through libxml2 cannot load other documents: no external
/// entity, no DTD, nothing from the network. A refused document counts as empty, and the reading goes on.
/// Other threads, and the host before and after, are not touched. Of several guards the innermost decides.
class XmlGuard {
public:
    XmlGuard();
    /// Admits files that lie directly in this folder. A link to a file elsewhere is not admitted.
    explicit XmlGuard(const boost::filesystem::path& folder);
    XmlGuard(const XmlGuard&) = delete;
    XmlGuard& operator=(const XmlGuard&) = delete;
    ~XmlGuard();

private:
    boost::filesystem::path folder_;        // empty: nothing is admitted
    const boost::filesystem::path* outer_;  // that of the guard around this one
};

/// While one lives, libxml2 does not complain to the host's terminal. It does so about broken encodings,
/// which it does not report to whoever reads the document.
class XmlSilence {
public:
    XmlSilence() = default;
    XmlSilence(const XmlSilence&) = delete;
    XmlSilence& operator=(const XmlSilence&) = delete;
    ~XmlSilence() { function_ = ofHost_; }

private:
    static void Ignore(void*, const char*, ...) {}

    xmlGenericErrorFunc& function_ = xmlGenericError;  // that of this thread
    const xmlGenericErrorFunc ofHost_ = std::exchange(function_, Ignore);
};
