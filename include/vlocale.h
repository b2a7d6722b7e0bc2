// Languages, locales and keyboard layouts by the system's numbers. The constants that begin with
// LANG_, SUBLANG_, SORT_, LOCALE_, DATE_ and TIME_ are those of winnls.h.
#pragma once

#include "vobject.h"
#include "vstring.h"

#pragma GCC visibility push(default)

using VPrimaryLanguageID = unsigned short;  // LANG_
using VSubLanguageID = unsigned short;      // SUBLANG_
using VLocaleSortID = unsigned short;       // SORT_
using VLocaleConst = unsigned long;         // LOCALE_
using VDateFormat = unsigned long;          // DATE_
using VTimeFormat = unsigned long;          // TIME_

enum class VLanguageIDPart { Primary, Sub, Whole };

// A language, such as English as written in the United States. Without arguments, the system's.
class VLanguageID : public VObject {
    VCLASS(VLanguageID, VObject)
public:
    VLanguageID() { Create(); }
    explicit VLanguageID(unsigned short id) { Create(id); }
    VLanguageID(VPrimaryLanguageID primary, VSubLanguageID sub) { Create(primary, sub); }

    bool Create();
    bool Create(unsigned short id);
    bool Create(VPrimaryLanguageID primary, VSubLanguageID sub);

    unsigned short GetID(VLanguageIDPart part = VLanguageIDPart::Whole) const;

    void Clear() { fID = 0; }

private:
    unsigned short fID = 0;
};

// How people write numbers, dates and text. Without arguments, the system's locale.
class VLocaleID : public VObject {
    VCLASS(VLocaleID, VObject)
public:
    VLocaleID() { Create(); }
    explicit VLocaleID(unsigned long id) { Create(id); }
    VLocaleID(const VLanguageID& language, VLocaleSortID sort) { Create(language, sort); }

    bool Create();
    bool Create(unsigned long id);
    bool Create(const VLanguageID& language, VLocaleSortID sort);

    unsigned long GetID() const { return fID; }
    unsigned short GetLanguageID() const { return static_cast<unsigned short>(fID); }

    // Makes this the calling thread's locale.
    bool SetThread() const;

    // What is usual there, such as LOCALE_SDECIMAL. Texts are null when the locale isn't known or
    // has no such information.
    VString GetInfo(VLocaleConst type) const;

    // Changes it for the user, in all programs.
    bool SetInfo(VLocaleConst type, const VString& text) const;

    // The present time and date as they are written there. ::GetTimeFormat and ::GetDateFormat of
    // winnls.h write any others.
    VString GetFormatTime(VTimeFormat flags = 0) const;
    VString GetFormatDate(VDateFormat flags = 0) const;

    void Clear() { fID = 0; }

private:
    unsigned long fID = 0;
};

// The name of the keyboard layout in use, eight digits.
class VKeyboardLayoutID : public VObject {
    VCLASS(VKeyboardLayoutID, VObject)
public:
    VKeyboardLayoutID() { Create(); }

    bool Create();

    VString GetID() const { return fID; }

    void Clean() { fID = ""; }

private:
    VString fID;
};

#pragma GCC visibility pop
