#include "vinputcontext/methods.h"

#include "vmodule.h"
#include "vstring.h"

template <class Function>
static bool Find(const VModule& module, const char* name, Function*& function) {
    function = reinterpret_cast<Function*>(module.FindProcedure(name));
    return function;
}

static const InputMethods* Load() {
    static InputMethods methods;
    VModule module;
    const bool isComplete = VString::OSIsMultiByte() && module.Load("IMM32.DLL") &&
                            Find(module, "ImmAssociateContext", methods.associateContext) &&
                            Find(module, "ImmDestroyContext", methods.destroyContext) &&
                            Find(module, "ImmGetContext", methods.getContext) &&
                            Find(module, "ImmGetConversionStatus", methods.getConversionStatus) &&
                            Find(module, "ImmSetConversionStatus", methods.setConversionStatus) &&
                            Find(module, "ImmGetOpenStatus", methods.getOpenStatus) &&
                            Find(module, "ImmSetOpenStatus", methods.setOpenStatus) &&
                            Find(module, "ImmReleaseContext", methods.releaseContext) &&
                            Find(module, "ImmGetDefaultIMEWnd", methods.getDefaultWindow) &&
                            Find(module, "ImmCreateContext", methods.createContext);
    return isComplete ? &methods : nullptr;
}

const InputMethods* const InputMethods::_methods = Load();
