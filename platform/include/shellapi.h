// What the desktop does with files: dropping, opening, copying, naming.
#pragma once

#include "winuser.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Dropped files ---

using HDROP = struct DroppedFilesHandle*;

// Lets a window get WM_DROPFILES.
void DragAcceptFiles(HWND window, BOOL accept);

// Copies the name of a file, cut at size - 1, and returns its length; without a buffer only that.
// The index 0xFFFFFFFF asks for the number of files.
UINT DragQueryFile(HDROP drop, UINT index, char* buffer, UINT size);

// Where they were dropped, in the window's contents; false when that was outside of them.
BOOL DragQueryPoint(HDROP drop, POINT* point);
void DragFinish(HDROP drop);

// The head of the block that an HDROP is. The names follow at pFiles, each with a null character,
// and one more at the end.
struct DROPFILES {
    DWORD pFiles;
    POINT pt;
    BOOL fNC;
    BOOL fWide;  // the names have 16-bit characters
};
static_assert(sizeof(DROPFILES) == 20);

// --- Starting programs ---

// Opens a file, or does with it what the operation names. The answer is above 32 for success.
HINSTANCE ShellExecute(HWND window, const char* operation, const char* file, const char* parameters,
                       const char* directory, int show);

// The program that opens a file, into a buffer of MAX_PATH characters. The answer is as above.
HINSTANCE FindExecutable(const char* file, const char* directory, char* program);

// --- About files ---

struct SHFILEINFO {
    HICON hIcon;
    int iIcon;
    DWORD dwAttributes;
    char szDisplayName[MAX_PATH];
    char szTypeName[80];
};

// 0 on failure. With SHGFI_EXETYPE the answer is the signature of a program, and for windowed ones
// the version of the system that it needs in the high word.
DWORD_PTR SHGetFileInfo(const char* path, DWORD attributes, SHFILEINFO* info, UINT size,
                        UINT flags);
constexpr UINT SHGFI_USEFILEATTRIBUTES = 0x0010;
constexpr UINT SHGFI_DISPLAYNAME = 0x0200;
constexpr UINT SHGFI_TYPENAME = 0x0400;
constexpr UINT SHGFI_EXETYPE = 0x2000;

// The icon that stands for a file, or one that it contains. The path may change to the file that
// has it: the buffer holds MAX_PATH characters.
HICON ExtractAssociatedIcon(HINSTANCE module, char* path, WORD* index);

// --- Copying, moving, deleting ---

// Each list of names ends with two null characters.
struct SHFILEOPSTRUCT {
    HWND hwnd;
    UINT wFunc;
    const char* pFrom;
    const char* pTo;
    WORD fFlags;
    BOOL fAnyOperationsAborted;
    void* hNameMappings;
    const char* lpszProgressTitle;
};
int SHFileOperation(SHFILEOPSTRUCT* operation);  // 0 for success
constexpr UINT FO_MOVE = 1;
constexpr UINT FO_COPY = 2;
constexpr UINT FO_DELETE = 3;
constexpr UINT FO_RENAME = 4;
constexpr WORD FOF_MULTIDESTFILES = 0x0001;
constexpr WORD FOF_SILENT = 0x0004;
constexpr WORD FOF_RENAMEONCOLLISION = 0x0008;
constexpr WORD FOF_NOCONFIRMATION = 0x0010;
constexpr WORD FOF_ALLOWUNDO = 0x0040;
constexpr WORD FOF_FILESONLY = 0x0080;
constexpr WORD FOF_SIMPLEPROGRESS = 0x0100;
constexpr WORD FOF_NOCONFIRMMKDIR = 0x0200;
constexpr WORD FOF_NOERRORUI = 0x0400;

// Notes a file among the recent documents; null forgets them all.
void SHAddToRecentDocs(UINT type, const void* path);
constexpr UINT SHARD_PATH = 2;
}
#pragma GCC visibility pop
