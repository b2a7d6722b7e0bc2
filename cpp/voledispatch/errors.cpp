/*
 * Moves the details of exceptions between VExceptionInfo and the error object that COM keeps for
 * each thread, and shows failed calls to the user. GetExceptionInfo fetches that error object and
 * has Create copy its fields, while SetExceptionInfo goes the other way.
 * VOleAutomationErrorInfo::Display leaves exceptions to VExceptionInfo::Display and picks a text
 * by code for other failures.
 */
#include "ole2.h"
#include "oleobject.h"
#include "vmessagebox.h"
#include "vole/creation.h"
#include "vole/objects.h"
#include "voleapplication.h"
#include "voledispatch.h"
#include "vwindow.h"
#include "winuser.h"

using platform::Held;

// --- What objects tell ---

static void TakeText(const IErrorInfo* info, HRESULT (IErrorInfo::*get)(BSTR*), VString& text) {
    // Starting with null matters, since the string is freed even if the getter fails, and
    // SysFreeString accepts null. Without S_OK the text keeps its former value.
    BSTR found = nullptr;
    if ((const_cast<IErrorInfo*>(info)->*get)(&found) == S_OK)
        text = VString(found);
    ::SysFreeString(found);
}

bool VExceptionInfo::Create(const IErrorInfo* info) {
    if (!info)
        return false;
    TakeText(info, &IErrorInfo::GetDescription, fDescription);
    TakeText(info, &IErrorInfo::GetHelpFile, fHelpFile);
    TakeText(info, &IErrorInfo::GetSource, fSource);
    auto* object = const_cast<IErrorInfo*>(info);
    GUID guid;
    if (object->GetGUID(&guid) == S_OK)
        VOleWGUIDManager::GUIDToVGUID(guid, fGUID);
    DWORD context;
    if (object->GetHelpContext(&context) == S_OK)
        fHelpContext = context;
    return true;
}

static OLECHAR* GetText(const VString& text) {
    return const_cast<OLECHAR*>(text.GetUnicodeText());
}

// Publishes the fields as the error of the current thread. ICreateErrorInfo can only be filled;
// SetErrorInfo wants the IErrorInfo side of the same object, hence the second interface.
bool VExceptionInfo::SetExceptionInfo() {
    Held<ICreateErrorInfo> info;
    if (FAILED(::CreateErrorInfo(info.Receive())))
        return false;
    info->SetGUID(fGUID);
    info->SetSource(GetText(fSource));
    info->SetDescription(GetText(fDescription));
    info->SetHelpFile(GetText(fHelpFile));
    info->SetHelpContext(fHelpContext);
    const auto published = Held<IErrorInfo>::From(info.Get());
    return published && SUCCEEDED(::SetErrorInfo(0, published.Get()));
}

// Whether the object tells errors of the interface that it is driven by.
static bool TellsErrors(IDispatch* object) {
    const auto support = Held<ISupportErrorInfo>::From(object);
    // Without ISupportErrorInfo the type stays null, so the one check of it below covers both.
    const Held<ITypeInfo> type = support ? VOleGetMembers(object) : nullptr;
    TYPEATTR* attributes;
    if (!type || FAILED(type->GetTypeAttr(&attributes)))
        return false;
    // The identifier has to be copied first, because ReleaseTypeAttr frees the attributes.
    const GUID guid = attributes->guid;
    type->ReleaseTypeAttr(attributes);
    return support->InterfaceSupportsErrorInfo(guid) == S_OK;
}

// The order counts: GetErrorInfo takes the error away from the thread, so the object is asked
// first whether it reports errors at all. Otherwise an error that something else left there would
// be consumed and blamed on this object.
bool VExceptionInfo::GetExceptionInfo(const IDispatch* object) {
    Held<IErrorInfo> info;
    return object && TellsErrors(const_cast<IDispatch*>(object)) &&
           ::GetErrorInfo(0, info.Receive()) == S_OK && Create(info.Get());
}

bool VExceptionInfo::ClearExceptionInfo() {
    return SUCCEEDED(::SetErrorInfo(0, nullptr));
}

void VExceptionInfo::Display() {
    const auto* application = VOleApplicationObject::GetOleApplicationObject();
    VWindow* const owner = application ? application->GetApplicationWindow() : nullptr;
    // Help is offered only if WinHelp could be called with a window, a file and a context other
    // than 0; the buttons and the question in the text depend on it too.
    const bool hasHelp = owner && owner->GetHandle() && !fHelpFile.GetEmpty() && fHelpContext;
    const auto code = static_cast<unsigned int>(fSCode);
    const VMessageBoxReturn answer = VMessageBox::Messagef(
        owner, VMessageBoxLevel::Error, hasHelp ? VMessageBoxButton::YesNo : VMessageBoxButton::OK,
        "Vantrel Automation Exception", "%s\nWCode: %#04x(%u), SCode: %#08x(%u)\n%s%s",
        fSource.GetAnsiText(), fWCode, fWCode, code, code, fDescription.GetAnsiText(),
        hasHelp ? "\n\nDisplay Help?" : "");
    if (hasHelp && answer == VMessageBoxReturn::Yes)
        ::WinHelp(owner->GetHandle(), fHelpFile.GetAnsiText(), HELP_CONTEXT, fHelpContext);
}

// --- Why calls fail ---

void VOleAutomationErrorInfo::Display() {
    // The code is the index, so the texts must stay in the order of the codes. Exception returns
    // before the table is used.
    static constexpr const char* kTexts[] = {
        "Success.",
        "Uninitialized IDispatch Helper.",
        "There is no valid error information.",
        "The call was failed before the call to the Automation server was made.",
        "Out of memory error.",
        "Too many parameters were specified to the property or method.",
        "Unrecognised named parameter.",
        "The number of parameters specified is different from the number of arguments accepted by "
        "the property or method.",
        "The number of parameters specified is different from the number of arguments accepted by "
        "the property or method.",
        "One of the arguments did not have a valid type.",
        "",
        "The requested member does not exist.",
        "One of the parameters could not be coerced into the required type.",
        "Parameter %d does not correspond to a parameter on the method.",
        "One or more parameters could not be coerced.Parameter %d was the first of these.",
        "The call failed by the server (HRESULT %#08x).",
    };
    if (fCode == Exception)
        return fException.Display();
    VString text;
    // Each text has at most one placeholder, so one number is enough: the HRESULT for Failed,
    // otherwise the position of the argument, which texts without a placeholder ignore.
    text.Sprintf(kTexts[fCode], fCode == Failed ? fResult : fArgument);
    VOleShowError("Automation Exception", text);
}
