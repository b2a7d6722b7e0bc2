// What dragging does by itself: a window with a source tag gives its text to those that take the
// tag.
#include "commctrl.h"
#include "vbitmap.h"
#include "vcanvas.h"
#include "vdragdrop.h"
#include "vwindow/details.h"
#include "winuser.h"

VString VWindow::GetDragSourceTag() const {
    return fDetails ? fDetails->dragSourceTag : VString("");
}

VString VWindow::GetDragTargetTag() const {
    return fDetails ? fDetails->dragTargetTag : VString("");
}

bool VWindow::SetDragSourceTag(const VString& tag) {
    GetDetails().dragSourceTag = tag.Strip();
    return true;
}

bool VWindow::SetDragTargetTag(const VString& tag) {
    GetDetails().dragTargetTag = tag.Strip();
    return true;
}

bool VWindow::FillDragEventData(VDragEventData& data) const {
    if (::GetCapture())
        return false;
    data.texts.SetCount(1);
    data.texts[0] = GetText();
    return true;
}

// A picture of a text as the window would show it.
static void MakeDragImage(VWindow& window, const VString& text, VImageList& image) {
    const VFont font = window.GetFont(true);
    const VColor background = window.GetBackColor(true);
    VDisplayCanvas screen(&window);
    screen.SetFont(font);
    VRect area;
    screen.DrawText(VPoint(), text.GetAnsiText(), -1, &area);

    VCanvas canvas(screen, true);
    VBitmap bitmap(screen.GetHandle(), area.width, area.height);
    canvas.SetBitmap(bitmap);
    canvas.SetFont(font);
    canvas.SetTextColor(window.GetForeColor(true));
    const VBrush brush(background);
    canvas.FillRectangle(area, &brush);
    canvas.SetBackMode(TRANSPARENT);
    canvas.DrawText(area, text.GetAnsiText(), -1, DT_NOPREFIX);
    canvas.Clear();

    image.Create(area.width, area.height, ILC_MASK, 10, 5);
    image.AddMaskedBitmap(bitmap, background);
}

bool VWindow::DragStartHandler(VWindow*, VDragEventData* data) {
    data->result = kDragCancelled;
    data->tag = GetDragSourceTag();
    if (data->tag.GetEmpty())
        return true;
    if (!CallEventHandler(DragFillEvent, this, data))
        FillDragEventData(*data);
    const bool hasText = data->texts.GetCount() > 0 && !data->texts[0].GetEmpty();
    if (!data->image.GetHandle() && hasText)
        MakeDragImage(*this, data->texts[0], data->image);
    if (data->image.GetHandle()) {
        data->image.BeginDrag(0, data->info ? &data->info->hotSpot : nullptr);
        data->image.DragEnter(nullptr, nullptr, true);
    }
    data->result = kDragStart;
    return true;
}

bool VWindow::DragFillHandler(VWindow*, VDragEventData* data) {
    FillDragEventData(*data);
    return true;
}

static bool TakesTag(const VString& targetTag, const VString& sourceTag) {
    if (targetTag == "*")
        return true;
    if (targetTag.GetEmpty() || sourceTag.GetEmpty())
        return false;
    const VArray<VString> tags = targetTag.Parse(";", true, "\"'");
    for (int i = 0; i < tags.GetCount(); i++)
        if (!VString::Compare(tags[i], sourceTag, false))
            return true;
    return false;
}

bool VWindow::DragOverHandler(VWindow*, VDragEventData* data) {
    if (!GetEnabled() || !TakesTag(GetDragTargetTag(), data->tag))
        data->effect = kDragNone;
    return true;
}

bool VWindow::DragEnterHandler(VWindow* source, VDragEventData* data) {
    return DragOverHandler(source, data);
}

bool VWindow::DragFeedbackHandler(VWindow*, VDragEventData* data) {
    if (data->image.GetHandle()) {
        data->image.DragMove(&data->point, true);
        data->result = kDragUseDefaultCursors;
    }
    return true;
}

bool VWindow::DragContinueHandler(VWindow*, VDragEventData* data) {
    if (data->cancelled)
        data->result = kDragCancelled;
    return true;
}

bool VWindow::DragLeaveHandler(VWindow*, VDragEventData*) {
    return true;
}

bool VWindow::DragDropHandler(VWindow*, VDragEventData* data) {
    if (data->image.GetHandle())
        data->image.DragLeave(nullptr);
    if (GetEnabled() && data->texts.GetCount() > 0) {
        SetText(data->texts[0]);
        Update(true);
    }
    return true;
}

bool VWindow::DragEndHandler(VWindow*, VDragEventData* data) {
    if (data->image.GetHandle()) {
        data->image.DragLeave(nullptr);
        data->image.EndDrag();
    }
    if (VDragInfo* info = data->info) {
        if (info->ownsDragImage)
            delete info->dragImage;
        info->dragImage = nullptr;
        info->ownsDragImage = false;
    }
    data->result = kDragCancelled;
    return true;
}
