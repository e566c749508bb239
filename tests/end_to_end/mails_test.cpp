#include <random>
#include <string>
#include <vector>

#include <boost/algorithm/string/replace.hpp>
#include <boost/algorithm/string/trim.hpp>

#include "end_to_end/host_folder.h"
#include "end_to_end/message_trips.h"
#include "runtime/files.h"

// Messages in mails by chance, as the engine must cut them out.

namespace {

namespace fs = boost::filesystem;
using namespace Dunex::Engine;
using Texts = std::vector<std::string>;

class MailGenerator {
public:
    explicit MailGenerator(unsigned seed) : random_(seed) {}

    struct Mail {
        std::string before, message, after;
    };

    Mail Write(std::string message) {
        const std::string remarks = message.find("/RARUVUZO/") == message.npos ? "\nRMKS/" : "\nGREETING/";
        if (Chance(4)) message.insert(0, "EXER/WINTER//\nAMPN/IT BEGINS AT\nNOON//\n");
        if (Chance(4)) message += remarks + "SEE HTTPS://HARBOR.EXAMPLE FOR MORE.//";
        const bool isJoined = Chance(4);
        if (isJoined) boost::replace_all(message, "//\n", "//");
        if (isJoined || Chance(4)) CutLines(message);
        if (Chance(4)) message += remarks + "ASK ANN // OPS\nOR JON.//";
        if (Chance(4)) message += "\nGRETING/THANK YOU.//";  // mistyped
        if (Chance(4)) boost::replace_all(message, "\n", "  \n");

        Mail mail{Lines(), message, Lines()};
        if (!mail.after.empty()) mail.after.insert(0, "\n");
        if (Chance(3)) {
            for (std::string* const part : {&mail.before, &mail.message, &mail.after})
                boost::replace_all(*part, "\n", "\r\n");
        }
        return mail;
    }

private:
    std::size_t Number(std::size_t count) { return random_() % count; }
    bool Chance(std::size_t of) { return Number(of) == 0; }
    std::string Pick(const Texts& texts) { return texts[Number(texts.size())]; }

    static void CutLines(std::string& message) {
        constexpr std::size_t kLongest = 69;
        for (std::size_t line = 0; line + kLongest < message.size();) {
            const std::size_t end = message.find('\n', line);
            if (end > line + kLongest) message.insert(line + kLongest, "\n");
            line = message.find('\n', line) + 1;
            if (line == 0) break;
        }
    }

    /// Up to three, with empty ones between them.
    std::string Lines() {
        static const Texts usual{"Dear all,",
                                 "Best regards",
                                 "ANN SMITH",
                                 "Ops/Int Cell",
                                 "Tel/Fax: 555 0142",
                                 "24/12/2026",
                                 "N/A",
                                 "TO VALLEY DEPOT//OPS//",
                                 "FM HARBOR OFFICE",
                                 "UNCLAS//N04400//",
                                 "UNCLAS //N04400//",
                                 "UNCLASSIFIED//",
                                 "//SIGNED//",
                                 "SECRET//NOFORN",
                                 "// forwarded by Ann //",
                                 "and/or call me//",
                                 "https://example.com//",
                                 "https://intranet.example.org/ops",
                                 "SEE HTTPS://HARBOR.EXAMPLE",
                                 "| MSGID/ARRIVAL/MOEWE//",
                                 "> MSGID/HUT REPORT/RARUVUZO/1.0//",
                                 "> HUT/LARCH HUT/C 12/R07//"};
        std::string lines;
        for (std::size_t count = Number(4); count > 0; --count)
            lines += (Chance(3) ? "\n" : "") + Pick(usual) + (Chance(3) ? "\n\n" : "\n");
        return lines;
    }

    std::mt19937 random_;
};

TEST_F(HostFolder, FindsMessagesInMails) {
    ImportSampleStandard();
    ImportSampleCatalogue();
    std::vector<std::pair<MsgId, std::string>> messages;
    for (const char* const folder : {"standard", "catalogue"}) {
        const fs::path samples = fs::path(DUNEX_SOURCE_DIR "/examples") / folder / "messages";
        for (const fs::directory_entry& entry : fs::directory_iterator(samples)) {
            if (entry.path().extension() != ".txt") continue;
            const std::string text = boost::trim_right_copy(ReadFileContents(entry.path()));
            SchemaReference standard;
            messages.emplace_back(IdentifyMsg(AsRaw(text), &standard)->id, text);
        }
    }
    for (unsigned seed = 0; seed < 3000 && !HasFailure(); ++seed) {
        const auto& [id, text] = messages[seed % messages.size()];
        const MailGenerator::Mail mail = MailGenerator(seed).Write(text);
        const std::string sent = mail.before + mail.message + mail.after;
        std::string before, content, after;
        ExtractBuffer(sent.data(), seed % 2 ? &id : nullptr, &before, &content, &after,
                      static_cast<unsigned>(sent.size()), false);
        EXPECT_EQ(content, mail.message) << "seed " << seed << "\n" << sent;
        EXPECT_EQ(before, mail.before);
    }
}

}  // namespace
