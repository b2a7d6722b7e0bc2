#include "kernel/blocks.h"
#include "ole/exchange/shareddata.h"
#include "oleidl.h"
#include "winbase.h"
#include "winuser.h"

namespace platform {
namespace {

class OpenedClipboard {
public:
    OpenedClipboard() : fIsOpen(OpenClipboard(nullptr)) {}
    ~OpenedClipboard() {
        if (fIsOpen)
            CloseClipboard();
    }
    OpenedClipboard(const OpenedClipboard&) = delete;
    OpenedClipboard& operator=(const OpenedClipboard&) = delete;

    explicit operator bool() const { return fIsOpen; }

private:
    const bool fIsOpen;
};

class ClipboardData final : public SharedData {
public:
    using SharedData::SharedData;

protected:
    bool HasOther(UINT format) const override { return IsClipboardFormatAvailable(format); }
    HANDLE GetOther(UINT format) const override {
        const OpenedClipboard clipboard;
        const HANDLE data = clipboard ? GetClipboardData(format) : nullptr;
        return data ? OleDuplicateData(data, static_cast<CLIPFORMAT>(format), GMEM_MOVEABLE)
                    : nullptr;
    }
};

}  // namespace
}  // namespace platform

using namespace platform;

HRESULT OleSetClipboard(IDataObject* data) {
    std::vector<SharedItem> items;
    const HRESULT result = data ? ShareData(data, items) : S_OK;
    if (FAILED(result))
        return result;
    const OpenedClipboard clipboard;
    if (!clipboard)
        return CLIPBRD_E_CANT_OPEN;
    EmptyClipboard();
    for (SharedItem& item : items) {
        if (!SetClipboardData(item.format, item.medium.hGlobal))
            return CLIPBRD_E_CANT_SET;
        item.medium.Detach();
    }
    return S_OK;
}

HRESULT OleGetClipboard(IDataObject** data) {
    *data = nullptr;
    const OpenedClipboard clipboard;
    if (!clipboard)
        return CLIPBRD_E_CANT_OPEN;
    const HANDLE block = GetClipboardData(GetObjectsFormat());
    *data = Held<IDataObject>(new ClipboardData(block ? ReadBlock(block) : "")).Detach();
    return S_OK;
}

// The clipboard doesn't depend on the program's objects.
HRESULT OleFlushClipboard() {
    return S_OK;
}
