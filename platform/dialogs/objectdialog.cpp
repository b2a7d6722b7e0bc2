#include "dialogs/objectdialog.h"

#include <algorithm>

#include "kernel/text.h"
#include "ole/classes.h"
#include "ole/documents/objectclasses.h"
#include "ole/identifiers.h"
#include "res/objectdialogs.h"
#include "winctl.h"
#include "winreg.h"

namespace platform {

std::vector<NamedClass> ListClasses(const std::function<bool(REFCLSID)>& accepts,
                                    std::span<const CLSID> excluded) {
    std::vector<NamedClass> classes;
    HKEY all;
    if (RegOpenKeyEx(HKEY_CLASSES_ROOT, "CLSID", 0, KEY_READ, &all))
        return classes;
    char key[MAX_PATH];
    for (DWORD i = 0; RegEnumKey(all, i, key, sizeof key) == ERROR_SUCCESS; ++i) {
        const std::optional<CLSID> clsid = GuidFromText(key);
        // What lives in another program can't be shown.
        if (clsid && (ClassText(*clsid, "InprocServer32") || FindOwnClass(*clsid)) &&
            std::ranges::find(excluded, *clsid) == excluded.end() && accepts(*clsid))
            classes.push_back({*clsid, UserTypeOf(*clsid, USERCLASSTYPE_FULL)});
    }
    RegCloseKey(all);
    std::ranges::sort(classes, {}, [](const NamedClass& each) { return Folded(each.name); });
    return classes;
}

const int ObjectDialog::kIconBox = kShowAsIcon;

void ObjectDialog::Begin() {
    if (fTitle)
        SetWindowText(fWindow, fTitle);
}

INT_PTR ObjectDialog::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_DRAWITEM && wParam == kObjectIcon) {
        DrawIcon(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
        return true;
    }
    if (message != WM_COMMAND)
        return false;
    if (LOWORD(wParam) == kIconBox)
        InvalidateRect(GetPart(kObjectIcon), nullptr, TRUE);
    const bool isAccepted = LOWORD(wParam) == IDOK || HIWORD(wParam) == LBN_DBLCLK;
    if (isAccepted && IsWindowEnabled(GetPart(IDOK)))
        Accept();
    return isAccepted;
}

void ObjectDialog::SetIcon(HGLOBAL picture) {
    STGMEDIUM* const icon = fIcon.Receive();
    icon->tymed = picture ? TYMED_MFPICT : TYMED_NULL;
    icon->hMetaFilePict = picture;
    InvalidateRect(GetPart(kObjectIcon), nullptr, TRUE);
}

void ObjectDialog::SetIcon(REFCLSID clsid, const std::string& text) {
    SetIcon(OleGetIconOfClass(clsid, WideFromAnsi(text).data(), text.empty()));
}

void ObjectDialog::DrawIcon(const DRAWITEMSTRUCT& place) const {
    FillRect(place.hDC, &place.rcItem, GetSysColorBrush(COLOR_BTNFACE));
    const auto* picture = static_cast<const METAFILEPICT*>(GlobalLock(fIcon.hMetaFilePict));
    if (picture && WantsIcon()) {
        constexpr int kHimetricPerInch = 2540, kPixelsPerInch = 96;
        const int width = MulDiv(picture->xExt, kPixelsPerInch, kHimetricPerInch);
        const int height = MulDiv(picture->yExt, kPixelsPerInch, kHimetricPerInch);
        const int left = (place.rcItem.left + place.rcItem.right - width) / 2;
        const int state = SaveDC(place.hDC);
        SetMapMode(place.hDC, MM_ANISOTROPIC);
        SetViewportOrgEx(place.hDC, left, place.rcItem.top, nullptr);
        SetViewportExtEx(place.hDC, width, height, nullptr);
        PlayMetaFile(place.hDC, picture->hMF);
        RestoreDC(place.hDC, state);
    }
    GlobalUnlock(fIcon.hMetaFilePict);
}

}  // namespace platform
