#include "vapplication.h"
#include "vapplication/startorder.h"
#include "vmodule.h"
#include "winbase.h"

[[gnu::init_priority(kSystemStart)]] static const VModule
    executableModule(::GetModuleHandle(nullptr));
[[gnu::init_priority(kSystemStart)]] static const VModule
    libraryModule(::GetModuleHandle("VANRTL26"));

const VModule& VApplication::GetExecutableModule() {
    return executableModule;
}

const VModule& VApplication::GetLibraryModule() {
    return libraryModule;
}
