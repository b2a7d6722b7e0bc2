/*
 * Checks how Automation calls, argument lists and exceptions travel between a program and an
 * object, by calling a fake object and comparing what reaches it. The fixture binds a
 * VOleDispatchHelper to a Shop, which turns an incoming Invoke into a line of text and answers
 * from fields the test has set beforehand. Tests read that line with TakeCall, then look at the
 * stored result, the error code or the reference count. Shop takes its types from a type library
 * found through the path of the running program, so names and parameter counts depend on that
 * library. Dialogs are answered at once and collected in the fixture's string.
 */
#include "voledispatch.h"

#include <functional>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "ole2.h"
#include "oleobject.h"
#include "testing.h"
#include "vbstring.h"
#include "vform.h"
#include "voleapplication.h"
#include "vperthread.h"
#include "windows.h"

using platform::Held;
using platform::Implements;
using Error = VOleAutomationErrorInfo;

namespace {

// These have to agree with the type library: FindsMembersByName expects "Add" to come back as 2.
constexpr long kCount = 1, kAdd = 2, kClose = 3;

// Two numbers.
struct Numbers final : Implements<IEnumVARIANT> {
    // The values come from the position itself, so the elements are 1 and 2. Asking for 3 from the
    // start stores both, sets fetched to 2 and gives S_FALSE. The count is written through
    // fetched, so a caller has to pass it.
    HRESULT Next(ULONG count, VARIANT* elements, ULONG* fetched) override {
        for (*fetched = 0; *fetched < count && next < 2; ++*fetched)
            elements[*fetched] = {.vt = VT_I4, .lVal = ++next};
        return *fetched == count ? S_OK : S_FALSE;
    }
    // From the start, Skip(2) still succeeds and Skip(3) gives S_FALSE. The position moves in both
    // cases, and once it is 2 or more Next finds nothing until Reset.
    HRESULT Skip(ULONG count) override {
        next += count;
        return next <= 2 ? S_OK : S_FALSE;
    }
    HRESULT Reset() override { return next = 0, S_OK; }
    HRESULT Clone(IEnumVARIANT**) override { return E_NOTIMPL; }

    // How many elements are behind, which is also the value handed out last.
    LONG next = 0;
};

// Writes down what it is called with, and answers what it is told to. Its types are those of the
// library beside the program.
struct Shop final : Implements<IDispatch, ISupportErrorInfo> {
    // Without types, by wish or because no library could be loaded, type stays null.
    // GetTypeInfoCount then says 0 and names are unknown, which is how tests get an object that
    // can't describe itself.
    explicit Shop(bool hasTypes = true) {
        char program[MAX_PATH];
        GetModuleFileName(nullptr, program, MAX_PATH);
        Held<ITypeLib> library;
        if (hasTypes &&
            SUCCEEDED(LoadTypeLib(VString(program).GetUnicodeText(), library.Receive())))
            library->GetTypeInfo(0, type.Receive());
    }
    // The result may own a string or hold a reference to an object, which ends here.
    ~Shop() override { VariantClear(&result); }

    HRESULT GetTypeInfoCount(UINT* count) override { return *count = !!type, S_OK; }
    // A copy of the holder is detached, so the caller gets a reference of its own and type keeps
    // the one it has.
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo** info) override {
        *info = Held(type).Detach();
        return *info ? S_OK : E_NOTIMPL;
    }
    HRESULT GetIDsOfNames(REFIID, OLECHAR** names, UINT count, LCID, DISPID* ids) override {
        return type ? DispGetIDsOfNames(type.Get(), names, count, ids) : DISP_E_UNKNOWNNAME;
    }
    // Just the first field of the id is compared.
    HRESULT InterfaceSupportsErrorInfo(REFIID iid) override {
        return iid.Data1 == 0x5A0B6C41 ? S_OK : S_FALSE;
    }

    // "3 of 2 2: last, first" when two arguments come, of which the last one is the parameter 2.
    HRESULT Invoke(DISPID member, REFIID, LCID, WORD flags, DISPPARAMS* arguments, VARIANT* answer,
                   EXCEPINFO* exception, UINT* wrongArgument) override {
        // The text starts with the member and its flags. A question mark follows when the caller
        // passed a place for the answer, so a method call of member 2 that wants a result begins
        // with "2 by 1?".
        call = std::to_string(member) + " by " + std::to_string(flags) + (answer ? "?" : "");
        // The order of rgvarg is kept, which is last argument first. Named arguments stand at the
        // front of that array and get their number before the value, as in "2=soon Smith".
        for (UINT i = 0; i < arguments->cArgs; ++i) {
            VARIANT text = {};
            // The conversion goes into a separate variant, so the caller's argument stays as it
            // came.
            VariantChangeType(&text, &arguments->rgvarg[i], 0, VT_BSTR);
            call += i < arguments->cNamedArgs
                        ? " " + std::to_string(arguments->rgdispidNamedArgs[i]) + "="
                        : " ";
            // An omitted argument travels as this error value. It is written as "-" and its text
            // isn't used, since an error doesn't convert to a string.
            call += arguments->rgvarg[i].vt == VT_ERROR &&
                            arguments->rgvarg[i].scode == DISP_E_PARAMNOTFOUND
                        ? "-"
                        : VString(text.bstrVal).GetAnsiText();
            VariantClear(&text);
        }
        // The function is taken out before it runs, so a call it makes on this same object doesn't
        // start it again. It runs after the call is written down and before the answer is copied.
        if (meanwhile)
            std::exchange(meanwhile, nullptr)();
        // The answer is a copy, so the same result can serve several calls.
        if (answer)
            VariantCopy(answer, &result);
        *wrongArgument = wrong;
        // The exception is filled in whatever error says. A test that wants it noticed also sets
        // error to DISP_E_EXCEPTION.
        if (tell)
            tell(*exception);
        return error;
    }

    // Release returns the count that is left, and the AddRef before it makes up for the one it
    // takes.
    ULONG CountReferences() { return AddRef(), Release(); }
    // Invoke overwrites the text anyway. Emptying it here makes a later call that doesn't arrive
    // show up as "".
    std::string TakeCall() { return std::exchange(call, ""); }

    Held<ITypeInfo> type;
    std::string call;
    // Runs once, in the middle of the next Invoke.
    std::function<void()> meanwhile;
    std::function<void(EXCEPINFO&)> tell;
    VARIANT result = {};
    HRESULT error = S_OK;
    // An index into rgvarg, so it counts from the last argument.
    UINT wrong = 0;
};

// Has arrays find none.
struct WithoutMemory {
    // The heap is lent by address and has to stay in place while it is set, so this object spans
    // just the calls that are to fail. The destructor takes the heap back before the member goes.
    WithoutMemory() {
        VGetClassPerThreadData(true);
        heap.allocate = [](void*, unsigned long) -> void* { return nullptr; };
        EXPECT_TRUE(VMemory::SetArrayHeap(&heap));
    }
    ~WithoutMemory() { VMemory::SetArrayHeap(nullptr); }

    VMemoryHeap heap;
};

struct VOleDispatch : testing::Test {
    // Answering yes matters to the test that is offered help, since the help request follows from
    // it. Texts are appended, so a test that shows several has to empty the string in between.
    VOleDispatch() {
        testing_platform::AnswerDialogs([this](const testing_platform::ModalDialog& dialog) {
            shown += dialog.caption + ": " + dialog.text;
            return IDYES;
        });
    }
    // The answering function holds a pointer to this fixture and mustn't outlive it.
    ~VOleDispatch() override { testing_platform::AnswerDialogs({}); }

    // VariantCopy frees the former result and gives Shop its own copy, so the value may be a
    // temporary.
    void Answer(const VVariant& value) {
        const VARIANT shared = value.GetShared();
        VariantCopy(&shop->result, &shared);
    }

    const Held<Shop> shop{new Shop};
    // Comes after shop because it is made from it. The false leaves the fixture its own reference,
    // so a test starts with two: one here and one in shop.
    VOleDispatchHelper calls{shop.Get(), false};
    std::string shown;
};

TEST_F(VOleDispatch, PassesTheLastArgumentFirst) {
    VBString customer = "Smith";
    VVariant note = "soon", none;
    // The types tell how the variable arguments are to be read: strings and variants are passed by
    // address, a VT_I4 by value.
    const unsigned short types[] = {VT_BSTR, VT_I4, VT_VARIANT};
    EXPECT_TRUE(calls.Method(kAdd, 3, types, VT_BSTR, nullptr, &customer, 12, &note));
    EXPECT_EQ(shop->TakeCall(), "2 by 1? soon 12 Smith");
    // A result type of 0 asks for no answer, so the question mark is gone. The empty variant
    // arrives as an omitted argument.
    EXPECT_TRUE(calls.Method(kAdd, 3, types, 0, nullptr, &customer, 12, &none));
    EXPECT_EQ(shop->TakeCall(), "2 by 1 - 12 Smith");

    // The new value of a property is a named argument with the number -3, DISPID_PROPERTYPUT. The
    // flags tell the two ways of setting apart: 4 by value, 8 by reference.
    EXPECT_TRUE(calls.PropertyPut(kCount, VT_I4, 5));
    EXPECT_EQ(shop->TakeCall(), "1 by 4 -3=5");
    EXPECT_TRUE(calls.PropertyPutRef(kCount, VT_BSTR, &customer));
    EXPECT_EQ(shop->TakeCall(), "1 by 8 -3=Smith");

    // One that has arguments itself.
    EXPECT_TRUE(
        calls.Invoke(kCount, VDispatchFlag::PropertyPut, 2, types, 0, nullptr, &customer, 7));
    // The value is given last and is the one that gets the number -3. The property's own argument
    // stays without a number and follows it.
    EXPECT_EQ(shop->TakeCall(), "1 by 4 -3=7 Smith");
    EXPECT_TRUE(
        calls.Invoke(kCount, VDispatchFlag::PropertyGet, 1, types, VT_I4, nullptr, &customer));
    EXPECT_EQ(shop->TakeCall(), "1 by 2? Smith");
}

TEST_F(VOleDispatch, PassesListsByPlaceAndName) {
    VOleParmList list;
    list.Add(0, "Smith");
    // The list has one value and no count, so the count comes from the types: kAdd has three
    // parameters, and the other two are passed as omitted.
    EXPECT_TRUE(calls.Invoke(kAdd, VDispatchFlag::Method, 0, nullptr, list));
    EXPECT_EQ(shop->TakeCall(), "2 by 1? - - Smith");
    // Shop answered VT_EMPTY, so this is not the type of the answer but the one asked for.
    EXPECT_EQ(calls.GetLastResultType(), VT_BSTR);
    VVariant note = "soon";
    note.BStrToVBString();
    // Names are found whatever their case. With a named value the gaps aren't filled: parameter 2
    // gets "soon", and parameter 1 isn't mentioned.
    for (const char* name : {"note", "Note"}) {
        VOleParmList named = list;
        named.Add(name, note);
        EXPECT_TRUE(calls.Invoke(kAdd, VDispatchFlag::Method, 0, nullptr, named));
        EXPECT_EQ(shop->TakeCall(), "2 by 1? 2=soon Smith");
        named.SetParmCount(3);  // which doesn't add values
        EXPECT_TRUE(calls.Invoke(kAdd, VDispatchFlag::Method, 0, nullptr, named));
        EXPECT_EQ(shop->TakeCall(), "2 by 1? 2=soon Smith");
    }

    // Objects without types are told how many there are.
    const Held<Shop> plain(new Shop(false));
    calls.Create(plain.Get(), false);
    // Neither the list nor the object knows the number of parameters, so the call fails before it
    // reaches Shop. Setting the count below makes up for it.
    EXPECT_FALSE(calls.Invoke(kAdd, VDispatchFlag::Method, 0, nullptr, list));
    EXPECT_EQ(calls.GetErrorInfo().GetCode(), Error::NotCalled);
    list.SetParmCount(3);
    list.Add(2, note);
    EXPECT_TRUE(calls.Invoke(kAdd, VDispatchFlag::Method, 0, nullptr, list));
    // Place 1 was left out and arrives as "-". No answer is asked of an object without types, so
    // the question mark is missing here and in the lines below.
    EXPECT_EQ(plain->TakeCall(), "2 by 1 soon - Smith");

    VOleParmList value;
    EXPECT_TRUE(calls.Invoke(kCount, VDispatchFlag::PropertyGet, 0, nullptr, value));
    // Properties do without a count. When one is set, the last value of the list becomes the
    // argument -3; when one is read, the values are plain arguments.
    value.Add(0, 5);
    EXPECT_TRUE(calls.Invoke(kCount, VDispatchFlag::PropertyPut, 0, nullptr, value));
    EXPECT_EQ(plain->TakeCall(), "1 by 4 -3=5");
    value.Add(1, "Smith");
    EXPECT_TRUE(calls.Invoke(kCount, VDispatchFlag::PropertyGet, 0, nullptr, value));
    EXPECT_EQ(plain->TakeCall(), "1 by 2 Smith 5");
}

TEST_F(VOleDispatch, StoresResultsInTheTypeAskedFor) {
    Answer(12.6);
    int number = 0;
    // The answer is converted to the type asked for and rounded, 12.6 to 13. GetLastResult then
    // holds the converted value, not the double.
    EXPECT_TRUE(calls.PropertyGet(kCount, VT_I4, &number));
    EXPECT_EQ(number, 13);
    EXPECT_EQ(calls.GetLastResult().vt, VT_I4);
    VBString text;
    EXPECT_TRUE(calls.PropertyGet(kCount, VT_BSTR, &text));
    EXPECT_EQ(VString(text), "12.6");
    VVariant variant = "old";
    // VT_VARIANT takes the answer as it is and replaces the old content.
    EXPECT_TRUE(calls.PropertyGet(kCount, VT_VARIANT, &variant));
    EXPECT_EQ(variant.dblVal, 12.6);

    // What can't be converted isn't stored, but can still be had.
    Answer("many");
    EXPECT_FALSE(calls.PropertyGet(kCount, VT_I4, &number));
    EXPECT_EQ(number, 13);
    EXPECT_EQ(VString(calls.GetLastResult()), "many");

    // Nothing is 0.
    VariantClear(&shop->result);
    for (const VARTYPE nothing : {VT_EMPTY, VT_NULL}) {
        shop->result.vt = nothing;
        // Starts from 1, so the 0 below must have been stored by the call.
        number = 1;
        EXPECT_TRUE(calls.PropertyGet(kCount, VT_I4, &number));
        EXPECT_EQ(number, 0);
    }
}

TEST_F(VOleDispatch, CountsObjectsForTheCaller) {
    EXPECT_EQ(shop->CountReferences(), 2);
    // A null pointer and an object without IDispatch are both refused, and the helper keeps the
    // object it had.
    EXPECT_FALSE(calls.Create(static_cast<IDispatch*>(nullptr), true));
    const Held<Numbers> numbers(new Numbers);
    EXPECT_FALSE(calls.Create(static_cast<IUnknown*>(numbers.Get()), true));
    EXPECT_EQ(calls.GetDispatchInterface(), shop.Get());
    // GetDispatchInterface added a reference for its caller. It is given back here, which leaves
    // the two from the start.
    EXPECT_EQ(shop->Release(), 2);
    // With true the helper takes over the reference passed in. Taking its own object this way must
    // neither lose nor gain one.
    EXPECT_TRUE(calls.Create(calls.GetDispatchInterface(), true));
    EXPECT_TRUE(calls.Create(static_cast<IUnknown*>(calls), true, true));
    EXPECT_EQ(shop->CountReferences(), 2);

    Answer(static_cast<IUnknown*>(numbers.Get()));
    // AddRef counts the extra reference and Release doesn't, so before - 1 at the end means that
    // nothing in between kept or lost one.
    const ULONG before = numbers->AddRef();
    IUnknown* object = nullptr;
    EXPECT_TRUE(calls.PropertyGet(kCount, VT_UNKNOWN, &object));
    EXPECT_EQ(object, numbers.Get());
    object->Release();
    VVariant variant;
    EXPECT_TRUE(calls.PropertyGet(kCount, VT_VARIANT, &variant));
    variant.Clear();
    int number;
    EXPECT_FALSE(calls.PropertyGet(kCount, VT_I4, &number));
    // The object that couldn't be converted to a number is still held as the last result, and has
    // to be let go before counting.
    calls.ClearErrorInfo();
    EXPECT_EQ(numbers->Release(), before - 1);

    EXPECT_TRUE(calls.Destroy());
    EXPECT_EQ(shop->CountReferences(), 1);
    EXPECT_EQ(calls.GetDispatchInterface(), nullptr);
}

TEST_F(VOleDispatch, MayBeUsedAndLetGoDuringItsCalls) {
    Answer("outer");
    VBString text;
    // The inner call gets "outer" as well and fails to make a number of it. Neither its failure
    // nor its result may reach the outer call.
    shop->meanwhile = [&] {
        int number;
        EXPECT_FALSE(calls.PropertyGet(kCount, VT_I4, &number));
    };
    EXPECT_TRUE(calls.PropertyGet(kCount, VT_BSTR, &text));
    EXPECT_EQ(VString(text), "outer");
    // The helper loses its object while the call is under way. The running call still has to
    // deliver its text and count as a success; the next one finds no object.
    shop->meanwhile = [&] { calls.Destroy(); };
    EXPECT_TRUE(calls.PropertyGet(kCount, VT_BSTR, &text));
    EXPECT_EQ(calls.GetErrorInfo().GetCode(), Error::Success);
    EXPECT_FALSE(calls.PropertyGet(kCount, VT_BSTR, &text));
}

TEST_F(VOleDispatch, FindsElementsOfCollections) {
    // The holder ends with this statement, and the reference in Shop's result keeps Numbers alive.
    Answer(static_cast<IUnknown*>(Held(new Numbers).Get()));
    VVariant element = "old";
    // Positions count from 1, and 0 means the first too. The same Numbers is handed out again and
    // again, so getting 1 twice takes a Reset in between.
    for (const auto& [position, value] : {std::pair(0, 1), {1, 1}, {2, 2}}) {
        EXPECT_TRUE(calls.GetEnumeratorElement(position, element));
        EXPECT_EQ(element.lVal, value);
    }
    // The collection is asked for its enumerator by the number -4, DISPID_NEWENUM, as a property.
    EXPECT_EQ(shop->TakeCall(), "-4 by 2?");
    // One position past the end, then two. In Numbers, skipping 2 elements still succeeds but
    // skipping 3 doesn't, and in both cases element keeps its value.
    EXPECT_FALSE(calls.GetEnumeratorElement(3, element));
    EXPECT_FALSE(calls.GetEnumeratorElement(4, element));
    EXPECT_EQ(element.lVal, 2);
    Answer(1);
    EXPECT_FALSE(calls.GetEnumeratorElement(1, element));
    EXPECT_EQ(shown, "");
}

TEST_F(VOleDispatch, FindsMembersByName) {
    long id = -1;
    EXPECT_TRUE(calls.IDofName("Add", id));
    EXPECT_EQ(id, kAdd);
    // An unknown name leaves the id as it was.
    EXPECT_FALSE(calls.IDofName("Remove", id));
    EXPECT_EQ(id, kAdd);

    char16_t add[] = u"Add", note[] = u"note";
    char16_t* names[] = {add, note};
    long ids[] = {-1, -1};
    // The first name is the member and the next one a parameter of it. The 2 for "note" is the
    // number seen when lists pass it by name.
    EXPECT_EQ(VOleDispGetIDsOfNames(shop->type.Get(), names, 2, ids), S_OK);
    EXPECT_EQ(ids[0], kAdd);
    EXPECT_EQ(ids[1], 2);
}

// --- Errors ---

TEST_F(VOleDispatch, TellsWhyCallsFail) {
    const unsigned short types[] = {VT_I4, VT_UI1};
    VOleParmList tooMany, unknown, none;
    // A count of 0 with four places, which is also more than the three parameters of kAdd.
    tooMany.SetParmCount(0);
    tooMany.Add(3, 1);
    unknown.Add("Price", 1);
    VOleDispatchHelper empty;
    // Makes a call of three arguments that Shop fails with the given error. The error is captured
    // by value because the call runs later, from the table.
    const auto method = [&](HRESULT error) {
        return [this, error] {
            const unsigned short numbers[] = {VT_I4, VT_I4, VT_I4};
            shop->error = error;
            return calls.Method(kAdd, 3, numbers, 0, nullptr, 1, 2, 3);
        };
    };
    // Index 2 of three arguments, counted from the last, is the first one: 3 - 2 = 1, hence
    // "Parameter 1" in the texts.
    shop->wrong = 2;
    // The order matters. Shop's error stays set until the next method entry changes it, and the
    // last entry lets go of the object, so calls after it would find none.
    const struct {
        std::function<bool()> call;
        Error::Code code;
        const char* text;
    } cases[] = {
        {method(S_OK), Error::Success, "Success."},
        {[&] { return calls.ClearErrorInfo(), false; }, Error::NoCall,
         "There is no valid error information."},
        {[&] { return calls.Method(kAdd, 2, types, 0, nullptr, 1, 2); }, Error::NotCalled,
         "The call was failed before the call to the Automation server was made."},
        {[&] {
             // Lasts until the call has returned, so later cases have memory again.
             const WithoutMemory now;
             return calls.Method(kAdd, 1, types, 0, nullptr, 1);
         },
         Error::NoMemory, "Out of memory error."},
        {[&] { return calls.Invoke(kAdd, VDispatchFlag::Method, 0, nullptr, tooMany); },
         Error::TooManyValues, "Too many parameters were specified to the property or method."},
        {[&] { return calls.Invoke(kCount, VDispatchFlag::PropertyPut, 0, nullptr, tooMany); },
         Error::TooManyValues, "Too many parameters were specified to the property or method."},
        {[&] { return calls.Invoke(kAdd, VDispatchFlag::Method, 0, nullptr, unknown); },
         Error::UnknownName, "Unrecognised named parameter."},
        {method(DISP_E_BADPARAMCOUNT), Error::WrongCount,
         "The number of parameters specified is different from the number of arguments accepted "
         "by the property or method."},
        {[&] { return calls.Method(kAdd, 2, nullptr, 0, nullptr, 1, 2); }, Error::NoTypes,
         "The number of parameters specified is different from the number of arguments accepted "
         "by the property or method."},
        {method(DISP_E_BADVARTYPE), Error::BadType,
         "One of the arguments did not have a valid type."},
        {method(DISP_E_MEMBERNOTFOUND), Error::UnknownMember,
         "The requested member does not exist."},
        {[&] { return calls.Invoke(99, VDispatchFlag::Method, 0, nullptr, none); },
         Error::UnknownMember, "The requested member does not exist."},
        {method(DISP_E_OVERFLOW), Error::Overflow,
         "One of the parameters could not be coerced into the required type."},
        {method(DISP_E_PARAMNOTFOUND), Error::MissingValue,
         "Parameter 1 does not correspond to a parameter on the method."},
        {[&] { return calls.Invoke(kCount, VDispatchFlag::PropertyPut, 0, nullptr, none); },
         Error::MissingValue, "Parameter -1 does not correspond to a parameter on the method."},
        {method(DISP_E_TYPEMISMATCH), Error::TypeMismatch,
         "One or more parameters could not be coerced.Parameter 1 was the first of these."},
        {method(E_FAIL), Error::Failed, "The call failed by the server (HRESULT 0x80004005)."},
        {[&] { return calls.Destroy() && calls.PropertyGet(kCount, 0, nullptr); }, Error::NoObject,
         "Uninitialized IDispatch Helper."},
    };
    for (const auto& [call, code, text] : cases) {
        EXPECT_EQ(call(), code == Error::Success);
        EXPECT_EQ(calls.GetErrorInfo().GetCode(), code) << text;
        // A failing call shows nothing by itself here; the text appears when Display is called.
        EXPECT_EQ(shown, "");
        calls.GetErrorInfo().Display();
        EXPECT_EQ(std::exchange(shown, ""), std::string("Automation Exception: ") + text);
    }
}

TEST_F(VOleDispatch, ShowsErrorsWhenTheThreadWantsThat) {
    ASSERT_TRUE(VOleApplicationObject::OleApplicationInitialize());
    auto& application = *VOleApplicationObject::GetOleApplicationObject();
    VForm form;
    form.Create(nullptr, "Orders");
    application.SetApplicationWindow(&form);
    shop->error = DISP_E_EXCEPTION;
    // The details are left to a function that the caller has to run before reading them. The
    // strings it allocates then belong to the caller.
    shop->tell = [](EXCEPINFO& exception) {
        exception.pfnDeferredFillIn = [](EXCEPINFO* info) -> HRESULT {
            info->wCode = 16;
            info->scode = E_FAIL;
            info->bstrSource = SysAllocString(u"Shop");
            info->bstrDescription = SysAllocString(u"Closed");
            info->bstrHelpFile = SysAllocString(u"shop.hlp");
            info->dwHelpContext = 7;
            return S_OK;
        };
    };
    EXPECT_FALSE(calls.Method(kClose, 0, nullptr, 0, nullptr));
    // Until the application object is told to show errors, they are just kept in the helper.
    EXPECT_EQ(shown, "");
    EXPECT_EQ(calls.GetErrorInfo().GetExceptionInfo().GetDescription(), "Closed");
    application.SetShowAutomationErrors(true);
    EXPECT_FALSE(calls.Method(kClose, 0, nullptr, 0, nullptr));
    // Both codes are shown in hexadecimal and decimal, 16 as 0x10. The scode is printed without a
    // sign, which makes E_FAIL 2147500037.
    EXPECT_EQ(shown, "Vantrel Automation Exception: Shop\nWCode: 0x10(16), SCode: "
                     "0x80004005(2147500037)\nClosed\n\nDisplay Help?");
    // The fixture answered yes to "Display Help?", so the file and context of the exception were
    // opened.
    const testing_platform::HelpRequest help = testing_platform::GetLastHelpRequest();
    EXPECT_EQ(help.file, "shop.hlp");
    EXPECT_EQ(help.command, HELP_CONTEXT);
    EXPECT_EQ(help.data, 7);
    VOleApplicationObject::OleApplicationUnInitialize();

    // Without the application object the text ends with the description and no help is offered.
    calls.GetErrorInfo().Display();
    EXPECT_TRUE(shown.ends_with("Closed"));
}

TEST_F(VOleDispatch, MovesExceptionsThroughTheThread) {
    VExceptionInfo told, heard;
    told.SetSource("Shop");
    told.SetDescription("Closed");
    told.SetHelpFile("shop.hlp");
    told.SetHelpContext(7);
    told.SetGUID({1, 2, 3, {4}});
    heard.SetWCode(5);
    EXPECT_TRUE(told.SetExceptionInfo());
    // No object, or one without types, gets nothing, and these attempts leave the exception in
    // place for the one that follows.
    EXPECT_FALSE(heard.GetExceptionInfo(nullptr));
    EXPECT_FALSE(heard.GetExceptionInfo(Held(new Shop(false)).Get()));
    EXPECT_TRUE(heard.GetExceptionInfo(shop.Get()));
    EXPECT_EQ(heard.GetSource(), "Shop");
    EXPECT_EQ(heard.GetDescription(), "Closed");
    EXPECT_EQ(heard.GetHelpFile(), "shop.hlp");
    EXPECT_EQ(heard.GetHelpContext(), 7);
    EXPECT_EQ(heard.GetGUID(), told.GetGUID());
    // The WCode isn't carried along, so heard keeps the one it had.
    EXPECT_EQ(heard.GetWCode(), 5);
    // Set once more, so that the failure below is due to the clearing.
    EXPECT_TRUE(told.SetExceptionInfo());
    EXPECT_TRUE(VExceptionInfo::ClearExceptionInfo());
    EXPECT_FALSE(heard.GetExceptionInfo(shop.Get()));
}

// --- Lists ---

TEST(VOleParmList, KeepsPlacesAndNames) {
    VOleParmList list;
    // Stands for a count that hasn't been set.
    EXPECT_EQ(list.GetParmCount(), -1);
    // Filling place 40 makes 41 places, and the skipped ones read as omitted arguments.
    EXPECT_TRUE(list.Add(40, "last"));
    EXPECT_EQ(list.GetNumPositional(), 41);
    EXPECT_EQ(list.GetPositionalParams()[39].scode, DISP_E_PARAMNOTFOUND);
    for (int i = 0; i < 40; ++i)
        EXPECT_TRUE(list.Add(VString(std::to_string(i).c_str()), i));
    // The value lies in the list that is being changed and has to survive that.
    EXPECT_TRUE(list.Add(0, list.GetPositionalParams()[40]));
    VOleParmList copy = list;
    EXPECT_TRUE(copy.Add(40, "other"));
    EXPECT_EQ(VString(list.GetPositionalParams()[40]), "last");
    EXPECT_EQ(VString(list.GetPositionalParams()[0]), "last");
    ASSERT_EQ(list.GetNumNamed(), 40);
    EXPECT_EQ(list.GetNames()[16], "16");
    EXPECT_EQ(list.GetNamedParams()[39].lVal, 39);

    // One more than these positions doesn't fit: 0x7FFFFFFF + 1 exceeds a signed int, and
    // 0xFFFFFFFF + 1 wraps to 0.
    for (const unsigned int position : {0x7FFFFFFFu, 0xFFFFFFFFu})
        EXPECT_FALSE(list.Add(position, 1));
    {
        // Place 41 and a count of 42 both need a larger array. Failing to get it must leave the 41
        // places alone.
        const WithoutMemory now;
        EXPECT_FALSE(list.Add(41, 1));
        EXPECT_FALSE(list.SetParmCount(42));
    }
    EXPECT_EQ(list.GetNumPositional(), 41);
    EXPECT_TRUE(list.SetParmCount(43));
    EXPECT_EQ(list.GetNumPositional(), 43);
    EXPECT_EQ(list.GetParmCount(), 43);
    // A negative count means none is set.
    EXPECT_TRUE(list.SetParmCount(-5));
    EXPECT_EQ(list.GetParmCount(), -1);
}

}  // namespace
