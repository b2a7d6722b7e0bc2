// INI files: lines of "key=value" below lines of "[section]". Everything else in them stays.
#include <algorithm>
#include <filesystem>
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

// A name without a folder means one in the folder of the user's settings. However programs spell
// the name of a file, here it has one, by which they wait for each other.
std::string FindProfile(const char* file) {
    const std::string name = file ? file : "";
    const std::string path = HostPath(name.find_first_of("\\/:") == name.npos
                                          ? OutwardPath(SettingsFolder()) + '\\' + name
                                          : name);
    std::error_code error;
    const auto whole =
        std::filesystem::weakly_canonical(std::filesystem::absolute(path, error), error);
    return error ? path : whole.string();
}

class Profile {
public:
    explicit Profile(const std::string& path) : fPath(path) {
        const std::optional<std::string> text = ReadWholeFile(fPath);
        fIsComplete = text || GetLastError() == ERROR_FILE_NOT_FOUND ||
                      GetLastError() == ERROR_PATH_NOT_FOUND;
        const std::string bytes = text.value_or("");
        constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
        if (bytes.starts_with(kByteOrderMark))
            fStart = kByteOrderMark;
        for (size_t start = fStart.size(); start < bytes.size();) {
            const size_t end = std::min(bytes.find('\n', start), bytes.size());
            const bool hasReturn = end > start && bytes[end - 1] == '\r';
            const std::string line = bytes.substr(start, end - start - hasReturn);
            if (Trimmed(line).starts_with('['))
                fSections.emplace_back();
            fSections.back().push_back(line);
            start = end + 1;
        }
    }

    // What couldn't be read would be lost.
    bool Write() const {
        if (!fIsComplete)
            return false;
        std::string bytes = fStart;
        for (const Section& section : fSections)
            for (const std::string& line : section)
                bytes += line + "\r\n";
        return WriteWholeFile(fPath, bytes);
    }

    // Null when there is no such key.
    const std::string* Find(std::string_view section, std::string_view key) {
        const auto found = FindSection(section);
        if (found == fSections.end())
            return nullptr;
        const auto line = FindKey(*found, key);
        return line == found->end() ? nullptr : &*line;
    }

    void Set(const std::string& section, const std::string& key, const char* value) {
        auto found = FindSection(section);
        if (found == fSections.end()) {
            if (!value)
                return;
            found = fSections.insert(found, {'[' + section + ']'});
        }
        const auto line = FindKey(*found, key);
        if (!value) {
            if (line != found->end())
                found->erase(line);
            return;
        }
        const std::string text = key + '=' + value;
        if (line != found->end()) {
            *line = text;
            return;
        }
        // Blank lines stay between the sections.
        auto end = found->end();
        while (Trimmed(end[-1]).empty())
            --end;
        found->insert(end, text);
    }

    void RemoveSection(std::string_view section) {
        if (const auto found = FindSection(section); found != fSections.end())
            fSections.erase(found);
    }

private:
    using Section = std::vector<std::string>;  // its lines, with its name in the first one

    std::vector<Section>::iterator FindSection(std::string_view name) {
        return std::find_if(fSections.begin() + 1, fSections.end(), [&](const Section& section) {
            const std::string_view title = Trimmed(section[0]);
            return IsSame(title.substr(1, title.find(']', 1) - 1), name);
        });
    }
    static Section::iterator FindKey(Section& section, std::string_view key) {
        return std::find_if(section.begin() + 1, section.end(), [&](std::string_view line) {
            const size_t equals = line.find('=');
            return equals != line.npos && IsSame(line.substr(0, equals), key);
        });
    }

    const std::string fPath;
    bool fIsComplete = false;
    std::string fStart;
    std::vector<Section> fSections{1};  // the first one is what stands above all names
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
    Profile profile(FindProfile(file));
    const std::string* line = profile.Find(section, key);
    if (!line)
        return CopyWhatFits(defaultText ? defaultText : "", buffer, size);
    const std::string value = AnsiFromStored(line->substr(line->find('=') + 1));
    return static_cast<DWORD>(CopyWhatFits(Unquoted(Trimmed(value)), buffer, size));
}

BOOL WritePrivateProfileString(const char* section, const char* key, const char* value,
                               const char* file) {
    if (!section)
        return TRUE;
    std::lock_guard lock(profileMutex);
    bool isWritten = false;
    const std::string path = FindProfile(file);
    // Other programs may be changing the same file, and must read what this one writes.
    SystemLock::CallWhenFree("INI file " + path, [&] {
        Profile profile(path);
        if (key)
            profile.Set(section, key, value);
        else
            profile.RemoveSection(section);
        isWritten = profile.Write();
    });
    return isWritten;
}

DWORD GetProfileString(const char* section, const char* key, const char* defaultText, char* buffer,
                       DWORD size) {
    return GetPrivateProfileString(section, key, defaultText, buffer, size, kUsersFile);
}

BOOL WriteProfileString(const char* section, const char* key, const char* value) {
    return WritePrivateProfileString(section, key, value, kUsersFile);
}
