#include "kernel/systemlock.h"

#include <cerrno>
#include <cstdint>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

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
    std::string path = "/dev/shm/vantrel-" + std::to_string(geteuid());
    int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    // Whoever owns the file can hold our locks.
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

// Takes, releases or asks for one of a name's locks. They belong to the open file, so that other
// threads of the process never conflict.
bool Control(int command, long place, Byte byte, short& type) {
    struct flock lock = {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = place + byte;
    lock.l_len = 1;
    int result;
    while ((result = fcntl(GetFile(), command, &lock)) < 0 && errno == EINTR)
        ;
    type = lock.l_type;
    return result == 0;
}

bool Set(int command, long place, Byte byte, short type) {
    return Control(command, place, byte, type);
}

class Gate {
public:
    explicit Gate(long place) : fPlace(place) { Set(F_OFD_SETLKW, place, kGate, F_WRLCK); }
    ~Gate() { Set(F_OFD_SETLK, fPlace, kGate, F_UNLCK); }

    bool IsInUse() const {
        short type = F_WRLCK;
        return Control(F_OFD_GETLK, fPlace, kUse, type) && type != F_UNLCK;
    }

private:
    const long fPlace;
};

}  // namespace

bool SystemLock::IsAvailable() {
    return GetFile() >= 0;
}

bool SystemLock::IsInUse(const std::string& name) {
    return Gate(PlaceOf(name)).IsInUse();
}

SystemLock::SystemLock(const std::string& name, bool locked) : fPlace(PlaceOf(name)) {
    Gate gate(fPlace);
    fWasInUse = gate.IsInUse();
    Set(F_OFD_SETLK, fPlace, kUse, F_RDLCK);
    if (locked && !fWasInUse)
        TryLock();
}

SystemLock::~SystemLock() {
    Unlock();
    Set(F_OFD_SETLK, fPlace, kUse, F_UNLCK);
}

bool SystemLock::TryLock() {
    return Set(F_OFD_SETLK, fPlace, kHold, F_WRLCK);
}

void SystemLock::Lock() {
    Set(F_OFD_SETLKW, fPlace, kHold, F_WRLCK);
}

void SystemLock::Unlock() {
    Set(F_OFD_SETLK, fPlace, kHold, F_UNLCK);
}

}  // namespace platform
