#include <random>
#include <string>
#include <vector>

#include <boost/algorithm/string/case_conv.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <boost/algorithm/string/trim.hpp>
#include <boost/filesystem/directory.hpp>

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
        const std::string remarks = message.find("/RARUVUZO/") == message.npos ? "RMKS/" : "GREETING/";
        if (Chance(4)) message.insert(0, "EXER/WINTER//\nAMPN/IT BEGINS AT\nNOON//\n");
        if (Chance(4)) message += "\n" + remarks + "SEE HTTPS://HARBOR.EXAMPLE FOR MORE.//";
        const bool isJoined = Chance(4);
        if (isJoined) boost::replace_all(message, "//\n", "//");
        if (isJoined || Chance(4)) CutLines(message);
        if (Chance(8)) InsertPageNumber(message);
        if (Chance(4)) message += "\n" + remarks + "ASK ANN // OPS\nOR JON.//";

        Mail mail{Lines({"KIEL/GERMANY"}), message, ""};
        if (Chance(8)) {  // the last marker is missing
            mail = {"Dear all,\n", message.substr(0, message.size() - 2), "\n\nBest regards\nANN SMITH"};
        } else {
            if (Chance(4)) mail.message += "\n" + Mistyped(remarks);
            if (!message.ends_with("\n/") && Chance(4))
                mail.after = Pick({" Regards, Ann", "\"", "<br>", "</pre>", ".", ") and more"});
            mail.after +=
                "\n" + Lines({"Regards\nPHONE/555 0142//", "UNCLASSIFIED//\nOPS/INT CELL\nUNCLASSIFIED//"});
        }
        if (message.starts_with("MSGID") && Chance(4)) {
            mail.before += Pick({"As follows: ", "\"", "<pre>"});
        } else if (Chance(4)) {
            mail.message.insert(0, "\xEF\xBB\xBF");
        }
        if (Chance(8)) {  // it was not decoded
            const std::string mark = Pick({"=20", "<br>"});
            boost::replace_all(mail.message, "//\n", "//" + mark + "\n");
        }
        const std::string lineEnd = Pick({"\n", "\n", "\r\n", "  \n"});
        for (std::string* const part : {&mail.before, &mail.message, &mail.after})
            boost::replace_all(*part, "\n", lineEnd);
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

    static void InsertPageNumber(std::string& message) {
        const std::size_t end = message.find("//\n", message.find("MSGID"));
        if (end != message.npos) message.insert(end + 3, "PAGE 2\n");
    }

    /// A set of which only the name is wrong.
    std::string Mistyped(const std::string& name) {
        const std::string set = name + Pick({"THANK YOU.//", "THANK YOU\nAND GOOD NIGHT.//"});
        switch (Number(6)) {
        case 0:
            return set.substr(0, 2) + "/" + set.substr(2);
        case 1:
            return set.substr(0, 2) + "Ö" + set.substr(2);
        case 2:
            return set.substr(0, 1) + set.substr(2);
        case 3:
            return boost::replace_first_copy(set, "/", ": ");
        case 4:
            return boost::replace_first_copy(set, "/", " ");
        default:
            return boost::to_lower_copy(set);
        }
    }

    /// Up to three lines that belong to no message, with empty ones between them. Many have markers, too.
    std::string Lines(const Texts& others) {
        Texts usual{"Dear all,",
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
                    "\nSHIP OWNERS: SEE BELOW//\n",
                    "\nHUT OFFICE\n//SIGNED//\n",
                    "and/or call me//",
                    "https://example.com//",
                    "https://intranet.example.org/ops",
                    "SEE HTTPS://HARBOR.EXAMPLE",
                    "| MSGID/ARRIVAL/MOEWE//",
                    "> MSGID/HUT REPORT/RARUVUZO/1.0//",
                    "> HUT/LARCH HUT/C 12/R07//"};
        usual.insert(usual.end(), others.begin(), others.end());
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
        std::string sent = mail.before + mail.message + mail.after;
        if (seed % 3 == 0) boost::replace_all(sent, " ", "\u00A0");  // as browsers copy them
        std::string before, content, after;
        ExtractBuffer(sent.data(), seed % 2 ? &id : nullptr, &before, &content, &after,
                      static_cast<unsigned>(sent.size()), false);
        EXPECT_EQ(content, mail.message) << "seed " << seed << "\n" << sent;
        EXPECT_EQ(before, mail.before);
    }
}

}  // namespace
