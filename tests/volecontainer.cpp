#include "volecontainer.h"

#include <climits>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <sys/resource.h>

#include "events.h"
#include "hosted.h"
#include "testing.h"
#include "vapplication.h"
#include "vdragdrop.h"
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
    HandleMessages();
    EXPECT_EQ(GetPixel(10, 10), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(199, 39), RGB(0, 0, 0));
    object->Move(VPoint(100, 50));
    HandleMessages();
    EXPECT_NE(GetPixel(10, 10), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(100, 50), RGB(0, 0, 0));
    object->Destroy();
    HandleMessages();
    EXPECT_NE(GetPixel(100, 50), RGB(0, 0, 0));
}

TEST_F(ContainerTest, PaintsWhatBelongsToDesigningAndToTypes) {
    const auto object = Add(VRect(10, 10, 100, 30));
    object->Select(true);
    object->SetDrawSelectHandles(true);
    HandleMessages();
    EXPECT_EQ(GetPixel(12, 12), RGB(255, 255, 255));
    container->SetDesignMode(true);
    HandleMessages();
    EXPECT_EQ(GetPixel(12, 12), RGB(0, 0, 0));
    object->Select(false);
    HandleMessages();
    EXPECT_EQ(GetPixel(12, 12), RGB(255, 255, 255));
}

TEST_F(ContainerTest, WindowsOfObjectsCoverEachOtherAsTheObjectsDo) {
    Hosted::next.status = OLEMISC_INSIDEOUT | OLEMISC_ACTIVATEWHENVISIBLE;
    const auto first = Add(VRect(10, 10, 100, 60)), second = Add(VRect(200, 10, 100, 60));
    const auto findOwner = [&](int x, int y) -> const VOleObject* {
        HandleMessages();
        const HWND found = ::WindowFromPoint(At(x, y));
        for (const auto* object : {first.get(), second.get()})
            if (const HWND window = object->GetInplaceWindowHandle();
                found == window || ::IsChild(window, found))
                return object;
        return nullptr;
    };
    second->Move(VPoint(60, 30));
    EXPECT_EQ(findOwner(80, 50), second.get());
    first->Select(true);
    EXPECT_EQ(findOwner(80, 50), first.get());
}

// Its remains would be seen, and clicks would miss it.
TEST_F(ContainerTest, ScrollsWithTheForm) {
    form.ChangeStyle(WS_VSCROLL, true, true);
    form.SetVirtualClientRectangle(VRect(0, 0, 400, 800));
    form.SetAutomaticScrolling(true);
    const auto object = Add(VRect(10, 100, 100, 30));
    HandleMessages();
    const int before = form.GetScrollPosition(VScrollDir::Vertical);
    ::SendMessage(form.GetHandle(), WM_VSCROLL, SB_PAGEDOWN, 0);
    HandleMessages();
    const int distance = form.GetScrollPosition(VScrollDir::Vertical) - before;
    ASSERT_GT(distance, 0);
    form.Invalidate(true);
    HandleMessages();
    EXPECT_EQ(GetPixel(10, 100 - distance), RGB(0, 0, 0));
    EXPECT_NE(GetPixel(10, 100), RGB(0, 0, 0));
    tp::Click(At(50, 110 - distance));
    HandleMessages();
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
    HandleMessages();
    EXPECT_EQ(GetPixel(60, 60), kGreen);

    EXPECT_TRUE(picture->Clip(false));
    ASSERT_TRUE(container->Paste());
    VOleObject* copy = container->GetFirstObject();
    ASSERT_NE(copy, picture);
    copy->Move(VPoint(200, 60));
    HandleMessages();
    EXPECT_EQ(GetPixel(210, 70), kGreen);

    const VIcon icon(::LoadIcon(nullptr, IDI_APPLICATION), false);
    EXPECT_TRUE(copy->SetIconicAspect(icon));
    EXPECT_TRUE(copy->SetUseIconicAspect(true));
    HandleMessages();
    EXPECT_NE(GetPixel(202, 62), kGreen);
    EXPECT_TRUE(copy->SetUseIconicAspect(false));
    HandleMessages();
    EXPECT_EQ(GetPixel(210, 70), kGreen);
}

// --- The mouse ---

// Holds the left button for as long as a drag needs to begin. The pointer may come by another
// place.
void Drag(POINT from, POINT to, const std::vector<int>& keys = {}, const POINT* by = nullptr) {
    tp::MovePointer(from.x, from.y);
    tp::PressButton(VK_LBUTTON);
    HandleMessages();
    ::Sleep(250);
    for (const int key : keys)
        tp::PressKey(key);
    tp::MovePointer(from.x + 5, from.y + 5);
    if (by) {
        tp::MovePointer(by->x, by->y);
        tp::PressKeys({VK_SHIFT});  // moves in a row become one
    }
    tp::MovePointer(to.x, to.y);
    tp::ReleaseButton(VK_LBUTTON);
    for (const int key : keys)
        tp::ReleaseKey(key);
    HandleMessages();
}

TEST_F(ContainerTest, ActivatesWhatIsClickedTwice) {
    const auto object = Add(VRect(10, 10, 190, 30));
    Events events;
    events.Name(*object, "object");
    tp::Click(At(50, 25));
    HandleMessages();
    EXPECT_EQ(events.Take(), "object.MouseMoveEvent object.LeftButtonDownEvent "
                             "object.LeftButtonUpEvent object.ClickEvent");
    EXPECT_TRUE(object->GetSelected());
    EXPECT_FALSE(object->GetActive());
    tp::DoubleClick(At(150, 25));
    HandleMessages();
    EXPECT_TRUE(object->GetActive());
    tp::Click(At(300, 200));
    HandleMessages();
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
    // Where it comes in, an object lies already.
    Drag(At(115, 115), {there.x, there.y + 100}, {}, &there);
    EXPECT_EQ(target.GetOleObjectCount(), 2);
}

TEST_F(ContainerTest, LetsHandlersDecideWhatIsDropped) {
    container->SetDisableOleDragDrop(false);
    const auto object = Add(VRect(10, 10, 100, 30));
    unsigned int offered = kDragNone;
    Events events;
    events.On<VDragEventData>(form, DragDropEvent, [&](VDragEventData& data) {
        offered = std::exchange(data.info->effect, kDragNone);
        return true;
    });
    Drag(At(50, 25), At(150, 125));
    EXPECT_EQ(offered, kDragMove);
    EXPECT_EQ(object->GetRectangle(), VRect(10, 10, 100, 30));
    EXPECT_TRUE(object->GetOpened());
    EXPECT_EQ(container->GetOleObjectCount(), 1);
}

TEST_F(ContainerTest, AsksWhatToInsertAndHowToPaste) {
    std::string asked;
    int answer = IDOK;
    tp::AnswerDialogs([&](const tp::ModalDialog& dialog) {
        asked += dialog.caption + "|";
        return answer;
    });
    VOleObject object;
    ASSERT_TRUE(object.Create(container.get()));
    EXPECT_EQ(object.GetClass(), "Test.Hosted");
    EXPECT_TRUE(object.GetActive());
    object.Clip(false);
    EXPECT_TRUE(container->PasteSpecial(true));
    EXPECT_EQ(container->GetOleObjectCount(), 2);
    answer = IDCANCEL;
    EXPECT_FALSE(container->PasteSpecial(true));
    VOleObject none;
    EXPECT_FALSE(none.Create(container.get()));
    EXPECT_EQ(container->GetOleObjectCount(), 2);
    EXPECT_EQ(asked, "Insert Object|Paste Special|Paste Special|Insert Object|");

    asked.clear();
    EXPECT_FALSE(none.Create(container.get(), "Nobody.Knows"));
    EXPECT_EQ(asked, "Vantrel Create OLE Object|");
    EXPECT_EQ(container->GetOleObjectCount(), 2);
    tp::AnswerDialogs({});
}

// The program only has to go on.
TEST(HandlersOfTheMouse, MayDoAnything) {
    const HostedClass offered;
    const VEventID ofObjects[] = {MouseMoveEvent,        LeftButtonDownEvent, LeftButtonUpEvent,
                                  LeftButtonDoubleEvent, ClickEvent,          ContextMenuEvent,
                                  DragStartEvent,        DragEndEvent};
    const VEventID ofForms[] = {DragEnterEvent, DragOverEvent, DragDropEvent, NewObjectEvent};
    const auto tryIt = [&](VEventID event, bool isOfForm, int deed) {
        SCOPED_TRACE(VEventGeneratorSpy::EventName(event) + std::string(" ") +
                     std::to_string(deed));
        VForm form;
        auto container = std::make_unique<VOleContainer>(&form);
        auto object = std::make_unique<VOleObject>();
        form.Create(nullptr, VRect(20, 20, 420, 260), "Form", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0);
        container->InitializeContainer();
        container->SetDisableOleDragDrop(false);
        const VRect place(10, 10, 100, 30);
        ASSERT_TRUE(object->Create(container.get(), "Test.Hosted", &place));
        int count = 0;
        Events events;
        events.On(isOfForm ? static_cast<VEventGenerator&>(form) : *object, event, [&](auto&) {
            if (count++)
                return false;
            if (deed == 0)
                object.reset();
            else if (deed == 1)
                container.reset();
            else
                ::DestroyWindow(form.GetHandle());
            return false;
        });
        const POINT at{60, 70};
        HandleMessages();
        if (event == NewObjectEvent) {
            object->Clip(false);
            container->Paste();
        } else if (isOfForm || event == DragStartEvent || event == DragEndEvent) {
            Drag(at, {200, 170}, {VK_CONTROL});
        } else {
            tp::DoubleClick(at);
            HandleMessages();
            tp::Click({at.x + 20, at.y}, VK_RBUTTON);
            tp::PressKeys({VK_ESCAPE});
            HandleMessages();
        }
        EXPECT_GT(count, 0);
    };
    for (int deed = 0; deed < 3; ++deed) {
        for (const VEventID event : ofObjects)
            tryIt(event, false, deed);
        for (const VEventID event : ofForms)
            tryIt(event, true, deed);
    }
}

// Nobody else could delete what the container has made.
TEST_F(ContainerTest, DeletesItsOwnObjectsWhenTheyAreCut) {
    const auto object = Add(VRect(10, 10, 190, 30));
    ASSERT_TRUE(object->Clip(true));
    EXPECT_FALSE(object->GetOpened());
    ASSERT_TRUE(container->Paste());
    const VLink<VOleObject> pasted = container->GetFirstObject();
    ASSERT_TRUE(pasted->Clip(true));
    VApplication::ForceDelete();
    EXPECT_FALSE(pasted);
    EXPECT_TRUE(container->GetPasteValid());
}

// The person chooses from the object's menu.
TEST_F(ContainerTest, OffersWhatCanBeDoneWithAnObject) {
    const auto choose = [&](const std::vector<int>& keys) {
        tp::Click(At(50, 25), VK_RBUTTON);
        for (const int key : keys)
            tp::PressKeys({key});
        HandleMessages();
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

// --- Files ---

class DocumentTest : public ContainerTest {
protected:
    DocumentTest() {
        tp::AnswerDialogs([this](const tp::ModalDialog& dialog) {
            boxes += dialog.text + "|";
            return IDOK;
        });
    }
    ~DocumentTest() override { tp::AnswerDialogs({}); }

    // As another start of the program.
    void Open() {
        container.reset();
        container = std::make_unique<VOleContainer>(&form);
        EXPECT_TRUE(container->InitializeContainer(&file));
        HandleMessages();
    }

    static std::string GetTexts() {
        std::string texts;
        for (const Hosted* object : Hosted::all)
            texts += object->text + "|";
        return texts;
    }

    std::string ReadFile() const {
        std::ifstream stream(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    // The numbers in the file's list of objects, of which others may take the place.
    std::vector<int32_t> UseList(const std::function<void(std::vector<int32_t>&)>& change = {}) {
        platform::Held<IStorage> storage;
        platform::Held<IStream> stream;
        const DWORD mode = (change ? STGM_READWRITE : STGM_READ) | STGM_SHARE_EXCLUSIVE;
        ::StgOpenStorage(file.GetUnicodeText(), nullptr, mode, nullptr, 0, storage.Receive());
        storage->OpenStream(u"VOleObjectList", nullptr, mode, 0, stream.Receive());
        std::vector<int32_t> numbers(200);
        ULONG size = 0;
        stream->Read(numbers.data(), numbers.size() * 4, &size);
        numbers.resize(size / 4);
        if (change) {
            change(numbers);
            stream->Seek({}, STREAM_SEEK_SET, nullptr);
            stream->Write(numbers.data(), numbers.size() * 4, nullptr);
        }
        return numbers;
    }

    const std::string path = std::string(getenv("HOME")) + "/board.doc";
    VString file = path.c_str();
    std::string boxes;  // the texts of message boxes
};

TEST_F(DocumentTest, OpensAsItWasSaved) {
    const VRect lower(12, 13, 180, 26), upper(30, 26, 60, 52);
    const auto first = Add(lower), second = Add(upper);
    Hosted::all[0]->Change("first");
    Hosted::all[1]->Change("second");
    first->SetAutoActivateVerb(static_cast<VOleObjectVerb>(1));
    EXPECT_FALSE(container->SaveContainer()) << "it has no name yet";
    EXPECT_TRUE(container->GetDirty());
    EXPECT_TRUE(container->SaveContainer(&file));
    EXPECT_FALSE(container->GetDirty());
    EXPECT_EQ(UseList(), (std::vector<int32_t>{12, 2,   1,  56, 2, 2, 0xDB9, 20, 16, 60,    48,
                                               0,  0,   1,  -1, 0, 0, 56,    1,  2,  0xDB9, 8,
                                               8,  128, 24, 0,  0, 1, -1,    0,  1}));

    Open();
    EXPECT_FALSE(container->GetDirty());
    EXPECT_EQ(GetTexts(), "second|first|");
    ASSERT_EQ(container->GetOleObjectCount(), 2);
    EXPECT_EQ(container->GetCurrentObject(), container->GetFirstObject());
    EXPECT_EQ(container->GetOleObject(0)->GetRectangle(), upper);
    EXPECT_EQ(container->GetOleObject(1)->GetRectangle(), lower);
    EXPECT_EQ(container->GetOleObject(1)->GetAutoActivateVerb(), static_cast<VOleObjectVerb>(1));

    const std::function<void()> edits[] = {
        [&] { Hosted::all[1]->Change("again"); },
        [&] { container->GetOleObject(0)->Move(VPoint(60, 26)); },
        [&] { container->GetOleObject(0)->SetDraggable(false); },
        [&] { container->Paste(); },
        [&] { delete container->GetOleObject(0); },
    };
    container->GetOleObject(1)->Clip(false);
    for (const auto& edit : edits) {
        EXPECT_FALSE(container->GetDirty());
        edit();
        EXPECT_TRUE(container->GetDirty());
        EXPECT_TRUE(container->SaveContainer());
    }
    Open();
    EXPECT_EQ(GetTexts(), "second|again|");
    EXPECT_EQ(boxes, "");
}

TEST_F(DocumentTest, AFullDiskLeavesTheOldFileOrNone) {
    const auto object = Add(VRect(10, 10, 190, 30));
    const auto saveWith = [&](rlim_t room) {
        rlimit limit;
        getrlimit(RLIMIT_FSIZE, &limit);
        auto* oldHandler = std::signal(SIGXFSZ, SIG_IGN);
        const rlimit less{room, limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &less);
        const bool isSaved = container->SaveContainer(&file);
        setrlimit(RLIMIT_FSIZE, &limit);
        std::signal(SIGXFSZ, oldHandler);
        return isSaved;
    };
    std::filesystem::remove(path);
    EXPECT_FALSE(saveWith(2000)) << "an empty document would fit";
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_TRUE(container->SaveContainer(&file));
    Hosted::all[0]->Change(std::string(150, 'x'));
    EXPECT_FALSE(saveWith(0));
    EXPECT_TRUE(container->GetDirty());
    Open();
    EXPECT_EQ(GetTexts(), "text|");
}

TEST_F(DocumentTest, AnObjectThatCantBeSavedKeepsItsFormerState) {
    const auto first = Add(VRect(10, 10, 190, 30)), second = Add(VRect(10, 50, 190, 30));
    EXPECT_TRUE(container->SaveContainer(&file));
    Hosted::next.saving = E_FAIL;
    const auto unsaved = Add(VRect(10, 90, 190, 30));
    for (Hosted* object : Hosted::all)
        object->Change("changed");
    Hosted::all[0]->behaviour.saving = E_FAIL;
    EXPECT_FALSE(container->SaveContainer());
    EXPECT_TRUE(container->GetDirty());
    Open();
    EXPECT_EQ(GetTexts(), "changed|text|");
    EXPECT_EQ(boxes, "");
}

TEST_F(DocumentTest, ObjectsWithoutAClassHereKeepTheirData) {
    auto other = std::make_unique<HostedClass>(1, "Test.Other");
    VOleObject missing;
    EXPECT_TRUE(missing.Create(container.get(), "Test.Other"));
    const auto object = Add(VRect(10, 10, 190, 30));
    Hosted::all[0]->Change("of another class");
    EXPECT_TRUE(container->SaveContainer(&file));
    other.reset();
    Open();
    EXPECT_EQ(GetTexts(), "text|");
    EXPECT_EQ(container->GetOleObjectCount(), 2);
    EXPECT_EQ(std::ranges::count(boxes, '|'), 1) << boxes;
    Hosted::all[0]->Change("changed");
    EXPECT_TRUE(container->SaveContainer());
    other = std::make_unique<HostedClass>(1, "Test.Other");
    Open();
    EXPECT_EQ(GetTexts(), "changed|of another class|");
}

TEST_F(DocumentTest, ReadsListsWithLongerOrShorterRecords) {
    const auto first = Add(VRect(12, 13, 180, 26)), second = Add(VRect(30, 26, 60, 52));
    first->SetAutoActivateVerb(VOleObjectVerb::Open);
    for (const int fields : {15, 13}) {
        SCOPED_TRACE(fields);
        container->SaveContainer(&file);
        UseList([&](std::vector<int32_t>& list) {
            std::vector<int32_t> changed{16, 2, 1, 99};
            for (const size_t record : {3, 3 + 14}) {
                std::vector<int32_t> numbers(&list[record], &list[record] + 14);
                numbers.resize(fields, 99);
                numbers[0] = 4 * fields;
                changed.insert(changed.end(), numbers.begin(), numbers.end());
            }
            list = changed;
        });
        Open();
        EXPECT_EQ(boxes, "");
        ASSERT_EQ(container->GetOleObjectCount(), 2);
        const VOleObject& lower = *container->GetOleObject(1);
        EXPECT_EQ(lower.GetRectangle(), VRect(12, 13, 180, 26));
        EXPECT_EQ(lower.GetAutoActivateVerb(),
                  fields > 13 ? VOleObjectVerb::Open : VOleObjectVerb::Primary);
    }
}

TEST_F(DocumentTest, WhatIsWrongWithAFileStaysInIt) {
    using List = std::vector<int32_t>;
    constexpr size_t kFirst = 3, kSecond = 3 + 14;  // records
    const auto put = [&](size_t place, int32_t number) {
        return [=, this] { UseList([=](List& list) { list[place] = number; }); };
    };
    const struct {
        const char* name;
        std::function<void()> damage;
        unsigned int objects;
    } cases[] = {
        {"foreign", [&] { std::ofstream(path) << "Dear Sir"; }, 0},
        {"of another program",
         [&] {
             platform::Held<IStorage> storage;
             ::StgCreateDocfile(file.GetUnicodeText(),
                                STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0,
                                storage.Receive());
         },
         0},
        {"cut", [&] { std::filesystem::resize_file(path, ReadFile().size() / 2); }, 0},
        {"no list",
         [&] {
             platform::Held<IStorage> storage;
             ::StgOpenStorage(file.GetUnicodeText(), nullptr, STGM_READWRITE | STGM_SHARE_EXCLUSIVE,
                              nullptr, 0, storage.Receive());
             storage->DestroyElement(u"VOleObjectList");
         },
         0},
        {"header's size", put(0, INT_MAX), 0},
        {"too many", put(1, -1), 2},
        {"records' size", put(kFirst, 0), 0},
        {"number without data", put(kFirst + 1, 7), 1},
        {"number that is taken", put(kSecond + 1, 2), 1},
        {"number beyond the last", put(kFirst + 1, 32767), 1},
        {"kind", put(kFirst + 2, 8), 1},
        {"flags", put(kFirst + 3, 0x1000), 1},
        {"place", put(kFirst + 4, INT_MIN), 1},
        {"aspect", put(kFirst + 10, 2), 1},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        container = std::make_unique<VOleContainer>(&form);
        container->InitializeContainer();
        const auto first = Add(VRect(10, 10, 190, 30)), second = Add(VRect(10, 50, 190, 30));
        ASSERT_TRUE(container->SaveContainer(&file));
        container.reset();
        each.damage();
        const std::string before = ReadFile();
        boxes.clear();
        Open();
        EXPECT_EQ(std::ranges::count(boxes, '|'), 1) << boxes;
        EXPECT_EQ(container->GetOleObjectCount(), each.objects);
        EXPECT_FALSE(container->SaveContainer());
        EXPECT_EQ(ReadFile(), before);
        EXPECT_TRUE(container->SaveContainer(&file)) << "it was named again";
    }
}

TEST_F(DocumentTest, LinksFindTheirSourcesBesideTheFile) {
    namespace fs = std::filesystem;
    const fs::path home = getenv("HOME"), folder = home / "a", moved = home / "b";
    const auto write = [](const fs::path& path, const char* text, int hour) {
        std::ofstream(path) << text;
        fs::last_write_time(path, fs::file_time_type(std::chrono::hours(hour)));
    };
    fs::create_directories(folder);
    write(folder / "one.hosted", "one", 1);
    const VString source = (folder / "one.hosted").c_str();
    VOleObject copy, link;
    ASSERT_TRUE(copy.CreateFromFile(container.get(), source));
    ASSERT_TRUE(link.CreateLink(container.get(), source));
    EXPECT_FALSE(copy.GetLinked());
    EXPECT_TRUE(link.GetLinked());
    EXPECT_EQ(GetTexts(), "one|one|");
    file = (folder / "board.doc").c_str();
    EXPECT_TRUE(container->SaveContainer(&file));
    container.reset();

    // The whole folder is somewhere else now, where nothing has changed.
    fs::rename(folder, moved);
    fs::create_directories(folder);
    write(folder / "one.hosted", "left behind", 2);
    file = (moved / "board.doc").c_str();
    Open();
    EXPECT_TRUE(container->GetHasLinks());
    write(moved / "one.hosted", "changed", 3);
    Open();
    EXPECT_EQ(GetTexts(), "changed|one|");
    EXPECT_TRUE(container->GetDirty()) << "the link has another picture";
    EXPECT_TRUE(container->SaveContainer());
    Open();
    EXPECT_FALSE(container->GetDirty());

    // The person breaks it.
    tp::AnswerDialogs([](const tp::ModalDialog& dialog) {
        const HWND button = ::FindWindowEx(dialog.window, nullptr, "BUTTON", "&Break Link");
        ::SendMessage(button, BM_CLICK, 0, 0);
        return IDCANCEL;
    });
    EXPECT_TRUE(container->EditLinks());
    EXPECT_FALSE(container->GetHasLinks());
    EXPECT_TRUE(container->GetDirty());
    EXPECT_EQ(boxes, "");
}

TEST_F(DocumentTest, HandlersOfItsObjectsMayDoAnything) {
    const auto first = Add(VRect(10, 10, 190, 30)), second = Add(VRect(10, 50, 190, 30));
    ASSERT_TRUE(container->SaveContainer(&file));
    VOleObject third;
    const struct {
        const char* name;
        std::function<void(VOleObject* object)> act;
        size_t objects;
    } deeds[] = {
        {"delete it", [](VOleObject* object) { delete object; }, 1},
        {"add one", [&](VOleObject*) { third.Create(container.get(), "Test.Hosted"); }, 3},
        {"save", [&](VOleObject*) { EXPECT_TRUE(container->SaveContainer(&file)); }, 2},
        {"load it again", [&](VOleObject*) { container->LoadContainer(file); }, 2},
        {"open another document", [&](VOleObject*) { container->InitializeContainer(); }, 0},
        {"delete the container", [&](VOleObject*) { container.reset(); }, 0},
        {"end the form's window", [&](VOleObject*) { ::DestroyWindow(form.GetHandle()); }, 2},
    };
    for (const auto& deed : deeds) {
        SCOPED_TRACE(deed.name);
        int count = 0;
        Events events;
        events.On(form, NewObjectEvent, [&](VEventData& data) {
            if (!count++)
                deed.act(static_cast<VOleNewObjectEventData&>(data).object);
            return true;
        });
        container = std::make_unique<VOleContainer>(&form);
        container->InitializeContainer(&file);
        HandleMessages();
        EXPECT_EQ(Hosted::all.size(), deed.objects);
        EXPECT_EQ(container && container->GetDirty(), deed.objects == 1 || deed.objects == 3);
    }
}

// Whatever an object tells while it is saved or loaded, somebody may listen.
TEST_F(DocumentTest, MayEndWhileItsObjectsAreSavedOrLoaded) {
    const struct {
        const char* name;
        std::function<void()> act;
    } deeds[] = {
        {"delete the objects", [&] { container->DestroyObjects(true); }},
        {"load again", [&] { container->LoadContainer(file); }},
        {"open another document", [&] { container->InitializeContainer(); }},
        {"close it", [&] { container->UninitializeContainer(); }},
        {"delete the container", [&] { container.reset(); }},
        {"end the form's window", [&] { ::DestroyWindow(form.GetHandle()); }},
    };
    const auto first = Add(VRect(10, 10, 190, 30)), second = Add(VRect(10, 50, 190, 30));
    ASSERT_TRUE(container->SaveContainer(&file));
    const std::string before = ReadFile();
    for (const auto& deed : deeds)
        for (const char* call :
             {"GetMiscStatus", "Load", "SetClientSite", "SetExtent", "Save", "SaveCompleted"}) {
            SCOPED_TRACE(std::string(deed.name) + " in " + call);
            int count = 0;
            Hosted::next.during = [&, call](const std::string& now) {
                if (now == call && !count++)
                    deed.act();
            };
            container = std::make_unique<VOleContainer>(&form);
            container->InitializeContainer(&file);
            if (container)
                container->SaveContainer();
            HandleMessages();
            container.reset();
            Hosted::next.during = nullptr;
            EXPECT_GT(count, 0);
            EXPECT_TRUE(Hosted::all.empty());
            std::ofstream(path, std::ios::binary) << before;
        }
}

}  // namespace
