#include "zireru4/store/definition/automaton_cache.h"

namespace Zireru4::Definition {

AutomatonCache& AutomatonCache::Instance() {
    // Never destroyed: stores that other static objects keep open are closed after it would be.
    static auto* const cache = new AutomatonCache;
    return *cache;
}

const MessageAutomata& AutomatonCache::Get(const MessageFormat& format) {
    std::unique_ptr<MessageAutomata>& automaton = automata_[&format];
    if (!automaton) automaton = std::make_unique<MessageAutomata>(format);
    return *automaton;
}

void AutomatonCache::Forget(const void* begin, const void* end) {
    const auto forget = [&](auto& map) {
        map.erase(map.lower_bound(static_cast<const MessageFormat*>(begin)),
                  map.lower_bound(static_cast<const MessageFormat*>(end)));
    };
    forget(indexes_);  // first: they may refer to the automata
    forget(automata_);
}

}  // namespace Zireru4::Definition
