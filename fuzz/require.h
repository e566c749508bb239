#pragma once

#include <cstdlib>
#include <iostream>
#include <string>

/// Stops the program as a crash does, so that the fuzzer keeps the input.
inline void Require(bool holds, const std::string& otherwise) {
    if (holds) return;
    std::cerr << otherwise << std::endl;
    std::abort();
}
