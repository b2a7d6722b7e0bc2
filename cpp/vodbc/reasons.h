// Why the library itself doesn't take a row or a value, in the person's language.
#pragma once

#include "vapplication/librarytext.h"

inline VString GetReason(int text, const VString& about = "") {
    return GetLibraryText(text, about);
}
