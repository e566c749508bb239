// Whether the time for a text grows faster than the text: for each byte of 10 MB by each byte of 100 KB, and
// of binary data for 1 MB by 10 KB. At most 2, also for texts that nobody would send in earnest.

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <span>
#include <string>

#include "host.h"

namespace {

constexpr std::size_t kLong = 10'000'000, kLongBinary = 1'000'000;

void Judge(const std::string& text) {
    IsRight(text);
}

void Read(const std::string& text, const char* messageClass, const char* message) {
    const Dunex::Engine::MsgId id{"2024061501", messageClass, message};
    try {
        Dunex::Engine::ParseMsg(&id, 0, 0, 0, AsRaw(text), false, nullptr);
    } catch (const Dunex::Engine::Exception&) {
        // It cannot be read, and that has taken time, too.
    }
}

/// Judges the tree of a text, in which unrecognised lines are kept.
void JudgeTree(const std::string& text) {
    const Dunex::Engine::MsgId id{"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"};
    const auto tree = Dunex::Engine::ParseMsg(&id, 0, 0, 0, AsRaw(text), true, nullptr).get<1>();
    Dunex::Engine::ValidateMsg(&id, kAllChecks, 0, 0, 0, tree.get(), false, nullptr);
}

void ReadArrival(const std::string& text) {
    Read(text, "HARBOR", "ARRIVAL");
}

void JudgeAs(const std::string& text, const char* message) {
    const Dunex::Engine::MsgId id{"2024061501", "HARBOR", message};
    RAW_T unused{};
    Dunex::Engine::ValidateBuffer(&id, kAllChecks, 0, 0, AsRaw(text), false, unused);
}

void JudgeArrival(const std::string& text) {
    JudgeAs(text, "ARRIVAL");
}

void JudgeNotice(const std::string& text) {
    JudgeAs(text, "NOTICE");
}

void ReadBuoyReport(const std::string& data) {
    Read(data, "VMF-6017B", "K01.3");
}

void LookForMessage(const std::string& data) {
    std::string before, content, after;
    Dunex::Engine::ExtractBuffer(data.data(), nullptr, &before, &content, &after,
                                 static_cast<unsigned>(data.size()), true);
}

void LookInMail(const std::string& mail) {
    std::string before, content, after;
    Dunex::Engine::ExtractBuffer(mail.data(), nullptr, &before, &content, &after,
                                 static_cast<unsigned>(mail.size()), false);
}

struct MeasuredText {
    const char* what;
    Repeated text;
    void (*look)(const std::string& text) = &Judge;
    std::size_t longest = kLong;
};

const std::string kHut = "MSGID/HUT REPORT/RARUVUZO/1.0//\nHUT/LARCH HUT/C 12/R07//\n";
const std::string kReport = kHut + "WEATHER/0600/-4/CLEAR/0.2//\n";
const std::string kXml = R"(<mtf:HutReport xmlns:mtf="urn:huts:mtf:RARUVUZO:1.0:HUT_REPORT">)";

const MeasuredText kStandardTexts[] = {
    {"a right message", kReport, "PARTY/TOM HILL/1/14SEP/-//\nAMPN/ARRIVES LATE//\n", ""},
    {"the same as XML", kXml + "<Party>", "<Booking><Leader>TOM HILL</Leader><Walkers>1</Walkers></Booking>",
     "</Party></mtf:HutReport>"},
    {"sets that could stand at two places", kReport, "CLOSED/SNOW/-//\n", ""},
    {"sets out of order", kReport, "TRAIL/FOX HUT/GOOD/-//\nWEATHER/0600/-4/CLEAR/-//\n", ""},
    {"amplifications", kHut, "AMPN/A//\n", ""},
    {"amplifications in front of a message", "", "AMPN/A//\n", kHut},
    {"unknown sets", kHut, "NOBODY/KNOWS/THIS//\n", ""},
    {"unknown sets in a tree", "", "S//\n", "", &JudgeTree},
    {"unknown elements", kXml, "<Nobody>knows this</Nobody>", "</mtf:HutReport>"},
    {"elements in each other", kXml, "<Party>", ""},
    {"hyphens in an XML comment", kXml + "<!--", "-", ""},
    {"ends of tags in an XML attribute", kXml + "<a b='", ">", ""},
    {"ends of tags in an XML comment", kXml + "<!--", ">", ""},
    {"ends of tags in a CDATA section", kXml + "<![CDATA[", ">", ""},
    {"ends of tags in an XML instruction", kXml + "<?a ", ">", ""},
    {"open references in XML", kXml, "&", ""},
    {"a wrong value in each set", kReport, "PARTY/tom/99/14/-//\n", ""},
    {"a wrong value in each row", kReport + "PARTY/A/2/14SEP/-//\nWALKERS\n/NAME                /AGE/MEAL",
     "\n/IDA BERG            /ABC/ANY", "//\n"},
    {"empty rows", kReport + "PARTY/A/2/14SEP/-//\nWALKERS\n/NAME                /AGE/MEAL",
     "\n/                    /   /", "//\n"},
    {"free text without a blank", kHut + "AMPN/", "A", "//\n"},
    {"free text without an end", kHut + "AMPN/", "WORDS ", ""},
    {"field markers", kHut, "/", ""},
    {"set markers", kHut, "//", ""},
    {"lines", kHut, "\n", ""},
    {"names alone", kHut, "UNIT\n", ""},
    {"characters 127", kHut, "\x7F", ""},
};

const std::string kShip = "MSGID/ARRIVAL/SEA CAT/017/JUN//\nREF/A/FERRY PLAN//\nSHIP/SEA CAT/OYAB2//\n";
const std::string kArrival = kShip + "TIME/ARRIVAL/161430Z/JUN//\n";
const std::string kCargo = "CARGO/IDA BERG/TIMBER/120T/FISH/800KG//\n";
const std::string kCrew = kArrival + "CREW\n/NAME                /BORN/TASK";
const std::string kArrivalXml =
    R"(<?xml version="1.0"?><?zolt zoro=2024061501?><mtf:arrival_of_a_ship mtfid="ARRIVAL" )"
    R"(xmlns:mtf="urn:mtf:xqv:2024061501:harbor" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">)";

/// Of a buoy report that goes on to the end of the data.
const std::string kHeader("\x04\0yc\0\0\0\0", 8);

/// Looks like headers with long texts again and again.
const std::string kTexts =
    "\xFF\x8D\x9F\xAD\x44\xCD\x93\x26\xCE\x2F\x9D\x62\xEF\xAD\xC6\xBA\xC5\xFC\xCC\x1E\xD7\xA2\xDF\x7F"
    "\xFF\x09\xBF\x9C\x44\xE9\xD8\x2A\xCE\x26\x93\x62\xE8\x1D\xB7\x3D\x75\x4F\x82\x3C\xCB\x6A\x75\x69";

const MeasuredText kLegacyTexts[] = {
    {"a right message", kArrival + "HOLD/1//\n", kCargo + "MORE/IT IS DRY.//\n", ""},
    {"the same as XML", kArrivalXml,
     "<earlier_message><letter_of_a_reference>A</letter_of_a_reference></earlier_message>\n",
     "</mtf:arrival_of_a_ship>", &ReadArrival},
    {"sets that could stand at two places", kShip, "TIME/DEPARTURE/161430Z/JUN//\n", ""},
    {"the same, and one that fits nowhere", kShip, "TIME/DEPARTURE/161430Z/JUN//\n", "DRILL/A//\n"},
    {"sets out of order", kArrival, "WATER/5000//\n" + kCargo, ""},
    {"sets about other sets", kArrival, "MORE/A//\n", ""},
    {"unknown sets", kArrival, "NOBODY/KNOWS/THIS//\n", ""},
    {"right sets in one line", kArrival, "HOLD/1//", "", &JudgeArrival},
    {"unknown sets in one line", "", "R//M", "", &JudgeArrival},
    {"lines without a marker", "TOPIC/A\n", "WORDS\n", "/X//\n", &JudgeNotice},
    {"a wrong value in each set", kArrival + "HOLD/1//\n", "CARGO/ida/TIMBER/T//\n", ""},
    {"a set of wrong values", kArrival + "HOLD/1//\n" + kCargo + "BOX", "/abc", "//\n"},
    {"a wrong value in each row", kCrew, "\n/IDA BERG            /ABCD/MATE", "//\n"},
    {"empty rows", kCrew, "\n/                    /    /", "//\n"},
    {"free text without a blank", kArrival + "RMKS/", "A", "//\n"},
    {"free text without an end", kArrival + "RMKS/", "WORDS ", ""},
    {"field markers", kArrival, "/", ""},
    {"set markers", kArrival, "//", ""},
    {"lines", kArrival, "\n", ""},
    {"names alone", kArrival, "HOLD\n", ""},
    {"names of the first set alone", "", "MSGID\n", "//"},
    {"characters 127", kArrival, "\x7F", ""},
    {"a mail: sets without an end", "", "SHIP/NORTH\nAll is well.\n\n", kArrival, &LookInMail},
    {"a mail: names of sets alone", "", "TIME/\nS\n\n", kArrival, &LookInMail},
    {"a mail: words that look like sets", kArrival, "NORTH/SEA//EAST\n", "", &LookInMail},
    {"binary: bits 0", "", std::string(1, '\0'), "", &ReadBuoyReport, kLongBinary},
    {"binary: bits 1", "", "\xFF", "", &ReadBuoyReport, kLongBinary},
    {"looking for a binary message: bits 0", "", std::string(1, '\0'), "", &LookForMessage, kLongBinary},
    {"looking for a binary message: bits 1", "", "\xFF", "", &LookForMessage, kLongBinary},
    {"looking for a binary message: headers", "", kHeader, "", &LookForMessage, kLongBinary},
    {"looking for a binary message: long texts", "", kTexts, "", &LookForMessage, kLongBinary},
};

double SecondsForEachByte(const MeasuredText& measured, std::size_t length, int rounds) {
    const std::string whole = measured.text.Text(length);
    double least = 1e9;
    for (int i = 0; i < rounds; ++i) least = std::min(least, ProcessorSeconds([&] { measured.look(whole); }));
    return least / static_cast<double>(whole.size());
}

void Measure(const char* title, std::span<const MeasuredText> texts, const char* words) {
    std::printf("%-50s%12s%12s\n", title, "ns a byte", "long:short");
    for (const MeasuredText& text : texts) {
        if (!std::strstr(text.what, words)) continue;
        const double ofShort = SecondsForEachByte(text, text.longest / 100, 10);
        const double ofLong = SecondsForEachByte(text, text.longest, 3);
        std::printf("%-50s%12.1f%12.2f\n", text.what, ofShort * 1e9, ofLong / ofShort);
        std::fflush(stdout);
    }
}

}  // namespace

/// Measures the texts whose names have these words, or all.
int main(int argc, char** argv) {
    const char* const words = argc > 1 ? argv[1] : "";
    KeepMemory();
    const OwnHost settings;
    ImportSampleStandard();
    ImportSampleCatalogue();
    Measure("Message standard", kStandardTexts, words);
    Measure("Legacy catalogue", kLegacyTexts, words);
}
