// Loaded modules, and the system's shared memory blocks.
#pragma once

#include <concepts>

#include "vforward.h"
#include "vobject.h"
#include "windef.h"

#pragma GCC visibility push(default)

// A program or shared object of the process, known by its handle. Copies mean the same module, and
// none of them frees it: whoever loaded it calls Unload once.
//
//     VModule driver;
//     if (driver.Load("ORDERS"))
//         start = reinterpret_cast<StartFunction>(driver.FindProcedure("Start"));
class VModule : public VObject {
    VCLASS(VModule, VObject)
public:
    VModule() = default;
    VModule(HINSTANCE handle) : fHandle(handle) {}

    // Takes the place of the module that the object stands for, which stays loaded. A null name
    // means the program. As a data file, a module only offers its resources.
    bool Load(const char* name, bool asDataFile = false);
    bool Load(std::same_as<HINSTANCE> auto handle) {
        fHandle = handle;
        return true;
    }
    bool Load(const VModule& other);

    // The object stands for no module afterwards, even if the system refuses to free it. The
    // program itself is never freed.
    bool Unload();

    // A function that the module exports under its C name; null when there is none.
    FARPROC FindProcedure(const char* name) const;

    // The full path of the module's file; null without a module.
    VString GetName() const;

    // Copies a resource of raw data. False when there is none, and the buffer stays as it is.
    bool LoadResourceData(const VResourceID& id, VBuffer* data) const;

    HINSTANCE GetHandle() const { return fHandle; }

    // A module that is loaded already; null when it isn't, and for a null name. Code in libpart.so
    // finds its own resources by the handle of "part".
    static HINSTANCE FindHandle(const char* name);

    friend bool operator==(const VModule& a, const VModule& b) { return a.fHandle == b.fHandle; }

private:
    HINSTANCE fHandle = nullptr;
};

// A block of the system's memory, which printer data and the clipboard travel in. It is shared:
// holders reference it, and the last one to let go deletes it. Each lock is undone at the latest
// then.
class VGlobalMemory : public VReferenceObject {
    VCLASS(VGlobalMemory, VReferenceObject)
public:
    // A new block, or a handle that exists, which is freed at the end if the object owns it. The
    // result belongs to the caller; null when there is no memory or no handle.
    static VGlobalMemory* Allocate(unsigned long size, unsigned long flags);
    static VGlobalMemory* Allocate(std::convertible_to<void*> auto handle, bool owns) {
        return KeepIfValid(new VGlobalMemory(handle, owns));
    }

    // The same, with the creator's reference when there is a handle.
    VGlobalMemory(unsigned long size, unsigned long flags);
    VGlobalMemory(std::convertible_to<const void*> auto handle, bool owns)
        : fHandle(const_cast<void*>(static_cast<const void*>(handle))), fOwns(owns) {
        if (fHandle)
            Reference();
    }
    VGlobalMemory(const VGlobalMemory&) = delete;
    ~VGlobalMemory() override;

    // A block of its own with the same contents; null when there is none to copy or no memory.
    VGlobalMemory* MakeCopy();

    // Both return how many locks there are now. The data have an address only while there is one.
    long Lock();
    long Unlock();
    void* GetData() const { return fData; }

    unsigned long GetSize() const;
    HGLOBAL GetHandle() const { return fHandle; }

private:
    // An object without memory is of no use to callers.
    static VGlobalMemory* KeepIfValid(VGlobalMemory* memory);

    const HGLOBAL fHandle;
    long fLockCount = 0;
    const bool fOwns;
    void* fData = nullptr;
};

#pragma GCC visibility pop
