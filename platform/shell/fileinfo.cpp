// What persons see of files: their names, types and icons.
#include <fstream>
#include <span>

#include "kernel/error.h"
#include "kernel/paths.h"
#include "kernel/resources.h"
#include "kernel/text.h"
#include "res/texts.h"
#include "shell/documents.h"
#include "shellapi.h"
#include "winnls.h"

using namespace platform;

namespace {

// The last part of a path, or all of that of a disk.
std::string GetDisplayName(const std::string& ansi) {
    const std::string path = Utf8FromAnsi(ansi);
    const size_t end = path.find_last_not_of("\\/");
    if (end == path.npos || path[end] == ':')
        return ansi;
    const size_t start = path.find_last_of("\\/:", end) + 1;
    return AnsiFromUtf8(path.substr(start, end + 1 - start));
}

std::string GetTypeName(const std::string& name) {
    std::string type = AnsiFromUtf8(DescribeType(GetTypeOf(Utf8FromAnsi(name))));
    if (!type.empty()) {
        CharUpperBuff(type.data(), 1);
        return type;
    }
    const size_t dot = name.rfind('.');
    if (dot == name.npos || dot + 1 == name.size())
        return SystemText(kFileKindText);
    std::string end = name.substr(dot + 1);
    CharUpperBuff(end.data(), static_cast<DWORD>(end.size()));
    return SystemText(kFileKindOfText, {end});
}

// --- Kinds of programs ---

constexpr WORD kDos = 'M' | 'Z' << 8, kNew = 'N' | 'E' << 8, kPortable = 'P' | 'E' << 8;
constexpr DWORD kVersion4 = 0x0400;

// A little-endian number of a file, 0 beyond its end.
DWORD ReadNumber(std::ifstream& file, DWORD place, int size) {
    unsigned char bytes[4] = {};
    file.clear();
    file.seekg(place);
    file.read(reinterpret_cast<char*>(bytes), size);
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | DWORD{bytes[3]} << 24;
}

// The signature, and for programs with windows the version that they need above it.
DWORD GetProgramType(const std::string& path) {
    // Programs of this system with resources show windows, the others use the console.
    if (IsProgram(path)) {
        const auto resources = ResourceTable::FromFile(path);
        return kPortable | (resources && !resources->GetAll().empty() ? kVersion4 << 16 : 0);
    }

    std::ifstream file(path, std::ios::binary);
    if (ReadNumber(file, 0, 2) != kDos)
        return 0;
    const DWORD header = ReadNumber(file, 0x3C, 4);
    const DWORD signature = header ? ReadNumber(file, header, 2) : 0;
    if (signature == kNew)
        return kNew | ReadNumber(file, header + 0x3E, 2) << 16;
    if (signature != kPortable)
        return kDos;
    constexpr DWORD kHasWindows = 2;
    const DWORD major = ReadNumber(file, header + 0x48, 2),
                minor = ReadNumber(file, header + 0x4A, 2);
    return kPortable |
           (ReadNumber(file, header + 0x5C, 2) == kHasWindows ? (major << 8 | minor) << 16 : 0);
}

}  // namespace

DWORD_PTR SHGetFileInfo(const char* name, DWORD attributes, SHFILEINFO* info, UINT size,
                        UINT flags) {
    const std::string path = HostPath(name ? name : "");
    if (!(flags & SHGFI_USEFILEATTRIBUTES)) {
        attributes = GetFileAttributes(name);
        if (attributes == INVALID_FILE_ATTRIBUTES)
            return 0;
    }
    if (flags & SHGFI_EXETYPE)
        return GetProgramType(path);
    if (!info || size < sizeof *info)
        return Fail<DWORD_PTR>(ERROR_INVALID_PARAMETER);
    const std::string shown = GetDisplayName(name ? name : "");
    if (flags & SHGFI_DISPLAYNAME)
        CopyWhatFits(shown, info->szDisplayName, sizeof info->szDisplayName);
    if (flags & SHGFI_TYPENAME)
        CopyWhatFits(attributes & FILE_ATTRIBUTE_DIRECTORY ? SystemText(kFolderKindText)
                     : !(flags & SHGFI_USEFILEATTRIBUTES) && IsProgram(path)
                         ? SystemText(kProgramKindText)
                         : GetTypeName(shown),
                     info->szTypeName, sizeof info->szTypeName);
    return 1;
}

HICON ExtractAssociatedIcon(HINSTANCE module, char* path, WORD* index) {
    if (GetFileAttributes(path) == INVALID_FILE_ATTRIBUTES)
        return nullptr;
    const DWORD error = GetLastError();
    if (const HICON icon = ExtractIcon(module, path, *index))
        return icon;
    SetLastError(error);
    return LoadIcon(nullptr, IDI_APPLICATION);
}

// The desktop keeps no such list here.
void SHAddToRecentDocs(UINT, const void*) {}
