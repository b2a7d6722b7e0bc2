#include "vtooltip.h"

#include "vwindow/details.h"
#include "vwindowevent.h"

VToolTip* VWindow::GetToolTip() const {
    return fDetails ? static_cast<VToolTip*>(fDetails->toolTip) : nullptr;
}

bool VWindow::ReleaseToolTip() {
    if (!fDetails)
        return true;
    VToolTip* toolTip = VWindow::GetToolTip();
    fDetails->toolTip = nullptr;
    fDetails->toolTipFits = false;
    if (std::exchange(fDetails->ownsToolTip, false))
        delete toolTip;
    return true;
}

bool VWindow::SetToolTip(VToolTip* toolTip) {
    if (toolTip == VWindow::GetToolTip())
        return true;
    ReleaseToolTip();
    GetDetails().toolTip = toolTip;
    return true;
}

bool VWindow::GetToolTipDelete() const {
    return fDetails && fDetails->ownsToolTip;
}

bool VWindow::SetToolTipDelete(bool owned) {
    GetDetails().ownsToolTip = owned;
    return true;
}

VString VWindow::GetToolTipText() const {
    return fDetails ? fDetails->toolTipText : VString("");
}

bool VWindow::SetToolTipText(const VString& text) {
    const bool hadText = !GetToolTipText().GetEmpty();
    if (GetToolTipDelete() || (hadText && text.GetEmpty()))
        ReleaseToolTip();
    GetDetails().toolTipText = text;
    // Without a window it is made together with that.
    return text.GetEmpty() || !fHandle || GetToolTip() || CreateToolTip();
}

bool VWindow::CreateToolTip(bool clientArea, long toolID) {
    if (GetToolTip())
        return true;
    auto* toolTip = new VToolTip;
    SetToolTip(toolTip);
    SetToolTipDelete(true);
    fDetails->toolTipFits = clientArea;
    const bool isCreated = toolTip->Create(this);
    const VString text = GetToolTipText();
    if (clientArea)
        toolTip->Add(this, VToolTipIdentifierType::Rectangle, GetClientRectangle(),
                     text.GetAnsiText(), nullptr, toolID, true);
    else
        toolTip->Add(this, VToolTipIdentifierType::Window, VRect(), text.GetAnsiText(), this, 0,
                     true);
    return isCreated;
}

bool VWindow::NeedToolTipTextEventHandler(VWindow*, VToolTipTextEventData* data) {
    data->text = GetToolTipText();
    return !data->text.GetEmpty();
}
