// Looks for texts that cost more than their length: four times as much text takes far more than four times as
// long. They are made by chance out of pieces of the sample messages, each piece over and over. What is found
// is printed with all left out that it does not need, and the program ends with 1:
//
//     random_texts [seconds] [seed]

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <map>
#include <optional>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include <boost/filesystem/directory.hpp>

#include "host.h"
#include "runtime/files.h"

namespace {

using Dunex::Engine::MsgId;
using Dunex::Engine::TextHandle;
using Dunex::Engine::TreeHandle;

struct Sample {
    std::string text;
    MsgId message;
    bool IsXml() const { return text.starts_with('<'); }
};

std::vector<Sample> ReadSamples() {
    std::vector<Sample> samples;
    for (const char* const folder : {"/examples/standard/messages", "/examples/catalogue/messages"}) {
        for (const auto& file :
             boost::filesystem::directory_iterator(DUNEX_SOURCE_DIR + std::string(folder))) {
            if (file.path().extension() == ".bin") continue;
            const std::string text = ReadFileContents(file.path());
            samples.push_back({text, KnownMessage::Identify(text)});
        }
    }
    return samples;
}

// ---- What a host does with a text

/// The processor's time that each call has taken.
using Times = std::map<std::string, double>;

/// Asks all that a host may ask about a text, or only what leads to one of the answers.
class Calls {
public:
    Calls(const MsgId& message, const std::string& text, const std::string& only)
        : message_(message), only_(only) {
        using namespace Dunex::Engine;
        Ask("IdentifyAndValidateMsg", [&] { IsRight(text); });
        Ask("ValidateBuffer", [&] {
            RAW_T unused{};
            ValidateBuffer(&message_, kAllChecks, 0, 0, AsRaw(text), false, unused);
        });
        Ask("ExtractBuffer", [&] {
            std::string before, content, after;
            ExtractBuffer(text.data(), nullptr, &before, &content, &after, static_cast<unsigned>(text.size()),
                          false);
        });
        Ask("BuildLongVers", [&] { BuildLongVers(&message_, AsRaw(text)); });
        if (const TreeHandle tree = Read("ParseMsg", text)) UseTree(tree.get());
    }

    Times Taken() const { return times_; }

private:
    template <class Call> void Measure(const std::string& name, Call call) {
        times_[name] = ProcessorSeconds([&] {
            try {
                call();
            } catch (const std::exception&) {
                // It cannot be read, and that has taken time, too.
            }
        });
    }

    template <class Call> void Ask(const std::string& name, Call call) {
        if (only_.empty() || only_ == name) Measure(name, call);
    }

    TreeHandle Read(const std::string& name, const std::string& text) {
        TreeHandle tree;
        Measure(name, [&] {
            tree = Dunex::Engine::ParseMsg(&message_, 0, 0, 0, AsRaw(text), true, nullptr).get<1>();
        });
        return tree;
    }

    void UseTree(const Dunex::Engine::MtfNode* tree) {
        using namespace Dunex::Engine;
        Ask("ValidateMsg", [&] {
            ValidateMsg(&message_, kAllChecks | kCheckRequiredFields, 0, 0, 0, tree, false, nullptr);
        });
        Ask("MsgGhost", [&] { MsgGhost(message_, tree); });
        for (const char form : {'t', 'x', 'p'}) {
            const std::string name = std::string("FormatMsg to '") + form + "'";
            TextHandle written;
            Measure(name, [&] { written = FormatMsg(&message_, tree, 0, true, form, nullptr).get<0>(); });
            if (written && form != 'p') Read("ParseMsg behind " + name, {written->buffer, written->length});
        }
    }

    const MsgId message_;
    const std::string only_;
    Times times_;
};

// ---- Is it slow?

struct Suspicion {
    const MsgId& message;
    std::size_t length;     ///< of the first text
    std::string call = "";  ///< empty for all
    int steps = 2, rounds = 1;
};

Times LeastTimes(const Suspicion& suspicion, const std::string& text) {
    Times least;
    for (int round = 0; round < suspicion.rounds; ++round) {
        for (const auto& [call, seconds] : Calls(suspicion.message, text, suspicion.call).Taken()) {
            const auto known = least.try_emplace(call, seconds).first;
            known->second = std::min(known->second, seconds);
        }
    }
    return least;
}

/// A call that takes far more than four times as long for four times the text, and again for four times that.
std::optional<std::string> FindSlowCall(const Repeated& text, const Suspicion& suspicion) {
    constexpr double kMostGrowth = 7, kQuick = 50e-9;
    Times slow = LeastTimes(suspicion, text.Text(suspicion.length));
    std::size_t length = suspicion.length;
    for (int step = 0; step < suspicion.steps && !slow.empty(); ++step) {
        length *= 4;
        Times now = LeastTimes(suspicion, text.Text(length));
        std::erase_if(now, [&](const auto& taken) {
            const auto before = slow.find(taken.first);
            return before == slow.end() || taken.second < kMostGrowth * before->second ||
                   taken.second < kQuick * static_cast<double>(length);
        });
        slow = std::move(now);
    }
    if (!suspicion.call.empty() && !slow.contains(suspicion.call)) return std::nullopt;
    return slow.empty() ? std::nullopt : std::optional(slow.begin()->first);
}

/// Takes out of the text whatever does not make the call slow.
void Shorten(Repeated& text, const Suspicion& suspicion) {
    constexpr double kMostSeconds = 60;
    const std::clock_t start = std::clock();
    for (std::string Repeated::*const part : {&Repeated::beginning, &Repeated::end, &Repeated::piece}) {
        for (std::size_t size = (text.*part).size(); size > 0; size /= 2) {
            for (std::size_t at = 0; at < (text.*part).size();) {
                if (static_cast<double>(std::clock() - start) > kMostSeconds * CLOCKS_PER_SEC) return;
                Repeated shorter = text;
                (shorter.*part).erase(at, size);
                if (!shorter.piece.empty() && FindSlowCall(shorter, suspicion))
                    text = shorter;
                else
                    at += size;
            }
        }
    }
}

// ---- Texts by chance

class RandomTexts {
public:
    RandomTexts(const std::vector<Sample>& samples, unsigned seed) : samples_(samples), random_(seed) {}

    std::size_t Below(std::size_t count) { return random_() % count; }
    const Sample& NextSample() { return samples_[Below(samples_.size())]; }

    /// A piece over and over, in the sample or in front of it.
    Repeated Next(const Sample& sample) {
        const std::size_t cut = Below(4) > 0 ? Below(sample.text.size()) : 0;
        Repeated text;
        if (Below(3) > 0) text.beginning = sample.text.substr(0, cut);
        if (Below(2) > 0) text.end = sample.text.substr(cut);
        do {
            text.piece.clear();
            for (std::size_t scraps = 1 + Below(4); scraps > 0; --scraps) text.piece += Scrap(sample);
            // Without markers they become a part of a value or tag.
            if (Below(2) > 0) std::erase(text.piece, sample.IsXml() ? '<' : '/');
        } while (text.piece.empty());
        return text;
    }

private:
    /// Mostly that of a line or tag.
    std::size_t StartIn(const Sample& sample) {
        const std::size_t place = Below(sample.text.size());
        if (Below(4) == 0) return place;
        return sample.IsXml() ? std::min(sample.text.find('<', place), sample.text.size())
                              : sample.text.rfind('\n', place) + 1;
    }

    std::string Scrap(const Sample& sample) {
        constexpr std::string_view kBehind[] = {"\n", "\n\n", "//", "/", " ", ""};
        constexpr std::string_view kBehindXml[] = {"\n", "<!--", "-->",  "<![CDATA[", "]]>", "<?a ", "?>",
                                                   ">",  "<a>",  "</a>", "\"",        "&",   " ",    ""};
        const std::string scrap = sample.text.substr(StartIn(sample), Below(51));
        return scrap + std::string(sample.IsXml() ? kBehindXml[Below(std::size(kBehindXml))]
                                                  : kBehind[Below(std::size(kBehind))]);
    }

    const std::vector<Sample>& samples_;
    std::mt19937 random_;
};

void Print(const char* what, std::string_view text) {
    std::printf("%s: \"", what);
    for (const char c : text) std::fputs(c == '\n' ? "\\n" : std::string(1, c).c_str(), stdout);
    std::puts("\"");
}

}  // namespace

int main(int argc, char** argv) {
    const double seconds = argc > 1 ? std::stod(argv[1]) : 120;
    const unsigned seed = argc > 2 ? static_cast<unsigned>(std::stoul(argv[2])) : std::random_device()();
    KeepMemory();
    const OwnHost settings;
    ImportSampleStandard();
    ImportSampleCatalogue();
    const std::vector<Sample> samples = ReadSamples();
    RandomTexts texts(samples, seed);
    std::printf("seed %u\n", seed);

    int count = 0;
    for (const auto start = std::chrono::steady_clock::now();
         std::chrono::steady_clock::now() - start < std::chrono::duration<double>(seconds); ++count) {
        const Sample& sample = texts.NextSample();
        Repeated text = texts.Next(sample);
        // Some costs show late.
        std::size_t length = 10'000;
        while (length < 160'000 && texts.Below(3) == 0) length *= 4;
        std::optional<std::string> call = FindSlowCall(text, {sample.message, length});
        if (call) call = FindSlowCall(text, {sample.message, length, *call, 2, 3});
        if (!call) continue;

        std::printf("%s of %s is slow.\n", call->c_str(), sample.message.mtfId.c_str());
        std::fflush(stdout);
        Shorten(text, {sample.message, length, *call, 1, 2});
        Print("Beginning", text.beginning);
        Print("Again and again", text.piece);
        Print("End", text.end);
        return 1;
    }
    std::printf("%d texts, none is slow.\n", count);
}
