#include <algorithm>
#include <optional>
#include <utility>

#include <boost/regex.hpp>

#include "api/back_end/status.h"
#include "api/dispatch/delegator.h"
#include "api/dispatch/entry_lists.h"
#include "api/dispatch/host_text.h"
#include "runtime/ascii.h"
#include "runtime/xml_reader.h"

namespace Dunex::Engine {

namespace {

void Describe(SchemaReference& standard, std::string messageName, std::string name, std::string version) {
    standard.targetNamespace = std::move(messageName);
    standard.baseNamespace = std::move(name);
    standard.organization = std::move(version);
}

/// The namespace of the root element; none for a document of a legacy catalogue.
std::optional<std::string> NamespaceOfStandard(std::string_view document) {
    XmlReader reader(document);
    while (reader.Read()) {
        if (reader.IsProcessingInstruction() && reader.GetLocalName() == "zolt") return std::nullopt;
        if (!reader.IsStartElement()) continue;

        std::string result = reader.GetNamespaceUri();
        if (result.starts_with("urn:mtf:xqv:")) return std::nullopt;
        return result;
    }
    return "";
}

bool IdentifyXml(const std::string& document, SchemaReference& standard) {
    const std::optional<std::string> xmlNamespace = NamespaceOfStandard(document);
    if (!xmlNamespace) return false;

    SchemaReference parts(*xmlNamespace);
    std::replace(parts.messageName.begin(), parts.messageName.end(), '_', ' ');
    Describe(standard, parts.messageName, parts.standard, parts.version);
    return true;
}

bool IdentifyMsgidSet(const std::string& text, SchemaReference& standard) {
    static const boost::regex msgidSet("^MSGID/([^/]+)/([^/]+)/([^/]+)/");
    static const boost::regex standards(R"(MIL-STD-6040\(SERIES\)|APP-11\(.\)|LEDGERS AND LOGBOOK|RARUVUZO)");

    boost::smatch match;
    if (!boost::regex_search(text, match, msgidSet)) return false;
    const auto field = [&](int number) { return std::string(Ascii::Trim(match[number].str())); };
    if (!boost::regex_match(field(2), standards)) return false;

    Describe(standard, field(1), field(2), field(3));
    return true;
}

int CountErrors(const ErrorListHandle& errors) {
    int count = 0;
    for (const MSG_ERRORCODE_LIST_T* error = errors.get(); error; error = error->next) ++count;
    return count;
}

/// Whether an answer takes the place of the best one so far, which has no identity when there is none yet.
bool IsBetter(const MessageAnswer& answer, const MessageAnswer& best) {
    if (answer.status == best.status) {
        return !best.id || CountErrors(answer.errors) <= CountErrors(best.errors);
    }
    if (answer.status == 0) return true;
    return best.status != 0 && best.status != Status::kOnlyWarnings && answer.status > best.status;
}

}  // namespace

bool Delegator::IdentifyText(const std::string& text, SchemaReference& standard) {
    Describe(standard, "", "", "");
    return IsXmlText(text) ? IdentifyXml(text, standard) : IdentifyMsgidSet(text, standard);
}

std::span<Delegate* const> Delegator::BackEndsFor(const std::string& text, SchemaReference& standard) {
    const std::span<Delegate* const> all = inOrder_;
    return IdentifyText(text, standard) ? all.last(1) : all;
}

int Delegator::IdentifyMsg(RAW_T hostText, MessageIdListHandle& candidates, SchemaReference& standard) {
    std::string text = TextOf(hostText);
    for (Delegate* const backEnd : BackEndsFor(text, standard)) {
        MessageIdListHandle answer;
        const int status = backEnd->IdentifyMsg(AsRaw(text), answer.slot());
        if (status != Status::kNotIdentified) MoveBehind(candidates, answer);
    }
    if (!candidates) return Status::kNotIdentified;
    return candidates->next ? Status::kSeveralCandidates : 0;
}

MessageAnswer Delegator::IdentifyAndValidateMsg(RAW_T hostText, int options, SchemaReference& standard,
                                                bool identifyOnly) {
    std::string text = TextOf(hostText);
    const auto ask = [&](Delegate& backEnd) {
        MessageAnswer answer;
        answer.status = backEnd.IdentifyAndValidateMsg(AsRaw(text), options, answer.id.slot(),
                                                       answer.errors.slot(), answer.tree, identifyOnly);
        return answer;
    };

    MessageAnswer best;
    best.status = Status::kNoTree;
    bool first = true;
    for (Delegate* const backEnd : BackEndsFor(text, standard)) {
        MessageAnswer answer = ask(*backEnd);
        if (answer.status != 0 && answer.id && HasError(answer, kNoFieldMarker) && !IsXmlText(text)) {
            // The back-ends behind this one get the repaired text too.
            std::string repaired = RepairText(*answer.id, ClassOf(answer.id.get()), text);
            if (repaired != text) {
                text = std::move(repaired);
                answer = ask(*backEnd);
            }
        }

        const bool isFirst = std::exchange(first, false);
        if (!answer.id || answer.id->zoroId.empty()) continue;
        if (!isFirst && !IsBetter(answer, best)) continue;
        best = answer;
        if (best.status == 0 && !best.errors) break;
    }
    return best;
}

}  // namespace Dunex::Engine
