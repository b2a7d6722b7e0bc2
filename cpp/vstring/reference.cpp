#include "vstringreference.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <new>

#include "vmemory.h"
#include "vstring.h"
#include "vstring/characters.h"
#include "winnls.h"

// How texts are kept may change at any moment.
template <class T>
static T Now(T& shared) {
    return std::atomic_ref(shared).load(std::memory_order_relaxed);
}

bool VStringBuffer::Reserve(unsigned long size) {
    if (size <= fRoom)
        return true;
    auto* data = static_cast<char*>(VMemory::Allocate(size + kTerminator, true));
    if (!data)
        return false;
    std::memcpy(data, fData, fSize + kTerminator);
    if (fData != fShort)
        FreeData();
    fData = data;
    fRoom = size;
    return true;
}

bool VStringBuffer::GrowAndAppend(const char* text, unsigned long size) {
    const bool isOwn = std::greater_equal<>()(text, fData) && std::less<>()(text, fData + fSize);
    const std::ptrdiff_t offset = isOwn ? text - fData : 0;
    return Reserve(std::max(fSize + size, 2 * fRoom)) &&
           Append(isOwn ? fData + offset : text, size);
}

bool VStringBuffer::Replace(unsigned long start, unsigned long size, const char* text,
                            unsigned long textSize) {
    const unsigned long newSize = fSize - size + textSize;
    if (!Reserve(newSize))
        return false;
    char* place = fData + start;
    std::memmove(place + textSize, place + size, fSize - start - size);
    std::memcpy(place, text, textSize);
    SetSize(newSize);
    return true;
}

void VStringBuffer::FreeData() {
    VMemory::Deallocate(fData, true);
    fData = fShort;
    fRoom = kShortText;
}

VStringReference* VStringReference::Allocate(VStringType type, const void* text,
                                             unsigned long size) {
    // Read once: another thread may turn the cache off at any time.
    const auto remove = Now(VString::_cacheRemove);
    VStringReference* reference = remove ? remove() : nullptr;
    if (!reference)
        reference = new VStringReference;
    if (!reference)
        return nullptr;
    reference->Reference();
    if (reference->Assign(type, text, size))
        return reference;
    reference->Unreference();
    return nullptr;
}

const VStringBuffer* VStringReference::Convert(VStringType type) const {
    int state = fState;
    while (!(state & kConverted)) {
        if (state & kConverting) {
            fState.wait(state);
            state = fState;
        } else if (fState.compare_exchange_weak(state, state | kConverting)) {
            const bool converted = FillOther();
            state = fState ^= converted ? kConverting | kConverted : kConverting;
            fState.notify_all();
            if (!converted)
                return nullptr;
        }
    }
    return &BufferOf(type);
}

// What is assigned may be the text itself in that form, which then stays where it is.
bool VStringReference::AssignOther(VStringType type, const void* text, unsigned long size) {
    const bool isUnicode = type == VStringType::Unicode;
    if (!fOther) {
        if (!fText.Assign(text, size))
            return false;
        Know(isUnicode ? kForms : 0);
        return true;
    }
    if (!BufferOf(type).Assign(text, size))
        return false;
    BufferOf(GetType()).Release();
    Know((fState & kUnicodeInText) | (isUnicode ? kUnicode : 0));
    return true;
}

bool VStringReference::FillOther() const {
    if (!fOther)
        fOther.reset(new (std::nothrow) VStringBuffer);
    if (!fOther)
        return false;
    VStringBuffer& ansi = BufferOf(VStringType::Ansi);
    VStringBuffer& wide = BufferOf(VStringType::Unicode);
    // With the terminator, since the platform refuses to convert nothing.
    if (GetType() == VStringType::Ansi) {
        const int size = static_cast<int>(ansi.GetSize() + 1);
        if (!wide.Reserve(ansi.GetSize() * sizeof(char16_t)))
            return false;
        int units = ::MultiByteToWideChar(CP_ACP, MB_PRECOMPOSED, ansi.GetData(), size,
                                          reinterpret_cast<char16_t*>(wide.GetData()), size);
        wide.SetSize(units ? (units - 1) * sizeof(char16_t) : 0);
        return units;
    }
    const int units = static_cast<int>(wide.GetSize() / sizeof(char16_t) + 1);
    // A unit becomes up to three bytes.
    if (!ansi.Reserve(wide.GetSize() / sizeof(char16_t) * 3))
        return false;
    int size = ::WideCharToMultiByte(CP_ACP, 0, reinterpret_cast<char16_t*>(wide.GetData()), units,
                                     ansi.GetData(), static_cast<int>(ansi.GetRoom() + 1), nullptr,
                                     nullptr);
    ansi.SetSize(size ? size - 1 : 0);
    return size;
}

unsigned long VStringReference::GetLength(VStringType type) const {
    if (type == VStringType::Unicode) {
        const VStringBuffer* text = GetText(VStringType::Unicode);
        return text ? text->GetSize() / sizeof(char16_t) : 0;
    }
    const VStringBuffer* text = GetText(VStringType::Ansi);
    if (!text)
        return 0;
    const unsigned long size = text->GetSize();
    const uint64_t counted = fCounted.load(std::memory_order_relaxed);
    unsigned long bytes = counted >> 32, characters = static_cast<uint32_t>(counted);
    if (bytes == size)
        return characters;
    // A character may have been appended byte by byte.
    if (!isAnsiUtf8 || ContinuesCharacter(text->GetData()[bytes]))
        bytes = characters = 0;
    characters += CountCharacters(text->GetData() + bytes, size - bytes);
    if (size <= UINT32_MAX)
        fCounted.store(uint64_t{size} << 32 | characters, std::memory_order_relaxed);
    return characters;
}

bool VStringReference::SetType(VStringType type) {
    if (!GetText(type))
        return false;
    if (type != GetType())
        fState ^= kUnicode;
    return true;
}

void VStringReference::ReinitSelf() {
    VReferenceObject::ReinitSelf();
    Know(0);
    fText.Release();
    fOther.reset();
}

void VStringReference::DeleteSelf() {
    const auto count = Now(VString::_cacheCount);
    const auto add = Now(VString::_cacheAdd);
    if (count && add && count() < Now(VString::StringCacheSize)) {
        ReinitSelf();
        if (add(this))
            return;
    }
    delete this;
}
