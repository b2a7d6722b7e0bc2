#include "board.h"

#include <algorithm>
#include <cstdlib>

#include "commands.h"
#include "vapplication.h"
#include "vcolor.h"
#include "vcommondialog.h"
#include "vicon.h"
#include "vmessagebox.h"
#include "vwindowevent.h"
#include "windows.h"

void Board::Create(VWindow& parent, VOleContainer& frame, const VString& file) {
    SetBackColor(VColorValue::Window);
    VForm::Create(&parent, VRect(), "Board",
                  WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN | WS_HSCROLL | WS_VSCROLL,
                  WS_EX_CONTROLPARENT);
    SetVirtualClientRectangle(VRect(0, 0, 1600, 1200));
    SetAutomaticScrolling(true);
    fObjects.SetDesignMode(true);  // so that there are handles
    fObjects.SetDisableOleDragDrop(false);
    SetEventHandler(NewObjectEvent, this, &Board::Added);
    fFile = file;
    fObjects.InitializeContainer(fFile.Exists() ? &fFile : nullptr);
    fObjects.SetInplaceFrame(&frame);
    SetEventHandler(LeftButtonDownEvent, this, &Board::Pressed);
    SetEventHandler(MouseMoveEvent, this, &Board::Moved);
    SetEventHandler(LeftButtonUpEvent, this, &Board::Released);
    SetEventHandler(KeyDownEvent, this, &Board::KeyPressed);
}

bool Board::Save() {
    if (!fObjects.GetDirty())
        return true;
    // A file that couldn't be read isn't named again, and stays until somebody puts it aside.
    const bool isFree = fObjects.GetDocFile().GetEmpty() || !fFile.Exists();
    return fObjects.SaveContainer(isFree ? &fFile : nullptr);
}

static bool CloseIfLinked(const VLink<VOleObject>& object) {
    if (!object->GetLinked() || !object->GetActive())
        return true;
    object->SetActive(false);
    return !object || !object->GetActive();
}

bool Board::CloseLinked() {
    for (unsigned int i = 0; i < fObjects.GetOleObjectCount(); ++i)
        if (!CloseIfLinked(fObjects.GetOleObject(i)))
            return false;
    return true;
}

// --- Commands ---

bool Board::Can(int command) const {
    // Who works with the appointments doesn't mean the note that was chosen last.
    const bool isUsed = GetFocus() || ::IsChild(GetHandle(), ::GetFocus());
    const VOleObject* current = isUsed ? fObjects.GetCurrentObject() : nullptr;
    switch (command) {
    case kSave: return fObjects.GetDirty();
    case kCut:
    case kCopy: return current && current->GetClippable();
    case kDelete:
    case kConvert: return current;
    case kPaste: return fObjects.GetPasteValid();
    case kNext: return fObjects.GetFirstObject();
    default: return true;
    }
}

void Board::Do(int command) {
    VOleObject* current = fObjects.GetCurrentObject();
    switch (command) {
    case kSave:
        if (!Save())
            VMessageBox::Message(this, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Planner",
                                 "The board can't be saved. The file is as it was.");
        break;
    case kCopy: current->Clip(false); break;
    case kCut: current->Clip(true); break;
    case kPaste: Paste(); break;
    case kDelete:
        if (VMessageBox::Message(this, VMessageBoxLevel::Question, VMessageBoxButton::OKCancel,
                                 "Planner",
                                 "Delete the selected object?") == VMessageBoxReturn::OK &&
            CloseIfLinked(current))
            LeaveAway(*current);
        break;
    case kConvert:
        if (current->ConvertObject()) {
            Prepare(*current);
            TakeOwnSize(*current);
        }
        break;
    case kInsertNote:
        Insert([&](VOleObject& note) { return note.Create(&fObjects, "Planner.Note"); });
        break;
    case kInsertCalendar:
        Insert([&](VOleObject& day) { return day.Create(&fObjects, "Planner.Calendar"); });
        break;
    case kInsertOther:  // which the person chooses
        Insert([&](VOleObject& object) { return object.Create(&fObjects); });
        break;
    case kInsertFile: InsertFile(); break;
    case kNext:  // the one that was chosen longest ago lies at the bottom
        SetFocus();
        fObjects.GetOleObject(fObjects.GetOleObjectCount() - 1)->Select(true);
        break;
    case kArrange: fObjects.SetAllowInplaceActive(IsArranged()); break;
    }
}

static constexpr int kGap = 16;  // around new objects

// Where no other one lies yet, row by row.
VPoint Board::FindPlace(const VOleObject& object) const {
    constexpr int kStep = 4;
    const VRect room = GetClientRectangle();
    const VPoint size = object.GetSize();
    const auto isFree = [&](int x, int y) {
        const VRect place(x - kGap, y - kGap, size.x + 2 * kGap, size.y + 2 * kGap);
        for (unsigned int i = 0; i < fObjects.GetOleObjectCount(); ++i)
            if (const VOleObject* other = fObjects.GetOleObject(i);
                other != &object && other->GetRectangle().Intersects(place))
                return false;
        return true;
    };
    for (int y = kGap; y + size.y < room.height; y += kStep)
        for (int x = kGap; x + size.x < room.width; x += kStep)
            if (isFree(x, y))
                return VPoint(x, y);
    return FindCorner(object, VPoint(kGap, kGap));
}

// The first place from there on that covers no other object's corner. What would leave the sight
// goes on at the opposite edge.
VPoint Board::FindCorner(const VOleObject& object, const VPoint& start) const {
    constexpr int kStep = 24;
    const VRect room = GetClientRectangle();
    const VPoint size = object.GetSize();
    const auto isTaken = [&](const VPoint& corner) {
        for (unsigned int i = 0; i < fObjects.GetOleObjectCount(); ++i) {
            const VOleObject* other = fObjects.GetOleObject(i);
            const VRect place = other->GetRectangle();
            if (other != &object && std::abs(place.x - corner.x) < kStep / 2 &&
                std::abs(place.y - corner.y) < kStep / 2)
                return true;
        }
        return false;
    };
    const auto keepInside = [](int at, int end) {
        return kGap + std::max(at - kGap, 0) % std::max(end - kGap, 1);
    };
    VPoint corner;
    for (int i = 0; i <= static_cast<int>(fObjects.GetOleObjectCount()); ++i) {
        corner.x = keepInside(start.x + i * kStep, room.width - size.x);
        corner.y = keepInside(start.y + i * kStep, room.height - size.y);
        if (!isTaken(corner))
            break;
    }
    return corner;
}

// Selected objects show it, and icons aren't stretched.
void Board::Prepare(VOleObject& object) {
    object.SetDrawSelectHandles(true);
    object.SetDrawMode(object.GetUseIconicAspect() ? VOleDrawMode::OwnSize
                                                   : VOleDrawMode::Stretched);
}

bool Board::Added(VObject*, VOleNewObjectEventData* data) {
    Prepare(*data->object);
    data->object->SetUseObjectExtents(false);  // pasted ones have it until then
    return false;
}

// The person may give it another one afterwards.
void Board::TakeOwnSize(VOleObject& object) {
    object.SetUseObjectExtents(true);
    object.SetUseObjectExtents(false);
}

// The object begins with the size that it likes best.
void Board::Insert(const std::function<bool(VOleObject&)>& make) {
    auto object = std::make_unique<VOleObject>();
    object->SetUseObjectExtents(true);
    if (!make(*object))
        return;
    Prepare(*object);
    object->SetUseObjectExtents(false);
    object->Move(FindPlace(*object));
    std::erase_if(fInserted, [](const auto& each) { return !each->GetOpened(); });
    fInserted.push_back(std::move(object));
    SetFocus();  // which an object that is edited takes over
    if (fInserted.back()->GetLinked())
        fInserted.back()->Select(true);  // its source would open in a window of its own
    else
        fInserted.back()->DoVerb(VOleObjectVerb::Show);
}

void Board::InsertFile() {
    const VFileFilter filters[] = {{"Notes", "*.note"}, {"All files", "*.*"}, {}};
    VFileDialog dialog;
    if (dialog.PromptForOpen(this, "", "Insert a note", filters))
        Insert(
            [&](VOleObject& note) { return note.CreateFromFile(&fObjects, dialog.GetFilePath()); });
}

// Beside the object that was copied.
void Board::Paste() {
    SetFocus();
    VOleObject* pasted = fObjects.Paste() ? fObjects.GetCurrentObject() : nullptr;
    if (!pasted)
        return;
    const VRect place = pasted->GetRectangle();
    pasted->Move(FindCorner(*pasted, VPoint(place.x, place.y)));
}

// Objects that the container has made are to be deleted, too.
void Board::LeaveAway(VOleObject& object) {
    object.Destroy();
    if (std::ranges::find(fInserted, &object, &std::unique_ptr<VOleObject>::get) == fInserted.end())
        VApplication::RegisterDeleteObject(&object);
}

// --- Mouse and keys ---

// An object that is being edited has the mouse for itself.
Board::Grip Board::FindGrip(const VPoint& point) const {
    constexpr int kReach = 6;
    const auto findSide = [&](int at, int from, int size) {
        return at < from + kReach ? -1 : at >= from + size - kReach ? 1 : 0;
    };
    for (unsigned int i = 0; i < fObjects.GetOleObjectCount(); ++i) {
        VOleObject* object = fObjects.GetOleObject(i);
        const VRect place = object->GetRectangle();
        if (!place.Contains(point))
            continue;
        const int across = findSide(point.x, place.x, place.width);
        const int down = findSide(point.y, place.y, place.height);
        return {across || down ? object : nullptr, across, down};
    }
    return {};
}

static VStockCursor GetCursorOf(int across, int down) {
    if (!across || !down)
        return across ? VStockCursor::SizeWE : down ? VStockCursor::SizeNS : VStockCursor::Arrow;
    return across == down ? VStockCursor::SizeNWSE : VStockCursor::SizeNESW;
}

bool Board::Pressed(VWindow*, VMouseEventData* data) {
    SetFocus();
    fGrip = FindGrip(VPoint(data->x, data->y));
    if (!fGrip.object)
        return false;
    fGrip.object->Select(true);
    return SetCapture();
}

bool Board::Moved(VWindow*, VMouseEventData* data) {
    constexpr int kLeast = 40;
    const VPoint point(data->x, data->y);
    if (!fGrip.object) {
        const Grip grip = FindGrip(point);
        SetCursor(VCursor(GetCursorOf(grip.across, grip.down)));
        return false;
    }
    RECT place = fGrip.object->GetRectangle().GetRECT();
    if (fGrip.across < 0)
        place.left = std::min(point.x, place.right - kLeast);
    else if (fGrip.across > 0)
        place.right = std::max(point.x, place.left + kLeast);
    if (fGrip.down < 0)
        place.top = std::min(point.y, place.bottom - kLeast);
    else if (fGrip.down > 0)
        place.bottom = std::max(point.y, place.top + kLeast);
    fGrip.object->SetRectangle(place);
    return true;
}

bool Board::Released(VWindow*, VMouseEventData* data) {
    if (!fGrip.object)
        return false;
    Moved(nullptr, data);
    fGrip = {};
    return SetCapture(false);
}

unsigned long Board::GetDialogCode(unsigned int key, long) {
    return key == VK_RETURN ? DLGC_WANTALLKEYS : DLGC_WANTARROWS;
}

// What the mouse does with the selected object. Escape ends its editing.
bool Board::KeyPressed(VWindow*, VKeyPressEventData* data) {
    constexpr int kStep = 8;
    VOleObject* current = fObjects.GetCurrentObject();
    if (!current)
        return false;
    const VRect place = current->GetRectangle();
    switch (data->key) {
    case VK_DELETE: Do(kDelete); break;
    case VK_RETURN: current->DoVerb(VOleObjectVerb::Primary); break;
    case VK_LEFT: current->Move(VPoint(place.x - kStep, place.y)); break;
    case VK_RIGHT: current->Move(VPoint(place.x + kStep, place.y)); break;
    case VK_UP: current->Move(VPoint(place.x, place.y - kStep)); break;
    case VK_DOWN: current->Move(VPoint(place.x, place.y + kStep)); break;
    default: return false;
    }
    return true;
}
