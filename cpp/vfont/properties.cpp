// The properties of a font, read from its description and written to it.
#include "vfont/reference.h"

bool VFont::PrepareForRead() const {
    return fReference;
}

bool VFont::PrepareForUpdate() {
    if (!fReference)
        return false;
    const bool isOwn = fStock == VFStockFont::None && fReference->GetReferenceCount() == 1;
    return isOwn || Take(fReference->Copy());
}

bool VFont::CopyToLogicalFont(LOGFONT* description) const {
    if (!description || !fReference || GetStock())
        return false;
    *description = fReference->GetFont();
    return true;
}

template <class Value>
int VFont::Read(Value LOGFONT::*property, int usual) const {
    return fReference ? fReference->GetFont().*property : usual;
}

template <class Value>
bool VFont::Write(Value LOGFONT::*property, int value) {
    if (!PrepareForUpdate())
        return false;
    fReference->Change(property, static_cast<Value>(value));
    return true;
}

VString VFont::GetFaceName() const {
    return fReference && !GetStock() ? VString(fReference->GetFont().lfFaceName) : GetName();
}

bool VFont::SetFaceName(const VString& face) {
    if (face.GetNull() || !PrepareForUpdate())
        return false;
    fReference->SetFaceName(face);
    return true;
}

int VFont::GetPointSize() const {
    return fReference ? fReference->GetPointSize() : -1;
}

bool VFont::SetPointSize(int points) {
    if (!PrepareForUpdate())
        return false;
    fReference->SetPointSize(points);
    return true;
}

bool VFont::GetBold() const {
    return GetWeight() >= FW_BOLD;
}

bool VFont::SetBold(bool bold) {
    return SetWeight(bold ? FW_BOLD : FW_NORMAL);
}

VFBoldType VFont::GetWeight() const {
    return Read(&LOGFONT::lfWeight, FW_NORMAL);
}

bool VFont::SetWeight(VFBoldType weight) {
    return Write(&LOGFONT::lfWeight, weight);
}

bool VFont::GetItalic() const {
    return Read(&LOGFONT::lfItalic, false);
}

bool VFont::SetItalic(bool italic) {
    return Write(&LOGFONT::lfItalic, italic);
}

bool VFont::GetUnderline() const {
    return Read(&LOGFONT::lfUnderline, false);
}

bool VFont::SetUnderline(bool underline) {
    return Write(&LOGFONT::lfUnderline, underline);
}

bool VFont::GetStrikeOut() const {
    return Read(&LOGFONT::lfStrikeOut, false);
}

bool VFont::SetStrikeOut(bool strikeOut) {
    return Write(&LOGFONT::lfStrikeOut, strikeOut);
}

VFCharSetType VFont::GetCharacterSet() const {
    return Read(&LOGFONT::lfCharSet, DEFAULT_CHARSET);
}

bool VFont::SetCharacterSet(VFCharSetType charSet) {
    return Write(&LOGFONT::lfCharSet, charSet);
}

VFOutPrecType VFont::GetOutputPrecision() const {
    return Read(&LOGFONT::lfOutPrecision, 0);
}

bool VFont::SetOutputPrecision(VFOutPrecType precision) {
    return Write(&LOGFONT::lfOutPrecision, precision);
}

VFClipPrecType VFont::GetClipPrecision() const {
    return Read(&LOGFONT::lfClipPrecision, 0);
}

bool VFont::SetClipPrecision(VFClipPrecType precision) {
    return Write(&LOGFONT::lfClipPrecision, precision);
}

VFQualityType VFont::GetQuality() const {
    return Read(&LOGFONT::lfQuality, 0);
}

bool VFont::SetQuality(VFQualityType quality) {
    return Write(&LOGFONT::lfQuality, quality);
}

VFPitchType VFont::GetPitch() const {
    return Read(&LOGFONT::lfPitchAndFamily, 0) & 0x0F;
}

bool VFont::SetPitch(VFPitchType pitch) {
    return Write(&LOGFONT::lfPitchAndFamily, GetFamily() | (pitch & 0x0F));
}

VFFamilyType VFont::GetFamily() const {
    return Read(&LOGFONT::lfPitchAndFamily, 0) & 0xF0;
}

bool VFont::SetFamily(VFFamilyType family) {
    return Write(&LOGFONT::lfPitchAndFamily, GetPitch() | (family & 0xF0));
}
