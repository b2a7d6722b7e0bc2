#include "vstring.h"

#include <algorithm>

#include "vstring/characters.h"

// All empty texts are this one. It is never freed, since strings are used after main as well.
static VStringReference* GetEmptyText() {
    static VStringReference* const text = VStringReference::Allocate(VStringType::Ansi, "", 0);
    return text;
}

VString& VString::operator=(const VString& other) {
    Create(other);
    return *this;
}

VString& VString::operator=(VString&& other) noexcept {
    if (!other.fReference) {
        Create(other);
    } else if (this != &other) {
        Take(std::exchange(other.fReference, nullptr));
        other.Changed();
    }
    return *this;
}

VString& VString::operator=(const char* text) {
    CreateAnsi(text);
    return *this;
}

VString& VString::operator=(const char16_t* text) {
    CreateUnicode(text);
    return *this;
}

bool VString::Create() {
    Clear();
    return true;
}

bool VString::Create(const VString& other, bool copy) {
    if (this == &other && !copy)
        return false;
    if (!other.Load()) {
        Clear();
        return false;
    }
    if (other.GetNull())
        return Create();
    if (other.fReference && !copy)
        return Share(other.fReference);
    const Text text = other.GetText();
    return Store(text.type, text.data, text.size);
}

bool VString::CreateAnsi(const char* text, unsigned long length) {
    if (!text && length && !IsToEnd(length))
        return ReallocateRef(VStringType::Ansi, length);
    if (!text && !fReference)
        return Create();
    if (!text)
        text = "";
    const unsigned long size = MeasureCharacters(text, length);
    return size || fReference ? Store(VStringType::Ansi, text, size) : Share(GetEmptyText());
}

bool VString::CreateUnicode(const char16_t* text, unsigned long length) {
    if (!text && !fReference)
        return Create();
    if (!text)
        text = u"";
    unsigned long units = 0;
    while (units < length && text[units])
        ++units;
    return Store(VStringType::Unicode, text, units * sizeof(char16_t));
}

bool VString::SetAnsiText(const char* text, bool copy) {
    if (copy)
        return CreateAnsi(text);
    Clear();
    fText = text;
    return true;
}

bool VString::SetUnicodeText(const char16_t* text, bool) {
    return CreateUnicode(text);
}

void VString::Clear() {
    Take(nullptr);
}

void VString::LoadLater() {
    Clear();
    fText = _NotYetLoaded;
}

bool VString::CopyOnWrite(VStringType type) {
    return Load() && Own(type);
}

bool VString::PrepareForRead() const {
    return true;
}

bool VString::GrowTo(unsigned long size) {
    size = std::max(size, kLeastRoom);
    if (GetNull())
        return ReallocateRef(VStringType::Ansi, size);
    return CopyOnWrite(GetType()) && fReference->Change().Reserve(size);
}

bool VString::ReallocateRef(VStringType type, unsigned long size) {
    return Store(type, "", 0) && fReference->Change().Reserve(size);
}

char* VString::Lock(unsigned long size, VStringType type) {
    fLocked = true;
    if (GetNull() ? !ReallocateRef(type, 0) : !CopyOnWrite(type))
        return nullptr;
    return GrowTo(size) ? fReference->Change().GetData() : nullptr;
}

bool VString::Unlock() {
    if (!fReference)
        return false;
    const VStringType type = fReference->GetType();
    VStringBuffer& text = fReference->Change();
    if (type == VStringType::Unicode) {
        auto* units = reinterpret_cast<const char16_t*>(text.GetData());
        const char16_t* end = std::find(units, units + text.GetRoom() / sizeof(char16_t), u'\0');
        text.SetSize((end - units) * sizeof(char16_t));
    } else {
        const char* end = std::find(text.GetData(), text.GetData() + text.GetRoom(), '\0');
        text.SetSize(end - text.GetData());
    }
    fLocked = false;
    Changed();
    return true;
}

// Gives the string a text of its own in that form; a null string stays null.
bool VString::Own(VStringType type) const {
    if (fReference && !fReference->IsShared())
        return fReference->SetType(type);
    if (!fReference && !fText)
        return true;
    VString own;
    if (!own.Create(*this, true) || !own.fReference->SetType(type))
        return false;
    std::swap(fReference, own.fReference);
    fText = nullptr;
    return true;
}

// The text may be this string's own: what it shared is let go only then.
bool VString::Store(VStringType type, const void* text, unsigned long size) {
    if (!fReference || fReference->IsShared()) {
        Take(VStringReference::Allocate(type, text, size));
        return fReference;
    }
    if (!fReference->Assign(type, text, size)) {
        Clear();
        return false;
    }
    Changed();
    return true;
}

bool VString::Share(VStringReference* reference) {
    if (reference)
        reference->Reference();
    Take(reference);
    return reference;
}

void VString::Take(VStringReference* reference) {
    VStringReference* previous = std::exchange(fReference, reference);
    fText = nullptr;
    if (previous)
        previous->Unreference();
    Changed();
}
