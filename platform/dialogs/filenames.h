// The names that people choose in the file dialogs, and the rules for them. All are those of the
// file system, in UTF-8; the program gives and gets its own form of them.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "commdlg.h"

namespace platform {

struct FileType {
    std::string text;      // for the person, in the code page
    std::string patterns;  // between semicolons
};

std::vector<FileType> ReadFileTypes(const char* filter);

std::string NameOf(const std::string& path);
std::string FolderOf(const std::string& path);
// A name that is a path already stays so.
std::string JoinPath(const std::string& folder, const std::string& name);
// The nearest folder above that is still there.
std::string FindParent(const std::string& folder);

bool Exists(const std::string& path);
bool IsFolder(const std::string& path);

// The folder of the proposed file, the one that the program wants, or where the person was last.
std::string FindFirstFolder(const OPENFILENAME& request);
void RememberFolder(const std::string& folder);

// Several names stand in quotation marks.
std::string JoinNames(const std::vector<std::string>& names);
std::vector<std::string> SplitNames(const std::string& typed);

// The path of a file from what was typed in a folder: a name, a path of the file system or the
// program's form of it. New names without an extension get one, unless that is empty. Nothing for
// what can't be a name.
std::optional<std::string> CompletePath(std::string typed, const std::string& folder,
                                        const std::string& extension);

// What speaks against a file, or has to be asked first.
struct Objection {
    UINT text;
    std::string name;  // that the text tells of
    bool isQuestion = false;
};

std::optional<Objection> FindObjection(const std::string& path, DWORD flags, bool isSaving);

// Hands over one file with its path, or several as their folder and their names; false when the
// program has no room for them.
bool StoreFiles(const std::vector<std::string>& paths, OPENFILENAME& request);

}  // namespace platform
