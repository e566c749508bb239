#pragma once

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <string>
#include <vector>

#include <malloc.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "end_to_end/message_trips.h"
#include "end_to_end/own_host.h"

// For programs that measure the engine from outside.

namespace {

template <class Action> double Seconds(Action action) {
    const auto start = std::chrono::steady_clock::now();
    action();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

/// What the processor has spent on it, whatever else the machine does.
template <class Action> double ProcessorSeconds(Action action) {
    const std::clock_t start = std::clock();
    action();
    return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

/// Memory stays with the process. What the system takes for new pages says nothing about the engine.
inline void KeepMemory() {
    mallopt(M_TRIM_THRESHOLD, -1);
    mallopt(M_MMAP_MAX, 0);
}

/// A piece over and over, between a beginning and an end.
struct Repeated {
    std::string beginning, piece, end;

    std::string Text(std::size_t length) const {
        std::string text = beginning;
        while (text.size() < length) text += piece;
        return text + end;
    }
};

/// The time of an action by that of another one. Both run by turns, so that whatever else the machine does
/// hits both.
template <class Action, class Reference>
double RatioOf(Action action, Reference reference, int rounds = 101) {
    std::vector<double> times, referenceTimes;
    for (int round = 0; round < rounds; ++round) {
        times.push_back(Seconds(action));
        referenceTimes.push_back(Seconds(reference));
    }
    const auto median = [](std::vector<double>& values) {
        const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
        std::nth_element(values.begin(), middle, values.end());
        return *middle;
    };
    return median(times) / median(referenceTimes);
}

/// The numbers that an action answers in a process of its own.
inline std::vector<double> InNewProcess(const std::function<std::vector<double>()>& action) {
    int ends[2];
    if (pipe(ends) != 0) std::abort();
    const pid_t child = fork();
    if (child == 0) {
        const std::vector<double> numbers = action();
        const auto size = static_cast<ssize_t>(numbers.size() * sizeof(double));
        _exit(write(ends[1], numbers.data(), numbers.size() * sizeof(double)) == size ? 0 : 1);
    }
    close(ends[1]);
    std::vector<double> numbers(100);
    const ssize_t size = read(ends[0], numbers.data(), numbers.size() * sizeof(double));
    close(ends[0]);
    int status = 0;
    waitpid(child, &status, 0);
    if (status != 0 || size < 0) std::exit(1);
    numbers.resize(static_cast<std::size_t>(size) / sizeof(double));
    return numbers;
}

struct Cost {
    double seconds, megabytes;
};

/// Of an action that begins in a new process: the least of several times.
inline Cost CostOf(const std::function<void()>& action, int times = 1) {
    std::vector<double> least;
    for (int i = 0; i < times; ++i) {
        const std::vector<double> cost = InNewProcess([&] {
            const double seconds = Seconds(action);
            rusage usage{};
            getrusage(RUSAGE_SELF, &usage);
            return std::vector{seconds, static_cast<double>(usage.ru_maxrss) / 1024};
        });
        if (least.empty() || cost < least) least = cost;
    }
    return {least[0], least[1]};
}

constexpr int kAllChecks = Dunex::Engine::kCheckStructure | Dunex::Engine::kCheckValues |
                           Dunex::Engine::kCheckRules | Dunex::Engine::kReportAllErrors;

/// True when the text is a message without errors.
inline bool IsRight(const std::string& text) {
    using namespace Dunex::Engine;
    SchemaReference standard;
    int status = 0;
    const auto answer = IdentifyAndValidateMsg(AsRaw(text), kAllChecks, &standard, &status, false);
    return answer.get<0>() && !answer.get<1>();
}

/// A message of a known kind, with all that can be made of it.
struct KnownMessage {
    KnownMessage(const std::string& content, const Dunex::Engine::MsgId& message)
        : text(content), id(message), tree(Parse(text)), xml(Write('x')) {}
    explicit KnownMessage(const std::string& content) : KnownMessage(content, Identify(content)) {}

    static Dunex::Engine::MsgId Identify(const std::string& content) {
        Dunex::Engine::SchemaReference standard;
        return Dunex::Engine::IdentifyMsg(AsRaw(content), &standard)->id;
    }
    Dunex::Engine::TreeHandle Parse(const std::string& form) const {
        return Dunex::Engine::ParseMsg(&id, 0, 0, 0, AsRaw(form), false, nullptr).get<1>();
    }
    std::string Write(char form) const {
        const Dunex::Engine::TextHandle written =
            Dunex::Engine::FormatMsg(&id, tree.get(), 0, false, form, nullptr).get<0>();
        return {written->buffer, written->length};
    }
    bool KeepsRules() const {
        return !Dunex::Engine::ValidateMsg(&id, kAllChecks, 0, 0, 0, tree.get(), false, nullptr);
    }

    const std::string text;
    const Dunex::Engine::MsgId id;
    const Dunex::Engine::TreeHandle tree;
    const std::string xml;
};

}  // namespace
