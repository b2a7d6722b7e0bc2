// The main window: a frame for documents, with the menu, toolbars and status bar that they share.
#pragma once

#include <memory>
#include <vector>

#include "listexport.h"
#include "options.h"
#include "printing.h"
#include "vdatanavigator.h"
#include "vmdi.h"
#include "vmenu.h"
#include "vtoolbar.h"
#include "vtransaction.h"

class Document;

class MainForm : public VMDIParent {
    VCLASS(MainForm, VMDIParent)
public:
    explicit MainForm(VTransaction& company);
    ~MainForm() override;

    VTransaction& GetCompany() const { return fCompany; }
    const Options& GetOptions() const { return fOptions; }
    VPopupMenu* GetRecordMenu() const { return fMenu.GetPopupMenu("Rec&ord"); }

    // The orders of a customer, in the document that has them already or in a new one.
    void ShowOrders(const VString& customer);

    // Has all documents show what one of them has stored, or another program.
    void TellOthers(const Document* source);

    // Shows what can be done with the active document now, and where it stands.
    void ShowState();

private:
    // Either does a command itself, or has the active document do it.
    bool Can(int command) const;
    void Do(int command);

    bool Chosen(VObject* item, VEventData*);
    bool Pressed(VWindow*, VToolbarEventData* data);
    bool Navigated(VObject*, VDataNavigatorEventData* data);
    bool PointedAt(VWindow*, VMessageEventData* data);
    bool FloatingBarClosed(VWindow* bar, VEventData*);
    bool Resized(VWindow*, VResizeEventData* data);
    bool DocumentEnded(VWindow*, VEventData*);
    bool SessionEnding(VWindow*, VEventData* data);
    bool SessionEnded(VWindow*, VEndSessionEventData* data);
    bool Ended(VWindow*, VEventData*);

    void PrepareMenu();
    void MakeToolbars();

    Document* GetActiveDocument() const;
    template <class Kind, class... Arguments>
    void Open(const Arguments&... arguments);
    void ShowCustomers();
    void AddCustomer();
    void Export();
    void Print();
    void ShowOptions();
    bool ObeyOptions(VObject*, VEventData*);
    void About();

    VTransaction& fCompany;
    Options fOptions;
    ListExport fExport;
    Printing fPrinting;
    VMenu fMenu;
    VToolbar fToolbar;
    VDataNavigator fNavigator;
    std::vector<std::unique_ptr<Document>> fDocuments;
};
