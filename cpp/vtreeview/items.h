// How the sources of the tree view talk to the system's control.
#pragma once

#include "commctrl.h"
#include "vtextbox.h"
#include "vtreeview.h"

// What every item carries that the view has added.
struct VTreeView::Item {
    bool followsImage;  // also when it is selected
    void* data;
    bool isLeaving = false;
};

// In which the person changes an item's text: Enter and Escape are for it, also in dialogs.
class VTreeViewTextBox : public VTextBox {
    VCLASS(VTreeViewTextBox, VTextBox)
public:
    unsigned long GetDialogCode(unsigned int, long) override { return DLGC_WANTALLKEYS; }
};

inline TVITEM MakeRecord(VTreeViewItemHandle item, UINT mask) {
    TVITEM record = {};
    record.mask = mask;
    record.hItem = item;
    return record;
}

template <class Record>
long Send(const VTreeView& view, UINT message, Record& record, WPARAM wParam = 0) {
    return view.FastSendMessage(message, wParam, reinterpret_cast<long>(&record));
}

inline long Send(const VTreeView& view, UINT message, VTreeViewItemHandle item, WPARAM wParam = 0) {
    return view.FastSendMessage(message, wParam, reinterpret_cast<long>(item));
}

inline VTreeViewItemHandle FindItem(const VTreeView& view, WPARAM relation,
                                    VTreeViewItemHandle item = nullptr) {
    return reinterpret_cast<VTreeViewItemHandle>(Send(view, TVM_GETNEXTITEM, item, relation));
}

// Visits all items in a branch, or all there are, each before what it holds, until the visitor
// answers false. It may change the tree and delete the view.
template <class Visit>
bool VTreeView::Walk(VTreeViewItemHandle branch, Visit visit) {
    const Guard self(*this);
    auto exists = [this](VTreeViewItemHandle item) {
        TVITEM record = MakeRecord(item, 0);
        return item && Send(*this, TVM_GETITEM, record);
    };
    VTreeViewItemHandle item = FindItem(*this, branch ? TVGN_CHILD : TVGN_ROOT, branch);
    while (item) {
        VTreeViewItemHandle next = FindItem(*this, TVGN_NEXT, item);
        const VTreeViewItemHandle parent = FindItem(*this, TVGN_PARENT, item);
        if (!visit(item) || !self)
            return false;
        if (!exists(item)) {
            item = exists(next) ? next : nullptr;
            if (item)
                continue;
            item = parent;
        } else if (const VTreeViewItemHandle child = FindItem(*this, TVGN_CHILD, item)) {
            item = child;
            continue;
        }
        // What comes behind the innermost branch that has something behind it.
        next = nullptr;
        while (item && item != branch && !(next = FindItem(*this, TVGN_NEXT, item)))
            item = FindItem(*this, TVGN_PARENT, item);
        item = next;
    }
    return true;
}
