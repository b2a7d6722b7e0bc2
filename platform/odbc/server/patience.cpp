#include "odbc/server/patience.h"

#include <algorithm>
#include <condition_variable>
#include <fstream>
#include <mutex>
#include <poll.h>
#include <sstream>
#include <string>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>
#include <vector>

#include "kernel/helperthreads.h"

namespace platform::odbc {
namespace {

// A server that works ends the statement by itself, or a wait for a lock after 5 seconds.
constexpr std::chrono::seconds kDelay(7);

struct Waits {
    std::mutex mutex;
    std::condition_variable hasNew;
    std::vector<Patience*> all;
    bool areWatched = false;
};

Waits& GetWaits() {
    static Waits& waits = *new Waits;
    return waits;
}

#ifndef SYS_poll
constexpr long SYS_poll = SYS_ppoll;  // newer processors have only that
#endif

}  // namespace

Patience::Patience(const Work& work)
    : fThread(gettid()), fHasEnd(work.deadline != Work::Clock::time_point()) {
    if (!fHasEnd)
        return;
    fEnd = std::max(work.deadline, Work::Clock::now()) + kDelay;
    Waits& waits = GetWaits();
    std::lock_guard lock(waits.mutex);
    waits.all.push_back(this);
    if (!waits.areWatched)
        waits.areWatched = StartThread(Watch);
    waits.hasNew.notify_one();
}

Patience::~Patience() {
    if (!fHasEnd)
        return;
    Waits& waits = GetWaits();
    std::lock_guard lock(waits.mutex);
    std::erase(waits.all, this);
}

void Patience::Watch() {
    Waits& waits = GetWaits();
    for (std::unique_lock lock(waits.mutex);;) {
        const auto next = std::ranges::min_element(waits.all, {}, &Patience::fEnd);
        if (next == waits.all.end()) {
            waits.hasNew.wait(lock);
            continue;
        }
        const Work::Clock::time_point end = (*next)->fEnd;
        if (end > Work::Clock::now()) {
            waits.hasNew.wait_until(lock, end);
            continue;
        }
        (*next)->End();
        (*next)->fEnd += kDelay;  // the driver may wait again
    }
}

// Only the system knows the driver's connection: it is what the thread waits for. Should the thread
// go on in the middle of this, nothing is done.
void Patience::End() const {
    const std::string name = "/proc/self/task/" + std::to_string(fThread) + "/syscall";
    const auto read = [&] {
        std::string line;
        std::getline(std::ifstream(name), line);
        return line;
    };
    const std::string wait = read();
    long call = 0;
    uintptr_t first = 0;  // parameter
    if (!(std::istringstream(wait) >> call >> std::hex >> first))
        return;
    const int connection = call == SYS_poll || call == SYS_ppoll
                               ? reinterpret_cast<const pollfd*>(first)->fd
                           : call == SYS_recvfrom ? static_cast<int>(first)
                                                  : -1;
    if (connection >= 0 && read() == wait)
        shutdown(connection, SHUT_RDWR);
}

}  // namespace platform::odbc
