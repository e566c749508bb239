#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

#include "api/dispatch/dispatcher.h"
#include "api/plain/status.h"
#include "runtime/ascii.h"
#include "runtime/regex.h"
#include "runtime/text_codec.h"
#include "runtime/xml_extent.h"
#include "shared/extraction/message_search.h"

// Finding a message in a longer text, such as one that arrived in sections.

namespace Dunex::Engine {

namespace {

/// Without lines such as "S E C T I O N 2 OF 3".
std::string RemoveSectionLines(std::string_view text) {
    static const auto& sectionLine = *new Regex("^S E C T I O N [0-9]+ O ?F [0-9]+\r*\n");
    std::string result;
    boost::regex_replace(std::back_inserter(result), text.begin(), text.end(), sectionLine, "");
    return result;
}

/// The field with this number in a set; none when the text ends before it.
std::optional<std::string> FieldOf(std::string_view set, int number) {
    for (; number > 0; --number) {
        const std::size_t marker = set.find('/');
        if (marker == set.npos) return std::nullopt;
        set.remove_prefix(marker + 1);
    }
    set = Ascii::TrimLeft(set);
    return std::string(Ascii::TrimRight(set.substr(0, set.find_first_of("/\n"))));
}

/// Whether this part of a text does.
bool BeginsLine(std::string_view text, std::string_view part) {
    return part.data() == text.data() || part.data()[-1] == '\n';
}

/// A message text ends with its last set; the line end behind it belongs to what follows.
void MoveLineEndBehind(MessageParts& parts) {
    if (!parts.content || !parts.content->ends_with('\n')) return;
    const std::size_t end = parts.content->size() - (parts.content->ends_with("\r\n") ? 2 : 1);
    parts.after = parts.content->substr(end) + parts.after.value_or("");
    parts.content->resize(end);
}

}  // namespace

Answer<MessageParts> Dispatcher::ExtractBuffer(std::string_view hostText, const MsgId* message, bool binary) {
    if (hostText.empty() || (!binary && hostText.front() == '\0')) return {Status::kNoText};

    const std::string text = binary ? std::string(hostText) : RemoveSectionLines(hostText);
    std::string copy;
    const std::string_view plain = binary ? text : WithPlainBlanks(text, copy);
    const std::string_view namingSet = Shared::FindNamingSet(plain);
    const MsgId named = message ? *message : MsgIdFromMsgidSet(namingSet);
    // Where no line begins with the set that names a message, an XML document could hold it, and lines around
    // that could look like sets.
    const bool isXmlFirst = !binary && (namingSet.empty() || !BeginsLine(plain, namingSet));
    Answer<MessageParts> answer{Status::kNoText};
    if (isXmlFirst) answer = ExtractXml(text);
    if (answer.status != 0)
        answer = (message ? BackEndOf(*message) : Legacy()).ExtractBuffer(plain, &named, binary);
    if (answer.status != 0 && !binary && !isXmlFirst) {
        if (Answer<MessageParts> xml = ExtractXml(text); xml.status == 0) answer = std::move(xml);
    }
    if (answer.status != 0 && !message) answer = Standards().ExtractBuffer(plain, &named, binary);
    if (answer.status == 0 && !binary) MoveLineEndBehind(answer.result);
    return answer;
}

Answer<MessageParts> Dispatcher::ExtractXml(std::string_view text) {
    text = Ascii::TrimRight(text);
    const std::string_view document = FindXmlDocument(text, [&](std::string_view found) {
        return std::ranges::any_of(inOrder_, [&](BackEnd* backEnd) {
            return backEnd->IdentifyMsg(found).status != Status::kNotIdentified;
        });
    });
    if (document.empty()) return {Status::kNoText};
    const auto begin = static_cast<std::size_t>(document.data() - text.data());
    return {0,
            {std::string(text.substr(0, begin)), std::string(document),
             std::string(text.substr(begin + document.size()))}};
}

MsgId Dispatcher::MsgIdFromMsgidSet(std::string_view namingSet) {
    const std::optional<std::string> first = FieldOf(namingSet, 1);
    const std::optional<std::string> second = FieldOf(namingSet, 2);
    if (!first) return {};

    const Answer<CatalogueList> catalogues = GetAllZoroList();
    if (catalogues.status < 0) return {};
    for (const auto& catalogue : catalogues.result) {
        const auto messages = BackEndOf(catalogue->zoroId).GetMtfList(catalogue->zoroId);
        if (messages.status < 0) return {};
        for (const MTF_MESSAGE_LIST_T* message = messages.result.get(); message; message = message->next) {
            if (first == message->mtf_id || second == message->mtf_id) return {"", "", message->mtf_id};
        }
    }
    return {};
}

}  // namespace Dunex::Engine
