#include "shared/templates/template_codec.h"

#include <algorithm>

#include <gtest/gtest.h>

#include "api/plain/ownership.h"
#include "api/tree/growing_tree.h"
#include "api/tree/tree_text.h"
#include "runtime/byte_codec.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/temporary_directory.h"
#include "shared/message_view/small_definition.h"

namespace Shared {
namespace {

using Dunex::Engine::GrowingTree;
using Dunex::Engine::MsgId;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Dunex::Engine::MtfTemplate;
using Dunex::Engine::MtfTemplateFile;

class TemplateCodec : public testing::Test {
protected:
    void SetUp() override { Log_Suspend(); }

    std::unique_ptr<MtfTemplateFile> Parse(std::string_view text) const {
        return ParseTemplates(
            text, [this](const MsgId& id) { return id.mtfId == "ABC" ? definition_.View() : MessageView(); });
    }

    std::string Format(const MtfTemplateFile& entry) const {
        return TemplateFileText(FormatTemplateEntry(entry, definition_.View()).value_or("none"));
    }

    static std::unique_ptr<MtfTemplateFile> ReadHead(std::string_view text) {
        const TemporaryDirectory folder;
        const boost::filesystem::path file = folder.GetPath() / "ABC.fmt";
        WriteWholeFile(file, text);
        return ReadTemplateHead(file);
    }

    /// Sets in wrong order, one twice, with all that a field can be.
    static OwnedTree Draft() {
        GrowingTree tree;
        GrowingTree::Level sets;
        GrowingTree::Level closing{tree.Append(sets, MtfNodeKind::Set, 3)};
        tree.AppendValue(closing, MtfNodeKind::ElementalField, 3, 1, " A & <B>\r\n]]> \xC3\x84 ");
        for (const char* const day : {"-", "12"}) {
            GrowingTree::Level heading{tree.Append(sets, MtfNodeKind::Set, 1)};
            tree.Append(heading, MtfNodeKind::ElementalField, 1, 1);
            tree.Append(heading, MtfNodeKind::ElementalField, 1, 2);  // a host may make all alternatives
            tree.AppendValue(heading, MtfNodeKind::ElementalField, 1, 3, day);
        }
        GrowingTree::Level unset{tree.Append(sets, MtfNodeKind::Set, 1)};
        tree.AppendValue(unset, MtfNodeKind::ElementalField, 1, 1, "-");
        tree.Append(unset, MtfNodeKind::ElementalField, 1, 3);
        GrowingTree::Level location{tree.Append(sets, MtfNodeKind::Set, 2)};
        tree.AppendValue(location, MtfNodeKind::CompositeValue, 2, 1, "NOOSLO");
        return tree.Take();
    }

    const SmallDefinition definition_;
};

TEST_F(TemplateCodec, KeepsAllThatADraftSays) {
    MtfTemplate content;
    content.SetMessage({"", "", "ABC"});  // the definition says the rest
    content.SetFlags(7);
    content.SetCustomFile("C:\\modes\\a&b.ini");
    content.SetTree(Draft().get());
    for (const std::uint32_t number : {2U, 1U}) {
        auto* const set = NewZeroed<MTF_TEMPLATE_SETTINGS_T>();
        set->set_prod_no = number;
        if (number == 2) set->custom_name = NewText("<Ort>");
        auto* const names = set->alternatives = NewZeroed<MTF_TEMPLATE_ALT_SETTINGS_T>();
        names->fld_pos = 4;
        names->default_alternative = 5;
        names->custom_name = NewText("A & B &#10;&lt;&nbsp;");
        names->hidden = NewZeroed<NUMBER_RANGE_T>();
        names->hidden->end = 4294967295U;
        names->custom_alt_names = NewZeroed<NUMBERED_TEXT_T>();
        names->custom_alt_names->text = NewText("A & B &#10;");
        auto* const field = set->fields = NewZeroed<MTF_TEMPLATE_FLD_SETTINGS_T>();
        field->default_value = NewText(" ");
        field->descriptions = NewZeroed<NUMBERED_TEXT_T>();
        field->descriptions->index = 9;
        field->descriptions->text = NewText("nine");
        content.AddSettings(set);
    }

    const std::string text = Format({"Mein \xC3\x84 & <Name>", "", content});
    const auto read = Parse("\xEF\xBB\xBF" + text);
    ASSERT_TRUE(read && !read->next) << text;
    EXPECT_NE(text.find(" &amp; &lt;Name&gt;</name>"), text.npos) << text;
    EXPECT_EQ(read->name, "Mein \xC3\x84 & <Name>");
    EXPECT_EQ(read->description, "");
    EXPECT_EQ(read->content.GetFlags(), 7U);
    EXPECT_EQ(read->content.GetCustomFile(), "C:\\modes\\a&b.ini");
    EXPECT_EQ(read->content.GetMessage().zoroId, "2005010101");
    const OwnedTree tree(read->content.GetTree());
    EXPECT_EQ(TreeTextWithoutMarks(tree.get()),
              "S3(E3.1= A & <B>\r\n]]> \xC3\x84 ) S1(E1.1 E1.3=-) S1(E1.1 E1.3=12) S1(E1.1=- E1.3) "
              "S2(C2.1(P2.1.1=NO P2.1.2=OSLO))");

    const MTF_TEMPLATE_SETTINGS_T* const first = read->content.GetSettings();
    ASSERT_TRUE(first && first->next && !first->next->next);
    EXPECT_EQ(first->set_prod_no, 1U);
    EXPECT_EQ(first->custom_name, nullptr);
    EXPECT_STREQ(first->next->custom_name, "<Ort>");
    EXPECT_STREQ(first->alternatives->custom_name, "A & B \n<&nbsp;");
    EXPECT_STREQ(first->alternatives->custom_alt_names->text, "A & B &#10;");
    EXPECT_EQ(first->alternatives->hidden->end, 4294967295U);
    EXPECT_EQ(first->alternatives->default_alternative, 5U);
    EXPECT_STREQ(first->fields->default_value, " ");
    EXPECT_STREQ(first->fields->descriptions->text, "nine");
    EXPECT_EQ(first->fields->descriptions->index, 9U);
}

TEST_F(TemplateCodec, CutsIdsOfCataloguesButNotThoseOfStandards) {
    for (const std::string start : {"2", "A"}) {
        const std::string text = "<mtf_template_file><mtf_template><msgid><zoro_id>" + start +
                                 "12345678901</zoro_id></msgid></mtf_template></mtf_template_file>";
        const auto read = Parse(text);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->content.GetMessage().zoroId, start + (start == "2" ? "123456789" : "12345678901"));
    }
}

TEST_F(TemplateCodec, LosesABrokenTemplateAlone) {
    const auto entry = [](const std::string& name, const std::string& inside) {
        return "<mtf_template_file><name>" + name +
               "</name><mtf_template><msgid><mtf_id>ABC</mtf_id></msgid>" + inside +
               "</mtf_template></mtf_template_file>";
    };
    const std::string text = TemplateFileText(
        entry("1", "") + "\n& <" + entry("2", "<msg_contents><unknown/></msg_contents>") +
        entry("3", "<msg_contents>") + entry("4", "<wrong>") + entry("5 ", "<msg_contents></msg_contents>"));
    std::string names;
    const auto read = Parse(text + entry("6", ""));
    for (const MtfTemplateFile* next = read.get(); next; next = next->next.get()) names += next->name;
    EXPECT_EQ(names, "15 ");

    // Where it is stored, the message may have changed.
    const auto stored = ReadStoredTemplate(
        entry("2", "<flags>8</flags><msg_contents><unknown/></msg_contents>"), definition_.View());
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->GetFlags(), 8U);
    EXPECT_FALSE(ReadStoredTemplate(entry("4", "<msg_contents><a></msg_contents>"), definition_.View()));

    const auto head = ReadHead(entry("7", "<msg_contents><x/></msg_contents>"));
    ASSERT_TRUE(head);
    EXPECT_EQ(head->name + head->content.GetMessage().mtfId, "7ABC");
    for (const char* const nothing : {"", " ", "text", "TB", "<a/>"}) {
        EXPECT_FALSE(Parse(nothing));
        EXPECT_FALSE(ReadHead(nothing));
    }
}

TEST_F(TemplateCodec, LetsSettingsFollowTheirSetsIntoAnotherEdition) {
    MtfTemplate content;
    for (const std::uint32_t row : {0U, 1U, 2U, 3U, 998U}) {
        auto* const set = NewZeroed<MTF_TEMPLATE_SETTINGS_T>();
        set->set_prod_no = row;
        set->flags = row;
        content.AddSettings(set);
    }
    const std::string text = StoredTemplateText({"", "", content}, definition_.View()).value();

    SmallDefinition next;
    const auto rows = next.index.sets.begin() + kSpecialSets;
    std::rotate(rows, rows + 1, next.index.sets.end());  // LOCN CLOSE MSGID
    next.index.sets.insert(next.index.sets.end() - 2, next.index.sets.back());
    const XmlNames names(next.index);
    const auto moved = ReadStoredTemplate(text, {&next.index, &names, {}});
    std::string numbers;
    for (const auto* set = moved->GetSettings(); set; set = set->next)
        numbers += std::to_string(set->flags) + ">" + std::to_string(set->set_prod_no) + " ";
    EXPECT_EQ(numbers, "0>0 2>1 1>2 3>3 998>998 ");
}

TEST_F(TemplateCodec, BringsValuesToTheirFieldsInAnotherEdition) {
    SmallDefinition former, next;
    for (SmallDefinition* const edition : {&former, &next}) {
        edition->heading.alternatives[0].fieldId = "MESSAGE";
        edition->heading.alternatives[1].fieldId = "DAY";
        edition->heading.alternatives[2].fieldId = "MONTH";
    }
    // CLOSE (MSGID LOCN), where MSGID begins with the day, and all have other names.
    std::vector<FieldAlternative>& fields = next.heading.alternatives;
    std::ranges::rotate(fields, fields.begin() + 1);
    fields[0].position = fields[1].position = 1;
    fields[2].position = 2;
    for (FieldAlternative& field : fields) field.label = "name";
    std::vector<IndexedSet>& sets = next.index.sets;
    std::ranges::rotate(sets.begin() + kSpecialSets, sets.end() - 1, sets.end());
    sets.insert(sets.begin() + kSpecialSets + 1, {.sfi = "(START)", .segmentStart = true, .lastRow = 5});
    sets.push_back({.sfi = "(END)", .segmentEnd = true});
    for (int row = 1; row <= next.index.RowCount(); ++row) {
        IndexedSet& set = sets[static_cast<std::size_t>(row + kSpecialSets - 1)];
        set.position = row;
        set.parentSegment = row == 3 || row == 4 ? 2 : 0;
        set.name = "SET";
    }
    const XmlNames names(next.index);

    MtfTemplate content;
    content.SetTree(Draft().get());
    const std::string text = StoredTemplateText({"", "", content}, former.View()).value();
    const MessageView view{&next.index, &names, former.View().split};
    const auto stored = ReadStoredTemplate(text, view);
    const auto fromPackage = ParseTemplates(text, [&](const MsgId&) { return view; });
    for (const MtfTemplate* const moved : {stored.get(), &fromPackage->content}) {
        EXPECT_EQ(TreeTextWithoutMarks(OwnedTree(moved->GetTree()).get()),
                  "S1(E1.1= A & <B>\r\n]]> \xC3\x84 ) G2(S3(E3.2=- E3.3)) G2(S3(E3.2=12 E3.3)) "
                  "G2(S3(E3.2 E3.3=-) S4(C4.1(P4.1.1=NO P4.1.2=OSLO)))");
    }
}

TEST_F(TemplateCodec, ReadsTheOldBinaryForm) {
    CS_BUFFER_T buffer{};
    const auto numbers = [&](std::initializer_list<std::uint32_t> all) {
        for (const std::uint32_t number : all) CS_Encode_U32(&buffer, number);
    };
    const Owned<char> memory = [&] {
        numbers({1});
        CS_Encode_String(&buffer, "name");
        CS_Encode_String(&buffer, nullptr);
        numbers({1});
        const std::string id = std::string("2005010101\0ADatP-3\0\0\0\0", 22) + "MESSAGE OF 21 LETTERS";
        CS_Reserve(&buffer, static_cast<std::uint32_t>(id.size()));
        id.copy(reinterpret_cast<char*>(buffer.data) + buffer.position, id.size());
        buffer.position += static_cast<std::uint32_t>(id.size());
        numbers({42});
        __E_parse_node_t(&buffer, Draft().get());
        numbers({1, 5, 6});
        CS_Encode_String(&buffer, "K\xD6LN");
        numbers({1, 7, 8, 1, 1, 2, 1, 3, 4, 99});  // an alternative
        numbers({1, 9, 10, 11, 1, 12, 13, 0});     // a field
        CS_Encode_String(&buffer, "dropped");
        return Owned<char>(reinterpret_cast<char*>(buffer.data));
    }();
    const std::string text = "TB\1\1" + std::string(memory.get(), buffer.position);

    const auto read = Parse(text);
    ASSERT_TRUE(read && !read->next);
    EXPECT_EQ(read->name, "name");
    EXPECT_EQ(read->content.GetMessage().mtfId, "MESSAGE OF 21 LETTERS");
    const OwnedTree tree(read->content.GetTree());
    EXPECT_EQ(TreeTextWithoutMarks(tree.get()), TreeTextWithoutMarks(Draft().get()));
    const MTF_TEMPLATE_SETTINGS_T* const set = read->content.GetSettings();
    ASSERT_TRUE(set);
    EXPECT_STREQ(set->name, "K\xC3\x96LN");
    EXPECT_EQ(set->alternatives->hidden->start, 3U);
    EXPECT_EQ(set->fields->favorite->end, 13U);

    for (std::size_t length = 0; length < text.size(); ++length) EXPECT_FALSE(Parse(text.substr(0, length)));
    EXPECT_FALSE(Parse("TB\1\1\xFF\xFF\xFF\xFF"));
}

}  // namespace
}  // namespace Shared
