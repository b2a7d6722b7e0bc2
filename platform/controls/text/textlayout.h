// Where the characters of a text lie: its lines, as they are broken and shown. A change costs as
// much as the lines that it changes, however long the text and its lines are.
#pragma once

#include <memory>
#include <vector>

#include "edittext.h"
#include "fontsizes.h"

namespace platform {

// The colour that the parent chooses for the field.
constexpr COLORREF kFieldColor = 0xFFFFFFFF;

// How characters look from a place on.
struct CharacterLook {
    const FontSizes* sizes;
    HFONT font;
    COLORREF color;
    int raise;  // above the base line
    int end;    // where others begin
};

enum class Alignment { Left, Center, Right };

// How a paragraph lies. All is in pixels, from the left edge of the text.
struct ParagraphLook {
    Alignment alignment = Alignment::Left;
    int firstIndent = 0, indent = 0, rightIndent = 0;
    std::vector<int> tabs;  // beyond them come those at even distances
    int tabDistance = 8;
    int bullet = -1;  // where it is, if there is one
};

class TextLooks {
public:
    virtual ~TextLooks() = default;
    virtual CharacterLook GetLook(int place) const = 0;
    virtual const ParagraphLook& GetParagraphLook(int place) const = 0;
    // Shown for each character of a password; empty for other texts.
    virtual std::string_view GetMask() const { return {}; }
};

class TextLayout {
public:
    TextLayout(const EditText& text, const TextLooks& looks) : fText(text), fLooks(looks) {}

    // Breaks all lines anew, for a width.
    void BreakAll(int width, bool wraps);

    // Follows the text. Returns the lines that are new.
    struct Lines {
        int first, end;
    };
    Lines Follow(const TextChange& change);

    int GetLineCount() const { return fPieces.back().line + 1; }
    int GetLineOf(int place) const { return fPieces[FindPiece(place)].line; }
    // Behind the last line: the end of the text.
    int GetLineStart(int line) const {
        return line < GetLineCount() ? fPieces[FindLine(line)].start : fText.GetLength();
    }
    int GetLineEnd(int line) const;  // without the line end

    int GetTop(int line) const {
        return line < GetLineCount() ? fPieces[FindLine(line)].top : fHeight;
    }
    int GetHeight() const { return fHeight; }
    int GetAscent(int line) const;
    int GetLineAt(int y) const;

    // From the left edge of the text.
    int GetX(int place) const { return GetX(place, GetLineOf(place)); }
    // Within a line: where one is broken, its end is a place of the next one, too.
    int GetX(int place, int line) const { return FindX(place, line) + GetShift(line); }
    int GetRight(int line) const { return GetX(GetLineEnd(line), line); }
    int GetPlaceAt(int line, int x) const;  // the nearest one

    bool BeginsParagraph(int line) const;
    // Whether a place is where a line was broken, and so the beginning of the next one as well.
    bool EndsBrokenLine(int place, int line) const;

private:
    enum class Begin : char { Paragraph, Line, Middle };

    // A part of a line that is measured as one: mostly all of it. Lines that aren't wrapped may be
    // very long, and then have several.
    struct Piece {
        int start;
        Begin begin;
        int seen;   // how far the text was looked at to find where the piece ends
        int width;  // up to the first tabulator
        int rest;   // behind that one; -1 without any
        int ascent, descent;
        int line, top;
    };

    // Where the pieces of the text before a change began that are right still.
    struct Stops {
        const Piece* next;
        const Piece* end;
        int shift;
        bool HasOneAt(int place);
        bool EndsPiece(int place, int length);
    };

    size_t FindPiece(int place) const;
    size_t FindLine(int line) const;
    Piece Lay(Piece& piece, Stops& stops) const;
    void Number(size_t first);

    // Positions count as if all lines began at the left.
    template <class Visit>
    void Walk(int start, int end, int x, Visit visit) const;
    int Pass(size_t piece, int x) const;
    int FindStart(int line) const;
    int FindX(int place, int line) const;
    int GetShift(int line) const;

    const EditText& fText;
    const TextLooks& fLooks;
    std::vector<Piece> fPieces{Piece{}};
    int fHeight = 0;
    int fWidth = 0;
    bool fWraps = false;
};

}  // namespace platform
