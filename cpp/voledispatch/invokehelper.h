// What drives one object by the numbers of its members.
#pragma once

#include <cstdarg>
#include <memory>
#include <vector>

#include "oleobject.h"
#include "voledispatch.h"

class VOleInvokeHelper {
public:
    VOleInvokeHelper();
    VOleInvokeHelper(const VOleInvokeHelper&) = delete;
    VOleInvokeHelper& operator=(const VOleInvokeHelper&) = delete;
    ~VOleInvokeHelper();

    bool Create(IDispatch* object, bool takeOver, bool loadTypeInfo);
    bool Create(IUnknown* object, bool takeOver, bool loadTypeInfo);
    void Destroy();

    // The three forms of a call: with values and their types, with a list, and with the types that
    // the object tells. `limit` is how many of the values were given; the others are left out. -1
    // means all.
    bool InvokeTyped(long dispid, VDispatchFlag flags, int limit, unsigned int count,
                     const unsigned short* types, unsigned short resultType, VVariant* result,
                     va_list& values);
    bool InvokeParmList(long dispid, VDispatchFlag flags, VVariant* result,
                        unsigned short resultType, const VOleParmList& arguments);
    bool InvokeByTypeInfo(long dispid, VDispatchFlag flags, int limit, VVariant* result,
                          va_list& values);

    bool IDofName(const VString& name, long& dispid);
    bool GetEnumeratorElement(unsigned int position, VARIANT* element);

    // The object with a reference for the caller.
    IDispatch* GetDispatchInterface() const;

    VOleAutomationErrorInfo GetErrorInfo() const;
    VVariant GetLastResult() const;
    unsigned short GetLastResultType() const;
    void ClearErrorInfo();

    // Shows the last call's error if the thread's application object wants that.
    void ShowError() const;
};
