#pragma once

#include <unistd.h>

namespace platform {

// A file of the system, closed at the end.
class Descriptor {
public:
    explicit Descriptor(int number) : fNumber(number) {}
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    ~Descriptor() {
        if (fNumber >= 0)
            close(fNumber);
    }
    operator int() const { return fNumber; }

private:
    const int fNumber;
};

}  // namespace platform
