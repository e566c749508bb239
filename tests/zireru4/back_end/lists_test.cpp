#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

#include <dunex/functions.h>

#include "api/plain/entry_list.h"
#include "api/plain/ownership.h"
#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Lists, AreEmptyBeforeAStandardIsImported) {
    const OwnSchemaFolder folder;
    Zireru4BackEnd backEnd;
    EXPECT_FALSE(backEnd.GetZoroIDList().result);
    EXPECT_THAT(backEnd.GetAllZoroList().result, IsEmpty());
    EXPECT_FALSE(backEnd.GetMtfTemplateList('A', nullptr, 0).result);
    EXPECT_EQ(backEnd.GetMtfList(AcceptedStandard::Id()).status, 1);
}

TEST(Lists, ShowAnImportedStandardWithItsMessages) {
    AcceptedStandard standard;
    const Owned<TEXT_LIST_T> ids = standard.BackEnd().GetZoroIDList().result;
    ASSERT_TRUE(ids);
    EXPECT_EQ(ids->text, AcceptedStandard::Id());
    EXPECT_FALSE(ids->next);

    EXPECT_EQ(standard.BackEnd().GetMtfList("urn:huts:mtf:RARUVUZO:1.0:HUT_REPORT").status, 1);
    const Owned<MTF_MESSAGE_LIST_T> messages = standard.BackEnd().GetMtfList(AcceptedStandard::Id()).result;
    std::vector<std::string> names;
    for (const auto* message = messages.get(); message; message = message->next) {
        names.push_back(std::string(message->mtf_id) + ": " + message->name + ", " + message->class_name +
                        ", " + message->state);
    }
    EXPECT_THAT(names, ElementsAre("HUT REPORT: EVENING REPORT OF A HUT, RARUVUZO 1, Y",
                                   "BED REQUEST: REQUEST FOR BEDS IN ANOTHER HUT, RARUVUZO 1, Y",
                                   "SUPPLY ORDER: ORDER OF GOODS FROM THE DEPOT, RARUVUZO 1, Y"));

    const CatalogueList catalogues = standard.BackEnd().GetAllZoroList().result;
    ASSERT_EQ(catalogues.size(), 1);
    EXPECT_EQ(catalogues[0]->messages.size(), 3);
    EXPECT_EQ(catalogues[0]->zoroId, AcceptedStandard::Id());
    EXPECT_EQ(catalogues[0]->name, "RARUVUZO 1.0");
    EXPECT_EQ(catalogues[0]->version, "1.0");
    EXPECT_EQ(catalogues[0]->state, 1);
    const MtfMfmMessageTree& message = *catalogues[0]->messages[1];
    EXPECT_EQ(message.className + "/" + message.mtfId, "RARUVUZO 1.0/BED REQUEST");
    EXPECT_EQ(message.state, 1);
    EXPECT_EQ(message.enabled, 'Y');
}

class TemplateLists : public testing::Test {
protected:
    MtfMfmLmcList& Catalogue() { return *catalogues_[0]; }
    MtfMfmMessageTree& BedRequest() { return *Catalogue().messages[1]; }

    /// The listed templates, after the catalogue has been saved as it is now.
    std::vector<std::string> Listed(int options, const MessageIdList* messages = nullptr) {
        EXPECT_EQ(standard_.BackEnd().SaveAllZoroList(catalogues_), 0);
        const auto templates = standard_.BackEnd().GetMtfTemplateList('A', messages, options).result;
        std::vector<std::string> names;
        for (const auto* entry = templates.get(); entry; entry = entry->next.get()) {
            names.push_back(entry->type + (" " + entry->name));
            EXPECT_EQ(entry->custom, entry->type == 'I');
            EXPECT_EQ(entry->catalogueName, "RARUVUZO");
            EXPECT_EQ(entry->language, "en");
            EXPECT_EQ(entry->id.zoroId, AcceptedStandard::Id());
        }
        return names;
    }

    AcceptedStandard standard_;
    const CatalogueList catalogues_ = standard_.BackEnd().GetAllZoroList().result;
};

TEST_F(TemplateLists, LeaveOutWhatIsSetAsideOrNotValidToday) {
    EXPECT_THAT(Listed(0), ElementsAre("M HUT REPORT", "M BED REQUEST", "M SUPPLY ORDER"));
    BedRequest().validTo = 1234;
    EXPECT_THAT(Listed(0), ElementsAre("M HUT REPORT", "M SUPPLY ORDER"));
    BedRequest().state = 2;
    EXPECT_THAT(Listed(0), ElementsAre("M HUT REPORT", "M BED REQUEST", "M SUPPLY ORDER"));
    EXPECT_THAT(Listed(kOnlyActiveMessages), ElementsAre("M HUT REPORT", "M SUPPLY ORDER"));
    BedRequest().state = 3;
    EXPECT_THAT(Listed(0), ElementsAre("M HUT REPORT", "M SUPPLY ORDER"));
    BedRequest().state = 2;
    Catalogue().state = 2;
    EXPECT_THAT(Listed(0), ElementsAre("M HUT REPORT", "M BED REQUEST", "M SUPPLY ORDER"));
    EXPECT_THAT(Listed(kOnlyActiveMessages), IsEmpty());
}

TEST_F(TemplateLists, AnswerEachMessageThatIsAskedFor) {
    BedRequest().validTo = 1234;

    const auto messages = MakeIdList({AcceptedStandard::Message("BED REQUEST"),
                                      {"urn:mountains:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"},
                                      {AcceptedStandard::Id(), "RARUVUZO 2.0", "HUT REPORT"}});
    EXPECT_THAT(Listed(0, messages.get()), ElementsAre("M BED REQUEST", "M HUT REPORT"));

    messages->next->id = messages->id;
    EXPECT_THAT(Listed(0, messages.get()), ElementsAre("M BED REQUEST", "M BED REQUEST"));
    BedRequest().state = 2;
    EXPECT_THAT(Listed(0, messages.get()), IsEmpty());
}

}  // namespace
}  // namespace Dunex::Engine
