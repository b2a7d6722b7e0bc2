// What a folder holds, as the file dialogs list it.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <vector>

namespace platform {

struct FolderEntry {
    std::string name;  // of the file system
    bool isFolder = false;
    std::string key = {};  // that the name is sorted by

    // What only the file itself tells. On a disk far away that takes long for many of them, so it
    // is asked when somebody wants to see it.
    uint64_t size = 0;
    time_t changed = 0;
    bool isKnown = false;
    void Inspect(const std::string& folder);

    // As people see it.
    std::string GetShownName() const;
    std::string GetShownSize() const;
    std::string GetShownTime() const;
};

enum class FolderOrder { Name, Size, Time };

// Without what is hidden, and of the files only those that fit one of the patterns, which are
// separated by semicolons. Nothing, and false, for a folder that can't be read.
bool ReadFolder(const std::string& path, const std::string& patterns,
                std::vector<FolderEntry>& entries);

// Folders stand before files.
bool IsBefore(const FolderEntry& a, const FolderEntry& b, FolderOrder order, bool isReverse);

}  // namespace platform
