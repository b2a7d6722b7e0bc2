// The dialogs in which a person chooses objects, their forms and their sources.
#include <gtest/gtest.h>

#include <fstream>

#include "commctrl.h"
#include "ole2.h"
#include "oledlg.h"
#include "oleobject.h"
#include "res/objectdialogs.h"
#include "testing.h"
#include "windows.h"

namespace {

using platform::Held;
using platform::Implements;
using namespace testing_platform;

constexpr CLSID kNote = {0x5A0B6CB0, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
constexpr CLSID kLetter = {0x5A0B6CB1, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};

void SetKey(const std::string& key, const std::string& value) {
    HKEY opened;
    ASSERT_EQ(RegCreateKey(HKEY_CLASSES_ROOT, key.c_str(), &opened), ERROR_SUCCESS);
    EXPECT_EQ(RegSetValueEx(opened, nullptr, 0, REG_SZ, value.c_str(), value.size() + 1), 0);
    RegCloseKey(opened);
}

// The person does something in each dialog, and then presses a button.
void Answer(const std::function<int(HWND)>& act) {
    AnswerDialogs(
        [act](const ModalDialog& dialog) { return dialog.window ? act(dialog.window) : IDOK; });
}

void Press(HWND dialog, int part) {
    SendMessage(GetDlgItem(dialog, part), BM_CLICK, 0, 0);
}

// The rows of a list, of which one gets chosen.
std::string Choose(HWND dialog, int list, const std::string& row) {
    const HWND window = GetDlgItem(dialog, list);
    std::string rows;
    for (LRESULT i = 0; i < SendMessage(window, LB_GETCOUNT, 0, 0); ++i) {
        char text[100] = "";
        SendMessage(window, LB_GETTEXT, i, reinterpret_cast<LPARAM>(text));
        rows += std::string(text) + "|";
        if (text == row) {
            SendMessage(window, LB_SETCURSEL, i, 0);
            SendMessage(dialog, WM_COMMAND, MAKELONG(list, LBN_SELCHANGE),
                        reinterpret_cast<LPARAM>(window));
        }
    }
    return rows;
}

struct ObjectDialogsTest : testing::Test {
    ObjectDialogsTest() {
        const std::string note = "CLSID\\{5A0B6CB0-1111-4222-8333-010203040506}";
        const std::string letter = "CLSID\\{5A0B6CB1-1111-4222-8333-010203040506}";
        for (const std::string& key : {note, letter}) {
            SetKey(key, key == note ? "Note" : "Letter");
            SetKey(key + "\\Insertable", "");
            SetKey(key + "\\InprocServer32", "/none.so");
        }
        SetKey(letter + "\\Conversion\\Readable\\Main", "Other, Note Data");
        SetKey(note + "\\DataFormats\\DefaultFile", "Note data");
        SetKey("CLSID\\{5A0B6CB2-1111-4222-8333-010203040506}", "Of another program");
        SetKey("CLSID\\{5A0B6CB2-1111-4222-8333-010203040506}\\Insertable", "");
    }
    ~ObjectDialogsTest() override { AnswerDialogs({}); }
};

TEST_F(ObjectDialogsTest, NewObjectsAreOfAClassOrAFile) {
    char file[256] = "";
    OLEUIINSERTOBJECT insert = {};
    insert.dwFlags = IOF_SELECTCREATENEW;
    insert.lpszFile = file;
    insert.cchFile = sizeof file;
    Answer([](HWND dialog) {
        EXPECT_EQ(Choose(dialog, kObjectTypes, "Note"), "Letter|Note|");
        Press(dialog, kShowAsIcon);
        return IDOK;
    });
    EXPECT_EQ(OleUIInsertObject(&insert), OLEUI_OK);
    EXPECT_EQ(insert.dwFlags, IOF_SELECTCREATENEW | IOF_CHECKDISPLAYASICON);
    EXPECT_EQ(insert.clsid, kNote);
    EXPECT_TRUE(insert.hMetaPict);
    STGMEDIUM icon = {.tymed = TYMED_MFPICT, .hMetaFilePict = insert.hMetaPict};
    ReleaseStgMedium(&icon);

    const std::string path = std::string(getenv("HOME")) + "/a.note";
    std::ofstream{path} << "x";
    insert.dwFlags = IOF_SELECTCREATENEW;
    Answer([&](HWND dialog) {
        Press(dialog, kCreateFromFile);
        Press(dialog, kLinkToFile);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
        SetWindowText(GetDlgItem(dialog, kObjectFile), "/none.note");
        Press(dialog, IDOK);
        EXPECT_STREQ(file, "") << "there is no such file";
        SetWindowText(GetDlgItem(dialog, kObjectFile), path.c_str());
        return IDOK;
    });
    EXPECT_EQ(OleUIInsertObject(&insert), OLEUI_OK);
    EXPECT_EQ(insert.dwFlags, IOF_SELECTCREATEFROMFILE | IOF_CHECKLINK);
    EXPECT_EQ(file, path);
}

TEST_F(ObjectDialogsTest, OtherFormsAreOfferedWhereTheClipboardHasThem) {
    OpenClipboard(nullptr);
    EmptyClipboard();
    const HGLOBAL text = GlobalAlloc(GMEM_MOVEABLE | GMEM_ZEROINIT, 8);
    SetClipboardData(CF_TEXT, text);
    CloseClipboard();
    auto offer = [](UINT format, const char* name, DWORD flags) {
        const FORMATETC wanted = {static_cast<CLIPFORMAT>(format), nullptr, DVASPECT_CONTENT, -1,
                                  TYMED_HGLOBAL};
        return OLEUIPASTEENTRY{wanted, name, "%s of %s", flags, 0};
    };
    OLEUIPASTEENTRY entries[] = {offer(CF_DIB, "Picture", 0), offer(CF_TEXT, "Text", 0),
                                 offer(CF_TEXT, "Link", OLEUIPASTE_LINKTYPE1)};
    OLEUIPASTESPECIAL paste = {};
    paste.dwFlags = PSF_SELECTPASTE;
    paste.arrPasteEntries = entries;
    paste.cPasteEntries = 3;
    Answer([](HWND dialog) {
        EXPECT_EQ(Choose(dialog, kPasteForms, ""), "Text|");
        Press(dialog, kPasteLink);
        EXPECT_EQ(Choose(dialog, kPasteForms, ""), "Link|");
        return IDOK;
    });
    EXPECT_EQ(OleUIPasteSpecial(&paste), OLEUI_OK);
    EXPECT_EQ(paste.nSelectedIndex, 2);
    EXPECT_TRUE(paste.fLink);
    ASSERT_TRUE(paste.lpSrcDataObj);
    EXPECT_EQ(paste.lpSrcDataObj->QueryGetData(&entries[1].fmtetc), S_OK);
    paste.lpSrcDataObj->Release();
}

TEST_F(ObjectDialogsTest, ObjectsBecomeWhatCanReadThem) {
    char type[] = "Note";
    Answer([](HWND dialog) {
        Press(dialog, kOpenAs);
        EXPECT_EQ(Choose(dialog, kObjectTypes, ""), "Note|");
        Press(dialog, kConvertTo);
        EXPECT_EQ(Choose(dialog, kObjectTypes, "Letter"), "Note|Letter|");
        return IDOK;
    });
    // Data that doesn't say its format has that of its class.
    for (const UINT format : {RegisterClipboardFormat("Note data"), 0u}) {
        OLEUICONVERT convert = {};
        convert.lpszUserType = type;
        convert.clsid = kNote;
        convert.dvAspect = DVASPECT_CONTENT;
        convert.wFormat = static_cast<WORD>(format);
        EXPECT_EQ(OleUIConvert(&convert), OLEUI_OK);
        EXPECT_EQ(convert.dwFlags, CF_SELECTCONVERTTO);
        EXPECT_EQ(convert.clsidNew, kLetter);
        EXPECT_EQ(convert.dvAspect, DVASPECT_CONTENT);
        STGMEDIUM icon = {.tymed = TYMED_MFPICT, .hMetaFilePict = convert.hMetaPict};
        ReleaseStgMedium(&icon);
    }
}

// --- Links ---

char* NewText(const std::string& text) {
    return std::strcpy(static_cast<char*>(CoTaskMemAlloc(text.size() + 1)), text.c_str());
}

// A document with three links, whose numbers are 1 to 3.
struct Links final : Implements<IOleUILinkContainer> {
    DWORD GetNextLink(DWORD link) override { return link < sources.size() ? link + 1 : 0; }
    HRESULT SetLinkUpdateOptions(DWORD link, DWORD wanted) override {
        return options[link - 1] = wanted, S_OK;
    }
    HRESULT GetLinkUpdateOptions(DWORD link, DWORD* result) override {
        return *result = options[link - 1], S_OK;
    }
    HRESULT SetLinkSource(DWORD link, char* name, ULONG, ULONG*, BOOL) override {
        return sources[link - 1] = name, S_OK;
    }
    HRESULT GetLinkSource(DWORD link, char** name, ULONG* length, char** type, char** shortType,
                          BOOL* isAvailable, BOOL* isSelected) override {
        *name = NewText(sources[link - 1]);
        *length = static_cast<ULONG>(sources[link - 1].find('!'));
        *type = NewText("Note");
        *shortType = nullptr;
        *isAvailable = link != 3;
        *isSelected = link == 2;
        return S_OK;
    }
    HRESULT OpenLinkSource(DWORD link) override {
        return done += "open" + std::to_string(link), S_OK;
    }
    HRESULT UpdateLink(DWORD link, BOOL, BOOL) override {
        Sleep(std::exchange(delay, 0));
        if (const HWND progress = FindWindow(nullptr, "Orders"))
            PostMessage(progress, WM_COMMAND, IDCANCEL, 0);
        done += "update" + std::to_string(link) + " ";
        return link == 3 ? E_FAIL : S_OK;
    }
    HRESULT CancelLink(DWORD) override { return sources.pop_back(), S_OK; }

    std::vector<std::string> sources = {"C:\\one.note", "C:\\two.note!Item", "C:\\three.note"};
    DWORD options[3] = {OLEUPDATE_ALWAYS, OLEUPDATE_ONCALL, OLEUPDATE_ALWAYS};
    DWORD delay = 0;
    std::string done;
};

TEST_F(ObjectDialogsTest, LinksAreChangedOneByOne) {
    const Held<Links> links = new Links;
    OLEUIEDITLINKS edit = {};
    edit.lpOleUILinkContainer = links.Get();
    Answer([&](HWND dialog) {
        EXPECT_TRUE(IsDlgButtonChecked(dialog, kUpdateOnCall));
        Press(dialog, kUpdateAlways);
        EXPECT_EQ(links->options[1], OLEUPDATE_ALWAYS);
        Press(dialog, kUpdateNow);
        Press(dialog, kBreakLink);
        EXPECT_EQ(SendMessage(GetDlgItem(dialog, kLinkList), LVM_GETITEMCOUNT, 0, 0), 2);
        Press(dialog, kOpenSource);
        return 0;
    });
    EXPECT_EQ(OleUIEditLinks(&edit), OLEUI_OK);
    EXPECT_EQ(links->done, "update2 open2");
}

TEST_F(ObjectDialogsTest, AutomaticLinksAreUpdatedUntilThePersonHasEnough) {
    const Held<Links> links = new Links;
    EXPECT_FALSE(OleUIUpdateLinks(links.Get(), nullptr, nullptr, 2));
    EXPECT_EQ(links->done, "update1 update3 ");

    links->options[1] = OLEUPDATE_ALWAYS;
    links->delay = 600;
    links->done.clear();
    EXPECT_TRUE(OleUIUpdateLinks(links.Get(), nullptr, "Orders", 3));
    EXPECT_EQ(links->done, "update1 update2 ");

    Answer([](HWND dialog) { return Press(dialog, ID_PU_LINKS), 0; });
    EXPECT_EQ(OleUIPromptUser(IDD_CANNOTUPDATELINK, nullptr, nullptr), ID_PU_LINKS);
}

}  // namespace
