/*
 * Lets a person pick the class that an object is converted to or opened as. The caller's
 * OLEUICONVERT is both input and output: Begin fills the parts from its flags, class and aspect,
 * and Accept writes the choice back. The format of the object's data decides which other classes
 * qualify, judged by their Conversion entries. fShown holds these classes in the order of the list
 * box's rows, so that a row number leads straight to a class. ShowClasses has to run before
 * GetClass, and again when the person switches between converting and opening.
 */
#include "dialogs/objectdialog.h"
#include "kernel/text.h"
#include "ole/identifiers.h"
#include "res/objectdialogs.h"
#include "res/texts.h"
#include "winbase.h"
#include "winctl.h"

namespace platform {
namespace {

// Whether the class says that it can take over objects with data of that format.
bool Takes(REFCLSID clsid, const std::string& key, const std::string& format) {
    // Commas around both the list and the wanted format make the search match whole entries:
    // ",Text," is found in ",RichText,Text," but not in ",RichText,". Spaces go from both, so
    // "Rich Text" still equals itself.
    std::string formats =
        "," + ClassText(clsid, "Conversion\\" + key + "\\Main").value_or("") + ",";
    std::erase(formats, ' ');
    std::string wanted = "," + format + ",";
    std::erase(wanted, ' ');
    // A class without such an entry gives ",,", and an empty format would be found in that, so it
    // is ruled out first.
    return !format.empty() && Folded(formats).find(Folded(wanted)) != std::string::npos;
}

// The format of the object's data; where the object doesn't say, the one that its class usually
// writes.
std::string GetFormat(const OLEUICONVERT& object) {
    // Starts out empty because the result of the lookup isn't checked: where no name is written, a
    // nonzero format becomes its number, 3 giving "3".
    char name[MAX_PATH] = "";
    GetAtomName(object.wFormat, name, sizeof name);
    return *name            ? name
           : object.wFormat ? std::to_string(object.wFormat)
                            : ClassText(object.clsid, "DataFormats\\DefaultFile").value_or("");
}

class ConvertDialog final : public ObjectDialog {
public:
    explicit ConvertDialog(OLEUICONVERT& structure)
        : ObjectDialog(structure), fStructure(structure) {}

    // The icon goes back to the caller after a cancelled dialog as well.
    bool Run() {
        const bool isDone = CommonDialog::Run("ConvertObjectDialog", kConvertObjectText);
        fStructure.hMetaPict = TakeIcon();
        return isDone;
    }

private:
    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    bool IsToOpen() const { return Ask(kOpenAs, BM_GETCHECK); }
    const NamedClass& GetClass() const;
    void ShowClasses();
    void Accept() override;

    OLEUICONVERT& fStructure;
    std::vector<NamedClass> fShown;
};

void ConvertDialog::Begin() {
    ObjectDialog::Begin();
    SetWindowText(GetPart(kPresentType), fStructure.lpszUserType);
    Ask(fStructure.dwFlags & CF_SELECTACTIVATEAS ? kOpenAs : kConvertTo, BM_SETCHECK, BST_CHECKED);
    EnableWindow(GetPart(kOpenAs),
                 !fStructure.fIsLinkedObject && !(fStructure.dwFlags & CF_DISABLEACTIVATEAS));
    if (fStructure.dvAspect == DVASPECT_ICON)
        Ask(kShowAsIcon, BM_SETCHECK, BST_CHECKED);
    EnableWindow(GetPart(kShowAsIcon), !(fStructure.dwFlags & CF_DISABLEDISPLAYASICON));
    // Reads the state of kOpenAs, so the buttons must have been set before.
    ShowClasses();
    if (fStructure.hMetaPict)
        SetIcon(fStructure.hMetaPict);
    else
        SetIcon(fStructure.clsid, fStructure.lpszUserType);
}

// The object's own class comes first; a link has no other.
void ConvertDialog::ShowClasses() {
    const std::string format = GetFormat(fStructure);
    const char* key = IsToOpen() ? "ReadWritable" : "Readable";
    fShown = ListClasses(
        [&](REFCLSID clsid) {
            return !fStructure.fIsLinkedObject && clsid != fStructure.clsid &&
                   Takes(clsid, key, format);
        },
        {fStructure.lpClsidExclude, fStructure.cClsidExclude});
    // Put in front after the others are listed, so it is row 0 and the list is never empty. The
    // selection of row 0 below, and with it GetClass, relies on that.
    fShown.insert(fShown.begin(), {fStructure.clsid, fStructure.lpszUserType});
    Ask(kObjectTypes, LB_RESETCONTENT);
    for (const NamedClass& each : fShown)
        Ask(kObjectTypes, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(each.name.c_str()));
    Ask(kObjectTypes, LB_SETCURSEL, 0);
}

// Needs a selected row and a list box that keeps the order in which rows were added.
const NamedClass& ConvertDialog::GetClass() const {
    return fShown[static_cast<size_t>(Ask(kObjectTypes, LB_GETCURSEL))];
}

void ConvertDialog::Accept() {
    // Both bits are cleared first, or the one that the caller passed in could remain beside the
    // new one.
    fStructure.dwFlags = (fStructure.dwFlags & ~(CF_SELECTCONVERTTO | CF_SELECTACTIVATEAS)) |
                         (IsToOpen() ? CF_SELECTACTIVATEAS : CF_SELECTCONVERTTO);
    fStructure.clsidNew = GetClass().clsid;
    fStructure.dvAspect = WantsIcon() ? DVASPECT_ICON : DVASPECT_CONTENT;
    End(true);
}

INT_PTR ConvertDialog::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    if (ObjectDialog::Handle(message, wParam, lParam))
        return true;
    if (message != WM_COMMAND)
        return false;
    switch (LOWORD(wParam)) {
    case kConvertTo:
    // The two ways accept different classes, so the list is filled anew and the selection returns
    // to the object's own class.
    case kOpenAs: ShowClasses(); return true;
    case kObjectTypes:
        if (HIWORD(wParam) == LBN_SELCHANGE) {
            SetIcon(GetClass().clsid);
            fStructure.fObjectsIconChanged = TRUE;
        }
        return true;
    default: return false;
    }
}

}  // namespace
}  // namespace platform

UINT OleUIConvert(OLEUICONVERT* convert) {
    return platform::ConvertDialog(*convert).Run() ? OLEUI_OK : OLEUI_CANCEL;
}
