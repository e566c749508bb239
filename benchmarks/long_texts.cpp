// Whether the time for a text grows faster than the text: for each byte of 10 MB by each byte of 100 KB. At
// most 2, also for texts that nobody would send in earnest.

#include <algorithm>
#include <cstdio>
#include <limits>
#include <string>

#include <malloc.h>

#include "host.h"

namespace {

constexpr std::size_t kShort = 100'000, kLong = 10'000'000;

/// A piece over and over, between a beginning and an end.
struct Repeated {
    const char* what;
    std::string beginning, piece, end;

    std::string Text(std::size_t length) const {
        std::string text = beginning;
        while (text.size() < length) text += piece;
        return text + end;
    }
};

const std::string kHut = "MSGID/HUT REPORT/RARUVUZO/1.0//\nHUT/LARCH HUT/C 12/R07//\n";
const std::string kReport = kHut + "WEATHER/0600/-4/CLEAR/0.2//\n";
const std::string kXml = R"(<mtf:HutReport xmlns:mtf="urn:huts:mtf:RARUVUZO:1.0:HUT_REPORT">)";

const Repeated kTexts[] = {
    {"a right message", kReport, "PARTY/TOM HILL/1/14SEP/-//\nAMPN/ARRIVES LATE//\n", ""},
    {"the same as XML", kXml + "<Party>", "<Booking><Leader>TOM HILL</Leader><Walkers>1</Walkers></Booking>",
     "</Party></mtf:HutReport>"},
    {"sets that could stand at two places", kReport, "CLOSED/SNOW/-//\n", ""},
    {"sets out of order", kReport, "TRAIL/FOX HUT/GOOD/-//\nWEATHER/0600/-4/CLEAR/-//\n", ""},
    {"amplifications", kHut, "AMPN/A//\n", ""},
    {"unknown sets", kHut, "NOBODY/KNOWS/THIS//\n", ""},
    {"unknown elements", kXml, "<Nobody>knows this</Nobody>", "</mtf:HutReport>"},
    {"elements in each other", kXml, "<Party>", ""},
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
    {"characters 127", kHut, "\x7F", ""},
};

double SecondsForEachByte(const std::string& text, int rounds) {
    double least = 1e9;
    for (int i = 0; i < rounds; ++i) least = std::min(least, Seconds([&] { IsRight(text); }));
    return least / static_cast<double>(text.size());
}

}  // namespace

int main() {
    // Memory stays with the process: what the system takes for new pages says nothing about the engine.
    mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
    mallopt(M_MMAP_MAX, 0);

    const OwnHost settings;
    ImportSampleStandard();
    std::printf("%-40s%12s%12s\n", "", "ns a byte", "long:short");
    for (const Repeated& text : kTexts) {
        const double ofShort = SecondsForEachByte(text.Text(kShort), 10);
        const double ofLong = SecondsForEachByte(text.Text(kLong), 3);
        std::printf("%-40s%12.1f%12.2f\n", text.what, ofShort * 1e9, ofLong / ofShort);
    }
}
