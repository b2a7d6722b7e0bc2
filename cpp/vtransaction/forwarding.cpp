// What the facade leaves to its implementation, and what it answers without one.

#include "vtransaction.h"

static constexpr uint32_t kNoAnswer = 0x80000000;

bool VTransaction::Disconnect(bool callDriver) {
    return !fImplementation || fImplementation->Disconnect(callDriver);
}

bool VTransaction::GetConnected() const {
    return fImplementation && fImplementation->GetConnected();
}

VString VTransaction::GetDataSource() const {
    return fImplementation ? fImplementation->GetDataSource() : VString("");
}

bool VTransaction::SetDataSource(const VString& name) {
    return fImplementation && fImplementation->SetDataSource(name);
}

VString VTransaction::GetUserid() const {
    return fImplementation ? fImplementation->GetUserid() : VString("");
}

bool VTransaction::SetUserid(const VString& user) {
    return fImplementation && fImplementation->SetUserid(user);
}

VString VTransaction::GetPassword() const {
    return fImplementation ? fImplementation->GetPassword() : VString("");
}

bool VTransaction::SetPassword(const VString& password) {
    return fImplementation && fImplementation->SetPassword(password);
}

VString VTransaction::GetConnectParams() const {
    return fImplementation ? fImplementation->GetConnectParams() : VString("");
}

bool VTransaction::SetConnectParams(const VString& parameters) {
    return fImplementation && fImplementation->SetConnectParams(parameters);
}

VString VTransaction::GetServerName() const {
    return fImplementation ? fImplementation->GetServerName() : VString("");
}

bool VTransaction::SetServerName(const VString& name) {
    return fImplementation && fImplementation->SetServerName(name);
}

VString VTransaction::GetLoginID() const {
    return fImplementation ? fImplementation->GetLoginID() : VString("");
}

bool VTransaction::SetLoginID(const VString& user) {
    return fImplementation && fImplementation->SetLoginID(user);
}

VString VTransaction::GetLoginPassword() const {
    return fImplementation ? fImplementation->GetLoginPassword() : VString("");
}

bool VTransaction::SetLoginPassword(const VString& password) {
    return fImplementation && fImplementation->SetLoginPassword(password);
}

VTLoginPrompt VTransaction::GetLoginPrompt() const {
    return fImplementation ? fImplementation->GetLoginPrompt() : VTLoginPrompt::CompleteRequired;
}

bool VTransaction::SetLoginPrompt(VTLoginPrompt prompt) {
    return fImplementation && fImplementation->SetLoginPrompt(prompt);
}

bool VTransaction::GetDataSourceInfo(VString* name, VString* description, bool first) {
    return fImplementation && fImplementation->GetDataSourceInfo(name, description, first);
}

bool VTransaction::GetAutoCommit() const {
    return fImplementation && fImplementation->GetAutoCommit();
}

bool VTransaction::SetAutoCommit(bool autoCommit) {
    return fImplementation && fImplementation->SetAutoCommit(autoCommit);
}

bool VTransaction::Commit() {
    return fImplementation && fImplementation->Commit();
}

bool VTransaction::Rollback() {
    return fImplementation && fImplementation->Rollback();
}

VTIsolationLevel VTransaction::GetIsolationLevel() const {
    return fImplementation ? fImplementation->GetIsolationLevel() : VTIsolationLevel::Unknown;
}

bool VTransaction::SetIsolationLevel(VTIsolationLevel level) {
    return fImplementation && fImplementation->SetIsolationLevel(level);
}

VTAccessMode VTransaction::GetAccessMode() const {
    return fImplementation ? fImplementation->GetAccessMode() : VTAccessMode::Unknown;
}

bool VTransaction::SetAccessMode(VTAccessMode mode) {
    return fImplementation && fImplementation->SetAccessMode(mode);
}

long VTransaction::GetErrorCode(long* function) const {
    if (function)
        *function = 0;
    return fImplementation ? fImplementation->GetErrorCode(function) : 0;
}

VArray<VDataError> VTransaction::GetErrorList() const {
    return fImplementation ? fImplementation->GetErrorList() : VDataError::GetNullErrorArray();
}

bool VTransaction::GetErrorInfo(VString* message, VString* state, long* native) const {
    return fImplementation && fImplementation->GetErrorInfo(message, state, native);
}

bool VTransaction::GetDisplayErrorDialog() const {
    return fImplementation && fImplementation->GetDisplayErrorDialog();
}

bool VTransaction::SetDisplayErrorDialog(bool display) {
    return fImplementation && fImplementation->SetDisplayErrorDialog(display);
}

bool VTransaction::GetDisplayWarningDialog() const {
    return fImplementation && fImplementation->GetDisplayWarningDialog();
}

bool VTransaction::SetDisplayWarningDialog(bool display) {
    return fImplementation && fImplementation->SetDisplayWarningDialog(display);
}

VTCursorDriver VTransaction::GetCursorDriver() const {
    return fImplementation ? fImplementation->GetCursorDriver() : VTCursorDriver::Never;
}

bool VTransaction::SetCursorDriver(VTCursorDriver driver) {
    return fImplementation && fImplementation->SetCursorDriver(driver);
}

uint32_t VTransaction::GetBookmarkPersistence() const {
    return fImplementation ? fImplementation->GetBookmarkPersistence() : kNoAnswer;
}

uint32_t VTransaction::GetFetchDirection() const {
    return fImplementation ? fImplementation->GetFetchDirection() : kNoAnswer;
}

uint32_t VTransaction::GetStaticSensitivity() const {
    return fImplementation ? fImplementation->GetStaticSensitivity() : kNoAnswer;
}

uint32_t VTransaction::GetSupportedCursorTypes() const {
    return fImplementation ? fImplementation->GetSupportedCursorTypes() : 0;
}

uint32_t VTransaction::GetSupportedUpdateTypes() const {
    return fImplementation ? fImplementation->GetSupportedUpdateTypes() : 1;
}

short VTransaction::GetCursorCommitBehavior() const {
    return fImplementation ? fImplementation->GetCursorCommitBehavior() : -1;
}

short VTransaction::GetCursorRollbackBehavior() const {
    return fImplementation ? fImplementation->GetCursorRollbackBehavior() : -1;
}

VTFileUsage VTransaction::GetFileUsage() const {
    return fImplementation ? fImplementation->GetFileUsage() : VTFileUsage::None;
}

VTQualifierLocation VTransaction::GetQualifierLocation() const {
    return fImplementation ? fImplementation->GetQualifierLocation() : VTQualifierLocation::Start;
}

VString VTransaction::GetQualifierSeparator() const {
    return fImplementation ? fImplementation->GetQualifierSeparator() : VString(".");
}

long VTransaction::GetNumericOption(VTOptionID id) const {
    return fImplementation ? fImplementation->GetNumericOption(id) : -1;
}

bool VTransaction::SetNumericOption(VTOptionID id, long value) {
    return fImplementation && fImplementation->SetNumericOption(id, value);
}

VString VTransaction::GetStringOption(VTOptionID id) const {
    return fImplementation ? fImplementation->GetStringOption(id) : VString("");
}

bool VTransaction::SetStringOption(VTOptionID id, const VString& value) {
    return fImplementation && fImplementation->SetStringOption(id, value);
}

long VTransaction::GetMaxOptionIndex() const {
    return fImplementation ? fImplementation->GetMaxOptionIndex() : 0;
}

bool VTransaction::GetOptionInfo(VTOptionID& id, VString& name, bool* isString, long index) const {
    return fImplementation && fImplementation->GetOptionInfo(id, name, isString, index);
}

uintptr_t VTransaction::GetConnectionHandle() const {
    return fImplementation ? fImplementation->GetConnectionHandle() : 0;
}

bool VTransaction::SetConnectionHandle(uintptr_t handle) {
    return fImplementation && fImplementation->SetConnectionHandle(handle);
}

uintptr_t VTransaction::GetEnvironmentHandle() const {
    return fImplementation ? fImplementation->GetEnvironmentHandle() : 0;
}

bool VTransaction::SetEnvironmentHandle(uintptr_t handle) {
    return fImplementation && fImplementation->SetEnvironmentHandle(handle);
}

bool VTransaction::FetchErrors(long returnCode, long function) {
    return fImplementation && fImplementation->FetchErrors(returnCode, function);
}

bool VTransaction::List(VQuery& query, VTListType type, const VTListSource* source,
                        const VTListSource* second, unsigned long flags) {
    return fImplementation && fImplementation->List(query, type, source, second, flags);
}
