#pragma once

#include <chrono>
#include <string>

#include "end_to_end/message_trips.h"
#include "end_to_end/own_host.h"

// For programs that measure the engine from outside.

namespace {

template <class Action> double Seconds(Action action) {
    const auto start = std::chrono::steady_clock::now();
    action();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

/// True when the text is a message without errors.
inline bool IsRight(const std::string& text) {
    using namespace Dunex::Engine;
    SchemaReference standard;
    int status = 0;
    const auto answer = IdentifyAndValidateMsg(AsRaw(text), kReportAllErrors, &standard, &status, false);
    return answer.get<0>() && !answer.get<1>();
}

}  // namespace
