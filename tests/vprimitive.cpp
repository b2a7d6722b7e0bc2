#include "vprimitive.h"

#include <gtest/gtest.h>

#include "events.h"
#include "vbrush.h"
#include "vcolor.h"
#include "vform.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

const VColor kWhite(255, 255, 255), kRed(255, 0, 0), kGreen(0, 255, 0), kBlue(0, 0, 255);

// What a window shows after it was painted anew.
class VDrawPrimitives : public testing::Test {
protected:
    VDrawPrimitives() {
        form.Create(nullptr, VRect(0, 0, 100, 100), "", WS_POPUP | WS_VISIBLE, 0);
        form.SetBackColor(kWhite);
    }

    VColor At(int x, int y) {
        InvalidateRect(form.GetHandle(), nullptr, true);
        UpdateWindow(form.GetHandle());
        const HDC dc = GetDC(form.GetHandle());
        const COLORREF color = GetPixel(dc, x, y);
        ReleaseDC(form.GetHandle(), dc);
        return VColor(color & 0xFF, color >> 8 & 0xFF, color >> 16);
    }

    VForm form;
};

TEST_F(VDrawPrimitives, AreDrawnAtEveryPaintUntilTheyAreRemoved) {
    auto* box = new VDrawRectangle(VRect(10, 10, 20, 20), true);
    box->SetBrush(VBrush(kRed));
    box->SetPen(VPen(kBlue));
    auto* disc = new VDrawEllipse(VRect(20, 20, 20, 20), true);
    disc->SetBrush(VBrush(kGreen));
    form.AddDrawPrimitive(box);
    form.AddDrawPrimitive(disc);
    form.AddDrawPrimitive(nullptr);
    EXPECT_EQ(At(10, 15), kBlue);
    EXPECT_EQ(At(15, 15), kRed);
    EXPECT_EQ(At(28, 28), kGreen) << "the later one lies above";
    box->SetRectangle(VRect(50, 50, 20, 20));
    EXPECT_EQ(At(15, 15), kWhite);
    EXPECT_EQ(At(60, 60), kRed);
    box->SetFill(false);
    EXPECT_EQ(At(60, 60), kWhite);
    EXPECT_EQ(At(50, 60), kBlue);
    form.RemoveDrawPrimitive(box);
    EXPECT_EQ(At(50, 60), kWhite);
    delete box;
    EXPECT_EQ(At(28, 28), kGreen) << "who owns it is the form";
}

TEST_F(VDrawPrimitives, StartAtTheirOwnPosition) {
    auto* line = new VDrawLine(VPoint(30, 5));
    line->SetPen(VPen(kRed));
    line->SetDrawPosition(VPoint(20, 5));
    auto* other = new VDrawLine(VPoint(60, 5), VPoint(70, 5));
    other->SetPen(VPen(kBlue));
    auto* text = new VDrawText("\x7F#####", -1);
    text->VCanvas::SetDrawPosition(VPoint(10, 50));
    text->SetTextColor(kWhite);
    text->SetBackColor(kGreen);
    for (VDrawPrimitive* each :
         {static_cast<VDrawPrimitive*>(other), static_cast<VDrawPrimitive*>(line),
          static_cast<VDrawPrimitive*>(text)})
        form.AddDrawPrimitive(each);
    EXPECT_EQ(At(19, 5), kWhite);
    EXPECT_EQ(At(20, 5), kRed);
    EXPECT_EQ(At(29, 5), kRed);
    EXPECT_EQ(At(60, 5), kBlue);
    EXPECT_EQ(At(10, 50), kGreen) << "texts are opaque";
    text->SetDrawPosition(VPoint(10, 70));
    EXPECT_EQ(At(10, 50), kWhite);
    EXPECT_EQ(At(10, 70), kGreen);
    text->SetFlags(DT_RIGHT | DT_SINGLELINE);
    text->SetDrawRectangle(VRect(10, 70, 80, 20));
    EXPECT_EQ(At(10, 70), kWhite);
    EXPECT_EQ(At(89, 70), kGreen);
}

// The handlers that were there before the group come after it.
TEST_F(VDrawPrimitives, LeaveTheCanvasAsItWas) {
    Events events;
    HGDIOBJ pen = nullptr;
    events.On<VPaintEventData>(form, PaintEvent, [&](VPaintEventData& data) {
        pen = GetCurrentObject(data.canvas->GetHandle(), OBJ_PEN);
        return false;
    });
    VDrawPrimitiveGroup group;
    auto* line = new VDrawLine(VPoint(30, 5));
    line->SetPen(VPen(kRed));
    group.AddDrawPrimitive(line);
    EXPECT_EQ(At(5, 0), kWhite);
    group.SetDrawWindow(&form);
    EXPECT_EQ(At(0, 0), kRed);
    EXPECT_EQ(pen, GetStockObject(BLACK_PEN));
    group.SetDrawWindow(nullptr);
    EXPECT_EQ(At(0, 0), kWhite);
}

}  // namespace
