#include <algorithm>
#include <random>
#include <string>

#include <boost/algorithm/string/replace.hpp>
#include <boost/filesystem/directory.hpp>

#include "end_to_end/host_folder.h"
#include "end_to_end/message_trips.h"
#include "end_to_end/typos.h"
#include "runtime/ascii.h"
#include "runtime/files.h"

// Right messages in layouts by chance, which say what the plain text says.

namespace {

namespace fs = boost::filesystem;
using namespace Dunex::Engine;

/// Does with a text what people, browsers and mail programs do.
class LayoutGenerator {
public:
    explicit LayoutGenerator(unsigned seed) : random_(seed) {}

    std::string LayOut(std::string text) {
        if (Chance(3)) RemoveColumnHeads(text);
        if (Chance(3)) JoinSets(text);
        text = LayOutLines(text, Chance(3));
        if (Chance(2)) CutLines(text);
        if (Chance(3)) boost::replace_all(text, "\n", "\r\n");
        return text;
    }

private:
    std::size_t Number(std::size_t first, std::size_t last) { return first + random_() % (last - first + 1); }
    bool Chance(std::size_t of) { return Number(1, of) == 1; }

    static void RemoveColumnHeads(std::string& text) {
        for (const char* const heads : {"\n/NAME  ", "\n/ARTICLE  ", "\n/DAY/"}) {
            const std::size_t line = text.find(heads);
            if (line != text.npos) text.erase(line, text.find('\n', line + 1) - line);
        }
    }

    void JoinSets(std::string& text) {
        for (std::size_t end = 0; (end = text.find("//\n", end)) != text.npos; end += 3)
            if (Chance(2)) text[end + 2] = ' ';
    }

    /// Adds blanks around them, and empty ones. Sets may go on in the next line.
    std::string LayOutLines(const std::string& text, bool goOn) {
        const char* const blanks[] = {" ", "\t", "\u00A0"};
        const std::string blank = blanks[Number(0, 2)];
        const std::size_t before = Number(0, 6), behind = Number(0, 3), indented = Number(1, 2);
        std::string result;
        const auto addLineEnd = [&] {
            if (Chance(2)) Repeat(behind, [&] { result += blank; });
            result += Chance(6) ? "\n\n" : "\n";
            if (Chance(indented)) Repeat(before, [&] { result += blank; });
        };
        addLineEnd();
        bool isRow = false;
        for (std::size_t i = 0; i < text.size(); ++i) {
            const bool isMarker = text[i] == '/' && text[i - 1] != '/' && text[i + 1] != '/';
            if (text[i] == '\n') isRow = text[i + 1] == '/';
            if (text[i] == '\n' || (isMarker && goOn && !isRow && Chance(4))) addLineEnd();
            if (text[i] != '\n') result += text[i];
        }
        return result;
    }
    template <class Step> static void Repeat(std::size_t count, Step step) {
        for (; count > 0; --count) step();
    }

    /// At a blank, which stays on one of the sides, or anywhere.
    void CutLines(std::string& text) {
        const std::size_t longest = Number(60, 80);
        const bool isAtBlank = Chance(2);
        for (std::size_t line = 0; line + longest < text.size();) {
            std::size_t end = std::min(text.find('\n', line), text.size());
            if (end > line + longest) {
                end = line + longest;
                const std::size_t blank = text.rfind(' ', end);
                if (isAtBlank && blank > line) end = blank + Number(0, 1);
                // The end of "LARCH HUT/" would look like a set, and half a no-break space is none.
                while (text.substr(end, 5).find("HUT/") != text.npos || text[end] == '\xA0') --end;
                text.insert(end, "\n");
            }
            line = end + 1;
        }
    }

    std::mt19937 random_;
};

/// Free text keeps its lines: there, blanks and line ends do not count.
bool SaySame(std::string set, std::string other) {
    if ((set + other).find('\n') != set.npos) {
        for (std::string* const text : {&set, &other}) std::erase_if(*text, &Ascii::IsSpace);
    }
    return set == other;
}

TEST_F(HostFolder, ReadsMessagesInEveryLayout) {
    ImportSampleStandard();
    ImportSampleCatalogue();
    unsigned seed = 0;
    for (const char* const folder : {"standard", "catalogue"}) {
        const fs::path samples = fs::path(DUNEX_SOURCE_DIR "/examples") / folder / "messages";
        for (const fs::directory_entry& entry : fs::directory_iterator(samples)) {
            if (entry.path().extension() != ".txt") continue;
            const std::string plain = ReadFileContents(entry.path());
            const MsgId id = *IdentifyAndValidateMsg(AsRaw(plain), 7, nullptr, nullptr, false).get<0>();
            const MessageTrips trips(id);
            const OperatorView right(plain, id);
            const std::string places = MessageTrips::PlacesOf(trips.Read(plain).tree.get());
            for (int i = 0; i < 50 && !HasFailure(); ++i) {
                const std::string text = LayoutGenerator(++seed).LayOut(plain);
                SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + text);
                const MessageIdListHandle found = IdentifyMsg(AsRaw(text), nullptr);
                EXPECT_TRUE(found && found->id.mtfId == id.mtfId);
                EXPECT_EQ(MessageTrips::PlacesOf(trips.Read(text).tree.get()), places);
                const OperatorView view(text, id);
                EXPECT_TRUE(std::ranges::equal(view.sets, right.sets, &SaySame));
            }
        }
    }
}

}  // namespace
