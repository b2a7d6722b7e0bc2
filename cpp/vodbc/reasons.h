// Why the library itself doesn't take a row or a value, in the person's language.
#pragma once

#include "resourceids.h"
#include "vapplication.h"
#include "vmodule.h"
#include "vresourceid.h"

inline VString GetReason(int text, const VString& about = "") {
    const VString words(VResourceID(text), VApplication::GetLibraryModule().GetHandle());
    VString reason;
    reason.Sprintf(words.GetUnicodeText(), about.GetUnicodeText());
    return reason;
}
