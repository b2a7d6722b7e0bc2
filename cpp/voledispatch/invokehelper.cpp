/*
 * Calls members of an object through IDispatch and keeps the error and result of the last call.
 * Both forms of Invoke run the same path: Collect fills the arguments, Begin resets the record and
 * checks for an object, Call does the work, and End shows an error or stores the result. Type
 * information is read when first needed, for named arguments or lists that don't know their
 * parameter count. Foreign code may run during a call and start another one on the same helper, so
 * the object is held and results are kept in local variables meanwhile.
 */
#include "voledispatch/invokehelper.h"

#include <algorithm>
#include <climits>
#include <utility>
#include <vector>

#include "ole2.h"
#include "vole/objects.h"
#include "voleapplication.h"

using platform::Held;
using Error = VOleAutomationErrorInfo;

VOleInvokeHelper::VOleInvokeHelper() {
    ClearErrorInfo();
}

// The result is cleared by hand, as End does with its copy, to let go of what it holds.
VOleInvokeHelper::~VOleInvokeHelper() {
    fResult.Clear();
}

bool VOleInvokeHelper::Create(IDispatch* object, bool takeOver, bool loadTypeInfo) {
    if (!object)
        return false;
    // The new reference is taken before the caller's is released and before Destroy drops the old
    // object. If both are the same object, it thus never runs out of references in between.
    Held<IDispatch> taken = object;
    if (takeOver)
        object->Release();
    Destroy();
    fObject = std::move(taken);
    // False can also mean that just the types couldn't be read; the object is set even then.
    return !loadTypeInfo || ReadTypes();
}

bool VOleInvokeHelper::Create(IUnknown* object, bool takeOver, bool loadTypeInfo) {
    const auto dispatch = Held<IDispatch>::From(object);
    if (!dispatch)
        return false;
    // The caller's reference is given up only once IDispatch was found, so after a failure there
    // the caller still owns it. The inner Create gets false because the reference in dispatch
    // belongs to this method.
    if (takeOver)
        object->Release();
    return Create(dispatch.Get(), false, loadTypeInfo);
}

void VOleInvokeHelper::Destroy() {
    fMethods.clear();
    fHasTypes = false;
    fObject.Clear();
    ClearErrorInfo();
}

IDispatch* VOleInvokeHelper::GetDispatchInterface() const {
    // The copy adds a reference, and Detach hands that one to the caller. Without an object this
    // is null.
    return Held(fObject).Detach();
}

// --- Types ---

bool VOleInvokeHelper::ReadTypes() {
    if (fHasTypes)
        return true;
    const Held<IDispatch> object = fObject;
    const Held<ITypeInfo> type = VOleGetMembers(object.Get());
    TYPEATTR* attributes;
    // Asking for the type may run foreign code that gives this helper another object; the
    // comparison keeps the methods of the old one from being stored for the new one.
    if (!type || !(object == fObject) || FAILED(type->GetTypeAttr(&attributes)))
        return false;
    const UINT methods = attributes->cFuncs;
    type->ReleaseTypeAttr(attributes);
    for (UINT i = 0; i < methods; ++i) {
        FUNCDESC* method;
        if (FAILED(type->GetFuncDesc(i, &method)))
            return false;
        BSTR name = nullptr;
        UINT count;
        // With room for one name, this yields that of the method and not those of its parameters.
        type->GetNames(method->memid, &name, 1, &count);
        // Reading and writing a property share one number, so several functions may have the same
        // memid. The first one stays.
        fMethods.try_emplace(method->memid,
                             Method{VString(name), static_cast<unsigned int>(method->cParams),
                                    method->elemdescFunc.tdesc.vt});
        ::SysFreeString(name);
        type->ReleaseFuncDesc(method);
    }
    // Set only after the whole loop. A failure in between leaves it false, so the next call reads
    // again and skips the entries that are there.
    return fHasTypes = true;
}

bool VOleInvokeHelper::FindNumbers(const VString* names, unsigned int count, DISPID* ids) const {
    const Held<IDispatch> object = fObject;
    std::vector<OLECHAR*> texts(count);
    std::transform(names, names + count, texts.begin(),
                   [](const VString& name) { return const_cast<OLECHAR*>(name.GetUnicodeText()); });
    // The first name is the member and any further ones are its parameters. The texts point into
    // the caller's strings, which must outlive this call.
    return object && SUCCEEDED(object->GetIDsOfNames(IID_NULL, texts.data(), count, fLocale, ids));
}

bool VOleInvokeHelper::IDofName(const VString& name, long& dispid) {
    DISPID id;
    if (!FindNumbers(&name, 1, &id))
        return false;
    dispid = id;
    return true;
}

// --- Arguments ---

bool VOleInvokeHelper::Arguments::Create(unsigned int count, unsigned int named) {
    // Nothing is set here, so the structure must have been zeroed before, as the callers do with
    // {}.
    if (!count)
        return true;
    rgvarg = count <= INT_MAX ? values.Lock(static_cast<int>(count)) : nullptr;
    rgdispidNamedArgs = named ? names.Lock(static_cast<int>(named)) : nullptr;
    if (!rgvarg || (named && !rgdispidNamedArgs))
        return false;
    // The counts are set after both arrays exist, so they never promise more than there is.
    cArgs = count;
    cNamedArgs = named;
    std::fill_n(rgvarg, count, VVariant());
    // A property's new value must carry this number as its name. For methods with named arguments,
    // PrepareMethod overwrites it with the real numbers.
    std::fill_n(rgdispidNamedArgs, named, DISPID_PROPERTYPUT);
    return true;
}

static bool IsPut(VDispatchFlag flags) {
    return flags == VDispatchFlag::PropertyPut || flags == VDispatchFlag::PropertyPutRef;
}

// A list that was told how many parameters there are has places for all of them. Those behind its
// last value aren't values.
static unsigned int CountPositional(const VOleParmList& list) {
    // Only gaps at the end are dropped: of the places (1, missing, 3, missing), 3 are counted, and
    // the gap in the middle is still passed.
    unsigned int count = list.GetNumPositional();
    const VVariant* values = list.GetPositionalParams();
    while (count && values[count - 1].vt == VT_ERROR &&
           values[count - 1].scode == DISP_E_PARAMNOTFOUND)
        --count;
    return count;
}

Error::Code VOleInvokeHelper::Collect(VDispatchFlag flags, unsigned int count,
                                      const unsigned short* types, va_list& values,
                                      Arguments& arguments) {
    if (IsPut(flags) && !count)
        return Error::MissingValue;
    if (count && !types)
        return Error::NoTypes;
    // IsPut also serves as the number of names: 1 for the new value of a property, otherwise 0.
    if (!arguments.Create(count, IsPut(flags)))
        return Error::NoMemory;
    for (unsigned int i = 0; i < count; ++i) {
        VVariant value;
        if (!value.Set(types[i], values))
            return Error::NotCalled;
        // IDispatch wants the last argument first: of three values, the first goes to index 2 and
        // the third to index 0.
        arguments.rgvarg[count - 1 - i] = value;
    }
    return Error::Success;
}

Error::Code VOleInvokeHelper::Collect(DISPID member, VDispatchFlag flags, const VOleParmList& list,
                                      unsigned short& resultType, Arguments& arguments) {
    const Error::Code code = flags == VDispatchFlag::Method
                                 ? PrepareMethod(member, list, resultType, arguments)
                                 : PrepareProperty(flags, list, arguments);
    if (code != Error::Success)
        return code;
    // Named arguments take the lowest places, in the order of their numbers, and positional ones
    // fill up from the end. With two of each, the named ones get 0 and 1, the first positional one
    // 3 and the second 2.
    for (unsigned int i = 0; i < list.GetNumNamed(); ++i)
        arguments.rgvarg[i] = list.GetNamedParams()[i].GetShared();
    for (unsigned int i = 0; i < CountPositional(list); ++i)
        arguments.rgvarg[arguments.cArgs - 1 - i] = list.GetPositionalParams()[i].GetShared();
    return Error::Success;
}

Error::Code VOleInvokeHelper::PrepareProperty(VDispatchFlag flags, const VOleParmList& list,
                                              Arguments& arguments) {
    // Properties may be read with arguments, as the elements of collections are.
    const unsigned int values = CountPositional(list), count = IsPut(flags) ? 1 : values;
    // When a property is read, count equals values, so neither comparison can fail; they matter
    // for puts, which take exactly one value.
    if (list.GetNumNamed() || values > count)
        return Error::TooManyValues;
    if (values < count)
        return Error::MissingValue;
    return arguments.Create(count, IsPut(flags)) ? Error::Success : Error::NoMemory;
}

Error::Code VOleInvokeHelper::PrepareMethod(DISPID member, const VOleParmList& list,
                                            unsigned short& resultType, Arguments& arguments) {
    const unsigned int named = list.GetNumNamed(), values = CountPositional(list) + named;
    // A negative count, for a list that doesn't know it, becomes a huge number here, but the block
    // below then replaces it.
    auto count = static_cast<unsigned int>(list.GetParmCount());
    VArray<VString> names;
    if (named || list.GetParmCount() < 0) {
        if (!ReadTypes())
            return Error::NotCalled;
        const auto method = fMethods.find(member);
        if (method == fMethods.end())
            return Error::UnknownMember;
        count = method->second.parameterCount;
        // If the caller names no result type, the method's own is used, so that its result is
        // still fetched and GetLastResult can give it.
        if (!resultType)
            resultType = method->second.resultType;
        names = method->second.name;
    }
    if (values > count)
        return Error::TooManyValues;
    // With names, parameters without a value aren't passed at all: their places could be those of
    // the named ones.
    if (!arguments.Create(named ? values : count, named))
        return Error::NoMemory;
    if (!named)
        return Error::Success;
    // The numbers of names are asked for behind that of the method.
    names.SetCount(1 + static_cast<int>(named));
    std::copy_n(list.GetNames(), named, &names[1]);
    std::vector<DISPID> ids(1 + named);
    if (!FindNumbers(names.begin(), 1 + named, ids.data()))
        return Error::UnknownName;
    // The first number is that of the method itself and is left out.
    std::copy_n(&ids[1], named, arguments.rgdispidNamedArgs);
    return Error::Success;
}

// --- Calls ---

static Error::Code GetCode(HRESULT result) {
    // Any success code counts, S_FALSE included. Codes without a case below become Failed, and
    // Call keeps the HRESULT for the message.
    if (SUCCEEDED(result))
        return Error::Success;
    switch (result) {
    case DISP_E_BADPARAMCOUNT: return Error::WrongCount;
    case DISP_E_BADVARTYPE: return Error::BadType;
    case DISP_E_EXCEPTION: return Error::Exception;
    case DISP_E_MEMBERNOTFOUND: return Error::UnknownMember;
    case DISP_E_OVERFLOW: return Error::Overflow;
    case DISP_E_PARAMNOTFOUND: return Error::MissingValue;
    case DISP_E_TYPEMISMATCH: return Error::TypeMismatch;
    default: return Error::Failed;
    }
}

static VExceptionInfo Take(EXCEPINFO& exception) {
    // An object may put off filling in the details until asked, so this has to run before the
    // fields are read. The strings then belong to this side and are freed after copying.
    if (exception.pfnDeferredFillIn)
        exception.pfnDeferredFillIn(&exception);
    VExceptionInfo info;
    info.SetWCode(exception.wCode);
    info.SetSCode(exception.scode);
    info.SetSource(exception.bstrSource);
    info.SetDescription(exception.bstrDescription);
    info.SetHelpFile(exception.bstrHelpFile);
    info.SetHelpContext(exception.dwHelpContext);
    ::SysFreeString(exception.bstrSource);
    ::SysFreeString(exception.bstrDescription);
    ::SysFreeString(exception.bstrHelpFile);
    return info;
}

bool VOleInvokeHelper::Call(DISPID member, VDispatchFlag flags, Arguments& arguments,
                            unsigned short resultType) {
    // Another call may run within this one, so all results are put aside until it is over.
    const Held<IDispatch> object = fObject;
    VARIANT result = {};
    EXCEPINFO exception = {};
    // Stays above every index if the object names no argument, so the check below fails and no
    // position is reported.
    UINT wrong = UINT_MAX;
    const HRESULT answer =
        object->Invoke(member, IID_NULL, fLocale, static_cast<WORD>(flags), &arguments,
                       resultType ? &result : nullptr, &exception, &wrong);
    // Comes after the call because one that ran within it may have left its own error and result
    // here.
    ClearErrorInfo();
    fError.fResult = answer;
    fError.fCode = GetCode(answer);
    fResult = VVariant::Take(result);
    fResultType = resultType;
    if (FAILED(answer)) {
        fError.fException = Take(exception);
        // The index counts from the last argument, the message from the first, starting at 1: with
        // 3 arguments, index 0 is parameter 3 and index 2 is parameter 1.
        if (wrong < arguments.cArgs)
            fError.fArgument = static_cast<int>(arguments.cArgs - wrong);
        return false;
    }
    // Converts only if a definite type was asked for and there is a value; an empty or null result
    // stays as it is.
    if (resultType > VT_NULL && resultType != VT_VARIANT && result.vt > VT_NULL)
        fResult.ChangeType(resultType);
    return true;
}

// Whether a call can be made.
bool VOleInvokeHelper::Begin(Error::Code code) {
    ClearErrorInfo();
    // A missing object outweighs whatever Collect found, which was worked out before this method
    // began.
    fError.fCode = fObject ? code : Error::NoObject;
    return fError.fCode == Error::Success;
}

bool VOleInvokeHelper::End(bool called, unsigned short resultType, void* result) {
    const auto* application = VOleApplicationObject::GetOleApplicationObject();
    // A copy is shown, since messages are handled while the box is open and another call may
    // overwrite fError.
    if (!called && application && application->GetShowAutomationErrors())
        Error(fError).Display();
    if (!called || !result || !resultType)
        return called;
    // The caller's variable is filled from a copy, so fResult remains for GetLastResult. False may
    // therefore also mean that the call worked but its result couldn't be stored.
    VVariant value = GetLastResult();
    const bool stored = value.Assign(result, resultType);
    value.Clear();
    return stored;
}

bool VOleInvokeHelper::Invoke(long dispid, VDispatchFlag flags, unsigned int count,
                              const unsigned short* types, unsigned short resultType, void* result,
                              va_list& values) {
    Arguments arguments{};
    const bool called = Begin(Collect(flags, count, types, values, arguments)) &&
                        Call(dispid, flags, arguments, resultType);
    return End(called, resultType, result);
}

bool VOleInvokeHelper::Invoke(long dispid, VDispatchFlag flags, unsigned short resultType,
                              void* result, const VOleParmList& list) {
    Arguments arguments{};
    // PrepareMethod may fill in this copy, while End gets the caller's own type and stores nothing
    // if that was 0.
    unsigned short type = resultType;
    const bool called = Begin(Collect(dispid, flags, list, type, arguments)) &&
                        Call(dispid, flags, arguments, type);
    return End(called, resultType, result);
}

bool VOleInvokeHelper::GetEnumeratorElement(unsigned int position, VVariant& element) {
    Arguments none{};
    // End isn't run here, so a failure shows no message and the caller just gets false.
    if (!Begin(Error::Success) ||
        !Call(DISPID_NEWENUM, VDispatchFlag::PropertyGet, none, VT_UNKNOWN))
        return false;
    const auto elements = Held<IEnumVARIANT>::From(static_cast<IUnknown*>(fResult));
    VARIANT found = {};
    ULONG count = 0;
    // Positions count from 1: for 3, two elements are skipped and the next is taken. 0 gives the
    // first element, as 1 does.
    if (!elements || elements->Reset() != S_OK ||
        (position > 1 && elements->Skip(position - 1) != S_OK) ||
        elements->Next(1, &found, &count) != S_OK)
        return false;
    element = VVariant::Take(found);
    return true;
}

// --- The last call ---

VVariant VOleInvokeHelper::GetLastResult() const {
    // Must start out empty because VariantCopy clears its target first. The caller gets a value of
    // its own, which may be cleared without harm to fResult.
    VARIANT copy = {};
    ::VariantCopy(&copy, &fResult);
    return VVariant::Take(copy);
}

void VOleInvokeHelper::ClearErrorInfo() {
    fError = {};
    fError.fCode = Error::NoCall;
    fResult.Clear();
    fResult.Init();
    fResultType = 0;
}
