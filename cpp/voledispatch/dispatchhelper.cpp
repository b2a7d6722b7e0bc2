/*
 * Ties a VOleDispatchHelper to an object by handing it to the shared VOleInvokeHelper, which does
 * the work.
 */
#include "oleauto.h"
#include "voledispatch/invokehelper.h"

// The other methods use fHelper without a check, so it must exist from here on; the constructors
// below delegate to this one before they call Create.
VOleDispatchHelper::VOleDispatchHelper() {
    fHelper = std::make_shared<VOleInvokeHelper>();
}

VOleDispatchHelper::VOleDispatchHelper(const IDispatch* object, bool takeOver, bool loadTypeInfo)
    : VOleDispatchHelper() {
    Create(object, takeOver, loadTypeInfo);
}

VOleDispatchHelper::VOleDispatchHelper(const IUnknown* object, bool takeOver, bool loadTypeInfo)
    : VOleDispatchHelper() {
    Create(object, takeOver, loadTypeInfo);
}

bool VOleDispatchHelper::Create(const IDispatch* object, bool takeOver, bool loadTypeInfo) {
    return fHelper->Create(const_cast<IDispatch*>(object), takeOver, loadTypeInfo);
}

bool VOleDispatchHelper::Create(const IUnknown* object, bool takeOver, bool loadTypeInfo) {
    return fHelper->Create(const_cast<IUnknown*>(object), takeOver, loadTypeInfo);
}

bool VOleDispatchHelper::Destroy() {
    fHelper->Destroy();
    return true;
}

// The caller gets a reference of its own and has to release it.
IDispatch* VOleDispatchHelper::GetDispatchInterface() const {
    return fHelper->GetDispatchInterface();
}
