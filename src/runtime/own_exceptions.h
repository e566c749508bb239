#pragma once

/// Throws the present exception again: as ZOLT::Exception when a library has thrown it about a file, a
/// lock or a number.
[[noreturn]] void RethrowAsOwn();

/// Runs the work of an exported function. Hosts know no exceptions but those of the engine.
template <class Work> auto WithOwnExceptions(Work work) -> decltype(work()) {
    try {
        return work();
    } catch (...) {
        RethrowAsOwn();
    }
}
