#include "edittext.h"

#include <array>
#include <cstring>

#include "kernel/text.h"
#include "winbase.h"
#include "winnls.h"
#include "winuser.h"

namespace platform {
namespace {

BYTE ByteOf(char c) {
    return static_cast<BYTE>(c);
}

bool HasPairs() {
    CPINFO page;
    return GetCPInfo(CP_ACP, &page) && page.MaxCharSize > 1;
}

// Letters and digits of the code page.
const std::array<bool, 256>& GetLetterBytes() {
    static const std::array<bool, 256> letters = [] {
        std::array<bool, 256> found{};
        const bool hasPairs = HasPairs();
        for (int i = 0; i < 256; i++) {
            const char character = static_cast<char>(i);
            char lower = character, upper = character;
            CharLowerBuff(&lower, 1);
            CharUpperBuff(&upper, 1);
            found[i] = lower != upper || (i >= '0' && i <= '9') || i == '_' || i >= 0xC0 ||
                       (hasPairs && i >= 0x80);
        }
        return found;
    }();
    return letters;
}

}  // namespace

EditText::EditText() : fHasPairs(HasPairs()), fIsUtf8(GetACP() == CP_UTF8) {}

void Passage::Replace(int start, int end, const Passage& other) {
    const bool wereLast = end == GetLength();
    text.replace(start, end - start, other.text);
    characters.Replace(start, end, other.GetLength(), other.characters, wereLast);
    paragraphs.Replace(start, end, other.GetLength(), other.paragraphs, wereLast);
}

Passage EditText::Cut(int start, int end) const {
    return {Get().substr(start, end - start), GetCharacters().Cut(start, end),
            GetParagraphs().Cut(start, end)};
}

// --- Changes ---

TextChange EditText::Put(int start, int end, const Passage& passage) {
    fPassage.Replace(start, end, passage);
    return {start, end, passage.GetLength()};
}

TextChange EditText::Replace(int start, int end, const Passage& passage) {
    ForgetSteps();
    return Put(start, end, passage);
}

// Whether the latest step takes in what is typed or deleted now.
bool EditText::Continue(int start, int end, const Passage& passage, By by) {
    if (by == By::Program || fSteps.empty() || fSteps.back().by != by)
        return false;
    Step& step = fSteps.back();
    if (by == By::Typing) {
        const int last = step.start + step.inserted.GetLength();
        const bool beginsWord = step.inserted.GetLength() && IsBlank(last - 1) &&
                                passage.text.find_first_not_of(" \t") != std::string::npos;
        if (start != end || start != last || beginsWord)
            return false;
        step.inserted.Replace(last - step.start, last - step.start, passage);
        return true;
    }
    // Backwards, or forwards.
    if (end != step.start && start != step.start)
        return false;
    const int place = end == step.start ? 0 : step.removed.GetLength();
    step.removed.Replace(place, place, Cut(start, end));
    step.inserted = passage;
    step.start = start;
    return true;
}

TextChange EditText::Edit(int start, int end, const Passage& passage, By by) {
    fSteps.resize(fNextStep);
    if (!Continue(start, end, passage, by))
        fSteps.push_back({start, Cut(start, end), passage, by});
    ForgetOldSteps();
    fNextStep = fSteps.size();
    return Put(start, end, passage);
}

TextChange EditText::Undo() {
    Step& step = fSteps[--fNextStep];
    step.by = By::Program;
    return Put(step.start, step.start + step.inserted.GetLength(), step.removed);
}

TextChange EditText::Redo() {
    const Step& step = fSteps[fNextStep++];
    return Put(step.start, step.start + step.removed.GetLength(), step.inserted);
}

// The latest one can always be undone.
void EditText::ForgetOldSteps() {
    constexpr size_t kMostSteps = 1000, kMostBytes = 50'000'000;
    size_t count = 0, bytes = 0;
    for (auto step = fSteps.rbegin(); step != fSteps.rend(); ++step, ++count) {
        bytes += step->removed.text.size() + step->inserted.text.size();
        if (count && (count == kMostSteps || bytes > kMostBytes))
            break;
    }
    fSteps.erase(fSteps.begin(), fSteps.end() - count);
}

void EditText::ForgetSteps() {
    fSteps.clear();
    fNextStep = 0;
}

// --- Characters ---

bool EditText::IsLineEnd(int place) const {
    return place >= 0 && place < GetLength() && (Get()[place] == '\n' || Get()[place] == '\r');
}

bool EditText::IsBlank(int place) const {
    return place >= 0 && place < GetLength() && (Get()[place] == ' ' || Get()[place] == '\t');
}

// Chinese and Japanese begin at U+3000.
bool EditText::IsWithoutBlanks(int place) const {
    const BYTE first = ByteOf(Get()[place]);
    return fIsUtf8 ? first > 0xE2 : fHasPairs && IsDBCSLeadByte(first);
}

int EditText::GetNext(int place) const {
    const std::string& text = Get();
    const int length = GetLength();
    if (place + 1 >= length)
        return length;
    if (fIsUtf8 && text[place] != '\r') {
        if (ByteOf(text[place]) < 0x80)
            return place + 1;
        std::string_view rest = std::string_view(text).substr(place);
        NextCharacter(rest);
        return length - static_cast<int>(rest.size());
    }
    const bool isPair = text[place] == '\r' ? text[place + 1] == '\n'
                                            : fHasPairs && IsDBCSLeadByte(ByteOf(text[place])) &&
                                                  !IsLineEnd(place + 1);
    return place + 1 + isPair;
}

// A byte is the second one of a character when the number of those before it that could be first
// ones, and nothing else, is odd.
int EditText::GetStartOf(int place) const {
    const std::string& text = Get();
    if (place <= 0 || place >= GetLength())
        return place;
    if (text[place] == '\n')
        return place - (text[place - 1] == '\r');
    if (!fHasPairs)
        return place;
    if (fIsUtf8) {
        int first = place;
        while (first > 0 && place - first < 3 && (text[first] & 0xC0) == 0x80)
            --first;
        return GetNext(first) > place ? first : place;
    }
    int first = place;
    while (first > 0 && IsDBCSLeadByte(ByteOf(text[first - 1])))
        --first;
    return place - (place - first) % 2 * !IsLineEnd(place);
}

int EditText::GetPrevious(int place) const {
    return place <= 0 ? 0 : GetStartOf(place - 1);
}

// --- Words and paragraphs ---

// What stands between digits belongs to their number or date, and an apostrophe to its word.
EditText::Kind EditText::GetKind(int place) const {
    const std::string& text = Get();
    const char character = text[place];
    if (IsLineEnd(place))
        return Kind::LineEnd;
    if (IsBlank(place))
        return Kind::Blank;
    const auto& letters = GetLetterBytes();
    if (fIsUtf8 && ByteOf(character) >= 0x80) {
        std::string_view rest = std::string_view(text).substr(place);
        return iswalnum_l(NextCharacter(rest), GetLetters()) ? Kind::Letter : Kind::Mark;
    }
    if (letters[ByteOf(character)])
        return Kind::Letter;
    if (place == 0 || place + 1 >= GetLength())
        return Kind::Mark;
    auto isDigit = [&](int at) { return text[at] >= '0' && text[at] <= '9'; };
    const bool isWithin =
        character == '\'' ? letters[ByteOf(text[place - 1])] && letters[ByteOf(text[place + 1])]
                          : std::string_view(".,:/-").find(character) != std::string_view::npos &&
                                isDigit(place - 1) && isDigit(place + 1);
    return isWithin ? Kind::Letter : Kind::Mark;
}

int EditText::GetNextWord(int place) const {
    const int length = GetLength();
    if (place >= length)
        return length;
    const Kind kind = GetKind(place);
    if (kind == Kind::LineEnd)
        return GetNext(place);
    while (place < length && GetKind(place) == kind)
        place = GetNext(place);
    while (IsBlank(place))
        ++place;
    return place;
}

int EditText::GetPreviousWord(int place) const {
    while (IsBlank(place - 1))
        --place;
    if (place <= 0)
        return 0;
    int previous = GetPrevious(place);
    const Kind kind = GetKind(previous);
    if (kind == Kind::LineEnd)
        return previous;
    while (place > 0 && GetKind(previous = GetPrevious(place)) == kind)
        place = previous;
    return place;
}

TextRange EditText::GetWordAt(int place) const {
    const int length = GetLength();
    if (IsLineEnd(place) || place >= length)
        return place > 0 && !IsLineEnd(GetPrevious(place)) ? GetWordAt(GetPrevious(place))
                                                           : TextRange{place, place};
    int start = place, end = place;
    const Kind kind = GetKind(place);
    for (int previous; start > 0 && GetKind(previous = GetPrevious(start)) == kind;)
        start = previous;
    while (end < length && GetKind(end) == kind)
        end = GetNext(end);
    return {start, end};
}

bool EditText::IsWordEdge(int place) const {
    return place <= 0 || place >= GetLength() || GetKind(GetPrevious(place)) != GetKind(place);
}

// Paragraphs may be very long, and single characters are searched for much faster than pairs.
int EditText::GetParagraphStart(int place) const {
    const char* text = Get().data();
    const char* start = text;
    for (char lineEnd : {'\n', '\r'})
        if (const void* found = memrchr(start, lineEnd, text + place - start))
            start = static_cast<const char*>(found) + 1;
    return static_cast<int>(start - text);
}

int EditText::GetParagraphEnd(int place) const {
    const std::string_view rest = std::string_view(Get()).substr(place);
    const size_t end = rest.substr(0, rest.find('\n')).find('\r');
    const size_t found = end == std::string_view::npos ? rest.find('\n') : end;
    return found == std::string_view::npos ? GetLength() : GetNext(place + static_cast<int>(found));
}

}  // namespace platform
