#include "runtime/join_lines.h"

#include "runtime/ascii.h"

std::string JoinLines(std::string_view text, std::string_view lineEnd) {
    std::string result;
    for (std::size_t end; (end = text.find_first_of("\r\n")) != text.npos;) {
        const std::string_view line = Ascii::TrimRight(text.substr(0, end)),
                               rest = Ascii::TrimLeft(text.substr(end));
        const std::string_view between = text.substr(line.size(), text.size() - line.size() - rest.size());
        result.append(line).append(between.find_first_of(" \t") == between.npos ? lineEnd : " ");
        text = rest;
    }
    return result.append(text);
}
