#pragma once

/// Keeps the numbers 0 to 2 from files that are opened from now on. A service may run without standard
/// streams: what it prints would go into the file that has got the number, a thread that reads would take
/// from it.
///
/// A number that is free gets a placeholder, which can neither be read nor written. So the host sees a closed
/// stream, as before, and may put a file of its own there.
void KeepClosedStreamsFree();
