#include "runtime/xml_guard.h"

#include <fstream>
#include <memory>
#include <string>
#include <thread>

#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>
#include <libxml/parser.h>
#include <libxml/parserInternals.h>

#include "runtime/temporary_directory.h"

namespace {

using boost::filesystem::path;

/// Two folders, each with a file that a document may refer to.
class XmlGuardTest : public testing::Test {
protected:
    XmlGuardTest() {
        for (const path& folder : {inside_, outside_}) {
            create_directories(folder);
            std::ofstream((folder / "part.xml").c_str()) << "<part/>";
        }
    }

    const TemporaryDirectory directory_;
    const path root_ = directory_.GetPath();
    const path inside_ = root_ / "inside";
    const path outside_ = root_ / "outside";
};

/// True when a host program that reads XML through libxml2 gets the document that an entity names.
bool Loads(const std::string& reference) {
    const std::string text = "<!DOCTYPE a [<!ENTITY e SYSTEM '" + reference + "'>]><a>&e;</a>";
    const std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> document(
        xmlReadMemory(text.c_str(), static_cast<int>(text.size()), nullptr, nullptr,
                      XML_PARSE_NOENT | XML_PARSE_NOERROR | XML_PARSE_NOWARNING),
        &xmlFreeDoc);
    return document && xmlDocGetRootElement(document.get())->children;
}

TEST_F(XmlGuardTest, RefusesOnlyInItsThreadAndOnlyWhileItLives) {
    const std::string part = (outside_ / "part.xml").string();
    EXPECT_TRUE(Loads(part));
    {
        const XmlGuard guard;
        EXPECT_FALSE(Loads(part));
        std::thread([&] { EXPECT_TRUE(Loads(part)); }).join();
    }
    EXPECT_TRUE(Loads(part));
}

TEST_F(XmlGuardTest, AdmitsFilesThatLieDirectlyInItsFolder) {
    create_directory(inside_ / "below");
    copy_file(inside_ / "part.xml", inside_ / "below" / "part.xml");
    copy_file(inside_ / "part.xml", inside_ / "a b.xml");
    create_symlink(outside_ / "part.xml", inside_ / "link.xml");
    const std::string folder = inside_.string();

    const XmlGuard guard(inside_ / "." / "below" / "..");
    for (const std::string& admitted : {folder + "/part.xml", "file://" + folder + "/part.xml",
                                        folder + "/below/../part.xml", folder + "/a%20b.xml"}) {
        EXPECT_TRUE(Loads(admitted)) << admitted;
    }
    for (const std::string& refused :
         {folder + "/../outside/part.xml", folder + "/%2e%2e/outside/part.xml", folder + "/below/part.xml",
          folder + "/link.xml", folder + "/missing.xml", std::string("/etc/passwd"), folder + "/%zz"}) {
        EXPECT_FALSE(Loads(refused)) << refused;
    }
    const XmlGuard inner;
    EXPECT_FALSE(Loads(folder + "/part.xml"));
}

// --- A host that sets a function of its own, which ends in the one that was there ---

xmlExternalEntityLoader loaderBeforeHost = nullptr;
int hostCalls = 0;

xmlParserInputPtr HostLoader(const char* reference, const char* id, xmlParserCtxtPtr context) {
    ++hostCalls;
    return loaderBeforeHost(reference, id, context);
}

TEST_F(XmlGuardTest, WorksBesideALoaderThatTheHostSetsLater) {
    const std::string part = (outside_ / "part.xml").string();
    { const XmlGuard guard; }
    loaderBeforeHost = xmlGetExternalEntityLoader();
    xmlSetExternalEntityLoader(&HostLoader);
    {
        const XmlGuard guard;
        EXPECT_FALSE(Loads(part));
    }
    EXPECT_EQ(hostCalls, 0);
    EXPECT_TRUE(Loads(part));
    EXPECT_EQ(hostCalls, 1);
}

}  // namespace
