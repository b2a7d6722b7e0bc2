// How controls show the data of a source, written once for all. A control makes its binding at its
// first data call, owns it, and tells it what the person does.
#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "vcontrol.h"
#include "vcontrol/typingplace.h"
#include "vdatasource/sourcerow.h"
#include "vdatatarget.h"

// Gets the data events that a target fires on its control. It stands behind the handlers that the
// program has registered, which may thus show a value in their own way.
class DataBinding : public VObject {
public:
    // Within its life what changes in the control isn't the person's doing.
    class Loading {
    public:
        explicit Loading(DataBinding* binding)
            : fBinding(binding), fControl(binding ? &binding->fControl : nullptr) {
            if (binding)
                fWasLoading = std::exchange(binding->fIsLoading, true);
        }
        ~Loading() {
            if (fBinding && fControl)
                fBinding->fIsLoading = fWasLoading;
        }

    private:
        DataBinding* const fBinding;
        const VLink<VControl> fControl;  // handlers may delete it, and the binding with it
        bool fWasLoading = false;
    };

    explicit DataBinding(VControl& control);
    ~DataBinding() override;

    // To be called when a control has got its window, which then shows what the source has, and
    // before it loses it, which the person's edit survives. A window that is only made anew is
    // neither.
    static void NoteWindow(VControl& control);
    static void NoteEnd(VControl& control);

    virtual VDataTarget& GetTarget() = 0;

    VDataSource* GetDataSource() { return GetTarget().GetDataSource(); }
    // Another source, or none.
    virtual bool SetDataSource(VDataSource* source);
    VString GetDataColumns() { return GetTarget().GetDataColumns(); }
    bool SetDataColumns(const VString& columns);

    // Where the source is.
    SourceRow GetSourceRow();
    // Whether a field shows that row, by itself or as a part of a control around it.
    bool IsFollowedBy(HWND field);

protected:
    // Whether the control goes along with the source's current row.
    virtual bool TracksRow() const { return true; }

    // Shows what the source has, if it is open.
    virtual void ShowSource();

    virtual bool Open(VDataOpenEventData& data) = 0;
    virtual bool ShowData(VDataAvailableEventData& data) = 0;
    virtual bool Request(VDataRequestEventData& data) = 0;
    virtual bool Close(VDataCloseEventData& data) = 0;

    // Once the source's targets are enabled again: as far as the person may use the control.
    virtual void Enable() { fControl.SetEnabled(true); }

    // Around a series of events: the control is painted when all rows have come. Handlers may have
    // begun another series meanwhile.
    void StopPainting();
    void PaintAgain(bool atOnce = true);

    VControl& fControl;
    bool fIsLoading = false;

private:
    bool fHasWindow;  // which may be made anew
    bool fIsPaintingStopped = false;

    bool HandleOpen(VObject*, VDataOpenEventData* data) { return Open(*data); }
    bool HandleAvailable(VObject*, VDataAvailableEventData* data) { return ShowData(*data); }
    bool HandleRequest(VObject*, VDataRequestEventData* data) { return Request(*data); }
    bool HandleClose(VObject*, VDataCloseEventData* data) { return Close(*data); }
};

// Of a control that shows one column of the current row.
class ValueBinding : public DataBinding, protected TypingPlace {
public:
    explicit ValueBinding(VControl& control);
    ValueBinding(VControl& control, std::unique_ptr<VDataTargetCell> cell);

    VDataTargetCell& GetTarget() override { return *fCell; }
    bool SetDataSource(VDataSource* source) override;

    // To be told whenever the person has dealt with the control: whether it now has another value
    // than the row.
    void NoteEdit(bool isChanged = true);
    // To be told when values look otherwise from now on: shows the row's again. False when there is
    // none, or the person has changed it.
    bool ShowAgain();

protected:
    // The type that the source is asked to hold the column's values in.
    virtual int GetValueType() const { return VDataType::CHAR; }

    // Lists fetch here what is to choose from.
    virtual void Prepare() {}

    // Shows the row's value, or nothing for null. False when it can't be shown whole: it isn't
    // edited then, since that would cut it.
    virtual bool Show(const VDataValue* value) = 0;

    // Puts the control's value into the source; false when it is none for the column. Then the
    // source keeps the edit, and the person corrects it.
    virtual bool Write() = 0;

    // Whether Write has found no value, as in half a date. That stays when the row is shown again.
    virtual bool IsRefused() const { return false; }

    void NotePlace();
    VString GetShownText() const override { return fControl.GetText(); }

    // Whether the person may change the value. Most controls are disabled otherwise.
    virtual bool GetWritable() const { return fControl.GetEnabled(); }
    virtual void SetWritable(bool writable) { fControl.SetEnabled(writable); }
    void Enable() override { fControl.SetEnabled(!IsReadOnly()); }

    // Whether the column can't be written, and the source doesn't want to be searched by it either.
    bool IsReadOnly() const;

private:
    bool Open(VDataOpenEventData& data) override;
    bool ShowData(VDataAvailableEventData& data) override;
    bool Request(VDataRequestEventData& data) override;
    bool Close(VDataCloseEventData& data) override;

    class Cell;

    bool ShowRow(const VDataValue* value);
    void Lock(bool& lock);
    void Unlock(bool& lock);

    const std::unique_ptr<VDataTargetCell> fCell;
    bool fIsLocked = false;                     // by the binding, since the source has opened,
    bool fIsRowLocked = false;                  // and since the row is shown
    std::optional<const VDataValue*> fShowing;  // while it is being shown; null for no row
};

// Of a control that only shows its column, and so has nothing to lock.
class ShownValueBinding : public ValueBinding {
public:
    using ValueBinding::ValueBinding;

protected:
    bool GetWritable() const override { return false; }
    void SetWritable(bool) override {}
    void Enable() override { fControl.SetEnabled(true); }
};
