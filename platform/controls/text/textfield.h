// What all fields for text have in common, those with formats and those without: the selection and
// the caret, editing by keys and mouse, scrolling, drawing, and most EM_ messages.
#pragma once

#include <optional>

#include "controls/control.h"
#include "kernel/text.h"
#include "textlayout.h"

namespace platform {

class TextField : public Control, protected TextLooks {
public:
    explicit TextField(HWND window) : Control(window) {}
    void Adapt(DWORD formerStyle, Control& replaced) override;
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

protected:
    static constexpr int kMostText = 0x7FFFFFFE;
    static constexpr std::string_view kSoftBreak = "\r\r\n";  // made by wrapping alone

    // What comes from outside in the way that this field takes it.
    virtual std::string Prepare(std::string_view text) const;

    // A text with the formats that it gets at a place.
    virtual Passage Format(std::string text, int) { return {std::move(text), {}, {}}; }

    // Adapts a passage to what stands around it; it may have to replace more.
    virtual void Fit(int /*start*/, int& /*end*/, Passage&) const {}

    // Whether a person may type a character, and change a part of the text.
    virtual bool Accepts(std::string_view) const { return true; }
    virtual bool CanChange(int, int) const { return !IsReadOnly(); }

    virtual void Tell(UINT code) { Notify(static_cast<int>(code)); }
    virtual void TellSelection() {}

    virtual void CopySelection() const;
    virtual std::optional<Passage> GetPasted();

    // Fonts or the room have changed.
    virtual void Measure();
    virtual bool KeepsBars() const { return true; }

    bool IsMultiline() const { return GetStyle() & ES_MULTILINE; }
    bool IsReadOnly() const { return GetStyle() & ES_READONLY; }
    UINT GetColorMessage() const override {
        return IsReadOnly() || IsDisabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT;
    }

    // --- Text ---
    void SetContents(const Passage& contents);  // all of them, which a person can't undo
    void Insert(Passage passage, bool canUndo, EditText::By by = EditText::By::Program);
    // Has a change shown and told.
    void Follow(const TextChange& change);
    void HaveChanged();

    // --- Selection ---
    int GetStart() const { return std::min(fAnchor, fCaret); }
    int GetEnd() const { return std::max(fAnchor, fCaret); }
    bool HasSelection() const { return fAnchor != fCaret; }
    // The caret may be at the end of a line that is broken there, rather than in the next one.
    void Select(int anchor, int caret, bool shows = true, int caretLine = -1);

    // Where it was asked for on the screen; -1 in both words when that was by a key.
    void OpenContextMenu(LPARAM where);

    // --- Place ---
    POINT GetPointOf(int place) const;
    int GetPlaceAt(POINT point) const;
    int FindPlaceIn(POINT point) const;  // -1 outside of the window

    static LRESULT Pack(int low, int high) { return static_cast<DWORD>(MAKELONG(low, high)); }

    EditText fText;
    TextLayout fLayout{fText, *this};
    int fLimit = kMostText;
    bool fIsModified = false;

private:
    // --- Text ---
    void Delete(int start, int end, EditText::By by = EditText::By::Program);
    bool Paste();
    void Repeat(bool isUndo);
    void Type(char byte);
    int Count(std::string_view text) const;
    int GetRoom() const;
    void TypeCharacter(const std::string& character);

    // --- Selection ---
    enum class Unit { Character, Word, Paragraph };
    void MoveTo(int place, int line = -1) {
        Select(GetKeyState(VK_SHIFT) < 0 ? fAnchor : place, place, true, line);
    }
    int GetCaretLine() const { return fLayout.GetLineOf(fCaret) - fIsAtLineEnd; }
    int GetCaretX() const {
        return fIsAtLineEnd ? fLayout.GetRight(GetCaretLine()) : fLayout.GetX(fCaret);
    }
    void PressKey(WPARAM key);
    void MoveLines(int count);
    int FindWord(int place, bool isBackwards) const;
    TextRange GetUnitAt(int place) const;
    void PressButton(POINT place, Unit unit);
    void DragTo(POINT place);
    void EndDragging();

    // --- Place ---
    RECT GetTextArea() const;
    int GetAreaHeight() const;
    int GetVisibleLines() const;
    int FindFirstLineFor(int lastLine) const;
    int FindLineNear(int y) const;
    void RedrawLines(int first, int end) const;
    void ScrollTo(int firstLine, int left);
    void ShowCaretPlace();
    void PlaceCaret();
    void UpdateBars();
    void Scroll(int bar, int code);
    void Draw(HDC dc, const RECT& area) override;
    void DrawLine(HDC dc, int line, const RECT& area) const;

    LRESULT HandleEditing(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandleLines(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandlePlaces(UINT message, WPARAM wParam, LPARAM lParam);

    int fAnchor = 0, fCaret = 0;
    bool fIsAtLineEnd = false;  // the caret, of a line that is broken there
    CharacterBytes fTyped;
    bool fLimitsCharacters = false;  // and not bytes
    int fFirstLine = 0, fLeft = 0;
    static constexpr RECT kUsualMargins{3, 1, 3, 0};
    RECT fMargins = kUsualMargins;  // between the client area's edges and the text
    int fCaretHeight = 0;
    int fWantedX = -1;  // where the caret was before it went through shorter lines
    std::optional<Unit> fDrag;
    TextRange fDragStart{};  // what was pressed on, which stays selected
    DWORD fDoubleClickTime = 0;
};

}  // namespace platform
