#include <iterator>
#include <optional>

#include <boost/regex.hpp>

#include "api/back_end/status.h"
#include "api/dispatch/delegator.h"
#include "runtime/ascii.h"

// Finding a message in a longer text, such as one that arrived in sections.

namespace Dunex::Engine {

namespace {

/// Without lines such as "S E C T I O N 2 OF 3".
std::string RemoveSectionLines(const char* text, std::size_t length) {
    static const boost::regex sectionLine("^S E C T I O N [0-9]+ O ?F [0-9]+\r*\n");
    std::string result;
    boost::regex_replace(std::back_inserter(result), text, text + length, sectionLine, "");
    return result;
}

/// The field with this number behind the first "MSGID"; none when the text ends before it.
std::optional<std::string> MsgidField(const std::string& text, int number) {
    std::size_t start = text.find("MSGID");
    for (; number > 0 && start != std::string::npos; --number) {
        start = text.find('/', start);
        if (start != std::string::npos) ++start;
    }
    if (start == std::string::npos) return std::nullopt;
    return std::string(Ascii::Trim(std::string_view(text).substr(start, text.find('/', start) - start)));
}

/// A message text ends with its last set; the line feed behind it belongs to what follows.
void MoveLineFeedBehind(std::string& content, std::optional<std::string>& after) {
    if (!content.ends_with('\n')) return;
    content.pop_back();
    after = "\n" + after.value_or("");
}

}  // namespace

int Delegator::ExtractBuffer(const char* hostText, std::size_t length, const MsgId* message,
                             OptionalText& before, OptionalText& content, OptionalText& after, bool binary) {
    if (!hostText || length == 0 || (!binary && *hostText == '\0')) return Status::kNoText;

    const std::string text = RemoveSectionLines(hostText, length);
    const auto ask = [&](Delegate& backEnd, const MsgId* id) {
        before = content = after = std::nullopt;
        return backEnd.ExtractBuffer(text, id, before, content, after, binary);
    };

    int status = 0;
    if (message) {
        status = ask(BackEndOf(message), message);
    } else {
        const MsgId named = MsgIdFromMsgidSet(text);
        status = ask(*backEnds_.legacy, &named);
        if (status != 0) status = ask(*backEnds_.standards, &named);
    }
    if (status == 0 && content && !binary) MoveLineFeedBehind(*content, after);
    return status;
}

MsgId Delegator::MsgIdFromMsgidSet(const std::string& text) {
    const std::optional<std::string> first = MsgidField(text, 1);
    const std::optional<std::string> second = MsgidField(text, 2);
    CatalogueList catalogues;
    if (!first || GetAllZoroList(catalogues) < 0) return {};

    for (const auto& catalogue : catalogues) {
        MessageListHandle messages;
        if (GetMtfList(catalogue->zoroId, messages.slot()) < 0) return {};
        for (const MTF_MESSAGE_LIST_T* message = messages.get(); message; message = message->next) {
            if (first == message->mtf_id || second == message->mtf_id) return {"", "", message->mtf_id};
        }
    }
    return {};
}

}  // namespace Dunex::Engine
