#include <bit>
#include <string>

#include "ole2.h"
#include "oleobject.h"
#include "vfont.h"
#include "volefont.h"

using platform::Held;

// --- Making ---

static Held<IFont> MakeFont(const FONTDESC* description) {
    Held<IFont> font;
    ::OleCreateFontIndirect(description, IID_IFont, font.ReceiveAny());
    return font;
}

static Held<IFont> MakeFont(const VOleFontDesc& description) {
    std::u16string name = description.name.GetUnicodeText();
    const FONTDESC made = {.cbSizeofstruct = sizeof(FONTDESC),
                           .lpstrName = name.data(),
                           .cySize = {.int64 = description.size.tenThousandths},
                           .sWeight = description.weight,
                           .sCharset = description.charset,
                           .fItalic = description.italic,
                           .fUnderline = description.underline,
                           .fStrikethrough = description.strikethrough};
    return MakeFont(&made);
}

static Held<IFont> CopyOf(IFont* font) {
    Held<IFont> copy;
    if (font)
        font->Clone(copy.Receive());
    return copy;
}

VIFont::VIFont() : fFont(MakeFont(nullptr).Get()) {}

VIFont::VIFont(const IFont* font) : fFont(const_cast<IFont*>(font)) {}

VIFont::VIFont(const VOleFontDesc& description) : fFont(MakeFont(description).Get()) {}

static VCurrency SizeOf(const VFont& font) {
    constexpr int kUsualPoints = 10;  // in which fonts without a size are drawn
    const int points = font.GetPointSize();
    return {(points ? points : kUsualPoints) * 10'000L};
}

VIFont::VIFont(const VFont& font)
    : VIFont(VOleFontDesc{.name = font.GetFaceName(),
                          .size = SizeOf(font),
                          .weight = static_cast<short>(font.GetWeight()),
                          .charset = static_cast<short>(font.GetCharacterSet()),
                          .italic = font.GetItalic(),
                          .underline = font.GetUnderline(),
                          .strikethrough = font.GetStrikeOut()}) {}

VIFont::VIFont(const VIFont& other) : VObject(other), fFont(CopyOf(other.fFont.Get()).Get()) {}

VIFont::~VIFont() = default;

VIFont& VIFont::operator=(const VIFont& other) = default;

VIFont* VIFont::CreateFont() {
    const Held<IFont> font = MakeFont(nullptr);
    return font ? new VIFont(font.Get()) : nullptr;
}

VIFont* VIFont::CreateFontIndirect(const VOleFontDesc& description) {
    const Held<IFont> font = MakeFont(description);
    return font ? new VIFont(font.Get()) : nullptr;
}

// --- Properties ---

template <class T>
static T Get(const VOlePointer<IFont>& font, HRESULT (IFont::*get)(T*)) {
    T value{};
    return font && SUCCEEDED((font.Get()->*get)(&value)) ? value : T{};
}

template <class T>
static bool Put(const VOlePointer<IFont>& font, HRESULT (IFont::*put)(T),
                std::type_identity_t<T> value) {
    return font && SUCCEEDED((font.Get()->*put)(value));
}

VString VIFont::GetName() const {
    VBString name;
    name.SetHandle(Get(fFont, &IFont::get_Name));
    return name;
}

bool VIFont::SetName(const VString& name) {
    return Put(fFont, &IFont::put_Name, VBString(name).GetHandle());
}

VCurrency VIFont::GetSize() const {
    return {Get(fFont, &IFont::get_Size).int64};
}

bool VIFont::SetSize(const VCurrency& size) {
    return Put(fFont, &IFont::put_Size, CY{.int64 = size.tenThousandths});
}

bool VIFont::GetBold() const {
    return Get(fFont, &IFont::get_Bold);
}

bool VIFont::SetBold(bool bold) {
    return Put(fFont, &IFont::put_Bold, bold);
}

bool VIFont::GetItalic() const {
    return Get(fFont, &IFont::get_Italic);
}

bool VIFont::SetItalic(bool italic) {
    return Put(fFont, &IFont::put_Italic, italic);
}

bool VIFont::GetUnderline() const {
    return Get(fFont, &IFont::get_Underline);
}

bool VIFont::SetUnderline(bool underline) {
    return Put(fFont, &IFont::put_Underline, underline);
}

bool VIFont::GetStrikethrough() const {
    return Get(fFont, &IFont::get_Strikethrough);
}

bool VIFont::SetStrikethrough(bool strikethrough) {
    return Put(fFont, &IFont::put_Strikethrough, strikethrough);
}

short VIFont::GetWeight() const {
    return Get(fFont, &IFont::get_Weight);
}

bool VIFont::SetWeight(short weight) {
    return Put(fFont, &IFont::put_Weight, weight);
}

short VIFont::GetCharset() const {
    return Get(fFont, &IFont::get_Charset);
}

bool VIFont::SetCharset(short charset) {
    return Put(fFont, &IFont::put_Charset, charset);
}

// --- The font to draw with ---

bool VIFont::GethFont(HFONT& font) {
    HFONT handle;
    return fFont && SUCCEEDED(fFont->get_hFont(&handle)) && (font = handle, true);
}

bool VIFont::AddRefHfont(HFONT font) {
    return Put(fFont, &IFont::AddRefHfont, font);
}

bool VIFont::ReleaseHfont(HFONT font) {
    return Put(fFont, &IFont::ReleaseHfont, font);
}

bool VIFont::SetRatio(long logical, long himetric) {
    return fFont && SUCCEEDED(fFont->SetRatio(logical, himetric));
}

bool VIFont::SetHdc(HDC dc) {
    return Put(fFont, &IFont::SetHdc, dc);
}

bool VIFont::QueryTextMetrics(VTextMetricOLE& metrics) {
    TEXTMETRICOLE measured = {};
    if (fFont && SUCCEEDED(fFont->QueryTextMetrics(&measured)))
        metrics = std::bit_cast<VTextMetricOLE>(measured);
    return static_cast<bool>(fFont);
}

// --- The object ---

bool VIFont::Clone(VIFont& target) {
    if (const Held<IFont> copy = CopyOf(fFont.Get()))
        target.fFont = copy.Get();
    return static_cast<bool>(fFont);
}

bool VIFont::IsEqual(const VIFont& other) {
    return fFont && other.fFont ? fFont->IsEqual(other.fFont.Get()) == S_OK
                                : !fFont == !other.fFont;
}

const IFont* VIFont::GetIFont() const {
    return Held(fFont.Get()).Detach();
}

const IDispatch* VIFont::GetIDispatch() const {
    return Held<IDispatch>::From(fFont.Get()).Detach();
}

VFontDisp VIFont::GetFontDisp() const {
    return VFontDisp(GetIDispatch(), true, true);
}
