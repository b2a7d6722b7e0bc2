// Data on its way from object to object: by the clipboard, and dragged.
#include <gtest/gtest.h>

#include <cstring>
#include <future>
#include <thread>

#include "offereddata.h"
#include "oleidl.h"
#include "testing.h"
#include "windows.h"

namespace {

using platform::Held;
using platform::Implements;
using namespace testing_platform;

std::string heard;

void Tell(const std::string& what) {
    if (!heard.ends_with(what))  // the pointer takes many steps
        heard += (heard.empty() ? "" : " ") + what;
}

struct Source final : Implements<IDropSource> {
    HRESULT QueryContinueDrag(BOOL escapePressed, DWORD keys) override {
        return escapePressed ? DRAGDROP_S_CANCEL : keys & MK_LBUTTON ? S_OK : DRAGDROP_S_DROP;
    }
    HRESULT GiveFeedback(DWORD effect) override {
        Tell("feedback-" + std::to_string(effect));
        return DRAGDROP_S_USEDEFAULTCURSORS;
    }
};

// Takes by copying with Ctrl, and by moving otherwise.
struct Target final : Implements<IDropTarget> {
    explicit Target(std::string name) : name(std::move(name)) {}

    HRESULT DragEnter(IDataObject*, DWORD keys, POINTL, DWORD* effect) override {
        Tell(name + "-enter");
        return Answer(keys, effect);
    }
    HRESULT DragOver(DWORD keys, POINTL, DWORD* effect) override { return Answer(keys, effect); }
    HRESULT DragLeave() override {
        Tell(name + "-leave");
        return S_OK;
    }
    HRESULT Drop(IDataObject*, DWORD keys, POINTL place, DWORD* effect) override {
        Tell(name + "-drop-" + std::to_string(place.x) + "," + std::to_string(place.y));
        thread = GetCurrentThreadId();
        Answer(keys, effect);
        return result;
    }
    static HRESULT Answer(DWORD keys, DWORD* effect) {
        *effect = keys & MK_CONTROL ? DROPEFFECT_COPY : DROPEFFECT_MOVE;
        return S_OK;
    }

    const std::string name;
    HRESULT result = S_OK;
    DWORD thread = 0;
};

constexpr char kText[] = "May";
constexpr CLSID kClass = OleGuid(0x54321);

// A text in a block, and an object in a storage.
HRESULT Give(const FORMATETC& format, STGMEDIUM& medium) {
    medium = {.tymed = format.tymed};
    if (format.tymed == TYMED_HGLOBAL) {
        medium.hGlobal = GlobalAlloc(GMEM_MOVEABLE, sizeof kText);
        std::memcpy(GlobalLock(medium.hGlobal), kText, sizeof kText);
        GlobalUnlock(medium.hGlobal);
        return S_OK;
    }
    if (format.tymed != TYMED_ISTORAGE)
        return DV_E_FORMATETC;
    StgCreateDocfile(nullptr, STGM_DELETEONRELEASE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE, 0,
                     &medium.pstg);
    return WriteClassStg(medium.pstg, kClass);
}

std::string ReadText(IDataObject* data, FORMATETC format) {
    STGMEDIUM medium = {};
    if (data->QueryGetData(&format) != S_OK || data->GetData(&format, &medium) != S_OK)
        return "";
    const std::string text = static_cast<const char*>(GlobalLock(medium.hGlobal));
    GlobalUnlock(medium.hGlobal);
    ReleaseStgMedium(&medium);
    return text;
}

TEST(ObjectClipboard, KeepsACopyOfAllThatWasOffered) {
    FORMATETC object = FormatOf(RegisterClipboardFormat("Embedded Object"), TYMED_ISTORAGE);
    const FORMATETC place = FormatOf(RegisterClipboardFormat("Place"), TYMED_HGLOBAL);
    const FORMATETC text = FormatOf(CF_TEXT, TYMED_HGLOBAL);
    FORMATETC icon = FormatOf(CF_METAFILEPICT, TYMED_MFPICT);
    const std::vector<FORMATETC> formats = {object, place, text, icon};
    EXPECT_EQ(OleSetClipboard(Held<IDataObject>(new OfferedData(formats, Give)).Get()), S_OK);
    auto fail = [](const FORMATETC&, STGMEDIUM&) { return E_OUTOFMEMORY; };
    EXPECT_EQ(OleSetClipboard(Held<IDataObject>(new OfferedData(formats, fail)).Get()),
              E_OUTOFMEMORY);
    EXPECT_EQ(OfferedData::count, 0);

    Held<IDataObject> copy;
    ASSERT_EQ(OleGetClipboard(copy.Receive()), S_OK);
    EXPECT_EQ(ReadText(copy.Get(), place), kText);
    EXPECT_EQ(ReadText(copy.Get(), text), kText);
    EXPECT_EQ(copy->QueryGetData(&icon), DV_E_FORMATETC);
    STGMEDIUM medium = {};
    ASSERT_EQ(copy->GetData(&object, &medium), S_OK);
    CLSID clsid;
    EXPECT_EQ(ReadClassStg(medium.pstg, &clsid), S_OK);
    EXPECT_EQ(clsid, kClass);
    ReleaseStgMedium(&medium);

    ASSERT_TRUE(OpenClipboard(nullptr));
    EXPECT_STREQ(static_cast<const char*>(GlobalLock(GetClipboardData(CF_TEXT))), kText);
    CloseClipboard();
    EXPECT_EQ(OleSetClipboard(nullptr), S_OK);
    ASSERT_EQ(OleGetClipboard(copy.Receive()), S_OK);
    EXPECT_EQ(copy->QueryGetData(&object), DV_E_FORMATETC);
}

// Otherwise another program could fill this one's table of names.
TEST(ObjectClipboard, LearnsNoNamesOfOthers) {
    const char name[] = "Known elsewhere";
    std::string block;
    const auto add = [&](auto number) {
        block.append(reinterpret_cast<const char*>(&number), sizeof number);
    };
    add(WORD{0xC123});
    add(WORD{sizeof name - 1});
    block += name;
    for (const DWORD number : {DWORD{DVASPECT_CONTENT}, ~0u, DWORD{TYMED_HGLOBAL}})
        add(number);
    add(DWORD{sizeof kText});
    block.append(kText, sizeof kText);
    const HGLOBAL memory = GlobalAlloc(GMEM_MOVEABLE, block.size());
    std::memcpy(GlobalLock(memory), block.data(), block.size());
    GlobalUnlock(memory);
    ASSERT_TRUE(OpenClipboard(nullptr));
    EmptyClipboard();
    SetClipboardData(RegisterClipboardFormat("Object Data"), memory);
    CloseClipboard();

    Held<IDataObject> data;
    Held<IEnumFORMATETC> formats;
    ASSERT_EQ(OleGetClipboard(data.Receive()), S_OK);
    EXPECT_EQ(data->EnumFormatEtc(DATADIR_GET, formats.Receive()), S_OK);
    EXPECT_EQ(FindAtom(name), 0);
    const FORMATETC known = FormatOf(RegisterClipboardFormat(name), TYMED_HGLOBAL);
    EXPECT_EQ(ReadText(data.Get(), known), kText);
}

// Its windows drag something as soon as the pointer moves with the left button held.
struct DraggingTest : testing::Test {
    DraggingTest() {
        WNDCLASS type{};
        type.lpfnWndProc = Handle;
        type.lpszClassName = "dragging";
        RegisterClass(&type);
        from = Make({10, 10, 200, 200}, nullptr);
        to = Make({300, 10, 500, 200}, nullptr);
        Make({50, 50, 100, 100}, to);
        RegisterDragDrop(from, near.Get());
        RegisterDragDrop(to, far.Get());
        allowed = DROPEFFECT_COPY | DROPEFFECT_MOVE;
        Settle();
    }
    ~DraggingTest() override {
        RevokeDragDrop(from);
        RevokeDragDrop(to);
        DestroyWindow(from);
        DestroyWindow(to);
    }

    static HWND Make(RECT place, HWND parent) {
        return CreateWindowEx(0, "dragging", "", (parent ? WS_CHILD : WS_POPUP) | WS_VISIBLE,
                              place.left, place.top, place.right - place.left,
                              place.bottom - place.top, parent, nullptr, nullptr, nullptr);
    }
    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_MOUSEMOVE && wParam & MK_LBUTTON && isToDrag) {
            isToDrag = false;
            DWORD effect = 7;
            const HRESULT result =
                DoDragDrop(Held<IDataObject>(new OfferedData({}, Give)).Get(),
                           Held<IDropSource>(new Source).Get(), allowed, &effect);
            heard += result == DRAGDROP_S_DROP     ? " dropped-" + std::to_string(effect)
                     : result == DRAGDROP_S_CANCEL ? " cancelled-" + std::to_string(effect)
                                                   : " failed";
        }
        return DefWindowProc(window, message, wParam, lParam);
    }
    // The pointer waits at two places, since moves that follow each other become one.
    std::string DragTo(POINT place, int key = 0) {
        heard.clear();
        isToDrag = true;
        MovePointer(50, 50);
        PressButton(VK_LBUTTON);
        MovePointer(60, 60);
        PressKey(key ? key : VK_SHIFT);
        MovePointer(place.x, place.y);
        ReleaseButton(VK_LBUTTON);
        if (key)
            ReleaseKey(key);
        Settle();
        return heard;
    }

    const Held<Target> near = new Target("near"), far = new Target("far");
    HWND from, to;
    static inline DWORD allowed;
    static inline bool isToDrag;
};

TEST_F(DraggingTest, TellsTheTargetsOnItsWay) {
    const std::string before = "near-enter feedback-2 near-leave ";
    EXPECT_EQ(DragTo({370, 80}), before + "far-enter feedback-2 far-drop-370,80 dropped-2");
    EXPECT_EQ(DragTo({250, 80}), before + "feedback-0 dropped-0");
    EXPECT_EQ(DragTo({370, 80}, VK_ESCAPE), "near-enter feedback-2 near-leave cancelled-0");
    EXPECT_EQ(DragTo({70, 80}, VK_CONTROL),
              "near-enter feedback-2 feedback-1 near-drop-70,80 dropped-1");
    EXPECT_FALSE(GetCapture());
}

TEST_F(DraggingTest, TellsTheSourceOnlyWhatItAllowsAndWhatWasDone) {
    far->result = E_FAIL;
    EXPECT_TRUE(DragTo({370, 80}).ends_with("far-drop-370,80 dropped-0"));
    allowed = DROPEFFECT_COPY;
    EXPECT_TRUE(DragTo({370, 80}).ends_with("far-enter feedback-0 far-leave dropped-0"));
}

TEST_F(DraggingTest, CallsTargetsOnTheirOwnThreads) {
    const Held<Target> there = new Target("there");
    std::promise<DWORD> isReady;
    std::thread other([&] {
        const HWND window = Make({600, 10, 700, 100}, nullptr);
        RegisterDragDrop(window, there.Get());
        isReady.set_value(GetCurrentThreadId());
        for (MSG message; GetMessage(&message, nullptr, 0, 0);)
            DispatchMessage(&message);
        DestroyWindow(window);
        EXPECT_EQ(RevokeDragDrop(window), S_OK);
    });
    const DWORD thread = isReady.get_future().get();
    SetActiveWindow(from);
    EXPECT_TRUE(DragTo({650, 50}).ends_with("there-drop-650,50 dropped-2"));
    EXPECT_EQ(there->thread, thread);
    PostThreadMessage(thread, WM_QUIT, 0, 0);
    other.join();
}

}  // namespace
