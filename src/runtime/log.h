#pragma once

#include <dunex/internal_exception.h>

// The log of the process: one file that all processes on the machine may share. A call returns when its text
// is on disk. Works before Log_Init, with "./zolt.syslog".

/// Sets who writes, and where. `file` may be null to keep the present one. Starts the running numbers at 0.
int Log_Init(const char* moduleId, const char* file, unsigned maximumSize, int maximumNumber);

/// Writes one message, with a format as for printf. Returns 0, or -10203 or -10205 when it is not on disk. A
/// text that is not a literal goes through "%s".
[[gnu::format(printf, 1, 2)]] int Log_Write(const char* format, ...);

/// Log_Write with the place in front: "file revision line: message".
[[gnu::format(printf, 2, 3)]] int Log_WriteAt(const SourceLocation& place, const char* format, ...);

/// Until Log_Resume nothing is written. Calls are not counted.
void Log_Suspend();
void Log_Resume();

int Log_SetFile(const char* file);
