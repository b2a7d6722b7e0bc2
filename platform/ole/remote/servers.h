// Finds the programs that offer a class, and lets this one be found.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "oleobject.h"

namespace platform {

// Lets other programs of the user find a class as long as it exists.
class Offer {
public:
    explicit Offer(REFCLSID clsid);
    ~Offer();

private:
    const int fSocket;
};

// The factory of a class in another program, which is started when none offers it and the command
// is known. REGDB_E_CLASSNOTREG when it isn't.
HRESULT FindRemoteClass(REFCLSID clsid, const std::optional<std::string>& command,
                        Held<IClassFactory>& factory);

}  // namespace platform
