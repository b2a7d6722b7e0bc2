#include "volecontainer.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>

#include "events.h"
#include "hosted.h"
#include "testing.h"
#include "vform.h"
#include "voleobject.h"

namespace tp = testing_platform;

namespace {

// A form with a container, and a control of others in it.
class ContainerTest : public testing::Test {
protected:
    ContainerTest() {
        form.Create(nullptr, VRect(20, 20, 420, 260), "Form", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0);
        EXPECT_TRUE(container->InitializeContainer());
    }

    std::unique_ptr<VOleObject> Add(const VRect& place) {
        auto object = std::make_unique<VOleObject>();
        EXPECT_TRUE(object->Create(container.get(), "Test.Hosted", &place));
        return object;
    }

    POINT At(int x, int y) const {
        POINT place{x, y};
        ::ClientToScreen(form.GetHandle(), &place);
        return place;
    }
    COLORREF GetPixel(int x, int y) const { return tp::GetSeenPixel(At(x, y)); }

    HostedClass offered;
    VForm form;
    std::unique_ptr<VOleContainer> container = std::make_unique<VOleContainer>(&form);
};

TEST_F(ContainerTest, PaintsItsObjects) {
    const auto object = Add(VRect(10, 10, 190, 30));
    tp::Settle();
    EXPECT_EQ(GetPixel(10, 10), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(199, 39), RGB(0, 0, 0));
    object->Move(VPoint(100, 50));
    tp::Settle();
    EXPECT_NE(GetPixel(10, 10), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(100, 50), RGB(0, 0, 0));
    object->Destroy();
    tp::Settle();
    EXPECT_NE(GetPixel(100, 50), RGB(0, 0, 0));
}

TEST_F(ContainerTest, PaintsWhatBelongsToDesigningAndToTypes) {
    const auto object = Add(VRect(10, 10, 100, 30));
    object->Select(true);
    object->SetDrawSelectHandles(true);
    tp::Settle();
    EXPECT_EQ(GetPixel(12, 12), RGB(255, 255, 255));
    container->SetDesignMode(true);
    tp::Settle();
    EXPECT_EQ(GetPixel(12, 12), RGB(0, 0, 0));
    object->Select(false);
    tp::Settle();
    EXPECT_EQ(GetPixel(12, 12), RGB(255, 255, 255));
}

// Its remains would be seen, and clicks would miss it.
TEST_F(ContainerTest, ScrollsWithTheForm) {
    form.ChangeStyle(WS_VSCROLL, true, true);
    form.SetVirtualClientRectangle(VRect(0, 0, 400, 800));
    form.SetAutomaticScrolling(true);
    const auto object = Add(VRect(10, 100, 100, 30));
    tp::Settle();
    const int before = form.GetScrollPosition(VScrollDir::Vertical);
    ::SendMessage(form.GetHandle(), WM_VSCROLL, SB_PAGEDOWN, 0);
    tp::Settle();
    const int distance = form.GetScrollPosition(VScrollDir::Vertical) - before;
    ASSERT_GT(distance, 0);
    form.Invalidate(true);
    tp::Settle();
    EXPECT_EQ(GetPixel(10, 100 - distance), RGB(0, 0, 0));
    EXPECT_NE(GetPixel(10, 100), RGB(0, 0, 0));
    tp::Click(At(50, 110 - distance));
    tp::Settle();
    EXPECT_TRUE(object->GetSelected());
}

void PutPictureOnClipboard(COLORREF color) {
    const HDC screen = ::GetDC(nullptr), memory = ::CreateCompatibleDC(screen);
    const HBITMAP bitmap = ::CreateCompatibleBitmap(screen, 40, 30);
    const HGDIOBJ former = ::SelectObject(memory, bitmap);
    const HBRUSH brush = ::CreateSolidBrush(color);
    const RECT all{0, 0, 40, 30};
    ::FillRect(memory, &all, brush);
    ::DeleteObject(brush);
    ::SelectObject(memory, former);
    ::DeleteDC(memory);
    ::ReleaseDC(nullptr, screen);
    ::OpenClipboard(nullptr);
    ::EmptyClipboard();
    ::SetClipboardData(CF_BITMAP, bitmap);
    ::CloseClipboard();
}

TEST_F(ContainerTest, TakesPicturesWhichCanBeShownAsIcons) {
    constexpr COLORREF kGreen = RGB(0, 200, 0);
    PutPictureOnClipboard(kGreen);
    ASSERT_TRUE(container->Paste());
    VOleObject* picture = container->GetFirstObject();
    EXPECT_FALSE(picture->DoVerb(VOleObjectVerb::Primary));
    tp::Settle();
    EXPECT_EQ(GetPixel(60, 60), kGreen);

    EXPECT_TRUE(picture->Clip(false));
    ASSERT_TRUE(container->Paste());
    VOleObject* copy = container->GetFirstObject();
    ASSERT_NE(copy, picture);
    copy->Move(VPoint(200, 60));
    tp::Settle();
    EXPECT_EQ(GetPixel(210, 70), kGreen);

    const VIcon icon(::LoadIcon(nullptr, IDI_APPLICATION), false);
    EXPECT_TRUE(copy->SetIconicAspect(icon));
    EXPECT_TRUE(copy->SetUseIconicAspect(true));
    tp::Settle();
    EXPECT_NE(GetPixel(202, 62), kGreen);
    EXPECT_TRUE(copy->SetUseIconicAspect(false));
    tp::Settle();
    EXPECT_EQ(GetPixel(210, 70), kGreen);
}

// --- The mouse ---

// Holds the left button for as long as a drag needs to begin.
void Drag(POINT from, POINT to, const std::vector<int>& keys = {}) {
    tp::MovePointer(from.x, from.y);
    tp::PressButton(VK_LBUTTON);
    tp::Settle();
    ::Sleep(250);
    for (const int key : keys)
        tp::PressKey(key);
    tp::MovePointer(from.x + 5, from.y + 5);
    tp::MovePointer(to.x, to.y);
    tp::ReleaseButton(VK_LBUTTON);
    for (const int key : keys)
        tp::ReleaseKey(key);
    tp::Settle();
}

TEST_F(ContainerTest, ActivatesWhatIsClickedTwice) {
    const auto object = Add(VRect(10, 10, 190, 30));
    Events events;
    events.Name(*object, "object");
    tp::Click(At(50, 25));
    tp::Settle();
    EXPECT_EQ(events.Take(), "object.MouseMoveEvent object.LeftButtonDownEvent "
                             "object.LeftButtonUpEvent object.ClickEvent");
    EXPECT_TRUE(object->GetSelected());
    EXPECT_FALSE(object->GetActive());
    tp::DoubleClick(At(150, 25));
    tp::Settle();
    EXPECT_TRUE(object->GetActive());
    tp::Click(At(300, 200));
    tp::Settle();
    EXPECT_FALSE(object->GetActive());
}

TEST_F(ContainerTest, MovesAndCopiesWhatIsDragged) {
    container->SetDisableOleDragDrop(false);
    const auto object = Add(VRect(10, 10, 100, 30));
    Drag(At(80, 25), At(180, 125));
    EXPECT_EQ(object->GetRectangle(), VRect(110, 110, 100, 30));
    EXPECT_EQ(container->GetOleObjectCount(), 1);
    Drag(At(150, 125), At(50, 25), {VK_CONTROL});
    EXPECT_EQ(object->GetRectangle(), VRect(110, 110, 100, 30));
    ASSERT_EQ(container->GetOleObjectCount(), 2);
    VOleObject* copy = container->GetFirstObject();
    EXPECT_EQ(copy->GetRectangle(), VRect(10, 10, 100, 30));
    EXPECT_EQ(copy->GetObjectID(), 2);
    EXPECT_TRUE(copy->GetSelected());

    Drag(At(80, 25), At(180, 125), {VK_ESCAPE});
    EXPECT_EQ(copy->GetRectangle(), VRect(10, 10, 100, 30));
    container->SetDisableOleDragDrop(true);
    Drag(At(60, 25), At(160, 125));
    EXPECT_EQ(copy->GetRectangle(), VRect(10, 10, 100, 30));
    container->SetDisableOleDragDrop(false);

    // To another form
    VForm other;
    VOleContainer target(&other);
    other.Create(nullptr, VRect(450, 20, 300, 260), "Other", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0);
    target.InitializeContainer();
    target.SetDisableOleDragDrop(false);
    POINT there{100, 100};
    ::ClientToScreen(other.GetHandle(), &there);
    Drag(At(40, 25), there);
    EXPECT_EQ(container->GetOleObjectCount(), 1);
    ASSERT_EQ(target.GetOleObjectCount(), 1);
    EXPECT_EQ(target.GetFirstObject()->GetRectangle(), VRect(70, 85, 100, 30));
}

// The person chooses from the object's menu.
TEST_F(ContainerTest, OffersWhatCanBeDoneWithAnObject) {
    const auto choose = [&](const std::vector<int>& keys) {
        tp::Click(At(50, 25), VK_RBUTTON);
        for (const int key : keys)
            tp::PressKeys({key});
        tp::Settle();
    };
    const auto object = Add(VRect(10, 10, 190, 30));
    choose({'O', VK_RETURN});
    ASSERT_TRUE(container->GetPasteValid());
    EXPECT_TRUE(container->Paste());
    EXPECT_EQ(container->GetOleObjectCount(), 2);
    EXPECT_EQ(container->GetFirstObject()->GetRectangle(), VRect(10, 10, 190, 30));
    choose({'O', 'O', VK_RETURN, 'U'});
    EXPECT_EQ(Hosted::all[0]->text, "text");
    EXPECT_EQ(Hosted::all[1]->text, "TEXT");
    choose({'D'});
    EXPECT_EQ(container->GetOleObjectCount(), 1);
    EXPECT_TRUE(object->GetOpened());
    choose({'C'});
    EXPECT_EQ(container->GetOleObjectCount(), 0);
    EXPECT_FALSE(object->GetOpened());
    EXPECT_TRUE(container->Paste());
}

}  // namespace
