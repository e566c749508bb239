#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include <dunex/engine.h>

#include "end_to_end/message_trips.h"

// The typos of people who type messages by hand: each text has a single one.

struct Typo {
    std::string text = {};
    int line = 0;         ///< from 1
    std::size_t set = 0;  ///< which one has it, from 0
};

/// A right message, and what typing makes of the sets behind MSGID.
class TypedMessage {
public:
    using Sets = std::vector<std::string>;

    explicit TypedMessage(std::string_view text) {
        while (!text.empty()) {
            const std::size_t end = std::min(text.find("//\n"), text.size() - 3) + 3;
            sets_.emplace_back(text.substr(0, end));
            text.remove_prefix(end);
            if (sets_.back().starts_with("MSGID/")) first_ = sets_.size();
        }
    }

    /// A marker is missing, doubled or half of it, a field is added, or a value is wrong.
    std::vector<Typo> MarksAndValues() const {
        std::vector<Typo> typos;
        for (std::size_t i = first_; i < sets_.size(); ++i) {
            const std::string& set = sets_[i];
            const std::size_t name = set.find('/');
            for (std::size_t place = name, next = 0; place != set.npos; place = set.find('/', next)) {
                next = set.find_first_not_of('/', place);
                const auto add = [&](std::string_view typed) {
                    typos.push_back(Type(i, place, next, typed));
                };
                if (place != name) add("=" + set.substr(place, next - place));
                if (set[next] != '\n') {
                    for (const std::string_view typed : {"", "//", "/X/"}) add(typed);
                } else if (!EndsWithFreeText(set)) {
                    for (const std::string_view typed : {"", "/", "/ /", "///", "////", "/X//"}) add(typed);
                }
            }
        }
        return typos;
    }

    std::vector<std::string> Doubled() const {
        return ForEachSet([](Sets& sets, auto set) { sets.insert(set, std::string(*set)); });
    }
    std::vector<std::string> Forgotten() const {
        return ForEachSet([](Sets& sets, auto set) { sets.erase(set); });
    }
    /// With the next one.
    std::vector<std::string> Exchanged() const {
        return ForEachSet([](Sets& sets, auto set) {
            if (set + 1 != sets.end()) std::iter_swap(set, set + 1);
        });
    }
    std::vector<std::string> MovedToTheFront() const {
        return ForEachSet([this](Sets& sets, auto set) {
            std::rotate(sets.begin() + static_cast<std::ptrdiff_t>(first_), set, set + 1);
        });
    }
    std::vector<std::string> MovedToTheEnd() const {
        return ForEachSet([](Sets& sets, auto set) { std::rotate(set, set + 1, sets.end()); });
    }

private:
    /// Without its "//" nothing tells whether the next line belongs to the text.
    static bool EndsWithFreeText(std::string_view set) {
        constexpr std::string_view kNames[] = {"AMPN", "NARR",  "GENTEXT", "GREETING",
                                               "MORE", "TOPIC", "RMKS",    "ANSWER"};
        return std::ranges::find(kNames, set.substr(0, set.find('/'))) != std::end(kNames);
    }

    Typo Type(std::size_t set, std::size_t begin, std::size_t end, std::string_view typed) const {
        Typo typo{.set = set};
        for (std::size_t i = 0; i < sets_.size(); ++i) {
            if (i == set) {
                const std::string before = typo.text + sets_[i].substr(0, begin);
                typo.line = static_cast<int>(std::ranges::count(before, '\n')) + 1;
                typo.text = before + std::string(typed) + sets_[i].substr(end);
            } else {
                typo.text += sets_[i];
            }
        }
        return typo;
    }

    template <class Change> std::vector<std::string> ForEachSet(Change change) const {
        std::vector<std::string> texts;
        for (std::size_t i = first_; i < sets_.size(); ++i) {
            Sets sets = sets_;
            change(sets, sets.begin() + static_cast<std::ptrdiff_t>(i));
            std::string& text = texts.emplace_back();
            for (const std::string& set : sets) text += set;
        }
        return texts;
    }

    Sets sets_;
    std::size_t first_ = 0;
};

/// A message as its operator has it: what is wrong, and what it says.
class OperatorView {
public:
    OperatorView(std::string_view text, const Dunex::Engine::MsgId& message, bool keepUnrecognised = false) {
        using namespace Dunex::Engine;
        constexpr int kOptions = kCheckStructure | kCheckValues | kCheckRules | kReportAllErrors;
        RAW_T unused{};
        const std::string own(text);
        findings = ValidateBuffer(&message, kOptions, 0, 0, AsRaw(own), false, unused);
        CollectSets(MessageTrips(message, keepUnrecognised).Read(own).tree.get());
    }

    bool HasFinding(int code) const {
        return Count([&](const auto& finding) { return finding.code == code; }) != 0;
    }
    /// Without findings there is nothing to look for.
    bool NamesLine(int line) const {
        return !findings || Count([&](const auto& finding) { return finding.line == line; }) != 0;
    }
    int CountFindings() const {
        return Count([](const auto&) { return true; });
    }
    /// In their order, but for one.
    bool HasSetsOf(const OperatorView& right, std::size_t butFor) const {
        auto next = sets.begin();
        for (std::size_t i = 0; i < right.sets.size(); ++i) {
            if (i == butFor) continue;
            next = std::find(next, sets.end(), right.sets[i]);
            if (next == sets.end()) return false;
            ++next;
        }
        return true;
    }

    Dunex::Engine::ErrorListHandle findings;
    std::vector<std::string> sets;  ///< the place of each, with its values

private:
    int Count(auto isMeant) const {
        int count = 0;
        for (const auto* finding = findings.get(); finding; finding = finding->next)
            count += isMeant(*finding);
        return count;
    }

    void CollectSets(const Dunex::Engine::MtfNode* node) {
        using Dunex::Engine::MtfNodeKind;
        for (; node; node = node->next) {
            if (node->GetKind() == MtfNodeKind::Set) sets.push_back(std::to_string(node->GetProd()));
            if (node->GetKind() >= MtfNodeKind::CompositeValue) {
                sets.back() += "/" + GetMtfNodeValue(node);
            } else {
                CollectSets(node->GetFirstChild());
            }
        }
    }
};

inline int CountFindings(const std::vector<std::string>& texts, const Dunex::Engine::MsgId& message) {
    int findings = 0;
    for (const std::string& text : texts) findings += OperatorView(text, message).CountFindings();
    return findings;
}
