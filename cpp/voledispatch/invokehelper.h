// What drives one object by the numbers of its members, for all classes that offer such calls.
#pragma once

#include <cstdarg>
#include <map>

#include "oleobject.h"
#include "voledispatch.h"
#include "winnls.h"

// Handlers of events and messages may end the helper's owner while a call runs, so each call keeps
// the helper until it is over.
class VOleInvokeHelper {
public:
    VOleInvokeHelper();
    VOleInvokeHelper(const VOleInvokeHelper&) = delete;
    VOleInvokeHelper& operator=(const VOleInvokeHelper&) = delete;
    ~VOleInvokeHelper();

    // As those of VOleDispatchHelper.
    bool Create(IDispatch* object, bool takeOver, bool loadTypeInfo);
    bool Create(IUnknown* object, bool takeOver, bool loadTypeInfo);
    void Destroy();

    // Calls a member with values or with a list, and stores the result into the caller's variable.
    // An error is shown if the thread's application object wants that.
    bool Invoke(long dispid, VDispatchFlag flags, unsigned int count, const unsigned short* types,
                unsigned short resultType, void* result, va_list& values);
    bool Invoke(long dispid, VDispatchFlag flags, unsigned short resultType, void* result,
                const VOleParmList& list);

    bool IDofName(const VString& name, long& dispid);
    bool GetEnumeratorElement(unsigned int position, VVariant& element);

    // The object with a reference for the caller.
    IDispatch* GetDispatchInterface() const;

    const VOleAutomationErrorInfo& GetErrorInfo() const { return fError; }
    VVariant GetLastResult() const;
    unsigned short GetLastResultType() const { return fResultType; }
    void ClearErrorInfo();

private:
    using Error = VOleAutomationErrorInfo;

    struct Method {
        VString name;
        unsigned int parameterCount;
        VARTYPE resultType;
    };

    // What the object gets, the last argument first.
    struct Arguments : DISPPARAMS {
        // Makes so many, all left out, of which the first ones have names. False without memory.
        bool Create(unsigned int count, unsigned int named);

        VArray<VARIANT> values;
        VArray<DISPID> names;
    };

    // These tell what is wrong, and Success otherwise.
    Error::Code Collect(VDispatchFlag flags, unsigned int count, const unsigned short* types,
                        va_list& values, Arguments& arguments);
    Error::Code Collect(DISPID member, VDispatchFlag flags, const VOleParmList& list,
                        unsigned short& resultType, Arguments& arguments);
    Error::Code PrepareMethod(DISPID member, const VOleParmList& list, unsigned short& resultType,
                              Arguments& arguments);
    Error::Code PrepareProperty(VDispatchFlag flags, const VOleParmList& list,
                                Arguments& arguments);

    bool FindNumbers(const VString* names, unsigned int count, DISPID* ids) const;
    bool ReadTypes();
    bool Call(DISPID member, VDispatchFlag flags, Arguments& arguments, unsigned short resultType);
    bool Begin(Error::Code code);
    bool End(bool called, unsigned short resultType, void* result);

    // Each call holds it once more, since it may be let go meanwhile.
    platform::Held<IDispatch> fObject;
    const LCID fLocale = ::GetUserDefaultLCID();
    std::map<DISPID, Method> fMethods;
    bool fHasTypes = false;

    Error fError;
    VVariant fResult;
    unsigned short fResultType = 0;
};
