// Dialogs about objects.
#pragma once

#include "oleidl.h"

constexpr UINT OLEUI_OK = 1;
constexpr UINT OLEUI_CANCEL = 2;

// What the description of each dialog begins with. Hooks and templates aren't asked.
struct OLEUIDIALOG {
    DWORD cbStruct;
    DWORD dwFlags;
    HWND hWndOwner;
    const char* lpszCaption;  // the usual one for null
    UINT (*lpfnHook)(HWND, UINT, WPARAM, LPARAM);
    LPARAM lCustData;
    HINSTANCE hInstance;
    const char* lpszTemplate;
    HRSRC hResource;
};

#pragma GCC visibility push(default)
extern "C" {

// --- Programs that don't answer ---

constexpr DWORD BZ_DISABLECANCELBUTTON = 1;
constexpr DWORD BZ_DISABLERETRYBUTTON = 4;
constexpr DWORD BZ_NOTRESPONDINGDIALOG = 8;

constexpr UINT OLEUI_BZERR_HTASKINVALID = 116;
constexpr UINT OLEUI_BZ_SWITCHTOSELECTED = 117;
constexpr UINT OLEUI_BZ_RETRYSELECTED = 118;
constexpr UINT OLEUI_BZ_CALLUNBLOCKED = 119;

struct OLEUIBUSY : OLEUIDIALOG {
    HTASK hTask;
    HWND* lphWndDialog;  // gets the dialog's window while it is shown
};

// Tells that another program is busy, or doesn't respond, and asks what to do:
// OLEUI_BZ_RETRYSELECTED or OLEUI_CANCEL. OLEUI_BZ_CALLUNBLOCKED when the call that a message
// filter is asked about has returned meanwhile, and OLEUI_BZERR_HTASKINVALID when the program has
// ended. Nobody can be sent to another program's windows.
UINT OleUIBusy(OLEUIBUSY* busy);

// --- New objects ---

constexpr DWORD IOF_SELECTCREATENEW = 2;
constexpr DWORD IOF_SELECTCREATEFROMFILE = 4;
constexpr DWORD IOF_CHECKLINK = 8;
constexpr DWORD IOF_CHECKDISPLAYASICON = 0x10;
constexpr DWORD IOF_DISABLELINK = 0x100;
constexpr DWORD IOF_DISABLEDISPLAYASICON = 0x400;

struct OLEUIINSERTOBJECT : OLEUIDIALOG {
    CLSID clsid;  // the one that was chosen
    char* lpszFile;
    UINT cchFile;
    UINT cClsidExclude;
    CLSID* lpClsidExclude;
    IID iid;
    DWORD oleRender;
    FORMATETC* lpFormatEtc;
    IOleClientSite* lpIOleClientSite;
    IStorage* lpIStorage;
    void** ppvObj;
    HRESULT sc;
    HGLOBAL hMetaPict;  // the icon that was chosen, the caller's to free
};

// Lets the person choose a class that can be shown in forms, or a file. The flags then tell which,
// and whether a link or an icon is wanted.
UINT OleUIInsertObject(OLEUIINSERTOBJECT* insert);

constexpr DWORD PSF_SELECTPASTE = 2;
constexpr DWORD PSF_SELECTPASTELINK = 4;
constexpr DWORD PSF_CHECKDISPLAYASICON = 8;
constexpr DWORD PSF_DISABLEDISPLAYASICON = 0x10;

// How an entry may be pasted: as itself, as an icon too, or as the link type with that place in the
// list of link types.
constexpr DWORD OLEUIPASTE_PASTEONLY = 0;
constexpr DWORD OLEUIPASTE_LINKTYPE1 = 1;
constexpr DWORD OLEUIPASTE_PASTE = 0x200;
constexpr DWORD OLEUIPASTE_LINKANYTYPE = 0x400;
constexpr DWORD OLEUIPASTE_ENABLEICON = 0x800;

// In both texts "%s" is the type of what would be pasted.
struct OLEUIPASTEENTRY {
    FORMATETC fmtetc;
    const char* lpstrFormatName;
    const char* lpstrResultText;
    DWORD dwFlags;
    DWORD dwScratchSpace;
};

struct OLEUIPASTESPECIAL : OLEUIDIALOG {
    IDataObject* lpSrcDataObj;  // the clipboard's, counted for the caller, when it was null
    OLEUIPASTEENTRY* arrPasteEntries;
    int cPasteEntries;
    UINT* arrLinkTypes;
    int cLinkTypes;
    UINT cClsidExclude;
    CLSID* lpClsidExclude;
    int nSelectedIndex;  // the entry that was chosen
    BOOL fLink;
    HGLOBAL hMetaPict;
    SIZE sizel;
};

// Lets the person choose in which form something is pasted.
UINT OleUIPasteSpecial(OLEUIPASTESPECIAL* paste);

// --- Other classes for objects ---

constexpr DWORD CF_SELECTCONVERTTO = 8;
constexpr DWORD CF_SELECTACTIVATEAS = 0x10;
constexpr DWORD CF_DISABLEDISPLAYASICON = 0x20;
constexpr DWORD CF_DISABLEACTIVATEAS = 0x40;

struct OLEUICONVERT : OLEUIDIALOG {
    CLSID clsid;
    CLSID clsidConvertDefault;
    CLSID clsidActivateDefault;
    CLSID clsidNew;  // the one that was chosen
    DWORD dvAspect;  // the object's, then the one that was chosen
    WORD wFormat;
    BOOL fIsLinkedObject;
    HGLOBAL hMetaPict;   // its icon, which the dialog may replace and the caller frees at the end
    char* lpszUserType;  // the object's; it stays the caller's, as the label
    BOOL fObjectsIconChanged;
    char* lpszDefLabel;
    UINT cClsidExclude;
    CLSID* lpClsidExclude;
};

// Lets the person choose the class that an object is converted to or opened with.
UINT OleUIConvert(OLEUICONVERT* convert);

// --- Links ---

// What the dialogs see of a document's links, each of which has a number other than 0. Texts that
// it gives are freed by the dialogs, with CoTaskMemFree.
struct IOleUILinkContainer : IUnknown {
    using Base = IUnknown;
    static constexpr IID kIid = OleGuid(0x0002116F);

    // The first one after 0, and 0 after the last one.
    virtual DWORD GetNextLink(DWORD link) = 0;
    virtual HRESULT SetLinkUpdateOptions(DWORD link, DWORD options) = 0;
    virtual HRESULT GetLinkUpdateOptions(DWORD link, DWORD* options) = 0;
    virtual HRESULT SetLinkSource(DWORD link, char* displayName, ULONG fileLength, ULONG* eaten,
                                  BOOL validate) = 0;
    virtual HRESULT GetLinkSource(DWORD link, char** displayName, ULONG* fileLength,
                                  char** fullLinkType, char** shortLinkType, BOOL* sourceAvailable,
                                  BOOL* selected) = 0;
    virtual HRESULT OpenLinkSource(DWORD link) = 0;
    virtual HRESULT UpdateLink(DWORD link, BOOL errorMessage, BOOL reserved) = 0;
    virtual HRESULT CancelLink(DWORD link) = 0;
};

struct OLEUIEDITLINKS : OLEUIDIALOG {
    IOleUILinkContainer* lpOleUILinkContainer;
};

// Shows the links of a document, and lets the person change them.
UINT OleUIEditLinks(OLEUIEDITLINKS* links);

// Updates the automatic ones, which are so many. FALSE when some couldn't be.
BOOL OleUIUpdateLinks(IOleUILinkContainer* links, HWND owner, const char* caption, int count);

constexpr int IDD_CANNOTUPDATELINK = 1008;
constexpr int ID_PU_LINKS = 900;

// Asks one of the questions above, and answers the button.
int OleUIPromptUser(int question, HWND owner, const char* caption);
}
#pragma GCC visibility pop
