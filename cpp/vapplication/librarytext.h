// The library's own texts, in the person's language.
#pragma once

#include "resourceids.h"
#include "vapplication.h"
#include "vmodule.h"
#include "vresourceid.h"
#include "vstring.h"

// `about` takes the place of the text's %s.
inline VString GetLibraryText(int text, const VString& about = "") {
    const VString words(VResourceID(text), VApplication::GetLibraryModule().GetHandle());
    VString filled;
    filled.Sprintf(words.GetUnicodeText(), about.GetUnicodeText());
    return filled;
}
