#include <filesystem>
#include <map>
#include <mutex>

#include "kernel/paths.h"
#include "kernel/text.h"
#include "ole/identifiers.h"
#include "ole/monikers/monikers.h"
#include "winbase.h"

namespace platform {
namespace {

struct RunningObject {
    std::u16string name;
    IUnknown* object;     // which revokes itself before it ends,
    Held<IUnknown> kept;  // unless it is to live on
    FILETIME changed = {};
};

// By the names that people see, of this program alone.
class RunningObjects final : public Implements<IRunningObjectTable> {
public:
    static RunningObjects& Get() {
        static RunningObjects& table = *Held(new RunningObjects).Detach();
        return table;
    }

    HRESULT Register(DWORD flags, IUnknown* object, IMoniker* name, DWORD* cookie) override {
        if (!object || !name || !cookie)
            return E_INVALIDARG;
        RunningObject entry = {NameOf(name), object, nullptr};
        if (flags & ROTFLAGS_REGISTRATIONKEEPSALIVE)
            entry.kept = object;
        std::lock_guard lock(fMutex);
        const bool isKnown = Find(entry.name);
        *cookie = ++fLastCookie;
        fObjects.emplace(*cookie, std::move(entry));
        return isKnown ? MK_S_MONIKERALREADYREGISTERED : S_OK;
    }

    HRESULT Revoke(DWORD cookie) override {
        std::unique_lock lock(fMutex);
        const auto entry = fObjects.extract(cookie);  // released without the lock
        lock.unlock();
        return entry ? S_OK : E_INVALIDARG;
    }

    HRESULT IsRunning(IMoniker* name) override { return FindRunning(name) ? S_OK : S_FALSE; }

    HRESULT GetObject(IMoniker* moniker, IUnknown** object) override {
        const std::u16string name = NameOf(moniker);
        std::lock_guard lock(fMutex);
        const RunningObject* entry = Find(name);
        *object = entry ? Held(entry->object).Detach() : nullptr;
        return entry ? S_OK : MK_E_UNAVAILABLE;
    }

    HRESULT NoteChangeTime(DWORD cookie, FILETIME* time) override {
        std::lock_guard lock(fMutex);
        const auto entry = fObjects.find(cookie);
        if (entry == fObjects.end())
            return E_INVALIDARG;
        entry->second.changed = *time;
        return S_OK;
    }

    HRESULT GetTimeOfLastChange(IMoniker* moniker, FILETIME* time) override {
        const std::u16string name = NameOf(moniker);
        std::lock_guard lock(fMutex);
        const RunningObject* entry = Find(name);
        if (!entry || (!entry->changed.dwLowDateTime && !entry->changed.dwHighDateTime))
            return MK_E_UNAVAILABLE;
        *time = entry->changed;
        return S_OK;
    }

    HRESULT EnumRunning(IEnumMoniker** enumerator) override {
        *enumerator = nullptr;
        return E_NOTIMPL;
    }

private:
    // The first that has registered.
    const RunningObject* Find(const std::u16string& name) const {
        for (const auto& [cookie, entry] : fObjects)
            if (entry.name == name)
                return &entry;
        return nullptr;
    }

    std::mutex fMutex;  // never held while an object is released
    std::map<DWORD, RunningObject> fObjects;
    DWORD fLastCookie = 0;
};

// The class of a document that is a storage; none for other files, and while somebody else has it.
CLSID ClassOfStorage(const OLECHAR* path) {
    CLSID clsid = CLSID_NULL;
    Held<IStorage> storage;
    if (SUCCEEDED(StgOpenStorage(path, nullptr, STGM_READ | STGM_SHARE_DENY_WRITE, nullptr, 0,
                                 storage.Receive())))
        ReadClassStg(storage.Get(), &clsid);
    return clsid;
}

}  // namespace

Held<IUnknown> FindRunning(IMoniker* name) {
    Held<IUnknown> object;
    RunningObjects::Get().GetObject(name, object.Receive());
    return object;
}

}  // namespace platform

using namespace platform;

HRESULT GetRunningObjectTable(DWORD reserved, IRunningObjectTable** table) {
    *table = reserved ? nullptr : Held<IRunningObjectTable>(&RunningObjects::Get()).Detach();
    return reserved ? E_INVALIDARG : S_OK;
}

HRESULT GetClassFile(const OLECHAR* path, CLSID* clsid) {
    *clsid = CLSID_NULL;
    const std::string name = AnsiFromWide(path);
    // Pipes and devices might never end.
    std::error_code error;
    if (!std::filesystem::is_regular_file(HostPath(name), error))
        return MK_E_CANTOPENFILE;
    *clsid = ClassOfStorage(path);
    if (*clsid != CLSID_NULL)
        return S_OK;
    const size_t start = name.find_last_of(".\\/");
    const std::optional<std::string> program =
        start != name.npos && name[start] == '.' ? ClassesText(name.substr(start)) : std::nullopt;
    return program && SUCCEEDED(CLSIDFromProgID(WideFromAnsi(*program).c_str(), clsid))
               ? S_OK
               : MK_E_INVALIDEXTENSION;
}
