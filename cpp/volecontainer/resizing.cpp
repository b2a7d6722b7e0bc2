// Objects that follow the size of their form.
#include "vform/following.h"
#include "volecontainer/document.h"
#include "vwindowevent.h"

bool VOleIContainer::HandleResize(VWindow*, VResizeEventData* data) {
    return fOwner.FormResizeEventHandler(data);
}

bool VOleContainer::FormResizeEventHandler(VResizeEventData* data) {
    // Tells whether the document outlived the resizing, since RenegotiateBorder must not run on a
    // container that is gone.
    const VEventGenerator::Guard self(*fDocument);
    ResizePercentageHandler(data);
    if (self)
        RenegotiateBorder();
    return false;
}

// The form's controls follow after this, by the same rule.
bool VOleContainer::ResizePercentageHandler(VResizeEventData* data) {
    VOleIContainer& document = *fDocument;
    VForm* form = document.fForm;
    // These returns come before fInResize is set, so none of them leaves it on. A resize that
    // starts within another one ends here.
    if (!form || !data || form->fInResize || data->minimized)
        return false;
    const VEventGenerator::Guard formLives(*form);
    form->fInResize = true;
    VRect to = data->newRectangle;
    VRect from = form->fPreviousClientRectangle;
    // An empty previous rectangle means that none was kept yet, so the event's old one serves
    // instead.
    if (from == VRect())
        from = data->oldRectangle;
    else if (form->GetWindowState() == VWindowState::Minimized)
        to.width = to.height = 0;
    VRect area(0, 0, data->newRectangle.width, data->newRectangle.height);
    form->AdjustClientRectangle(area, true);
    // Objects follow a change of size; a form that merely moved leaves them where they are.
    if (from.width != to.width || from.height != to.height)
        document.ForEachObject([&](VOleEmbeddedObject& embedded) {
            VOleObject& object = embedded.GetOwner();
            VRect place = object.GetRectangle();
            VRect rest = object.GetPendingResizePercentages();
            if (!FollowForm(place, object.GetResizePercentages(), rest, from, to))
                return;
            // The remainders are stored before the object moves, so code that runs within
            // SetRectangle finds the new ones, and the next resize starts from them.
            object.SetPendingResizePercentages(rest);
            object.SetRectangle(place);
        });
    // The flag is a member of the form, so it may be reset only while the form lives.
    if (formLives)
        form->fInResize = false;
    return false;
}

bool VOleObject::SetResizePercentages(const VRect& percentages) {
    fResizePercentages = percentages;
    return true;
}

bool VOleObject::SetPendingResizePercentages(const VRect& remainders) {
    fPendingResizePercentages = remainders;
    return true;
}
