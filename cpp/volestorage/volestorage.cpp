#include "volestorage.h"

#include <algorithm>
#include <vector>

#include "ole2.h"
#include "oleobject.h"

using platform::Held;

namespace {

// Every call: without an object nothing is done.
template <class I, class Owner, class... Parameters, class... Arguments>
bool Call(const VOlePointer<I>& object, int32_t& result, HRESULT (Owner::*method)(Parameters...),
          Arguments... arguments) {
    result = S_OK;
    if (!object)
        return false;
    result = (object.Get()->*method)(arguments...);
    return result == S_OK;
}

// Calls that make another object. The target keeps what it had when they fail.
template <class Made, class Wrapper, class Create>
bool Make(Wrapper& target, Create create) {
    Held<Made> made;
    if (!create(made.Receive()))
        return false;
    target = made.Get();
    return true;
}

bool Report(HRESULT code, long* result) {
    if (result)
        *result = code;
    return code == S_OK;
}

LARGE_INTEGER Distance(VLARGE_INTEGER offset) {
    LARGE_INTEGER distance;
    distance.QuadPart = offset;
    return distance;
}

ULARGE_INTEGER Size(VULARGE_INTEGER size) {
    ULARGE_INTEGER result;
    result.QuadPart = size;
    return result;
}

// A time that may be null.
class Time {
public:
    explicit Time(const VFileTime* time) : fIsThere(time) {
        if (time)
            fTime = {time->low, time->high};
    }
    operator const FILETIME*() const { return fIsThere ? &fTime : nullptr; }

private:
    bool fIsThere;
    FILETIME fTime{};
};

VFileTime ToTime(const FILETIME& time) {
    return {time.dwLowDateTime, time.dwHighDateTime};
}

// Also frees the name.
VStatStg Take(STATSTG& found) {
    VStatStg result;
    if (found.pwcsName)
        result.name = found.pwcsName;
    CoTaskMemFree(std::exchange(found.pwcsName, nullptr));
    result.type = found.type;
    result.size = found.cbSize.QuadPart;
    result.modified = ToTime(found.mtime);
    result.created = ToTime(found.ctime);
    result.accessed = ToTime(found.atime);
    result.mode = found.grfMode;
    result.locksSupported = found.grfLocksSupported;
    VOleWGUIDManager::GUIDToVGUID(found.clsid, result.classID);
    result.stateBits = found.grfStateBits;
    return result;
}

template <class I>
bool GetStat(const VOlePointer<I>& object, int32_t& result, VStatStg& information, VSTATFLAG flag) {
    STATSTG found{};
    if (!Call(object, result, &I::Stat, &found, static_cast<DWORD>(flag)))
        return false;
    information = Take(found);
    return true;
}

}  // namespace

// --- Streams ---

VOleStream::VOleStream(IStream* stream) : fStream(stream) {}

VOleStream::~VOleStream() = default;

VOleStream& VOleStream::operator=(const VOleStream& other) {
    if (this != &other) {
        fStream = other.fStream;
        fResult = S_OK;
    }
    return *this;
}

void VOleStream::Clear() {
    fStream = nullptr;
    fResult = S_OK;
}

bool VOleStream::CreateStreamOnHGlobal(void* block, bool deleteOnRelease, VOleStream& target) {
    return Make<IStream>(target, [&](IStream** made) {
        return ::CreateStreamOnHGlobal(block, deleteOnRelease, made) == S_OK;
    });
}

void* VOleStream::GetHGlobal() const {
    HGLOBAL block = nullptr;
    return fStream && SUCCEEDED(GetHGlobalFromStream(fStream.Get(), &block)) ? block : nullptr;
}

// No stream has more bytes than the system can read at once.
bool VOleStream::Read(void* buffer, unsigned long count, unsigned long* read) {
    ULONG done = 0;
    const bool isRead = Call(fStream, fResult, &IStream::Read, buffer,
                             static_cast<ULONG>(std::min(count, 0xFFFFFFFFul)), &done);
    if (read)
        *read = done;
    return isRead;
}

bool VOleStream::Write(const void* buffer, unsigned long count, unsigned long* written) {
    ULONG done = 0;
    bool isWritten = false;
    if (count > 0xFFFFFFFF)
        fResult = STG_E_MEDIUMFULL;
    else
        isWritten =
            Call(fStream, fResult, &IStream::Write, buffer, static_cast<ULONG>(count), &done);
    if (written)
        *written = done;
    return isWritten;
}

bool VOleStream::Seek(VLARGE_INTEGER offset, VSTREAM_SEEK origin, VULARGE_INTEGER* position) {
    ULARGE_INTEGER reached{};
    const bool isThere = Call(fStream, fResult, &IStream::Seek, Distance(offset),
                              static_cast<DWORD>(origin), &reached);
    if (isThere && position)
        *position = reached.QuadPart;
    return isThere;
}

bool VOleStream::SetSize(VULARGE_INTEGER size) {
    return Call(fStream, fResult, &IStream::SetSize, Size(size));
}

bool VOleStream::CopyTo(VOleStream& target, VULARGE_INTEGER count, VULARGE_INTEGER* read,
                        VULARGE_INTEGER* written) {
    ULARGE_INTEGER taken{}, given{};
    const bool isCopied =
        Call(fStream, fResult, &IStream::CopyTo, target.GetHandle(), Size(count), &taken, &given);
    if (read)
        *read = taken.QuadPart;
    if (written)
        *written = given.QuadPart;
    return isCopied;
}

bool VOleStream::Commit(unsigned long flags) {
    return Call(fStream, fResult, &IStream::Commit, static_cast<DWORD>(flags));
}

bool VOleStream::Revert() {
    return Call(fStream, fResult, &IStream::Revert);
}

bool VOleStream::LockRegion(VULARGE_INTEGER offset, VULARGE_INTEGER count, VLOCKTYPE type) {
    return Call(fStream, fResult, &IStream::LockRegion, Size(offset), Size(count),
                static_cast<DWORD>(type));
}

bool VOleStream::UnlockRegion(VULARGE_INTEGER offset, VULARGE_INTEGER count, VLOCKTYPE type) {
    return Call(fStream, fResult, &IStream::UnlockRegion, Size(offset), Size(count),
                static_cast<DWORD>(type));
}

bool VOleStream::Stat(VStatStg& information, VSTATFLAG flag) {
    return GetStat(fStream, fResult, information, flag);
}

bool VOleStream::Clone(VOleStream& target) {
    return Make<IStream>(
        target, [this](IStream** made) { return Call(fStream, fResult, &IStream::Clone, made); });
}

// --- Storages ---

VOleStorage::VOleStorage(IStorage* storage) : fStorage(storage) {}

VOleStorage::~VOleStorage() = default;

VOleStorage& VOleStorage::operator=(const VOleStorage& other) {
    if (this != &other) {
        fStorage = other.fStorage;
        fResult = S_OK;
    }
    return *this;
}

void VOleStorage::Clear() {
    fStorage = nullptr;
    fResult = S_OK;
}

bool VOleStorage::StgCreateDocfile(const VString& name, unsigned long mode, VOleStorage& target,
                                   long* result) {
    return Make<IStorage>(target, [&](IStorage** made) {
        return Report(::StgCreateDocfile(name.GetLength() ? name.GetUnicodeText() : nullptr,
                                         static_cast<DWORD>(mode), 0, made),
                      result);
    });
}

bool VOleStorage::StgOpenStorage(const VString& name, unsigned long mode, VOleStorage& target,
                                 long* result) {
    return Make<IStorage>(target, [&](IStorage** made) {
        return Report(::StgOpenStorage(name.GetUnicodeText(), nullptr, static_cast<DWORD>(mode),
                                       nullptr, 0, made),
                      result);
    });
}

bool VOleStorage::StgIsStorageFile(const VString& name, long* result) {
    return Report(::StgIsStorageFile(name.GetUnicodeText()), result);
}

bool VOleStorage::StgSetTimes(const VString& name, const VFileTime* created,
                              const VFileTime* accessed, const VFileTime* modified, long* result) {
    return Report(
        ::StgSetTimes(name.GetUnicodeText(), Time(created), Time(accessed), Time(modified)),
        result);
}

bool VOleStorage::CreateStream(const VString& name, unsigned long mode, VOleStream& target) {
    return Make<IStream>(target, [&](IStream** made) {
        return Call(fStorage, fResult, &IStorage::CreateStream, name.GetUnicodeText(),
                    static_cast<DWORD>(mode), 0, 0, made);
    });
}

bool VOleStorage::OpenStream(const VString& name, unsigned long mode, VOleStream& target) {
    return Make<IStream>(target, [&](IStream** made) {
        return Call(fStorage, fResult, &IStorage::OpenStream, name.GetUnicodeText(), nullptr,
                    static_cast<DWORD>(mode), 0, made);
    });
}

bool VOleStorage::CreateStorage(const VString& name, unsigned long mode, unsigned long reserved,
                                VOleStorage& target) {
    return Make<IStorage>(target, [&](IStorage** made) {
        return Call(fStorage, fResult, &IStorage::CreateStorage, name.GetUnicodeText(),
                    static_cast<DWORD>(mode), static_cast<DWORD>(reserved), 0, made);
    });
}

bool VOleStorage::OpenStorage(const VString& name, unsigned long mode, VOleStorage& target) {
    return Make<IStorage>(target, [&](IStorage** made) {
        return Call(fStorage, fResult, &IStorage::OpenStorage, name.GetUnicodeText(), nullptr,
                    static_cast<DWORD>(mode), nullptr, 0, made);
    });
}

bool VOleStorage::CopyTo(VOleStorage& target) {
    return Call(fStorage, fResult, &IStorage::CopyTo, 0, nullptr, nullptr, target.GetHandle());
}

bool VOleStorage::MoveElementTo(const VString& name, VOleStorage& target, const VString& newName,
                                unsigned long flags) {
    return Call(fStorage, fResult, &IStorage::MoveElementTo, name.GetUnicodeText(),
                target.GetHandle(), newName.GetUnicodeText(), static_cast<DWORD>(flags));
}

bool VOleStorage::Commit(unsigned long flags) {
    return Call(fStorage, fResult, &IStorage::Commit, static_cast<DWORD>(flags));
}

bool VOleStorage::Revert() {
    return Call(fStorage, fResult, &IStorage::Revert);
}

bool VOleStorage::EnumElements(VArray<VStatStg>& elements) {
    Held<IEnumSTATSTG> enumerator;
    if (!Call(fStorage, fResult, &IStorage::EnumElements, 0, nullptr, 0, enumerator.Receive()))
        return false;
    std::vector<VStatStg> found;
    for (STATSTG element{}; enumerator->Next(1, &element, nullptr) == S_OK;)
        found.push_back(Take(element));
    if (!elements.SetCount(static_cast<int>(found.size())))
        return false;
    for (size_t i = 0; i < found.size(); ++i)
        elements[static_cast<int>(i)] = found[i];
    return true;
}

bool VOleStorage::DestroyElement(const VString& name) {
    return Call(fStorage, fResult, &IStorage::DestroyElement, name.GetUnicodeText());
}

bool VOleStorage::RenameElement(const VString& oldName, const VString& newName) {
    return Call(fStorage, fResult, &IStorage::RenameElement, oldName.GetUnicodeText(),
                newName.GetUnicodeText());
}

bool VOleStorage::SetElementTimes(const VString& name, const VFileTime* created,
                                  const VFileTime* accessed, const VFileTime* modified) {
    const Time times[] = {Time(created), Time(accessed), Time(modified)};
    return Call(fStorage, fResult, &IStorage::SetElementTimes, name.GetUnicodeText(),
                static_cast<const FILETIME*>(times[0]), static_cast<const FILETIME*>(times[1]),
                static_cast<const FILETIME*>(times[2]));
}

bool VOleStorage::SetClass(const VGUID& classID) {
    return Call(fStorage, fResult, &IStorage::SetClass, GUID(classID));
}

bool VOleStorage::SetStateBits(unsigned long bits, unsigned long mask) {
    return Call(fStorage, fResult, &IStorage::SetStateBits, static_cast<DWORD>(bits),
                static_cast<DWORD>(mask));
}

bool VOleStorage::Stat(VStatStg& information, VSTATFLAG flag) {
    return GetStat(fStorage, fResult, information, flag);
}
