#include "vdatacolumn.h"

// The longest state that is kept; drivers give five characters.
static constexpr unsigned long kLongestState = 9;

VDataError::VDataError(long errorCode, long functionCode, bool set, const VString& message,
                       const char* state, long nativeCode)
    : fSet(set), fErrorCode(errorCode), fFunctionCode(functionCode), fNativeCode(nativeCode),
      fState(state && VString::StringSize(state) <= kLongestState ? state : ""), fMessage(message) {
}

const VDataError& VDataError::GetNullError() {
    static const VDataError& null = *new VDataError;
    return null;
}

const VArray<VDataError>& VDataError::GetNullErrorArray() {
    static const auto& null = *new VArray<VDataError>;
    return null;
}

bool VDataError::operator==(const VDataError& other) const {
    return fErrorCode == other.fErrorCode &&
           (VString::Compare(fState, other.fState, false) == 0 || fMessage == other.fMessage);
}
