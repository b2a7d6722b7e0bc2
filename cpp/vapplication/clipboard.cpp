#include <mutex>
#include <string>
#include <string_view>

#include "vapplication.h"
#include "vbitmap.h"
#include "vmodule/blocks.h"
#include "vstring.h"
#include "vwindow.h"
#include "winbase.h"
#include "winuser.h"

namespace {

// Opens the clipboard for a window, or for a hidden one: then the program needn't have any.
class OpenedClipboard {
public:
    explicit OpenedClipboard(const VWindow* window)
        : fIsOpen(::OpenClipboard(window ? window->GetHandle() : GetHiddenWindow())) {}
    OpenedClipboard(const OpenedClipboard&) = delete;
    OpenedClipboard& operator=(const OpenedClipboard&) = delete;
    ~OpenedClipboard() {
        if (fIsOpen)
            ::CloseClipboard();
    }
    explicit operator bool() const { return fIsOpen; }

private:
    // It ends with the thread that made it, and another one takes its place then.
    static HWND GetHiddenWindow() {
        static std::mutex& mutex = *new std::mutex;
        static HWND window;
        std::lock_guard lock(mutex);
        if (!::IsWindow(window))
            window = ::CreateWindowEx(0, "STATIC", "", 0, 0, 1, 0, 1, nullptr, nullptr,
                                      VApplication::GetLibraryModule().GetHandle(), nullptr);
        return window;
    }

    const bool fIsOpen;
};

UINT FindFormat(std::string_view name) {
    constexpr struct {
        std::string_view name;
        UINT format;
    } kFormats[] = {{"TEXT", CF_TEXT},
                    {"DIF", CF_DIF},
                    {"BITMAP", CF_BITMAP},
                    {"DI_BITMAP", CF_DIB},
                    {"DSP_BITMAP", CF_DSPBITMAP},
                    {"OEM_TEXT", CF_OEMTEXT},
                    {"UNICODE_TEXT", CF_UNICODETEXT},
                    {"TIFF", CF_TIFF},
                    {"WAVE", CF_WAVE},
                    {"SYLK", CF_SYLK},
                    {"RIFF", CF_RIFF},
                    {"PEN_DATA", CF_PENDATA},
                    {"PALETTE", CF_PALETTE},
                    {"OWNER_DISPLAY", CF_OWNERDISPLAY},
                    {"META_FILE", CF_METAFILEPICT},
                    {"LOCALE", CF_LOCALE},
                    {"HDROP", CF_HDROP},
                    {"DSP_TEXT", CF_DSPTEXT},
                    {"DSP_META_FILE", CF_DSPMETAFILEPICT},
                    {"EN_META_FILE", CF_ENHMETAFILE},
                    {"DSP_EN_META_FILE", CF_DSPENHMETAFILE}};
    constexpr std::string_view kPrefix = "VCLASS_CLIPBOARD_";
    if (name.starts_with(kPrefix))
        for (const auto& known : kFormats)
            if (name.substr(kPrefix.size()) == known.name)
                return known.format;
    return ::RegisterClipboardFormat(name.data());
}

}  // namespace

bool VApplication::EmptyClipboard(VWindow* window) {
    const OpenedClipboard clipboard(window);
    return clipboard && ::EmptyClipboard();
}

bool VApplication::SetClipboardData(void* data, int size, int format, VWindow* window, bool copy) {
    const OpenedClipboard clipboard(window);
    if (!clipboard)
        return false;
    if (!copy || !size)
        return ::SetClipboardData(format, data);
    const HGLOBAL block = MakeBlock({static_cast<const char*>(data), static_cast<size_t>(size)});
    if (!block)
        return false;
    if (::SetClipboardData(format, block))
        return true;
    ::GlobalFree(block);
    return false;
}

bool VApplication::SetClipboardData(void* data, int size, const char* format, VWindow* window,
                                    bool copy) {
    return SetClipboardData(data, size, static_cast<int>(FindFormat(format)), window, copy);
}

void* VApplication::GetClipboardData(int format, VWindow* window, bool lock) {
    if (!::IsClipboardFormatAvailable(format))
        return nullptr;
    const OpenedClipboard clipboard(window);
    const HANDLE handle = clipboard ? ::GetClipboardData(format) : nullptr;
    if (!handle || !lock)
        return handle;
    void* data = ::GlobalLock(handle);
    ::GlobalUnlock(handle);  // blocks stay where they are
    return data;
}

void* VApplication::GetClipboardData(const char* format, VWindow* window, bool lock) {
    return GetClipboardData(static_cast<int>(FindFormat(format)), window, lock);
}

// --- Texts and pictures ---

bool VApplication::SetClipboardText(const VString& text, VWindow* window) {
    return SetClipboardData(const_cast<char*>(text.GetAnsiText()),
                            static_cast<int>(text.GetAnsiSize()) + 1, CF_TEXT, window);
}

VString VApplication::GetClipboardText(VWindow* window) {
    const OpenedClipboard clipboard(window);
    const HANDLE handle = clipboard ? ::GetClipboardData(CF_TEXT) : nullptr;
    return ReadBlock(handle).c_str();  // other programs may have left out the terminator
}

bool VApplication::SetClipboardBitmap(const VBitmap& bitmap, VWindow* window) {
    VBitmap given(bitmap, 0, 0, true);
    const HBITMAP handle = given.GetHandle();
    if (!handle || !SetClipboardData(handle, 0, CF_BITMAP, window, false))
        return false;
    given.DetachHandle();  // it is the clipboard's now
    return true;
}

VBitmap VApplication::GetClipboardBitmap(VWindow* window) {
    return VBitmap(static_cast<HBITMAP>(GetClipboardData(CF_BITMAP, window, false)), false);
}
