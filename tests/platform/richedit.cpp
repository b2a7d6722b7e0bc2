// Fields for text with formats: what is set, typed, loaded and saved there.
#include <algorithm>
#include <cstring>
#include <random>

#include "commdlg.h"
#include "field.h"
#include "on-system.h"
#include "richedit.h"

using namespace testing_platform;

namespace {

struct RichEditTest : FieldTest {
    RichEditTest() : FieldTest("RICHEDIT") {
        Make(ES_MULTILINE);
        Send(EM_SETEVENTMASK, 0, ENM_CHANGE);
    }

    void Select(int start, int end) { Send(EM_SETSEL, start, end); }

    static CHARFORMAT Format(DWORD mask, DWORD effects = 0) {
        CHARFORMAT format{};
        format.cbSize = sizeof format;
        format.dwMask = mask;
        format.dwEffects = effects;
        return format;
    }
    bool Set(const CHARFORMAT& format, WPARAM scope = SCF_SELECTION) {
        return Send(EM_SETCHARFORMAT, scope, &format);
    }
    CHARFORMAT Get(WPARAM scope = SCF_SELECTION) const {
        CHARFORMAT format = Format(0);
        Send(EM_GETCHARFORMAT, scope, &format);
        return format;
    }
    bool Set(const PARAFORMAT& format) { return Send(EM_SETPARAFORMAT, 0, &format); }
    PARAFORMAT GetParagraph() const {
        PARAFORMAT format{};
        format.cbSize = sizeof format;
        Send(EM_GETPARAFORMAT, 0, &format);
        return format;
    }
    bool Align(WORD alignment) {
        PARAFORMAT format{};
        format.cbSize = sizeof format;
        format.dwMask = PFM_ALIGNMENT;
        format.wAlignment = alignment;
        return Set(format);
    }

    std::string GetText() const {
        std::string text = Show();
        std::erase_if(text, [](char c) { return c == '|' || c == '[' || c == ']'; });
        return text;
    }

    // The text with its formats: <b>, <i>, <u>, <s>, a height in points, a colour, a raise, a font
    // for other letters; paragraphs begin with their alignment, indents, tabulators and bullet.
    std::string Describe() {
        DWORD start = 0, end = 0;
        Send(EM_GETSEL, reinterpret_cast<WPARAM>(&start), &end);
        const std::string text = GetText();
        std::string result, latest;
        bool isFirst = true;
        for (size_t i = 0, next; i <= text.size(); i = next) {
            next = i + GetCharSize(i < text.size() ? text[i] : 0);
            if (isFirst) {
                Select(i, i);
                const PARAFORMAT format = GetParagraph();
                constexpr const char* kAlignments[] = {"", "", "right ", "center "};
                std::string look = kAlignments[format.wAlignment];
                const std::pair<const char*, LONG> numbers[] = {{"bullet", format.wNumbering},
                                                                {"start", format.dxStartIndent},
                                                                {"offset", format.dxOffset},
                                                                {"end", format.dxRightIndent}};
                for (auto& [name, number] : numbers)
                    if (number)
                        look += name + std::to_string(number) + " ";
                for (int tab = 0; tab < format.cTabCount; tab++)
                    look += "tab" + std::to_string(format.rgxTabs[tab]) + " ";
                if (!look.empty())
                    result += "{" + look.substr(0, look.size() - 1) + "}";
            }
            if (i == text.size())
                break;
            Select(i, next);
            const CHARFORMAT format = Get();
            std::string look;
            for (auto [effect, letter] : {std::pair(CFE_BOLD, 'b'),
                                          {CFE_ITALIC, 'i'},
                                          {CFE_UNDERLINE, 'u'},
                                          {CFE_STRIKEOUT, 's'}})
                if (format.dwEffects & effect)
                    look += letter;
            if (format.yHeight / 20 != 8)
                look += std::to_string(format.yHeight / 20);
            if (!(format.dwEffects & CFE_AUTOCOLOR))
                look += "#" + std::to_string(format.crTextColor);
            if (format.yOffset)
                look += "^" + std::to_string(format.yOffset);
            if (format.bCharSet > 1)
                look += "@" + std::to_string(format.bCharSet);
            const bool isLineEnd = text[i] == '\r' || text[i] == '\n';
            if (look != latest && !isLineEnd)
                result += "<" + (latest = look) + ">";
            isFirst = text[i] == '\n';
            result += text[i] == '\r' ? "/" : isFirst ? " " : text.substr(i, next - i);
        }
        Select(start, end);
        return result;
    }

    // --- Files ---

    struct File {
        std::string bytes;
        size_t place = 0;
        size_t failsAt = std::string::npos;
    };
    static DWORD Transfer(DWORD_PTR cookie, BYTE* buffer, LONG count, LONG* copied, bool isOut) {
        auto& file = *reinterpret_cast<File*>(cookie);
        if (file.place >= file.failsAt)
            return 5;
        *copied = count;
        if (isOut) {
            file.bytes.append(reinterpret_cast<char*>(buffer), count);
        } else {
            // Pieces of all sizes may come.
            *copied = static_cast<LONG>(
                std::min<size_t>({static_cast<size_t>(count), file.bytes.size() - file.place,
                                  file.place % 7 + 100}));
            file.bytes.copy(reinterpret_cast<char*>(buffer), *copied, file.place);
        }
        file.place += *copied;
        return 0;
    }
    LRESULT Load(File file, WPARAM kind, DWORD error = 0) {
        EDITSTREAM stream{reinterpret_cast<DWORD_PTR>(&file), 0,
                          [](DWORD_PTR cookie, BYTE* buffer, LONG count, LONG* copied) {
                              return Transfer(cookie, buffer, count, copied, false);
                          }};
        const LRESULT count = Send(EM_STREAMIN, kind, &stream);
        EXPECT_EQ(stream.dwError, error);
        return count;
    }
    std::string Save(WPARAM kind, size_t failsAt = std::string::npos, DWORD error = 0) {
        File file{"", 0, failsAt};
        EDITSTREAM stream{reinterpret_cast<DWORD_PTR>(&file), 0,
                          [](DWORD_PTR cookie, BYTE* buffer, LONG count, LONG* copied) {
                              return Transfer(cookie, buffer, count, copied, true);
                          }};
        const LRESULT count = Send(EM_STREAMOUT, kind, &stream);
        EXPECT_EQ(count, static_cast<LRESULT>(file.bytes.size()));
        EXPECT_EQ(stream.dwError, error);
        return file.bytes;
    }
};

TEST_F(RichEditTest, CharactersHaveFormats) {
    SetWindowText(edit, "one two three");
    Select(4, 7);
    Take();
    EXPECT_TRUE(Set(Format(CFM_BOLD, CFE_BOLD)));
    EXPECT_EQ(Take(), Numbers{EN_CHANGE});
    EXPECT_EQ(Describe(), "one <b>two<> three");
    Select(2, 9);
    EXPECT_FALSE(Get().dwMask & CFM_BOLD) << "some are, some aren't";
    EXPECT_TRUE(Get().dwMask & CFM_ITALIC);
    CHARFORMAT format = Format(CFM_COLOR | CFM_SIZE);
    format.yHeight = 240;
    format.crTextColor = 255;
    Set(format, SCF_SELECTION | SCF_WORD);
    EXPECT_EQ(Describe(), "<12#255>one <b12#255>two<12#255> three");
    Send(EM_UNDO);
    EXPECT_EQ(Describe(), "one <b>two<> three");

    // What is typed looks as what stands before it, or as was asked for.
    Select(7, 7);
    TypeText("!");
    Set(Format(CFM_BOLD | CFM_ITALIC, CFE_ITALIC));
    TypeText("ab");
    Select(0, 0);
    TypeText("x");
    EXPECT_EQ(Describe(), "xone <b>two!<i>ab<> three");
    Press({VK_CONTROL, 'A'});
    Press({VK_CONTROL, 'X'});
    EXPECT_EQ(GetText(), "");
    Press({VK_CONTROL, 'V'});
    EXPECT_EQ(Describe(), "xone <b>two!<i>ab<> three") << "the clipboard keeps formats";
    format = Format(CFM_FACE, 0);
    std::string(60, 'f').copy(format.szFaceName, 32);
    Set(format);
    EXPECT_EQ(std::string(Get().szFaceName), std::string(31, 'f'));

    // The standard holds where nothing else is said.
    SetWindowText(edit, "one two");
    Select(0, 3);
    Set(Format(CFM_BOLD, CFE_BOLD));
    Set(Format(CFM_UNDERLINE, CFE_UNDERLINE), SCF_DEFAULT);
    EXPECT_EQ(Describe(), "<bu>one<u> two");
    EXPECT_TRUE(Get(SCF_DEFAULT).dwEffects & CFE_UNDERLINE);

    // Protected text stays as it is.
    SetWindowText(edit, "keep this");
    Select(0, 4);
    Set(Format(CFM_PROTECTED, CFE_PROTECTED));
    Select(2, 6);
    const int beeps = CountBeeps();
    TypeText("x");
    Select(2, 2);
    TypeText("x");
    Press({VK_BACK});
    EXPECT_EQ(CountBeeps(), beeps + 2);
    Select(4, 4);
    TypeText("s");
    EXPECT_EQ(Press({VK_BACK}), "keep| this") << "what follows it is free";
}

TEST_F(RichEditTest, ParagraphsHaveOneFormatEach) {
    const std::string text = "left/ {center}middle/ {right}right/ ";
    auto make = [&] {
        SetWindowText(edit, "left\r\nmiddle\r\nright\r\n");
        Select(7, 8);
        Align(PFA_CENTER);
        Select(16, 16);
        Align(PFA_RIGHT);
        Select(21, 21);
        Align(PFA_LEFT);
    };
    const struct {
        const char* name;
        int start, end;
        const char* text;
        const char* expected;
    } cases[] = {
        {"joined", 4, 6, "", "leftmiddle/ {right}right/ "},
        {"whole one gone", 6, 14, "", "left/ {right}right/ "},
        {"across", 2, 16, "", "leght/ "},
        {"broken", 9, 9, "\r\n", "left/ {center}mid/ {center}dle/ {right}right/ "},
        {"at the end", 21, 21, "x\r\ny", "left/ {center}middle/ {right}right/ x/ y"},
        {"last one", 14, 21, "", "left/ {center}middle/ "},
        {"all", 0, 21, "new", "new"},
    };
    for (auto& [name, start, end, inserted, expected] : cases) {
        make();
        ASSERT_EQ(Describe(), text);
        Select(start, end);
        Send(EM_REPLACESEL, true, inserted);
        EXPECT_EQ(Describe(), expected) << name;
        Send(EM_UNDO);
        EXPECT_EQ(Describe(), text) << name;
    }

    PARAFORMAT format{};
    format.cbSize = sizeof format;
    format.dwMask = 0x3F;
    format.wNumbering = PFN_BULLET;
    format.wAlignment = PFA_LEFT;
    format.dxStartIndent = 720;
    format.dxOffset = 360;
    format.dxRightIndent = 100;
    format.cTabCount = 2;
    format.rgxTabs[0] = 1000;
    format.rgxTabs[1] = 2000;
    Select(0, 21);
    EXPECT_TRUE(Set(format));
    const PARAFORMAT got = GetParagraph();
    EXPECT_FALSE(std::memcmp(&got, &format, sizeof got));
    // 720 and 360 twips are 72 pixels; the field begins at 3.
    EXPECT_EQ(LOWORD(Send(EM_POSFROMCHAR, 0)), 75);
}

// As word processors write it.
const std::string kLetter =
    R"({\rtf1\ansi\ansicpg1252\deff1\uc1{\fonttbl{\f0\froman\fcharset0\fprq2 Times New Roman;}
{\f1\fswiss\fprq2\fcharset0{\*\panose 020b0604020202020204}Arial{\*\falt Helvetica};}{\f2\fnil\fcharset2 Symbol;}
{\f3\fswiss\fcharset161 Arial Greek;}}{\colortbl;\red255\green0\blue0;\red0\green0\blue255;}
{\stylesheet{\s0 Normal;}{\*\cs10 Default;}}{\info{\title Not this}}{\header \pard\plain Nor this\par}
{\*\generator Some;}\viewkind4\pard\plain\fs16 Dear {\b\cf1 Mr M\'fcller},\par
\pard\qc\fs32\i Order\i0\fs16\u8212-{\ul 12}\super 3\nosupersub\par
\pard{\pntext\f2\'B7\tab}{\*\pn\pnlvlblt\pnf2\pnindent0{\pntxtb\'B7}}\fi-360\li720 apples\par
{\pntext\f2\'B7\tab}pears\par
\pard{\listtext\pard\plain 1.\tab}\tx1000\tx2000 first\line second\par
\trowd\cellx100\cellx200\pard\intbl a\cell b\cell\row\pard
{\field{\*\fldinst{HYPERLINK "http://x"}}{\fldrslt{link}}} \{\\\} \f3\'e1\f1 \u937?\u-10179?\u-8704?
{\pict\wmetafile8 0123\bin4 }}}}}{\*\unknown{\b gone}}\strike end\strike0\par})";
const std::string kLetterText =
    "Dear <b#255>Mr Müller<>,/ {center}<i16>Order<>—<u>12<^50>3/ "
    "{bullet1 start360 offset360}<>apples/ {bullet1 start360 offset360}pears/ "
    "{tab1000 tab2000}1.\tfirst/ {tab1000 tab2000}second/ a\tb/ "
    "link {\\} αΩ😀<s>end";

TEST_F(RichEditTest, FilesOfOtherProgramsKeepTextAndFormats) {
    EXPECT_EQ(Load({kLetter}, SF_RTF), static_cast<LRESULT>(kLetter.size()));
    EXPECT_EQ(Describe(), kLetterText);
    Select(0, 4);
    Send(EM_REPLACESEL, true, "Hello");
    const std::string saved = Save(SF_RTF);
    EXPECT_NE(saved.find("\\u-10179?\\u-8704?"), std::string::npos);
    SetWindowText(edit, "");
    Load({saved}, SF_RTF);
    EXPECT_EQ(Describe(), "Hello" + kLetterText.substr(4));
    EXPECT_EQ(Save(SF_RTF), saved);

    SetWindowText(edit, "");
    EXPECT_EQ(Save(SF_TEXT), "");
    const std::string empty = Save(SF_RTF);
    EXPECT_NE(empty, "");
    EXPECT_GT(Load({empty}, SF_RTF), 0);
    EXPECT_EQ(GetText(), "");
    const std::string plain = "a\r\n\r\nb\n";
    EXPECT_EQ(Load({plain}, SF_TEXT), 7);
    EXPECT_EQ(Save(SF_TEXT), plain);
}

const std::string kJapanese =
    R"({\rtf1{\fonttbl{\f0\fcharset128 MS Mincho;}}\f0 a\'82\'a0\'83J\'82})";

TEST_F(RichEditTest, LettersOfOtherCodePagesAreRead) {
    Load({kJapanese}, SF_RTF);
    EXPECT_EQ(GetText(), "aあカ");
    const std::string saved = Save(SF_RTF);
    EXPECT_NE(saved.find("\\u12354?\\u12459?"), std::string::npos) << saved;

    std::string font =
        R"({\rtf1{\fonttbl{\f0\fcharset128 \'82\'6c\'82\'72 \'96\'be\'92\'a9;}}\f0 a})";
    for (int i = 0; i < 2; i++) {
        Load({font}, SF_RTF);
        EXPECT_STREQ(Get().szFaceName, "ＭＳ 明朝");
        font = Save(SF_RTF);
    }
    Load({"M\xFCller"}, SF_TEXT);
    EXPECT_EQ(GetText(), "Müller");
}

TEST_F(RichEditTest, LettersOfTwoBytesStayWhole) {
    ON_SYSTEM({.codePage = 932});
    for (int i = 0; i < 2; i++) {
        Load({i ? Save(SF_RTF) : kJapanese}, SF_RTF);
        EXPECT_EQ(GetText(), "a\x82\xA0\x83J");
    }
    Select(2, 3);
    char selected[10];
    EXPECT_EQ(Send(EM_GETSELTEXT, 0, selected), 2);
}

TEST_F(RichEditTest, WhatCannotBeReadChangesNothing) {
    SetWindowText(edit, "precious");
    Take();
    EXPECT_EQ(Load({kLetter, 0, 300}, SF_RTF, 5), 0);
    EXPECT_EQ(Load({"plain", 0, 0}, SF_TEXT, 5), 0);
    EXPECT_EQ(Load({"no such file"}, SF_RTF, ERROR_INVALID_DATA), 0);
    EXPECT_EQ(Take(), Numbers());
    EXPECT_EQ(Save(SF_TEXT), "precious");
    SetWindowText(edit, std::string(10000, 'x').c_str());
    EXPECT_EQ(Save(SF_TEXT, 5000, 5).size(), 8192);
}

TEST_F(RichEditTest, DamagedFilesDoNoHarm) {
    for (const std::string& file :
         {std::string("{\\rtf1 a") + std::string(200000, '{') + "b" + std::string(200000, '}') +
              "c",
          std::string("{\\rtf1\\fs99999999999999\\li-2147483649\\u99999999\\bin9999999999 x"),
          std::string("{\\rtf1{\\fonttbl\\f-1\\f2147483648;;;}\\f-1\\cf-5\\cf99\\deff7 x\\'"),
          std::string("{\\rtf1\\pard\\li31000\\ri31000 wide wide"), std::string("{\\rtf1\\'8")}) {
        EXPECT_GT(Load({file}, SF_RTF), 0);
        Settle();
        Load({Save(SF_RTF)}, SF_RTF);
    }
    std::mt19937 random(1);
    auto upTo = [&](size_t most) { return random() % (most + 1); };
    for (int i = 0; i < 1000; i++) {
        std::string file = kLetter;
        for (size_t damages = upTo(5); damages + 1 > 0; damages--) {
            const size_t place = 5 + upTo(file.size() - 5), length = upTo(20);
            switch (upTo(4)) {
            case 0: file.resize(place); break;
            case 1: file.erase(place, length); break;
            case 2: file.insert(place, file.substr(5 + upTo(file.size() - 5), length)); break;
            case 3: file.insert(place, length, "{}\\0-'*"[upTo(6)]); break;
            default:
                if (place < file.size())
                    file[place] = static_cast<char>(random());
            }
        }
        ASSERT_GT(Load({file}, SF_RTF), 0);
        const std::string text = GetText(), saved = Save(SF_RTF);
        Load({saved}, SF_RTF);
        ASSERT_EQ(GetText(), text) << file << saved;
    }
}

// Any series of edits does with the text and its formats what it does with a model: a string, and
// whether each of its characters is bold.
TEST_F(RichEditTest, FormatsFollowAnyEdit) {
    std::mt19937 random(3);
    auto upTo = [&](size_t most) { return static_cast<int>(random() % (most + 1)); };
    std::string text, bold;
    std::vector<std::pair<std::string, std::string>> steps;
    for (int i = 0; i < 600; i++) {
        const int start = upTo(text.size()), end = std::min<int>(start + upTo(6), text.size());
        Select(start, end);
        if (i % 7 == 6 && !steps.empty()) {
            Send(EM_UNDO);
            std::tie(text, bold) = steps.back();
            steps.pop_back();
        } else if (i % 3 == 2 && start < end) {
            steps.emplace_back(text, bold);
            const bool on = upTo(1);
            Set(Format(CFM_BOLD, on ? CFE_BOLD : 0));
            bold.replace(start, end - start, end - start, on ? 'b' : '.');
        } else {
            steps.emplace_back(text, bold);
            // Deleting all of a text leaves its look behind, which the model doesn't know.
            const int least = end - start == static_cast<int>(text.size());
            const std::string inserted(least + upTo(4), static_cast<char>('a' + i % 26));
            const int like = start < end ? start : std::max(start - 1, 0);
            const char look = bold.empty() ? '.' : bold[like];
            Send(EM_REPLACESEL, true, inserted.c_str());
            text.replace(start, end - start, inserted);
            bold.replace(start, end - start, inserted.size(), look);
        }
        ASSERT_EQ(GetText(), text);
        if (i % 10 == 0)
            for (int at = 0; at < static_cast<int>(text.size()); at++) {
                Select(at, at + 1);
                ASSERT_EQ(Get().dwEffects & CFE_BOLD ? 'b' : '.', bold[at]) << i << " " << at;
            }
    }
}

TEST_F(RichEditTest, FindsText) {
    SetWindowText(edit, "Order orders, ORDER");
    const struct {
        const char* text;
        WPARAM flags;
        int start, end, expected;
    } cases[] = {{"order", 0, 0, -1, 0},
                 {"order", FR_MATCHCASE, 0, -1, 6},
                 {"order", FR_WHOLEWORD, 1, -1, 14},
                 {"order", FR_WHOLEWORD, 1, 18, -1},
                 {"order", FR_MATCHCASE | FR_WHOLEWORD, 0, -1, -1},
                 {"", 0, 0, -1, -1},
                 {"orders, order!", 0, 0, -1, -1}};
    for (auto& [text, flags, start, end, expected] : cases) {
        const FINDTEXT find{{start, end}, text};
        EXPECT_EQ(Send(EM_FINDTEXT, flags, &find), expected) << text;
    }
    Select(6, 12);
    char selected[7];
    EXPECT_EQ(Send(EM_GETSELTEXT, 0, selected), 6);
    EXPECT_STREQ(selected, "orders");

    // Places are told in both ways.
    POINT point{};
    Send(EM_POSFROMCHAR, reinterpret_cast<WPARAM>(&point), 6);
    EXPECT_EQ(Send(EM_POSFROMCHAR, 6), MAKELONG(point.x, point.y));
    EXPECT_EQ(Send(EM_CHARFROMPOS, 0, &point), 6);
    point.x = -5;
    EXPECT_EQ(Send(EM_CHARFROMPOS, 0, &point), -1);
}

TEST_F(RichEditTest, TellsWhatItIsAskedFor) {
    TypeText("a");
    EXPECT_EQ(Take(), Numbers{EN_CHANGE});
    EXPECT_EQ(Send(EM_SETEVENTMASK, 0, 0l), ENM_CHANGE);
    TypeText("a");
    EXPECT_EQ(Take(), Numbers());

    Send(EM_SETEVENTMASK, 0, ENM_SELCHANGE | ENM_KEYEVENTS);
    static std::vector<UINT> told;
    static bool refuses;
    SetWindowLong(parent, GWL_WNDPROC,
                  reinterpret_cast<LONG_PTR>(
                      +[](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
                          if (message != WM_NOTIFY)
                              return DefWindowProc(window, message, wParam, lParam);
                          told.push_back(reinterpret_cast<const NMHDR*>(lParam)->code);
                          return refuses;
                      }));
    Select(0, 1);
    EXPECT_EQ(std::exchange(told, {}), std::vector<UINT>{EN_SELCHANGE});
    refuses = true;
    EXPECT_EQ(TypeText("x"), "[a]a");
    SetWindowLong(parent, GWL_WNDPROC, reinterpret_cast<LONG_PTR>(FieldTest::Handle));

    EXPECT_EQ(Send(EM_SETBKGNDCOLOR, 0, RGB(1, 2, 3)),
              static_cast<LRESULT>(GetSysColor(COLOR_WINDOW)));
    Settle();
    const HDC dc = GetDC(edit);
    EXPECT_EQ(GetPixel(dc, 200, 50), RGB(1, 2, 3));
    ReleaseDC(edit, dc);
    EXPECT_EQ(Send(EM_SETBKGNDCOLOR, 1), RGB(1, 2, 3));
}

}  // namespace
