#include <cstring>

#include "dialogs/objectdialog.h"
#include "kernel/resources.h"
#include "kernel/text.h"
#include "oleobject.h"
#include "res/objectdialogs.h"
#include "res/texts.h"
#include "winctl.h"

namespace platform {
namespace {

// What an object says of itself where it offers its data.
struct Description {
    CLSID clsid = CLSID_NULL;
    std::string type, source;
};

Description ReadDescription(IDataObject* data, const char* formatName) {
    const FORMATETC format = {static_cast<CLIPFORMAT>(RegisterClipboardFormat(formatName)), nullptr,
                              DVASPECT_CONTENT, -1, TYMED_HGLOBAL};
    Medium medium;
    if (FAILED(medium.Get(data, format)))
        return {};
    const std::string bytes = BytesOf(format, medium).value_or("");
    OBJECTDESCRIPTOR head;
    if (bytes.size() < sizeof head)
        return {};
    std::memcpy(&head, bytes.data(), sizeof head);
    auto getText = [&](size_t place) {
        std::u16string text;
        char16_t character = 0;
        for (; place && place + sizeof character <= bytes.size(); place += sizeof character) {
            std::memcpy(&character, bytes.data() + place, sizeof character);
            if (!character)
                break;
            text += character;
        }
        return AnsiFromWide(text);
    };
    return {head.clsid, getText(head.dwFullUserTypeName), getText(head.dwSrcOfCopy)};
}

class PasteDialog final : public ObjectDialog {
public:
    PasteDialog(OLEUIPASTESPECIAL& structure, IDataObject* data)
        : ObjectDialog(structure), fStructure(structure), fData(data),
          fObject(ReadDescription(data, "Object Descriptor")),
          fSource(ReadDescription(data, "Link Source Descriptor")) {}

    bool Run() { return CommonDialog::Run("PasteSpecialDialog", kPasteSpecialText); }

private:
    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    bool IsLink() const { return Ask(kPasteLink, BM_GETCHECK); }
    const Description& GetDescription() const { return IsLink() ? fSource : fObject; }
    std::vector<int> FindEntries(bool asLinks) const;
    const OLEUIPASTEENTRY* GetEntry() const;
    std::string Complete(std::string_view text) const;
    void ShowEntries();
    void ShowResult();
    void Accept() override;

    OLEUIPASTESPECIAL& fStructure;
    IDataObject* const fData;
    const Description fObject, fSource;
    std::vector<int> fShown;  // the numbers of the entries in the list
};

std::vector<int> PasteDialog::FindEntries(bool asLinks) const {
    constexpr DWORD kLinkTypes = 0xFF | OLEUIPASTE_LINKANYTYPE;
    std::vector<int> found;
    for (int i = 0; i < fStructure.cPasteEntries; ++i) {
        OLEUIPASTEENTRY& entry = fStructure.arrPasteEntries[i];
        const bool isLink = entry.dwFlags & kLinkTypes;
        const bool suits = asLinks ? isLink : !isLink || entry.dwFlags & OLEUIPASTE_PASTE;
        if (suits && fData->QueryGetData(&entry.fmtetc) == S_OK)
            found.push_back(i);
    }
    return found;
}

void PasteDialog::Begin() {
    ObjectDialog::Begin();
    const bool hasLinks = !FindEntries(true).empty(), hasOthers = !FindEntries(false).empty();
    const bool isLink = hasLinks && (fStructure.dwFlags & PSF_SELECTPASTELINK || !hasOthers);
    const std::string& source = fObject.source.empty() ? fSource.source : fObject.source;
    SetWindowText(GetPart(kPasteSource),
                  (source.empty() ? SystemText(kUnknownSourceText) : source).c_str());
    EnableWindow(GetPart(kPaste), hasOthers);
    EnableWindow(GetPart(kPasteLink), hasLinks);
    Ask(isLink ? kPasteLink : kPaste, BM_SETCHECK, BST_CHECKED);
    if (fStructure.dwFlags & PSF_CHECKDISPLAYASICON)
        Ask(kShowAsIcon, BM_SETCHECK, BST_CHECKED);
    ShowEntries();
}

const OLEUIPASTEENTRY* PasteDialog::GetEntry() const {
    const auto index = static_cast<size_t>(Ask(kPasteForms, LB_GETCURSEL));
    return index < fShown.size() ? &fStructure.arrPasteEntries[fShown[index]] : nullptr;
}

// With the object's type in the place of each "%s".
std::string PasteDialog::Complete(std::string_view text) const {
    constexpr std::string_view kPlace = "%s";
    const std::string& type = GetDescription().type;
    std::string complete(text);
    for (size_t i = 0; (i = complete.find(kPlace, i)) != complete.npos; i += type.size())
        complete.replace(i, kPlace.size(), type);
    return complete;
}

void PasteDialog::ShowEntries() {
    fShown = FindEntries(IsLink());
    Ask(kPasteForms, LB_RESETCONTENT);
    for (const int i : fShown)
        Ask(kPasteForms, LB_ADDSTRING, 0,
            reinterpret_cast<LPARAM>(
                Complete(fStructure.arrPasteEntries[i].lpstrFormatName).c_str()));
    Ask(kPasteForms, LB_SETCURSEL, 0);
    SetIcon(GetDescription().clsid, GetDescription().type);
    ShowResult();
}

void PasteDialog::ShowResult() {
    const OLEUIPASTEENTRY* entry = GetEntry();
    const bool canBeIcon = entry && entry->dwFlags & OLEUIPASTE_ENABLEICON &&
                           !(fStructure.dwFlags & PSF_DISABLEDISPLAYASICON);
    if (!canBeIcon)
        Ask(kShowAsIcon, BM_SETCHECK, BST_UNCHECKED);
    EnableWindow(GetPart(kShowAsIcon), canBeIcon);
    EnableWindow(GetPart(IDOK), entry != nullptr);
    const std::string result = entry ? Complete(entry->lpstrResultText) : "";
    SetWindowText(GetPart(kPasteResult),
                  (entry && IsLink() ? SystemText(kFollowsSourceText, {result}) : result).c_str());
}

void PasteDialog::Accept() {
    const OLEUIPASTEENTRY* entry = GetEntry();
    if (!entry)
        return;
    constexpr DWORD kAnswers = PSF_SELECTPASTE | PSF_SELECTPASTELINK | PSF_CHECKDISPLAYASICON;
    fStructure.dwFlags = (fStructure.dwFlags & ~kAnswers) |
                         (IsLink() ? PSF_SELECTPASTELINK : PSF_SELECTPASTE) |
                         (WantsIcon() ? PSF_CHECKDISPLAYASICON : 0);
    fStructure.nSelectedIndex = static_cast<int>(entry - fStructure.arrPasteEntries);
    fStructure.fLink = IsLink();
    fStructure.hMetaPict = WantsIcon() ? TakeIcon() : nullptr;
    End(true);
}

INT_PTR PasteDialog::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    if (ObjectDialog::Handle(message, wParam, lParam))
        return true;
    if (message != WM_COMMAND)
        return false;
    switch (LOWORD(wParam)) {
    case kPaste:
    case kPasteLink: ShowEntries(); return true;
    case kPasteForms: ShowResult(); return true;
    default: return false;
    }
}

}  // namespace
}  // namespace platform

using namespace platform;

UINT OleUIPasteSpecial(OLEUIPASTESPECIAL* paste) {
    Held<IDataObject> data = paste->lpSrcDataObj;
    if (!data && FAILED(OleGetClipboard(data.Receive())))
        return OLEUI_CANCEL;
    if (!PasteDialog(*paste, data.Get()).Run())
        return OLEUI_CANCEL;
    if (!paste->lpSrcDataObj)
        paste->lpSrcDataObj = data.Detach();
    return OLEUI_OK;
}
