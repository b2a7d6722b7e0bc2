#include "vmetafile.h"

#include <string>
#include <utility>

#include "vcanvas.h"
#include "vvalues.h"
#include "wingdi.h"

// What copies of a metafile share: it, or the canvas that it is being drawn on.
class VMetafileReference final : public VReferenceObject {
public:
    VMetafileReference(HENHMETAFILE handle, bool owns) : handle(handle), owns(owns) {}
    explicit VMetafileReference(HDC recording) : canvas(recording, false, nullptr) {}
    ~VMetafileReference() override {
        // What nobody has closed is in nobody's hands.
        owns |= canvas.GetHandle() != nullptr;
        Close(owns);
        if (owns && handle)
            ::DeleteEnhMetaFile(handle);
    }

    bool Close(bool ownsResult) {
        if (const HDC recording = canvas.GetHandle()) {
            canvas.Clear();
            handle = ::CloseEnhMetaFile(recording);
            owns = ownsResult;
        }
        return handle;
    }

    VDisplayCanvas canvas;
    HENHMETAFILE handle = nullptr;
    bool owns = false;
};

// Replaces what the metafile was, and returns the canvas that it is being drawn on.
VCanvas* VMetafile::Take(VMetafileReference* reference) {
    if (reference)
        reference->Reference();
    if (fReference)
        fReference->Unreference();
    fReference = reference;
    return reference && reference->canvas.GetHandle() ? &reference->canvas : nullptr;
}

VCanvas* VMetafile::Create(const char* file, const char* picture, const char* application,
                           const VInfoCanvas* device, const VRect* frame) {
    // The texts end in a zero each, and their list in another one.
    std::string description = application ? application : "";
    description += '\0';
    description += picture ? picture : "";
    description += '\0';
    const RECT area = frame ? frame->GetRECT() : RECT();
    Clear();
    return Take(new VMetafileReference(
        ::CreateEnhMetaFile(device ? device->GetHandle() : nullptr, file, frame ? &area : nullptr,
                            picture || application ? description.c_str() : nullptr)));
}

VCanvas* VMetafile::Create(HENHMETAFILE handle, bool owns) {
    Take(new VMetafileReference(handle, owns));
    return nullptr;
}

VCanvas* VMetafile::Create(const VMetafile& other) {
    Take(other.fReference);
    return nullptr;
}

void VMetafile::Clear() {
    Take(nullptr);
}

bool VMetafile::Close(bool owns) {
    return fReference && fReference->Close(owns);
}

bool VMetafile::Load(const char* file) {
    Clear();
    if (file)
        Create(::GetEnhMetaFile(file), false);
    return GetValid();
}

VMetafile* VMetafile::Copy(const char* file) {
    if (!Close(true))
        return nullptr;
    const HENHMETAFILE copy = ::CopyEnhMetaFile(GetHandle(), file);
    return copy ? new VMetafile(copy, true) : nullptr;
}

bool VMetafile::Play(const VCanvas& canvas, const VRect& rect) const {
    const RECT area = rect.GetRECT();
    return GetHandle() && canvas.GetHandle() &&
           ::PlayEnhMetaFile(canvas.GetHandle(), GetHandle(), &area);
}

HENHMETAFILE VMetafile::GetHandle() const {
    return fReference ? fReference->handle : nullptr;
}

HENHMETAFILE VMetafile::RelinquishHandle() {
    return fReference ? std::exchange(fReference->handle, nullptr) : nullptr;
}
