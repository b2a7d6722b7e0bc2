// A note for the forms of others: some lines on coloured paper, which are written where they stand.
// Notes are also files of their own, from which others can be made, and which can be linked.
#include <algorithm>
#include <fstream>
#include <iterator>
#include <optional>
#include <string>

#include "embedded.h"
#include "vbrush.h"
#include "vfont.h"
#include "vmenu.h"
#include "vtextbox.h"
#include "windows.h"

using platform::Held;

namespace {

struct Paper {
    std::string_view name;  // in files
    const char* text;       // in the menu
    VColor color, edge;
};
const Paper kPapers[] = {
    {"yellow", "&Yellow", {255, 247, 200}, {226, 211, 138}},
    {"green", "&Green", {226, 243, 216}, {170, 205, 150}},
    {"blue", "&Blue", {221, 236, 250}, {150, 181, 219}},
    {"rose", "&Rose", {252, 228, 232}, {222, 170, 180}},
};
constexpr int kPaperCount = std::size(kPapers);

class Note final : public Embedded, public IPersistFile {
    VCLASS(Note, Embedded)
public:
    static constexpr EmbeddedDescription kDescription{
        {0x7CBD8031, 0x2BA0, 0x44FE, {0xAB, 0x59, 0x9C, 0xF6, 0x55, 0xAB, 0xE0, 0x44}},
        {"Planner.Note.1", "Planner.Note", "Note", "Note", true, false, 1, 0},
        0,
        {180, 120},
        {"&Edit", "&Open"},
        ".note",
    };

    explicit Note(VOleServerObject* object);

    using Embedded::QueryInterface;
    bool QueryInterface(const VGUID& id, void** interface) override {
        if (id == IID_IPersistFile)
            return (*interface = static_cast<IPersistFile*>(this));
        return Embedded::QueryInterface(id, interface);
    }
    HRESULT QueryInterface(REFIID iid, void** interface) override {
        return Embedded::QueryInterface(iid, interface);
    }
    ULONG AddRef() override { return Embedded::AddRef(); }
    ULONG Release() override { return Embedded::Release(); }

    // --- As a file ---

    HRESULT GetClassID(CLSID* clsid) override { return Embedded::GetClassID(clsid); }
    HRESULT IsDirty() override { return Embedded::IsDirty(); }
    HRESULT Load(const OLECHAR* path, DWORD mode) override;
    HRESULT Save(const OLECHAR* path, BOOL remember) override;
    HRESULT SaveCompleted(const OLECHAR*) override { return S_OK; }
    HRESULT GetCurFile(OLECHAR** path) override;
    using Embedded::Load;
    using Embedded::Save;
    using Embedded::SaveCompleted;

protected:
    void Paint(VCanvas& canvas, const VRect& place) override;
    std::unique_ptr<VWindow> MakeEditor(VWindow& parent) override;
    VRect GetEditorPlace(const VRect& window) const override;
    VString GetContents() const override;
    void SetContents(const VString& contents) override;
    VPopupMenu* GetMenu() override { return &fMenu; }
    bool Perform(int verb) override { return verb == 1 && Open(); }

private:
    bool Typed(VTextBox* box, VEventData*);
    bool PaperChosen(VMenuItem* item, VEventData*);

    VString fText;
    int fPaper = 0;
    VPopupMenu fMenu{"&Note"};
    VMenuItem fPaperItems[kPaperCount];
    VString fFile;
    std::string fStored;  // what it says, as far as this note knows
};

const EmbeddedClass<Note> notes;

Note::Note(VOleServerObject* object) : Embedded(object, kDescription) {
    for (int i = 0; i < kPaperCount; ++i) {
        fPaperItems[i].SetText(kPapers[i].text);
        fPaperItems[i].SetEventHandler(ClickEvent, this, &Note::PaperChosen);
        fMenu.AddItem(&fPaperItems[i]);
    }
    fPaperItems[fPaper].SetChecked(true, true);
}

// --- What it looks like ---

constexpr int kMargin = 8;

void Note::Paint(VCanvas& canvas, const VRect& place) {
    const VBrush paper(kPapers[fPaper].color), edge(kPapers[fPaper].edge);
    canvas.FillRectangle(place, &paper);
    canvas.FrameRectangle(place, &edge);
    canvas.SetFont(VFont(VFStockFont::DefaultGUI));
    canvas.SetBackMode(TRANSPARENT);
    canvas.SetTextColor(VColorValue::WindowText);
    canvas.DrawText(VRect(place.x + kMargin, place.y + kMargin, place.width - 2 * kMargin,
                          place.height - 2 * kMargin),
                    fText.GetAnsiText(), -1, DT_WORDBREAK | DT_NOPREFIX);
}

std::unique_ptr<VWindow> Note::MakeEditor(VWindow& parent) {
    auto box = std::make_unique<VTextBox>();
    box->SetBackColor(kPapers[fPaper].color);
    box->Create(&parent, VRect(), fText.GetAnsiText(),
                WS_CHILD | WS_VISIBLE | ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN, 0);
    box->SetCaretPosition(static_cast<int>(box->GetTextLength()));
    box->SetEventHandler(ChangeEvent, this, &Note::Typed);
    return box;
}

// So that the text stays where it is.
VRect Note::GetEditorPlace(const VRect& window) const {
    constexpr int kLeft = kMargin - 2, kTop = kMargin - 1;
    return VRect(kLeft, kTop, window.width - 2 * kLeft, window.height - 2 * kTop);
}

bool Note::Typed(VTextBox* box, VEventData*) {
    fText = box->VWindow::GetText();
    Changed();
    return false;
}

bool Note::PaperChosen(VMenuItem* item, VEventData*) {
    fPaper = static_cast<int>(item - fPaperItems);
    item->SetChecked(true, true);
    if (VWindow* box = GetEditor()) {
        box->SetBackColor(kPapers[fPaper].color);
        box->GetParent()->Invalidate();
    }
    Changed();
    return true;
}

// --- What is saved of it: the paper's name, and below it the text ---

VString Note::GetContents() const {
    std::string text = fText.GetAnsiText();
    std::erase(text, '\r');
    return VString(kPapers[fPaper].name.data()) + "\n" + text.c_str();
}

void Note::SetContents(const VString& contents) {
    std::string text = contents.GetAnsiText();
    std::erase(text, '\r');
    const std::string name = text.substr(0, text.find('\n'));
    const auto paper = std::ranges::find(kPapers, name, &Paper::name);
    if (paper != std::end(kPapers)) {
        fPaper = static_cast<int>(paper - kPapers);
        text.erase(0, name.size() + 1);
    }
    fPaperItems[fPaper].SetChecked(true, true);
    for (size_t end = 0; (end = text.find('\n', end)) != text.npos; end += 2)
        text.insert(end, 1, '\r');  // as text boxes have it
    fText = text.c_str();
}

std::optional<std::string> ReadNote(const VString& name) {
    std::ifstream file(::GetHostPath(name.GetAnsiText()), std::ios::binary);
    if (!file)
        return std::nullopt;
    return std::string(std::istreambuf_iterator<char>(file), {});
}

HRESULT Note::Load(const OLECHAR* path, DWORD) {
    const VString name(path);
    const auto contents = ReadNote(name);
    if (!contents)
        return STG_E_FILENOTFOUND;
    if (contents->find('\0') != contents->npos)  // no text, of which a part would be saved
        return STG_E_INVALIDHEADER;
    SetContents(contents->c_str());
    fFile = name;
    fStored = *contents;
    return S_OK;
}

HRESULT Note::Save(const OLECHAR* path, BOOL remember) {
    const VString name = path ? VString(path) : fFile;
    const VString contents = GetContents();
    // What others have written meanwhile, or another window has, stays in the file.
    if (!path && ReadNote(fFile).value_or(fStored) != fStored)
        return STG_E_SHAREVIOLATION;
    if (!::SaveFile(name.GetAnsiText(), contents.GetAnsiText(), contents.GetAnsiSize()))
        return STG_E_WRITEFAULT;
    if (!path || remember) {
        fFile = name;
        fStored = contents.GetAnsiText();
        Saved();
    }
    return S_OK;
}

HRESULT Note::GetCurFile(OLECHAR** path) {
    *path = nullptr;
    return fFile.GetEmpty() ? S_FALSE : CopyText(fFile, path);
}

}  // namespace
