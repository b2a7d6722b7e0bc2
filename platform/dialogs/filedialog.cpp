// The dialogs in which people choose files. They show the names of the file system; the program
// gets its own form of them.
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "commctrl.h"
#include "dialogs/commondialog.h"
#include "dialogs/filenames.h"
#include "dialogs/folder.h"
#include "kernel/paths.h"
#include "kernel/resources.h"
#include "kernel/text.h"
#include "res/commondialogs.h"
#include "res/texts.h"
#include "user/dialogs/dialogs.h"
#include "user/painting/look.h"
#include "winbase.h"

namespace platform {
namespace {

constexpr int kIconSize = 16;
constexpr int kLastRow = 24;  // that of the check box, in pixels
// The dialog posts this to itself to put off ShowSelected until a burst of selection changes is
// over.
constexpr UINT kShowSelected = WM_APP;

// Keeps file names as UTF-8 and converts them to the program's ANSI text where they go into or
// come from its structure and the dialog's parts. ShowFolder, reached from the buttons, lists and
// typed paths, replaces the contents; Accept checks what was chosen, stores it and ends the
// dialog.
class FileDialog : public CommonDialog {
public:
    FileDialog(OPENFILENAME& structure, bool isSaving);

    bool Run();

private:
    void Begin() override;
    INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
    bool HandleFiles(const NMHDR& report);

    // With several flags at once, one that is set is enough.
    bool Has(DWORD flag) const { return fStructure.Flags & flag; }

    void GrowBy(int height) const;

    // Folders and their contents
    void ReadTypes();
    void ChooseType(int index);
    void ShowFolder(const std::string& path);
    void ShowParents();
    void ShowFiles();
    void ShowOrder();
    void SortFiles();
    void MakeFolder();
    bool Rename(int item, const char* name);
    const FolderEntry* GetEntry(int item) const;
    std::vector<int> GetSelected() const;
    void ShowSelected();
    std::vector<std::string> GetSelectedNames() const;

    // What was chosen
    void Accept();
    std::vector<std::string> ReadNames() const;
    bool Check(const std::string& path) const;
    bool Store(const std::vector<std::string>& paths);
    int Tell(UINT text, const std::string& path, UINT style) const;
    bool Refuse(const std::string& path, UINT reason) const;

    LRESULT Notify(UINT code) const;

    OPENFILENAME& fStructure;
    const bool fIsSaving;
    std::vector<FileType> fTypes;
    std::string fPatterns = "*.*";
    std::string fExtension;     // that new names get, if the program wants one
    std::string fFolder = "/";  // of the file system, as all names here
    // From the root down to the shown folder, in the order of the rows of kFolders.
    std::vector<std::string> fParents;
    // In the order of the rows of the list: row i shows entry i. Sorting must therefore go along
    // with a refill, as in ShowFiles.
    std::vector<FolderEntry> fEntries;
    // Its values serve as column numbers too; ShowOrder and the click on a heading cast between
    // them.
    FolderOrder fOrder = FolderOrder::Name;
    bool fIsReverse = false;
    bool fIsFolderChosen = false;   // and no name after it
    bool fHasNewSelection = false;  // that the name doesn't show yet
    std::string fShownNames;        // as the field made them of those that are selected
    HIMAGELIST fIcons = nullptr;
    HWND fHook = nullptr;  // the program's part of the dialog
};

// With a hook of its own, an explorer's dialog tells the program's part instead of asking it about
// each message.
FileDialog::FileDialog(OPENFILENAME& structure, bool isSaving)
    : CommonDialog({structure.hwndOwner, structure.hInstance,
                    structure.Flags & OFN_ENABLETEMPLATE && !(structure.Flags & OFN_EXPLORER)
                        ? structure.lpTemplateName
                        : nullptr,
                    structure.Flags & OFN_ENABLEHOOK && !(structure.Flags & OFN_EXPLORER)
                        ? structure.lpfnHook
                        : nullptr,
                    reinterpret_cast<LPARAM>(&structure)}),
      fStructure(structure), fIsSaving(isSaving) {}

bool FileDialog::Run() {
    // Without a buffer the choice couldn't be returned, so the dialog isn't even shown.
    if (!fStructure.lpstrFile || !fStructure.nMaxFile) {
        SetDialogError(FNERR_BUFFERTOOSMALL);
        return false;
    }
    // Loaded just to see that it exists, while failure can still be reported; Begin loads it again
    // for use.
    if (Has(OFN_ENABLETEMPLATE) && !LoadTemplate(fStructure.hInstance, fStructure.lpTemplateName)) {
        SetDialogError(CDERR_FINDRESFAILURE);
        return false;
    }
    const bool isChosen = CommonDialog::Run("FileDialog", fIsSaving ? kSaveAsText : kOpenText);
    // Waits until the dialog has ended, since the list draws with these icons while it is shown.
    ImageList_Destroy(fIcons);
    return isChosen;
}

// Without a part of the program's the answer is 0, which Accept reads as no objection.
LRESULT FileDialog::Notify(UINT code) const {
    if (!fHook)
        return 0;
    OFNOTIFY notice{{fWindow, 0, code}, &fStructure, nullptr};
    return SendMessage(fHook, WM_NOTIFY, 0, reinterpret_cast<LPARAM>(&notice));
}

// --- What it begins with ---

void FileDialog::ReadTypes() {
    if (fStructure.lpstrDefExt)
        fExtension = Utf8FromAnsi(fStructure.lpstrDefExt);
    fTypes = ReadFileTypes(fStructure.lpstrFilter);
    for (const FileType& type : fTypes)
        Ask(kFileTypes, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(type.text.c_str()));
    if (fTypes.empty())
        return;
    // The program counts types from 1. Values outside are brought into range: with three types, 0
    // becomes 1 and 7 becomes 3.
    const int chosen = std::clamp<int>(static_cast<int>(fStructure.nFilterIndex), 1,
                                       static_cast<int>(fTypes.size()));
    Ask(kFileTypes, CB_SETCURSEL, chosen - 1);
    // CB_SETCURSEL sends no CBN_SELCHANGE, so the type has to be applied by hand.
    ChooseType(chosen - 1);
}

// A name with the extension of one type gets that of the next.
void FileDialog::ChooseType(int index) {
    fPatterns = fTypes[index].patterns;
    const std::string first = fPatterns.substr(0, fPatterns.find(';'));
    // The search starts after the first star. "*.txt" passes and gives "txt"; "*.*" and "*.ht?"
    // still have a wildcard there and leave the extension as it was.
    const bool isCertain = first.starts_with("*.") && first.find_first_of("*?", 1) == first.npos;
    if (!fStructure.lpstrDefExt || !isCertain)
        return;
    // Going from "*.txt" to "*.rtf" while saving, "letter.txt" has 10 characters; 10 - 4 + 1 keeps
    // "letter." and "rtf" follows. When opening, the name stays, as it stands for an existing
    // file.
    const std::string before = "." + std::exchange(fExtension, first.substr(2));
    const std::string name = GetTextOf(kFileName);
    if (fIsSaving && name.ends_with(before))
        SetWindowText(
            GetPart(kFileName),
            (name.substr(0, name.size() - before.size() + 1) + AnsiFromUtf8(fExtension)).c_str());
}

// A folder, and a sheet of paper.
HIMAGELIST MakeIcons() {
    constexpr COLORREF kFolder = RGB(0xE8, 0xB9, 0x4A), kFolderLine = RGB(0xC4, 0x93, 0x26);
    constexpr COLORREF kClear = RGB(0xFF, 0, 0xFF);
    const HDC screen = GetDC(nullptr), dc = CreateCompatibleDC(screen);
    // Both pictures lie side by side in one bitmap, which the image list cuts into squares: 0 is
    // the folder and 1 the sheet, as ShowFiles expects.
    const HBITMAP both = CreateCompatibleBitmap(screen, 2 * kIconSize, kIconSize);
    const HGDIOBJ before = SelectObject(dc, both);
    look::Fill(dc, {0, 0, 2 * kIconSize, kIconSize}, kClear);
    look::Fill(dc, {1, 3, 7, 5}, kFolderLine);
    look::Fill(dc, {1, 5, 15, 13}, kFolder);
    look::Frame(dc, {1, 4, 15, 14}, kFolderLine);
    const RECT sheet{kIconSize + 3, 1, kIconSize + 13, 15};
    look::Fill(dc, sheet, RGB(0xFF, 0xFF, 0xFF));
    look::Frame(dc, sheet, look::kFieldLine);
    for (int y = 4; y < 13; y += 2)
        look::Fill(dc, {sheet.left + 2, y, sheet.right - 2, y + 1}, look::kSeparator);
    // The bitmap must leave the device context before the image list can read it and before it is
    // deleted.
    SelectObject(dc, before);
    DeleteDC(dc);
    ReleaseDC(nullptr, screen);
    const HIMAGELIST icons = ImageList_Create(kIconSize, kIconSize, ILC_COLOR32 | ILC_MASK, 2, 0);
    // Pixels of this colour become transparent, so neither picture may use it. The image list
    // keeps a copy, and the bitmap can go.
    ImageList_AddMasked(icons, both, kClear);
    DeleteObject(both);
    return icons;
}

// A negative height shrinks the window; its upper left corner stays where it is.
void FileDialog::GrowBy(int height) const {
    RECT frame;
    GetWindowRect(fWindow, &frame);
    SetWindowPos(fWindow, nullptr, 0, 0, frame.right - frame.left,
                 frame.bottom - frame.top + height, SWP_NOMOVE | SWP_NOZORDER);
}

void FileDialog::Begin() {
    if (fStructure.lpstrTitle)
        SetWindowText(fWindow, fStructure.lpstrTitle);
    if (fIsSaving)
        SetWindowText(GetPart(IDOK), SystemText(kSaveFileText).c_str());
    ShowWindow(GetPart(IDHELP), Has(OFN_SHOWHELP) ? SW_SHOW : SW_HIDE);
    ShowWindow(GetPart(kOpenReadOnly), Has(OFN_HIDEREADONLY) ? SW_HIDE : SW_SHOW);
    Ask(kOpenReadOnly, BM_SETCHECK, Has(OFN_READONLY));
    // With neither the check box nor the help button the last row would be empty, so it is cut
    // off.
    if (Has(OFN_HIDEREADONLY) && !Has(OFN_SHOWHELP))
        GrowBy(-kLastRow);

    const HWND files = GetPart(kFiles);
    if (!Has(OFN_ALLOWMULTISELECT))
        SetWindowLong(files, GWL_STYLE, GetWindowLong(files, GWL_STYLE) | LVS_SINGLESEL);
    fIcons = MakeIcons();
    Ask(kFiles, LVM_SETIMAGELIST, LVSIL_SMALL, reinterpret_cast<LPARAM>(fIcons));
    Ask(kFiles, LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_FULLROWSELECT, LVS_EX_FULLROWSELECT);
    RECT area;
    GetClientRect(files, &area);
    // The name gets what the fixed columns leave: of 560 pixels, 560 - 90 - 140 - 20 = 310. The
    // order of the columns must be that of FolderOrder.
    const struct {
        UINT title;
        int width, format;
    } columns[] = {{kNameColumnText, area.right - 90 - 140 - 20, LVCFMT_LEFT},
                   {kSizeColumnText, 90, LVCFMT_RIGHT},
                   {kChangedColumnText, 140, LVCFMT_LEFT}};
    for (int i = 0; i < 3; ++i) {
        LVCOLUMN column{LVCF_TEXT | LVCF_WIDTH | LVCF_FMT};
        std::string title = SystemText(columns[i].title);
        column.pszText = title.data();
        column.cx = columns[i].width;
        column.fmt = columns[i].format;
        Ask(kFiles, LVM_INSERTCOLUMN, i, reinterpret_cast<LPARAM>(&column));
    }

    // The program's part may choose another.
    SetFocus(GetPart(kFileName));
    fHasFocus = true;
    if (Has(OFN_EXPLORER) && Has(OFN_ENABLEHOOK | OFN_ENABLETEMPLATE)) {
        // A hook without a template gets the system's pattern, so that there is a window to send
        // notifications to.
        const auto pattern = Has(OFN_ENABLETEMPLATE)
                                 ? LoadTemplate(fStructure.hInstance, fStructure.lpTemplateName)
                                 : LoadSystemTemplate("FileDialogHook");
        if (pattern) {
            DialogTemplate child = *pattern;
            // The part lives inside the dialog, so a popup with a caption is turned into a visible
            // child. The change is made to a copy.
            child.style = (child.style & ~(WS_POPUP | WS_CAPTION)) | WS_CHILD | WS_VISIBLE;
            // A hook's answers are a dialog procedure's.
            fHook = MakeDialog({child, fStructure.hInstance, fWindow,
                                reinterpret_cast<DLGPROC>(fStructure.lpfnHook),
                                reinterpret_cast<LPARAM>(&fStructure)});
        }
        if (fHook && GetClientRect(fHook, &area) && area.bottom > 0) {
            // Below all else.
            RECT client;
            GetClientRect(fWindow, &client);
            // Placed where the client area ends now, then the dialog grows by as much: with a
            // client height of 300, a part 80 high goes to 300 and the dialog gains 80.
            MoveWindow(fHook, 0, client.bottom, client.right, area.bottom, true);
            GrowBy(area.bottom);
        }
    }
    // Has to come before ShowFolder, which lists files by the patterns that this sets.
    ReadTypes();
    const std::string proposed = Utf8FromAnsi(fStructure.lpstrFile);
    ShowFolder(FindFirstFolder(fStructure));
    // Leaves the last part of a path: "C:\docs\a.txt" gives "a.txt". Without a separator, npos + 1
    // wraps to 0 and the whole text is kept.
    SetWindowText(GetPart(kFileName),
                  AnsiFromUtf8(proposed.substr(proposed.find_last_of("\\/:") + 1)).c_str());
    Ask(kFileName, EM_SETSEL, 0, -1);
    // Sent last, so that the program finds the folder, the types and the name in place and may
    // still change them.
    Notify(CDN_INITDONE);
}

// --- Folders ---

void FileDialog::ShowFolder(const std::string& path) {
    // Nothing is changed until the new folder has been read; if that fails, the person is told and
    // the old one stays on show.
    std::error_code error;
    // Resolves links and "..", so that the parents can be taken from the text of the path.
    const std::string folder = std::filesystem::canonical(path, error);
    std::vector<FolderEntry> entries;
    if (error || !ReadFolder(folder, fPatterns, entries)) {
        Refuse(path, kNotReadableText);
        return;
    }
    // A file of another folder isn't meant any more, but it may give its name to a new one.
    if (folder != fFolder && !fIsSaving && GetTextOf(kFileName) == fShownNames)
        SetWindowText(GetPart(kFileName), "");
    fFolder = folder;
    fEntries = std::move(entries);
    fIsFolderChosen = false;
    ShowParents();
    ShowFiles();
    Notify(CDN_FOLDERCHANGE);
}

void FileDialog::ShowParents() {
    fParents = {"/"};
    // For "/usr/lib" the search finds the slash at 4 and adds "/usr", then finds none and adds
    // "/usr/lib". At npos nothing is added to the position, as it would wrap to 0 and the loop
    // would go on. The root alone skips the loop.
    for (size_t end = 1; fFolder.size() > 1 && end != fFolder.npos;) {
        end = fFolder.find('/', end);
        fParents.push_back(fFolder.substr(0, end));
        end += end != fFolder.npos;
    }
    Ask(kFolders, CB_RESETCONTENT);
    for (const std::string& each : fParents)
        Ask(kFolders, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(AnsiFromUtf8(each).c_str()));
    Ask(kFolders, CB_SETCURSEL, fParents.size() - 1);
    const HWND up = GetPart(kParentFolder);
    // A disabled button that kept the focus would leave the keyboard without effect, so the focus
    // moves on first.
    if (fParents.size() == 1 && GetFocus() == up)
        SetFocus(GetPart(kFiles));
    EnableWindow(up, fParents.size() > 1);
}

void FileDialog::ShowFiles() {
    // Ordering by name can do without the details, which spares looking at each file of a large
    // folder.
    if (fOrder != FolderOrder::Name)
        for (FolderEntry& entry : fEntries)
            entry.Inspect(fFolder);
    std::ranges::sort(fEntries, [this](const FolderEntry& a, const FolderEntry& b) {
        return IsBefore(a, b, fOrder, fIsReverse);
    });
    const HWND files = GetPart(kFiles);
    // Drawing is off while the rows are added, so the list has to be invalidated once it is on
    // again.
    SendMessage(files, WM_SETREDRAW, false, 0);
    Ask(kFiles, LVM_DELETEALLITEMS);
    for (int i = 0; i < static_cast<int>(fEntries.size()); ++i) {
        const FolderEntry& entry = fEntries[i];
        std::string name = entry.GetShownName();
        LVITEM item{LVIF_TEXT | LVIF_IMAGE | LVIF_PARAM, i};
        item.pszText = name.data();
        // False and true are the icons' numbers, 0 for a folder and 1 for a file.
        item.iImage = !entry.isFolder;
        item.lParam = i;
        SendMessage(files, LVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item));
        // Large folders open much sooner when nothing is formatted that isn't seen.
        item.pszText = LPSTR_TEXTCALLBACK;
        for (item.iSubItem = 1; item.iSubItem < 3; ++item.iSubItem)
            SendMessage(files, LVM_SETITEMTEXT, i, reinterpret_cast<LPARAM>(&item));
    }
    SendMessage(files, WM_SETREDRAW, true, 0);
    InvalidateRect(files, nullptr, true);
    ShowOrder();
}

void FileDialog::ShowOrder() {
    const auto headings = reinterpret_cast<HWND>(Ask(kFiles, LVM_GETHEADER));
    for (int i = 0; i < 3; ++i) {
        HDITEM heading{HDI_FORMAT};
        SendMessage(headings, HDM_GETITEM, i, reinterpret_cast<LPARAM>(&heading));
        // Only the arrows are replaced; the heading's other format bits, such as its alignment,
        // are read and written back.
        heading.fmt &= ~(HDF_SORTUP | HDF_SORTDOWN);
        if (i == static_cast<int>(fOrder))
            heading.fmt |= fIsReverse ? HDF_SORTDOWN : HDF_SORTUP;
        SendMessage(headings, HDM_SETITEM, i, reinterpret_cast<LPARAM>(&heading));
    }
}

// What is selected stays so, and in sight.
void FileDialog::SortFiles() {
    // Remembers names, because sorting gives the entries other rows.
    std::set<std::string> selected;
    for (const int item : GetSelected())
        selected.insert(fEntries[item].name);
    ShowFiles();
    bool isSeen = false;
    for (int i = 0; i < static_cast<int>(fEntries.size()); ++i) {
        if (!selected.contains(fEntries[i].name))
            continue;
        LVITEM item{};
        item.stateMask = LVIS_SELECTED | LVIS_FOCUSED;
        // The first of them also gets the focus and is scrolled into view; the others are just
        // selected.
        item.state = isSeen ? LVIS_SELECTED : item.stateMask;
        Ask(kFiles, LVM_SETITEMSTATE, i, reinterpret_cast<LPARAM>(&item));
        if (!std::exchange(isSeen, true))
            Ask(kFiles, LVM_ENSUREVISIBLE, i);
    }
}

// Null outside the list, so callers use it as a range check and MakeFolder as the end of its loop.
// The pointer lasts until ShowFolder replaces the entries.
const FolderEntry* FileDialog::GetEntry(int item) const {
    return item >= 0 && item < static_cast<int>(fEntries.size()) ? &fEntries[item] : nullptr;
}

std::vector<int> FileDialog::GetSelected() const {
    std::vector<int> selected;
    if (!GetPart(kFiles))  // in a program's own dialog
        return selected;
    // The search begins after the given row, so -1 starts at the top; the answer -1 ends it.
    for (int item = -1;
         (item = static_cast<int>(Ask(kFiles, LVM_GETNEXTITEM, item, LVNI_SELECTED))) >= 0;)
        selected.push_back(item);
    return selected;
}

std::vector<std::string> FileDialog::GetSelectedNames() const {
    std::vector<std::string> names;
    for (const int item : GetSelected())
        if (const FolderEntry* entry = GetEntry(item); entry && !entry->isFolder)
            names.push_back(entry->name);
    return names;
}

void FileDialog::ShowSelected() {
    fHasNewSelection = false;
    const std::vector<std::string> names = GetSelectedNames();
    // Only folders are selected, so Accept may open one. The name in the field stays, as it does
    // when nothing is selected.
    fIsFolderChosen = names.empty() && !GetSelected().empty();
    if (names.empty())
        return;
    SetWindowText(GetPart(kFileName), AnsiFromUtf8(JoinNames(names)).c_str());
    // Read back from the field instead of kept from the names, since ReadNames compares it with
    // the field's text to see whether the person has edited it.
    fShownNames = GetTextOf(kFileName);
    Notify(CDN_SELCHANGE);
}

void FileDialog::MakeFolder() {
    const std::string first = Utf8FromAnsi(SystemText(kNewFolderNameText));
    std::string name = first;
    // If the name is taken, a number is added, starting with " 2", until one is free.
    for (int i = 2; Exists(JoinPath(fFolder, name)); ++i)
        name = first + " " + std::to_string(i);
    if (mkdir(JoinPath(fFolder, name).c_str(), 0777) != 0) {
        Refuse(fFolder, kNotWritableText);
        return;
    }
    ShowFolder(fFolder);
    for (int i = 0; const FolderEntry* entry = GetEntry(i); ++i)
        if (entry->name == name) {
            // A list view needs the focus before it starts to edit a label. The new name then
            // arrives as LVN_ENDLABELEDIT and goes to Rename.
            SetFocus(GetPart(kFiles));
            Ask(kFiles, LVM_ENSUREVISIBLE, i);
            Ask(kFiles, LVM_EDITLABEL, i);
        }
}

bool FileDialog::Rename(int item, const char* name) {
    // A null name means that editing was cancelled.
    if (!GetEntry(item) || !name || !*name)
        return false;
    FolderEntry& entry = fEntries[item];
    const std::string wanted = Utf8FromAnsi(name);
    // The rename call could silently replace an existing file, so a taken name is refused
    // beforehand. A slash is refused because it would move the file to another folder.
    const bool isTaken = Exists(JoinPath(fFolder, wanted));
    if (wanted == entry.name || wanted.find('/') != wanted.npos || isTaken ||
        rename(JoinPath(fFolder, entry.name).c_str(), JoinPath(fFolder, wanted).c_str()) != 0)
        return false;
    entry.name = wanted;
    return true;
}

// --- What was chosen ---

int FileDialog::Tell(UINT text, const std::string& path, UINT style) const {
    return MessageBox(fWindow, SystemText(text, {AnsiFromUtf8(path)}).c_str(),
                      SystemText(fIsSaving ? kSaveAsText : kOpenText).c_str(), style);
}

bool FileDialog::Refuse(const std::string& path, UINT reason) const {
    Tell(reason, path, MB_OK | MB_ICONEXCLAMATION);
    return false;
}

// Names of files may have characters that their text lacks, so those that are selected are taken
// from the folder.
std::vector<std::string> FileDialog::ReadNames() const {
    const std::string shown = GetTextOf(kFileName);
    std::vector<std::string> selected = GetSelectedNames();
    // As long as the field still shows what the selection put there, the entries themselves are
    // taken, as full paths. Once it is edited, the typed text counts and is split into names.
    if (!selected.empty() && shown == fShownNames) {
        for (std::string& name : selected)
            name = JoinPath(fFolder, name);
        return selected;
    }
    return SplitNames(Utf8FromAnsi(shown));
}

bool FileDialog::Check(const std::string& path) const {
    const auto objection = FindObjection(path, fStructure.Flags, fIsSaving);
    if (!objection)
        return true;
    const auto& [text, name, isQuestion] = *objection;
    // No is the default button, so that a hasty Enter doesn't confirm. An objection that isn't a
    // question ends in a refusal.
    return isQuestion ? Tell(text, name, MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES
                      : Refuse(name, text);
}

// Needs at least one path. Unless the names fit, the type and the flag stay untouched and the
// dialog remains open.
bool FileDialog::Store(const std::vector<std::string>& paths) {
    if (!StoreFiles(paths, fStructure))
        return Refuse(paths[0], paths.size() > 1 ? kTooManyFilesText : kTooLongPathText);
    // Rows count from 0 and the program's types from 1; with no row selected, -1 becomes 0.
    fStructure.nFilterIndex = static_cast<DWORD>(Ask(kFileTypes, CB_GETCURSEL) + 1);
    fStructure.Flags &= ~OFN_READONLY;
    if (Ask(kOpenReadOnly, BM_GETCHECK))
        fStructure.Flags |= OFN_READONLY;
    return true;
}

void FileDialog::Accept() {
    // A double click may arrive before the posted kShowSelected, and the name would then still be
    // the former one.
    if (fHasNewSelection)
        ShowSelected();
    const std::vector<int> selected = GetSelected();
    const FolderEntry* chosen = selected.size() == 1 ? GetEntry(selected[0]) : nullptr;
    // A selected folder is opened instead of returned, unless the person has turned to the name
    // field since.
    if (fIsFolderChosen && chosen)
        return ShowFolder(JoinPath(fFolder, chosen->name));

    std::vector<std::string> paths = ReadNames();
    if (paths.empty())
        return;
    // A name with wildcards becomes the new filter: "*.txt" lists the text files. A file that is
    // really called so is taken as a file.
    if (paths[0].find_first_of("*?") != std::string::npos && !Exists(JoinPath(fFolder, paths[0]))) {
        fPatterns = paths[0];
        return ShowFolder(std::string(fFolder));
    }
    // Each name becomes a full path in place. The first that is malformed, is a folder or meets an
    // objection ends the attempt, with the dialog left open.
    for (std::string& path : paths) {
        const auto completed = CompletePath(path, fFolder, fExtension);
        if (!completed) {
            Refuse(path, kBadFileNameText);
            return;
        }
        path = *completed;
        if (IsFolder(path)) {
            SetWindowText(GetPart(kFileName), "");
            return ShowFolder(path);
        }
        if (!Check(path))
            return;
    }
    const std::string folder = FolderOf(paths[0]);
    // The first path is the measure for the rest: further ones need OFN_ALLOWMULTISELECT and the
    // same folder. A single path passes.
    for (const std::string& path : paths)
        if (&path != &paths[0] && (!Has(OFN_ALLOWMULTISELECT) || FolderOf(path) != folder)) {
            Refuse(path, Has(OFN_ALLOWMULTISELECT) ? kInAnotherFolderText : kOnlyOneFileText);
            return;
        }
    // The whole buffer is saved, past its end mark too. The program has to find the choice in its
    // structure when it is asked with CDN_FILEOK, so storing comes first and a refusal puts the
    // old contents back.
    const std::string before(fStructure.lpstrFile, fStructure.nMaxFile);
    if (!Store(paths))
        return;
    if (Notify(CDN_FILEOK)) {  // the program doesn't want it
        before.copy(fStructure.lpstrFile, before.size());
        return;
    }
    RememberFolder(folder);
    std::error_code ignored;
    // A folder that can't be entered doesn't undo the choice, so the error is ignored.
    if (!Has(OFN_NOCHANGEDIR))
        std::filesystem::current_path(folder, ignored);
    End(true);
}

// --- Messages ---

bool FileDialog::HandleFiles(const NMHDR& report) {
    switch (report.code) {
    // Comes for each row that changes. Comparing old and new state drops mere changes of focus. If
    // posting fails, the flag stays false and the next change tries again.
    case LVN_ITEMCHANGED: {
        const auto& change = reinterpret_cast<const NMLISTVIEW&>(report);
        // Once for all that are selected together.
        if ((change.uNewState ^ change.uOldState) & LVIS_SELECTED && !fHasNewSelection)
            fHasNewSelection = PostMessage(fWindow, kShowSelected, 0, 0);
        return true;
    }
    case LVN_COLUMNCLICK: {
        const auto order =
            static_cast<FolderOrder>(reinterpret_cast<const NMLISTVIEW&>(report).iSubItem);
        // A second click on the same heading turns the order round; another heading starts
        // forwards. This must be worked out before fOrder is overwritten.
        fIsReverse = order == fOrder && !fIsReverse;
        fOrder = order;
        SortFiles();
        return true;
    }
    case LVN_GETDISPINFO: {
        const LVITEM& item = reinterpret_cast<const NMLVDISPINFO&>(report).item;
        // Asked for when a row with callback texts is shown. Column 1 is the size and the other is
        // the time; names were stored as text.
        if (GetEntry(item.iItem)) {
            FolderEntry& entry = fEntries[item.iItem];
            entry.Inspect(fFolder);
            CopyToCaller(item.iSubItem == 1 ? entry.GetShownSize() : entry.GetShownTime(),
                         item.pszText, item.cchTextMax);
        }
        return true;
    }
    case LVN_ENDLABELEDIT: {
        const LVITEM& item = reinterpret_cast<const NMLVDISPINFO&>(report).item;
        // A dialog answers a notification through DWL_MSGRESULT; true lets the list keep the new
        // label, false brings back the old one.
        SetWindowLong(fWindow, DWL_MSGRESULT, Rename(item.iItem, item.pszText));
        return true;
    }
    case LVN_KEYDOWN:
        if (reinterpret_cast<const NMLVKEYDOWN&>(report).wVKey == VK_BACK)
            ShowFolder(FindParent(fFolder));
        return true;
    case NM_DBLCLK:
        // A double click on the empty area selects nothing and is ignored.
        if (!GetSelected().empty())
            Accept();
        return true;
    default: return false;
    }
}

INT_PTR FileDialog::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    const int id = LOWORD(wParam), code = HIWORD(wParam);
    if (message == WM_NOTIFY) {
        const auto& report = *reinterpret_cast<const NMHDR*>(lParam);
        return report.idFrom == kFiles && HandleFiles(report);
    }
    // Accept may have dealt with the selection already; the flag is then false and the late
    // message does nothing.
    if (message == kShowSelected && fHasNewSelection)
        ShowSelected();
    if (message != WM_COMMAND)
        return false;
    switch (id) {
    case IDOK: Accept(); return true;
    case IDHELP: Notify(CDN_HELP); return true;
    case kParentFolder: ShowFolder(FindParent(fFolder)); return true;
    case kHomeFolder: ShowFolder(HomeFolder()); return true;
    case kNewFolder: MakeFolder(); return true;
    case kFileName:
        // Whoever enters or edits the name means that name, and no longer the folder selected in
        // the list.
        if (code == EN_SETFOCUS || code == EN_CHANGE)
            fIsFolderChosen = false;
        return true;
    case kFolders:
        if (code == CBN_SELENDOK) {
            const auto chosen = static_cast<size_t>(Ask(kFolders, CB_GETCURSEL));
            // The last row is the folder on show, so choosing it does nothing: of "/", "/usr" and
            // "/usr/lib", rows 0 and 1 lead elsewhere.
            if (chosen + 1 < fParents.size())
                ShowFolder(std::string(fParents[chosen]));
        }
        return true;
    case kFileTypes:
        if (code == CBN_SELCHANGE) {
            const auto chosen = static_cast<int>(Ask(kFileTypes, CB_GETCURSEL));
            // Sets the patterns by which ShowFolder then reads the folder again. The program's
            // index is updated before the notification, so that it reads the new type there.
            ChooseType(chosen);
            fStructure.nFilterIndex = static_cast<DWORD>(chosen + 1);
            ShowFolder(std::string(fFolder));
            Notify(CDN_TYPECHANGE);
        }
        return true;
    default: return false;
    }
}

}  // namespace
}  // namespace platform

// The structure must not be null. The dialog works on it by reference, and the choice goes
// straight into it.
BOOL GetOpenFileName(OPENFILENAME* structure) {
    return platform::FileDialog(*structure, false).Run();
}

BOOL GetSaveFileName(OPENFILENAME* structure) {
    return platform::FileDialog(*structure, true).Run();
}
