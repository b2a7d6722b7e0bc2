/*
 * Calls the methods and properties of an automation object by their dispids and reads back the
 * last result or error. Each call goes to the helper in fCalls, which turns arguments and types
 * into an invocation; the variadic functions here gather their arguments into a va_list for it.
 * With no helper, calls answer false and the getters give default values.
 */
#include <cstdarg>

#include "vole/events.h"
#include "voledispatch/invokehelper.h"
#include "voleprogrammable.h"

// A call keeps what it needs, since its handlers of events may let the object go.

bool VOleProgrammableObject::Invoke(long dispid, VDispatchFlag flags, unsigned int count,
                                    const unsigned short* types, unsigned short resultType,
                                    void* result, ...) {
    const auto calls = fCalls;
    va_list values;
    // The values must match the types in number and order, since the types are all that tells how
    // to read them. The outcome is kept in a local so that va_end runs before the return.
    va_start(values, result);
    const bool done =
        calls && calls->Invoke(dispid, flags, count, types, resultType, result, values);
    va_end(values);
    return done;
}

bool VOleProgrammableObject::Invoke(long dispid, VDispatchFlag flags, unsigned short resultType,
                                    void* result, const VOleParmList& arguments) {
    const auto calls = fCalls;
    return calls && calls->Invoke(dispid, flags, resultType, result, arguments);
}

bool VOleProgrammableObject::Method(long dispid, unsigned int count, const unsigned short* types,
                                    unsigned short resultType, void* result, ...) {
    const auto calls = fCalls;
    va_list values;
    va_start(values, result);
    // Goes to the helper directly, because a va_list can't be passed on to the variadic Invoke
    // above.
    const bool done = calls && calls->Invoke(dispid, VDispatchFlag::Method, count, types,
                                             resultType, result, values);
    va_end(values);
    return done;
}

bool VOleProgrammableObject::PropertyGet(long dispid, unsigned short resultType, void* result) {
    // A count of 0 goes with the null types and the empty argument list, so nothing is read from
    // either.
    return Invoke(dispid, VDispatchFlag::PropertyGet, 0, nullptr, resultType, result);
}

bool VOleProgrammableObject::PropertyPut(long dispid, unsigned int type, ...) {
    const auto calls = fCalls;
    // The type arrives as unsigned int because va_start can't portably follow a parameter that is
    // subject to promotion, such as a short. It is narrowed here, as the helper takes a pointer to
    // an array of shorts, in this case of one.
    const auto valueType = static_cast<unsigned short>(type);
    va_list values;
    va_start(values, type);
    // Setting a property gives nothing back, hence the result type 0 and the null result.
    const bool done = calls && calls->Invoke(dispid, VDispatchFlag::PropertyPut, 1, &valueType, 0,
                                             nullptr, values);
    va_end(values);
    return done;
}

bool VOleProgrammableObject::PropertyPutRef(long dispid, unsigned int type, ...) {
    const auto calls = fCalls;
    const auto valueType = static_cast<unsigned short>(type);
    va_list values;
    va_start(values, type);
    // Differs from PropertyPut in the flag alone, which makes the object keep a reference to the
    // value instead of assigning its contents.
    const bool done = calls && calls->Invoke(dispid, VDispatchFlag::PropertyPutRef, 1, &valueType,
                                             0, nullptr, values);
    va_end(values);
    return done;
}

bool VOleProgrammableObject::IDofName(const VString& name, long& dispid) {
    const auto calls = fCalls;
    return calls && calls->IDofName(name, dispid);
}

bool VOleProgrammableObject::GetEnumeratorElement(unsigned int position, VVariant& element) {
    const auto calls = fCalls;
    return calls && calls->GetEnumeratorElement(position, element);
}

VOleAutomationErrorInfo VOleProgrammableObject::GetErrorInfo() const {
    return fCalls ? fCalls->GetErrorInfo() : VOleAutomationErrorInfo();
}

VVariant VOleProgrammableObject::GetLastResult() const {
    // With no helper this is a long of zero, not an empty variant, although GetLastResultType then
    // answers 0.
    return fCalls ? fCalls->GetLastResult() : VVariant(0L);
}

unsigned short VOleProgrammableObject::GetLastResultType() const {
    return fCalls ? fCalls->GetLastResultType() : 0;
}

bool VOleProgrammableObject::SetOleEventHandler(VObject* target, unsigned int eventInterface,
                                                long dispid, VOleEventMember handler) {
    fEvents->SetHandler(target, eventInterface, static_cast<DISPID>(dispid), handler);
    return true;
}
