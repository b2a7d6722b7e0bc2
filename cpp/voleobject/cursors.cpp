#include "voleobject/cursors.h"

#include <algorithm>
#include <utility>

#include "volecontainer/document.h"
#include "vquery.h"
#include "vquerycursor/proxy.h"

using platform::Held;

// --- The sink ---

void CursorSink::Connect(IUnknown* cursor) {
    const Held<CursorSink> self(this);
    const Held<IUnknown> former = std::move(fCursor);
    fHasBegun = false;
    if (const Held<IConnectionPoint> point = std::move(fPoint))
        point->Unadvise(fCookie);
    const auto points = Held<IConnectionPointContainer>::From(cursor);
    if (points && SUCCEEDED(points->FindConnectionPoint(kIid, fPoint.Receive())))
        fPoint->Advise(this, &fCookie);
    fCursor = cursor;
}

// When the rows are closed, what is being edited is given up.
Held<ICursorUpdateARow> CursorSink::GetEditor(DWORD event, ULONG count,
                                              const DBNOTIFYREASON* reasons) const {
    const bool isClosing = count && reasons && reasons->dwReason == DBREASON_CLOSE;
    return event == DBEVENT_ROW && !isClosing ? Held<ICursorUpdateARow>::From(fCursor.Get())
                                              : nullptr;
}

// The control gives its values between these two.
HRESULT CursorSink::OKToDo(DWORD event, ULONG count, DBNOTIFYREASON* reasons) {
    const Held<ICursorUpdateARow> editor = GetEditor(event, count, reasons);
    if (!editor)
        return S_OK;
    DWORD mode = 0;
    if (editor->GetEditMode(&mode) == S_OK && mode == DBEDITMODE_NONE)
        fHasBegun = editor->BeginUpdate(DBUPDATE_EDIT) == S_OK;
    return S_OK;
}

HRESULT CursorSink::SyncBefore(DWORD event, ULONG count, DBNOTIFYREASON* reasons) {
    const Held<ICursorUpdateARow> editor = GetEditor(event, count, reasons);
    if (!editor || !std::exchange(fHasBegun, false))
        return S_OK;
    // Where others had changed the row, it has been shown anew, and nothing is edited any more.
    const HRESULT result = editor->Update(nullptr, nullptr, nullptr);
    return result == DB_E_NOUPDATE ? S_OK : result;
}

// --- Properties with rows ---

static Held<ICursor> MakeCursor(VEventGenerator* source) {
    Held<ICursor> cursor;
    if (source && source->IsDerivedFrom(VQuery::ClassID()))
        cursor = GetBoundCursor(static_cast<VQuery&>(*source));
    else if (source && source->IsDerivedFrom(VOleObject::ClassID()))
        *cursor.Receive() = static_cast<VOleObject*>(source)->GetICursor();
    return cursor;
}

BoundProperty* VOleEmbeddedObject::FindBoundProperty(DISPID id) {
    const auto found = std::ranges::find(fBoundProperties, id, &BoundProperty::id);
    return found == fBoundProperties.end() ? nullptr : &*found;
}

HRESULT Site::GetCursor(DISPID property, ICursor** cursor, void** columns) {
    if (!cursor)
        return E_INVALIDARG;
    *cursor = nullptr;
    if (columns)
        *columns = nullptr;
    VOleEmbeddedObject* const object = GetObject();
    if (const BoundProperty* bound = object ? object->FindBoundProperty(property) : nullptr)
        *cursor = MakeCursor(bound->source).Detach();
    return S_OK;
}

// The control may take the cursor itself; otherwise it gets it by its property.
bool VOleEmbeddedObject::RebindProperty(DISPID id) {
    const BoundProperty* const bound = FindBoundProperty(id);
    if (!bound || !IsOpen())
        return false;
    const VEventGenerator::Guard self(fOwner);
    const Held<CursorSink> sink = bound->sink;
    const Held<ICursor> cursor = MakeCursor(bound->source);
    const auto object = Held<IBoundObject>::From(fObject.Get());
    BOOL isTaken = false;
    const bool isTold = object && object->OnSourceChanged(id, bool(cursor), &isTaken) == S_OK;
    if (self && !(isTold && isTaken))
        fOwner.PropertyPut(id, VT_UNKNOWN, static_cast<IUnknown*>(cursor.Get()));
    if (self && IsOpen())
        sink->Connect(cursor.Get());
    return true;
}

void VOleEmbeddedObject::ReleaseCursors() {
    for (const BoundProperty& bound : fBoundProperties)
        bound.sink->Connect(nullptr);
}

VObject* VOleObject::GetBoundProperty(long dispid) const {
    const BoundProperty* bound = fObject->FindBoundProperty(static_cast<DISPID>(dispid));
    return bound ? static_cast<VEventGenerator*>(bound->source) : nullptr;
}

bool VOleObject::SetBoundProperty(long dispid, VObject* source) {
    const auto id = static_cast<DISPID>(dispid);
    const bool isSource = source && source->IsDerivedFrom(VEventGenerator::ClassID());
    BoundProperty* bound = fObject->FindBoundProperty(id);
    if (!bound)
        bound = &fObject->fBoundProperties.emplace_back(BoundProperty{id});
    bound->source = isSource ? static_cast<VEventGenerator*>(source) : nullptr;
    bound->sink->Connect(nullptr);
    // From now on the query opens with what cursors need.
    if (source && source->IsDerivedFrom(VQuery::ClassID()))
        CursorProxy::Get(static_cast<VQuery&>(*source));
    fObject->RebindProperty(id);
    return true;
}

bool VOleObject::DataSourceChanged(long dispid) {
    return fObject->RebindProperty(static_cast<DISPID>(dispid));
}

bool VOleObject::AllDataSourcesChanged() {
    const Guard self(*this);
    for (size_t i = 0; self && i < fObject->fBoundProperties.size(); ++i)
        fObject->RebindProperty(std::next(fObject->fBoundProperties.begin(), i)->id);
    return true;
}

// --- Controls that have rows for others ---

bool VOleObject::GetHasICursor() const {
    return static_cast<bool>(Held<IVBDSC>::From(fObject->GetObject()));
}

ICursor* VOleObject::GetICursor() const {
    const auto source = Held<IVBDSC>::From(fObject->GetObject());
    ICursor* cursor = nullptr;
    return source && SUCCEEDED(source->CreateCursor(&cursor)) ? cursor : nullptr;
}
