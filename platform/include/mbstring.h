// Text in the ANSI code page, character by character, where one may have several bytes. They are in
// the order of their codes. On a code page of single bytes only A to Z have two cases.
#pragma once

#include <cstddef>

#pragma GCC visibility push(default)
extern "C" {

// Change the text in place and return it; its size stays the same.
char* _mbslwr(char* text);
char* _mbsupr(char* text);

// Compare at most so many characters, the second function without regard to case: negative, 0 or
// positive.
int _mbsncmp(const char* a, const char* b, size_t characters);
int _mbsnicmp(const char* a, const char* b, size_t characters);

// The same for at most so many bytes, without regard to case.
int _mbsnbicmp(const char* a, const char* b, size_t bytes);
}
#pragma GCC visibility pop
