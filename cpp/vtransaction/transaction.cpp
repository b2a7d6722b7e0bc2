#include "vtransaction.h"

#include <utility>

VTransaction::~VTransaction() {
    RemoveAllQueries();
    VTransaction::Destroy();
}

// --- The implementation ---

VString VTransaction::GetDBMSName() const {
    return fImplementation ? fImplementation->GetDBMSName() : fName;
}

bool VTransaction::SetDBMSName(const VString& name) {
    if (name.GetEmpty())
        return false;
    if (fImplementation && VString::Compare(fImplementation->GetDBMSName(), name, false) == 0)
        return true;
    fName = name;
    return AllocateTransaction(0, 0);
}

bool VTransaction::Create(const VString& dbmsName) {
    return SetDBMSName(dbmsName);
}

bool VTransaction::Create(uintptr_t environment, uintptr_t connection) {
    return fImplementation || AllocateTransaction(environment, connection);
}

bool VTransaction::AllocateTransaction(uintptr_t environment, uintptr_t connection) {
    VTransaction* made = VTransactionFactory::Allocate(fName, this);
    if (made && !made->Create(environment, connection)) {
        delete made;
        made = nullptr;
    }
    if (made)
        Replace(made);
    fName = fImplementation ? fImplementation->GetDBMSName() : "ODBC";
    return made;
}

// Queries work with the implementation, so they are detached while it changes, and get new ones of
// their own.
void VTransaction::Replace(VTransaction* implementation) {
    VQuery* last = fQueries[fQueries.GetCount() - 1];
    if (!last) {
        if (VTransaction* replaced = std::exchange(fImplementation, implementation))
            replaced->DeleteSelf();
        return;
    }
    // Handlers that are told that a query closes may end this one or another.
    VEventGenerator::Guard query(*last);
    last->SetTransactionObject(nullptr);
    Replace(implementation);
    if (query)
        last->SetTransactionObject(this);
}

bool VTransaction::Destroy() {
    Disconnect(true);
    if (!fImplementation)
        return true;
    fImplementation->Destroy();
    Replace(nullptr);
    return true;
}

bool VTransaction::Connect(VWindow* parent, bool driverConnect) {
    if (!fImplementation)
        Create(0, 0);
    return fImplementation && fImplementation->Connect(parent, driverConnect);
}

bool VTransaction::GetTraceToLog() const {
    return fImplementation ? fImplementation->GetTraceToLog() : fTraceToLog;
}

bool VTransaction::SetTraceToLog(bool trace) {
    fTraceToLog = trace;
    return !fImplementation || fImplementation->SetTraceToLog(trace);
}

VTransaction* VTransaction::GetDriver() const {
    return fImplementation;
}

bool VTransaction::GetSupportsBookmarks() const {
    constexpr uint32_t kWhileScrolling = 0x40;
    return GetBookmarkPersistence() & kWhileScrolling;
}

// --- The queries ---

bool VTransaction::AddQuery(VQuery* query) {
    return query && fQueries.Index(query) < 0 && fQueries.Append(query) >= 0;
}

bool VTransaction::RemoveQuery(VQuery* query) {
    return query && fQueries.Remove(query);
}

bool VTransaction::RemoveAllQueries() {
    while (fQueries.GetCount() > 0)
        fQueries[fQueries.GetCount() - 1]->SetTransactionObject(nullptr);
    return true;
}

bool VTransaction::NotifyQueries(VEventID id, VEventData* data) {
    for (int i = fQueries.GetCount(); i-- > 0;)
        // A handler may have detached some.
        if (VQuery* query = fQueries[i])
            query->TransactionEvent(id, data);
    return true;
}
