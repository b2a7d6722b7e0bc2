// The common dialogs: files, colours, fonts, searching, printers.
#pragma once

#include "wingdi.h"
#include "winuser.h"

#pragma GCC visibility push(default)
extern "C" {

// Each takes a structure whose first field is its size. The dialog's procedure is the system's own;
// a hook, when the flags allow it, sees every message first and keeps it by answering true. Its
// WM_INITDIALOG carries the structure. With a template, a dialog of the module takes the place of
// the usual one.
using COMMDLGHOOK = UINT_PTR (*)(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// Why the last dialog failed; 0 when the person cancelled it.
DWORD CommDlgExtendedError();
constexpr DWORD CDERR_DIALOGFAILURE = 0xFFFF;
constexpr DWORD CDERR_STRUCTSIZE = 0x0001;
constexpr DWORD CDERR_INITIALIZATION = 0x0002;
constexpr DWORD CDERR_NOTEMPLATE = 0x0003;
constexpr DWORD CDERR_NOHINSTANCE = 0x0004;
constexpr DWORD CDERR_FINDRESFAILURE = 0x0006;
constexpr DWORD CDERR_LOADRESFAILURE = 0x0007;
constexpr DWORD CDERR_MEMALLOCFAILURE = 0x0009;
constexpr DWORD CDERR_NOHOOK = 0x000B;
constexpr DWORD PDERR_SETUPFAILURE = 0x1001;
constexpr DWORD PDERR_RETDEFFAILURE = 0x1003;
constexpr DWORD PDERR_LOADDRVFAILURE = 0x1004;
constexpr DWORD PDERR_GETDEVMODEFAIL = 0x1005;
constexpr DWORD PDERR_INITFAILURE = 0x1006;
constexpr DWORD PDERR_NODEVICES = 0x1007;
constexpr DWORD PDERR_NODEFAULTPRN = 0x1008;
constexpr DWORD PDERR_DNDMMISMATCH = 0x1009;
constexpr DWORD PDERR_CREATEICFAILURE = 0x100A;
constexpr DWORD PDERR_PRINTERNOTFOUND = 0x100B;
constexpr DWORD CFERR_NOFONTS = 0x2001;
constexpr DWORD CFERR_MAXLESSTHANMIN = 0x2002;
constexpr DWORD FNERR_SUBCLASSFAILURE = 0x3001;
constexpr DWORD FNERR_INVALIDFILENAME = 0x3002;
constexpr DWORD FNERR_BUFFERTOOSMALL = 0x3003;
constexpr DWORD FRERR_BUFFERLENGTHZERO = 0x4001;

// --- Files ---

// The filters are pairs of a description and patterns, each ending with a null character, and one
// more at the end. Several chosen files stand in the buffer as the folder and the names, likewise;
// a single one with its path.
struct OPENFILENAME {
    DWORD lStructSize;
    HWND hwndOwner;
    HINSTANCE hInstance;
    const char* lpstrFilter;
    char* lpstrCustomFilter;
    DWORD nMaxCustFilter;
    DWORD nFilterIndex;  // from 1 on
    char* lpstrFile;
    DWORD nMaxFile;
    char* lpstrFileTitle;
    DWORD nMaxFileTitle;
    const char* lpstrInitialDir;
    const char* lpstrTitle;
    DWORD Flags;
    WORD nFileOffset;
    WORD nFileExtension;
    const char* lpstrDefExt;
    LPARAM lCustData;
    COMMDLGHOOK lpfnHook;
    const char* lpTemplateName;
};
BOOL GetOpenFileName(OPENFILENAME* dialog);
BOOL GetSaveFileName(OPENFILENAME* dialog);
constexpr DWORD OFN_READONLY = 0x00000001;
constexpr DWORD OFN_OVERWRITEPROMPT = 0x00000002;
constexpr DWORD OFN_HIDEREADONLY = 0x00000004;
constexpr DWORD OFN_NOCHANGEDIR = 0x00000008;
constexpr DWORD OFN_SHOWHELP = 0x00000010;
constexpr DWORD OFN_ENABLEHOOK = 0x00000020;
constexpr DWORD OFN_ENABLETEMPLATE = 0x00000040;
constexpr DWORD OFN_NOVALIDATE = 0x00000100;
constexpr DWORD OFN_ALLOWMULTISELECT = 0x00000200;
constexpr DWORD OFN_EXTENSIONDIFFERENT = 0x00000400;
constexpr DWORD OFN_PATHMUSTEXIST = 0x00000800;
constexpr DWORD OFN_FILEMUSTEXIST = 0x00001000;
constexpr DWORD OFN_CREATEPROMPT = 0x00002000;
constexpr DWORD OFN_SHAREAWARE = 0x00004000;
constexpr DWORD OFN_NOREADONLYRETURN = 0x00008000;
constexpr DWORD OFN_NOTESTFILECREATE = 0x00010000;
constexpr DWORD OFN_NONETWORKBUTTON = 0x00020000;
constexpr DWORD OFN_NOLONGNAMES = 0x00040000;
constexpr DWORD OFN_EXPLORER = 0x00080000;
constexpr DWORD OFN_NODEREFERENCELINKS = 0x00100000;
constexpr DWORD OFN_LONGNAMES = 0x00200000;

// With OFN_EXPLORER the hook belongs to a child of the dialog, which has the template's controls
// and is told by WM_NOTIFY what happens.
struct OFNOTIFY {
    NMHDR hdr;
    OPENFILENAME* lpOFN;
    char* pszFile;
};
constexpr UINT CDN_INITDONE = 0U - 601;
constexpr UINT CDN_SELCHANGE = 0U - 602;
constexpr UINT CDN_FOLDERCHANGE = 0U - 603;
constexpr UINT CDN_SHAREVIOLATION = 0U - 604;
constexpr UINT CDN_HELP = 0U - 605;
constexpr UINT CDN_FILEOK = 0U - 606;
constexpr UINT CDN_TYPECHANGE = 0U - 607;

// Answers to CDN_SHAREVIOLATION.
constexpr LONG_PTR OFN_SHAREWARN = 0;
constexpr LONG_PTR OFN_SHARENOWARN = 1;
constexpr LONG_PTR OFN_SHAREFALLTHROUGH = 2;

// The name of a file as people see it, without its folder. 0 when it was copied, the size that it
// needs when the buffer is too small, and a negative number for what is no name of a file.
SHORT GetFileTitle(const char* path, char* title, WORD size);

// --- Colours ---

struct CHOOSECOLOR {
    DWORD lStructSize;
    HWND hwndOwner;
    HINSTANCE hInstance;
    COLORREF rgbResult;
    COLORREF* lpCustColors;  // 16 of them, which the person may change
    DWORD Flags;
    LPARAM lCustData;
    COMMDLGHOOK lpfnHook;
    const char* lpTemplateName;
};
BOOL ChooseColor(CHOOSECOLOR* dialog);
constexpr DWORD CC_RGBINIT = 0x01;
constexpr DWORD CC_FULLOPEN = 0x02;
constexpr DWORD CC_PREVENTFULLOPEN = 0x04;
constexpr DWORD CC_SHOWHELP = 0x08;
constexpr DWORD CC_ENABLEHOOK = 0x10;
constexpr DWORD CC_ENABLETEMPLATE = 0x40;

// --- Fonts ---

struct CHOOSEFONT {
    DWORD lStructSize;
    HWND hwndOwner;
    HDC hDC;  // of the printer, with CF_PRINTERFONTS
    LOGFONT* lpLogFont;
    int iPointSize;  // in tenths of a point
    DWORD Flags;
    COLORREF rgbColors;
    LPARAM lCustData;
    COMMDLGHOOK lpfnHook;
    const char* lpTemplateName;
    HINSTANCE hInstance;
    char* lpszStyle;
    WORD nFontType;
    int nSizeMin;  // with CF_LIMITSIZE
    int nSizeMax;
};
BOOL ChooseFont(CHOOSEFONT* dialog);
constexpr DWORD CF_SCREENFONTS = 0x00000001;
constexpr DWORD CF_PRINTERFONTS = 0x00000002;
constexpr DWORD CF_BOTH = 0x00000003;
constexpr DWORD CF_SHOWHELP = 0x00000004;
constexpr DWORD CF_ENABLEHOOK = 0x00000008;
constexpr DWORD CF_ENABLETEMPLATE = 0x00000010;
constexpr DWORD CF_INITTOLOGFONTSTRUCT = 0x00000040;
constexpr DWORD CF_USESTYLE = 0x00000080;
constexpr DWORD CF_EFFECTS = 0x00000100;
constexpr DWORD CF_APPLY = 0x00000200;
constexpr DWORD CF_NOVECTORFONTS = 0x00000800;
constexpr DWORD CF_NOSIMULATIONS = 0x00001000;
constexpr DWORD CF_LIMITSIZE = 0x00002000;
constexpr DWORD CF_FIXEDPITCHONLY = 0x00004000;
constexpr DWORD CF_WYSIWYG = 0x00008000;
constexpr DWORD CF_FORCEFONTEXIST = 0x00010000;
constexpr DWORD CF_SCALABLEONLY = 0x00020000;
constexpr DWORD CF_TTONLY = 0x00040000;
constexpr DWORD CF_NOFACESEL = 0x00080000;
constexpr DWORD CF_NOSTYLESEL = 0x00100000;
constexpr DWORD CF_NOSIZESEL = 0x00200000;
constexpr DWORD CF_NOSCRIPTSEL = 0x00800000;

// --- Searching ---

// The dialog stays open. It sends what the person wants to its owner as the registered message
// "commdlg_FindReplace", whose lParam is the structure; the last one has FR_DIALOGTERM.
struct FINDREPLACE {
    DWORD lStructSize;
    HWND hwndOwner;
    HINSTANCE hInstance;
    DWORD Flags;
    char* lpstrFindWhat;
    char* lpstrReplaceWith;
    WORD wFindWhatLen;
    WORD wReplaceWithLen;
    LPARAM lCustData;
    COMMDLGHOOK lpfnHook;
    const char* lpTemplateName;
};
HWND FindText(FINDREPLACE* dialog);
HWND ReplaceText(FINDREPLACE* dialog);
constexpr DWORD FR_DOWN = 0x00000001;
constexpr DWORD FR_WHOLEWORD = 0x00000002;
constexpr DWORD FR_MATCHCASE = 0x00000004;
constexpr DWORD FR_FINDNEXT = 0x00000008;
constexpr DWORD FR_REPLACE = 0x00000010;
constexpr DWORD FR_REPLACEALL = 0x00000020;
constexpr DWORD FR_DIALOGTERM = 0x00000040;
constexpr DWORD FR_SHOWHELP = 0x00000080;
constexpr DWORD FR_ENABLEHOOK = 0x00000100;
constexpr DWORD FR_ENABLETEMPLATE = 0x00000200;
constexpr DWORD FR_NOUPDOWN = 0x00000400;
constexpr DWORD FR_NOMATCHCASE = 0x00000800;
constexpr DWORD FR_NOWHOLEWORD = 0x00001000;
constexpr DWORD FR_HIDEUPDOWN = 0x00004000;
constexpr DWORD FR_HIDEMATCHCASE = 0x00008000;
constexpr DWORD FR_HIDEWHOLEWORD = 0x00010000;

// --- Printers ---

// Which printer: where in this block its driver, its name and its port stand.
struct DEVNAMES {
    WORD wDriverOffset;
    WORD wDeviceOffset;
    WORD wOutputOffset;
    WORD wDefault;
};

// hDevMode and hDevNames are movable blocks, which are the caller's. The dialog changes them where
// they are, or makes those that are missing; when it is cancelled, they stay as they were.
struct PRINTDLG {
    DWORD lStructSize;
    HWND hwndOwner;
    HGLOBAL hDevMode;
    HGLOBAL hDevNames;
    HDC hDC;
    DWORD Flags;
    WORD nFromPage;
    WORD nToPage;
    WORD nMinPage;
    WORD nMaxPage;
    WORD nCopies;
    HINSTANCE hInstance;
    LPARAM lCustData;
    COMMDLGHOOK lpfnPrintHook;
    COMMDLGHOOK lpfnSetupHook;
    const char* lpPrintTemplateName;
    const char* lpSetupTemplateName;
    HGLOBAL hPrintTemplate;
    HGLOBAL hSetupTemplate;
};
BOOL PrintDlg(PRINTDLG* dialog);
constexpr DWORD PD_ALLPAGES = 0x00000000;
constexpr DWORD PD_SELECTION = 0x00000001;
constexpr DWORD PD_PAGENUMS = 0x00000002;
constexpr DWORD PD_NOSELECTION = 0x00000004;
constexpr DWORD PD_NOPAGENUMS = 0x00000008;
constexpr DWORD PD_COLLATE = 0x00000010;
constexpr DWORD PD_PRINTTOFILE = 0x00000020;
constexpr DWORD PD_PRINTSETUP = 0x00000040;
constexpr DWORD PD_NOWARNING = 0x00000080;
constexpr DWORD PD_RETURNDC = 0x00000100;
constexpr DWORD PD_RETURNIC = 0x00000200;
constexpr DWORD PD_RETURNDEFAULT = 0x00000400;
constexpr DWORD PD_SHOWHELP = 0x00000800;
constexpr DWORD PD_ENABLEPRINTHOOK = 0x00001000;
constexpr DWORD PD_ENABLESETUPHOOK = 0x00002000;
constexpr DWORD PD_ENABLEPRINTTEMPLATE = 0x00004000;
constexpr DWORD PD_ENABLESETUPTEMPLATE = 0x00008000;
constexpr DWORD PD_USEDEVMODECOPIES = 0x00040000;  // the printer makes the copies
constexpr DWORD PD_DISABLEPRINTTOFILE = 0x00080000;
constexpr DWORD PD_HIDEPRINTTOFILE = 0x00100000;

struct PAGESETUPDLG {
    DWORD lStructSize;
    HWND hwndOwner;
    HGLOBAL hDevMode;
    HGLOBAL hDevNames;
    DWORD Flags;
    POINT ptPaperSize;
    RECT rtMinMargin;
    RECT rtMargin;
    HINSTANCE hInstance;
    LPARAM lCustData;
    COMMDLGHOOK lpfnPageSetupHook;
    COMMDLGHOOK lpfnPagePaintHook;
    const char* lpPageSetupTemplateName;
    HGLOBAL hPageSetupTemplate;
};
BOOL PageSetupDlg(PAGESETUPDLG* dialog);
constexpr DWORD PSD_DEFAULTMINMARGINS = 0x0000;
constexpr DWORD PSD_MINMARGINS = 0x0001;
constexpr DWORD PSD_MARGINS = 0x0002;
constexpr DWORD PSD_INTHOUSANDTHSOFINCHES = 0x0004;
constexpr DWORD PSD_INHUNDREDTHSOFMILLIMETERS = 0x0008;
constexpr DWORD PSD_DISABLEMARGINS = 0x0010;
constexpr DWORD PSD_DISABLEPRINTER = 0x0020;
constexpr DWORD PSD_NOWARNING = 0x0080;
constexpr DWORD PSD_DISABLEORIENTATION = 0x0100;
constexpr DWORD PSD_DISABLEPAPER = 0x0200;
constexpr DWORD PSD_RETURNDEFAULT = 0x0400;
constexpr DWORD PSD_SHOWHELP = 0x0800;
constexpr DWORD PSD_ENABLEPAGESETUPHOOK = 0x2000;
constexpr DWORD PSD_ENABLEPAGESETUPTEMPLATE = 0x8000;
}
#pragma GCC visibility pop
