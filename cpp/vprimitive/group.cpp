#include "vapplication/system.h"
#include "vbrush.h"
#include "vcolor.h"
#include "vfont.h"
#include "vpalette.h"
#include "vprimitive.h"
#include "vwindow.h"
#include "vwindowevent.h"

VDrawPrimitiveGroup::VDrawPrimitiveGroup(VWindow* window) : fWindow(window) {}

VDrawPrimitiveGroup::~VDrawPrimitiveGroup() {
    fPrimitives.ClearAndDestroy();
    SetDrawWindow(nullptr);
}

// Listens to the window as long as there is something to draw on it.
void VDrawPrimitiveGroup::Watch() {
    VWindow* wanted = fPrimitives.GetCount() > 0 ? fWindow : nullptr;
    if (wanted == fWatched)
        return;
    if (fWatched)
        fWatched->RemoveEventHandler(PaintEvent, this, &VDrawPrimitiveGroup::PaintEventHandler);
    fWatched = wanted;
    if (wanted)
        wanted->SetEventHandler(PaintEvent, this, &VDrawPrimitiveGroup::PaintEventHandler);
}

VWindow* VDrawPrimitiveGroup::GetDrawWindow() const {
    return fWindow;
}

bool VDrawPrimitiveGroup::SetDrawWindow(VWindow* window) {
    fWindow = window;
    Watch();
    return true;
}

void VDrawPrimitiveGroup::AddDrawPrimitive(VDrawPrimitive* primitive) {
    if (!primitive)
        return;
    fPrimitives.Append(primitive);
    Watch();
}

void VDrawPrimitiveGroup::RemoveDrawPrimitive(VDrawPrimitive* primitive) {
    if (!primitive)
        return;
    fPrimitives.Remove(primitive);
    Watch();
}

// Makes a canvas draw as a primitive is to be drawn.
static void TakeOver(VCanvas& canvas, const VDrawPrimitive& primitive) {
    canvas.SetBrush(primitive.GetBrush());
    canvas.SetFont(primitive.GetFont());
    canvas.SetPen(primitive.GetPen());
    canvas.SetPalette(primitive.GetPalette(), false);
    if (System::HasArcDirection())
        canvas.SetArcDirection(primitive.GetArcDirection());
    canvas.SetBackMode(primitive.GetBackMode());
    canvas.SetDrawPosition(primitive.VCanvas::GetDrawPosition());
    canvas.SetForeMixMode(primitive.GetForeMixMode());
    canvas.SetMappingMode(primitive.GetMappingMode());
    canvas.SetPolygonFillMode(primitive.GetPolygonFillMode());
    canvas.SetTextAlignment(primitive.GetTextAlignment());
    canvas.SetBackColor(primitive.GetBackColor());
    canvas.SetTextColor(primitive.GetTextColor());
}

bool VDrawPrimitiveGroup::PaintEventHandler(VWindow*, VPaintEventData* data) {
    VCanvas& canvas = *data->canvas;
    const int level = canvas.Save();
    for (VDrawPrimitive* primitive : fPrimitives) {
        TakeOver(canvas, *primitive);
        primitive->Draw(&canvas);
    }
    canvas.Restore(level);
    return false;
}
