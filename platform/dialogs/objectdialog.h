// What the dialogs about objects share: the program's title, lists of classes, and the choice of an
// icon in the place of the object's contents.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "dialogs/commondialog.h"
#include "ole/exchange/media.h"
#include "oledlg.h"

namespace platform {

struct NamedClass {
    CLSID clsid;
    std::string name;
};

// The classes whose objects can be shown in this program's forms, and that are accepted, by name.
std::vector<NamedClass> ListClasses(const std::function<bool(REFCLSID)>& accepts,
                                    std::span<const CLSID> excluded);

class ObjectDialog : public CommonDialog {
protected:
    explicit ObjectDialog(const OLEUIDIALOG& structure)
        : CommonDialog({.owner = structure.hWndOwner}), fTitle(structure.lpszCaption) {}

    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    // The person has pressed OK, or a row of a list twice.
    virtual void Accept() {}

    bool WantsIcon() const { return Ask(kIconBox, BM_GETCHECK) == BST_CHECKED; }

    // The picture is shown while an icon is wanted. The class's name takes the place of no text.
    void SetIcon(HGLOBAL picture);
    void SetIcon(REFCLSID clsid, const std::string& text = {});
    HGLOBAL TakeIcon() { return fIcon.Detach().hMetaFilePict; }

private:
    static const int kIconBox;

    void DrawIcon(const DRAWITEMSTRUCT& place) const;

    const char* const fTitle;
    Medium fIcon;
};

}  // namespace platform
