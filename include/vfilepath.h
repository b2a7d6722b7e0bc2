// Paths of files, and their parts:
//
//     VFilePath report = "C:\\orders\\march.txt";
//     report.SetExtension("bak");
//     if (report.Exists())
//         ...
//
// Drive C is the root of the file system. Code that knows nothing of that, such as std::ofstream,
// takes ::GetHostPath(report.GetAnsiText()) of winbase.h: "/orders/march.bak". It is also what to
// show people.
#pragma once

#include "vstring.h"

#pragma GCC visibility push(default)

// A string that knows the parts of the path that it holds:
//
//     C:          drive
//     \orders\    directory, with its last separator
//     march       file name
//     .txt        extension, with its dot
//
// Both \ and / separate directories. \\server\share\ is a directory. A dot at the end of a name
// belongs to the name, and a name that begins with its only dot is all extension.
class VFilePath : public VString {
    VCLASS(VFilePath, VString)
public:
    enum Part : unsigned int { kDrive = 1, kDirectory = 2, kFileName = 4, kExtension = 8 };
    static constexpr unsigned int kAllParts = 15;

    VFilePath() = default;
    VFilePath(const char* text, unsigned long length = kToEnd) : VString(text, length) {}
    VFilePath(const VResourceID& id, HINSTANCE module = nullptr) : VString(id, module) {}
    VFilePath(const VString& text, bool copy = false) : VString(text, copy) {}
    using VString::operator=;

    // The parts; null when the path doesn't have them.
    VString GetDrive() const;
    VString GetDirectory() const;
    VString GetFileName() const;
    VString GetExtension() const;

    // Several parts together, such as GetFileParts(kFileName | kExtension).
    VFilePath GetFileParts(unsigned int parts) const;

    // Replace one part and keep the others; an empty text removes it. Separators, the drive's colon
    // and the extension's dot may be left out.
    void SetDrive(const VString& drive);
    void SetDirectory(const VString& directory);
    void SetFileName(const VString& name);
    void SetExtension(const VString& extension);

    // Makes the path from parts. For a null pointer the path's own part stays, if it is among
    // `kept`. Always true.
    bool MakePath(const char* drive, const char* directory, const char* name, const char* extension,
                  unsigned int kept = kAllParts);

    // Takes "." and ".." and doubled separators out of the directory, which only \ separates here.
    // False when a ".." leads above the root.
    bool CleanDirectory();

    // The path as seen from the directory of another one. The first is cleaned, and empty when it
    // leads above the root; the second always returns something and leaves a path that begins at
    // the root, or on another drive, as it is.
    VFilePath Absolute(const VFilePath& base) const;
    VFilePath GetAbsolutePath(const VFilePath& base) const;

    // The parts are always those of the present text. Code that brings them up to date by itself
    // may go on to do so.
    bool SplitPath() { return SetDirty(false); }
    void UpdatePath() { SplitPath(); }

    // Whether there is such a file or directory, and its attributes as ::GetFileAttributes tells
    // them: 0xFFFFFFFF for a missing one.
    bool Exists(unsigned long* attributes = nullptr) const;

    // The full path of a file with this name and extension in the folders that the system
    // searches; empty when there is none.
    VFilePath Search() const;

private:
    // Where each part ends, and the next one begins.
    struct Ends {
        unsigned long drive = 0;
        unsigned long directory = 0;
        unsigned long name = 0;
    };

    Ends Split() const;
    VString GetPart(unsigned long start, unsigned long end) const;
    bool IsAbsolute(const VFilePath& base) const;
    VFilePath JoinedTo(const VFilePath& base) const;
};

// Paths are compared without regard to letter case: two paths are equal when they are after
// CleanDirectory. All other comparisons take the texts as they are, even !=, so "a\.\b" and "a\b"
// are equal and unequal.
bool operator==(const VFilePath& a, const VFilePath& b);
bool operator!=(const VFilePath& a, const VFilePath& b);
bool operator==(const VFilePath& path, const VString& text);
bool operator==(const VFilePath& path, const char* text);
bool operator==(const VFilePath& path, const char16_t* text);

#pragma GCC visibility pop
