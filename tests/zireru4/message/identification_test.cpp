#include <algorithm>
#include <random>
#include <string>

#include <gtest/gtest.h>

#include "runtime/ascii.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/text_tokenizer.h"
#include "zireru4/store/baseline_fixture.h"

using namespace Zireru4;

namespace {

using Names = std::vector<std::string_view>;

/// Baselines of two standards, each in two versions; of the last one nothing is read any more.
class IdentificationTest : public BaselineTest {
protected:
    IdentificationTest() {
        AddBaseline("urn:road-1:A", "ROAD-1", "A", {"TRIP", "CARGO"});
        AddBaseline("urn:road-1:B", "road-1", "b", {"CARGO", "TRIP", "BREAKDOWN"});
        AddBaseline("urn:rail:A", "RAIL", "A", {"TRIP", "WAGON LIST"});
        AddBaseline("urn:rail:0", "RAIL", "0", {"TRIP"});
        SchemaManager::WriteScope scope(*baselines_[3]);
        baselines_[3]->Root().state = RecordState::SetAside;
        scope.Commit();
    }

    void AddBaseline(const std::string& id, std::string_view standard, std::string_view version,
                     const Names& messages) {
        const auto file = schemas_ / std::to_string(baselines_.size()) / "schemadata.bin2";
        create_directories(file.parent_path());
        auto store = MappedStore::Create<SchemaData>(file, 1'000'000);
        auto& root = store->MakeRoot<SchemaData>();
        root.isAccepted = true;
        root.state = RecordState::Active;
        root.zoroId = id;
        root.title = std::string(standard) + " " + std::string(version);
        root.standard = standard;
        root.version = version;
        root.targetNamespace = id + ":trip";
        for (const std::string_view name : messages) AddMessage(root, name);
        AddIdentifyingFields(root, standard == "RAIL" ? "HEAD" : "MSGID");
        store.reset();
        baselines_.push_back(std::make_unique<SchemaManager>(file));
    }

    static void AddIdentifyingFields(SchemaData& root, std::string_view set) {
        IdentifyingFields fields(HeapOf(root.messages));
        fields.freeText = {1};
        root.identifyingFields.insert_or_assign(Text(HeapOf(root.messages), "OPER"), fields);
        fields.freeText = {};
        fields.messageName = {1};
        fields.standardName = {2};
        fields.version = {3};
        root.identifyingFields.insert_or_assign(Text(HeapOf(root.messages), set), fields);
        fields.freeText = {1};
        root.identifyingFields.insert_or_assign(Text(HeapOf(root.messages), "ORDER"), fields);
        fields.freeText = {2};
        fields.standardName = {3};
        fields.version = {4};
        root.identifyingFields.insert_or_assign(Text(HeapOf(root.messages), "PLAN"), fields);
    }

    static void AddMessage(SchemaData& baseline, std::string_view name) {
        MessageData& message = baseline.AddMessage();
        message.name = name;
        message.xmlName = "x_" + Ascii::ToLower(name);
    }

    /// "found: " for true, then each candidate.
    std::string Identify(std::string_view text) const {
        std::vector<Dunex::Engine::MsgId> candidates;
        std::string result = IdentifyMessage(text, baselines_, candidates) ? "found:" : "";
        for (const auto& id : candidates) result += " " + id.className + "/" + id.mtfId;
        return result;
    }

    OpenStores baselines_;
};

TEST_F(IdentificationTest, TheStandardAndVersionInATextDecideAmongMessagesOfOneName) {
    const struct {
        std::string_view text, answer;
    } cases[] = {
        {"MSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"msgid/trip/road-1/a//\n", ""},
        {"MSGID/trip/Road-1/B//\nROAD/E16//\n", "found: road-1 b/TRIP"},
        {"MSGID/CARGO/ROAD-1//\n", "found: ROAD-1 A/CARGO road-1 b/CARGO"},
        {"MSGID/TRIP/RAIL/A//\n", "found: ROAD-1 A/TRIP road-1 b/TRIP"},
        {"HEAD/TRIP/RAIL/A//\n", "found: RAIL A/TRIP"},
        {"HEAD/TRIP/RAIL/0//\n", "found: RAIL A/TRIP"},
        {"MSGID/PICNIC/ROAD-1/A//\n", ""},
        // A set without a list of fields for the name gives the name in any field.
        {"OPER/CARGO//\n", "found: ROAD-1 A/CARGO road-1 b/CARGO"},
        {"PLAN/TRIP/TO THE\nSEA/ROAD-1/B//\n", "found: road-1 b/TRIP"},
        // Whatever stands before the identifying set.
        {"AMPN//\nNARR/TO ALL\n\nWHO DRIVE//\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"ZNR 17\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"EXER/AUTUMN LEAVES\n\n  MSGID /TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"EXER//AUTUMN LEAVES//\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"MSGID\nMSGID//\nMSGID\n\n/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"\u00A0MSGID\u00A0/\u00A0TRIP /ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"OPER/AUTUMN//=20\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"MSGID//\nEXER/AUTUMN//=20\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"OPER/AUTUMN//\nANN SMITH\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"ZNR/17// \nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},  // blanks do no harm
        {"ZNR/17//\n\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"\r\nAMPN//\r\nNARR/A\r\nB//\r\nMSGID\r\n/TRIP/ROAD-1\r\n/A//\r\n", "found: ROAD-1 A/TRIP"},
        {"MSGID/TRIP/ROAD-1/A", "found: ROAD-1 A/TRIP road-1 b/TRIP"},
        // Of two messages in one text both are found, also when the name of the set is cut.
        {"MSGID/TRIP/ROAD-1/A//\nROAD/E16//\nMSGID/CARGO/ROAD-1/A//\n",
         "found: ROAD-1 A/TRIP ROAD-1 A/CARGO"},
        {"MSGID/TRIP/ROAD-1/A//\nM\nSGID/CARGO/ROAD-1/A//\n", "found: ROAD-1 A/TRIP ROAD-1 A/CARGO"},
        {"MSGID/TRIP/ROAD-1/A//\nMSGI\nD/CARGO/ROAD-1/A//\n", "found: ROAD-1 A/TRIP ROAD-1 A/CARGO"},
        // Words in front of an older message part it from one that has told its name.
        {"MSGID/PICNIC/SEA//\nANN SMITH\nMSGID/TRIP/ROAD-1/A//\n", ""},
        {"MSGID/PICNIC/SEA//=20\nANN SMITH\nMSGID/TRIP/ROAD-1/A//=20\n", ""},
        {"MSGID/PICNIC/SEA//<br>\nANN SMITH<br>\nMSGID/TRIP/ROAD-1/A//<br>\n", ""},
        {"ANN SMITH\nMSGID/PICNIC/SEA//ROAD/E16//\nMSGID/TRIP/ROAD-1/A//\n", ""},
        {"MSGID/PICNIC/SEA\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"OPER/AUTUMN//\nMSGID//\nANN SMITH\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        // Lines may be cut and joined, also where the name has a blank.
        {"ZNR/17//AMPN/X/// MSG\nID/TR\nIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"HEAD/WAGON\nLIST/RAIL/A//\n", "found: RAIL A/WAGON LIST"},
        {"HEAD/WAGON  \n  LIST/RAIL/A//\n", "found: RAIL A/WAGON LIST"},
        // Behind the set that names the message, another one only speaks of messages.
        {"MSGID/TRIP/ROAD-1/A//\nPLAN/CARGO//\n", "found: ROAD-1 A/TRIP"},
        {"PLAN/CARGO/X/ROAD-1/A//\nMSGID/TRIP//\n", "found: ROAD-1 A/CARGO"},
        {"PLAN/PICNIC//\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP"},
        {"MSGID/TRIP/ROAD-1/A//\nOPER/CARGO//\n", "found: ROAD-1 A/TRIP"},
        {"OPER/CARGO//\nMSGID/TRIP/ROAD-1/A//\n", "found: ROAD-1 A/TRIP ROAD-1 A/CARGO"},
        // A name may be free text.
        {"ORDER/WAGON\nLIST/RAIL/A//\n", "found: RAIL A/WAGON LIST"},
        // Reading ends where the set is damaged.
        {"MSGID/TRIP//\n/A//\nMSGID/CARGO/ROAD-1/A//\n", "found: ROAD-1 A/TRIP road-1 b/TRIP"},
        {"", ""},
        {"\n\n", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(Identify(c.text), c.answer) << c.text;
}

TEST_F(IdentificationTest, XmlIsIdentifiedByTheNamespaceAndNameOfItsRootElement) {
    const struct {
        std::string_view text, answer;
    } cases[] = {
        {"<?xml version=\"1.0\"?><!-- --><?a b?>\n<m:x_cargo xmlns:m='urn:road-1:A:trip'/>",
         "found: ROAD-1 A/CARGO"},
        {"\xEF\xBB\xBF<x_wagon_list xmlns='urn:rail:A:trip'>", "found:"},
        {"<x_trip xmlns='urn:other'/>", "found:"},
        {"<x_trip xmlns='urn:rail:0:trip'/>", "found:"},  // set aside
        {"<MSGID/TRIP/ROAD-1/A//", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(Identify(c.text), c.answer) << c.text;
}

TEST_F(IdentificationTest, MessagesOfALaterImportAreFoundAndThoseOutOfDateAreNot) {
    EXPECT_EQ(Identify("MSGID/FERRY/ROAD-1/A//\n"), "");
    {
        SchemaManager::WriteScope scope(*baselines_[0]);
        AddMessage(baselines_[0]->Root(), "FERRY");
        AddMessage(baselines_[0]->Root(), "MULE");
        baselines_[0]->Root().messages.back()->validTo = 86'400;
        scope.Commit();
    }
    EXPECT_EQ(Identify("MSGID/FERRY/ROAD-1/A//\n"), "found: ROAD-1 A/FERRY");
    EXPECT_EQ(Identify("MSGID/MULE/ROAD-1/A//\n"), "");
}

/// Reads the text for one message alone.
class PlainMatch {
public:
    PlainMatch(std::string_view text, const SchemaData& baseline, const MessageData& message)
        : baseline_(baseline), name_(Ascii::ToUpper(message.name)),
          tokenizer_(
              text, [&](std::string_view set) { return baseline.FindIdentifyingFields(set) != nullptr; },
              errors_) {
        isMatch_ = Read();
    }
    bool IsMatch() const { return isMatch_; }
    bool IsExact() const { return name && standard && version; }

private:
    bool Read() {
        tokenizer_.Step();
        while (!tokenizer_.AtEnd()) {
            if (const auto* fields = baseline_.FindIdentifyingFields(tokenizer_.SetName())) {
                for (std::int32_t number = 0; !tokenizer_.AtEnd() && !tokenizer_.IsAtSetEnd();) {
                    if (tokenizer_.IsAtFieldStart() && Has(fields->freeText, number + 1)) {
                        tokenizer_.SetScanMode(ScanMode::FreeText);
                    }
                    KeepLayoutFindings(errors_, LayoutFindings::None);
                    if (!errors_.empty()) return name;
                    tokenizer_.Step();
                    if (!tokenizer_.IsAtFieldValue()) continue;
                    if (Has(fields->freeText, ++number)) tokenizer_.SetScanMode(ScanMode::Normal);
                    std::string text = Ascii::ToUpper(tokenizer_.TokenText());
                    std::erase(text, '\n');
                    const bool isForName = Has(fields->messageName, number);
                    name |= (isForName || (fields->messageName.empty() && !isNamed_)) && text == name_;
                    isNamed_ |= isForName && IsMessage(text);
                    standard |=
                        Has(fields->standardName, number) && text == Ascii::ToUpper(baseline_.standard);
                    version |= Has(fields->version, number) && text == Ascii::ToUpper(baseline_.version);
                    if (IsExact()) return true;
                }
            } else {
                tokenizer_.SetScanMode(ScanMode::FreeText);
            }
            if (!tokenizer_.SkipToNextSet() && !tokenizer_.AtEnd()) return false;
        }
        return name;
    }
    bool IsMessage(std::string_view text) const {
        return std::ranges::any_of(baseline_.messages, [&](const auto& message) {
            return Ascii::EqualIgnoringCase(message->name, text);
        });
    }
    static bool Has(const List<std::int32_t>& numbers, std::int32_t number) {
        return std::find(numbers.begin(), numbers.end(), number) != numbers.end();
    }

    const SchemaData& baseline_;
    const std::string name_;
    ValidationErrors errors_;
    TextTokenizer tokenizer_;
    bool name = false, standard = false, version = false, isMatch_ = false;
    bool isNamed_ = false;  ///< by a set with a field for the name: others behind it speak of messages
};

TEST_F(IdentificationTest, OneReadingFindsWhatAReadingForEachMessageFinds) {
    const std::string_view words[] = {"MSGID/TRIP", "MSGID",    "HEAD/TRIP", "OPER", "AMPN", "TRIP",
                                      "CARGO",      "ROAD-1/A", "ROAD-1/B",  "RAIL", "A"};
    const std::string_view separators[] = {"/", "/", "/", "/", "//\n", "//\n", "\n", "// ", ":"};
    std::mt19937 random(7);
    int exactMatches = 0;
    for (int run = 0; run < 20'000; ++run) {
        std::string text;
        for (auto length = random() % 16; length > 0; --length) {
            text += words[random() % std::size(words)];
            text += separators[random() % std::size(separators)];
        }
        std::string exact, partial;
        for (const auto& baseline : baselines_) {
            const SchemaData& root = baseline->Root();
            if (root.state == RecordState::SetAside) continue;
            for (const auto& message : root.messages) {
                const PlainMatch match(text, root, *message);
                if (!match.IsMatch()) continue;
                std::string& found = match.IsExact() ? exact : partial;
                found.append(" ").append(root.title).append("/").append(message->name);
            }
        }
        const std::string& expected = exact.empty() ? partial : exact;
        if (expected.empty()) continue;  // lines may hide a message, and are left out then
        ASSERT_EQ(Identify(text), "found:" + expected) << text;
        exactMatches += !exact.empty();
    }
    EXPECT_GT(exactMatches, 50);
}

}  // namespace
