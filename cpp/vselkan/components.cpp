#include "vapplication.h"
#include "vform.h"
#include "vmessagebox.h"
#include "vquery.h"
#include "vselkan.h"
#include "vtransaction.h"
#include "winbase.h"

// The program ends as one that was interrupted.
static void Warn(VForm* form, const char* caption, const VString& text) {
    constexpr UINT kInterrupted = 0xC000013A;
    const VString question = text + " Do you wish to exit the program?";
    if (VMessageBox::Message(form, VMessageBoxLevel::Warning, VMessageBoxButton::YesNo, caption,
                             question.GetAnsiText(),
                             VMessageBoxDefaultButton::Second) == VMessageBoxReturn::Yes)
        ::ExitProcess(kInterrupted);
}

static VObject* Find(const VForm* form, const char* name, unsigned long classID) {
    VObject* object = form ? form->FindObject(name, true, classID) : nullptr;
    return object ? object : VApplication::FindObject(name, classID);
}

static void Add(VForm* form, VObject* object, const char* name) {
    if (form)
        form->AddObject(object, name);
    VApplication::AddObject(object, name);
}

void VSelkan::ConnectTransaction(VForm* form, VTransaction* transaction, const char* name,
                                 bool autoConnect) {
    if (autoConnect && !transaction->Connect(form)) {
        VString text;
        text.Sprintf("Automatic connection to the '%s' database failed for transaction '%s'.",
                     transaction->GetDataSource().GetAnsiText(), name);
        Warn(form, "Transaction AutoConnect Warning", text);
    }
    Add(form, transaction, name);
}

void VSelkan::CreateQuery(VForm* form, VQuery* query, const char* transactionName,
                          const char* queryName) {
    constexpr const char* kCaption = "Query Warning";
    auto* transaction =
        static_cast<VTransaction*>(Find(form, transactionName, VTransaction::ClassID()));
    VString text;
    if (!transaction) {
        text.Sprintf("Query cannot find transaction '%s'.", transactionName);
        return Warn(form, kCaption, text);
    }
    if (!query->Create(transaction)) {
        text.Sprintf("Query component '%s' cannot be created.", queryName);
        Warn(form, kCaption, text);
    }
    Add(form, query, queryName);
}

void VSelkan::AutoOpenQuery(VForm*, VQuery* query) {
    if (query->Open())
        query->MoveNext();
    else
        Warn(nullptr, "Query AutoOpen Warning", "Automatic open of query failed.");
}

VDataSource* VSelkan::GetDataSource(VForm* form, const char* name) {
    return static_cast<VDataSource*>(GetObject(form, name, VDataSource::ClassID()));
}

VObject* VSelkan::GetObject(VForm* form, const char* name, unsigned long classID) {
    VObject* object = Find(form, name, classID);
    if (!object) {
        VString text;
        text.Sprintf("Cannot find component '%s'.", name);
        Warn(form, "Database Components Warning", text);
    }
    return object;
}

void VSelkan::RemoveObject(VForm* form, VObject* object, const char* name, unsigned long classID) {
    if (!object && name)
        object = GetObject(form, name, classID);
    if (!object)
        return;
    if (form)
        form->RemoveObject(object, true);
    VApplication::RemoveObject(object);
}

void VSelkanCreateGlobal::CreateGlobals(VSelkanCreateGlobal** list) {
    for (const VSelkanCreateGlobal* global = *list; global; global = global->fNext)
        global->fCreate(false);
}

void VSelkanCreateGlobal::DestroyGlobals(VSelkanCreateGlobal** list) {
    for (const VSelkanCreateGlobal* global = *list; global; global = global->fNext)
        global->fDestroy(nullptr);
}
