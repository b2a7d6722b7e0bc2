// Pictures.
//
//     VPictureBox photograph;
//     photograph.Create(this, VRect(10, 10, 200, 150));
//     photograph.SetDataColumns("Photograph");
//     photograph.SetDataSource(&articles);  // shows that of the current row from now on
#pragma once

#include <memory>

#include "vbitmap.h"
#include "vicon.h"
#include "vmetafile.h"
#include "vstatic.h"

#pragma GCC visibility push(default)

class ValueBinding;

// Has an icon, a bitmap, a cursor and a metafile, and shows the one that was set last; nothing when
// that was an empty one. The window takes the picture's size, unless its style contains
// SS_CENTERIMAGE. Metafiles fill the size that there is.
class VPictureBox : public VStatic {
    VCLASS(VPictureBox, VStatic)
public:
    VPictureBox();
    ~VPictureBox() override;

    // A picture that was never set comes from the window, if that has one.
    VIcon GetIcon();
    bool SetIcon(const VIcon& icon);
    VBitmap GetBitmap();
    bool SetBitmap(const VBitmap& bitmap);
    VCursor GetCursor();
    bool SetCursor(const VCursor& cursor);
    VMetafile GetMetafile();
    bool SetMetafile(const VMetafile& metafile);

    // Shows a column of the source's current row: the bytes of a BMP file, or the name of one,
    // which is looked for as programs are. A bitmap that the program sets is stored as such bytes,
    // where the column can hold them. Without a source null, and without columns the null string.
    using VControl::GetDataColumns, VControl::SetDataColumns;
    using VControl::GetDataSource, VControl::SetDataSource;

    // Makes the control's data target when there is none yet.
    bool AllocDTCell();

    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    bool SetStyle(VStyle style, bool recreate) override;
    bool SetStyle(VStyle style) override;
    bool AttachToWindow(HWND handle, bool ownsWindow, bool subclass) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;

    // Whether the window takes the picture's size. This can only be changed on old systems, whose
    // statics don't do so by themselves; on others the result is what was asked for.
    virtual bool SetAutoSize(bool on);
    virtual bool GetAutoSize() const;
    virtual bool AutoSize();

    bool PaintEventHandler(VPictureBox* source, VPaintEventData* data);
    bool QueryNewPaletteEventHandler(VPictureBox* source, VEventData* data);

private:
    class Binding;
    enum class Kind { None = -1, Icon, Metafile, Bitmap, Cursor };

    bool MakeBinding() override { return AllocDTCell(); }
    bool Show(Kind kind, HANDLE picture);
    void HandOver(Kind kind, HANDLE picture);
    void TakeFromWindow();
    HANDLE GetPicture() const;
    VSize GetPictureSize() const;
    void Paint(VCanvas& canvas) const;

    VIcon fIcon;
    VBitmap fBitmap;
    VCursor fCursor;
    VMetafile fMetafile{nullptr, false};
    Kind fKind = Kind::None;
    bool fAutoSize = true;
    std::unique_ptr<ValueBinding> fBinding;
};

#pragma GCC visibility pop
