#include "vlocale.h"
#include "winnls.h"
#include "winuser.h"

bool VLanguageID::Create() {
    return Create(::GetSystemDefaultLangID());
}

bool VLanguageID::Create(unsigned short id) {
    fID = id;
    return true;
}

bool VLanguageID::Create(VPrimaryLanguageID primary, VSubLanguageID sub) {
    return Create(static_cast<unsigned short>(primary | sub << 10));
}

unsigned short VLanguageID::GetID(VLanguageIDPart part) const {
    switch (part) {
    case VLanguageIDPart::Primary: return fID & 0x3FF;
    case VLanguageIDPart::Sub: return fID >> 10;
    default: return fID;
    }
}

bool VLocaleID::Create() {
    return Create(::GetSystemDefaultLCID());
}

bool VLocaleID::Create(unsigned long id) {
    fID = id;
    return true;
}

bool VLocaleID::Create(const VLanguageID& language, VLocaleSortID sort) {
    return Create(static_cast<unsigned long>(sort) << 16 | language.GetID());
}

bool VLocaleID::SetThread() const {
    return ::SetThreadLocale(fID);
}

// Calls a function that fills a buffer and tells, for one of size 0, what size it needs.
static VString ReadText(const auto& fill) {
    VString text;
    const int size = fill(nullptr, 0);
    if (size == 0)
        return text;
    char* buffer = text.Lock(size);
    if (buffer && fill(buffer, size))
        text.Unlock();
    else
        text.Clear();
    return text;
}

VString VLocaleID::GetInfo(VLocaleConst type) const {
    return ReadText(
        [&](char* buffer, int size) { return ::GetLocaleInfo(fID, type, buffer, size); });
}

bool VLocaleID::SetInfo(VLocaleConst type, const VString& text) const {
    return ::SetLocaleInfo(fID, type, text.GetAnsiText());
}

VString VLocaleID::GetFormatTime(VTimeFormat flags) const {
    return ReadText([&](char* buffer, int size) {
        return ::GetTimeFormat(fID, flags, nullptr, nullptr, buffer, size);
    });
}

VString VLocaleID::GetFormatDate(VDateFormat flags) const {
    return ReadText([&](char* buffer, int size) {
        return ::GetDateFormat(fID, flags, nullptr, nullptr, buffer, size);
    });
}

bool VKeyboardLayoutID::Create() {
    char name[9];
    return ::GetKeyboardLayoutName(name) && fID.CreateAnsi(name);
}
