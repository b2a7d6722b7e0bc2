// Text fields of one line or several.
//
//     VTextBox name;
//     name.Create(this, VRect(80, 10, 150, 21));
//     name.SetDataColumns("Name");
//     name.SetDataSource(&customers);  // shows the customer's name from now on, and stores it
//
// Typing fires ChangeEvent, and before that, while the new text isn't shown yet, UpdateEvent. So
// does whatever else changes the text: the program, or a row that is shown.
// Places and lengths count bytes, of which letters beyond ASCII have several; a limit counts
// characters. Lines are counted from 0.
#pragma once

#include <memory>

#include "vcontrol.h"

#pragma GCC visibility push(default)

class ValueBinding;

enum class VTextBoxScroll : int { LineUp, LineDown, PageUp, PageDown };

class VTextBox : public VControl {
    VCLASS(VTextBox, VControl)
public:
    VTextBox();
    ~VTextBox() override;

    // --- Its text ---

    // A line; the null string when there is none. Lines that were wrapped are lines, too.
    VString GetText(int line) const;
    unsigned int GetTextLength(int line) const;
    int GetLineCount() const;
    // The first one that can be seen, of the lines and of the characters.
    int GetFirstLineIndex() const;
    int GetFirstCharacterIndex() const;

    // The line of a character.
    int LineIndex(int character) const;
    // The character at a point of the client area, and its line; false outside the text.
    bool CharacterIndex(const VPoint& point, int& character) const;
    bool CharacterIndex(const VPoint& point, int& character, int& line) const;
    bool CharacterPosition(VPoint& point, int character) const;

    // Puts a text in the place of the selection.
    bool InsertText(const VString& text, bool canUndo = false);
    // Adds it at the end, and shows the end or leaves the selection where it was.
    bool AppendText(const VString& text, bool scrollToEnd = true);

    // How many characters can be typed: at first as many as there is memory for.
    unsigned long GetTextLimit() const;
    // Whether the person has changed the text since this was set to false.
    bool GetModified() const;
    bool SetModified(bool modified);

    bool GetReadOnly() const;
    bool SetReadOnly(bool readOnly);
    // What stands for every character of a password; 0 shows the text.
    char16_t GetPasswordCharacter() const;
    bool SetPasswordCharacter(char16_t character);
    // Whether GetText tells line ends that came about by wrapping: as two carriage returns and a
    // line feed.
    bool GetSoftLineBreaks() const { return fSoftLineBreaks; }
    bool SetSoftLineBreaks(bool on);

    // --- Selection and place ---

    int GetCaretPosition() const;
    bool SetCaretPosition(int position, bool scroll = true);
    // From one character to the one behind the last; -1 as the end selects all that follows.
    VRange GetEditSelection() const;
    bool SetEditSelection(const VRange& selection);

    bool ScrollCaret();  // shows it
    bool Scroll(VTextBoxScroll action);
    bool Scroll(int characters, int lines);
    bool Scroll(const VPoint& distance, const VRect* area = nullptr,
                const VRect* clip = nullptr) override;

    // Beside the text, in pixels: the left and the right one. Without an argument the font decides.
    VRange GetMargins() const;
    bool SetMargins();
    bool SetMargins(const VRange& margins);

    bool GetCanUndo() const;
    bool ClearUndoBuffer();

    // Whether Escape in a field of several lines closes its dialog, as in all others. The field has
    // to have its parent and style already.
    bool GetAutomaticEscapeHandling() const { return fAutomaticEscapeHandling; }
    bool SetAutomaticEscapeHandling(bool on);

    // --- Data ---

    // Shows a column of the source's current row, and writes what was typed back when the source
    // leaves the row. Without a source null, and without columns the null string.
    using VControl::GetDataColumns, VControl::SetDataColumns;
    using VControl::GetDataSource, VControl::SetDataSource;

    // The application's variable for the text.
    bool SetFDXDataSource(VString* text);

    // --- What derived classes may override ---

    VColor GetBackColor(bool resolve = false) const override;
    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    VString GetText() const override;
    unsigned int GetTextLength() const override;
    const char* InitializeClass() override;
    bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool FDXIn() override;
    bool FDXOut() override;

    virtual bool SetTextLimit(unsigned long limit);  // up to 65,535; 0 for none
    virtual void Clear();                            // deletes the selection
    virtual bool Copy();
    virtual void Cut();
    virtual void Paste();
    virtual bool Undo();
    // Makes the control's data target when there is none yet.
    virtual bool AllocDTCell();

    bool DragStartHandler(VTextBox* source, VDragEventData* data);
    bool DragDropHandler(VTextBox* source, VDragEventData* data);
    bool KeyDownHandler(VTextBox* source, VKeyPressEventData* data);

protected:
    std::unique_ptr<ValueBinding> fBinding;

private:
    bool MakeBinding() override { return AllocDTCell(); }

    VString* fVariable = nullptr;
    bool fSoftLineBreaks = false;
    bool fAutomaticEscapeHandling = false;
};

#pragma GCC visibility pop
