// Code pages and locales.
#pragma once

#include "windef.h"

// The code page of all ANSI text.
constexpr UINT CP_ACP = 0;

constexpr DWORD MB_PRECOMPOSED = 1;
constexpr DWORD MB_ERR_INVALID_CHARS = 8;

struct CPINFO {
    UINT MaxCharSize;     // the most bytes that a character has
    BYTE DefaultChar[2];  // stands for what the code page cannot express
    BYTE LeadByte[12];    // first and last byte of each range, ended by two zeros
};

#pragma GCC visibility push(default)
extern "C" {

// --- Code pages ---

// The number of the ANSI code page: 1252, unless another one was chosen. The functions below know
// no other code page; it can be given as CP_ACP or by its number.
UINT GetACP();
BOOL GetCPInfo(UINT codePage, CPINFO* info);

// Whether the byte begins a character of two bytes.
BOOL IsDBCSLeadByte(BYTE byte);

// Both return the number of units or bytes written. A length of -1 takes the text with its
// terminator; a size of 0 asks for the size needed. 0 when the buffer is too small, and when the
// text isn't valid in the code page and MB_ERR_INVALID_CHARS is set. What the other side cannot
// express becomes '?' or the caller's own character.
int MultiByteToWideChar(UINT codePage, DWORD flags, const char* text, int length, char16_t* buffer,
                        int size);
int WideCharToMultiByte(UINT codePage, DWORD flags, const char16_t* text, int length, char* buffer,
                        int size, const char* unknown, BOOL* usedUnknown);

// --- Locales ---
}
#pragma GCC visibility pop
