// A document of the frame: records of one kind, with fields for the selected one.
//
// A derived class makes its controls in Fill, with fForm as their parent. That is a dialog which
// fills the document, so that the keys lead through all of them.
#pragma once

#include "table.h"
#include "vdatatarget.h"
#include "vdialog.h"
#include "vmdi.h"
#include "vquery.h"

class MainForm;
class RecordFields;
class RecordList;

class Document : public VMDIChild {
    VCLASS(Document, VMDIChild)
public:
    VQuery& GetRecords() { return fRecords; }

    // The commands of menu and toolbars that the frame leaves to its active document: whether one
    // makes sense now, and doing it.
    virtual bool Can(int command) const;
    virtual void Do(int command);

    // Called when another document or program has stored something. It is shown at once, or when
    // the person has finished a record.
    void OthersChanged();
    // Called when the person has chosen other options.
    virtual void ObeyOptions() {}

    // Whether something was typed that isn't stored.
    bool HasChanges();
    // Stores it; false when the person has to correct it.
    bool Save();
    // Stores it at the end of the session, when nobody can be asked for what is missing.
    virtual void SaveUnfinished() { Save(); }
    // All records that it shows.
    Table Read();

    // "Order 3 of 46"
    VString GetPlace();

protected:
    // One of the records is called that.
    Document(MainForm& frame, const char* kind);

    // Makes the windows; to be called by the constructor of the derived class.
    void Open(const char* title);

    virtual void Fill() = 0;
    virtual void Arrange(const VRect& room) = 0;
    virtual RecordFields& GetFields() = 0;
    virtual RecordList& GetList() = 0;

    MainForm& fFrame;
    VQuery fRecords;
    VModelessDialog fForm;

private:
    bool Created(VWindow*, VEventData*);
    bool Resized(VWindow*, VResizeEventData* data);
    bool Activated(VWindow*, VEventData*);
    bool StateChanged(VObject*, VDataAvailableEventData*);
    bool KeyPressed(VObject*, VKeyPressEventData* data);
    bool FieldLeft(VObject*, VEventData*);
    bool EditEnded(VObject*, VEventData*);
    bool RecordFinished(VObject*, VEventData*);
    bool FocusFields(VObject*, VEventData*);
    bool UndoPressed(VObject*, VEventData*);
    bool Closing(VObject*, VEventData*);
    bool Ended(VWindow*, VEventData*);

    const char* const fKind;
    VDataTarget fState{this, VDataTargetType::Navigator};
    bool fIsOutdated = false;
};
