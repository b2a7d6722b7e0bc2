#include "dialogs/folder.h"

#include <cstdio>
#include <dirent.h>
#include <fcntl.h>
#include <fnmatch.h>
#include <sys/stat.h>

#include <algorithm>
#include <memory>
#include <tuple>
#include <utility>

#include "kernel/localtime.h"
#include "kernel/sortkey.h"
#include "kernel/text.h"
#include "winbase.h"
#include "winnls.h"

namespace platform {
namespace {

// "*.*" means every file, also one without a point.
bool Fits(const std::string& name, const std::string& patterns) {
    for (size_t start = 0; start <= patterns.size();) {
        const size_t end = std::min(patterns.find(';', start), patterns.size());
        std::string pattern = patterns.substr(start, end - start);
        pattern.erase(0, pattern.find_first_not_of(' '));
        if (pattern == "*.*" || fnmatch(pattern.c_str(), name.c_str(), FNM_CASEFOLD) == 0)
            return true;
        start = end + 1;
    }
    return false;
}

// In the order of people, for whom numbers count as such: all get as many digits.
std::string MakeKey(const std::string& name) {
    constexpr size_t kDigits = 20;
    constexpr const char* kAllDigits = "0123456789";
    std::string padded;
    for (size_t start = 0, end; start < name.size(); start = end) {
        const size_t number = std::min(name.find_first_of(kAllDigits, start), name.size());
        end = std::min(name.find_first_not_of(kAllDigits, number), name.size());
        padded.append(name, start, number - start);
        if (number < end)
            padded.append(kDigits - std::min(kDigits, end - number), '0');
        padded.append(name, number, end - number);
    }
    return MakeSortKey(AnsiFromUtf8(padded));
}

}  // namespace

void FolderEntry::Inspect(const std::string& folder) {
    struct stat about {};
    if (std::exchange(isKnown, true) || stat((folder + "/" + name).c_str(), &about) != 0)
        return;
    size = static_cast<uint64_t>(about.st_size);
    changed = about.st_mtime;
}

std::string FolderEntry::GetShownName() const {
    return AnsiFromUtf8(name);
}

std::string FolderEntry::GetShownSize() const {
    if (isFolder)
        return "";
    constexpr const char* kUnits[] = {"KB", "MB", "GB", "TB"};
    constexpr double kStep = 1024;
    double shown = static_cast<double>(size) / kStep;
    size_t unit = 0;
    for (; shown >= kStep && unit + 1 < std::size(kUnits); ++unit)
        shown /= kStep;
    char text[32];
    // Nothing but an empty file has none.
    const bool isWhole = shown >= 10 || unit == 0;
    std::snprintf(text, sizeof text, isWhole ? "%.0f %s" : "%.1f %s", size && shown < 1 ? 1 : shown,
                  kUnits[unit]);
    return text;
}

std::string FolderEntry::GetShownTime() const {
    const tm parts = SplitLocalTime(changed);
    SYSTEMTIME time{};
    time.wYear = static_cast<WORD>(parts.tm_year + 1900);
    time.wMonth = static_cast<WORD>(parts.tm_mon + 1);
    time.wDay = static_cast<WORD>(parts.tm_mday);
    time.wHour = static_cast<WORD>(parts.tm_hour);
    time.wMinute = static_cast<WORD>(parts.tm_min);
    char day[64] = "", hour[64] = "";
    GetDateFormat(LOCALE_USER_DEFAULT, DATE_SHORTDATE, &time, nullptr, day, sizeof day);
    GetTimeFormat(LOCALE_USER_DEFAULT, TIME_NOSECONDS, &time, nullptr, hour, sizeof hour);
    return std::string(day) + " " + hour;
}

bool ReadFolder(const std::string& path, const std::string& patterns,
                std::vector<FolderEntry>& entries) {
    entries.clear();
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(path.c_str()), closedir);
    if (!folder)
        return false;
    while (const dirent* found = readdir(folder.get())) {
        if (found->d_name[0] == '.')
            continue;
        FolderEntry entry{found->d_name, found->d_type == DT_DIR};
        if (found->d_type == DT_LNK || found->d_type == DT_UNKNOWN) {
            struct stat about;
            if (fstatat(dirfd(folder.get()), found->d_name, &about, 0) != 0)
                continue;
            entry.isFolder = S_ISDIR(about.st_mode);
        }
        if (!entry.isFolder && !Fits(entry.name, patterns))
            continue;
        entry.key = MakeKey(entry.name);
        entries.push_back(std::move(entry));
    }
    return true;
}

bool IsBefore(const FolderEntry& a, const FolderEntry& b, FolderOrder order, bool isReverse) {
    if (a.isFolder != b.isFolder)
        return a.isFolder;
    const FolderEntry &first = isReverse ? b : a, &second = isReverse ? a : b;
    if (order == FolderOrder::Size && a.size != b.size)
        return first.size < second.size;
    if (order == FolderOrder::Time && a.changed != b.changed)
        return first.changed < second.changed;
    return std::tie(first.key, first.name) < std::tie(second.key, second.name);
}

}  // namespace platform
