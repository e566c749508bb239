#include "zireru4/sn/syntax/syntax_tree.h"

#include <algorithm>

namespace Zireru4::SN {

namespace {

std::uint32_t TypeOf(char letter) {
    switch (letter) {
    case 'L':
        return Subscript::Last;
    case 'N':
        return Subscript::Some;
    case 'P':
        return Subscript::Previous;
    case 'T':
        return Subscript::This;
    case 'Z':
        return Subscript::Every;
    default:
        return Subscript::Corresponding;
    }
}

/// Where the path keeps the subscript of its innermost element; null for a path without elements.
std::shared_ptr<Subscript>* InnermostSubscript(const Path& path) {
    if (path.set)
        return path.set->fieldGroupSubscript ? &path.set->fieldGroupSubscript : &path.set->subscript;
    return path.segments.empty() ? nullptr : &path.segments.back()->subscript;
}

}  // namespace

Subscript::Subscript(char name) : letter(name), type(TypeOf(name)) {}

Subscript* GetInnermostSubscript(const Path& path) {
    const auto* subscript = InnermostSubscript(path);
    return subscript ? subscript->get() : nullptr;
}

void ResetInnermostSubscript(Path& path) {
    if (auto* subscript = InnermostSubscript(path)) *subscript = std::make_shared<Subscript>('Z');
}

}  // namespace Zireru4::SN
