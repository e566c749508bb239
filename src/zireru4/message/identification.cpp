#include <algorithm>
#include <list>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "runtime/ascii.h"
#include "runtime/mtf_namespace.h"
#include "runtime/xml_extent.h"
#include "runtime/xml_reader.h"
#include "store/derived.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/text_tokenizer.h"
#include "zireru4/message/xml_parser.h"

// A text is read once, however many messages are known: what its identifying fields say is collected, and the
// messages are looked up by that.

namespace Zireru4 {
namespace {

using Dunex::Engine::MsgId;
using Texts = std::unordered_set<std::string>;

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
    std::vector<MsgId> FindByXmlName(const std::string& name) const {
        Numbers found;
        Append(byXmlName_, name, found);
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
    MtfNamespace parts;
    ParseMtfNamespace(uri, parts);
    const std::string zoroId(baseline.zoroId);
    return uri == zoroId + ":" + parts.name || parts.base == zoroId || uri == baseline.targetNamespace;
}

/// True for every text that is XML.
bool IdentifyXmlMessage(std::string_view text, const OpenStores& baselines, std::vector<MsgId>& candidates) {
    if (!MayBeXml(text)) return false;
    XmlReader reader(text);
    while (reader.Read() && !reader.IsStartElement()) {
    }
    if (!reader.IsOpen()) return false;

    const std::string uri = reader.GetNamespaceUri();
    for (const auto& store : baselines) {
        SchemaManager* const accepted = store->Accepted();
        if (!accepted || accepted->Root().kind == RecordState::SetAside) continue;
        if (!IsNamespaceOf(accepted->Root(), uri)) continue;
        Append(DerivedFrom<MessageNames>(accepted->Root()).FindByXmlName(reader.GetLocalName()), candidates);
    }
    return true;
}

// ---- Text

/// What the identifying fields of a text say, in capitals.
struct Marks {
    Texts names, standards, versions;
    bool isBroken = false;  ///< the reading has ended inside a set
};

bool Contains(const List<std::int32_t>& numbers, std::int32_t number) {
    return std::find(numbers.begin(), numbers.end(), number) != numbers.end();
}

/// Free text behind other fields ends at the next marker: fields that identify the message may follow.
ScanMode ModeOfField(const IdentifyingFields& fields, std::int32_t number) {
    if (!Contains(fields.freeText, number)) return ScanMode::Normal;
    return number == 1 ? ScanMode::FreeText : ScanMode::MultiLine;
}

/// A line end that cuts a text may have taken the place of a blank.
void Add(std::string_view field, Texts& texts) {
    std::string text = Ascii::ToUpper(field);
    if (const std::size_t lineEnd = text.find_first_of("\r\n"); lineEnd != text.npos) {
        text.replace(lineEnd, text.find_first_not_of("\r\n", lineEnd) - lineEnd, " ");
        texts.insert(text);
        text.erase(lineEnd, 1);
    }
    texts.insert(std::move(text));
}

/// False when the set is damaged.
bool ReadFields(MtfTextTokenizer& tokenizer, ValidationErrors& errors, const IdentifyingFields& fields,
                Marks& marks) {
    std::int32_t number = 0;
    while (!tokenizer.AtEnd() && !tokenizer.IsAtSetEnd()) {
        if (number == 0 || tokenizer.IsAfterField()) {
            tokenizer.SetScanMode(ModeOfField(fields, number + 1));
        }
        KeepLayoutFindings(errors, LayoutFindings::None);
        if (!errors.empty() || !tokenizer.Step()) return false;
        if (!tokenizer.IsAtFieldValue()) continue;

        ++number;
        const std::string_view text = tokenizer.TokenText();
        if (fields.messageName.empty() || Contains(fields.messageName, number)) Add(text, marks.names);
        if (Contains(fields.standardName, number)) Add(text, marks.standards);
        if (Contains(fields.version, number)) Add(text, marks.versions);
    }
    return true;
}

Marks ReadMarks(std::string_view text, const SchemaData& baseline) {
    Marks marks;
    ValidationErrors errors;
    const auto fieldsOf = [&](std::string_view set) { return baseline.FindIdentifyingFields(set); };
    MtfTextTokenizer tokenizer(text, fieldsOf, errors);
    tokenizer.Step();
    while (!tokenizer.AtEnd()) {
        if (const IdentifyingFields* fields = fieldsOf(tokenizer.SetName())) {
            if (!ReadFields(tokenizer, errors, *fields, marks)) break;
        } else {
            tokenizer.SetScanMode(ScanMode::AnySet);
        }
        marks.isBroken = !tokenizer.SkipToNextSet() && !tokenizer.AtEnd();
        if (marks.isBroken) break;
    }
    return marks;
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

/// Reads a text as the baselines want it. Those that identify messages by the same fields share a reading.
class Readings {
public:
    explicit Readings(std::string_view text) : text_(text) {}

    const Marks& For(const SchemaData& baseline) {
        for (const Reading& reading : readings_) {
            if (HaveSameIdentifyingFields(*reading.baseline, baseline)) return reading.marks;
        }
        return readings_.emplace_back(Reading{&baseline, ReadMarks(text_, baseline)}).marks;
    }

private:
    struct Reading {
        const SchemaData* baseline;
        Marks marks;
    };
    std::string_view text_;
    std::list<Reading> readings_;
};

/// A message that the text names together with the standard and its version matches exactly. The others count
/// only when there is none of these.
void IdentifyMtfMessage(std::string_view text, const OpenStores& baselines, std::vector<MsgId>& candidates) {
    Readings readings(text);
    bool hasExactMatch = false;
    for (const auto& store : baselines) {
        SchemaManager* const accepted = store->Accepted();
        if (!accepted || accepted->Root().kind == RecordState::SetAside) continue;
        const SchemaData& baseline = accepted->Root();

        const Marks& marks = readings.For(baseline);
        const bool isExact = marks.standards.count(Ascii::ToUpper(baseline.standard)) != 0 &&
                             marks.versions.count(Ascii::ToUpper(baseline.version)) != 0;
        if (!isExact && (hasExactMatch || marks.isBroken)) continue;

        const std::vector<MsgId> found = DerivedFrom<MessageNames>(baseline).Find(marks.names);
        if (isExact && !hasExactMatch && !found.empty()) {
            candidates.clear();
            hasExactMatch = true;
        }
        Append(found, candidates);
    }
}

}  // namespace

bool IdentifyMessage(std::string_view text, const OpenStores& baselines, std::vector<MsgId>& candidates) {
    if (IdentifyXmlMessage(text, baselines, candidates)) return true;
    IdentifyMtfMessage(text, baselines, candidates);
    return !candidates.empty();
}

}  // namespace Zireru4
