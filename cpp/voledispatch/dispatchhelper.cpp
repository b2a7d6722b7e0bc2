#include "oleauto.h"
#include "voledispatch/invokehelper.h"

VOleDispatchHelper::VOleDispatchHelper() : fHelper(new VOleInvokeHelper) {}

VOleDispatchHelper::VOleDispatchHelper(const IDispatch* object, bool takeOver, bool loadTypeInfo)
    : VOleDispatchHelper() {
    Create(object, takeOver, loadTypeInfo);
}

VOleDispatchHelper::VOleDispatchHelper(const IUnknown* object, bool takeOver, bool loadTypeInfo)
    : VOleDispatchHelper() {
    Create(object, takeOver, loadTypeInfo);
}

VOleDispatchHelper::~VOleDispatchHelper() = default;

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

IDispatch* VOleDispatchHelper::GetDispatchInterface() const {
    return fHelper->GetDispatchInterface();
}

// --- Calls ---

bool VOleDispatchHelper::Invoke(long dispid, VDispatchFlag flags, unsigned int count,
                                const unsigned short* types, unsigned short resultType,
                                void* result, ...) {
    va_list values;
    va_start(values, result);
    const bool done = fHelper->Invoke(dispid, flags, count, types, resultType, result, values);
    va_end(values);
    return done;
}

bool VOleDispatchHelper::Invoke(long dispid, VDispatchFlag flags, unsigned short resultType,
                                void* result, const VOleParmList& arguments) {
    return fHelper->Invoke(dispid, flags, resultType, result, arguments);
}

bool VOleDispatchHelper::Method(long dispid, unsigned int count, const unsigned short* types,
                                unsigned short resultType, void* result, ...) {
    va_list values;
    va_start(values, result);
    const bool done =
        fHelper->Invoke(dispid, VDispatchFlag::Method, count, types, resultType, result, values);
    va_end(values);
    return done;
}

bool VOleDispatchHelper::PropertyGet(long dispid, unsigned short resultType, void* result) {
    return Invoke(dispid, VDispatchFlag::PropertyGet, 0, nullptr, resultType, result);
}

bool VOleDispatchHelper::PropertyPut(long dispid, unsigned int type, ...) {
    const auto valueType = static_cast<unsigned short>(type);
    va_list values;
    va_start(values, type);
    const bool done =
        fHelper->Invoke(dispid, VDispatchFlag::PropertyPut, 1, &valueType, 0, nullptr, values);
    va_end(values);
    return done;
}

bool VOleDispatchHelper::PropertyPutRef(long dispid, unsigned int type, ...) {
    const auto valueType = static_cast<unsigned short>(type);
    va_list values;
    va_start(values, type);
    const bool done =
        fHelper->Invoke(dispid, VDispatchFlag::PropertyPutRef, 1, &valueType, 0, nullptr, values);
    va_end(values);
    return done;
}

bool VOleDispatchHelper::IDofName(const VString& name, long& dispid) {
    return fHelper->IDofName(name, dispid);
}

bool VOleDispatchHelper::GetEnumeratorElement(unsigned int position, VVariant& element) {
    return fHelper->GetEnumeratorElement(position, element);
}

// --- The last call ---

VOleAutomationErrorInfo VOleDispatchHelper::GetErrorInfo() const {
    return fHelper->GetErrorInfo();
}

VVariant VOleDispatchHelper::GetLastResult() const {
    return fHelper->GetLastResult();
}

unsigned short VOleDispatchHelper::GetLastResultType() const {
    return fHelper->GetLastResultType();
}

void VOleDispatchHelper::ClearErrorInfo() {
    fHelper->ClearErrorInfo();
}
