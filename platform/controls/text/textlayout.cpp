#include "textlayout.h"

#include <algorithm>
#include <climits>

namespace platform {
namespace {

int FindTab(const ParagraphLook& paragraph, int x) {
    const auto next = std::ranges::upper_bound(paragraph.tabs, x);
    if (next != paragraph.tabs.end())
        return *next;
    const int distance = std::max(paragraph.tabDistance, 1);
    return (x / distance + 1) * distance;
}

}  // namespace

// --- Breaking lines ---

// Pieces of long lines end where old ones did, so that those behind a change stay right.
bool TextLayout::Stops::EndsPiece(int place, int length) {
    constexpr int kShort = 250, kUsual = 1000;
    if (length < kShort)
        return false;
    return HasOneAt(place) ||
           (length >= kUsual && (next == end || next->start + shift - place > kUsual));
}

bool TextLayout::Stops::HasOneAt(int place) {
    while (next != end && next->start + shift < place)
        ++next;
    return next != end && next->start + shift == place;
}

// Finds the end of a piece and returns the beginning of the next one, which is negative behind the
// last one.
TextLayout::Piece TextLayout::Lay(Piece& piece, Stops& stops) const {
    auto after = [](int start, Begin begin) {
        Piece next{};
        next.start = start;
        next.begin = begin;
        return next;
    };
    const ParagraphLook& paragraph = fLooks.GetParagraphLook(piece.start);
    const int room = fWidth - paragraph.rightIndent;
    const std::string_view mask = fLooks.GetMask();
    int x = piece.begin == Begin::Paragraph ? paragraph.firstIndent : paragraph.indent;
    piece.width = piece.ascent = piece.descent = 0;
    piece.rest = -1;
    Piece broken{};  // as it is when it ends behind the last blank
    int blankEnd = -1;
    CharacterLook look{};
    for (int place = piece.start;;) {
        const bool isAtEnd = place >= fText.GetLength();
        if (place == piece.start || (place >= look.end && !isAtEnd)) {
            look = fLooks.GetLook(place);
            piece.ascent = std::max(piece.ascent, look.sizes->GetAscent() + look.raise);
            piece.descent = std::max(piece.descent, look.sizes->GetDescent() - look.raise);
        }
        if (isAtEnd) {
            piece.seen = place;
            return after(-1, Begin::Paragraph);
        }
        const int next = fText.GetNext(place);
        if (fText.IsLineEnd(place)) {
            piece.seen = next;
            return after(next, Begin::Paragraph);
        }
        const bool isBlank = fText.IsBlank(place);
        int& width = piece.rest < 0 ? piece.width : piece.rest;
        if (fText.Get()[place] == '\t' && mask.empty()) {
            const int distance = std::max(paragraph.tabDistance, 1);
            piece.rest = piece.rest < 0 ? 0 : (piece.rest / distance + 1) * distance;
            x = FindTab(paragraph, x);
        } else {
            const int wide = look.sizes->GetWidth(
                mask.empty() ? std::string_view(fText.Get()).substr(place, next - place) : mask);
            // Blanks may stand out; a word that is too long is broken within.
            if (fWraps && x + wide > room && !isBlank && place > piece.start) {
                if (blankEnd > piece.start)
                    piece = broken;
                piece.seen = next;
                return after(blankEnd > piece.start ? blankEnd : place, Begin::Line);
            }
            x += wide;
            width += wide;
        }
        const bool canBreak = fWraps && (isBlank || fText.IsWithoutBlanks(place));
        place = next;
        if (canBreak) {
            broken = piece;
            blankEnd = place;
        }
        if (!fWraps && place < fText.GetLength() && stops.EndsPiece(place, place - piece.start)) {
            piece.seen = place;
            return after(place, Begin::Middle);
        }
    }
}

// Lines get their numbers and heights.
void TextLayout::Number(size_t first) {
    while (fPieces[first].begin == Begin::Middle)
        --first;
    int line = fPieces[first].line, top = fPieces[first].top;
    for (size_t next; first < fPieces.size(); first = next, line++) {
        int ascent = 0, descent = 0;
        next = first;
        do {
            fPieces[next].line = line;
            fPieces[next].top = top;
            ascent = std::max(ascent, fPieces[next].ascent);
            descent = std::max(descent, fPieces[next].descent);
        } while (++next < fPieces.size() && fPieces[next].begin == Begin::Middle);
        top += ascent + descent;
    }
    fHeight = top;
}

void TextLayout::BreakAll(int width, bool wraps) {
    fWidth = width;
    fWraps = wraps;
    fPieces.assign(1, {});
    Follow({0, 1, fText.GetLength()});  // so that no old piece is right still
}

TextLayout::Lines TextLayout::Follow(const TextChange& change) {
    size_t first = FindPiece(change.start);
    while (first > 0 && fPieces[first - 1].seen >= change.start)
        --first;
    size_t next = first;
    while (next < fPieces.size() && fPieces[next].start < change.end)
        ++next;
    const int shift = change.length - (change.end - change.start);
    Stops stops{fPieces.data() + next, fPieces.data() + fPieces.size(), shift};
    std::vector<Piece> pieces;
    for (Piece piece = fPieces[first]; piece.start >= 0;) {
        const Piece following = Lay(piece, stops);
        pieces.push_back(piece);
        if (following.start >= change.GetEnd() && stops.HasOneAt(following.start) &&
            stops.next->begin == following.begin)
            break;
        if (following.start < 0)
            stops.next = stops.end;
        piece = following;
    }
    next = stops.next - fPieces.data();
    for (size_t i = next; i < fPieces.size(); i++) {
        fPieces[i].start += shift;
        fPieces[i].seen += shift;
    }
    const size_t kept = std::min(pieces.size(), next - first);
    std::copy_n(pieces.begin(), kept, fPieces.begin() + first);
    fPieces.erase(fPieces.begin() + first + kept, fPieces.begin() + next);
    fPieces.insert(fPieces.begin() + first + kept, pieces.begin() + kept, pieces.end());
    Number(first);
    return {fPieces[first].line, fPieces[first + pieces.size() - 1].line + 1};
}

// --- Lines ---

size_t TextLayout::FindPiece(int place) const {
    return std::ranges::upper_bound(fPieces, std::max(place, 0), {}, &Piece::start) -
           fPieces.begin() - 1;
}

size_t TextLayout::FindLine(int line) const {
    return std::ranges::lower_bound(fPieces, line, {}, &Piece::line) - fPieces.begin();
}

int TextLayout::GetLineEnd(int line) const {
    const size_t next = FindLine(line + 1);
    const int end = next < fPieces.size() ? fPieces[next].start : fText.GetLength();
    return end > GetLineStart(line) && fText.IsLineEnd(end - 1) ? fText.GetPrevious(end) : end;
}

bool TextLayout::BeginsParagraph(int line) const {
    return fPieces[FindLine(line)].begin == Begin::Paragraph;
}

bool TextLayout::EndsBrokenLine(int place, int line) const {
    return line + 1 < GetLineCount() && place == GetLineStart(line + 1) &&
           !BeginsParagraph(line + 1);
}

int TextLayout::GetAscent(int line) const {
    int ascent = 0;
    for (size_t i = FindLine(line); i < fPieces.size() && fPieces[i].line == line; i++)
        ascent = std::max(ascent, fPieces[i].ascent);
    return ascent;
}

int TextLayout::GetLineAt(int y) const {
    const auto next = std::ranges::upper_bound(fPieces, std::max(y, 0), {}, &Piece::top);
    return std::prev(next)->line;
}

// --- Places within lines ---

template <class Visit>
void TextLayout::Walk(int start, int end, int x, Visit visit) const {
    const ParagraphLook& paragraph = fLooks.GetParagraphLook(start);
    const std::string_view mask = fLooks.GetMask();
    CharacterLook look{};
    for (int place = start; place < end && !fText.IsLineEnd(place);) {
        if (place >= look.end || place == start)
            look = fLooks.GetLook(place);
        const int next = fText.GetNext(place);
        const int right = !mask.empty() ? x + look.sizes->GetWidth(mask)
                          : fText.Get()[place] == '\t'
                              ? FindTab(paragraph, x)
                              : x + look.sizes->GetWidth(
                                        std::string_view(fText.Get()).substr(place, next - place));
        if (!visit(place, x, right))
            return;
        x = right;
        place = next;
    }
}

// Where the next piece begins when this one begins at x.
int TextLayout::Pass(size_t index, int x) const {
    const Piece& piece = fPieces[index];
    if (piece.rest < 0)
        return x + piece.width;
    const ParagraphLook& paragraph = fLooks.GetParagraphLook(piece.start);
    if (paragraph.tabs.empty())
        return FindTab(paragraph, x + piece.width) + piece.rest;
    Walk(piece.start, fPieces[index + 1].start, x, [&](int, int, int right) {
        x = right;
        return true;
    });
    return x;
}

int TextLayout::FindStart(int line) const {
    const ParagraphLook& paragraph = fLooks.GetParagraphLook(GetLineStart(line));
    return BeginsParagraph(line) ? paragraph.firstIndent : paragraph.indent;
}

int TextLayout::FindX(int place, int line) const {
    size_t piece = FindLine(line);
    int x = FindStart(line);
    for (; piece + 1 < fPieces.size() && fPieces[piece + 1].line == line &&
           fPieces[piece + 1].start <= place;
         piece++)
        x = Pass(piece, x);
    Walk(fPieces[piece].start, place, x, [&](int, int, int right) {
        x = right;
        return true;
    });
    return x;
}

// Lines at the right leave room for the caret.
int TextLayout::GetShift(int line) const {
    const int start = GetLineStart(line);
    const ParagraphLook& paragraph = fLooks.GetParagraphLook(start);
    if (paragraph.alignment == Alignment::Left)
        return 0;
    int end = GetLineEnd(line);
    // Blanks where a line is broken stand out.
    if (line + 1 < GetLineCount() && !BeginsParagraph(line + 1))
        while (end > start && fText.IsBlank(end - 1))
            --end;
    const int rest = fWidth - paragraph.rightIndent - FindX(end, line);
    return rest <= 0 ? 0 : paragraph.alignment == Alignment::Right ? rest - 1 : rest / 2;
}

int TextLayout::GetPlaceAt(int line, int x) const {
    x -= GetShift(line);
    size_t piece = FindLine(line);
    int left = FindStart(line);
    for (; piece + 1 < fPieces.size() && fPieces[piece + 1].line == line; piece++) {
        const int right = Pass(piece, left);
        if (right > x)
            break;
        left = right;
    }
    // The blank at which a line is broken isn't seen.
    const int lineEnd = GetLineEnd(line);
    const bool hidesBlank = EndsBrokenLine(lineEnd, line) && fText.IsBlank(lineEnd - 1);
    const int end = hidesBlank ? fText.GetPrevious(lineEnd) : lineEnd;
    int found = end;
    Walk(fPieces[piece].start, end, left, [&](int place, int from, int to) {
        if (x >= from + (to - from + 1) / 2)
            return true;
        found = place;
        return false;
    });
    return found;
}

}  // namespace platform
