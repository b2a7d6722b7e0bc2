// The order in which the library's static objects are made; they end in reverse. Those that say
// nothing come last:
//
//     [[gnu::init_priority(kStringStart)]] VString VString::_EmptyString("");
#pragma once

enum StartOrder {
    kSystemStart = 125,    // the system's version, the modules of program and library
    kStringStart = 142,    // shared texts
    kGraphicsStart = 145,  // the pool of drawing objects
};
