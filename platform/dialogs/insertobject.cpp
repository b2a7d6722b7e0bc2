#include "dialogs/objectdialog.h"
#include "kernel/resources.h"
#include "kernel/text.h"
#include "ole/identifiers.h"
#include "res/objectdialogs.h"
#include "res/texts.h"
#include "winctl.h"

namespace platform {
namespace {

class InsertDialog final : public ObjectDialog {
public:
    explicit InsertDialog(OLEUIINSERTOBJECT& structure)
        : ObjectDialog(structure), fStructure(structure) {}

    bool Run() { return CommonDialog::Run("InsertObjectDialog", kInsertObjectText); }

private:
    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    bool IsFromFile() const { return Ask(kCreateFromFile, BM_GETCHECK); }
    const NamedClass* GetClass() const;
    void ShowParts() const;
    void ShowIcon();
    void Browse();
    void Accept() override;

    OLEUIINSERTOBJECT& fStructure;
    const std::vector<NamedClass> fClasses =
        ListClasses([](REFCLSID clsid) { return ClassText(clsid, "Insertable").has_value(); },
                    {fStructure.lpClsidExclude, fStructure.cClsidExclude});
};

void InsertDialog::Begin() {
    ObjectDialog::Begin();
    const DWORD flags = fStructure.dwFlags;
    for (const NamedClass& each : fClasses)
        Ask(kObjectTypes, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(each.name.c_str()));
    Ask(kObjectTypes, LB_SETCURSEL, 0);
    Ask(kObjectFile, EM_LIMITTEXT, fStructure.cchFile - 1);
    Ask(flags & IOF_SELECTCREATEFROMFILE ? kCreateFromFile : kCreateNew, BM_SETCHECK, BST_CHECKED);
    Ask(kLinkToFile, BM_SETCHECK, flags & IOF_CHECKLINK ? BST_CHECKED : BST_UNCHECKED);
    Ask(kShowAsIcon, BM_SETCHECK, flags & IOF_CHECKDISPLAYASICON ? BST_CHECKED : BST_UNCHECKED);
    EnableWindow(GetPart(kLinkToFile), !(flags & IOF_DISABLELINK));
    EnableWindow(GetPart(kShowAsIcon), !(flags & IOF_DISABLEDISPLAYASICON));
    ShowParts();
    ShowIcon();
}

const NamedClass* InsertDialog::GetClass() const {
    const auto index = static_cast<size_t>(Ask(kObjectTypes, LB_GETCURSEL));
    return index < fClasses.size() ? &fClasses[index] : nullptr;
}

void InsertDialog::ShowParts() const {
    const bool isFromFile = IsFromFile();
    for (const int part : {kObjectTypesTitle, kObjectTypes})
        ShowWindow(GetPart(part), isFromFile ? SW_HIDE : SW_SHOW);
    for (const int part : {kObjectFileTitle, kObjectFile, kBrowseFiles, kLinkToFile})
        ShowWindow(GetPart(part), isFromFile ? SW_SHOW : SW_HIDE);
    EnableWindow(GetPart(IDOK), isFromFile ? GetWindowTextLength(GetPart(kObjectFile)) > 0
                                           : GetClass() != nullptr);
}

// The icon of a file has the file's name below it.
void InsertDialog::ShowIcon() {
    if (const NamedClass* chosen = IsFromFile() ? nullptr : GetClass())
        return SetIcon(chosen->clsid);
    const std::string file = GetTextOf(kObjectFile);
    CLSID clsid;
    if (!IsFromFile() || FAILED(GetClassFile(WideFromAnsi(file).c_str(), &clsid)))
        return SetIcon(nullptr);
    SetIcon(clsid, file.substr(file.find_last_of("\\/") + 1));
}

void InsertDialog::Browse() {
    std::string file = GetTextOf(kObjectFile);
    file.resize(fStructure.cchFile);
    OPENFILENAME dialog{};
    dialog.lStructSize = sizeof dialog;
    dialog.hwndOwner = fWindow;
    dialog.lpstrFile = file.data();
    dialog.nMaxFile = fStructure.cchFile;
    dialog.Flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY | OFN_NOCHANGEDIR;
    if (GetOpenFileName(&dialog))
        SetWindowText(GetPart(kObjectFile), file.c_str());
}

void InsertDialog::Accept() {
    constexpr DWORD kAnswers =
        IOF_SELECTCREATENEW | IOF_SELECTCREATEFROMFILE | IOF_CHECKLINK | IOF_CHECKDISPLAYASICON;
    DWORD answer = WantsIcon() ? IOF_CHECKDISPLAYASICON : 0;
    if (IsFromFile()) {
        const std::string file = GetTextOf(kObjectFile);
        CLSID clsid;
        if (GetClassFile(WideFromAnsi(file).c_str(), &clsid) == MK_E_CANTOPENFILE) {
            Refuse(kObjectFile, SystemText(kNoSuchFileText, {file}));
            return;
        }
        CopyToCaller(file, fStructure.lpszFile, fStructure.cchFile);
        answer |= IOF_SELECTCREATEFROMFILE | (Ask(kLinkToFile, BM_GETCHECK) ? IOF_CHECKLINK : 0);
    } else if (const NamedClass* chosen = GetClass()) {
        fStructure.clsid = chosen->clsid;
        answer |= IOF_SELECTCREATENEW;
    }
    fStructure.hMetaPict = WantsIcon() ? TakeIcon() : nullptr;
    fStructure.dwFlags = (fStructure.dwFlags & ~kAnswers) | answer;
    End(true);
}

INT_PTR InsertDialog::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    if (ObjectDialog::Handle(message, wParam, lParam))
        return true;
    if (message != WM_COMMAND)
        return false;
    switch (LOWORD(wParam)) {
    case kCreateNew:
    case kCreateFromFile:
    case kObjectFile:
        ShowParts();
        ShowIcon();
        return true;
    case kObjectTypes: ShowIcon(); return true;
    case kBrowseFiles: Browse(); return true;
    default: return false;
    }
}

}  // namespace
}  // namespace platform

UINT OleUIInsertObject(OLEUIINSERTOBJECT* insert) {
    return platform::InsertDialog(*insert).Run() ? OLEUI_OK : OLEUI_CANCEL;
}
