// Files by number, as the C runtime numbers them: 0, 1 and 2 are the standard streams.
#pragma once

constexpr int _O_RDONLY = 0;
constexpr int _O_WRONLY = 1;

#pragma GCC visibility push(default)
extern "C" {

// Opens a file that exists. "CONIN$" and "CONOUT$" are the input and output of the console. All
// functions answer -1 on failure.
int _open(const char* path, int mode);
int _close(int file);

// Another number for a file; _dup2 gives it a certain one, whose file is closed first.
int _dup(int file);
int _dup2(int file, int number);
}
#pragma GCC visibility pop
