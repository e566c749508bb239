#include <gtest/gtest.h>

#include <boost/make_shared.hpp>

#include "api/tree/tree_text.h"
#include "legacy/convert/identities.h"
#include "legacy/convert/lists.h"
#include "legacy/convert/templates.h"
#include "runtime/text_codec.h"

using namespace Dunex::Engine;

namespace {

TEST(Converters, CutIdentitiesToTheWidthOfTheirRecords) {
    const MsgId message{"12345678901", "ADatP-3 long", std::string(60, 'M')};
    const auto record = CreateMsgIdRecord(&message);
    ASSERT_TRUE(record);
    EXPECT_STREQ(record->zoro_id, "1234567890");
    EXPECT_STREQ(record->class_name, "ADatP-3 lo");
    EXPECT_EQ(record->mtf_id, std::string(50, 'M'));
    EXPECT_EQ(MakeMsgId(&*record)->mtfId, std::string(50, 'M'));

    const SetId set{message, "EXER"};
    EXPECT_STREQ(CreateSetIdRecord(&set)->set_id, "EXER");
    const FieldId field{message, "1234/005/6"};
    EXPECT_STREQ(CreateFldIdRecord(&field)->field_key, "1234/005");
    EXPECT_EQ(CreateMtfTemplateId({message, 7})->number, 7);
    EXPECT_EQ(CreateClassNameText("ADatP-3 long"), "ADatP-3 lo");
    EXPECT_EQ(CreateClassNameText("1234567890"), "1234567890");
}

TEST(Converters, MakeNothingOfNothing) {
    EXPECT_FALSE(CreateMsgIdRecord(nullptr));
    EXPECT_FALSE(CreateSetIdRecord(nullptr));
    EXPECT_FALSE(CreateFldIdRecord(nullptr));
    EXPECT_FALSE(CreateMtfTemplateId({}));
    EXPECT_FALSE(CreateClassNameText(""));
    EXPECT_FALSE(MakeMsgId(nullptr));
    EXPECT_FALSE(MakeMessageIdList(nullptr));
    EXPECT_FALSE(CreateMsgIdList(nullptr));
    EXPECT_FALSE(MakeMtfTemplateList(nullptr));
    EXPECT_FALSE(CreateMtfMfmZoroList({}));
    EXPECT_FALSE(CreateMtfTemplateRecord(nullptr));
    EXPECT_FALSE(MakeMtfTemplate(nullptr));
    EXPECT_FALSE(CreateMtfTemplateFileList(nullptr));
    EXPECT_FALSE(MakeMtfTemplateFile(nullptr));
}

TEST(Converters, KeepMessageIdsInOrder) {
    MessageIdList ids;
    ids.id = {"1", "C", "A"};
    ids.next = std::make_unique<MessageIdList>();
    ids.next->id = {"2", "D", "B"};

    const auto again = MakeMessageIdList(CreateMsgIdList(&ids).get());
    ASSERT_TRUE(again && again->next);
    EXPECT_EQ(again->id.mtfId, "A");
    EXPECT_EQ(again->next->id.zoroId, "2");
    EXPECT_EQ(again->next->id.className, "D");
    EXPECT_FALSE(again->next->next);
}

TEST(Converters, TellWhatIsKnownAboutStoredTemplates) {
    ListBuilder<MTF_TEMPLATE_LIST_T> records;
    MTF_TEMPLATE_LIST_T& full = records.Append();
    CopyText(full.zoro_id, "2005010101");
    CopyText(full.class_name, "ADatP-3");
    CopyText(full.mtf_id, "EXER");
    full.number = 3;
    full.name = NewText("name");
    full.description = NewText("description");
    full.type = 'M';
    full.enabled = 1;
    full.state = 2;
    full.catalogue_name = NewText("catalogue");
    full.custom = -1;
    full.last_used = -5;
    full.use_count = 6;
    records.Append();
    const Owned<MTF_TEMPLATE_LIST_T> list(records.Take());

    const auto entries = MakeMtfTemplateList(list.get());
    ASSERT_TRUE(entries && entries->next && !entries->next->next);
    EXPECT_EQ(entries->id.zoroId + ' ' + entries->id.className + ' ' + entries->id.mtfId,
              "2005010101 ADatP-3 EXER");
    EXPECT_EQ(entries->id.number, 3);
    EXPECT_EQ(entries->name + ' ' + entries->description + ' ' + entries->catalogueName,
              "name description catalogue");
    EXPECT_EQ(entries->type, 'M');
    EXPECT_EQ(entries->enabled, 1);
    EXPECT_EQ(entries->state, 2);
    EXPECT_TRUE(entries->custom);
    EXPECT_EQ(entries->lastUsed, -5);
    EXPECT_EQ(entries->useCount, 6);
    EXPECT_EQ(entries->next->name, "");
    EXPECT_FALSE(entries->next->custom);
}

TEST(Converters, BringCataloguesThereAndBack) {
    auto catalogue = boost::make_shared<MtfMfmLmcList>();
    catalogue->zoroId = "20050101019";
    catalogue->name = "name";
    catalogue->version = "version";
    catalogue->state = 3;
    auto message = boost::make_shared<MtfMfmMessageTree>();
    *message = {"ADatP-3", "EXER", 2, 'Y', 10, 20, 5, "not in the record"};
    catalogue->messages = {message, boost::make_shared<MtfMfmMessageTree>()};

    const auto records = CreateMtfMfmZoroList({catalogue, boost::make_shared<MtfMfmLmcList>()});
    EXPECT_EQ(records->description, nullptr);
    records->state |= 0x100;
    CatalogueList again{catalogue};
    MakeMtfMfmLmcLists(records.get(), again);

    ASSERT_EQ(again.size(), 3u);
    EXPECT_EQ(again[1]->zoroId, "2005010101");
    EXPECT_EQ(again[1]->name + again[1]->version + again[1]->description, "nameversion");
    EXPECT_EQ(again[1]->state, 3);
    ASSERT_EQ(again[1]->messages.size(), 2u);
    const MtfMfmMessageTree& read = *again[1]->messages[0];
    EXPECT_EQ(read.className + read.mtfId, "ADatP-3EXER");
    EXPECT_EQ(read.state, 2);
    EXPECT_EQ(read.enabled, 'Y');
    EXPECT_EQ(read.validFrom, 10);
    EXPECT_EQ(read.validTo, 20);
    EXPECT_EQ(read.classification, 5);
    EXPECT_TRUE(again[2]->messages.empty());
}

TEST(Converters, BringTemplateFilesThereAndBackWithoutSharingAnything) {
    auto file = std::make_unique<MtfTemplateFile>("first", "", MtfTemplate());
    file->content.SetMessage({"1", "C", "EXER"});
    file->content.SetFlags(9);
    file->content.SetCustomFile("custom");
    file->content.SetTree(Own(With(CreateSetNode(1), {Field(1, 1, "A")})).get());
    ListBuilder<MTF_TEMPLATE_SETTINGS_T> settings;
    MTF_TEMPLATE_SETTINGS_T& set = settings.Append();
    set.set_prod_no = 4;
    set.name = NewText("set");
    set.fields = NewZeroed<MTF_TEMPLATE_FLD_SETTINGS_T>();
    set.fields->descriptions = NewZeroed<NUMBERED_TEXT_T>();
    set.fields->descriptions->text = NewText("field");
    settings.Append().set_prod_no = 5;
    file->content.AddSettings(settings.Take());
    file->next = std::make_unique<MtfTemplateFile>("", "second", MtfTemplate());

    Owned<MTF_TEMPLATE_FILE> records = CreateMtfTemplateFileList(file.get());
    file.reset();
    EXPECT_EQ(records->description, nullptr);
    ReleaseAll(records->next->content);
    records->next->content = nullptr;
    const auto again = MakeMtfTemplateFile(records.get());
    records.reset();

    ASSERT_TRUE(again && again->next && !again->next->next);
    EXPECT_EQ(again->name, "first");
    EXPECT_EQ(again->next->description, "second");
    const MtfTemplate& content = again->content;
    EXPECT_EQ(content.GetMessage().mtfId, "EXER");
    EXPECT_EQ(content.GetFlags(), 9u);
    EXPECT_EQ(content.GetCustomFile(), "custom");
    EXPECT_EQ(TreeText(Own(content.GetTree()).get()), "S1(E1.1=A)");
    ASSERT_TRUE(content.GetSettings());
    EXPECT_STREQ(content.GetSettings()->name, "set");
    EXPECT_STREQ(content.GetSettings()->fields->descriptions->text, "field");
    EXPECT_EQ(content.GetSettings()->next->set_prod_no, 5u);
}

}  // namespace
