/*
 * Holds the one dispatcher of the process and shares work out between the legacy and the standards
 * back-end. A call opens a frame, and the outermost frame refreshes both back-ends first. The
 * catalogue id then selects one of them, or the text does when there is no id, while error texts
 * and schema updates go to both.
 */
#include "api/dispatch/delegator.h"

#include <utility>

#include "api/plain/catalogue_id.h"
#include "runtime/c_memory.h"
#include "runtime/own_exceptions.h"

namespace Dunex::Engine {

Delegator::Frame Delegator::Call() {
    // A creation that throws is tried again by the next call. Never destroyed: a host may call until its end.
    static Delegator* const instance = WithOwnExceptions([] { return new Delegator(CreateBackEnds()); });
    return Frame(*instance);
}

Delegator::Frame::Frame(Delegator& delegator) : delegator_(delegator) {
    // Only the outermost frame refreshes, so a nested call does not do it in the middle of an
    // operation.
    if (delegator.openCalls_ == 0) {
        WithOwnExceptions([&] {
            for (Delegate* const backEnd : delegator.inOrder_) backEnd->Refresh();
        });
    }
    // Counted after the refresh, because no destructor runs for a frame whose constructor throws.
    // A count raised earlier would stay up and keep later calls from refreshing.
    ++delegator.openCalls_;
}

// `inOrder_` takes its pointers from `backEnds_`, which must therefore be declared before it.
Delegator::Delegator(BackEnds backEnds)
    : backEnds_(std::move(backEnds)), inOrder_{backEnds_.legacy.get(), backEnds_.standards.get()} {}

Delegate& Delegator::BackEndOf(const std::string& catalogueId) const {
    return IsLegacyId(catalogueId) ? Legacy() : Standards();
}

Delegate& Delegator::BackEndOf(const MsgId* message, std::string_view text) {
    if (message) return BackEndOf(*message);
    SchemaReference standard;
    for (Delegate* const backEnd : BackEndsFor(text, standard)) {
        // Any status but 20005 settles the choice, also 20006 for several candidates. If no
        // back-end knows the text, that of standards is used.
        if (backEnd->IdentifyMsg(text).status != Status::kNotIdentified) return *backEnd;
    }
    return Standards();
}

OptionalText Delegator::GenerateErrorDesc(const std::string& catalogueId, MSG_ERRORCODE_LIST_T* error,
                                          const MESSAGE_DEFINITION_T* definition,
                                          const Shared::SentenceOptions& options) {
    if (!error) return std::nullopt;
    Delegate& backEnd = BackEndOf(catalogueId);
    return Shared::DescribeError(*error, definition, errorTexts_, options,
                                 [&](const std::string& rule, const Shared::RuleWording& wording) {
                                     return backEnd.DescribeRule(rule, wording);
                                 });
}

void Delegator::SetErrorString(unsigned code, const char* text) {
    errorTexts_.Replace(code, TextOf(text));
    for (Delegate* const backEnd : inOrder_) backEnd->SetErrorString(code, text);
}

Answer<bool> Delegator::UpdateSchemas(MtfProgress* progress) {
    Legacy().UpdateSchemas(progress);
    return Standards().UpdateSchemas(progress);
}

}  // namespace Dunex::Engine
