#include "vquery.h"

#include <utility>

#include "vbasequery.h"
#include "vtransaction.h"

VQuery::~VQuery() {
    VQuery::Destroy();
}

bool VQuery::Create(VTransaction* transaction) {
    return SetTransactionObject(transaction);
}

VTransaction* VQuery::GetTransactionObject() const {
    return fTransaction;
}

bool VQuery::SetTransactionObject(VTransaction* transaction) {
    if (transaction == fTransaction)
        return fTransaction;
    Guard self(*this);
    if (fTransaction)
        Destroy();
    if (!transaction || !self)
        return false;

    VString name = transaction->GetDBMSName();
    if (VString::Compare(name, "ODBC32", false) == 0)
        name = "ODBC";
    fImplementation = VQueryFactory::Allocate(name, this);
    if (!fImplementation)
        return false;
    fTransaction = transaction;
    transaction->AddQuery(this);
    fImplementation->Create(transaction);
    return self && fTransaction;
}

bool VQuery::Destroy() {
    // Handlers that are told of this may do it, too, or end the query.
    Guard self(*this);
    Close(true, false);
    if (self && fImplementation)
        fImplementation->Destroy();
    if (!self)
        return true;
    if (VQuery* implementation = std::exchange(fImplementation, nullptr))
        implementation->DeleteSelf();
    if (VTransaction* transaction = fTransaction) {
        fTransaction = nullptr;
        transaction->RemoveQuery(this);
    }
    return true;
}

// --- Targets belong to the facade; implementations tell them what happens ---

bool VQuery::AddTarget(VDataTarget* target) {
    if (!VDataSource::AddTarget(target))
        return false;
    if (target && GetOpened() && !(GetState() & DescribesColumns))
        LateBindTarget(this, target);
    return true;
}

bool VQuery::GetTargetsEnabled() const {
    return fImplementation ? fImplementation->GetTargetsEnabled()
                           : VDataSource::GetTargetsEnabled();
}

bool VQuery::SetTargetsEnabled(bool enabled) {
    const bool isSet = VDataSource::SetTargetsEnabled(enabled);
    return fImplementation ? fImplementation->SetTargetsEnabled(enabled) : isSet;
}

bool VQuery::GetAlwaysReadWriteTargets() const {
    return fImplementation ? fImplementation->GetAlwaysReadWriteTargets()
                           : VDataSource::GetAlwaysReadWriteTargets();
}

bool VQuery::SetAlwaysReadWriteTargets(bool always) {
    const bool isSet = VDataSource::SetAlwaysReadWriteTargets(always);
    return fImplementation ? fImplementation->SetAlwaysReadWriteTargets(always) : isSet;
}

bool VQuery::ClearTargets() {
    return fImplementation ? fImplementation->ClearTargets() : VDataSource::ClearTargets();
}

bool VQuery::RefreshTargets(bool requery) {
    return fImplementation ? fImplementation->RefreshTargets(requery)
                           : VDataSource::RefreshTargets(requery);
}

bool VQuery::TransactionEvent(VEventID id, VEventData* data) {
    return fImplementation ? fImplementation->TransactionEvent(id, data)
                           : CallEventHandler(id, this, data);
}

// --- What follows from other operations, of a facade as of an implementation ---

bool VQuery::GetOpened() const {
    return GetState() & Opened;
}

bool VQuery::GetPrepared() const {
    return GetState() & Prepared;
}

bool VQuery::GetForwardOnly() const {
    return GetCursorType() == VQueryCursorType::ForwardOnly;
}

bool VQuery::SearchUsingTargets() {
    return BoundControlSearch(VStmtCondition::And, VStmtCompare::Like, true);
}

const VDataColumn& VQuery::GetColumn(const VString& name) const {
    return fImplementation ? fImplementation->GetColumn(GetColumnIndex(name))
                           : VDataColumn::GetNullColumn();
}

VDataValue VQuery::GetValue(short column, int type) const {
    const bool isOpen = fImplementation && fImplementation->GetState() & Opened;
    return isOpen ? fImplementation->GetValue(column, type) : VDataValue();
}
