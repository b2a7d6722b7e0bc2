#include "window.h"

#include "vapplication.h"
#include "vcanvas.h"
#include "vform.h"
#include "vthread.h"
#include "vwindowevent.h"
#include "windows.h"

namespace {

class PictureForm : public VForm {
public:
    PictureForm(const VBitmap& picture, const char* title) : fPicture(picture) {
        SetEventHandler(PaintEvent, this, &PictureForm::Paint);
        SetEventHandler(KeyDownEvent, this, &PictureForm::KeyDown);
        SetEventHandler(DestroyEvent, this, &PictureForm::Ended);
        SetStyle(WS_CAPTION | WS_SYSMENU | WS_MINIMIZEBOX);
        Create(nullptr, title);
        const VRect client = GetClientRectangle();
        SetWidth(GetWidth() + picture.GetWidth() - client.width);
        SetHeight(GetHeight() + picture.GetHeight() - client.height);
        Center();
        Show(SW_SHOW);
    }

private:
    bool Paint(VWindow*, VPaintEventData* data) {
        return data->canvas->DrawBitmap(fPicture, GetClientRectangle(), false, SRCCOPY);
    }
    bool KeyDown(VWindow*, VKeyPressEventData*) { return Close(); }
    bool Ended(VWindow*, VEventData*) {
        VCurrentThread::PostQuitMessage(0);
        return false;
    }

    const VBitmap& fPicture;
};

}  // namespace

bool ShowPicture(const VBitmap& picture, const char* title) {
    if (!VApplication::GetMousePresent())
        return false;
    PictureForm form(picture, title);
    return VCurrentThread::ProcessMessages();
}
