#include "vfilepath.h"

#include <algorithm>
#include <vector>

#include "winbase.h"

// Paths may be longer here than MAX_PATH.
constexpr unsigned long kLongestPath = 4096;

static bool IsSeparator(char16_t code) {
    return code == '\\' || code == '/';
}

VFilePath::Ends VFilePath::Split() const {
    const unsigned long length = GetLength();
    Ends ends;
    if (GetCharacter(1) == ':' && !IsSeparator(GetCharacter(0)))
        ends = {2, 2, 2};
    unsigned long dot = length;
    for (unsigned long i = ends.drive; i < length; ++i) {
        const char16_t code = GetCharacter(i);
        if (IsSeparator(code)) {
            ends.directory = i + 1;
            dot = length;
        } else if (code == '.') {
            dot = i;
        }
    }
    ends.name = dot + 1 < length ? dot : length;
    return ends;
}

VString VFilePath::GetPart(unsigned long start, unsigned long end) const {
    return start < end ? Substring(start, end - start) : VString();
}

VString VFilePath::GetDrive() const {
    return GetPart(0, Split().drive);
}

VString VFilePath::GetDirectory() const {
    const Ends ends = Split();
    return GetPart(ends.drive, ends.directory);
}

VString VFilePath::GetFileName() const {
    const Ends ends = Split();
    return GetPart(ends.directory, ends.name);
}

VString VFilePath::GetExtension() const {
    return GetPart(Split().name, GetLength());
}

VFilePath VFilePath::GetFileParts(unsigned int parts) const {
    VFilePath path = *this;
    path.MakePath(nullptr, nullptr, nullptr, nullptr, parts);
    return path;
}

void VFilePath::SetDrive(const VString& drive) {
    MakePath(drive.GetAnsiText(), nullptr, nullptr, nullptr);
}

void VFilePath::SetDirectory(const VString& directory) {
    MakePath(nullptr, directory.GetAnsiText(), nullptr, nullptr);
}

void VFilePath::SetFileName(const VString& name) {
    MakePath(nullptr, nullptr, name.GetAnsiText(), nullptr);
}

void VFilePath::SetExtension(const VString& extension) {
    MakePath(nullptr, nullptr, nullptr, extension.GetAnsiText());
}

bool VFilePath::MakePath(const char* drive, const char* directory, const char* name,
                         const char* extension, unsigned int kept) {
    auto choose = [&](const char* given, Part part, VString (VFilePath::*own)() const) {
        return given ? VString(given) : kept & part ? (this->*own)() : VString();
    };
    VString path = choose(drive, kDrive, &VFilePath::GetDrive);
    if (!path.GetEmpty() && !IsSeparator(path[0]) && path[path.GetLength() - 1] != ':')
        path += ':';
    const VString folder = choose(directory, kDirectory, &VFilePath::GetDirectory);
    path += folder;
    if (!folder.GetEmpty() && !IsSeparator(folder[folder.GetLength() - 1]))
        path += '\\';
    path += choose(name, kFileName, &VFilePath::GetFileName);
    const VString ending = choose(extension, kExtension, &VFilePath::GetExtension);
    if (!ending.GetEmpty() && ending[0] != '.')
        path += '.';
    path += ending;
    *this = path;
    return true;
}

// Each component comes with the separator behind it.
bool VFilePath::CleanDirectory() {
    const VString directory = GetDirectory();
    const unsigned long length = directory.GetLength();
    unsigned long place = 0;
    while (directory[place] == '\\')
        ++place;
    const unsigned long root = place;

    bool changed = false;
    bool climbed = false;
    std::vector<VString> components;
    while (place < length) {
        const unsigned long end = std::min(directory.Position(u'\\', place), length - 1) + 1;
        VString component = directory.Substring(place, end - place);
        place = end;
        if (component == "\\" || component == ".\\") {
            changed = true;
        } else if (component != "..\\") {
            components.push_back(component);
        } else if (!components.empty() && components.back() != component) {
            components.pop_back();
            changed = true;
        } else if (root == 1) {
            climbed = true;
        } else {
            components.push_back(component);
        }
    }
    if (changed) {
        VString cleaned = directory.Left(root);
        for (const VString& component : components)
            cleaned += component;
        SetDirectory(cleaned);
    }
    return !climbed;
}

// On another drive, or from the root of its own.
bool VFilePath::IsAbsolute(const VFilePath& base) const {
    const VString drive = GetDrive();
    const VString baseDrive = base.GetDrive();
    if (!drive.GetEmpty() && !baseDrive.GetEmpty() && Compare(drive, baseDrive, false) != 0)
        return true;
    return IsSeparator(GetDirectory()[0]);
}

VFilePath VFilePath::JoinedTo(const VFilePath& base) const {
    const VString drive = GetDrive();
    VFilePath path = *this;
    path.SetDrive(drive.GetEmpty() ? base.GetDrive() : drive);
    path.SetDirectory(base.GetDirectory() + GetDirectory());
    return path;
}

VFilePath VFilePath::Absolute(const VFilePath& base) const {
    VFilePath path = IsAbsolute(base) ? *this : JoinedTo(base);
    return path.CleanDirectory() ? path : VFilePath();
}

VFilePath VFilePath::GetAbsolutePath(const VFilePath& base) const {
    if (IsAbsolute(base))
        return *this;
    VFilePath path = JoinedTo(base);
    path.CleanDirectory();
    return path;
}

bool VFilePath::Exists(unsigned long* attributes) const {
    const DWORD found = ::GetFileAttributes(GetAnsiText());
    if (attributes)
        *attributes = found;
    return found != INVALID_FILE_ATTRIBUTES;
}

VFilePath VFilePath::Search() const {
    char path[kLongestPath];
    const DWORD length = ::SearchPath(nullptr, GetFileParts(kFileName | kExtension).GetAnsiText(),
                                      nullptr, sizeof path, path, nullptr);
    return length && length < sizeof path ? VFilePath(path) : VFilePath();
}

bool operator==(const VFilePath& a, const VFilePath& b) {
    VFilePath cleanedA = a, cleanedB = b;
    cleanedA.CleanDirectory();
    cleanedB.CleanDirectory();
    return VString::Compare(cleanedA, cleanedB, false) == 0;
}

bool operator!=(const VFilePath& a, const VFilePath& b) {
    return VString::Compare(a, b, false) != 0;
}

bool operator==(const VFilePath& path, const VString& text) {
    return VString::Compare(path, text, false) == 0;
}

bool operator==(const VFilePath& path, const char* text) {
    return VString::Compare(path, VString(text), false) == 0;
}

bool operator==(const VFilePath& path, const char16_t* text) {
    return VString::Compare(path, VString(text), false) == 0;
}
