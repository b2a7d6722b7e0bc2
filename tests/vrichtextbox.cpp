/*
 * Drives a rich text box in a real window and checks what comes back from it. The fixture puts the
 * box on a form for every test; the tests then set formats, text, files, menus or a data source
 * and read the result through the box. Simulated clicks and typing take effect only once
 * HandleMessages has run, so it comes before the checks that depend on them. Many checks rest on
 * the current selection, which the fixture's own helper moves.
 */
#include "vrichtextbox.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sys/resource.h>

#include "events.h"
#include "memorysource.h"
#include "richedit.h"
#include "shown.h"
#include "testing.h"
#include "vbuffer.h"
#include "vform.h"
#include "vmenu.h"
#include "vwindowevent.h"

// Compares field by field, so a new field has to be added here or the round trip test will not
// notice it. It stands outside the unnamed namespace because googletest's templates find it by the
// namespace of its arguments.
static bool operator==(const VCharacterFormat& a, const VCharacterFormat& b) {
    return a.autoColor == b.autoColor && a.bold == b.bold && a.italic == b.italic &&
           a.strikeOut == b.strikeOut && a.underline == b.underline &&
           a.isProtected == b.isProtected && a.height == b.height && a.offset == b.offset &&
           a.color == b.color && a.characterSet == b.characterSet && a.pitch == b.pitch &&
           a.family == b.family && a.faceName == b.faceName;
}

namespace {

using Type = VCharacterFormatType;

struct VRichTextBoxTest : testing::Test {
    VRichTextBoxTest() {
        EXPECT_TRUE(form.Create(nullptr, VRect(100, 80, 400, 300), "form"));
        EXPECT_TRUE(box.Create(&form, VRect(10, 10, 300, 200)));
        HandleMessages();
    }

    // Leaves the range selected. Callers use that to change the same text next, and must select
    // again if they need another range.
    VCharacterFormat FormatAt(int start, int end) {
        box.SetEditSelection(VRange(start, end));
        return box.GetCharacterFormat(Type::Selection);
    }

    // Declared before the box, so it is destroyed after the child that sits on it.
    VForm form;
    VRichTextBox box;
};

TEST_F(VRichTextBoxTest, FormatsComeBackAsTheyWereSet) {
    box.SetText("one two");
    VCharacterFormat format(VFont("12.Courier New.Bold.Underline"), false, false, 60);
    EXPECT_EQ(format.color, VColorValue::Black);
    format.color.SetRGB(200, 30, 30);
    format.italic = true;
    for (const int set : {0, 1, 2, 128, 255}) {
        format.characterSet = set;
        box.SetEditSelection(VRange(0, 3));
        EXPECT_TRUE(box.SetCharacterFormat(format, Type::Selection));
        EXPECT_EQ(box.GetCharacterFormat(Type::Selection), format) << set;
    }
    EXPECT_EQ(format.GetFont().GetPointSize(), 12);
    EXPECT_TRUE(format.GetFont().GetBold());
    EXPECT_FALSE(FormatAt(4, 7).bold);
    EXPECT_FALSE(box.GetCharacterFormat(Type::Word).bold) << "this is the default one";

    format.faceName = VString(std::string(60, 'x').c_str());
    // An empty selection inside "two", which covers 4 to 7. Formatting by word has to reach the
    // whole word from there, and CFM_FACE lets nothing but the face through.
    box.SetEditSelection(VRange(5, 5));
    EXPECT_TRUE(box.SetCharacterFormat(format, Type::Word, CFM_FACE));
    // A face name has room for 32 characters with its terminator, so 31 of the 60 are left.
    EXPECT_EQ(FormatAt(4, 7).faceName.GetLength(), 31u);
    // What says nothing changes nothing.
    box.SetCharacterFormat(VCharacterFormat(), Type::Selection);
    // Heights are in twips, twenty to a point. The format held 12 points, or 240, but only its
    // face was applied, so the word keeps its 8 points.
    EXPECT_EQ(FormatAt(4, 7).height, 160);
    EXPECT_TRUE(FormatAt(4, 7).autoColor);

    VParagraphFormat paragraph;
    paragraph.alignment = VParagraphAlignment::Center;
    paragraph.startIndent = 0.5;
    // Indents are in inches and the control stores twips, 1440 to the inch. A whole number of
    // twips can come back exactly equal.
    paragraph.offset = 1000 / 1440.f;
    paragraph.bullet = true;
    // More than the 32 tab stops a paragraph can hold. The surplus is dropped from the end, so the
    // last one kept is 100 * 32 = 3200.
    paragraph.tabStops.SetCount(40);
    for (int i = 0; i < 40; i++)
        paragraph.tabStops[i] = 100 * (i + 1);
    EXPECT_TRUE(box.SetParagraphFormat(paragraph));
    const VParagraphFormat got = box.GetParagraphFormat();
    EXPECT_EQ(got.alignment, paragraph.alignment);
    EXPECT_EQ(got.startIndent, paragraph.startIndent);
    EXPECT_EQ(got.offset, paragraph.offset);
    EXPECT_TRUE(got.bullet);
    EXPECT_EQ(got.tabStops.GetCount(), 32);
    EXPECT_EQ(got.tabStops[31], 3200);
}

TEST_F(VRichTextBoxTest, ColorsAndFontAreForAllThatHasNoneItself) {
    box.SetText("one two");
    box.SetForeColor(VColorValue::Red);
    EXPECT_EQ(FormatAt(0, 3).color.GetRGB(), VColor(VColorValue::Red).GetRGB());
    box.SetFont(VFont("14.Arial"));
    // 14 points * 20 = 280 twips.
    EXPECT_EQ(FormatAt(0, 3).height, 280);
    EXPECT_FALSE(FormatAt(0, 3).autoColor) << "a font has no colour";
    box.SetForeColor(VColorValue::None);
    EXPECT_TRUE(FormatAt(0, 3).autoColor);
    box.SetBackColor(VColorValue::Yellow);
    EXPECT_EQ(ColorAt(box, 250, 150), VColor(VColorValue::Yellow).GetRGB());
    box.SetBackColor(VColorValue::None);
    EXPECT_EQ(ColorAt(box, 250, 150), GetSysColor(COLOR_WINDOW));
}

TEST_F(VRichTextBoxTest, ANewWindowHasTheSameContents) {
    box.SetText("one two\r\nthree");
    VCharacterFormat format = FormatAt(4, 7);
    format.bold = true;
    box.SetCharacterFormat(format, Type::Selection);
    box.SetTextLimit(200000);
    box.SetEditSelection(VRange(2, 9));
    box.SetModified(true);
    int changes = 0;
    Events events;
    // Counts without claiming the event: the result stays false until the count passes 100.
    events.On(box, ChangeEvent, [&](auto&) { return ++changes > 100; });
    ASSERT_TRUE(box.ChangeStyle(WS_VSCROLL, true, true));
    EXPECT_EQ(box.GetText(), "one two\r\nthree");
    EXPECT_EQ(box.GetEditSelection().max, 9);
    EXPECT_TRUE(box.GetModified());
    EXPECT_EQ(box.GetTextLimit(), 200000u);
    EXPECT_FALSE(FormatAt(0, 3).bold);
    EXPECT_TRUE(FormatAt(4, 7).bold);
    // Forgets whatever the style change raised. One insertion must then count exactly once, which
    // shows that the handler is still connected and not connected twice.
    changes = 0;
    box.InsertText("!");
    EXPECT_EQ(changes, 1);
}

TEST_F(VRichTextBoxTest, FindsAndTellsText) {
    box.SetText("Order orders");
    EXPECT_EQ(box.FindText("order"), 0);
    // Matching case skips "Order" and finds the start of "orders" at 6. Asking for whole words as
    // well leaves nothing, as an "s" follows.
    EXPECT_EQ(box.FindText("order", true), 6);
    EXPECT_EQ(box.FindText("order", true, true), -1);
    // The only match starting after 1 runs from 6 to 11, past the end of the range at 8.
    EXPECT_EQ(box.FindText("order", false, false, 1, 8), -1);
    box.SetEditSelection(VRange(6, 12));
    EXPECT_EQ(box.GetSelectedText(), "orders");
    VPoint place, same;
    int character = 0, line = 0;
    // The position from the box's own method must agree with the inherited one, and then lead back
    // to character 6.
    box.CharacterPosition(place, 6);
    box.VTextBox::CharacterPosition(same, 6);
    EXPECT_EQ(place, same);
    EXPECT_TRUE(box.CharacterIndex(place, character, line, true));
    EXPECT_TRUE(box.CharacterIndex(place, character, true));
    EXPECT_EQ(character, 6);
    EXPECT_FALSE(box.CharacterIndex(VPoint(-1, 5), character));
}

TEST_F(VRichTextBoxTest, FailedFilesDestroyNothing) {
    VBuffer buffer;
    // The second argument chooses plain text, which is empty here and so not saved. RTF has its
    // markup even for an empty document, so the next save succeeds.
    EXPECT_FALSE(box.Save(buffer, true)) << "there is nothing";
    EXPECT_TRUE(buffer.GetNull());
    EXPECT_TRUE(box.Save(buffer));
    EXPECT_TRUE(box.Load(buffer));

    const std::string folder = std::string(getenv("HOME")) + "/letters/";
    std::filesystem::create_directory(folder);
    const std::string letter = folder + "letter.rtf", link = folder + "link.rtf";
    const char* const path = letter.c_str();
    box.SetText("first");
    EXPECT_TRUE(box.Save(path));
    box.SetText("second");
    EXPECT_FALSE(box.Load((folder + "missing.rtf").c_str()));
    EXPECT_FALSE(box.Load(VBuffer(VString("no RTF"))));
    EXPECT_EQ(box.GetText(), "second");
    EXPECT_TRUE(box.Load(path));
    EXPECT_EQ(box.GetText(), "first");
    // Loaded as plain text, the markup itself becomes the contents.
    EXPECT_TRUE(box.Load(path, true));
    EXPECT_EQ(box.GetText().Substring(0, 5), "{\\rtf");

    // The disk has no room for the new one.
    const auto size = std::filesystem::file_size(path);
    std::filesystem::permissions(path, std::filesystem::perms(0640));
    const rlimit before = [] {
        rlimit limit;
        getrlimit(RLIMIT_FSIZE, &limit);
        return limit;
    }();
    // Ten bytes more than the present file, so 5000 characters cannot be written in full.
    const rlimit small{size + 10, before.rlim_max};
    // Otherwise the signal would end the process at the limit; ignored, it leaves the write to
    // fail with an error.
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    box.SetText(std::string(5000, 'x').c_str());
    const bool isSaved = box.Save(path);
    // The limit holds for the whole process, so it is lifted before anything is checked.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(isSaved);
    EXPECT_FALSE(box.Save("C:\\dev\\full"));
    EXPECT_FALSE(box.Save("no\\such\\folder.rtf"));
    // Only letter.rtf may remain, with no partly written file beside it.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1) << "all is tidy";
    EXPECT_TRUE(box.Load(path));
    EXPECT_EQ(box.GetText(), "first");

    // A link stays one, and rights stay as they are.
    std::filesystem::create_symlink(path, link);
    EXPECT_TRUE(box.Save(link.c_str(), true));
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    // Five bytes are the plain text "first", so the save went through the link to the file it
    // points at.
    EXPECT_EQ(std::filesystem::file_size(path), 5u);
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0640));
}

TEST_F(VRichTextBoxTest, ItsMenuComesWhenItIsWanted) {
    Events events;
    events.Name(box, "box");
    VContextMenuEventData told;
    events.On<VContextMenuEventData>(box, ContextMenuEvent, [&](auto& data) {
        told = data;
        return true;
    });
    RECT place;
    GetWindowRect(box.GetHandle(), &place);
    // Forgets the last event first, so a true result means that this very click was told, and told
    // for the box.
    auto click = [&] {
        told = {};
        testing_platform::Click({place.left + 30, place.top + 20}, VK_RBUTTON);
        testing_platform::PressKeys({VK_ESCAPE});  // closes the field's own
        HandleMessages();
        return told.window == &box;
    };
    EXPECT_FALSE(click());
    VPopupMenu menu;
    box.SetPopup(&menu);
    EXPECT_TRUE(click());
    // The event gives screen coordinates, the same ones the click used.
    EXPECT_EQ(told.x, place.left + 30);
    EXPECT_EQ(told.y, place.top + 20);
    box.SetPopup(nullptr);
    // Taking the menu away does not switch context menus off; that is a setting of its own.
    EXPECT_TRUE(box.GetContextMenuEnabled());
    box.SetContextMenuEnabled(false);
    EXPECT_FALSE(click());
}

// As dialogs make them.
TEST_F(VRichTextBoxTest, HearsOfTypingInWindowsThatOthersMade) {
    // A rich edit control reports changes only if its event mask asks for them. With the mask
    // emptied, typing can be heard only if attaching sets it again.
    const HWND window = box.DetachFromWindow();
    ::SendMessage(window, EM_SETEVENTMASK, 0, 0);
    VRichTextBox attached;
    EXPECT_TRUE(attached.AttachToWindow(window, true, true));
    Events events;
    bool isHeard = false;
    events.On(attached, ChangeEvent, [&](auto&) { return isHeard = true; });
    attached.SetFocus();
    testing_platform::Type("a");
    HandleMessages();
    EXPECT_TRUE(isHeard);
}

// The program keeps the formats as well.
TEST_F(VRichTextBoxTest, ShowsAndStoresAColumnThroughHandlers) {
    MemorySource notes{{"Text"}};
    notes.AppendRow({"{\\rtf1 {\\b one}}"});
    notes.AppendRow({"{\\rtf1 two}"});
    Events events;
    // Loads the cell's RTF into the box when a row arrives; for other reasons it returns false and
    // leaves the box alone.
    events.On<VDataAvailableEventData>(box, DataAvailableEvent, [&](auto& data) {
        const auto& cell = static_cast<const VDataTargetCell&>(*data.Target);
        return data.Reason == VDataReason::RowAvailable &&
               box.Load(VBuffer(cell.GetSourceValue().GetCHAR()));
    });
    // The way back: the box is saved as RTF in memory and that text becomes the cell's value.
    events.On<VDataRequestEventData>(box, DataRequestEvent, [&](auto& data) {
        VBuffer file;
        box.Save(file);
        const std::string text(reinterpret_cast<const char*>(file.GetBuffer()), file.GetSize());
        return static_cast<VDataTargetCell&>(*data.Target).SetSourceValue(text.c_str());
    });
    box.SetDataColumns("Text");
    box.SetDataSource(&notes);
    notes.Open();
    notes.MoveFirst();
    EXPECT_TRUE(FormatAt(0, 3).bold);
    notes.MoveNext();
    EXPECT_EQ(box.GetText(), "two");
    // Saving would have replaced this short markup with what the control writes, so finding it
    // unchanged shows that moving on stored nothing.
    EXPECT_EQ(notes.GetRows()[0].values[0].GetCHAR(), "{\\rtf1 {\\b one}}") << "nobody edited it";

    notes.MoveFirst();
    box.SetFocus();
    // Puts the caret after "one", so the typed character joins the bold text.
    testing_platform::PressKeys({VK_END});
    testing_platform::Type("!");
    HandleMessages();
    // Leaving the edited row stores it, and coming back loads what was stored, bold included.
    notes.MoveNext();
    EXPECT_EQ(box.GetText(), "two");
    notes.MoveFirst();
    EXPECT_EQ(box.GetText(), "one!");
    EXPECT_TRUE(FormatAt(0, 4).bold);
}

}  // namespace
