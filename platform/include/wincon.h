// The console: a window of text in cells, each with a character and its colours. A process has one
// at most. It shows on the terminal that the program was started from; without one nobody sees it.
#pragma once

#include "windef.h"

constexpr DWORD STD_INPUT_HANDLE = -10;
constexpr DWORD STD_OUTPUT_HANDLE = -11;
constexpr DWORD STD_ERROR_HANDLE = -12;

// Colours of a character, and of what is behind it.
constexpr WORD FOREGROUND_BLUE = 0x01;
constexpr WORD FOREGROUND_GREEN = 0x02;
constexpr WORD FOREGROUND_RED = 0x04;
constexpr WORD FOREGROUND_INTENSITY = 0x08;
constexpr WORD BACKGROUND_BLUE = 0x10;
constexpr WORD BACKGROUND_GREEN = 0x20;
constexpr WORD BACKGROUND_RED = 0x40;
constexpr WORD BACKGROUND_INTENSITY = 0x80;

constexpr DWORD ENABLE_PROCESSED_INPUT = 1;
constexpr DWORD ENABLE_LINE_INPUT = 2;
constexpr DWORD ENABLE_ECHO_INPUT = 4;

struct COORD {
    SHORT X;
    SHORT Y;
};

struct SMALL_RECT {
    SHORT Left;
    SHORT Top;
    SHORT Right;  // the last column and row within
    SHORT Bottom;
};

struct CONSOLE_SCREEN_BUFFER_INFO {
    COORD dwSize;
    COORD dwCursorPosition;
    WORD wAttributes;
    SMALL_RECT srWindow;
    COORD dwMaximumWindowSize;
};

struct CONSOLE_CURSOR_INFO {
    DWORD dwSize;  // percent of the cell
    BOOL bVisible;
};

#pragma GCC visibility push(default)
extern "C" {

// A new console has 80 columns and 25 rows, in grey on black. There can only be one.
BOOL AllocConsole();
BOOL FreeConsole();

// The console, to be used with the functions below; null when there is none.
HANDLE GetStdHandle(DWORD which);

// --- Text ---

// With ENABLE_LINE_INPUT, reads up to the end of a line, which is "\r\n". Without a terminal there
// is nothing to read.
BOOL ReadConsole(HANDLE console, void* buffer, DWORD size, DWORD* bytesRead, void* reserved);
BOOL FlushConsoleInputBuffer(HANDLE console);

BOOL WriteConsole(HANDLE console, const void* text, DWORD size, DWORD* written, void* reserved);

// Fill cells from a place on, row after row, and leave the cursor where it is.
BOOL FillConsoleOutputCharacter(HANDLE console, char character, DWORD count, COORD place,
                                DWORD* written);
BOOL FillConsoleOutputAttribute(HANDLE console, WORD attributes, DWORD count, COORD place,
                                DWORD* written);

// --- Cursor, colours and size ---

BOOL GetConsoleScreenBufferInfo(HANDLE console, CONSOLE_SCREEN_BUFFER_INFO* info);
BOOL SetConsoleCursorPosition(HANDLE console, COORD place);
BOOL SetConsoleTextAttribute(HANDLE console, WORD attributes);
BOOL GetConsoleCursorInfo(HANDLE console, CONSOLE_CURSOR_INFO* info);
BOOL SetConsoleCursorInfo(HANDLE console, const CONSOLE_CURSOR_INFO* info);

// The buffer may not become smaller than the window, nor the window larger than the buffer. Without
// `absolute`, the window's edges move by so much.
BOOL SetConsoleScreenBufferSize(HANDLE console, COORD size);
BOOL SetConsoleWindowInfo(HANDLE console, BOOL absolute, const SMALL_RECT* window);
COORD GetLargestConsoleWindowSize(HANDLE console);

// --- Modes, title and code page ---

BOOL GetConsoleMode(HANDLE console, DWORD* mode);
BOOL SetConsoleMode(HANDLE console, DWORD mode);

// The length of the title, which is cut to the size of the buffer.
DWORD GetConsoleTitle(char* title, DWORD size);
BOOL SetConsoleTitle(const char* title);

// Only the ANSI code page can be set.
UINT GetConsoleCP();
BOOL SetConsoleCP(UINT codePage);
}
#pragma GCC visibility pop
