#include <cstdlib>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "kernel/error.h"
#include "kernel/text.h"

using platform::Fail;

namespace {

constexpr ATOM kFirstAtom = 0xC000;
constexpr size_t kMostAtoms = 0x4000;
constexpr size_t kLongestName = 255;

struct AtomTable {
    std::mutex mutex;
    std::unordered_map<std::string, ATOM> atoms;  // by name in lower case
    std::vector<std::string> names;               // as they were first given
};

AtomTable& GetAtomTable() {
    static AtomTable& table = *new AtomTable;
    return table;
}

std::string Folded(std::string name) {
    for (char& c : name)
        if (c >= 'A' && c <= 'Z')
            c += 'a' - 'A';
    return name;
}

}  // namespace

ATOM AddAtom(const char* name) {
    if (name && name[0] == '#') {
        char* end;
        unsigned long number = std::strtoul(name + 1, &end, 10);
        if (end != name + 1 && !*end)
            return number && number < kFirstAtom ? static_cast<ATOM>(number)
                                                 : Fail<ATOM>(ERROR_INVALID_PARAMETER);
    }

    std::string key = Folded(name ? name : "");
    if (key.empty() || key.size() > kLongestName)
        return Fail<ATOM>(ERROR_INVALID_PARAMETER);

    AtomTable& table = GetAtomTable();
    std::lock_guard lock(table.mutex);
    if (auto found = table.atoms.find(key); found != table.atoms.end())
        return found->second;
    if (table.atoms.size() == kMostAtoms)
        return Fail<ATOM>(ERROR_NOT_ENOUGH_MEMORY);
    ATOM atom = static_cast<ATOM>(kFirstAtom + table.atoms.size());
    table.atoms.emplace(std::move(key), atom);
    table.names.emplace_back(name);
    return atom;
}

ATOM FindAtom(const char* name) {
    AtomTable& table = GetAtomTable();
    std::lock_guard lock(table.mutex);
    const auto found = table.atoms.find(Folded(name));
    return found == table.atoms.end() ? Fail<ATOM>(ERROR_FILE_NOT_FOUND) : found->second;
}

UINT GetAtomName(ATOM atom, char* buffer, int size) {
    AtomTable& table = GetAtomTable();
    std::lock_guard lock(table.mutex);
    if (atom < kFirstAtom || atom - kFirstAtom >= static_cast<int>(table.names.size()))
        return Fail(ERROR_INVALID_HANDLE);
    if (size <= 0)
        return Fail(ERROR_MORE_DATA);
    return platform::CopyWhatFits(table.names[atom - kFirstAtom], buffer, size);
}
