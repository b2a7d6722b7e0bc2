// The dialogs that all programs share: for files, colours and fonts, for searching a text and for
// printing.
//
//     const VFileFilter filters[] = {{"Orders", "*.ord"}, {"All Files", "*.*"}, {}};
//     VFileDialog dialog;
//     if (dialog.PromptForOpen(this, "", "Open Orders", filters))
//         Load(dialog.GetFilePath());
//
// The path is written as in "C:\\home\\ann\\may.ord". Functions of others, such as std::ofstream,
// take ::GetHostPath(path.GetAnsiText()) of winbase.h, and so do texts that people read. Saving
// replaces a file without a question unless the dialog has the flag OFN_OVERWRITEPROMPT.
//
// Prompts return when the dialog is closed: false when it was cancelled, or couldn't be shown. What
// was chosen is proposed by the next prompt. The dialog's object has these events:
//
//     CommonDialogPromptEvent  before and after a prompt. A handler that takes the second one may
//                              change whether the dialog was successful.
//     CreateEvent              The window is there, but not seen yet.
//     MessageHookEvent         each message to the dialog; taken with a result but 0, the dialog
//                              doesn't see it
//     DestroyEvent
#pragma once

#include <memory>
#include <vector>

#include "varray.h"
#include "vcanvas.h"
#include "vcolor.h"
#include "vevent.h"
#include "vfilepath.h"
#include "vfont.h"
#include "vmodule.h"
#include "vprinterdata.h"
#include "vresourceid.h"
#include "vwindow.h"
#include "vwindowevent.h"

#pragma GCC visibility push(default)

struct FINDREPLACE;

using VCommonDialogError = unsigned long;  // CDERR_, FNERR_ and the like, of commdlg.h

// CommonDialogPromptEvent.
struct VCommonDialogPromptEventData : VEventData {
    bool before = false;
    long success = 0;
    void* structure = nullptr;  // what the system gets: OPENFILENAME, CHOOSECOLOR and so on
};

struct VMessageHookEventData : VEventData {
    HWND window = nullptr;
    unsigned int message = 0;
    unsigned long wParam = 0;
    long lParam = 0;
};

class VCommonDialog : public VEventGenerator {
    VCLASS(VCommonDialog, VEventGenerator)
public:
    VCommonDialog();
    ~VCommonDialog() override;

    VWindow* GetOwner() const { return fOwner; }
    // False while GetDialog has given out an object.
    bool SetOwner(VWindow* owner);
    // Without one, the dialog has its usual title.
    VString GetTitle() const { return fTitle; }
    bool SetTitle(const char* title);

    // A dialog of a module, by default of the program, that takes the place of the usual one. For
    // files its controls are added to it.
    VResourceID GetTemplateID() const { return fTemplateID; }
    bool SetTemplateID(const VResourceID& id);
    VModule GetTemplateModule() const { return fTemplateModule; }
    bool SetTemplateModule(const VModule& module);

    // The flags of the dialog's structure, of commdlg.h: OFN_ for files, such as
    // OFN_OVERWRITEPROMPT, CC_ for colours, CF_ for fonts, FR_ for searching, PSD_ for page setup
    // and PD_ for printing.
    unsigned long GetStyle() const { return fFlags ? *fFlags : 0; }
    bool SetStyle(unsigned long style);
    bool ChangeStyle(unsigned long style, bool on);

    // Why the thread's last dialog failed; 0 when it was cancelled.
    VCommonDialogError GetError() const;

    // Closes the dialog as if it were cancelled; false when it isn't open.
    bool Abort();

    // The window as an object, while a dialog is open that keeps the person from others, or one
    // that doesn't. It lives as long as the window.
    VDialog* GetDialog();
    VModelessDialog* GetModelessDialog();

    // Makes events of what file dialogs tell.
    bool MessageHookEventHandler(VCommonDialog* source, VMessageHookEventData* data);

protected:
    // Where the structure has its flags, which always include the one for a hook, and what else
    // they begin with.
    void UseFlags(DWORD& flags, unsigned long hookFlag, unsigned long style = 0);

    // What is common in the system's structures, before a prompt and after it.
    template <class Structure>
    void Pack(Structure& structure, unsigned long templateFlag);
    // Shows a dialog with what `pack` makes, and returns what `unpack` makes of its answer.
    template <class Structure, class Answer>
    bool Run(std::shared_ptr<void> used, Answer (*show)(Structure*), auto pack, auto unpack);
    bool FirePrompt(void* structure, bool before, bool success);
    HINSTANCE GetTemplateInstance() const;

    virtual void OnDialogInitialize(HWND dialog, HWND focus, bool modal = true);
    void OnDialogDestroy();
    // A message that the dialog's own window gets; true for one that nobody else has to see.
    virtual bool OnOwnMessage(unsigned int, long) { return false; }

    HWND fDialogWindow = nullptr;

private:
    template <class Structure>
    static uintptr_t Hook(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    uintptr_t HookMessage(UINT message, WPARAM wParam, LPARAM lParam);
    void Wrap(VModelessDialog& dialog, bool owns);
    void DropWrappers();

    DWORD* fFlags = nullptr;
    unsigned long fHookFlag = 0;
    VLink<VWindow> fOwner;
    VModule fTemplateModule;
    VResourceID fTemplateID{0};
    VString fTitle;
    HWND fHookWindow = nullptr;
    VDialog* fDialog = nullptr;
    VModelessDialog* fModelessDialog = nullptr;
    bool fIsModal = true;
    bool fHasHookEvents = false;
};

// --- Files ---

// Ends with an entry of null pointers. Several patterns are separated by semicolons.
struct VFileFilter {
    const char* description = nullptr;
    const char* pattern = nullptr;
};

// NewFileTypeEvent: another filter was chosen, counted from 1.
struct VNewFileTypeEventData : VEventData {
    unsigned int filterIndex = 0;
};

// SharingViolationEvent.
struct VSharingViolationEventData : VEventData {
    const char* fileName = nullptr;
};

// Its own events, beside those of all common dialogs: CloseEvent when files were chosen, which a
// result but 0 refuses; ChangeEvent when others are selected; NewFileTypeEvent, FolderChangeEvent,
// HelpEvent and InitializationDoneEvent.
class VFileDialog : public VCommonDialog {
    VCLASS(VFileDialog, VCommonDialog)
public:
    VFileDialog();
    ~VFileDialog() override;

    bool PromptForOpen();
    bool PromptForOpen(VWindow* owner, const char* file, const char* title,
                       const VFileFilter* filters);
    bool PromptForSave();
    bool PromptForSave(VWindow* owner, const char* file, const char* title,
                       const VFileFilter* filters);

    // The list has to stay there as long as the dialog uses it. Null stands for all files, which
    // are the default, too.
    const VFileFilter* GetFilterList() const { return fFilters; }
    bool SetFilterList(const VFileFilter* filters);
    static const VFileFilter* GetDefaultFilterList();

    // Where the dialog begins; else where the person was last.
    VString GetInitialDirectory() const { return fInitialDirectory; }
    bool SetInitialDirectory(const VString& directory);

    // The files that were chosen, or are proposed; at least one, which may be empty.
    unsigned long GetFileCount() const { return fPaths.size(); }
    bool SetFileCount(unsigned long count);
    VFilePath GetFilePath(unsigned long index = 0) const;
    bool SetFilePath(const VFilePath& path, unsigned long index = 0);

    // Whether several files may be chosen.
    bool GetMultiSelect() const;
    bool SetMultiSelect(bool on);

    // Room for so many characters of paths. It never shrinks.
    unsigned long GetBufferSize() const { return fBufferSize; }
    bool SetBufferSize(unsigned long size);

    // The text of the button that takes the files.
    VString GetButtonLabel() const { return fButtonLabel; }
    bool SetButtonLabel(const char* label);

protected:
    // What the system gets, and what becomes of its answer. Null refuses the prompt.
    virtual void* PackOFN();
    virtual bool UnpackOFN(bool success);

    void OnDialogInitialize(HWND dialog, HWND focus, bool modal = true) override;

private:
    struct Request;

    bool TakePaths();

    const std::shared_ptr<Request> fRequest;
    const VFileFilter* fFilters = GetDefaultFilterList();
    VString fButtonLabel;
    VString fInitialDirectory;
    std::vector<VFilePath> fPaths{1};
    unsigned long fBufferSize = 4000;
};

// --- Colours ---

class VColorDialog : public VCommonDialog {
    VCLASS(VColorDialog, VCommonDialog)
public:
    VColorDialog();
    ~VColorDialog() override;

    bool Prompt();
    bool Prompt(VWindow* owner, const char* title);

    VColor GetColor() const { return fColor; }
    bool SetColor(const VColor& color);

    // The person's own colours, with what was changed in them: there is room for 16, and those
    // behind the list's end are forgotten. Without a list the dialog offers greys.
    VArray<VColor> GetCustomColorList() const { return fCustomColors; }
    bool SetCustomColorList(const VArray<VColor>& colors);

protected:
    virtual void* PackCC();
    virtual bool UnpackCC(bool success);

private:
    struct Request;

    const std::shared_ptr<Request> fRequest;
    VArray<VColor> fCustomColors;
    VColor fColor{VColorValue::None};
};

// --- Fonts ---

class VFontDialog : public VCommonDialog {
    VCLASS(VFontDialog, VCommonDialog)
public:
    VFontDialog();
    ~VFontDialog() override;

    // A canvas of a printer offers its fonts, and the chosen one is for it.
    bool Prompt(const VInfoCanvas* device = nullptr);
    bool Prompt(VWindow* owner, const char* title, const VFont& font,
                const VInfoCanvas* device = nullptr);

    VFont GetFont() const { return fFont; }
    bool SetFont(const VFont& font) { return fFont.Create(font); }

    // Of the text. The person may change it with CF_EFFECTS in the style.
    VColor GetColor() const;
    bool SetColor(const VColor& color);

    // The sizes in points that may be chosen, with CF_LIMITSIZE in the style. Each takes the other
    // one along when it passes it.
    int GetMinimumPointSize() const;
    int GetMaximumPointSize() const;
    bool SetMinimumPointSize(int size);
    bool SetMaximumPointSize(int size);

protected:
    virtual void* PackCF(HDC device);
    virtual bool UnpackCF(bool success, const VInfoCanvas* device);

private:
    struct Request;

    const std::shared_ptr<Request> fRequest;
    VFont fFont;
};

// --- Searching ---

// FindReplaceEvent: what the person wants. The texts are the dialog's.
struct VFindReplaceEventData : VEventData {
    bool findNext = false;
    bool searchDown = false;
    bool matchCase = false;
    bool wholeWord = false;
    bool replaceAll = false;
    bool replace = false;
};

// Stays open beside its owner, which it must have, and asks for each search by FindReplaceEvent.
// Prompts return at once. A dialog that is open already is only shown. Fields need the style
// ES_NOHIDESEL to show what they have selected while the dialog has the focus.
class VFindReplaceDialog : public VCommonDialog {
    VCLASS(VFindReplaceDialog, VCommonDialog)
public:
    VFindReplaceDialog();
    ~VFindReplaceDialog() override;

    bool PromptForFind();
    bool PromptForFind(VWindow* owner, const char* title, const char* findText);
    bool PromptForReplace();
    bool PromptForReplace(VWindow* owner, const char* title, const char* findText,
                          const char* replaceText);

    // An open dialog shows them at once. False for texts that are too long, which are those above
    // 65,534 characters, and above the buffer's size while the dialog is open.
    VString GetFindText() const;
    bool SetFindText(const VString& text);
    VString GetReplaceText() const;
    bool SetReplaceText(const VString& text);

    // How long the texts may become that are typed; at least 100 characters. False for fewer.
    unsigned short GetBufferSize() const { return fBufferSize; }
    bool SetBufferSize(unsigned short size);

    // Fires FindReplaceEvent for what the dialog has told its owner, which hands it on.
    void ProcessOwnerMessage(const void* structure);
    bool OnFRDestroy(VObject* source, VEventData* data);

protected:
    virtual void* PackFR();
    virtual bool UnpackFR(bool success);

    void OnDialogInitialize(HWND dialog, HWND focus, bool modal = true) override;
    bool OnOwnMessage(unsigned int message, long lParam) override;

private:
    bool Prompt(HWND (*show)(FINDREPLACE*));
    bool SetText(std::vector<char>& buffer, const VString& text);
    void Allocate(std::vector<char>& buffer) const;

    const std::shared_ptr<FINDREPLACE> fStructure;
    std::vector<char> fFindText;
    std::vector<char> fReplaceText;
    unsigned short fBufferSize = 100;
};

// --- Printing ---

// Distances from the edges of the paper.
struct VPageMargins {
    VPageMargins() = default;
    VPageMargins(unsigned int left, unsigned int top, unsigned int right, unsigned int bottom)
        : left(left), top(top), right(right), bottom(bottom) {}

    bool operator==(const VPageMargins&) const = default;

    unsigned int left = 0;
    unsigned int top = 0;
    unsigned int right = 0;
    unsigned int bottom = 0;
};

// Asks for paper, orientation and margins. Lengths are in hundredths of a millimetre or thousandths
// of an inch.
class VPageSetupDialog : public VCommonDialog {
    VCLASS(VPageSetupDialog, VCommonDialog)
public:
    VPageSetupDialog();
    ~VPageSetupDialog() override;

    bool Prompt();
    bool Prompt(VWindow* owner, const char* title);

    // None at first.
    VPageMargins GetPageMargins() const;
    bool SetPageMargins(const VPageMargins& margins);

    // What the person can't go below, with PSD_MINMARGINS in the style. Those that aren't below the
    // margin itself don't count.
    VPageMargins GetPageMinMargins() const;
    bool SetPageMinMargins(const VPageMargins& margins);

    // The paper that was chosen, at (0, 0).
    VRect GetPageSize() const;

    // Millimetres or inches; at first what the person's country uses. Lengths that were set before
    // aren't converted.
    bool GetMetricUnits() const;
    bool SetMetricUnits(bool on);

    // What a canvas is made with to print on that paper.
    VPrinterData GetPrinterData() const { return fPrinter; }
    bool SetPrinterData(const VPrinterData& data) { return fPrinter.Create(data); }

protected:
    virtual void* PackPD();
    virtual bool UnpackPD(bool success);

private:
    struct Request;

    const std::shared_ptr<Request> fRequest;
    VPrinterData fPrinter;
};

// Asks for the printer, the pages and the number of copies, and opens the printer. The first time
// it proposes the system's usual one.
//
//     VPrintDialog dialog;
//     dialog.SetFirstPage(1);
//     dialog.SetLastPage(pages);
//     if (dialog.Prompt(this, "Print Orders"))
//         Print(dialog.GetPrinterCanvas(), dialog.GetSoftwareCopies());
class VPrintDialog : public VCommonDialog {
    VCLASS(VPrintDialog, VCommonDialog)
public:
    VPrintDialog();
    ~VPrintDialog() override;

    bool Prompt();
    bool Prompt(VWindow* owner, const char* title);

    // The pages to print, when GetStyle has PD_PAGENUMS.
    unsigned short GetFromPage() const;
    bool SetFromPage(unsigned short page);
    unsigned short GetToPage() const;
    bool SetToPage(unsigned short page);

    // The pages that there are. Each takes the other values along when it passes them.
    unsigned short GetFirstPage() const;
    bool SetFirstPage(unsigned short page);
    unsigned short GetLastPage() const;
    bool SetLastPage(unsigned short page);

    // What the person wants.
    unsigned short GetCopies() const;
    bool SetCopies(unsigned short copies);
    bool GetCollate() const;
    bool SetCollate(bool on);

    // What is left of it to the program, since the printer doesn't do it. With PD_USEDEVMODECOPIES
    // in the style that is nothing.
    unsigned int GetSoftwareCopies() const { return fSoftwareCopies; }
    bool GetSoftwareCollate() const { return fSoftwareCollate; }

    // The printer, ready for a document; or only what tells about it, with PD_RETURNIC in the style
    // and not PD_RETURNDC. They stay until the next prompt.
    VPrinterCanvas GetPrinterCanvas() const { return fPrinterCanvas; }
    VInfoCanvas GetInfoCanvas() const { return fInfoCanvas; }

    VPrinterData GetPrinterData() const { return fPrinter; }
    bool SetPrinterData(const VPrinterData& data) { return fPrinter.Create(data); }

protected:
    virtual void* PackPD();
    virtual bool UnpackPD(bool success);

private:
    struct Request;

    void CountCopies();

    const std::shared_ptr<Request> fRequest;
    bool fSoftwareCollate = false;
    unsigned int fSoftwareCopies = 1;
    VPrinterCanvas fPrinterCanvas;
    VInfoCanvas fInfoCanvas;
    VPrinterData fPrinter;
};

#pragma GCC visibility pop
