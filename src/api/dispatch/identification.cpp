#include <algorithm>
#include <optional>
#include <utility>

#include "api/dispatch/dispatcher.h"
#include "api/plain/entry_list.h"
#include "api/plain/status.h"
#include "runtime/ascii.h"
#include "runtime/join_lines.h"
#include "runtime/regex.h"
#include "runtime/text_codec.h"
#include "runtime/xml_extent.h"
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
        if (reader.IsProcessingInstruction() && reader.LocalNameView() == "zolt") return std::nullopt;
        if (!reader.IsStartElement()) continue;

        std::string result = reader.GetNamespaceUri();
        if (result.starts_with("urn:mtf:xqv:")) return std::nullopt;
        return result;
    }
    return "";
}

bool IdentifyXml(std::string_view document, SchemaReference& standard) {
    const std::optional<std::string> xmlNamespace = NamespaceOfStandard(document);
    if (!xmlNamespace) return false;

    SchemaReference parts(*xmlNamespace);
    std::replace(parts.messageName.begin(), parts.messageName.end(), '_', ' ');
    Describe(standard, parts.messageName, parts.standard, parts.version);
    return true;
}

/// The first set that names a message decides, also when it names no standard.
bool IdentifyMsgidSet(std::string_view text, SchemaReference& standard) {
    static const auto& msgidSet = *new Regex(R"(^[ \t]*MSGID\s*/([^/]+)/([^/]*)/([^/]*)/)");
    static const auto& standards =
        *new Regex(R"(MIL-STD-6040\(SERIES\)|APP-11\(.\)|LEDGERS AND LOGBOOK|RARUVUZO)");

    std::string plain;
    text = WithPlainBlanks(text, plain);
    boost::match_results<std::string_view::const_iterator> match;
    if (!boost::regex_search(text.begin(), text.end(), match, msgidSet)) return false;
    const auto field = [&](int number) {
        return JoinLines(Ascii::Trim({match[number].first, match[number].second}));
    };
    if (!boost::regex_match(field(2), standards) || field(3).empty()) return false;

    Describe(standard, field(1), field(2), field(3));
    return true;
}

int CountErrors(const MessageAnswer& answer) {
    int count = 0;
    for (const MSG_ERRORCODE_LIST_T* error = answer.errors.get(); error; error = error->next) ++count;
    return count;
}

/// Whether an answer takes the place of the best one so far, which has no identity when there is none yet.
bool IsBetter(const MessageAnswer& answer, const MessageAnswer& best) {
    if (answer.status == best.status) {
        return !best.id || CountErrors(answer) <= CountErrors(best);
    }
    if (answer.status == 0) return true;
    return best.status != 0 && best.status != Status::kOnlyWarnings && answer.status > best.status;
}

}  // namespace

bool Dispatcher::IdentifyText(std::string_view text, SchemaReference& standard) {
    Describe(standard, "", "", "");
    return DeclaresXml(text) ? IdentifyXml(text, standard) : IdentifyMsgidSet(text, standard);
}

std::span<BackEnd* const> Dispatcher::BackEndsFor(std::string_view text, SchemaReference& standard) {
    const std::span<BackEnd* const> all = inOrder_;
    return IdentifyText(text, standard) ? all.last(1) : all;
}

Answer<std::unique_ptr<MessageIdList>> Dispatcher::IdentifyMsg(std::string_view text,
                                                               SchemaReference& standard) {
    EntryListBuilder<MessageIdList> all;
    for (BackEnd* const backEnd : BackEndsFor(text, standard)) {
        auto answer = backEnd->IdentifyMsg(text);
        if (answer.status != Status::kNotIdentified) all.Append(std::move(answer.result));
    }
    std::unique_ptr<MessageIdList> candidates = all.Take();
    const int status = !candidates        ? Status::kNotIdentified
                       : candidates->next ? Status::kSeveralCandidates
                                          : 0;
    return {status, std::move(candidates)};
}

MessageAnswer Dispatcher::IdentifyAndValidateMsg(std::string_view text, int options,
                                                 SchemaReference& standard, bool identifyOnly) {
    MessageAnswer best{Status::kNoTree};
    bool isFirst = true;
    for (BackEnd* const backEnd : BackEndsFor(text, standard)) {
        MessageAnswer answer = backEnd->IdentifyAndValidateMsg(text, options, identifyOnly);
        const bool isBest = std::exchange(isFirst, false) || IsBetter(answer, best);
        if (!isBest || !answer.id || answer.id->zoroId.empty()) continue;
        best = std::move(answer);
        if (best.status == 0 && !best.errors) break;
    }
    return best;
}

}  // namespace Dunex::Engine
