// Buttons with a picture in place of a text.
//
//     VPictureButton print;
//     print.SetBitmap(VBitmap(VResourceID("PRINT")));
//     print.Create(this, VRect(10, 10, 28, 28));
#pragma once

#include "vbitmap.h"
#include "vbutton.h"
#include "vicon.h"

#pragma GCC visibility push(default)

// Has both a bitmap and an icon, and shows the one that was set last.
class VPictureButton : public VCommandButton {
    VCLASS(VPictureButton, VCommandButton)
public:
    VPictureButton();

    VBitmap GetBitmap() const { return fBitmap; }
    bool SetBitmap(const VBitmap& bitmap);
    VIcon GetIcon() const { return fIcon; }
    bool SetIcon(const VIcon& icon);

    VStyle GetDefaultStyle() const override;
    bool SetStyle(VStyle style, bool recreate) override;
    bool SetStyle(VStyle style) override;
    bool AttachToWindow(HWND handle, bool ownsWindow, bool subclass) override;
    // Leaves 2 pixels on each side of the picture. A new picture alone doesn't change the size.
    bool AutoSize() override;

    // Where the system's buttons don't show pictures, the button draws itself.
    bool DrawItemEventHandler(VPictureButton* source, VDrawItemEventData* data);
    bool PaintEventHandler(VPictureButton* source, VPaintEventData* data);
    bool QueryNewPaletteEventHandler(VPictureButton* source, VEventData* data);

private:
    VSize GetPictureSize() const;
    bool ShowPicture();

    VBitmap fBitmap;
    VIcon fIcon;
    bool fShowsIcon = false;
};

#pragma GCC visibility pop
