// Files that are written anew. The old one stays until the new one is whole, whatever happens
// meanwhile: a full disk, the end of the program, others who read or write it.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <sys/types.h>

namespace platform {

// A name in the folder of a file that nobody can foresee. What killed programs left under such
// names is removed after a day.
std::string NewNameBeside(const std::string& path);

// Makes and opens a file of such a name, and tells it. It is locked as long as it is open. Below 0,
// with errno, when that isn't allowed.
int MakeFileBeside(const std::string& path, mode_t mode, std::string& made);

// Gives a file or folder a name that is free. False, with errno, also when it isn't.
bool MoveToFreeName(const std::string& path, const std::string& name);

// The file that a path leads to by links, whether it is there yet or not.
std::filesystem::path FollowLinks(const std::filesystem::path& path);

// Who may do what with a file, as the system keeps it; empty when its mode tells all. Otherwise the
// mode's group bits are only the most that the list gives to anybody.
std::string GetAccessList(const std::string& path);
void SetAccessList(int file, const std::string& list);

// Gives a new file the owner, as far as that is allowed, and the rights of the one that it
// replaces.
void TakeRights(int file, const std::string& old);

class Replacement {
public:
    // By the file system's name. Links stay, and go on leading to the file. Devices, pipes and
    // files that the person may write to, but not replace, are written in place.
    explicit Replacement(const std::string& path);
    ~Replacement();  // leaves all as it was, unless it was finished
    Replacement(const Replacement&) = delete;
    Replacement& operator=(const Replacement&) = delete;

    // False, with an error code, when nothing can be written there, as with files that are
    // write-protected.
    bool IsOpen() const;

    // The name that it has meanwhile, for those who open it themselves.
    const std::string& GetPath() const { return fMade.empty() ? fPath : fMade; }

    // These are false, with an error code, when not all could be written, or take its place.
    bool Write(std::string_view bytes);
    bool Finish();

private:
    bool MakeRoom(off_t size);

    std::string fPath;
    std::string fMade;  // empty when it is written in place
    int fFile = -1;
    int fError = 0;  // why it isn't open, as errno tells
};

}  // namespace platform
