// The console: a window of text for a program that has no other, or for its reports.
#pragma once

#include "vcolor.h"
#include "vobject.h"
#include "vstring.h"
#include "vvalues.h"

#pragma GCC visibility push(default)

// A process has one console, whichever object made it. Without one every operation fails: false, 0,
// an empty text or the point (-1, -1).
class VConsole : public VObject {
    VCLASS(VConsole, VObject)
public:
    VConsole() = default;
    VConsole(const VConsole&) = delete;
    VConsole& operator=(const VConsole&) = delete;

    // Frees the console and gives the standard streams back.
    ~VConsole() override;

    // Makes the console, unless there is one already, and reads its colours.
    bool Create();
    bool Destroy();

    // --- Text ---

    // Up to 512 characters; with line input, one line with its end, "\r\n". False at the end of
    // the input, which may come from a file or another program, as the output may go there.
    bool Read(VString& text);
    bool Write(const VString& text);

    // Forgets what was typed and not yet read.
    bool Flush();

    // Fills everything with blanks in the current colours. The cursor stays where it is.
    bool Clear();

    // --- Cursor and size: columns and rows count from 0 ---

    VPoint GetCursorPosition() const;
    bool SetCursorPosition(const VPoint& position);

    bool GetCursorVisible() const;
    bool SetCursorVisible(bool visible);

    // In percent of a character's height.
    unsigned short GetCursorSize() const;
    bool SetCursorSize(unsigned short size);

    unsigned short GetColumnCount() const;
    unsigned short GetRowCount() const;
    bool SetColumnCount(unsigned short columns);
    bool SetRowCount(unsigned short rows);

    // What fits on the screen.
    unsigned short GetMaximumColumns() const;
    unsigned short GetMaximumRows() const;

    // --- Colours ---

    // Colours of which each component is 0, 128 or 255; others are refused.
    VColor GetForeColor() const { return fForeColor; }
    VColor GetBackColor() const { return fBackColor; }
    bool SetForeColor(const VColor& color);
    bool SetBackColor(const VColor& color);

    // --- Title, code page and input ---

    VString GetText() const;
    bool SetText(const VString& title);

    unsigned int GetCodePage() const;
    bool SetCodePage(unsigned int codePage);

    // Whether Read waits for a whole line, and whether typed characters are shown.
    bool GetLineInput() const;
    bool SetLineInput(bool on);
    bool GetEchoInput() const;
    bool SetEchoInput(bool on);

    // Has the standard streams, such as std::cout, use the console, or what they used before.
    bool RedirectSTDIO(bool attach);

private:
    VColor fBackColor;
    VColor fForeColor;
    bool fRedirected = false;
    int fSavedStreams[3] = {-1, -1, -1};
};

#pragma GCC visibility pop
