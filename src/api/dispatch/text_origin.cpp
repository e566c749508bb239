#include "api/dispatch/text_origin.h"

#include <algorithm>

namespace Dunex::Engine {

namespace {

/// Where the lines of a text begin.
class Lines {
public:
    explicit Lines(std::string_view text) : text_(text) {
        for (std::size_t end; (end = text.find_first_of("\r\n", starts_.back())) != text.npos;) {
            const bool isPair = text.substr(end).starts_with("\r\n");
            starts_.push_back(end + (isPair ? 2 : 1));
        }
    }

    bool Has(int line) const { return line > 0 && static_cast<std::size_t>(line) <= starts_.size(); }
    std::size_t Start(int line) const { return starts_[static_cast<std::size_t>(line) - 1]; }
    std::size_t End(int line) const {
        return std::min(text_.find_first_of("\r\n", Start(line)), text_.size());
    }
    int LineOf(std::size_t place) const {
        return static_cast<int>(std::upper_bound(starts_.begin(), starts_.end(), place) - starts_.begin());
    }

private:
    std::string_view text_;
    std::vector<std::size_t> starts_{0};
};

}  // namespace

void TextOrigin::Add(std::size_t changed, std::size_t original) {
    const bool goesOn =
        !parts_.empty() && changed - parts_.back().changed == original - parts_.back().original;
    if (!goesOn) parts_.push_back({changed, original});
}

void TextOrigin::FindPlaces(std::string_view original, std::string_view changed,
                            MSG_ERRORCODE_LIST_T* errors) const {
    if (!errors || parts_.empty()) return;
    const Lines originalLines(original), changedLines(changed);
    for (MSG_ERRORCODE_LIST_T* error = errors; error; error = error->next) {
        if (!changedLines.Has(error->line)) continue;
        const std::size_t start = changedLines.Start(error->line);
        const std::size_t first = start + static_cast<std::size_t>(std::max(error->column, 1)) - 1;
        // Without a column it is about a set or a line. Of a value with several lines the column is not one
        // of the line that the error names.
        if (error->column <= 0 || first >= changedLines.End(error->line)) {
            error->line = originalLines.LineOf(OriginalOf(start));
            continue;
        }
        // Where lines were joined, a value may have several in the original: the error then names the last
        // one, and columns go on from the first.
        const int length = std::max(error->end_column - error->column, 0);
        const std::size_t origin = OriginalOf(first);
        error->line = originalLines.LineOf(OriginalOf(first + static_cast<std::size_t>(length)));
        error->column = static_cast<int>(origin - originalLines.Start(originalLines.LineOf(origin))) + 1;
        error->end_column = error->column + length;
    }
}

std::size_t TextOrigin::OriginalOf(std::size_t changed) const {
    auto part = std::upper_bound(parts_.begin(), parts_.end(), changed,
                                 [](std::size_t place, const Part& each) { return place < each.changed; });
    if (part != parts_.begin()) --part;
    return part->original + (changed - part->changed);
}

}  // namespace Dunex::Engine
