#include "controls/edittext.h"

#include <algorithm>

#include "winnls.h"

namespace platform {
namespace {

bool IsBlank(char c) {
    return c == ' ' || c == '\t' || c == '\r' || c == '\n';
}

}  // namespace

void EditText::SetMeasure(Measure measure, int tabDistance, int lineWidth) {
    fMeasure = std::move(measure);
    fTabDistance = std::max(tabDistance, 1);
    fLineWidth = lineWidth;
    fLines = BreakLines(0, GetLength());
}

bool EditText::IsLineEnd(int place) const {
    return place < GetLength() && (fText[place] == '\n' || fText[place] == '\r');
}

int EditText::GetNext(int place) const {
    if (place >= GetLength())
        return GetLength();
    const bool isPair = fText[place] == '\r' ? place + 1 < GetLength() && fText[place + 1] == '\n'
                                             : IsDBCSLeadByte(static_cast<BYTE>(fText[place])) &&
                                                   place + 1 < GetLength();
    return place + 1 + isPair;
}

// Where a character begins can only be told from the front, so the search starts at the line.
int EditText::GetPrevious(int place) const {
    if (place <= 0)
        return 0;
    int line = GetLineOf(place);
    if (fLines[line] == place && line > 0)
        --line;
    int previous = fLines[line];
    for (int next = previous; next < place; next = GetNext(next))
        previous = next;
    return previous;
}

int EditText::GetNextWord(int place) const {
    while (place < GetLength() && !IsBlank(fText[place]))
        place = GetNext(place);
    while (place < GetLength() && IsBlank(fText[place]))
        place = GetNext(place);
    return place;
}

int EditText::GetPreviousWord(int place) const {
    while (place > 0 && IsBlank(fText[GetPrevious(place)]))
        place = GetPrevious(place);
    while (place > 0 && !IsBlank(fText[GetPrevious(place)]))
        place = GetPrevious(place);
    return place;
}

int EditText::WidthOf(int place, int next, int x) const {
    if (fText[place] == '\t')
        return fTabDistance - x % fTabDistance;
    return fMeasure(std::string_view(fText).substr(place, next - place));
}

// The beginnings of the lines between two places, of which the first begins one.
std::vector<int> EditText::BreakLines(int start, int end) const {
    std::vector<int> lines{start};
    int x = 0, blank = -1;  // where the line can be broken
    for (int place = start; place < end;) {
        const int next = GetNext(place);
        if (IsLineEnd(place)) {
            lines.push_back(next);
            x = 0;
            blank = -1;
            place = next;
            continue;
        }
        x += WidthOf(place, next, x);
        // Blanks may stand out; a word that is too long is broken within.
        if (fLineWidth && x > fLineWidth && !IsBlank(fText[place]) && place > lines.back()) {
            const int broken = blank > lines.back() ? blank : place;
            lines.push_back(broken);
            x = 0;
            blank = -1;
            place = broken;
            continue;
        }
        if (IsBlank(fText[place]))
            blank = next;
        place = next;
    }
    return lines;
}

void EditText::Replace(int start, int end, std::string_view text) {
    const int change = static_cast<int>(text.size()) - (end - start);
    // Only paragraphs that the change touches are broken anew.
    int first = GetLineOf(start);
    while (first > 0 && !IsLineEnd(fLines[first] - 1))
        --first;
    int last = GetLineOf(end);
    do
        ++last;
    while (last < GetLineCount() && !IsLineEnd(fLines[last] - 1));

    fText.replace(start, end - start, text);
    for (size_t i = last; i < fLines.size(); i++)
        fLines[i] += change;
    const bool isLast = last == GetLineCount();
    std::vector<int> lines = BreakLines(fLines[first], isLast ? GetLength() : fLines[last]);
    // The line after the last break is the one that follows already.
    if (!isLast)
        lines.pop_back();
    fLines.erase(fLines.begin() + first, fLines.begin() + last);
    fLines.insert(fLines.begin() + first, lines.begin(), lines.end());
}

void EditText::Edit(int start, int end, std::string_view text, bool isTyped) {
    fSteps.resize(fNextStep);
    const bool continues =
        isTyped && start == end && !fSteps.empty() && fSteps.back().isTyped &&
        fSteps.back().start + static_cast<int>(fSteps.back().inserted.size()) == start;
    if (continues)
        fSteps.back().inserted += text;
    else
        fSteps.push_back({start, fText.substr(start, end - start), std::string(text), isTyped});
    fNextStep = fSteps.size();
    Replace(start, end, text);
}

int EditText::Undo() {
    Step& step = fSteps[--fNextStep];
    step.isTyped = false;
    Replace(step.start, step.start + static_cast<int>(step.inserted.size()), step.removed);
    return step.start + static_cast<int>(step.removed.size());
}

int EditText::Redo() {
    const Step& step = fSteps[fNextStep++];
    Replace(step.start, step.start + static_cast<int>(step.removed.size()), step.inserted);
    return step.start + static_cast<int>(step.inserted.size());
}

void EditText::ForgetSteps() {
    fSteps.clear();
    fNextStep = 0;
}

int EditText::GetLineOf(int place) const {
    return static_cast<int>(std::ranges::upper_bound(fLines, place) - fLines.begin()) - 1;
}

int EditText::GetLineEnd(int line) const {
    int end = line + 1 < GetLineCount() ? fLines[line + 1] : GetLength();
    if (end > fLines[line] && fText[end - 1] == '\n')
        --end;
    if (end > fLines[line] && fText[end - 1] == '\r')
        --end;
    return end;
}

int EditText::GetX(int place) const {
    int x = 0;
    for (int each = fLines[GetLineOf(place)]; each < place;) {
        const int next = GetNext(each);
        if (!IsLineEnd(each))
            x += WidthOf(each, next, x);
        each = next;
    }
    return x;
}

int EditText::GetPlaceAt(int line, int x) const {
    int place = fLines[line], left = 0;
    // Behind the last character of a broken line the next one begins.
    const bool isBroken = line + 1 < GetLineCount() && GetLineEnd(line) == fLines[line + 1];
    const int end = isBroken ? GetPrevious(GetLineEnd(line)) : GetLineEnd(line);
    while (place < end) {
        const int next = GetNext(place), width = WidthOf(place, next, left);
        if (x < left + (width + 1) / 2)
            break;
        left += width;
        place = next;
    }
    return place;
}

}  // namespace platform
