#pragma once

#include <sys/types.h>

#include "odbc/database.h"

namespace platform::odbc {

// Ends what a driver does on this thread when it waits for too long: drivers leave the time of a
// statement to the server, which may stand still. The connection is lost then.
class Patience {
public:
    explicit Patience(const Work& work);
    Patience(const Patience&) = delete;
    Patience& operator=(const Patience&) = delete;
    ~Patience();

private:
    static void Watch();
    void End() const;

    const pid_t fThread;
    const bool fHasEnd;
    Work::Clock::time_point fEnd;  // later when the driver waits again
};

}  // namespace platform::odbc
