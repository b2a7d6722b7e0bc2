#include <cmath>
#include <map>
#include <string>
#include <vector>

#include "kernel/text.h"
#include "ole/automation/standarddispatch.h"
#include "olectl.h"
#include "oleobject.h"
#include "wingdi.h"
#include "winuser.h"

using namespace platform;

namespace {

constexpr int kHimetricPerInch = 2540;
constexpr int kPointsPerInch = 72;
constexpr StandardMember kMembers[] = {
    {"Name", DISPID_FONT_NAME},       {"Size", DISPID_FONT_SIZE},
    {"Bold", DISPID_FONT_BOLD},       {"Italic", DISPID_FONT_ITALIC},
    {"Underline", DISPID_FONT_UNDER}, {"Strikethrough", DISPID_FONT_STRIKE},
    {"Weight", DISPID_FONT_WEIGHT},   {"Charset", DISPID_FONT_CHARSET},
};

struct Description {
    bool operator==(const Description&) const = default;

    std::u16string name = u"MS Sans Serif";
    int64_t size = 80'000;  // ten-thousandths of a point
    SHORT weight = FW_NORMAL;
    SHORT charset = DEFAULT_CHARSET;
    bool isItalic = false;
    bool isUnderlined = false;
    bool isStruckOut = false;
};

class Font final : public Implements<IFont, StandardDispatch<IFontDisp>> {
public:
    Font(Description description, double ratio)
        : fDescription(std::move(description)), fRatio(ratio) {}

    HRESULT get_Name(BSTR* name) override {
        *name = SysAllocStringLen(fDescription.name.data(), fDescription.name.size());
        return *name ? S_OK : E_OUTOFMEMORY;
    }
    HRESULT put_Name(BSTR name) override {
        return name ? Change(fDescription.name, {name, SysStringLen(name)}) : E_INVALIDARG;
    }
    HRESULT get_Size(CY* size) override {
        size->int64 = fDescription.size;
        return S_OK;
    }
    HRESULT put_Size(CY size) override {
        return size.int64 > 0 ? Change(fDescription.size, size.int64) : E_INVALIDARG;
    }
    HRESULT get_Bold(BOOL* bold) override { return *bold = fDescription.weight > 550, S_OK; }
    HRESULT put_Bold(BOOL bold) override {
        return Change(fDescription.weight, bold ? FW_BOLD : FW_NORMAL);
    }
    HRESULT get_Italic(BOOL* italic) override { return *italic = fDescription.isItalic, S_OK; }
    HRESULT put_Italic(BOOL italic) override { return Change(fDescription.isItalic, italic); }
    HRESULT get_Underline(BOOL* line) override { return *line = fDescription.isUnderlined, S_OK; }
    HRESULT put_Underline(BOOL line) override { return Change(fDescription.isUnderlined, line); }
    HRESULT get_Strikethrough(BOOL* line) override {
        return *line = fDescription.isStruckOut, S_OK;
    }
    HRESULT put_Strikethrough(BOOL line) override { return Change(fDescription.isStruckOut, line); }
    HRESULT get_Weight(SHORT* weight) override { return *weight = fDescription.weight, S_OK; }
    HRESULT put_Weight(SHORT weight) override { return Change(fDescription.weight, weight); }
    HRESULT get_Charset(SHORT* charset) override { return *charset = fDescription.charset, S_OK; }
    HRESULT put_Charset(SHORT charset) override { return Change(fDescription.charset, charset); }

    HRESULT get_hFont(HFONT* font) override {
        if (!fFont)
            fFont = MakeFont();
        *font = fFont;
        return fFont ? S_OK : E_FAIL;
    }
    HRESULT Clone(IFont** clone) override {
        *clone = Held<IFont>(new Font(fDescription, fRatio)).Detach();
        return S_OK;
    }
    HRESULT IsEqual(IFont* other) override;
    HRESULT SetRatio(LONG logical, LONG himetric) override {
        return logical > 0 && himetric > 0 ? Change(fRatio, double(logical) / himetric)
                                           : E_INVALIDARG;
    }
    HRESULT QueryTextMetrics(TEXTMETRICOLE* metrics) override;
    HRESULT AddRefHfont(HFONT font) override {
        if (!font || (font != fFont && !fUses.count(font)))
            return E_INVALIDARG;
        ++fUses[font];
        return S_OK;
    }
    HRESULT ReleaseHfont(HFONT font) override {
        const auto use = fUses.find(font);
        if (use == fUses.end())
            return S_FALSE;
        if (!--use->second) {
            fUses.erase(use);
            if (font != fFont)
                DeleteObject(font);
        }
        return S_OK;
    }
    // Fonts are the same for all devices here; their size follows the ratio.
    HRESULT SetHdc(HDC) override { return S_OK; }

protected:
    std::span<const StandardMember> GetMembers() const override { return kMembers; }
    HRESULT Get(DISPID member, VARIANT& value) override;
    HRESULT Put(DISPID member, const VARIANT& value) override;

private:
    ~Font() override {
        DropFont();
        for (const auto& [font, count] : fUses)
            DeleteObject(font);
    }

    template <class T>
    HRESULT Change(T& field, T value) {
        if (field != value) {
            field = std::move(value);
            DropFont();
        }
        return S_OK;
    }
    HRESULT Change(bool& field, BOOL value) { return Change(field, value != 0); }
    HRESULT Change(SHORT& field, int value) { return Change(field, static_cast<SHORT>(value)); }

    // A font with uses stays until the last one is released.
    void DropFont() {
        if (fFont && !fUses.count(fFont))
            DeleteObject(fFont);
        fFont = nullptr;
    }
    HFONT MakeFont() const;

    Description fDescription;
    double fRatio;  // logical units in a hundredth of a millimetre
    HFONT fFont = nullptr;
    std::map<HFONT, int> fUses;
};

HFONT Font::MakeFont() const {
    LOGFONT font = {};
    const double points = fDescription.size / 10'000.0;
    font.lfHeight = -std::lround(points * kHimetricPerInch / kPointsPerInch * fRatio);
    font.lfWeight = fDescription.weight;
    font.lfItalic = fDescription.isItalic;
    font.lfUnderline = fDescription.isUnderlined;
    font.lfStrikeOut = fDescription.isStruckOut;
    font.lfCharSet = static_cast<BYTE>(fDescription.charset);
    CopyWhatFits(AnsiFromWide(fDescription.name), font.lfFaceName, LF_FACESIZE);
    return CreateFontIndirect(&font);
}

HRESULT Font::IsEqual(IFont* other) {
    if (!other)
        return E_POINTER;
    BSTR name = nullptr;
    CY size = {};
    Description theirs;
    BOOL italic = FALSE, underline = FALSE, strikethrough = FALSE;
    const bool isKnown = SUCCEEDED(other->get_Name(&name)) && SUCCEEDED(other->get_Size(&size)) &&
                         SUCCEEDED(other->get_Weight(&theirs.weight)) &&
                         SUCCEEDED(other->get_Charset(&theirs.charset)) &&
                         SUCCEEDED(other->get_Italic(&italic)) &&
                         SUCCEEDED(other->get_Underline(&underline)) &&
                         SUCCEEDED(other->get_Strikethrough(&strikethrough));
    theirs.name.assign(name ? name : u"", SysStringLen(name));
    SysFreeString(name);
    theirs.size = size.int64;
    theirs.isItalic = italic;
    theirs.isUnderlined = underline;
    theirs.isStruckOut = strikethrough;
    return isKnown && theirs == fDescription ? S_OK : S_FALSE;
}

HRESULT Font::QueryTextMetrics(TEXTMETRICOLE* metrics) {
    HFONT font;
    if (FAILED(get_hFont(&font)))
        return E_FAIL;
    const HDC dc = GetDC(nullptr);
    const HGDIOBJ before = SelectObject(dc, font);
    TEXTMETRIC narrow = {};
    const BOOL isKnown = GetTextMetrics(dc, &narrow);
    SelectObject(dc, before);
    ReleaseDC(nullptr, dc);
    if (!isKnown)
        return E_FAIL;
    const auto wide = [](BYTE character) {
        const std::u16string text = WideFromAnsi({reinterpret_cast<char*>(&character), 1});
        return text.empty() ? OLECHAR{0} : text[0];
    };
    *metrics = {narrow.tmHeight,           narrow.tmAscent,
                narrow.tmDescent,          narrow.tmInternalLeading,
                narrow.tmExternalLeading,  narrow.tmAveCharWidth,
                narrow.tmMaxCharWidth,     narrow.tmWeight,
                narrow.tmOverhang,         narrow.tmDigitizedAspectX,
                narrow.tmDigitizedAspectY, wide(narrow.tmFirstChar),
                wide(narrow.tmLastChar),   wide(narrow.tmDefaultChar),
                wide(narrow.tmBreakChar),  narrow.tmItalic,
                narrow.tmUnderlined,       narrow.tmStruckOut,
                narrow.tmPitchAndFamily,   narrow.tmCharSet};
    return S_OK;
}

HRESULT Font::Get(DISPID member, VARIANT& value) {
    const auto truth = [&](bool is) {
        value.vt = VT_BOOL;
        value.boolVal = is ? VARIANT_TRUE : VARIANT_FALSE;
        return S_OK;
    };
    const auto number = [&](SHORT is) {
        value.vt = VT_I2;
        value.iVal = is;
        return S_OK;
    };
    switch (member) {
    case DISPID_FONT_NAME: value.vt = VT_BSTR; return get_Name(&value.bstrVal);
    case DISPID_FONT_SIZE: value.vt = VT_CY; return get_Size(&value.cyVal);
    case DISPID_FONT_BOLD: return truth(fDescription.weight > 550);
    case DISPID_FONT_ITALIC: return truth(fDescription.isItalic);
    case DISPID_FONT_UNDER: return truth(fDescription.isUnderlined);
    case DISPID_FONT_STRIKE: return truth(fDescription.isStruckOut);
    case DISPID_FONT_WEIGHT: return number(fDescription.weight);
    case DISPID_FONT_CHARSET: return number(fDescription.charset);
    default: return DISP_E_MEMBERNOTFOUND;
    }
}

HRESULT Font::Put(DISPID member, const VARIANT& value) {
    const VARTYPE type = member == DISPID_FONT_NAME                                   ? VT_BSTR
                         : member == DISPID_FONT_SIZE                                 ? VT_CY
                         : member >= DISPID_FONT_BOLD && member <= DISPID_FONT_STRIKE ? VT_BOOL
                                                                                      : VT_I2;
    Variant converted;
    const HRESULT result = VariantChangeType(&converted, &value, 0, type);
    if (FAILED(result))
        return result;
    switch (member) {
    case DISPID_FONT_NAME: return put_Name(converted.bstrVal);
    case DISPID_FONT_SIZE: return put_Size(converted.cyVal);
    case DISPID_FONT_BOLD: return put_Bold(converted.boolVal);
    case DISPID_FONT_ITALIC: return put_Italic(converted.boolVal);
    case DISPID_FONT_UNDER: return put_Underline(converted.boolVal);
    case DISPID_FONT_STRIKE: return put_Strikethrough(converted.boolVal);
    case DISPID_FONT_WEIGHT: return put_Weight(converted.iVal);
    case DISPID_FONT_CHARSET: return put_Charset(converted.iVal);
    default: return DISP_E_MEMBERNOTFOUND;
    }
}

double ScreenRatio() {
    const HDC dc = GetDC(nullptr);
    const int perInch = GetDeviceCaps(dc, LOGPIXELSY);
    ReleaseDC(nullptr, dc);
    return double(perInch) / kHimetricPerInch;
}

}  // namespace

HRESULT OleCreateFontIndirect(const FONTDESC* description, REFIID iid, void** font) {
    if (!font)
        return E_POINTER;
    *font = nullptr;
    Description made;
    if (description) {
        if (description->cySize.int64 <= 0)
            return E_INVALIDARG;
        made = {description->lpstrName ? description->lpstrName : made.name,
                description->cySize.int64,
                description->sWeight,
                description->sCharset,
                description->fItalic != 0,
                description->fUnderline != 0,
                description->fStrikethrough != 0};
    }
    return Held<IFont>(new Font(std::move(made), ScreenRatio()))->QueryInterface(iid, font);
}
