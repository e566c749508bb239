#include "api/dispatch/dispatcher.h"

#include <utility>

#include "api/plain/catalogue_id.h"
#include "runtime/c_memory.h"
#include "runtime/own_exceptions.h"
#include "runtime/platform/folder_watch.h"
#include "runtime/platform/standard_streams.h"

namespace Dunex::Engine {

Dispatcher::Frame Dispatcher::Call() {
    // A creation that throws is tried again by the next call. Never destroyed: a host may call until its end.
    static Dispatcher* const instance = WithOwnExceptions([] { return new Dispatcher(CreateBackEnds()); });
    return Frame(*instance);
}

Dispatcher::Frame::Frame(Dispatcher& dispatcher) : dispatcher_(dispatcher) {
    if (dispatcher.openCalls_ == 0) {
        KeepClosedStreamsFree();
        WithOwnExceptions([&] {
            const FolderWatch::OneAnswer forBoth;
            for (BackEnd* const backEnd : dispatcher.inOrder_) backEnd->Refresh();
        });
    }
    ++dispatcher.openCalls_;
}

Dispatcher::Dispatcher(BackEnds backEnds)
    : backEnds_(std::move(backEnds)), inOrder_{backEnds_.legacy.get(), backEnds_.standards.get()} {}

BackEnd& Dispatcher::BackEndOf(const std::string& catalogueId) const {
    return IsLegacyId(catalogueId) ? Legacy() : Standards();
}

BackEnd& Dispatcher::BackEndOf(const MsgId* message, std::string_view text) {
    if (message) return BackEndOf(*message);
    SchemaReference standard;
    for (BackEnd* const backEnd : BackEndsFor(text, standard)) {
        if (backEnd->IdentifyMsg(text).status != Status::kNotIdentified) return *backEnd;
    }
    return Standards();
}

OptionalText Dispatcher::GenerateErrorDesc(const std::string& catalogueId, MSG_ERRORCODE_LIST_T* error,
                                           const MESSAGE_DEFINITION_T* definition,
                                           const Shared::SentenceOptions& options) {
    if (!error) return std::nullopt;
    BackEnd& backEnd = BackEndOf(catalogueId);
    return Shared::DescribeError(*error, definition, errorTexts_, options,
                                 [&](const std::string& rule, const Shared::RuleWording& wording) {
                                     return backEnd.DescribeRule(rule, wording);
                                 });
}

void Dispatcher::SetErrorString(unsigned code, const char* text) {
    errorTexts_.Replace(code, TextOf(text));
    for (BackEnd* const backEnd : inOrder_) backEnd->SetErrorString(code, text);
}

Answer<bool> Dispatcher::UpdateSchemas(MtfProgress* progress) {
    Legacy().UpdateSchemas(progress);
    return Standards().UpdateSchemas(progress);
}

}  // namespace Dunex::Engine
