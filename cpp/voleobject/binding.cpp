// A property of a control that shows a column, as the form's own controls do.
#include "sql.h"
#include "vbstring.h"
#include "vbuffer.h"
#include "vdatasource.h"
#include "volecontainer/document.h"
#include "vquerycursor/clientvalue.h"
#include "vvariant.h"

// --- Values ---

// Columns have numbers with a point, whatever the person's language, in which automation would read
// and write their texts.
static bool Convert(const VVariant& source, VARTYPE type, VVariant& target) {
    constexpr LCID kPlain = 0x409;
    const VARIANT shared = source.GetShared();
    VARIANT converted{};
    if (FAILED(::VariantChangeTypeEx(&converted, &shared, kPlain, 0, type)))
        return false;
    target = VVariant::Take(converted);
    return true;
}

static VVariant ToVariant(const VDataValue& value) {
    switch (value.GetType()) {
    case VDataType::Null: return VString("");
    case VDataType::UTINYINT: return value.GetUTINYINT();
    case VDataType::STINYINT: return int{value.GetSTINYINT()};
    case VDataType::ULONG: return value.GetULONG();
    case VDataType::USHORT: return value.GetUSHORT();
    case VDataType::SLONG: return value.GetSLONG();
    case VDataType::SSHORT: return value.GetSSHORT();
    case VDataType::BIT: return value.GetBIT();
    case VDataType::BINARY: return value.GetBINARY();
    case VDataType::FLOAT: return value.GetFLOAT();
    case VDataType::DOUBLE: return value.GetDOUBLE();
    default: return value.GetCHAR();
    }
}

// False for what no column takes.
static bool FromVariant(const VVariant& variant, VDataValue& value) {
    switch (variant.vt) {
    case VT_EMPTY:
    case VT_NULL: return value.Clear();
    case VT_BOOL: return value.SetBIT(variant.boolVal != 0);
    case VT_R4:
    case VT_R8: return value.SetDOUBLE(variant);
    case VT_DATE: return SetDate(value, variant.date);
    case VT_ARRAY | VT_UI1: return value.SetBINARY(variant);
    }
    VVariant text;
    return Convert(variant, VT_BSTR, text) && value.SetCHAR(static_cast<VString>(text));
}

// --- The property ---

VString VOleObject::GetDefaultBoundProperty() const {
    return fObject->fBoundProperty;
}

// The property's number is known once there is an object, which then shows the row that the source
// is on.
bool VOleObject::SetDefaultBoundProperty(const VString& name) {
    const Guard self(*this);
    const VString property = name;
    long id = DISPID_UNKNOWN;
    const bool isKnown = !GetOpened() || IDofName(property, id);
    if (!self)
        return false;
    fObject->fBoundProperty = isKnown ? property : VString();
    fObject->fBoundID = static_cast<DISPID>(id);
    const VDataSource* source = GetDataSource();
    if (id != DISPID_UNKNOWN && source && source->GetOpened() && !source->GetNull()) {
        const VDataValue value = fObject->fCell->GetSourceValue();
        fObject->ShowValue(&value);
    }
    return isKnown;
}

VVariant VOleObject::DefaultBoundPropertyGet() {
    VVariant value;
    if (fObject->fBoundID != DISPID_UNKNOWN)
        PropertyGet(fObject->fBoundID, VT_VARIANT, &value);
    return value;
}

bool VOleObject::DefaultBoundPropertyPut(const VVariant& value) {
    if (fObject->fBoundID == DISPID_UNKNOWN)
        return false;
    const Guard self(*this);
    fObject->fIsPuttingValue = true;
    const bool isPut = PropertyPut(fObject->fBoundID, VT_VARIANT, &value);
    if (self)
        fObject->fIsPuttingValue = false;
    return isPut;
}

bool VOleObject::ClearDefaultBoundProperty() {
    const Guard self(*this);
    VVariant nothing;
    nothing.Init();
    // Numbers and dates take no empty text.
    return DefaultBoundPropertyPut(VString("")) || (self && DefaultBoundPropertyPut(nothing));
}

// --- The column ---

bool VOleObject::AllocDTCell() {
    static const VEventHandlerList handlers[] = {
        {DataCloseEvent, &VOleObject::DataCloseHandler},
        {DataOpenEvent, &VOleObject::DataOpenHandler},
        {DataAvailableEvent, &VOleObject::DataAvailableHandler},
        {DataRequestEvent, &VOleObject::DataRequestHandler},
        {PropertyChangedEvent, &VOleObject::OnPropertyChanged},
        {PropertyRequestEditEvent, &VOleObject::OnPropertyRequestEdit},
        {},
    };
    if (!fObject->fCell) {
        fObject->fCell = std::make_unique<VDataTargetCell>(this);
        SetEventHandlerList(handlers);
    }
    return true;
}

VDataSource* VOleObject::GetDataSource() const {
    return fObject->fCell ? fObject->fCell->GetDataSource() : nullptr;
}

bool VOleObject::SetDataSource(VDataSource* source) {
    fObject->fIsReadOnly = false;  // unless the new source says so
    return AllocDTCell() && fObject->fCell->SetDataSource(source);
}

VString VOleObject::GetDataColumns() const {
    return fObject->fCell ? fObject->fCell->GetDataColumns() : VString();
}

bool VOleObject::SetDataColumns(const VString& columns) {
    return AllocDTCell() && fObject->fCell->SetDataColumns(columns);
}

// --- Rows ---

// A value that the property doesn't take must not leave that of another row there.
void VOleEmbeddedObject::ShowValue(const VDataValue* value) {
    const VEventGenerator::Guard self(fOwner);
    VVariant shown = value ? ToVariant(*value) : VVariant();
    if (shown.vt == VT_BSTR) {
        const int column = fOwner.GetDataSource()->GetColumn(fCell->GetIndex()).GetType();
        const bool isDecimal = column == SQL_NUMERIC || column == SQL_DECIMAL;
        VARTYPE type = fOwner.DefaultBoundPropertyGet().vt;
        // One that has nothing yet tells no type, and would read "4.50" as the person writes it.
        if (isDecimal && (type == VT_EMPTY || type == VT_NULL))
            type = VT_R8;
        VARIANT date{.vt = VT_DATE};
        if (type == VT_DATE && GetDate(*value, date.date))
            shown = date;
        else
            Convert(shown, type, shown);
    }
    bool isShown = value && self && fOwner.DefaultBoundPropertyPut(shown);
    // A property that is a text would have it as the person's language writes it.
    const bool isNumber = shown.vt == VT_R4 || shown.vt == VT_R8;
    if (isShown && isNumber && self && fOwner.DefaultBoundPropertyGet().vt == VT_BSTR &&
        Convert(shown, VT_BSTR, shown))
        isShown = self && fOwner.DefaultBoundPropertyPut(shown);
    const bool isCleared = isShown || (self && fOwner.ClearDefaultBoundProperty());
    if (!self || !fCell)
        return;
    fIsReadOnly = fCell->GetReadOnly() || !isCleared;
    fCell->SetDataChanged(false);
    if (self)
        fCell->SetDataTouched(false);
}

bool VOleObject::DataOpenHandler(VOleObject*, VDataOpenEventData* data) {
    VDataTargetCell* cell = fObject->fCell.get();
    const short column = cell ? cell->GetIndex() : -1;
    if (column < 0)
        return false;
    data->Source->BindTarget(cell, column, VDataType::Default);
    fObject->ShowValue(nullptr);
    return true;
}

bool VOleObject::DataAvailableHandler(VOleObject*, VDataAvailableEventData* data) {
    const VDataTargetCell* cell = fObject->fCell.get();
    if (!cell)
        return false;
    if (data->Reason == VDataReason::RowAvailable) {
        const VDataValue value = cell->GetSourceValue();
        fObject->ShowValue(&value);
        return true;
    }
    if (data->Reason != VDataReason::NoRow)
        return false;
    fObject->ShowValue(nullptr);
    return true;
}

// The source keeps the edit when the column doesn't take the value, and the person corrects it.
bool VOleObject::DataRequestHandler(VOleObject*, VDataRequestEventData* data) {
    const Guard self(*this);
    VVariant property;
    VDataValue value;
    const DISPID id = fObject->fBoundID;
    if (!fObject->fCell || id == DISPID_UNKNOWN)
        return false;
    const bool isRead = PropertyGet(id, VT_VARIANT, &property) && FromVariant(property, value);
    if (self && (!isRead || !fObject->fCell->SetSourceValue(value)) && self &&
        !fObject->fCell->GetReadOnly())
        data->result = 0;
    return true;
}

bool VOleObject::DataCloseHandler(VOleObject*, VDataCloseEventData*) {
    if (!fObject->fCell)
        return false;
    fObject->ShowValue(nullptr);
    return true;
}

// --- The person's edits ---

bool VOleEmbeddedObject::IsEditOf(const VPropertyEventData& data) const {
    return fCell && data.dispid == fBoundID && !fIsPuttingValue;
}

bool VOleObject::OnPropertyChanged(VOleObject*, VPropertyEventData* data) {
    if (fObject->IsEditOf(*data)) {
        const Guard self(*this);
        fObject->fCell->SetDataChanged(true);
        if (self)
            fObject->fCell->SetDataTouched(true);
    }
    return false;
}

bool VOleObject::OnPropertyRequestEdit(VObject*, VPropertyEventData* data) {
    if (fObject->IsEditOf(*data) && fObject->fIsReadOnly)
        data->result = 0;
    return false;
}
