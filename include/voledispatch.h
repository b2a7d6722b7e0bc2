// Calls to objects that are driven by name: those of other programs, and any others that answer
// IDispatch.
//
//     VOleDispatchHelper orders(dispatch, true);
//     long count;
//     int number = 0;
//     if (orders.IDofName("Count", count) && orders.PropertyGet(count, VT_I4, &number))
//         ...
#pragma once

#include <cstdarg>
#include <memory>

#include "vguid.h"
#include "vobject.h"
#include "vstring.h"
#include "vvariant.h"

#pragma GCC visibility push(default)

struct IErrorInfo;
class VOleInvokeHelper;

// What a call does with a member: the DISPATCH_ values of the system.
enum class VDispatchFlag : unsigned short {
    Method = 1,
    PropertyGet = 2,
    PropertyPut = 4,
    PropertyPutRef = 8,
};

// The arguments of one call, by place and by name. Places that nothing was put into are left out.
class VOleParmList {
public:
    VOleParmList() = default;
    virtual ~VOleParmList() = default;

    // Put a copy of a value at a place, which counts from 0, or behind a name. False when there is
    // no memory for so many, and then the list is as before.
    bool Add(unsigned int position, const VVariant& value);
    bool Add(const VString& name, const VVariant& value);

    // How many arguments the member takes. Without it, or with a negative one, its type tells.
    bool SetParmCount(int count);
    int GetParmCount() const { return fParmCount; }

    unsigned int GetNumPositional() const { return fPositional.GetCount(); }
    const VVariant* GetPositionalParams() const { return fPositional.begin(); }
    unsigned int GetNumNamed() const { return fNamed.GetCount(); }
    const VVariant* GetNamedParams() const { return fNamed.begin(); }
    const VString* GetNames() const { return fNames.begin(); }

private:
    VArray<VVariant> fPositional, fNamed;
    VArray<VString> fNames;
    int fParmCount = -1;
};

// What an object tells about an error: the fields of its EXCEPINFO, or of the thread's error
// information.
class VExceptionInfo {
public:
    VExceptionInfo() = default;
    explicit VExceptionInfo(const IErrorInfo* info) { Create(info); }

    // Takes what the information has; false for null.
    bool Create(const IErrorInfo* info);

    unsigned short GetWCode() const { return fWCode; }
    bool SetWCode(unsigned short code) { return fWCode = code, true; }
    long GetSCode() const { return fSCode; }
    bool SetSCode(long code) { return fSCode = static_cast<int32_t>(code), true; }
    VString GetSource() const { return fSource; }
    bool SetSource(const VString& source) { return fSource = source, true; }
    VString GetDescription() const { return fDescription; }
    bool SetDescription(const VString& text) { return fDescription = text, true; }
    VString GetHelpFile() const { return fHelpFile; }
    bool SetHelpFile(const VString& file) { return fHelpFile = file, true; }
    unsigned long GetHelpContext() const { return fHelpContext; }
    bool SetHelpContext(unsigned long context) { return fHelpContext = context, true; }

    // The interface that the error is defined by.
    VGUID GetGUID() const { return fGUID; }
    bool SetGUID(const VGUID& guid) { return fGUID = guid, true; }

    // Make the record the calling thread's error information, without its codes; take it from
    // there, when the object supports that; and clear it. What objects of other programs tell comes
    // with their calls only: VOleAutomationErrorInfo has it.
    bool SetExceptionInfo();
    bool GetExceptionInfo(const IDispatch* object);
    static bool ClearExceptionInfo();

    // Shows it in a message box, which offers its topic of help.
    void Display();

private:
    unsigned short fWCode = 0;
    int32_t fSCode = 0;
    VString fSource, fDescription, fHelpFile;
    uint32_t fHelpContext = 0;
    VGUID fGUID{};
};

// Why a call failed.
class VOleAutomationErrorInfo {
public:
    enum Code : unsigned int {
        Success,
        NoObject,
        NoCall,     // since the error was cleared
        NotCalled,  // it failed on the way to the object
        NoMemory,
        TooManyValues,
        UnknownName,  // of a named argument
        WrongCount,
        NoTypes,  // values were given without their types
        BadType,
        Exception,
        UnknownMember,
        Overflow,
        MissingValue,
        TypeMismatch,
        Failed,  // with another HRESULT
    };

    Code GetCode() const { return fCode; }
    const VExceptionInfo& GetExceptionInfo() const { return fException; }

    // The argument that was wrong, from 1; -1 when it isn't known.
    int GetArgument() const { return fArgument; }
    long GetResult() const { return fResult; }

    // Shows it in a message box.
    void Display();

private:
    friend class VOleCalls;
    friend class VOleInvokeHelper;

    Code fCode = Success;
    VExceptionInfo fException;
    int fArgument = -1;
    int32_t fResult = 0;
};

// Calls to one object by the numbers of its members, which are its methods and properties. They
// answer false when they fail, and GetErrorInfo tells why; the thread's VOleApplicationObject
// decides whether a box does as well.
//
// Values are passed as open arguments after an array of their types, and in the types' own widths,
// also where the result goes: a VT_I4 is an int, a VT_BOOL a short, which is -1 for true, a VT_BSTR
// a VBString* and a VT_VARIANT a VVariant*.
//
// A variable that the object may change is passed by its address, and its type has VT_BYREF as
// well. That of a text is a system string:
//
//     char16_t* text = name.CopyHandle();
//     const unsigned short types[] = {VT_BYREF | VT_BSTR};
//     if (form.Method(kComplete, 1, types, VT_EMPTY, nullptr, &text))
//         ...
//     name = text;  // which takes it over
//
// An object may fire events during a call. Their handlers may make other calls, let the object go,
// and delete what makes the call.
class VOleCalls {
public:
    VOleCalls(const VOleCalls&) = delete;
    VOleCalls& operator=(const VOleCalls&) = delete;

    bool Invoke(long dispid, VDispatchFlag flags, unsigned int count, const unsigned short* types,
                unsigned short resultType, void* result, ...);
    bool Invoke(long dispid, VDispatchFlag flags, unsigned short resultType, void* result,
                const VOleParmList& arguments);
    bool Method(long dispid, unsigned int count, const unsigned short* types,
                unsigned short resultType, void* result, ...);
    bool PropertyGet(long dispid, unsigned short resultType, void* result);
    bool PropertyPut(long dispid, unsigned int type, ...);
    bool PropertyPutRef(long dispid, unsigned int type, ...);

    // The number behind a member's name.
    bool IDofName(const VString& name, long& dispid);

    // An element of a collection, counted from 1.
    bool GetEnumeratorElement(unsigned int position, VVariant& element);

    // About the last call, until the next one or ClearErrorInfo.
    VOleAutomationErrorInfo GetErrorInfo() const;
    VVariant GetLastResult() const;
    unsigned short GetLastResultType() const;
    void ClearErrorInfo();

protected:
    VOleCalls() = default;
    ~VOleCalls() = default;

    // For classes that give an object's members names: a property, or 0 when it can't be read.
    template <class T>
    T Get(long dispid, unsigned short type) {
        T value{};
        PropertyGet(dispid, type, &value);
        return value;
    }

    std::shared_ptr<VOleInvokeHelper> fHelper;  // all calls fail without

private:
    bool InvokeWith(long dispid, VDispatchFlag flags, unsigned int count,
                    const unsigned short* types, unsigned short resultType, void* result,
                    va_list& values);
};

// Gives a reference back that the caller has got.
inline void VOleReleaseInterface(IUnknown* object) {
    object->Release();
}

// What drives an object that the application has.
class VOleDispatchHelper : public VObject, public VOleCalls {
    VCLASS(VOleDispatchHelper, VObject)
public:
    VOleDispatchHelper();

    // As Create does; a null pointer leaves the helper without an object.
    VOleDispatchHelper(const IDispatch* object, bool takeOver, bool loadTypeInfo = false);
    VOleDispatchHelper(const IUnknown* object, bool takeOver, bool loadTypeInfo = false);

    // Take an object in the place of the one before: with the caller's reference, or with one of
    // their own. False for null and for objects that can't be driven, and then nothing changes. The
    // description of its members can be read at once, instead of when it is needed: then it is also
    // false for an object without one, which is taken all the same.
    bool Create(const IDispatch* object, bool takeOver, bool loadTypeInfo = false);
    bool Create(const IUnknown* object, bool takeOver, bool loadTypeInfo = false);
    bool Destroy();

    // The object, with a reference for the caller; null without one.
    IDispatch* GetDispatchInterface() const;
    operator IDispatch*() const { return GetDispatchInterface(); }
    operator IUnknown*() const { return GetDispatchInterface(); }
};

#pragma GCC visibility pop
