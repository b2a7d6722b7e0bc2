// Property sheets, whose pages are chosen by tabs, and wizards, whose pages follow one another.
//
//     VPropertySheetItem general(nullptr), colors(nullptr);
//     VResourceID templates[] = {kGeneralPage, kColorPage};
//     VPropertySheetInfo pages[2];
//     pages[0].page = &general;
//     pages[0].templateID = &templates[0];
//     pages[1].page = &colors;
//     pages[1].templateID = &templates[1];
//
//     VPropertySheet options(false, nullptr, "Options", false, 0, pages, 2);
//     options.SetEventHandler(ApplyNowOrOKEvent, this, &MainForm::StoreOptions);
//     if (options.Create(this))  // returns when the sheet is closed: true unless it was cancelled
//
// Each page is a dialog: its controls are added to it before, as vdialog.h shows. It gets its
// window when it is first shown, and loses it when the sheet closes. What was typed is there until
// then, so that handlers of ApplyNowOrOKEvent or FinishEvent take it: by FDXUpdateControls of each
// page where variables are to have it. Beneath tabs a page has the colour of fields unless it was
// given one.
#pragma once

#include <vector>

#include "vcontrol.h"
#include "vdialog.h"
#include "vstring.h"
#include "vwindowevent.h"

#pragma GCC visibility push(default)

// A page as the program describes it. What the sheet owns it deletes with the page, or at its own
// end.
struct VPropertySheetInfo {
    VString title;  // on the tab; without one, the caption of the template
    long userData = 0;
    VIcon* icon = nullptr;  // on the tab
    bool ownsIcon = false;
    VPropertySheetItem* page = nullptr;
    bool ownsPage = false;
    VResourceID* templateID = nullptr;
    bool ownsTemplateID = false;
    HINSTANCE* templateModule = nullptr;  // null for the program
    bool ownsTemplateModule = false;
    bool hasHelp = false;

    void Init() { *this = {}; }
};

// Of the events of sheets: the page that they are about.
struct VPropertySheetEventData : VEventData {
    int index = -1;
};

// QuerySiblingEvent.
struct VQuerySiblingEventData : VEventData {
    long first = 0;
    long second = 0;
};

// A page may be in several sheets, but only one of them can be open. When it ends, all lose it.
class VPropertySheetItem : public VModelessDialog {
    VCLASS(VPropertySheetItem, VModelessDialog)
public:
    explicit VPropertySheetItem(VWindow* parent = nullptr, VModelessPropertySheet* sheet = nullptr);
    ~VPropertySheetItem() override;

    // Its place in the sheet; -1 while it has none.
    int GetIndex() const { return fIndex; }
    VModelessPropertySheet* GetSheet() const { return fSheet; }

    bool ProcessMessage(const VMessage& message, long& result) override;
    VCallbackProc GetTargetWindowProc() const override;

private:
    friend VModelessPropertySheet;
    struct Description;

    bool IsTaken() const;  // by a sheet that is open
    static long PageProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);

    VLink<VModelessPropertySheet> fSheet;          // the last one that was to show it
    std::vector<VModelessPropertySheet*> fSheets;  // all that have it
    int fIndex = -1;
};

enum class VPropertySheetButton : int { OK, Cancel, ApplyNow, Help };

// A sheet that stays open beside other windows. Events, with the index of the page:
//
//     PageSelectEvent     a page is shown. A result of -1, or the number of a template, shows the
//                         next page or that one in its place.
//     PageUnselectEvent   it is left. A handler that returns true keeps it, unless it sets the
//                         result to 0.
//     ApplyNowOrOKEvent   "Apply" or "OK" was pressed. With the result 0 the sheet stays.
//     QueryCancelEvent    "Cancel" was pressed. With the result 0 the sheet stays.
//     CancelEvent         The sheet closes without the changes.
//     HelpEvent           "Help" or F1 was pressed on a page that has help.
class VModelessPropertySheet : public VControl {
    VCLASS(VModelessPropertySheet, VControl)
public:
    // The pages are copied. With the properties' title, the caption names what they belong to.
    VModelessPropertySheet(bool hasHelp, VIcon* icon, const char* caption, bool hasPropertiesTitle,
                           int startPage, const VPropertySheetInfo* pages, int pageCount);
    ~VModelessPropertySheet() override;

    int GetCount() const { return static_cast<int>(fPages.size()); }
    // The page's object; null for a page without a template, or while another open sheet has it.
    VPropertySheetItem* Add(const VPropertySheetInfo& page);
    bool Delete(int index);
    bool DeleteAll();
    bool SetSelected(int index);

    // Asks all pages that have been shown, by QuerySiblingEvent, until one sets a result but 0.
    int QuerySiblings(long first, long second);

    bool PressButton(VPropertySheetButton button);
    // Whether the page that is shown has something to apply.
    bool SetChanged(bool changed);

    // Only while changes are applied or a page is left: how the sheet's end is answered then.
    bool RebootSystem();
    bool RestartWindows();

    // In the middle of its parent, or of a window.
    bool Center();
    bool Center(const VWindow* window);

    VStyle GetDefaultStyle() const override;
    bool SetText(const VString& text) override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    const char* InitializeClass() override;
    bool ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;

    // When it can't be cancelled any more: "OK" becomes "Close".
    virtual bool ChangeCancelToClose();

    bool KeyFilter(VMessageFilterData* message);

protected:
    // The rest of the sheet is told by whoever derives from it.
    virtual bool IsWizard() const { return false; }
    virtual void PageEntered(int) {}

    // Fires an event of the sheet, whose result is 1 at first; whether a handler took it.
    bool Fire(VEventID event, int page, long& result);

    unsigned long fReturnValue = 0;
    int fCurrentPage;

private:
    friend VPropertySheetItem;

    bool IsModal() const;
    void List(const VPropertySheetInfo& page);
    void Unlist(const VPropertySheetInfo& page);
    void Adopt(int index);
    void Forget(VPropertySheetItem* page);
    static void Release(VPropertySheetInfo& page);
    void AttachToSheet(HWND handle);
    bool ProcessApply(const VPropertySheetItem* page, bool isEnd, long& result);

    const int fStartPage;
    std::vector<VPropertySheetInfo> fPages;
    VLink<VPropertySheetItem> fNotified;  // the page that the sheet is telling something
    const bool fHasHelp;
    const bool fHasPropertiesTitle;
    VIcon* const fIcon;
    VString fCaption;
    bool fIsApplying = false;
};

// A sheet that keeps the person from other windows. Create returns when it is closed.
class VPropertySheet : public VModelessPropertySheet {
    VCLASS(VPropertySheet, VModelessPropertySheet)
public:
    using VModelessPropertySheet::VModelessPropertySheet;

    // 0 when it was cancelled, 2 or 3 when pages asked for a restart.
    unsigned long GetReturnValue() const { return fReturnValue; }
};

enum class VWizardButton : int { Back, Next, Finish };

// BackEvent, NextEvent and FinishEvent come before the page is left; with the result 0 it stays.
class VWizard : public VPropertySheet {
    VCLASS(VWizard, VPropertySheet)
public:
    // With automatic handling the first page has no "Back", and the last one "Finish".
    VWizard(bool hasHelp, VIcon* icon, const char* caption, bool hasPropertiesTitle, int startPage,
            const VPropertySheetInfo* pages, int pageCount, bool handlesButtons = true);

    using VPropertySheet::PressButton;
    bool PressButton(VWizardButton button);
    // "Finish" takes the place of "Next", and gives it back. Each Create begins with "Back" and
    // "Next", unless others are chosen before it.
    void EnableButton(VWizardButton button, bool enable = true);

    bool GetAutoButtonHandling() const { return fHandlesButtons; }
    bool SetAutoButtonHandling(bool on);

    bool ChangeCancelToClose() override { return false; }
    bool ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    bool AttachToWindow(HWND handle, bool ownsWindow, bool subclass) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;

protected:
    bool IsWizard() const override { return true; }
    void PageEntered(int page) override;

private:
    void ShowButtons() const;

    bool fHasBack = true;
    bool fHasNext = true;
    bool fHasFinish = false;
    bool fHandlesButtons;
};

#pragma GCC visibility pop
