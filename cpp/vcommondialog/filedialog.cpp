#include <cstring>

#include "vapplication/librarytext.h"
#include "vapplication/system.h"
#include "vcommondialog/packing.h"
#include "winuser.h"

struct VFileDialog::Request : OPENFILENAME {
    VString title, folder;
    std::vector<char> names, filters;
};

const VFileFilter* VFileDialog::GetDefaultFilterList() {
    static const VString allFiles = GetLibraryText(kAllFilesText);
    static const VFileFilter filters[] = {{allFiles.GetAnsiText(), "*.*"}, {}};
    return filters;
}

VFileDialog::VFileDialog() : fRequest(std::make_shared<Request>()) {
    UseFlags(fRequest->Flags, OFN_ENABLEHOOK,
             OFN_HIDEREADONLY | OFN_NOCHANGEDIR | (System::HasExplorer() ? OFN_EXPLORER : 0));
}

VFileDialog::~VFileDialog() = default;

// --- Properties ---

bool VFileDialog::SetFilterList(const VFileFilter* filters) {
    fFilters = filters;
    return true;
}

bool VFileDialog::SetInitialDirectory(const VString& directory) {
    fInitialDirectory = directory;
    return true;
}

bool VFileDialog::SetFileCount(unsigned long count) {
    fPaths.resize(std::max(count, 1ul));
    if (fPaths.size() > 1)
        fRequest->Flags |= OFN_ALLOWMULTISELECT;
    return true;
}

VFilePath VFileDialog::GetFilePath(unsigned long index) const {
    return index < fPaths.size() ? fPaths[index] : VFilePath();
}

bool VFileDialog::SetFilePath(const VFilePath& path, unsigned long index) {
    if (index >= fPaths.size())
        SetFileCount(index + 1);
    fPaths[index] = path;
    return true;
}

bool VFileDialog::GetMultiSelect() const {
    return fRequest->Flags & OFN_ALLOWMULTISELECT;
}

bool VFileDialog::SetMultiSelect(bool on) {
    return ChangeStyle(OFN_ALLOWMULTISELECT, on) && (on || SetFileCount(1));
}

bool VFileDialog::SetBufferSize(unsigned long size) {
    fBufferSize = size;
    return true;
}

bool VFileDialog::SetButtonLabel(const char* label) {
    fButtonLabel = label;
    return true;
}

// --- Prompts ---

bool VFileDialog::PromptForOpen() {
    return Run(
        fRequest, ::GetOpenFileName, [this] { return PackOFN(); },
        [this](bool success) { return UnpackOFN(success); });
}

bool VFileDialog::PromptForSave() {
    return Run(
        fRequest, ::GetSaveFileName, [this] { return PackOFN(); },
        [this](bool success) { return UnpackOFN(success); });
}

bool VFileDialog::PromptForOpen(VWindow* owner, const char* file, const char* title,
                                const VFileFilter* filters) {
    SetOwner(owner);
    SetTitle(title);
    SetFilePath(file);
    SetFilterList(filters);
    return PromptForOpen();
}

bool VFileDialog::PromptForSave(VWindow* owner, const char* file, const char* title,
                                const VFileFilter* filters) {
    SetOwner(owner);
    SetTitle(title);
    SetFilePath(file);
    SetFilterList(filters);
    return PromptForSave();
}

void* VFileDialog::PackOFN() {
    Request& request = *fRequest;
    OPENFILENAME& structure = request;
    Pack(structure, OFN_ENABLETEMPLATE);
    if (!System::HasExplorer())
        structure.Flags &= ~OFN_EXPLORER;

    // The proposed file's folder is where the dialog begins.
    VFilePath& proposed = fPaths[0];
    const VFilePath folder = proposed.GetFileParts(VFilePath::kDrive | VFilePath::kDirectory);
    if (!folder.GetEmpty()) {
        fInitialDirectory = folder;
        proposed = proposed.GetFileParts(VFilePath::kFileName | VFilePath::kExtension);
    }
    const unsigned long length = proposed.GetAnsiSize();
    request.names.assign(std::max({request.names.size(), fBufferSize + 1, length + 1}), '\0');
    std::memcpy(request.names.data(), proposed.GetAnsiText(), length);
    structure.lpstrFile = request.names.data();
    structure.nMaxFile = static_cast<DWORD>(request.names.size() - 1);

    request.filters.clear();
    const VFileFilter* each = fFilters ? fFilters : GetDefaultFilterList();
    for (; each->description && each->pattern; ++each)
        for (const char* text : {each->description, each->pattern})
            request.filters.insert(request.filters.end(), text, text + std::strlen(text) + 1);
    request.filters.push_back('\0');
    structure.lpstrFilter = request.filters.data();
    const auto textOf = [](const VString& text) {
        return text.GetEmpty() ? nullptr : text.GetAnsiText();
    };
    structure.lpstrTitle = textOf(request.title = GetTitle());
    structure.lpstrInitialDir = textOf(request.folder = fInitialDirectory);
    FirePrompt(&structure, true, false);
    return &structure;
}

bool VFileDialog::UnpackOFN(bool success) {
    OPENFILENAME& structure = *fRequest;
    const Guard self(*this);
    success = FirePrompt(&structure, false, success);
    if (!self)
        return success;
    if (!success || !TakePaths())
        fPaths.assign(1, "");
    structure.lpstrTitle = structure.lpstrInitialDir = nullptr;
    OnDialogDestroy();
    return success;
}

// One path, or a folder and the names in it. Dialogs of old systems separate these by blanks, which
// names may have as well.
bool VFileDialog::TakePaths() {
    std::vector<VString> texts;
    for (const char* each = fRequest->names.data(); *each; each += std::strlen(each) + 1)
        texts.emplace_back(each);
    if (texts.size() == 1 && GetMultiSelect() && !(fRequest->Flags & OFN_EXPLORER) &&
        !VFilePath(texts[0]).Exists()) {
        const VArray<VString> parts = texts[0].Parse(" ");
        texts.assign(parts.GetCount(), VString());
        for (int i = 0; i < parts.GetCount(); ++i)
            texts[i] = parts[i];
    }
    if (texts.empty())
        return false;
    if (texts.size() == 1) {
        fPaths.assign(1, texts[0]);
        return true;
    }
    VString folder = texts[0];
    if (folder[folder.GetLength() - 1] != '\\')
        folder += '\\';
    fPaths.clear();
    for (size_t i = 1; i < texts.size(); ++i)
        fPaths.emplace_back(folder + texts[i]);
    return true;
}

// --- The button's label ---

static WNDPROC replacedProcedure;

// The dialog can't rename the button.
static LRESULT KeepLabel(HWND button, UINT message, WPARAM wParam, LPARAM lParam) {
    return message == WM_SETTEXT
               ? 0
               : ::CallWindowProc(replacedProcedure, button, message, wParam, lParam);
}

void VFileDialog::OnDialogInitialize(HWND dialog, HWND focus, bool modal) {
    for (HWND each = ::GetWindow(dialog, GW_CHILD); each && !fButtonLabel.GetEmpty();
         each = ::GetWindow(each, GW_HWNDNEXT)) {
        if (!(::SendMessage(each, WM_GETDLGCODE, 0, 0) & DLGC_DEFPUSHBUTTON))
            continue;
        ::SetWindowText(each, fButtonLabel.GetAnsiText());
        replacedProcedure = reinterpret_cast<WNDPROC>(
            ::SetWindowLong(each, GWL_WNDPROC, reinterpret_cast<long>(KeepLabel)));
        break;
    }
    VCommonDialog::OnDialogInitialize(dialog, focus, modal);
}
