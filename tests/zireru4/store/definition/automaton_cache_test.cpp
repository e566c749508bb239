#include "zireru4/store/definition/automaton_cache.h"

#include <gtest/gtest.h>

#include "zireru4/store/definition/sample_message.h"

namespace Zireru4::Definition {
namespace {

struct CountedIndex {
    explicit CountedIndex(const MessageFormat& format)
        : automaton(AutomatonCache::Instance().Get(format)), number(++made) {}
    ~CountedIndex() { ++destroyed; }

    const MessageAutomata& automaton;
    int number;
    static inline int made = 0, destroyed = 0;
};

TEST(AutomatonCache, KeepsAutomataUntilTheStoreOfTheirFormatsIsClosed) {
    SampleMessage closed, open;
    AutomatonCache& cache = AutomatonCache::Instance();
    const MessageAutomata* kept = &open.format.GetAutomaton();
    EXPECT_EQ(&closed.format.GetAutomaton(), &closed.format.GetAutomaton());
    EXPECT_EQ(cache.Get<CountedIndex>(closed.format).number, 1);
    EXPECT_EQ(cache.Get<CountedIndex>(closed.format).number, 1);
    EXPECT_EQ(cache.Get<CountedIndex>(open.format).number, 2);

    const auto* memory = static_cast<const char*>(closed.build.heap.Buffer().get_address());
    cache.Forget(memory, memory + closed.build.heap.Buffer().get_size());

    EXPECT_EQ(CountedIndex::destroyed, 1);
    EXPECT_EQ(cache.Get<CountedIndex>(closed.format).number, 3);
    EXPECT_EQ(cache.Get<CountedIndex>(open.format).number, 2);
    EXPECT_EQ(&open.format.GetAutomaton(), kept);
}

}  // namespace
}  // namespace Zireru4::Definition
