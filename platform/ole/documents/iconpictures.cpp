#include <algorithm>

#include "kernel/text.h"
#include "ole/documents/objectclasses.h"
#include "ole/exchange/media.h"
#include "ole/identifiers.h"
#include "winuser.h"

using namespace platform;

namespace {

constexpr int kGap = 2;     // between an icon and its label, in pixels
constexpr int kWidest = 3;  // labels break where they get so many times as wide as icons
constexpr UINT kCentered = DT_CENTER | DT_WORDBREAK | DT_NOPREFIX;

HICON Extract(const std::string& file, int index) {
    return file.empty() || index < 0 ? nullptr : ExtractIcon(nullptr, file.c_str(), index);
}

// The registry has "FILE,NUMBER". Otherwise it is that of the module with the class.
HICON IconOf(REFCLSID clsid) {
    const std::string place = ClassText(clsid, "DefaultIcon").value_or("");
    const size_t comma = place.rfind(',');
    const int index = comma == place.npos ? 0 : std::atoi(place.c_str() + comma + 1);
    if (const HICON icon = Extract(place.substr(0, comma), index))
        return icon;
    if (const HICON icon = Extract(ClassText(clsid, "InprocServer32").value_or(""), 0))
        return icon;
    return LoadIcon(nullptr, IDI_APPLICATION);
}

SIZE Measure(const std::string& label, int most) {
    RECT place = {0, 0, most, 0};
    const HDC screen = GetDC(nullptr);
    DrawText(screen, label.c_str(), -1, &place, kCentered | DT_CALCRECT);
    ReleaseDC(nullptr, screen);
    return {place.right - place.left, place.bottom - place.top};
}

}  // namespace

HGLOBAL OleMetafilePictFromIconAndLabel(HICON icon, OLECHAR* label, OLECHAR*, UINT) {
    if (!icon)
        return nullptr;
    const SIZE size = {GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON)};
    const std::string text = AnsiFromWide(label ? label : u"");
    const SIZE room = text.empty() ? SIZE{} : Measure(text, kWidest * size.cx);
    const SIZE all = {std::max(size.cx, room.cx), size.cy + (room.cy ? kGap + room.cy : 0)};
    const Ref<Metafile> picture = RecordPicture(HimetricOf(all), [&](HDC dc, SIZE) {
        DrawIcon(dc, (all.cx - size.cx) / 2, 0, icon);
        SetBkMode(dc, TRANSPARENT);
        RECT below = {0, size.cy + kGap, all.cx, all.cy};
        DrawText(dc, text.c_str(), -1, &below, kCentered);
    });
    STGMEDIUM medium;
    MediumOf({CF_METAFILEPICT, nullptr, DVASPECT_ICON, -1, TYMED_MFPICT}, picture, medium);
    return medium.hMetaFilePict;
}

HGLOBAL OleGetIconOfClass(REFCLSID clsid, OLECHAR* label, BOOL useTypeAsLabel) {
    std::u16string text = label ? label : u"";
    if (text.empty() && useTypeAsLabel)
        text = WideFromAnsi(UserTypeOf(clsid, USERCLASSTYPE_SHORT));
    const HICON icon = IconOf(clsid);
    const HGLOBAL picture = OleMetafilePictFromIconAndLabel(icon, text.data(), nullptr, 0);
    DestroyIcon(icon);
    return picture;
}
