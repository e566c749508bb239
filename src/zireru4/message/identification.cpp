#include <algorithm>
#include <list>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "runtime/ascii.h"
#include "runtime/join_lines.h"
#include "runtime/mtf_namespace.h"
#include "runtime/text_codec.h"
#include "runtime/xml_extent.h"
#include "runtime/xml_reader.h"
#include "store/derived.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/text_tokenizer.h"

// A text is read once, however many messages are known: what its identifying fields say is collected, and the
// messages are looked up by that. Most often the first set says all, and the others are not even read.

namespace Zireru4 {
namespace {

using Dunex::Engine::MsgId;
using Texts = std::unordered_set<std::string>;
using Baselines = std::vector<const SchemaData*>;

/// The messages of a baseline by their names.
class MessageNames {
public:
    explicit MessageNames(const SchemaData& baseline) : baseline_(baseline) {
        for (std::size_t i = 0; i < baseline.messages.size(); ++i) {
            const MessageData& message = *baseline.messages[i];
            byName_[Ascii::ToUpper(message.name)].push_back(i);
            byXmlName_[std::string(message.xmlName)].push_back(i);
        }
    }

    /// Those that are valid today, in the order of the baseline. Names are in capitals.
    std::vector<MsgId> Find(const Texts& names) const {
        Numbers found;
        for (const std::string& name : names) Append(byName_, name, found);
        std::sort(found.begin(), found.end());
        return Active(found);
    }
    std::vector<MsgId> FindByXmlName(std::string_view name) const {
        Numbers found;
        Append(byXmlName_, std::string(name), found);
        return Active(found);
    }

private:
    using Numbers = std::vector<std::size_t>;
    using Index = std::unordered_map<std::string, Numbers>;

    static void Append(const Index& index, const std::string& name, Numbers& found) {
        const auto entry = index.find(name);
        if (entry != index.end()) found.insert(found.end(), entry->second.begin(), entry->second.end());
    }

    std::vector<MsgId> Active(const Numbers& numbers) const {
        std::vector<MsgId> ids;
        for (const std::size_t number : numbers) {
            const MessageData& message = *baseline_.messages[number];
            if (!message.IsActive()) continue;
            ids.push_back(
                {std::string(baseline_.zoroId), std::string(baseline_.title), std::string(message.name)});
        }
        return ids;
    }

    const SchemaData& baseline_;
    Index byName_, byXmlName_;
};

void Append(const std::vector<MsgId>& found, std::vector<MsgId>& candidates) {
    candidates.insert(candidates.end(), found.begin(), found.end());
}

// ---- XML

bool IsNamespaceOf(const SchemaData& baseline, const std::string& uri) {
    const auto parts = ReadMtfNamespace(uri).value_or(Dunex::Engine::SchemaReference());
    const std::string zoroId(baseline.zoroId);
    return uri == zoroId + ":" + parts.messageName || parts.baseNamespace == zoroId ||
           uri == baseline.targetNamespace;
}

/// True for every text that is XML.
bool IdentifyXmlMessage(std::string_view text, const Baselines& baselines, std::vector<MsgId>& candidates) {
    if (!MayBeXml(text)) return false;
    XmlReader reader(text);
    while (reader.Read() && !reader.IsStartElement()) {
    }
    if (!reader.IsOpen()) return false;

    const std::string uri = reader.GetNamespaceUri();
    for (const SchemaData* baseline : baselines) {
        if (!IsNamespaceOf(*baseline, uri)) continue;
        Append(DerivedFrom<MessageNames>(*baseline).FindByXmlName(reader.LocalNameView()), candidates);
    }
    return true;
}

// ---- Text

bool Contains(const List<std::int32_t>& numbers, std::int32_t number) {
    return std::find(numbers.begin(), numbers.end(), number) != numbers.end();
}

/// Free text behind other fields, or in a set with a field for the name, ends at the next marker: fields that
/// identify the message may follow.
ScanMode ModeOfField(const IdentifyingFields& fields, std::int32_t number) {
    if (!Contains(fields.freeText, number)) return ScanMode::Normal;
    return number == 1 && fields.messageName.empty() ? ScanMode::FreeText : ScanMode::MultiLine;
}

/// A line end that cuts a text may have taken the place of a blank.
void Add(std::string_view field, Texts& texts) {
    field = Ascii::Trim(field);
    for (const std::string_view lineEnd : {"", " "}) texts.insert(Ascii::ToUpper(JoinLines(field, lineEnd)));
}

/// Whether a set of this name may stand in the text. A line end may have cut the name, but never both of two
/// parts that overlap.
bool MayHaveSet(std::string_view text, std::string_view name) {
    const std::size_t middle = name.size() / 2;
    return text.find(name.substr(0, middle + 1)) != text.npos || text.find(name.substr(middle)) != text.npos;
}

bool HaveSameIdentifyingFields(const SchemaData& left, const SchemaData& right) {
    const auto isSame = [](const auto& a, const auto& b) {
        return a.first == b.first.View() && a.second.messageName == b.second.messageName &&
               a.second.standardName == b.second.standardName && a.second.version == b.second.version &&
               a.second.freeText == b.second.freeText;
    };
    return std::equal(left.identifyingFields.begin(), left.identifyingFields.end(),
                      right.identifyingFields.begin(), right.identifyingFields.end(), isSame);
}

/// What the identifying fields of a text say, in capitals.
class Marks {
public:
    Marks(std::string_view text, const SchemaData& baseline)
        : baseline_(baseline),
          tokenizer_(
              text, [&baseline](std::string_view set) { return baseline.FindIdentifyingFields(set); },
              errors_) {
        tokenizer_.Step();
        while (CanGoOn() && !hasIdentifyingSet_) ReadSet();
        const auto mayFollow = [&](const auto& set) { return MayHaveSet(tokenizer_.Rest(), set.first); };
        if (!std::ranges::any_of(baseline.identifyingFields, mayFollow)) return;
        while (CanGoOn()) ReadSet();
    }

    /// Baselines that identify messages by the same fields share a reading.
    bool Serve(const SchemaData& baseline) const { return HaveSameIdentifyingFields(baseline_, baseline); }

    /// With its version.
    bool NameStandardOf(const SchemaData& baseline) const {
        return standards_.contains(Ascii::ToUpper(baseline.standard)) &&
               versions_.contains(Ascii::ToUpper(baseline.version));
    }
    /// The messages that the text names. Behind the set that does so others may speak of messages, too, such
    /// as the one that is answered.
    std::vector<MsgId> Find(const MessageNames& messages) const {
        Texts names;
        const IdentifyingFields* naming = nullptr;
        for (const auto& [set, told] : names_) {
            if (naming && set != naming) continue;
            names.insert(told.begin(), told.end());
            if (!set->messageName.empty() && !messages.Find(told).empty()) naming = set;
        }
        return messages.Find(names);
    }
    /// In a whole set, whatever a mail has behind it, and whether or not there is such a message.
    bool TellName() const { return tellName_; }

private:
    bool CanGoOn() const { return !isOver_ && !tokenizer_.AtEnd(); }

    void ReadSet() {
        const IdentifyingFields* fields = baseline_.FindIdentifyingFields(tokenizer_.SetName());
        if (fields) {
            hasIdentifyingSet_ = true;
            isOver_ = !ReadFields(*fields);
            if (isOver_) return;
        } else {
            tokenizer_.SetScanMode(ScanMode::FreeText);
        }
        isOver_ = !tokenizer_.SkipToNextSet();
    }

    /// False when the set is damaged.
    bool ReadFields(const IdentifyingFields& fields) {
        std::int32_t number = 0;
        Texts& names = names_.emplace_back(&fields, Texts()).second;
        while (!tokenizer_.AtEnd() && !tokenizer_.IsAtSetEnd()) {
            if (number == 0 || tokenizer_.IsAfterField()) {
                tokenizer_.SetScanMode(ModeOfField(fields, number + 1));
            }
            KeepLayoutFindings(errors_, LayoutFindings::None);
            if (!errors_.empty() || !tokenizer_.Step()) return false;
            if (!tokenizer_.IsAtFieldValue()) continue;

            ++number;
            const std::string_view text = tokenizer_.TokenText();
            if (fields.messageName.empty() || Contains(fields.messageName, number)) Add(text, names);
            if (Contains(fields.standardName, number)) Add(text, standards_);
            if (Contains(fields.version, number)) Add(text, versions_);
        }
        KeepLayoutFindings(errors_, LayoutFindings::None);
        const bool hasName = !fields.messageName.empty() && fields.messageName.front() <= number;
        tellName_ = tellName_ || (hasName && errors_.empty());
        return true;
    }

    const SchemaData& baseline_;
    ValidationErrors errors_;
    TextTokenizer tokenizer_;
    std::vector<std::pair<const IdentifyingFields*, Texts>> names_;  ///< that each set may tell
    Texts standards_, versions_;
    bool tellName_ = false;
    bool hasIdentifyingSet_ = false;
    bool isOver_ = false;  ///< the text cannot be read any further
};

/// A message that the text names together with the standard and its version matches exactly. The others count
/// only when there is none of these. True when a set has told the name, whether or not anybody knows it.
bool IdentifyMtfMessage(std::string_view text, const Baselines& baselines, std::vector<MsgId>& candidates) {
    std::list<Marks> readings;
    const auto marksFor = [&](const SchemaData& baseline) -> const Marks& {
        const auto known =
            std::ranges::find_if(readings, [&](const Marks& marks) { return marks.Serve(baseline); });
        return known == readings.end() ? readings.emplace_back(text, baseline) : *known;
    };
    for (const bool isExact : {true, false}) {
        for (const SchemaData* baseline : baselines) {
            const Marks& marks = marksFor(*baseline);
            if (marks.NameStandardOf(*baseline) != isExact) continue;
            Append(marks.Find(DerivedFrom<MessageNames>(*baseline)), candidates);
        }
        if (!candidates.empty()) break;
    }
    return std::ranges::any_of(readings, &Marks::TellName);
}

/// From the next line on that begins with a set which names messages; empty when there is none.
std::string_view FromNextNamingSet(std::string_view text, const Baselines& baselines) {
    while (!text.empty()) {
        text = Ascii::TrimLeft(text.substr(std::min(text.find_first_of("\r\n"), text.size())));
        const std::string_view name = text.substr(0, text.find_first_of("/\r\n"));
        const std::string_view fields = Ascii::TrimLeft(text.substr(name.size()));
        const auto isNamedBy = [&](const SchemaData* baseline) {
            return baseline->FindIdentifyingFields(Ascii::TrimRight(name));
        };
        const bool hasFields = fields.starts_with('/') && !fields.starts_with("//");
        if (hasFields && std::ranges::any_of(baselines, isNamedBy)) break;
    }
    return text;
}

}  // namespace

bool IdentifyMessage(std::string_view text, const OpenStores& stores, std::vector<MsgId>& candidates) {
    Baselines baselines;
    for (const auto& store : stores) {
        SchemaManager* const accepted = store->Accepted();
        if (accepted && accepted->Root().state != RecordState::SetAside)
            baselines.push_back(&accepted->Root());
    }
    if (IdentifyXmlMessage(text, baselines, candidates)) return true;
    std::string plain;
    text = WithPlainBlanks(text, plain);
    // Lines in front of the message may keep it from being read, also some that begin with such a set.
    constexpr int kMostAttempts = 6;
    for (int attempt = 1; !text.empty() && attempt <= kMostAttempts; ++attempt) {
        if (IdentifyMtfMessage(text, baselines, candidates) || !candidates.empty()) break;
        text = FromNextNamingSet(text, baselines);
    }
    return !candidates.empty();
}

}  // namespace Zireru4
