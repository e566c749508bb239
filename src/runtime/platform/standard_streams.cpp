#include "runtime/platform/standard_streams.h"

#include <iterator>

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

void KeepClosedStreamsFree() {
    pollfd streams[] = {{STDIN_FILENO, 0, 0}, {STDOUT_FILENO, 0, 0}, {STDERR_FILENO, 0, 0}};
    poll(streams, std::size(streams), 0);  // asks the system once for all three: each exported call does
    for (const pollfd& stream : streams) {
        if (!(stream.revents & POLLNVAL) || fcntl(stream.fd, F_GETFD) != -1) continue;
        const int lowest = open("/", O_PATH | O_CLOEXEC);
        if (lowest > stream.fd) close(lowest);  // another thread was faster
    }
}
