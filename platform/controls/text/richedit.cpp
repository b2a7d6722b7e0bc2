// Fields for text with formats.
#include <algorithm>
#include <cstring>

#include "commdlg.h"
#include "richlooks.h"
#include "rtf.h"
#include "textclipboard.h"
#include "textfield.h"
#include "winbase.h"
#include "winnls.h"

namespace platform {
namespace {

class RichEdit : public TextField {
public:
    using TextField::TextField;
    ~RichEdit() override { DeleteObject(fBrush); }
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    // --- Looks ---
    CharacterLook GetLook(int place) const override;
    const ParagraphLook& GetParagraphLook(int place) const override {
        return fLooks.GetParagraphLook(fText.GetParagraphs().At(place));
    }
    HBRUSH AskForColors(HDC dc) const override;
    bool KeepsBars() const override { return GetStyle() & ES_DISABLENOSCROLL; }
    COLORREF SetBackground(std::optional<COLORREF> color);

    // --- Text ---
    Passage Format(std::string text, int place) override;
    void Fit(int start, int& end, Passage& passage) const override;
    bool CanChange(int start, int end) const override;
    void Tell(UINT code) override;
    void TellSelection() override;
    bool IsRefusedByParent(UINT message, WPARAM wParam, LPARAM lParam) const;

    // --- The clipboard ---
    void CopySelection() const override;
    std::optional<Passage> PasteRtf();
    std::optional<Passage> GetPasted() override;

    // --- Formats ---
    bool IsProtected(int place) const {
        return fLooks.GetWhole(fText.GetCharacters().At(place)).effects & CFE_PROTECTED;
    }
    int GetTypedNumber(int place);
    void SetStandard(const CharacterFormat& format);
    void SetFormat(WPARAM scope, const CHARFORMAT& format);
    void GetFormat(bool isOfSelection, CHARFORMAT& format);
    void SetFormat(const PARAFORMAT& format);
    void GetFormat(PARAFORMAT& format) const;
    void Reformat(int start, int end, const Passage& passage);

    // --- Files and searches ---
    LRESULT Read(bool isRtf, EDITSTREAM& stream);
    LRESULT Write(bool isRtf, EDITSTREAM& stream) const;
    LRESULT Find(WPARAM flags, const FINDTEXT& find) const;

    LRESULT HandleFormats(UINT message, WPARAM wParam, LPARAM lParam);

    RichLooks fLooks;
    std::optional<int> fTypedFormat;  // for what is typed next, when it isn't that around it
    std::optional<COLORREF> fBackground;
    HBRUSH fBrush = nullptr;
    DWORD fEvents = 0;  // ENM_ flags
};

// --- Looks ---

CharacterLook RichEdit::GetLook(int place) const {
    const Runs& numbers = fText.GetCharacters();
    CharacterLook look = fLooks.GetCharacterLook(numbers.At(place));
    look.end = numbers.GetEnd(place);
    return look;
}

HBRUSH RichEdit::AskForColors(HDC dc) const {
    const HBRUSH brush = TextField::AskForColors(dc);
    return fBackground ? fBrush : brush;
}

COLORREF RichEdit::SetBackground(std::optional<COLORREF> color) {
    const COLORREF before = fBackground.value_or(GetSysColor(COLOR_WINDOW));
    fBackground = color;
    DeleteObject(std::exchange(fBrush, color ? CreateSolidBrush(*color) : nullptr));
    RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
    return before;
}

// --- Text ---

// Typed text looks like what it replaces, or like that before it, or like its paragraph's when it
// comes first.
int RichEdit::GetTypedNumber(int place) {
    if (fTypedFormat)
        return *fTypedFormat;
    const bool isBehind = !HasSelection() && place != fText.GetParagraphStart(place);
    const int number = fText.GetCharacters().At(isBehind ? fText.GetPrevious(place) : place);
    CharacterFormat format = fLooks.GetFormats().characters[number];
    format.unit = 0;
    format.effects &= ~CFE_PROTECTED;
    return fLooks.GetFormats().characters.GetNumber(format);
}

Passage RichEdit::Format(std::string text, int place) {
    return {std::move(text), Runs(GetTypedNumber(place)), Runs(fText.GetParagraphs().At(place))};
}

// A paragraph has one format. What joins it from behind takes that, and keeps its own only when
// nothing is left before it.
void RichEdit::Fit(int start, int& end, Passage& passage) const {
    const Runs& numbers = fText.GetParagraphs();
    const bool isFirst = start == fText.GetParagraphStart(start);
    const int before = numbers.At(start), behind = numbers.At(end);
    const int length = passage.GetLength();
    const size_t lineEnd = passage.text.find_first_of("\r\n");
    if (lineEnd != std::string::npos) {
        const int last = static_cast<int>(passage.text.find_last_of("\r\n")) + 1;
        passage.paragraphs.Replace(last, length, length - last, Runs(behind), true);
        const int first = std::min<int>(static_cast<int>(lineEnd) + 2, last);
        if (!isFirst)
            passage.paragraphs.Replace(0, first, first, Runs(before), false);
        return;
    }
    const int joined = isFirst && !length ? behind : before;
    passage.paragraphs = Runs(joined);
    if (joined == behind)
        return;
    const int paragraphEnd = fText.GetParagraphEnd(end);
    Passage rest = fText.Cut(end, paragraphEnd);
    rest.paragraphs = Runs(joined);
    if (fText.IsLineEnd(paragraphEnd - 1))
        rest.paragraphs.Add(rest.GetLength(), numbers.At(paragraphEnd));
    passage.Replace(length, length, rest);
    end = paragraphEnd;
}

bool RichEdit::CanChange(int start, int end) const {
    if (!TextField::CanChange(start, end))
        return false;
    if (start == end)
        return start == 0 || !IsProtected(start - 1) || !IsProtected(start);
    for (int place = start; place < end; place = fText.GetCharacters().GetEnd(place))
        if (IsProtected(place))
            return false;
    return true;
}

// --- What the parent hears ---

void RichEdit::Tell(UINT code) {
    const DWORD event = code == EN_CHANGE   ? ENM_CHANGE
                        : code == EN_UPDATE ? ENM_UPDATE
                                            : ENM_SCROLL;
    if (fEvents & event)
        TextField::Tell(code);
    if (code == EN_CHANGE)
        TellSelection();
}

void RichEdit::TellSelection() {
    fTypedFormat.reset();
    if (!(fEvents & ENM_SELCHANGE))
        return;
    const UINT id = GetDlgCtrlID(window);
    SELCHANGE change{{window, id, EN_SELCHANGE}, {GetStart(), GetEnd()}, HasSelection()};
    SendMessage(GetListener(), WM_NOTIFY, id, reinterpret_cast<LPARAM>(&change));
}

// The parent may keep keys and the mouse from the field.
bool RichEdit::IsRefusedByParent(UINT message, WPARAM wParam, LPARAM lParam) const {
    const bool isKey = message >= WM_KEYFIRST && message <= WM_KEYLAST;
    const bool isMouse = message >= WM_MOUSEFIRST && message <= WM_MOUSELAST;
    if (!(isKey && fEvents & ENM_KEYEVENTS) && !(isMouse && fEvents & ENM_MOUSEEVENTS))
        return false;
    const UINT id = GetDlgCtrlID(window);
    MSGFILTER filter{{window, id, EN_MSGFILTER}, message, wParam, lParam};
    return SendMessage(GetListener(), WM_NOTIFY, id, reinterpret_cast<LPARAM>(&filter)) != 0;
}

// --- The clipboard ---

static UINT GetRtfFormat() {
    static const UINT format = RegisterClipboardFormat("Rich Text Format");
    return format;
}

void RichEdit::CopySelection() const {
    const Passage passage = fText.Cut(GetStart(), GetEnd());
    CopyText(window, passage.text, GetRtfFormat(),
             WriteRtf(passage, fLooks.GetFormats(), fLooks.GetStandard()));
}

// Formats are welcome, but text that the code page can't hold is refused with them or without.
std::optional<Passage> RichEdit::GetPasted() {
    std::optional<Passage> plain = TextField::GetPasted();
    const std::optional<std::string> rtf = plain ? PasteText(window, GetRtfFormat()) : std::nullopt;
    std::optional<Passage> passage = rtf ? ReadRtf(*rtf, fLooks.GetFormats()) : std::nullopt;
    return passage ? passage : plain;
}

// --- Formats ---

void RichEdit::SetStandard(const CharacterFormat& format) {
    fLooks.SetStandard(format);
    Measure();
}

// Text gets other formats as a step that can be undone, and stays selected as it was.
void RichEdit::Reformat(int start, int end, const Passage& passage) {
    fIsModified = true;
    Follow(fText.Edit(start, end, passage));
    HaveChanged();
}

void RichEdit::SetFormat(WPARAM scope, const CHARFORMAT& record) {
    const CharacterFormat format = CharacterFormat::From(record);
    FormatTable<CharacterFormat>& table = fLooks.GetFormats().characters;
    auto change = [&](int number) {
        CharacterFormat changed = table[number];
        changed.Add(format);
        return table.GetNumber(changed);
    };
    if (!(scope & SCF_SELECTION)) {
        CharacterFormat standard = fLooks.GetStandard();
        standard.Add(format);
        return SetStandard(standard);
    }
    int start = GetStart(), end = GetEnd();
    if (scope & SCF_WORD) {
        start = fText.GetWordAt(start).start;
        end = fText.GetWordAt(HasSelection() ? fText.GetPrevious(end) : end).end;
    }
    if (start >= end) {
        fTypedFormat = change(GetTypedNumber(start));
        return;
    }
    Passage passage = fText.Cut(start, end);
    const Runs numbers = passage.characters;
    passage.characters = Runs(change(numbers.At(0)));
    for (int place = numbers.GetEnd(0); place < end - start; place = numbers.GetEnd(place))
        passage.characters.Add(place, change(numbers.At(place)));
    Reformat(start, end, passage);
}

// The mask tells what is the same in all of the selection.
void RichEdit::GetFormat(bool isOfSelection, CHARFORMAT& record) {
    if (!isOfSelection)
        return fLooks.GetStandard().CopyTo(record);
    const Runs& numbers = fText.GetCharacters();
    if (!HasSelection())
        return fLooks.GetWhole(GetTypedNumber(GetStart())).CopyTo(record);
    const CharacterFormat first = fLooks.GetWhole(numbers.At(GetStart()));
    first.CopyTo(record);
    for (int place = numbers.GetEnd(GetStart()); place < GetEnd(); place = numbers.GetEnd(place))
        record.dwMask &= first.Compare(fLooks.GetWhole(numbers.At(place)));
}

void RichEdit::SetFormat(const PARAFORMAT& record) {
    const int start = fText.GetParagraphStart(GetStart());
    const int last = HasSelection() ? fText.GetPrevious(GetEnd()) : GetEnd();
    const int end = fText.GetParagraphEnd(last);
    FormatTable<ParagraphFormat>& table = fLooks.GetFormats().paragraphs;
    auto change = [&](int number) {
        ParagraphFormat format = table[number];
        format.Add(record);
        return table.GetNumber(format);
    };
    Passage passage = fText.Cut(start, end);
    const Runs numbers = passage.paragraphs;
    passage.paragraphs = Runs(change(numbers.At(0)));
    for (int place = numbers.GetEnd(0); place < end - start; place = numbers.GetEnd(place))
        passage.paragraphs.Add(place, change(numbers.At(place)));
    if (fText.IsLineEnd(end - 1) && end > start)
        passage.paragraphs.Add(end - start, numbers.At(end - start));
    Reformat(start, end, passage);
}

void RichEdit::GetFormat(PARAFORMAT& record) const {
    fLooks.GetFormats().paragraphs[fText.GetParagraphs().At(GetStart())].CopyTo(record);
}

// --- Files and searches ---

constexpr LONG kChunk = 4096;

// A file that can't be read to its end, or isn't what it should be, changes nothing.
LRESULT RichEdit::Read(bool isRtf, EDITSTREAM& stream) {
    std::string bytes;
    for (LONG copied = 1; copied > 0;) {
        BYTE buffer[kChunk];
        copied = 0;
        stream.dwError = stream.pfnCallback(stream.dwCookie, buffer, kChunk, &copied);
        if (stream.dwError)
            return 0;
        bytes.append(reinterpret_cast<char*>(buffer), std::clamp<LONG>(copied, 0, kChunk));
    }
    const auto count = static_cast<LRESULT>(bytes.size());
    if (count > kMostText) {
        stream.dwError = ERROR_NOT_ENOUGH_MEMORY;
        return 0;
    }
    if (!isRtf) {
        std::ranges::replace(bytes, '\0', ' ');
        SetContents({AnsiFromStored(bytes), {}, {}});
        return count;
    }
    RichFormats formats;
    const std::optional<Passage> passage = ReadRtf(bytes, formats);
    if (!passage) {
        stream.dwError = ERROR_INVALID_DATA;
        return 0;
    }
    fLooks.SetFormats(std::move(formats));
    SetContents(*passage);
    return count;
}

LRESULT RichEdit::Write(bool isRtf, EDITSTREAM& stream) const {
    std::string bytes =
        isRtf ? WriteRtf(fText.Cut(0, fText.GetLength()), fLooks.GetFormats(), fLooks.GetStandard())
              : fText.Get();
    stream.dwError = 0;
    size_t done = 0;
    while (done < bytes.size() && !stream.dwError) {
        const LONG count = static_cast<LONG>(std::min<size_t>(kChunk, bytes.size() - done));
        LONG copied = 0;
        stream.dwError = stream.pfnCallback(
            stream.dwCookie, reinterpret_cast<BYTE*>(bytes.data() + done), count, &copied);
        if (!stream.dwError && copied <= 0)
            stream.dwError = ERROR_WRITE_FAULT;
        done += std::clamp<LONG>(copied, 0, count);
    }
    return static_cast<LRESULT>(done);
}

LRESULT RichEdit::Find(WPARAM flags, const FINDTEXT& find) const {
    std::string text = fText.Get(), wanted = find.lpstrText ? find.lpstrText : "";
    if (!(flags & FR_MATCHCASE))  // by capitals, since there are two small sigmas
        for (std::string* each : {&text, &wanted})
            CharUpperBuff(each->data(), static_cast<DWORD>(each->size()));
    const size_t end =
        find.chrg.cpMax < 0 ? text.size() : std::min<size_t>(find.chrg.cpMax, text.size());
    if (wanted.empty() || find.chrg.cpMin < 0)
        return -1;
    for (size_t at = find.chrg.cpMin; (at = text.find(wanted, at)) != std::string::npos; at++) {
        const int place = static_cast<int>(at), behind = place + static_cast<int>(wanted.size());
        if (at + wanted.size() > end)
            break;
        const bool isWhole = fText.GetStartOf(place) == place;
        if (isWhole &&
            (!(flags & FR_WHOLEWORD) || (fText.IsWordEdge(place) && fText.IsWordEdge(behind))))
            return place;
    }
    return -1;
}

// --- Messages ---

LRESULT RichEdit::HandleFormats(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case EM_GETCHARFORMAT: {
        auto& format = *reinterpret_cast<CHARFORMAT*>(lParam);
        GetFormat(wParam != SCF_DEFAULT, format);
        return format.dwMask;
    }
    case EM_SETCHARFORMAT: {
        auto* format = reinterpret_cast<const CHARFORMAT*>(lParam);
        if (!format || format->cbSize != sizeof *format)
            return FALSE;
        SetFormat(wParam, *format);
        return TRUE;
    }
    case EM_GETPARAFORMAT: {
        auto& format = *reinterpret_cast<PARAFORMAT*>(lParam);
        GetFormat(format);
        return format.dwMask;
    }
    case EM_SETPARAFORMAT: {
        auto* format = reinterpret_cast<const PARAFORMAT*>(lParam);
        if (!format || format->cbSize != sizeof *format)
            return FALSE;
        SetFormat(*format);
        return TRUE;
    }
    case EM_SETBKGNDCOLOR:
        return SetBackground(wParam ? std::nullopt : std::optional(static_cast<COLORREF>(lParam)));
    case EM_GETEVENTMASK: return fEvents;
    case EM_SETEVENTMASK: return std::exchange(fEvents, static_cast<DWORD>(lParam));
    default: return TextField::Handle(message, wParam, lParam);
    }
}

LRESULT RichEdit::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    // Both forms of places are taken, those of EDIT and those with a pointer, which is greater than
    // any packed value.
    constexpr auto kLeastPointer = 0x100000000;
    if (IsRefusedByParent(message, wParam, lParam))
        return 0;
    switch (message) {
    case WM_SETFONT: {
        CharacterFormat format = RichLooks::Describe(reinterpret_cast<HFONT>(wParam));
        format.effects &= ~CFE_AUTOCOLOR;
        format.mask &= ~CFM_COLOR;
        CharacterFormat standard = fLooks.GetStandard();
        standard.Add(format);
        fLooks.SetStandard(standard);
        break;
    }
    // The field's own menu needs no message that others could take for theirs.
    case WM_RBUTTONUP: {
        POINT place = PlaceFrom(lParam);
        ClientToScreen(window, &place);
        OpenContextMenu(MAKELONG(place.x, place.y));
        return 0;
    }
    case EM_POSFROMCHAR:
        if (wParam < kLeastPointer)
            break;
        *reinterpret_cast<POINT*>(wParam) =
            GetPointOf(std::clamp<int>(static_cast<int>(lParam), 0, fText.GetLength()));
        return 0;
    case EM_CHARFROMPOS: {
        if (lParam < kLeastPointer)
            break;
        const int place = FindPlaceIn(*reinterpret_cast<const POINT*>(lParam));
        return place < 0 ? -1 : Pack(place, fLayout.GetLineOf(place));
    }
    case EM_EXGETSEL: *reinterpret_cast<CHARRANGE*>(lParam) = {GetStart(), GetEnd()}; return 0;
    case EM_EXSETSEL: {
        auto& range = *reinterpret_cast<const CHARRANGE*>(lParam);
        TextField::Handle(EM_SETSEL, range.cpMin, range.cpMax);
        return GetEnd();
    }
    case EM_EXLIMITTEXT: return TextField::Handle(EM_LIMITTEXT, lParam, 0);
    case EM_EXLINEFROMCHAR: return TextField::Handle(EM_LINEFROMCHAR, lParam, 0);
    case EM_GETSELTEXT: {
        char* buffer = reinterpret_cast<char*>(lParam);
        const size_t copied = fText.Get().copy(buffer, GetEnd() - GetStart(), GetStart());
        buffer[copied] = 0;
        return static_cast<LRESULT>(copied);
    }
    case EM_FINDTEXT: return Find(wParam, *reinterpret_cast<const FINDTEXT*>(lParam));
    case EM_STREAMIN: return Read(wParam & SF_RTF, *reinterpret_cast<EDITSTREAM*>(lParam));
    case EM_STREAMOUT: return Write(wParam & SF_RTF, *reinterpret_cast<EDITSTREAM*>(lParam));
    default: break;
    }
    return HandleFormats(message, wParam, lParam);
}

}  // namespace

void RegisterRichEdit() {
    RegisterControl("RICHEDIT", HandleControl<RichEdit>, IDC_IBEAM);
}

}  // namespace platform
