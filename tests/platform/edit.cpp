// Fields for text: how a person edits in them, their messages, and what they tell their parent.
#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <string>
#include <vector>

#include "field.h"
#include "on-system.h"

using namespace testing_platform;

namespace {

using EditTest = FieldTest;

constexpr int kControl = VK_CONTROL, kShift = VK_SHIFT;

TEST_F(EditTest, KeysMoveSelectAndDelete) {
    Make(ES_MULTILINE, "It's 12.50, not 9:30!\r\n\r\nYes");
    const struct {
        Numbers keys;
        const char* expected;
    } steps[] = {
        {{VK_RIGHT}, "I|t's 12.50, not 9:30!\r\n\r\nYes"},
        {{kControl, VK_RIGHT}, "It's |12.50, not 9:30!\r\n\r\nYes"},
        {{kControl, kShift, VK_RIGHT}, "It's [12.50], not 9:30!\r\n\r\nYes"},
        {{VK_LEFT}, "It's |12.50, not 9:30!\r\n\r\nYes"},
        {{kShift, VK_END}, "It's [12.50, not 9:30!]\r\n\r\nYes"},
        {{VK_RIGHT}, "It's 12.50, not 9:30!|\r\n\r\nYes"},
        {{VK_RIGHT}, "It's 12.50, not 9:30!\r\n|\r\nYes"},
        {{VK_DOWN}, "It's 12.50, not 9:30!\r\n\r\n|Yes"},
        {{VK_UP}, "It's 12.50, not 9:30!\r\n|\r\nYes"},
        {{kControl, VK_LEFT}, "It's 12.50, not 9:30!|\r\n\r\nYes"},
        {{kControl, VK_LEFT}, "It's 12.50, not 9:30|!\r\n\r\nYes"},
        {{kControl, VK_BACK}, "It's 12.50, not |!\r\n\r\nYes"},
        {{VK_DELETE}, "It's 12.50, not |\r\n\r\nYes"},
        {{VK_DELETE}, "It's 12.50, not |\r\nYes"},
        {{VK_BACK}, "It's 12.50, not|\r\nYes"},
        {{kControl, VK_DELETE}, "It's 12.50, not|Yes"},
        {{kControl, VK_HOME}, "|It's 12.50, notYes"},
        {{kControl, VK_DELETE}, "|12.50, notYes"},
        {{kControl, 'A'}, "[12.50, notYes]"},
        {{VK_DELETE}, "|"},
        {{VK_BACK}, "|"},
    };
    for (auto& [keys, expected] : steps)
        EXPECT_EQ(Press(keys), expected);
}

TEST_F(EditTest, TheCaretKeepsItsColumnAndPagesScroll) {
    std::string text = "wide wide wide";
    for (int i = 0; i < 30; i++)
        text += i == 0 ? "\r\n" : "\r\nwide wide wide";
    Make(ES_MULTILINE | WS_VSCROLL, text, 300, 1 + 5 * 13);
    Press({VK_END});
    Press({VK_DOWN});
    Press({VK_DOWN});
    EXPECT_EQ(Send(EM_GETSEL), MAKELONG(32, 32)) << "through a shorter line";
    Press({VK_NEXT});
    EXPECT_EQ(Send(EM_GETFIRSTVISIBLELINE), 4);
    EXPECT_EQ(Send(EM_LINEFROMCHAR, -1), 6);
    Press({kControl, VK_END});
    EXPECT_EQ(Send(EM_GETFIRSTVISIBLELINE), 26);
    TurnWheel(2);
    MovePointer(50, 50);
    TurnWheel(1);
    Settle();
    EXPECT_LT(Send(EM_GETFIRSTVISIBLELINE), 26);
    TypeText("x");
    EXPECT_EQ(Send(EM_GETFIRSTVISIBLELINE), 26) << "who types sees it";
}

TEST_F(EditTest, ThePointerSelectsCharactersWordsAndParagraphs) {
    Make(ES_MULTILINE, "one two-three  four\r\nfive six");
    Click(At(5));
    Settle();
    EXPECT_EQ(Show(), "one t|wo-three  four\r\nfive six");
    PressKey(VK_SHIFT);
    Click(At(2));
    ReleaseKey(VK_SHIFT);
    Settle();
    EXPECT_EQ(Show(), "on[e t]wo-three  four\r\nfive six");
    Drag(At(9), At(6));
    Settle();
    EXPECT_EQ(Show(), "one tw[o-t]hree  four\r\nfive six");

    Sleep(GetDoubleClickTime() + 10);
    DoubleClick(At(9));
    Settle();
    EXPECT_EQ(Show(), "one two-[three]  four\r\nfive six");
    PressButton(VK_LBUTTON);
    ReleaseButton(VK_LBUTTON);
    Settle();
    EXPECT_EQ(Show(), "[one two-three  four\r\n]five six") << "the third click";

    // What was clicked on stays selected, wherever the pointer goes.
    Sleep(GetDoubleClickTime() + 10);
    Click(At(9));
    PressButton(VK_LBUTTON);
    MovePointer(At(5).x, At(5).y);
    Settle();
    EXPECT_EQ(Show(), "one [two-three]  four\r\nfive six");
    MovePointer(At(16).x, At(16).y);
    ReleaseButton(VK_LBUTTON);
    Settle();
    EXPECT_EQ(Show(), "one two-[three  four]\r\nfive six");
    EXPECT_FALSE(GetCapture());
}

TEST_F(EditTest, DraggingScrollsAsLongAsThePointerIsOutside) {
    std::string text;
    for (int i = 0; i < 40; i++)
        text += std::to_string(i) + "\r\n";
    Make(ES_MULTILINE, text, 300, 60);
    MovePointer(12, 20);
    PressButton(VK_LBUTTON);
    MovePointer(12, 200);
    for (int i = 0;
         i < 400 && Send(EM_LINEFROMCHAR, text.size()) != Send(EM_GETFIRSTVISIBLELINE) + 3; i++) {
        Settle();
        Sleep(5);
    }
    ReleaseButton(VK_LBUTTON);
    Settle();
    EXPECT_EQ(Show(), "[" + text + "]");
}

TEST_F(EditTest, StepsAreUndoneByWords) {
    Make(0, "old");
    Press({VK_END});
    TypeText(" new text");
    EXPECT_EQ(Press({kControl, 'Z'}), "old new |");
    EXPECT_EQ(Press({kControl, 'Z'}), "old |") << "the blank began this step";
    EXPECT_EQ(Press({kControl, 'Y'}), "old new |");
    Press({VK_BACK});
    Press({VK_BACK});
    EXPECT_EQ(Press({VK_BACK}), "old n|");
    EXPECT_EQ(Press({kControl, 'Y'}), "old n|") << "what is new can't be redone";
    EXPECT_EQ(Press({kControl, 'Z'}), "old new |");
    Press({kControl, 'A'});
    TypeText("x");
    EXPECT_TRUE(Send(EM_UNDO));
    EXPECT_EQ(Show(), "old new |");
    while (Send(EM_CANUNDO))
        Send(WM_UNDO);
    EXPECT_EQ(Show(), "old|");
    EXPECT_FALSE(Send(EM_UNDO));

    Send(EM_REPLACESEL, true, "er");
    EXPECT_TRUE(Send(EM_CANUNDO));
    Send(EM_REPLACESEL, false, "!");
    EXPECT_FALSE(Send(EM_CANUNDO));
}

TEST_F(EditTest, TellsItsParentOfEachChangeTwice) {
    Make(0, "text");
    const Numbers change{EN_UPDATE, EN_CHANGE};
    const struct {
        const char* name;
        std::function<void()> action;
        Numbers expected;
    } cases[] = {
        {"typing", [&] { TypeText("a"); }, change},
        {"setting", [&] { SetWindowText(edit, "abc"); }, change},
        {"selecting", [&] { Send(EM_SETSEL, 0, 2); }, {}},
        {"cutting", [&] { Send(WM_CUT); }, change},
        {"undoing", [&] { Send(EM_UNDO); }, change},
        {"replacing", [&] { Send(EM_REPLACESEL, true, "new"); }, change},
        {"pasting", [&] { Send(WM_PASTE); }, change},
        {"nothing selected", [&] { Send(WM_CLEAR); }, {}},
        {"limit",
         [&] {
             Send(EM_LIMITTEXT, 3);
             TypeText("x");
         },
         {EN_MAXTEXT}},
        {"leaving", [&] { SetFocus(parent); }, {EN_KILLFOCUS}},
        {"coming", [&] { SetFocus(edit); }, {EN_SETFOCUS}},
    };
    for (auto& [name, action, expected] : cases) {
        action();
        EXPECT_EQ(Take(), expected) << name;
    }
    for (int code : {EN_UPDATE, EN_CHANGE, EN_KILLFOCUS}) {
        Make(0, "text");
        whenTold = [&] {
            if (codes.back() == code)
                DestroyWindow(edit);
        };
        Type("x");
        Settle();
        SetFocus(parent);
        EXPECT_FALSE(IsWindow(edit)) << code;
        whenTold = nullptr;
    }
}

TEST_F(EditTest, TakesOnlyWhatItMay) {
    Make(ES_NUMBER, "1", 300, 20);
    const int beeps = CountBeeps();
    EXPECT_EQ(TypeText("2a"), "2|1");
    EXPECT_EQ(CountBeeps(), beeps + 1);
    Make(ES_UPPERCASE);
    EXPECT_EQ(TypeText("aé"), "AÉ|");
    Send(EM_REPLACESEL, true, "b\r\nc");
    EXPECT_EQ(Show(), "AÉB|") << "one line is all there is";

    // Half a pair is no character.
    Make(0, "ab");
    Press({VK_END});
    Type(u"c\xDC00"
         u"d");
    Settle();
    EXPECT_EQ(Show(), "abcd|");
    EXPECT_EQ(CountBeeps(), beeps + 2);
    ASSERT_TRUE(OpenClipboard(edit));
    EmptyClipboard();
    const HGLOBAL block = GlobalAlloc(GHND, 10);
    std::u16string(u"e\xDC00").copy(static_cast<char16_t*>(GlobalLock(block)), 2);
    GlobalUnlock(block);
    SetClipboardData(CF_UNICODETEXT, block);
    CloseClipboard();
    EXPECT_EQ(Press({kControl, 'V'}), "abcd|");
    EXPECT_EQ(CountBeeps(), beeps + 3);

    Send(EM_SETREADONLY, true);
    EXPECT_TRUE(GetWindowLong(edit, GWL_STYLE) & ES_READONLY);
    Press({kControl, 'A'});
    for (const Numbers& keys :
         {Numbers{VK_DELETE}, {VK_BACK}, {kControl, 'X'}, {kControl, 'V'}, {'A'}})
        EXPECT_EQ(Press(keys), "[abcd]");
    Send(EM_REPLACESEL, true, "new");
    EXPECT_EQ(Show(), "new|") << "the program may";

    // As much is pasted as there is room for.
    Make(0, "ab");
    Send(EM_LIMITTEXT, 4);
    EXPECT_EQ(Send(EM_GETLIMITTEXT), 4);
    EXPECT_EQ(Press({kControl, 'V'}), "ab|ab");
    EXPECT_EQ(Take(), (Numbers{EN_MAXTEXT, EN_UPDATE, EN_CHANGE}));
    SetWindowText(edit, "longer");
    EXPECT_EQ(Show(), "|longer");
    Send(EM_LIMITTEXT, 0);
    EXPECT_GT(Send(EM_GETLIMITTEXT), 0x10000);
}

TEST_F(EditTest, ItsFrameShowsWhetherItCanBeUsed) {
    Make(WS_BORDER, "text", 100, 21);
    SetFocus(parent);
    RECT place;
    GetWindowRect(edit, &place);
    const auto seeFrame = [&] {
        Settle();
        return GetSeenPixel({place.left, place.top});
    };
    const COLORREF usual = seeFrame();
    EnableWindow(edit, false);
    EXPECT_NE(seeFrame(), usual);
    EnableWindow(edit, true);
    EXPECT_EQ(seeFrame(), usual);
}

TEST_F(EditTest, PasswordsGiveNothingAway) {
    Make(ES_PASSWORD, "my secret word", 300, 20);
    EXPECT_EQ(Send(EM_GETPASSWORDCHAR), '*');
    EXPECT_EQ(LOWORD(Send(EM_POSFROMCHAR, 2)) - LOWORD(Send(EM_POSFROMCHAR, 0)),
              LOWORD(Send(EM_POSFROMCHAR, 5)) - LOWORD(Send(EM_POSFROMCHAR, 3)))
        << "all characters look the same";
    EXPECT_EQ(Press({kControl, VK_RIGHT}), "my secret word|");
    DoubleClick(At(4));
    Settle();
    EXPECT_EQ(Show(), "[my secret word]");
    EXPECT_FALSE(Send(WM_COPY));
    EXPECT_EQ(Press({kControl, 'X'}), "[my secret word]");
    const int stars = At(14).x - At(0).x;
    Send(EM_SETPASSWORDCHAR, u'東');
    EXPECT_EQ(Send(EM_GETPASSWORDCHAR), u'東');
    EXPECT_GT(At(14).x - At(0).x, stars);
    Send(EM_SETPASSWORDCHAR, 0);
    EXPECT_TRUE(Send(WM_COPY));
}

TEST_F(EditTest, AnswersForItsLines) {
    Make(ES_MULTILINE, "first\r\n\r\nthird line");
    const struct {
        int line, start, length;
        const char* text;
    } lines[] = {{0, 0, 5, "first"}, {1, 7, 0, ""}, {2, 9, 10, "third line"}, {3, -1, 0, ""}};
    EXPECT_EQ(Send(EM_GETLINECOUNT), 3);
    for (auto& [line, start, length, text] : lines) {
        EXPECT_EQ(Send(EM_LINEINDEX, line), start);
        char buffer[20] = "\x10";
        const LRESULT copied = Send(EM_GETLINE, line, buffer);
        EXPECT_EQ(std::string(buffer, copied), text);
        if (start < 0)
            continue;
        EXPECT_EQ(Send(EM_LINELENGTH, start), length);
        EXPECT_EQ(Send(EM_LINEFROMCHAR, start + length), line);
        const LRESULT place = Send(EM_POSFROMCHAR, start);
        EXPECT_EQ(Send(EM_CHARFROMPOS, 0, place), MAKELONG(start, line));
    }
    Send(EM_SETSEL, 2, 12);
    EXPECT_EQ(Send(EM_LINELENGTH, -1), 9) << "what isn't selected";
    EXPECT_EQ(Send(EM_LINEINDEX, -1), 9);
    EXPECT_EQ(Send(EM_CHARFROMPOS, 0, MAKELONG(5, 2000)), -1);
    EXPECT_EQ(Send(EM_POSFROMCHAR, 90), -1);
    Send(EM_SETSEL, 5, 900);
    EXPECT_EQ(Send(EM_GETSEL), MAKELONG(5, 19));
    Send(EM_SETSEL, -1);
    EXPECT_EQ(Show(), "first\r\n\r\nthird line|");
    Send(EM_SETSEL, 6, 6);
    EXPECT_EQ(Send(EM_GETSEL), MAKELONG(5, 5)) << "a line end is one character";

    Send(EM_SETMARGINS, EC_LEFTMARGIN | EC_RIGHTMARGIN, MAKELONG(20, 10));
    EXPECT_EQ(Send(EM_GETMARGINS), MAKELONG(20, 10));
    EXPECT_EQ(LOWORD(Send(EM_POSFROMCHAR, 0)), 20);
    Send(EM_SETMARGINS, EC_USEFONTINFO);
    EXPECT_EQ(Send(EM_GETMARGINS), MAKELONG(3, 3));
    const RECT area{30, 20, 200, 60};
    RECT got;
    Send(EM_SETRECT, 0, &area);
    Send(EM_GETRECT, 0, &got);
    EXPECT_TRUE(EqualRect(&got, &area));
    EXPECT_EQ(Send(EM_POSFROMCHAR, 0), MAKELONG(30, 20));
    Send(EM_SETRECT);
    const int stops[] = {40, 20};
    SetWindowText(edit, "\ta\tb\tc");
    Send(EM_SETTABSTOPS, 2, stops);
    const int first = LOWORD(Send(EM_POSFROMCHAR, 1)) - 3,
              second = LOWORD(Send(EM_POSFROMCHAR, 3)) - 3;
    EXPECT_EQ(second, 2 * first);
    EXPECT_GT(LOWORD(Send(EM_POSFROMCHAR, 5)) - 3, second);
}

TEST_F(EditTest, WrappedLinesBreakAtBlanks) {
    Make(ES_MULTILINE, "The quick brown fox jumps over the lazy dog.", 100);
    const int lines = static_cast<int>(Send(EM_GETLINECOUNT));
    ASSERT_GT(lines, 2);
    for (int i = 1; i < lines; i++)
        EXPECT_EQ(Show()[Send(EM_LINEINDEX, i)], ' ') << "the bar moves all by one";
    Send(EM_FMTLINES, true);
    EXPECT_EQ(GetWindowTextLength(edit), 44 + 3 * (lines - 1));
    char text[100];
    GetWindowText(edit, text, sizeof text);
    Send(EM_FMTLINES, false);
    SetWindowText(edit, text);
    EXPECT_EQ(Show(), "|The quick brown fox jumps over the lazy dog.");
    MoveWindow(edit, 10, 10, 400, 100, true);
    EXPECT_EQ(Send(EM_GETLINECOUNT), 1);
}

TEST_F(EditTest, WrappedLinesShowThatTheyAreSelected) {
    Make(ES_MULTILINE, "one two three four five six", 80, 100);
    ASSERT_GT(Send(EM_GETLINECOUNT), 1);
    Press({kControl, 'A'});
    const HDC dc = GetDC(edit);
    int marked = 0;
    for (int x = 0; x < 80; x++)
        marked += GetPixel(dc, x, 2) == GetSysColor(COLOR_HIGHLIGHT);
    ReleaseDC(edit, dc);
    EXPECT_GT(marked, 20);
}

TEST_F(EditTest, TheCaretIsAtBothEndsOfABrokenWord) {
    Make(ES_MULTILINE, std::string(40, 'w'), 100);
    const int next = static_cast<int>(Send(EM_LINEINDEX, 1));
    // It goes back to the start of the line that it is in.
    auto getLine = [&] { return Press({VK_HOME}).find('|'); };
    EXPECT_EQ(Press({VK_END}).find('|'), next);
    EXPECT_EQ(getLine(), 0);
    Press({VK_END});
    Press({VK_LEFT});
    Press({VK_RIGHT});
    EXPECT_EQ(getLine(), next) << "here the next line begins";
    Click({10 + 95, 10 + 5});
    EXPECT_EQ(getLine(), 0);
    Press({VK_END});
    PressKeys({VK_DOWN});
    EXPECT_EQ(getLine(), next);
    Press({VK_END});
    PressKeys({VK_SHIFT, VK_HOME});
    EXPECT_EQ(TypeText("a"), std::string(next, 'w') + "a|" + std::string(40 - 2 * next, 'w'));
}

TEST_F(EditTest, ItsOwnMenuEdits) {
    Make(0, "one two");
    auto choose = [&](const std::string& letter) {
        Click({20, 20}, VK_RBUTTON);
        Type(letter);
        Settle();
        return Show();
    };
    EXPECT_EQ(choose("a"), "[one two]");
    EXPECT_EQ(choose("t"), "|");
    EXPECT_EQ(choose("p"), "one two|");
    EXPECT_EQ(choose("u"), "|");
}

// Each field of a series has the text of its model, and lines as one that got the text at once.
TEST_F(EditTest, LinesFollowAnyEdit) {
    std::mt19937 random(7);
    auto upTo = [&](size_t most) { return static_cast<int>(random() % (most + 1)); };
    const std::string pieces[] = {"a",        "word ", "\r\n", "\t", "longer words, here ",
                                  "\r\n\r\n", " ",     "\n",   "",   std::string(700, 'x')};
    for (DWORD style : {DWORD{0}, ES_AUTOHSCROLL, ES_RIGHT}) {
        const HWND fresh = Make(ES_MULTILINE | style, "", 120);
        Make(ES_MULTILINE | style, "", 120);
        std::string model;
        for (int i = 0; i < 300; i++) {
            int start = upTo(model.size()), end = std::min<int>(start + upTo(40), model.size());
            if (i % 100 == 99)
                start = 0;
            Send(EM_SETSEL, start, end);
            Send(EM_GETSEL, reinterpret_cast<WPARAM>(&start), &end);
            const std::string& piece = pieces[upTo(std::size(pieces) - 1)];
            if (i % 10 == 0 && Send(EM_CANUNDO)) {
                Send(EM_UNDO);
                model = Show();
                model.erase(model.find('|'), 1);
            } else {
                Send(EM_REPLACESEL, true, piece.c_str());
                model.replace(start, end - start, piece);
            }
            std::string text = Show();
            text.erase(text.find('|'), 1);
            ASSERT_EQ(text, model);
            SetWindowText(fresh, model.c_str());
            for (int line = 0;; line++) {
                const LRESULT begin = Send(EM_LINEINDEX, line);
                ASSERT_EQ(begin, SendMessage(fresh, EM_LINEINDEX, line, 0)) << i;
                if (begin < 0)
                    break;
            }
            const int place = upTo(model.size());
            auto getX = [&](HWND window) {
                const LRESULT start = Send(EM_LINEINDEX, Send(EM_LINEFROMCHAR, place));
                return static_cast<WORD>(SendMessage(window, EM_POSFROMCHAR, place, 0) -
                                         SendMessage(window, EM_POSFROMCHAR, start, 0));
            };
            ASSERT_EQ(getX(edit), getX(fresh));
        }
    }
}

// A line as a person sees it: letters, and the two ends of what is selected.
struct Line {
    std::vector<std::string> letters;
    int anchor = 0, caret = 0;

    int GetStart() const { return std::min(anchor, caret); }
    int GetEnd() const { return std::max(anchor, caret); }
    int GetLength() const { return static_cast<int>(letters.size()); }
    std::string GetText(int end) const {
        return std::accumulate(letters.begin(), letters.begin() + end, std::string());
    }
    std::string Show() const {
        std::string text = GetText(GetLength());
        if (anchor == caret)
            return text.insert(GetText(caret).size(), "|");
        return text.insert(GetText(GetEnd()).size(), "]").insert(GetText(GetStart()).size(), "[");
    }
    void Replace(int start, int end, const std::vector<std::string>& inserted) {
        letters.erase(letters.begin() + start, letters.begin() + end);
        letters.insert(letters.begin() + start, inserted.begin(), inserted.end());
        anchor = caret = start + static_cast<int>(inserted.size());
    }
    void Move(int place, bool extends) {
        caret = std::clamp(place, 0, GetLength());
        anchor = extends ? anchor : caret;
    }
};

TEST_F(EditTest, AgreesWithAModelThroughRandomEdits) {
    constexpr int kLimit = 20;
    // The last two are no UTF-8, which older texts may have, and characters by themselves.
    const std::vector<std::string> alphabet = {"a",  " ",  "é",    "ł", "–",    "…",   "’",
                                               "東", "京", "🙂", "👍", "\xFC", "\xBD"};
    Make(0, "", 490);
    Send(EM_LIMITTEXT, kLimit, LIMIT_CHARACTERS);
    const HDC dc = GetDC(edit);
    std::mt19937 random(5);
    const auto pick = [&](int count) { return static_cast<int>(random() % count); };
    Line line;
    for (int step = 0; step < 3000 && !HasFailure(); step++) {
        SCOPED_TRACE(step);
        const int start = line.GetStart(), end = line.GetEnd();
        const bool isSelected = start < end, extends = pick(2);
        const std::string& letter = alphabet[pick(static_cast<int>(alphabet.size()))];
        const auto press = [&](int key) {
            PressKeys(extends ? Numbers{kShift, key} : Numbers{key});
        };
        switch (pick(10)) {
        case 0:
            press(VK_LEFT);
            line.Move(isSelected && !extends ? start : line.caret - 1, extends);
            break;
        case 1:
            press(VK_RIGHT);
            line.Move(isSelected && !extends ? end : line.caret + 1, extends);
            break;
        case 2:
            press(extends ? VK_HOME : VK_END);
            line.Move(extends ? 0 : line.GetLength(), extends);
            break;
        case 3:
            PressKeys({VK_BACK});
            line.Replace(isSelected ? start : std::max(start - 1, 0), end, {});
            break;
        case 4:
            PressKeys({VK_DELETE});
            line.Replace(start, isSelected ? end : std::min(end + 1, line.GetLength()), {});
            break;
        case 5: {
            // A place within a letter means the letter.
            line.anchor = pick(line.GetLength() + 1);
            line.caret = pick(line.GetLength() + 1);
            const auto within = [&](int place) {
                const bool isLast = place == line.GetLength();
                return line.GetText(place).size() +
                       (isLast ? 0 : pick(static_cast<int>(line.letters[place].size())));
            };
            const size_t anchor = within(line.anchor), caret = within(line.caret);
            Send(EM_SETSEL, anchor, static_cast<LPARAM>(caret));
            break;
        }
        case 6:
            Send(EM_REPLACESEL, true, (letter + letter).c_str());
            line.Replace(start, end, {letter, letter});
            break;
        default:
            Type(letter);
            if (line.GetLength() - (end - start) < kLimit)
                line.Replace(start, end, {letter});
        }
        Settle();
        ASSERT_EQ(Show(), line.Show());
        SIZE size{};
        const std::string before = line.GetText(line.caret);
        GetTextExtentPoint32(dc, before.data(), static_cast<int>(before.size()), &size);
        ASSERT_EQ(At(static_cast<int>(before.size())).x - At(0).x, size.cx) << before;
    }
    ReleaseDC(edit, dc);
}

TEST_F(EditTest, CharactersOfTwoBytesStayWhole) {
    ON_SYSTEM({.codePage = 932});
    // Second bytes may look like first ones, and like letters.
    const std::string ka = "\x83\x4A", so = "\x83\x5C", ei = "\x89\x70";
    Make(0);
    TypeText(ka + so + ei);
    EXPECT_EQ(Take().size(), 6) << "each is one change";
    EXPECT_EQ(Show(), ka + so + ei + "|");
    EXPECT_EQ(Press({VK_LEFT}), ka + so + "|" + ei);
    EXPECT_EQ(Press({VK_BACK}), ka + "|" + ei);
    EXPECT_EQ(Press({VK_DELETE}), ka + "|");
    Send(EM_SETSEL, 1, 1);
    EXPECT_EQ(Show(), "|" + ka);
    Click({At(0).x + 1, At(0).y});
    TypeText("a" + so);
    EXPECT_EQ(Show(), "a" + so + "|" + ka);
    Press({kControl, 'A'});
    Press({kControl, 'C'});
    Press({VK_END});
    Send(EM_LIMITTEXT, 7);
    EXPECT_EQ(Press({kControl, 'V'}), "a" + so + ka + "a|") << "half a character has no room";
    SetWindowText(edit, ("\x81\x81\x81\x81" + so).c_str());
    Press({VK_END});
    EXPECT_EQ(Press({VK_LEFT}), "\x81\x81\x81\x81|" + so);
}

}  // namespace
