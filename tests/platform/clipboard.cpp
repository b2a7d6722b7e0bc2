// The whole program runs on a display, where another one copies and pastes.
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/wait.h>

#include <future>
#include <thread>

#include "child-test.h"
#include "pictures.h"
#include "screen/screen.h"
#include "virtual-display.h"
#include "winbase.h"
#include "winerror.h"
#include "winuser.h"

using platform::Screen;

namespace {

HGLOBAL Block(const std::string& bytes) {
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, bytes.size());
    bytes.copy(static_cast<char*>(GlobalLock(block)), bytes.size());
    GlobalUnlock(block);
    return block;
}

HGLOBAL Block(const std::u16string& text) {
    return Block(std::string(reinterpret_cast<const char*>(text.c_str()), 2 * text.size() + 2));
}

std::string BytesOf(HANDLE block) {
    auto* start = static_cast<const char*>(GlobalLock(block));
    const std::string bytes = start ? std::string(start, GlobalSize(block)) : "(none)";
    GlobalUnlock(block);
    return bytes;
}

std::string Get(UINT format) {
    EXPECT_TRUE(OpenClipboard(nullptr));
    const std::string bytes = BytesOf(GetClipboardData(format));
    CloseClipboard();
    return bytes;
}

void Set(UINT format, HANDLE data) {
    ASSERT_TRUE(OpenClipboard(nullptr));
    EXPECT_TRUE(EmptyClipboard());
    EXPECT_EQ(SetClipboardData(format, data), data);
    EXPECT_TRUE(CloseClipboard());
}

constexpr const char* kText = "text/plain;charset=utf-8";

struct Copied : platform::ClipboardSource {
    Copied(std::string type, std::string data) : type(std::move(type)), data(std::move(data)) {}
    std::vector<std::string> GetTypes() override { return {type}; }
    void Supply(const std::string& wanted,
                std::function<void(std::optional<std::string>)> answer) override {
        answer(wanted == type ? std::optional(data) : std::nullopt);
    }
    const std::string type, data;
};

class Clipboard : public testing::Test {
protected:
    static void SetUpTestSuite() {
        fDisplay = new VirtualDisplay;
        fOther = Screen::OpenDisplay().release();
        ASSERT_TRUE(fOther);
    }
    static void TearDownTestSuite() {
        delete fOther;
        delete fDisplay;
    }

    // Another program copies something; this one hears of it a moment later.
    void Copy(const std::string& type, const std::string& data) {
        Set(CF_SYLK, Block("old"));
        fOther->OfferClipboard(std::make_shared<Copied>(type, data));
        for (int i = 0; i < 100 && IsClipboardFormatAvailable(CF_SYLK); i++)
            usleep(10000);
    }

    static inline VirtualDisplay* fDisplay;
    static inline Screen* fOther;
};

TEST_F(Clipboard, HasTextsInAllFormsThatCanHoldThem) {
    const struct {
        std::u16string text;
        std::string ansi, console;
    } kTexts[] = {{u"", std::string(1, '\0'), std::string(1, '\0')},
                  {u"Grüße", std::string("Grüße", 8),
                   std::string("Gr\x81\xE1"
                               "e",
                               6)},
                  {u"5 \x20AC", std::string("5 €", 6), "(none)"},
                  {u"\x6771\x4EAC", std::string("東京", 7), "(none)"}};
    for (const auto& each : kTexts) {
        Set(CF_UNICODETEXT, Block(each.text));
        EXPECT_EQ(Get(CF_TEXT), each.ansi);
        EXPECT_EQ(Get(CF_OEMTEXT), each.console);
        EXPECT_EQ(IsClipboardFormatAvailable(CF_OEMTEXT), each.console != "(none)");
    }
    Set(CF_TEXT, Block(std::string("€", 4)));
    EXPECT_EQ(Get(CF_UNICODETEXT), std::string("\xAC\x20\0\0", 4));
    EXPECT_FALSE(IsClipboardFormatAvailable(CF_BITMAP));
}

TEST_F(Clipboard, GivesTextsToOtherProgramsWhileThisOneIsBusy) {
    Set(CF_TEXT, Block(std::string("a\r\nŁ 東京 🙂").append(1, '\0')));
    // This thread fetches no messages.
    EXPECT_EQ(fOther->ReadClipboard(kText, 2000), "a\nŁ 東京 🙂");
}

TEST_F(Clipboard, TakesTextsFromOtherPrograms) {
    Copy(kText, "one\ntwo\r\nü");
    EXPECT_EQ(Get(CF_TEXT), std::string("one\r\ntwo\r\nü", 13));
    // Also the next one, though this program offers nothing in between.
    fOther->OfferClipboard(std::make_shared<Copied>(kText, "東"));
    const std::string copied("東", 4);
    for (int i = 0; i < 100 && Get(CF_TEXT) != copied; i++)
        usleep(10000);
    EXPECT_EQ(Get(CF_TEXT), copied);
    EXPECT_EQ(Get(CF_UNICODETEXT), std::string("\x71\x67\0\0", 4));
}

TEST_F(Clipboard, ExchangesPictures) {
    Drawing drawing(3, 2);
    SetPixel(drawing, 1, 0, RGB(255, 128, 0));
    SetPixel(drawing, 2, 1, RGB(1, 2, 3));
    const std::vector<uint32_t> pixels = drawing.GetPixels();
    const HBITMAP picture = static_cast<HBITMAP>(
        CopyImage(GetCurrentObject(drawing, OBJ_BITMAP), IMAGE_BITMAP, 0, 0, 0));
    Set(CF_BITMAP, picture);
    const std::string image = Get(CF_DIB);
    EXPECT_EQ(image.size(), sizeof(BITMAPINFOHEADER) + 2 * 12);

    for (const char* type : {"image/png", "image/bmp"}) {
        Set(CF_DIB, Block(image));
        const std::optional<std::string> file = fOther->ReadClipboard(type, 2000);
        ASSERT_TRUE(file);
        Copy(type, *file);
        EXPECT_TRUE(IsClipboardFormatAvailable(CF_BITMAP));
        EXPECT_FALSE(IsClipboardFormatAvailable(CF_TEXT));
        EXPECT_EQ(Get(CF_DIB), image);
        Copy(type, file->substr(0, file->size() / 2));
        EXPECT_EQ(Get(CF_BITMAP), "(none)");
    }

    Set(CF_DIB, Block(image));
    ASSERT_TRUE(OpenClipboard(nullptr));
    SelectObject(drawing, GetClipboardData(CF_BITMAP));
    EXPECT_EQ(drawing.GetPixels(), pixels);
    CloseClipboard();
}

TEST_F(Clipboard, HasPrivateDataOfOtherProgramsOfItsKind) {
    const UINT order = RegisterClipboardFormat("Order");
    EXPECT_EQ(RegisterClipboardFormat("ORDER"), order);
    Set(order, Block("No. 5"));
    const std::vector<std::string> types = fOther->GetClipboardTypes();
    ASSERT_EQ(types.size(), 1);
    EXPECT_EQ(fOther->ReadClipboard(types[0], 2000), "No. 5");
    Copy(types[0], "No. 6");
    EXPECT_EQ(Get(order), "No. 6");
}

TEST_F(Clipboard, ExchangesTextsWithFormats) {
    const UINT rich = RegisterClipboardFormat("Rich Text Format");
    Set(rich, Block("{\\rtf1 a}"));
    EXPECT_EQ(fOther->ReadClipboard("text/rtf", 2000), "{\\rtf1 a}");
    Copy("application/rtf", "{\\rtf1 b}");
    EXPECT_EQ(Get(rich), "{\\rtf1 b}");
}

TEST(Copying, DISABLED_CopiesAndEnds) {
    Set(CF_TEXT, Block(std::string("kept", 5)));
}

// The desktop's clipboard manager asks a program that ends for what it has copied.
TEST_F(Clipboard, OutlivesItsProgram) {
    xcb_connection_t* manager = xcb_connect(nullptr, nullptr);
    const xcb_window_t window = xcb_generate_id(manager);
    xcb_create_window(manager, 0, window,
                      xcb_setup_roots_iterator(xcb_get_setup(manager)).data->root, 0, 0, 1, 1, 0,
                      XCB_WINDOW_CLASS_INPUT_ONLY, 0, 0, nullptr);
    xcb_set_selection_owner(manager, window, GetAtom(manager, "CLIPBOARD_MANAGER"),
                            XCB_CURRENT_TIME);
    xcb_flush(manager);
    auto program = std::async(std::launch::async,
                              [] { return std::system(ChildCommand("CopiesAndEnds").c_str()); });

    // A program that ends without a word must not keep the test waiting.
    pollfd told{xcb_get_file_descriptor(manager), POLLIN, 0};
    poll(&told, 1, 20000);
    auto* event = xcb_poll_for_event(manager);
    ASSERT_TRUE(event);
    auto& request = *reinterpret_cast<xcb_selection_request_event_t*>(event);
    EXPECT_EQ(request.target, GetAtom(manager, "SAVE_TARGETS"));
    EXPECT_EQ(fOther->ReadClipboard(kText, 2000), "kept");
    xcb_selection_notify_event_t answer = {.response_type = XCB_SELECTION_NOTIFY,
                                           .requestor = request.requestor,
                                           .selection = request.selection,
                                           .target = request.target,
                                           .property = request.property};
    xcb_send_event(manager, false, request.requestor, 0, reinterpret_cast<char*>(&answer));
    xcb_flush(manager);
    EXPECT_EQ(program.get(), 0);
    std::free(event);
    xcb_disconnect(manager);
}

TEST_F(Clipboard, StaysWithItsProgramWhenAForkedChildEnds) {
    Set(CF_TEXT, Block("kept"));
    const pid_t child = fork();
    if (!child)
        exit(1);
    waitpid(child, nullptr, 0);
    EXPECT_EQ(fOther->ReadClipboard(kText, 2000), "kept");
}

TEST_F(Clipboard, IsOpenForOneAtATime) {
    EXPECT_FALSE(SetClipboardData(CF_TEXT, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_CLIPBOARD_NOT_OPEN);
    EXPECT_FALSE(CloseClipboard());

    std::thread([] {
        EXPECT_TRUE(OpenClipboard(nullptr));
        EXPECT_TRUE(OpenClipboard(nullptr));
        std::thread([] {
            EXPECT_FALSE(OpenClipboard(nullptr));
            EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
            EXPECT_FALSE(EmptyClipboard());
        }).join();
    }).join();

    // A thread that has ended holds up nobody. Data are added without emptying.
    Set(CF_TEXT, Block(std::string("text", 5)));
    ASSERT_TRUE(OpenClipboard(nullptr));
    const HANDLE wide = GetClipboardData(CF_UNICODETEXT);
    EXPECT_FALSE(SetClipboardData(CF_BITMAP, wide));
    EXPECT_TRUE(SetClipboardData(CF_BITMAP, CreateBitmap(1, 1, 1, 1, nullptr)));
    EXPECT_EQ(GetClipboardData(CF_UNICODETEXT), wide);
    EXPECT_EQ(BytesOf(GetClipboardData(CF_TEXT)), std::string("text", 5));
    EXPECT_TRUE(EmptyClipboard());
    EXPECT_FALSE(GetClipboardData(CF_TEXT));
    CloseClipboard();
    EXPECT_EQ(fOther->GetClipboardTypes(), std::vector<std::string>());
}

}  // namespace
