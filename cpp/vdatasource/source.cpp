#include "vdatasource.h"

VDataSource::~VDataSource() {
    VDataSource::RemoveAllTargets();
    ClearBindList();
}

bool VDataSource::SetAlwaysReadWriteTargets(bool always) {
    fAlwaysReadWriteTargets = always;
    return true;
}

bool VDataSource::SetAutoEdit(bool) {
    return false;
}

bool VDataSource::SetAutoRefresh(bool) {
    return false;
}

uint32_t VDataSource::GetBookmark() const {
    return GetValue(0).GetBOOKMARK();
}

const VDataColumn& VDataSource::GetColumn(short) const {
    return VDataColumn::GetNullColumn();
}

const VDataColumn& VDataSource::GetColumn(const VString&) const {
    return VDataColumn::GetNullColumn();
}

short VDataSource::GetColumnIndex(const VString& name) const {
    const short count = GetColumnCount();
    for (short i = 1; i <= count; ++i)
        if (VString::Compare(GetColumn(i).GetName(), name, false) == 0)
            return i;
    bool isNumber;
    long number = name.GetLong(&isNumber);
    return isNumber && number >= 0 && number <= count ? number : -1;
}

long VDataSource::GetErrorCode(long* function) const {
    if (function)
        *function = 0;
    return 0;
}

VArray<VDataError> VDataSource::GetErrorList() const {
    return VDataError::GetNullErrorArray();
}

bool VDataSource::GetRawData(short, int, void*, int32_t, int32_t*) const {
    return false;
}

bool VDataSource::SetRowChanged(bool changed) {
    Guard self(*this);
    if (changed && GetEditMode() == VDSEditMode::None && GetAutoEdit())
        Edit();
    if (!self)
        return true;
    fRowChanged = changed && GetEditMode() != VDSEditMode::None;
    SetRowTargetChanged(changed);
    return true;
}

int32_t VDataSource::GetRowCount(bool) const {
    return -1;
}

bool VDataSource::SetRowTargetChanged(bool changed) {
    fRowTargetChanged = changed;
    return true;
}

bool VDataSource::SetThreadSafe(bool) {
    return false;
}

bool VDataSource::Add(bool, bool, bool) {
    return false;
}

bool VDataSource::CancelUpdate(bool) {
    return false;
}

bool VDataSource::Close(bool, bool) {
    return true;
}

bool VDataSource::Delete(bool, bool) {
    return false;
}

bool VDataSource::Edit() {
    return false;
}

bool VDataSource::MoreResults() {
    Close(true, false);
    return false;
}

bool VDataSource::Move(int32_t, bool, VDSMoveType, bool) {
    return false;
}

bool VDataSource::Open(bool, bool) {
    return false;
}

bool VDataSource::Refresh() {
    return false;
}

bool VDataSource::RestoreState(const void*, bool) {
    return false;
}

bool VDataSource::SaveState(void*& state) {
    state = nullptr;
    return false;
}

bool VDataSource::BeginReading() {
    fReadings.push_back({GetBookmark(), GetCurrentRow()});
    return true;
}

bool VDataSource::EndReading() {
    if (fReadings.empty())
        return false;
    const Place place = fReadings.back();
    fReadings.pop_back();
    if (place.bookmark)
        return MoveBookmark(place.bookmark, false, false);
    if (place.row > 0)
        return Move(place.row, false, VDSMoveType::Absolute, false);
    Guard self(*this);
    MoveFirst(false, false);
    return self && MovePrevious(false, false);
}

bool VDataSource::SearchUsingTargets() {
    return false;
}

bool VDataSource::ThreadLock(bool, unsigned long) {
    return false;
}

bool VDataSource::ThreadUnlock() {
    return false;
}

bool VDataSource::Update(bool, bool) {
    return false;
}
