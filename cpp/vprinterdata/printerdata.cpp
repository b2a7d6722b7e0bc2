#include "vprinterdata.h"

#include <cstddef>
#include <cstring>
#include <string>
#include <utility>

#include "commdlg.h"
#include "vmodule.h"
#include "vstring.h"

namespace {

void Release(VGlobalMemory*& block) {
    if (VGlobalMemory* previous = std::exchange(block, nullptr))
        previous->Unreference();
}

void Replace(VGlobalMemory*& block, HGLOBAL handle, bool owns) {
    if (block && block->GetHandle() == handle)
        return;
    Release(block);
    if (handle)
        block = VGlobalMemory::Allocate(handle, owns);
}

VGlobalMemory* Share(VGlobalMemory* block, bool copy) {
    if (block && copy)
        return block->MakeCopy();
    if (block)
        block->Reference();
    return block;
}

}  // namespace

void VPrinterData::Clear() {
    Release(fMode);
    Release(fNames);
}

bool VPrinterData::Create(HGLOBAL mode, HGLOBAL names, bool owns) {
    Replace(fMode, mode, owns);
    Replace(fNames, names, owns);
    return fMode && fNames;
}

bool VPrinterData::Create(VGlobalMemory* mode, VGlobalMemory* names) {
    Clear();
    fMode = mode;
    fNames = names;
    return fMode && fNames;
}

bool VPrinterData::Create(const VPrinterData& other, bool copy) {
    if (&other == this)
        return fMode && fNames;
    // The other one may have the same blocks.
    VGlobalMemory* const mode = Share(other.fMode, copy);
    return Create(mode, Share(other.fNames, copy));
}

// The offsets come from whoever made the block, and may lead out of it.
VString VPrinterData::ReadName(unsigned long field) const {
    if (!fNames || !fNames->Lock())
        return {};
    const auto* data = static_cast<const char*>(fNames->GetData());
    const unsigned long size = fNames->GetSize();
    WORD offset = 0;
    if (size >= sizeof(DEVNAMES))
        std::memcpy(&offset, data + field, sizeof offset);
    std::string name;
    if (offset >= sizeof(DEVNAMES) && offset < size)
        name.assign(data + offset, strnlen(data + offset, size - offset));
    fNames->Unlock();
    return name.c_str();
}

VString VPrinterData::GetDeviceName() const {
    return ReadName(offsetof(DEVNAMES, wDeviceOffset));
}

VString VPrinterData::GetDriverName() const {
    return ReadName(offsetof(DEVNAMES, wDriverOffset));
}

VString VPrinterData::GetOutputName() const {
    return ReadName(offsetof(DEVNAMES, wOutputOffset));
}
