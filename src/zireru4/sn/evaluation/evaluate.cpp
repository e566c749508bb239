#include "zireru4/sn/evaluation/evaluate.h"

#include <exception>

#include "runtime/report.h"
#include "zireru4/sn/evaluation/evaluator.h"

namespace Zireru4::SN {
namespace {

/// Empty when a phrase that the host has replaced does not take its values.
std::string TryToDescribe(const PreparedRule& rule, const TextSettings& text) {
    try {
        return DescribeRule(*rule.MakeTree(), text);
    } catch (const std::exception&) {
        return {};
    }
}

}  // namespace

std::optional<Violation> Evaluate(const PreparedRule& rule, Message::Message& message,
                                  const TextSettings& text) {
    if (!rule.IsRule()) {
        ReportError(Here(), "Error parsing SN rule: " + rule.Text());
        return std::nullopt;
    }
    if (!rule.IsDecidable() || (rule.Subject() && message.Lacks(*rule.Subject()))) return std::nullopt;

    message.work.BeginRule();
    Evaluator evaluator(rule, message);
    try {
        const bool isBroken(!evaluator.Judge());
        if (!isBroken) return std::nullopt;
    } catch (const TakesTooLong&) {
        ReportError(Here(), "SN rule takes too long: " + rule.Text());
        return std::nullopt;
    }
    return Violation{TryToDescribe(rule, text), evaluator.FindPlace()};
}

}  // namespace Zireru4::SN
