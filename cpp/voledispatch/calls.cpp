/*
 * Passes calls by member number on to the shared helper that drives the object. The variadic
 * methods turn their arguments into a va_list and meet in InvokeWith, while lists go to the helper
 * directly. Without a helper, calls return false and the questions about the last call get fixed
 * answers.
 */
#include "voledispatch/invokehelper.h"

// Each call holds what it needs until it is over.

bool VOleCalls::InvokeWith(long dispid, VDispatchFlag flags, unsigned int count,
                           const unsigned short* types, unsigned short resultType, void* result,
                           va_list& values) {
    // This copy is a second owner: a handler that runs during the call may drop fHelper or destroy
    // this object, so no member is touched after Invoke has started.
    const auto helper = fHelper;
    return helper && helper->Invoke(dispid, flags, count, types, resultType, result, values);
}

bool VOleCalls::Invoke(long dispid, VDispatchFlag flags, unsigned int count,
                       const unsigned short* types, unsigned short resultType, void* result, ...) {
    va_list values;
    va_start(values, result);
    // The answer is kept in a variable because va_end has to run before the return. The values
    // must match the types in number and order, since nothing else tells how to read them.
    const bool done = InvokeWith(dispid, flags, count, types, resultType, result, values);
    va_end(values);
    return done;
}

bool VOleCalls::Invoke(long dispid, VDispatchFlag flags, unsigned short resultType, void* result,
                       const VOleParmList& arguments) {
    const auto helper = fHelper;
    return helper && helper->Invoke(dispid, flags, resultType, result, arguments);
}

bool VOleCalls::Method(long dispid, unsigned int count, const unsigned short* types,
                       unsigned short resultType, void* result, ...) {
    va_list values;
    va_start(values, result);
    const bool done =
        InvokeWith(dispid, VDispatchFlag::Method, count, types, resultType, result, values);
    va_end(values);
    return done;
}

bool VOleCalls::PropertyGet(long dispid, unsigned short resultType, void* result) {
    // A count of zero is the one case in which the helper accepts null for the types.
    return Invoke(dispid, VDispatchFlag::PropertyGet, 0, nullptr, resultType, result);
}

// The type comes as unsigned int because va_start needs a last named parameter that default
// promotion leaves alone, which unsigned short isn't. Its narrowed copy then serves as an array of
// one type.
bool VOleCalls::PropertyPut(long dispid, unsigned int type, ...) {
    const auto valueType = static_cast<unsigned short>(type);
    va_list values;
    va_start(values, type);
    const bool done =
        InvokeWith(dispid, VDispatchFlag::PropertyPut, 1, &valueType, 0, nullptr, values);
    va_end(values);
    return done;
}

bool VOleCalls::PropertyPutRef(long dispid, unsigned int type, ...) {
    const auto valueType = static_cast<unsigned short>(type);
    va_list values;
    va_start(values, type);
    const bool done =
        InvokeWith(dispid, VDispatchFlag::PropertyPutRef, 1, &valueType, 0, nullptr, values);
    va_end(values);
    return done;
}

bool VOleCalls::IDofName(const VString& name, long& dispid) {
    const auto helper = fHelper;
    return helper && helper->IDofName(name, dispid);
}

bool VOleCalls::GetEnumeratorElement(unsigned int position, VVariant& element) {
    const auto helper = fHelper;
    return helper && helper->GetEnumeratorElement(position, element);
}

// --- The last call ---

VOleAutomationErrorInfo VOleCalls::GetErrorInfo() const {
    // The helper returns a reference to its own record; returning by value here gives the caller a
    // copy that later calls don't change.
    if (fHelper)
        return fHelper->GetErrorInfo();
    VOleAutomationErrorInfo error;
    error.fCode = VOleAutomationErrorInfo::NoObject;
    return error;
}

VVariant VOleCalls::GetLastResult() const {
    return fHelper ? fHelper->GetLastResult() : VVariant(0);
}

unsigned short VOleCalls::GetLastResultType() const {
    return fHelper ? fHelper->GetLastResultType() : 0;
}

void VOleCalls::ClearErrorInfo() {
    if (fHelper)
        fHelper->ClearErrorInfo();
}
