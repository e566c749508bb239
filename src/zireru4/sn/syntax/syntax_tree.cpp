#include "zireru4/sn/syntax/syntax_tree.h"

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

}  // namespace

Subscript::Subscript(char name) : letter(name), type(TypeOf(name)) {}

}  // namespace Zireru4::SN
