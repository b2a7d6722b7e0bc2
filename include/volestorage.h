// Documents that hold other documents: one file with storages, which are like folders, and streams,
// which are like files.
//
//     VOleStorage file;
//     VOleStream notes;
//     const bool isSaved =
//         VOleStorage::StgCreateDocfile("C:\\tmp\\order.doc", kMode, file) &&
//         file.CreateStream("Notes", kMode, notes) && notes.Write(text, length, nullptr) &&
//         file.Commit(STGC_DEFAULT);
//
// Copies mean the same storage or stream. What is open within a storage can't be used any more when
// that has been let go, and its file is written then, unless it is transacted. Only Commit tells
// whether it could be, as on a full disk. Every call answers whether it did all that was asked for;
// GetLastResult has the system's HRESULT. Modes are the STGM_ flags of the system. A file that is
// open for writing can't be opened by anybody else, whatever its mode shares; the result is
// STG_E_SHAREVIOLATION then.
#pragma once

#include "varray.h"
#include "vforward.h"
#include "vguid.h"
#include "vobject.h"
#include "volepointer.h"
#include "vstring.h"

#pragma GCC visibility push(default)

struct IStorage;
struct IStream;

// Where a position counts from.
enum class VSTREAM_SEEK : unsigned int { Start, Current, End };
enum class VLOCKTYPE : unsigned int { Write = 1, Exclusive = 2, OnlyOnce = 4 };
enum class VSTATFLAG : unsigned int { Default, NoName };

// Numbers of 64 bits, which are the system's in their halves.
using VLARGE_INTEGER = int64_t;
using VULARGE_INTEGER = uint64_t;

// Counts of 100 ns since 1 January 1601, universal time.
struct VFileTime {
    uint32_t low = 0;
    uint32_t high = 0;

    friend bool operator==(const VFileTime&, const VFileTime&) = default;
};

// What a storage or a stream tells about itself.
struct VStatStg {
    VString name;
    uint32_t type = 0;  // an STGTY_ value
    uint64_t size = 0;
    VFileTime modified, created, accessed;
    uint32_t mode = 0;
    uint32_t locksSupported = 0;
    VGUID classID{};
    uint32_t stateBits = 0;
};

class VOleStream : public VObject {
    VCLASS(VOleStream, VObject)
public:
    VOleStream() : VOleStream(nullptr) {}
    VOleStream(IStream* stream);
    VOleStream(const VOleStream& other) : VOleStream(other.GetHandle()) {}
    ~VOleStream() override;
    VOleStream& operator=(const VOleStream& other);
    VOleStream& operator=(IStream* stream) { return *this = VOleStream(stream); }

    // A stream in a block of global memory, which null has made. It is freed with the last
    // reference if that is wanted.
    static bool CreateStreamOnHGlobal(void* block, bool deleteOnRelease, VOleStream& target);
    void* GetHGlobal() const;

    bool GetValid() const { return GetHandle(); }
    void Clear();

    // Not counted for the caller.
    IStream* GetHandle() const { return fStream.Get(); }
    operator IStream*() const { return GetHandle(); }

    long GetLastResult() const { return fResult; }

    // The counts may be null. At the end, Read gives what is left.
    bool Read(void* buffer, unsigned long count, unsigned long* read);
    bool Write(const void* buffer, unsigned long count, unsigned long* written);
    bool Seek(VLARGE_INTEGER offset, VSTREAM_SEEK origin, VULARGE_INTEGER* position = nullptr);
    bool SetSize(VULARGE_INTEGER size);
    bool CopyTo(VOleStream& target, VULARGE_INTEGER count, VULARGE_INTEGER* read = nullptr,
                VULARGE_INTEGER* written = nullptr);
    bool Commit(unsigned long flags);
    bool Revert();
    bool LockRegion(VULARGE_INTEGER offset, VULARGE_INTEGER count, VLOCKTYPE type);
    bool UnlockRegion(VULARGE_INTEGER offset, VULARGE_INTEGER count, VLOCKTYPE type);
    bool Stat(VStatStg& information, VSTATFLAG flag);

    // The same bytes with a place of their own.
    bool Clone(VOleStream& target);

private:
    VOlePointer<IStream> fStream;
    int32_t fResult = 0;
};

class VOleStorage : public VObject {
    VCLASS(VOleStorage, VObject)
public:
    VOleStorage() : VOleStorage(nullptr) {}
    VOleStorage(IStorage* storage);
    VOleStorage(const VOleStorage& other) : VOleStorage(other.GetHandle()) {}
    ~VOleStorage() override;
    VOleStorage& operator=(const VOleStorage& other);
    VOleStorage& operator=(IStorage* storage) { return *this = VOleStorage(storage); }

    // Files. An empty name is a new one that disappears with its last reference. The result gets
    // the HRESULT.
    static bool StgCreateDocfile(const VString& name, unsigned long mode, VOleStorage& target,
                                 long* result = nullptr);
    static bool StgOpenStorage(const VString& name, unsigned long mode, VOleStorage& target,
                               long* result = nullptr);
    static bool StgIsStorageFile(const VString& name, long* result = nullptr);
    static bool StgSetTimes(const VString& name, const VFileTime* created,
                            const VFileTime* accessed, const VFileTime* modified,
                            long* result = nullptr);

    bool GetValid() const { return GetHandle(); }
    void Clear();

    // Not counted for the caller.
    IStorage* GetHandle() const { return fStorage.Get(); }
    operator IStorage*() const { return GetHandle(); }

    long GetLastResult() const { return fResult; }

    bool CreateStream(const VString& name, unsigned long mode, VOleStream& target);
    bool OpenStream(const VString& name, unsigned long mode, VOleStream& target);
    bool CreateStorage(const VString& name, unsigned long mode, unsigned long reserved,
                       VOleStorage& target);
    bool OpenStorage(const VString& name, unsigned long mode, VOleStorage& target);
    bool CopyTo(VOleStorage& target);
    bool MoveElementTo(const VString& name, VOleStorage& target, const VString& newName,
                       unsigned long flags);
    bool Commit(unsigned long flags);
    bool Revert();
    bool EnumElements(VArray<VStatStg>& elements);
    bool DestroyElement(const VString& name);
    bool RenameElement(const VString& oldName, const VString& newName);

    // Times that are null stay as they are.
    bool SetElementTimes(const VString& name, const VFileTime* created, const VFileTime* accessed,
                         const VFileTime* modified);
    bool SetClass(const VGUID& classID);
    bool SetStateBits(unsigned long bits, unsigned long mask);
    bool Stat(VStatStg& information, VSTATFLAG flag);

private:
    VOlePointer<IStorage> fStorage;
    int32_t fResult = 0;
};

#pragma GCC visibility pop
