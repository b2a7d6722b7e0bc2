#include "kernel/systemlock.h"

#include <cerrno>
#include <cstdint>
#include <fcntl.h>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>
#include <unordered_map>
#include <utility>

#include "kernel/paths.h"

namespace platform {
namespace {

// One empty file serves all names: each has four bytes of it to lock, at a place that its hash
// tells. So nothing is left to clean up, whatever way processes end.
enum Byte {
    kGate,  // held while kUse is looked at or taken
    kUse,   // shared by all processes that have the lock
    kHold,  // the lock itself
};

int OpenFile() {
    const std::string folder = MeetingFolder();
    const std::string path =
        folder.empty() ? "/dev/shm/vantrel-" + std::to_string(geteuid()) : folder + "/locks";
    int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    // Another user who owns the file could hold our locks.
    struct stat status;
    if (file >= 0 && (fstat(file, &status) != 0 || status.st_uid != geteuid())) {
        close(file);
        return -1;
    }
    return file;
}

int GetFile() {
    static const int file = OpenFile();
    return file;
}

long PlaceOf(const std::string& name) {
    uint64_t hash = 0xCBF29CE484222325;
    for (unsigned char c : name)
        hash = (hash ^ c) * 0x100000001B3;
    return static_cast<long>(hash >> 4 << 2);
}

// Takes, releases or asks for the lock of one byte.
bool Control(int command, long byte, short& type) {
    struct flock lock = {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = byte;
    lock.l_len = 1;
    int result;
    while ((result = fcntl(GetFile(), command, &lock)) < 0 && errno == EINTR)
        ;
    type = lock.l_type;
    return result == 0;
}

bool Set(int command, long byte, short type) {
    return Control(command, byte, type);
}

// The system gives its locks to the open file, and so to the process as a whole. How often that has
// taken each of them is counted here.
struct TakenLocks {
    std::mutex mutex;
    std::unordered_map<long, int> counts;  // by byte
};

TakenLocks& GetTakenLocks() {
    static TakenLocks& locks = *new TakenLocks;
    return locks;
}

bool Take(long byte, short type) {
    TakenLocks& taken = GetTakenLocks();
    std::lock_guard lock(taken.mutex);
    if (auto found = taken.counts.find(byte); found != taken.counts.end())
        return ++found->second;
    return Set(F_OFD_SETLK, byte, type) && taken.counts.emplace(byte, 1).second;
}

void GiveBack(long byte) {
    TakenLocks& taken = GetTakenLocks();
    std::lock_guard lock(taken.mutex);
    auto found = taken.counts.find(byte);
    if (found == taken.counts.end() || --found->second > 0)
        return;
    taken.counts.erase(found);
    Set(F_OFD_SETLK, byte, F_UNLCK);
}

constinit std::mutex gateMutex;  // for the threads of this process

class Gate {
public:
    explicit Gate(long place) : fLock(gateMutex), fPlace(place) {
        Set(F_OFD_SETLKW, place + kGate, F_WRLCK);
    }
    ~Gate() { Set(F_OFD_SETLK, fPlace + kGate, F_UNLCK); }

    bool IsInUse() const {
        short type = F_WRLCK;
        return Control(F_OFD_GETLK, fPlace + kUse, type) && type != F_UNLCK;
    }

private:
    const std::lock_guard<std::mutex> fLock;
    const long fPlace;
};

}  // namespace

bool SystemLock::IsAvailable() {
    return GetFile() >= 0;
}

bool SystemLock::IsInUse(const std::string& name) {
    return Gate(PlaceOf(name)).IsInUse();
}

void SystemLock::CallWhenFree(const std::string& name, const std::function<void()>& function) {
    if (!IsAvailable())
        return function();
    const long byte = PlaceOf(name) + kHold;
    do
        Set(F_OFD_SETLKW, byte, F_WRLCK);
    while (!Take(byte, F_WRLCK));  // the process may have given it back meanwhile
    function();
    GiveBack(byte);
}

SystemLock::SystemLock(const std::string& name, bool locked) : fPlace(PlaceOf(name)) {
    Gate gate(fPlace);
    fWasInUse = gate.IsInUse();
    Take(fPlace + kUse, F_RDLCK);
    if (locked && !fWasInUse)
        TryLock();
}

SystemLock::~SystemLock() {
    Unlock();
    GiveBack(fPlace + kUse);
}

bool SystemLock::TryLock() {
    return fIsLocked = fIsLocked || Take(fPlace + kHold, F_WRLCK);
}

void SystemLock::Unlock() {
    if (std::exchange(fIsLocked, false))
        GiveBack(fPlace + kHold);
}

}  // namespace platform
