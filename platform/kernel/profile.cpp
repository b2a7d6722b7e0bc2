// INI files: lines of "key=value" below lines of "[section]". Everything else in them stays.
#include <algorithm>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/error.h"
#include "kernel/paths.h"
#include "kernel/systemlock.h"
#include "kernel/text.h"
#include "kernel/wholefile.h"

using namespace platform;

namespace {

constexpr const char* kUsersFile = "win.ini";
std::mutex profileMutex;  // for the threads of this process

std::string_view Trimmed(std::string_view text) {
    const size_t start = text.find_first_not_of(" \t\r");
    return start == text.npos ? "" : text.substr(start, text.find_last_not_of(" \t\r") + 1 - start);
}

bool IsSame(std::string_view a, std::string_view b) {
    return Folded(AnsiFromStored(Trimmed(a))) == Folded(Trimmed(b));
}

// A name without a folder means one in the folder of the user's settings.
std::string FindProfile(const char* file) {
    const std::string name = file ? file : "";
    return HostPath(name.find_first_of("\\/:") == name.npos
                        ? OutwardPath(SettingsFolder()) + '\\' + name
                        : name);
}

class Profile {
public:
    using Line = std::vector<std::string>::iterator;

    explicit Profile(const char* file) : fPath(FindProfile(file)) {
        const std::optional<std::string> text = ReadWholeFile(fPath);
        fIsComplete = text || GetLastError() == ERROR_FILE_NOT_FOUND ||
                      GetLastError() == ERROR_PATH_NOT_FOUND;
        const std::string bytes = text.value_or("");
        for (size_t start = 0; start < bytes.size();) {
            const size_t end = std::min(bytes.find('\n', start), bytes.size());
            const bool hasReturn = end > start && bytes[end - 1] == '\r';
            fLines.push_back(bytes.substr(start, end - start - hasReturn));
            start = end + 1;
        }
    }

    // What couldn't be read would be lost.
    bool Write() const {
        if (!fIsComplete)
            return false;
        std::string bytes;
        for (const std::string& line : fLines)
            bytes += line + "\r\n";
        return WriteWholeFile(fPath, bytes);
    }

    Line End() { return fLines.end(); }

    // The section's first line below its name; the end without such a section.
    Line FindSection(std::string_view section) {
        const auto found = std::ranges::find_if(fLines, [&](std::string_view line) {
            line = Trimmed(line);
            return line.starts_with('[') && IsSame(line.substr(1, line.find(']', 1) - 1), section);
        });
        return found == End() ? found : found + 1;
    }
    Line FindEndOfSection(Line line) {
        return std::find_if(line, End(),
                            [](std::string_view text) { return Trimmed(text).starts_with('['); });
    }
    Line FindKey(Line begin, Line end, std::string_view key) {
        return std::find_if(begin, end, [&](std::string_view line) {
            const size_t equals = line.find('=');
            return equals != line.npos && IsSame(line.substr(0, equals), key);
        });
    }

    void Set(const std::string& section, const std::string& key, const char* value) {
        Line begin = FindSection(section);
        if (begin == End()) {
            if (!value)
                return;
            fLines.push_back('[' + section + ']');
            begin = End();
        }
        Line end = FindEndOfSection(begin);
        const Line found = FindKey(begin, end, key);
        if (!value) {
            if (found != end)
                fLines.erase(found);
            return;
        }
        const std::string line = key + '=' + value;
        if (found != end) {
            *found = line;
            return;
        }
        // Blank lines stay between the sections.
        while (end != begin && Trimmed(end[-1]).empty())
            --end;
        fLines.insert(end, line);
    }
    void RemoveSection(std::string_view section) {
        const Line begin = FindSection(section);
        if (begin != End())
            fLines.erase(begin - 1, FindEndOfSection(begin));
    }

private:
    const std::string fPath;
    bool fIsComplete = false;
    std::vector<std::string> fLines;
};

std::string_view Unquoted(std::string_view value) {
    const bool isQuoted = value.size() > 1 && value.front() == value.back() &&
                          (value.front() == '"' || value.front() == '\'');
    return isQuoted ? value.substr(1, value.size() - 2) : value;
}

}  // namespace

DWORD GetPrivateProfileString(const char* section, const char* key, const char* defaultText,
                              char* buffer, DWORD size, const char* file) {
    std::lock_guard lock(profileMutex);
    Profile profile(file);
    const auto begin = profile.FindSection(section);
    const auto end = profile.FindEndOfSection(begin);
    const auto found = profile.FindKey(begin, end, key);
    if (found == end)
        return CopyWhatFits(defaultText ? defaultText : "", buffer, size);
    const std::string_view line = *found;
    const std::string value = AnsiFromStored(line.substr(line.find('=') + 1));
    return static_cast<DWORD>(CopyWhatFits(Unquoted(Trimmed(value)), buffer, size));
}

BOOL WritePrivateProfileString(const char* section, const char* key, const char* value,
                               const char* file) {
    if (!section)
        return TRUE;
    std::lock_guard lock(profileMutex);
    bool isWritten = false;
    auto write = [&] {
        Profile profile(file);
        if (key)
            profile.Set(section, key, value);
        else
            profile.RemoveSection(section);
        isWritten = profile.Write();
    };
    // Other programs may be changing the same file, and must read what this one writes.
    if (SystemLock::IsAvailable())
        SystemLock::CallWhenFree("INI file " + FindProfile(file), write);
    else
        write();
    return isWritten;
}

DWORD GetProfileString(const char* section, const char* key, const char* defaultText, char* buffer,
                       DWORD size) {
    return GetPrivateProfileString(section, key, defaultText, buffer, size, kUsersFile);
}

BOOL WriteProfileString(const char* section, const char* key, const char* value) {
    return WritePrivateProfileString(section, key, value, kUsersFile);
}
