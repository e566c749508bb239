#include "zireru4/import/xsd/nodes.h"

#include <algorithm>

#include "runtime/ascii.h"

namespace XSD {

void Node::AddAnnotation(const std::shared_ptr<Annotation>& added) {
    if (!added) return;
    if (annotation) {
        annotation->appInfos.insert(annotation->appInfos.end(), added->appInfos.begin(),
                                    added->appInfos.end());
    } else {
        annotation = added;
    }
}

bool LessIgnoringCase::operator()(std::string_view left, std::string_view right) const {
    return std::lexicographical_compare(left.begin(), left.end(), right.begin(), right.end(),
                                        [](char a, char b) { return Ascii::ToLower(a) < Ascii::ToLower(b); });
}

const std::string& ComplexType::GetAttribute(std::string_view attribute) const {
    static const auto& none = *new std::string;
    const auto found = attributes.find(attribute);
    return found == attributes.end() ? none : found->second;
}

}  // namespace XSD
