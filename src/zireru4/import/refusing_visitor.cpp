#include "zireru4/import/refusing_visitor.h"

#include <algorithm>

namespace Zireru4 {

void RefusingVisitor::Refuse(NodeType type) {
    const auto refusal = std::ranges::find(refusals_, type, &Refusal::type);
    if (refusal != refusals_.end()) errors_.ReportAndThrow(Here(), refusal->text);
}

}  // namespace Zireru4
