// What resources and messages are asked for by.
#pragma once

#include <cstdint>

#include "vobject.h"

#pragma GCC visibility push(default)

// A resource of a module, by its number or its name. Whatever loads one takes either:
//
//     VBitmap logo("LOGO");
//     VString title{VResourceID(kTitle)};  // braces, as the compiler takes it for a function else
class VResourceID : public VObject {
    VCLASS(VResourceID, VObject)
public:
    // Numbers have 16 bits; 0 is none. Names are copied.
    VResourceID(int number = 0) { Create(number); }
    VResourceID(const char* name) { Create(name); }
    VResourceID(const VResourceID& other) : VObject(other) { Create(other); }
    VResourceID& operator=(const VResourceID& other);
    ~VResourceID() override { Clear(); }

    // A null name leaves a number as it was. False when there is no identifier afterwards, or no
    // memory for the name.
    bool Create(int number);
    bool Create(const char* name);
    bool Create(const VResourceID& other);

    // Forgets a name; a number stays.
    void Clear();

    // The form that the platform's resource functions take: the name, or the number in its place.
    const char* GetName() const { return fName; }

    // The number; 0 for a name.
    unsigned int GetNumber() const;

private:
    const char* fName = nullptr;
};

// An entry of a module's message table, in the language that is wanted; 0 leaves it to the system.
class VMessageID : public VObject {
    VCLASS(VMessageID, VObject)
public:
    VMessageID(unsigned long id, unsigned long languageID) { Create(id, languageID); }

    bool Create(unsigned long id, unsigned long languageID) {
        fID = static_cast<uint32_t>(id);
        fLanguageID = static_cast<uint32_t>(languageID);
        return true;
    }
    bool Create(const VMessageID& other) { return Create(other.fID, other.fLanguageID); }

    unsigned long GetID() const { return fID; }
    unsigned long GetLangID() const { return fLanguageID; }

private:
    uint32_t fID;
    uint32_t fLanguageID;
};

#pragma GCC visibility pop
