#include <regex>
#include <string>

#include <boost/filesystem/directory.hpp>
#include <dunex/engine.h>

#include "end_to_end/host_folder.h"
#include "examples/catalogue/sample_catalogue.h"
#include "process.h"
#include "support/mission_writer.h"

namespace {

using namespace Dunex::Engine;
namespace fs = boost::filesystem;

std::string ReadAll(const fs::path& file) {
    std::ifstream stream(file.string(), std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

/// Letters beyond ASCII as one byte each, as older programs write them.
void MakeSingleByte(const fs::path& file) {
    std::string text;
    for (const char c : ReadAll(file)) {
        if (c == '\xC3') continue;
        const auto byte = static_cast<unsigned char>(c);
        text += static_cast<char>(byte < 0x80 ? byte : byte + 0x40);
    }
    std::ofstream(file.string(), std::ios::binary) << text;
}

class CatalogueHelp : public HostFolder {
protected:
    /// The sample, in which the field for ports has this name.
    void Import(const std::string& nameOfPorts) const {
        Legacy::Mission::File catalogue = SampleCatalogue();
        for (auto& field : catalogue.fields) {
            if (field.name == "PORT") field.name = nameOfPorts;
        }
        WriteMissionFile(catalogue, folder_ / "mission");
        for (const auto& file : fs::directory_iterator(folder_ / "mission")) MakeSingleByte(file.path());
        ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);
    }

    static void GenerateAll() {
        const MessageListHandle messages = GetMtfList(ZoroId{kId});
        for (const auto* message = messages.get(); message; message = message->next)
            GenerateHelp("", MsgId{kId, message->class_name, message->mtf_id}, HelpPages(), "en");
    }

    static const std::string kId;
};
const std::string CatalogueHelp::kId = "2024061501";

/// How many links there are in the folder. Each has to lead to a page.
int CheckLinks(const fs::path& folder) {
    static const std::regex kLink("HREF=\"([^\"]*)\"");
    int links = 0;
    for (const auto& page : fs::recursive_directory_iterator(folder)) {
        if (page.path().extension() != ".html") continue;
        const std::string text = ReadAll(page.path());
        for (std::sregex_iterator link(text.begin(), text.end(), kLink), end; link != end; ++link, ++links) {
            const std::string target = (*link)[1];
            EXPECT_TRUE(fs::exists(page.path().parent_path() / target)) << page.path() << " " << target;
        }
    }
    return links;
}

TEST_F(CatalogueHelp, LeadsFromMessagesToTheirSetsAndFields) {
    EXPECT_TRUE(Process([&] {
                    Import("PORT <OR> BAY & BEACH");
                    GenerateAll();
                    const MsgId arrival{kId, "HARBOR", "ARRIVAL"};
                    const SetId ship{{kId, "HARBOR", ""}, "SHIP"};
                    const FieldId port{{kId, "HARBOR", ""}, "0009/001"};
                    EXPECT_TRUE(fs::exists(GetHelpPath(&arrival, nullptr, nullptr)));
                    EXPECT_TRUE(fs::exists(GetHelpPath(&arrival, &ship, nullptr)));
                    const std::string page = GetHelpPath(nullptr, nullptr, &port);
                    EXPECT_NE(ReadAll(page).find("PORT &lt;OR&gt; BAY &amp; BEACH"), std::string::npos);
                    EXPECT_NE(ReadAll(page).find("HELSINGØR  Helsingør"), std::string::npos);
                    EXPECT_GT(CheckLinks(fs::path(page).parent_path().parent_path().parent_path()), 100);

                    Import("PIER");
                    EXPECT_FALSE(fs::exists(page));
                    GenerateAll();
                    EXPECT_NE(ReadAll(page).find("PIER"), std::string::npos);

                    const HelpPages pages(new HelpPages::element_type);
                    GenerateHelp("", arrival, pages, "en");
                    EXPECT_EQ(pages->at("0009_001.html"), ReadAll(page));
                }).Succeeds());
}

}  // namespace
