#pragma once

#include <chrono>
#include <cstdlib>
#include <new>

#include <benchmark/benchmark.h>

// For a program of one source file: counts all allocations.

namespace {
std::size_t allocations = 0;
}

// Not inlined: the compiler would take the pairs of new and free for mistakes.
[[gnu::noinline]] void* operator new(std::size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept {
    std::free(memory);
}
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}

namespace {

template <class Action> std::chrono::nanoseconds Time(int rounds, Action action) {
    const auto start = std::chrono::steady_clock::now();
    for (int round = 0; round < rounds; ++round) benchmark::DoNotOptimize(action());
    return std::chrono::steady_clock::now() - start;
}

/// Reports "ratio", the time of the check by that of the reference on the same data, and the "ns" and
/// "allocations" of one check. Runs both by turns, so that whatever else the machine does hits both.
template <class Check, class Reference>
void Compare(benchmark::State& state, int rounds, Check check, Reference reference) {
    std::chrono::nanoseconds checking{}, comparing{};
    std::size_t allocated = 0, checks = 0;
    check();
    for (auto _ : state) {
        const std::size_t before = allocations;
        checking += Time(rounds, check);
        allocated += allocations - before;
        checks += static_cast<std::size_t>(rounds);
        comparing += Time(rounds, reference);
    }
    state.counters["ratio"] = static_cast<double>(checking.count()) / static_cast<double>(comparing.count());
    state.counters["ns"] = static_cast<double>(checking.count()) / static_cast<double>(checks);
    state.counters["allocations"] = static_cast<double>(allocated) / static_cast<double>(checks);
}

}  // namespace
