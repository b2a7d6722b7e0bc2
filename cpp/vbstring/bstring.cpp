#include "vbstring.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <utility>

#include "ole2.h"
#include "vaxstring.h"
#include "vbuffer.h"
#include "winnls.h"

// Null for text that the code page doesn't allow.
static BSTR FromAnsi(const void* text, unsigned long size) {
    if (size > INT_MAX)
        return nullptr;
    const char* ansi = static_cast<const char*>(text);
    const int length = ::MultiByteToWideChar(CP_ACP, MB_ERR_INVALID_CHARS, ansi,
                                             static_cast<int>(size), nullptr, 0);
    if (size && !length)
        return nullptr;
    const BSTR string = ::SysAllocStringLen(nullptr, length);
    if (string)
        ::MultiByteToWideChar(CP_ACP, 0, ansi, static_cast<int>(size), string, length);
    return string;
}

VBString::VBString(const char* text)
    : fHandle(text ? FromAnsi(text, std::strlen(text)) : nullptr) {}

VBString::VBString(const VString& text) : fHandle(::SysAllocString(text.GetUnicodeText())) {}

VBString::VBString(const VBuffer& bytes)
    : fHandle(bytes.GetNull() ? nullptr : FromAnsi(bytes.GetBuffer(), bytes.GetSize())) {}

VBString::VBString(char16_t* source) : fHandle(VAXString::Copy(source)) {}

VBString::VBString(unsigned long length, const char16_t* text)
    : fHandle(::SysAllocStringLen(text, std::min<unsigned long>(length, UINT32_MAX))) {}

VBString& VBString::operator=(const VBString& other) {
    if (this != &other)
        SetHandle(other.CopyHandle());
    return *this;
}

bool VBString::SetHandle(char16_t* handle) {
    if (handle != fHandle)
        ::SysFreeString(std::exchange(fHandle, handle));
    return true;
}

char16_t* VBString::CopyHandle() const {
    return VAXString::Copy(fHandle);
}

void VBString::FreeString(char16_t* string) {
    ::SysFreeString(string);
}

void VBString::Clear() {
    SetHandle(nullptr);
}

unsigned int VBString::GetLength() const {
    return ::SysStringLen(fHandle);
}

unsigned int VBString::GetByteLength() const {
    return ::SysStringByteLen(fHandle);
}

VBString VBString::operator+(const VBString& other) const {
    const size_t length = GetLength();
    VBString sum(length + other.GetLength(), nullptr);
    if (sum.fHandle) {
        std::copy_n(fHandle, length, sum.fHandle);
        std::copy_n(other.fHandle, other.GetLength(), sum.fHandle + length);
    }
    return sum;
}

VBString::operator VString() const {
    return VString(fHandle);
}

VBString::operator VBuffer() const {
    const int length = static_cast<int>(GetLength());
    const int size =
        ::WideCharToMultiByte(CP_ACP, 0, fHandle, length, nullptr, 0, nullptr, nullptr);
    VBuffer bytes;
    if (size > 0 && bytes.ReallocateRef(size))
        ::WideCharToMultiByte(CP_ACP, 0, fHandle, length, reinterpret_cast<char*>(bytes.Lock(size)),
                              size, nullptr, nullptr);
    return bytes;
}
