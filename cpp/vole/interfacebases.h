// The interfaces that the library hands to the objects and containers of others. Each base answers
// all methods of one interface, most of them with "not here"; derived classes have only those that
// do something.
#pragma once

#include "databind.h"
#include "oleobject.h"
#include "vstring.h"
#include "winuser.h"

// An interface of an object that has several. The object counts for it, makes it and deletes it.
template <class Interface>
class VOlePart : public Interface {
public:
    explicit VOlePart(IUnknown* outer) : fOuter(outer) {}
    VOlePart(const VOlePart&) = delete;
    VOlePart& operator=(const VOlePart&) = delete;
    virtual ~VOlePart() = default;

    HRESULT QueryInterface(REFIID iid, void** object) override {
        return fOuter->QueryInterface(iid, object);
    }
    ULONG AddRef() override { return fOuter->AddRef(); }
    ULONG Release() override { return fOuter->Release(); }

private:
    IUnknown* const fOuter;
};

// The same, or without an outer object one of its own, which begins without references and deletes
// itself with the last one.
template <class Interface>
class VOleObjectOrPart : public platform::Implements<Interface> {
    using Own = platform::Implements<Interface>;

public:
    explicit VOleObjectOrPart(IUnknown* outer = nullptr) : fOuter(outer) {}
    ~VOleObjectOrPart() override = default;

    HRESULT QueryInterface(REFIID iid, void** object) override {
        return fOuter ? fOuter->QueryInterface(iid, object) : Own::QueryInterface(iid, object);
    }
    ULONG AddRef() override { return fOuter ? fOuter->AddRef() : Own::AddRef(); }
    ULONG Release() override { return fOuter ? fOuter->Release() : Own::Release(); }

private:
    IUnknown* const fOuter;
};

// Clears what a method should give.
template <class... Results>
HRESULT VOleNotImplemented(Results*... results) {
    ((*results = Results{}), ...);
    return E_NOTIMPL;
}

// --- Classes ---

template <class Interface>
struct VOleFactory : VOleObjectOrPart<Interface> {
    using VOleObjectOrPart<Interface>::VOleObjectOrPart;

    // Makes nothing, which counts as too little memory for it.
    HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** object) override {
        *object = nullptr;
        return outer && iid != IID_IUnknown ? CLASS_E_NOAGGREGATION : E_OUTOFMEMORY;
    }
    HRESULT LockServer(BOOL lock) override {
        if (lock)
            ++lockCount;
        else if (lockCount)
            --lockCount;
        return S_OK;
    }

    ULONG lockCount = 0;
};

struct VIClassFactory : VOleFactory<IClassFactory> {
    using VOleFactory::VOleFactory;
};

struct VIClassFactory2 : VOleFactory<IClassFactory2> {
    using VOleFactory::VOleFactory;

    HRESULT GetLicInfo(LICINFO*) override { return E_NOTIMPL; }
    HRESULT RequestLicKey(DWORD, char16_t** key) override { return VOleNotImplemented(key); }
    HRESULT CreateInstanceLic(IUnknown*, IUnknown*, REFIID, char16_t*, void** object) override {
        return VOleNotImplemented(object);
    }
};

// --- Members by name ---

struct VIDispatch : VOlePart<IDispatch> {
    using VOlePart::VOlePart;

    HRESULT GetTypeInfoCount(UINT* count) override { return VOleNotImplemented(count); }
    HRESULT GetTypeInfo(UINT index, LCID, ITypeInfo** info) override {
        *info = nullptr;
        return index ? DISP_E_BADINDEX : E_NOTIMPL;
    }
    HRESULT GetIDsOfNames(REFIID reserved, OLECHAR**, UINT, LCID, DISPID*) override {
        return reserved == IID_NULL ? E_NOTIMPL : DISP_E_UNKNOWNINTERFACE;
    }
    HRESULT Invoke(DISPID, REFIID reserved, LCID, WORD, DISPPARAMS*, VARIANT*, EXCEPINFO*,
                   UINT*) override {
        return reserved == IID_NULL ? E_NOTIMPL : E_INVALIDARG;
    }
};

// --- What objects know of the place where they stand ---

struct VIOleClientSite : VOlePart<IOleClientSite> {
    using VOlePart::VOlePart;

    HRESULT SaveObject() override { return E_NOTIMPL; }
    HRESULT GetMoniker(DWORD, DWORD, IMoniker** moniker) override {
        return VOleNotImplemented(moniker);
    }
    HRESULT GetContainer(IOleContainer** container) override {
        *container = nullptr;
        return E_NOINTERFACE;
    }
    HRESULT ShowObject() override { return S_OK; }
    HRESULT OnShowWindow(BOOL) override { return E_NOTIMPL; }
    HRESULT RequestNewObjectLayout() override { return E_NOTIMPL; }
};

struct VIOleControlSite : VOlePart<IOleControlSite> {
    using VOlePart::VOlePart;

    HRESULT OnControlInfoChanged() override { return E_NOTIMPL; }
    HRESULT LockInPlaceActive(BOOL) override { return E_NOTIMPL; }
    HRESULT GetExtendedControl(IDispatch** control) override { return VOleNotImplemented(control); }
    HRESULT TransformCoords(POINTL*, POINTF*, DWORD) override { return E_NOTIMPL; }
    HRESULT TranslateAccelerator(MSG*, DWORD) override { return S_FALSE; }
    HRESULT OnFocus(BOOL) override { return S_OK; }
    HRESULT ShowPropertyFrame() override { return E_NOTIMPL; }
};

struct VISimpleFrameSite : VOlePart<ISimpleFrameSite> {
    using VOlePart::VOlePart;

    HRESULT PreMessageFilter(HWND, UINT, WPARAM, LPARAM, LRESULT* result, DWORD* cookie) override {
        return VOleNotImplemented(result, cookie);
    }
    HRESULT PostMessageFilter(HWND, UINT, WPARAM, LPARAM, LRESULT* result, DWORD) override {
        return VOleNotImplemented(result);
    }
};

struct VIBoundObjectSite : VOlePart<IBoundObjectSite> {
    using VOlePart::VOlePart;

    HRESULT GetCursor(DISPID, ICursor** cursor, void** columns) override {
        if (!cursor)
            return E_INVALIDARG;
        if (columns)
            *columns = nullptr;
        return VOleNotImplemented(cursor);
    }
};

struct VIOleContainer : VOleObjectOrPart<IOleContainer> {
    using VOleObjectOrPart::VOleObjectOrPart;

    HRESULT ParseDisplayName(IBindCtx*, OLECHAR*, ULONG* eaten, IMoniker** moniker) override {
        return VOleNotImplemented(eaten, moniker);
    }
    HRESULT EnumObjects(DWORD, IEnumUnknown** enumerator) override {
        return VOleNotImplemented(enumerator);
    }
    HRESULT LockContainer(BOOL) override { return E_NOTIMPL; }
};

// --- Who hears of changes ---

struct VIAdviseSink : VOlePart<IAdviseSink> {
    using VOlePart::VOlePart;

    void OnDataChange(FORMATETC*, STGMEDIUM*) override {}
    void OnViewChange(DWORD, LONG) override {}
    void OnRename(IMoniker*) override {}
    void OnSave() override {}
    void OnClose() override {}
};

struct VIPropertyNotifySink : VOlePart<IPropertyNotifySink> {
    using VOlePart::VOlePart;

    HRESULT OnChanged(DISPID) override { return S_OK; }
    HRESULT OnRequestEdit(DISPID) override { return S_OK; }
};

// --- Windows for objects that are active in place ---

template <class Interface>
class VOleWindowPart : public VOlePart<Interface> {
public:
    VOleWindowPart(IUnknown* outer, HWND window) : VOlePart<Interface>(outer), fWindow(window) {}

    HRESULT GetWindow(HWND* window) override { return *window = fWindow, S_OK; }
    HRESULT ContextSensitiveHelp(BOOL) override { return S_OK; }

protected:
    const HWND fWindow;
};

struct VIOleWindow : VOleWindowPart<IOleWindow> {
    using VOleWindowPart::VOleWindowPart;
};

struct VIOleInPlaceSite : VOleWindowPart<IOleInPlaceSite> {
    using VOleWindowPart::VOleWindowPart;

    HRESULT CanInPlaceActivate() override { return S_FALSE; }
    HRESULT OnInPlaceActivate() override { return S_OK; }
    HRESULT OnUIActivate() override { return S_OK; }
    HRESULT GetWindowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document, RECT*, RECT*,
                             OLEINPLACEFRAMEINFO*) override {
        return VOleNotImplemented(frame, document);
    }
    HRESULT Scroll(SIZE) override { return E_FAIL; }
    HRESULT OnUIDeactivate(BOOL) override { return S_OK; }
    HRESULT OnInPlaceDeactivate() override { return S_OK; }
    HRESULT DiscardUndoState() override { return S_OK; }
    HRESULT DeactivateAndUndo() override { return S_OK; }
    HRESULT OnPosRectChange(const RECT*) override { return S_OK; }
};

// Keeps the active object and its name.
template <class Interface>
class VOleInPlaceWindow : public VOleWindowPart<Interface> {
public:
    using VOleWindowPart<Interface>::VOleWindowPart;

    HRESULT GetBorder(RECT* border) override {
        ::GetClientRect(this->fWindow, border);
        return S_OK;
    }
    HRESULT RequestBorderSpace(const BORDERWIDTHS*) override { return S_OK; }
    HRESULT SetBorderSpace(const BORDERWIDTHS*) override { return S_OK; }
    HRESULT SetActiveObject(IOleInPlaceActiveObject* object, const OLECHAR* name) override {
        fActiveObject = object;
        fActiveObjectName = name;
        return S_OK;
    }

protected:
    platform::Held<IOleInPlaceActiveObject> fActiveObject;
    VString fActiveObjectName;
};

struct VIOleInPlaceUIWindow : VOleInPlaceWindow<IOleInPlaceUIWindow> {
    using VOleInPlaceWindow::VOleInPlaceWindow;

    HRESULT ContextSensitiveHelp(BOOL) override { return E_NOTIMPL; }
};

struct VIOleInPlaceFrame : VOleInPlaceWindow<IOleInPlaceFrame> {
    using VOleInPlaceWindow::VOleInPlaceWindow;

    // No menus in the container's groups: files, its own, windows.
    HRESULT InsertMenus(HMENU, OLEMENUGROUPWIDTHS* widths) override {
        widths->width[0] = widths->width[2] = widths->width[4] = 0;
        return S_OK;
    }
    HRESULT SetMenu(HMENU, HOLEMENU, HWND) override { return S_OK; }
    HRESULT RemoveMenus(HMENU) override { return S_OK; }
    HRESULT SetStatusText(const OLECHAR*) override { return S_OK; }
    HRESULT EnableModeless(BOOL) override { return S_OK; }
    HRESULT TranslateAccelerator(MSG*, WORD) override { return S_FALSE; }
};

// --- Data and dragging ---

struct VIDataObject : VOleObjectOrPart<IDataObject> {
    using VOleObjectOrPart::VOleObjectOrPart;

    HRESULT GetData(FORMATETC*, STGMEDIUM*) override { return E_NOTIMPL; }
    HRESULT GetDataHere(FORMATETC*, STGMEDIUM*) override { return E_NOTIMPL; }
    HRESULT QueryGetData(FORMATETC*) override { return E_NOTIMPL; }

    // All devices get the same data.
    HRESULT GetCanonicalFormatEtc(FORMATETC* in, FORMATETC* out) override {
        if (!out)
            return E_INVALIDARG;
        *out = *in;
        out->ptd = nullptr;
        return in->ptd ? S_OK : DATA_S_SAMEFORMATETC;
    }
    HRESULT SetData(FORMATETC*, STGMEDIUM*, BOOL) override { return E_NOTIMPL; }
    HRESULT EnumFormatEtc(DWORD, IEnumFORMATETC** enumerator) override {
        return VOleNotImplemented(enumerator);
    }
    HRESULT DAdvise(FORMATETC*, DWORD, IAdviseSink*, DWORD* connection) override {
        return VOleNotImplemented(connection);
    }
    HRESULT DUnadvise(DWORD) override { return E_NOTIMPL; }
    HRESULT EnumDAdvise(IEnumSTATDATA** enumerator) override {
        return VOleNotImplemented(enumerator);
    }
};

struct VIEnumFORMATETC : VOlePart<IEnumFORMATETC> {
    using VOlePart::VOlePart;

    HRESULT Next(ULONG, FORMATETC*, ULONG* fetched) override {
        if (fetched)
            *fetched = 0;
        return E_NOTIMPL;
    }
    HRESULT Skip(ULONG) override { return E_NOTIMPL; }
    HRESULT Reset() override { return E_NOTIMPL; }
    HRESULT Clone(IEnumFORMATETC** clone) override { return VOleNotImplemented(clone); }
};

// Drags until the buttons that were held in the beginning are released. It serves one drag.
class VIDropSource : public VOleObjectOrPart<IDropSource> {
public:
    using VOleObjectOrPart::VOleObjectOrPart;

    HRESULT QueryContinueDrag(BOOL escapePressed, DWORD keyState) override {
        if (!fStarted)
            fButtons = keyState & (MK_LBUTTON | MK_RBUTTON | MK_MBUTTON);
        fStarted = true;
        return escapePressed ? DRAGDROP_S_CANCEL : keyState & fButtons ? S_OK : DRAGDROP_S_DROP;
    }
    HRESULT GiveFeedback(DWORD) override { return DRAGDROP_S_USEDEFAULTCURSORS; }

private:
    bool fStarted = false;
    DWORD fButtons = 0;
};

// Takes nothing.
struct VIDropTarget : VOleObjectOrPart<IDropTarget> {
    using VOleObjectOrPart::VOleObjectOrPart;

    HRESULT DragEnter(IDataObject*, DWORD, POINTL, DWORD* effect) override {
        return *effect = DROPEFFECT_NONE, S_OK;
    }
    HRESULT DragOver(DWORD, POINTL, DWORD* effect) override {
        return *effect = DROPEFFECT_NONE, S_OK;
    }
    HRESULT DragLeave() override { return S_OK; }
    HRESULT Drop(IDataObject*, DWORD, POINTL, DWORD* effect) override {
        return *effect = DROPEFFECT_NONE, E_FAIL;
    }
};

// --- Objects that save and draw themselves ---

template <class Interface>
struct VOlePersistPart : VOlePart<Interface> {
    using VOlePart<Interface>::VOlePart;

    HRESULT GetClassID(CLSID* clsid) override { return *clsid = CLSID_NULL, E_FAIL; }
    HRESULT IsDirty() override { return E_NOTIMPL; }
};

template <class Interface>
struct VOlePersistStreamPart : VOlePersistPart<Interface> {
    using VOlePersistPart<Interface>::VOlePersistPart;

    HRESULT Load(IStream*) override { return E_NOTIMPL; }
    HRESULT Save(IStream*, BOOL) override { return E_NOTIMPL; }
    HRESULT GetSizeMax(ULARGE_INTEGER*) override { return E_NOTIMPL; }
};

struct VIPersistStream : VOlePersistStreamPart<IPersistStream> {
    using VOlePersistStreamPart::VOlePersistStreamPart;
};

struct VIPersistStreamInit : VOlePersistStreamPart<IPersistStreamInit> {
    using VOlePersistStreamPart::VOlePersistStreamPart;

    HRESULT InitNew() override { return E_NOTIMPL; }
};

struct VIPersistStorage : VOlePersistPart<IPersistStorage> {
    using VOlePersistPart::VOlePersistPart;

    HRESULT InitNew(IStorage*) override { return E_NOTIMPL; }
    HRESULT Load(IStorage*) override { return E_NOTIMPL; }
    HRESULT Save(IStorage*, BOOL) override { return E_NOTIMPL; }
    HRESULT SaveCompleted(IStorage*) override { return E_NOTIMPL; }
    HRESULT HandsOffStorage() override { return E_NOTIMPL; }
};

struct VIPersistFile : VOlePersistPart<IPersistFile> {
    using VOlePersistPart::VOlePersistPart;

    HRESULT Load(const OLECHAR*, DWORD) override { return E_NOTIMPL; }
    HRESULT Save(const OLECHAR*, BOOL) override { return E_NOTIMPL; }
    HRESULT SaveCompleted(const OLECHAR*) override { return E_NOTIMPL; }
    HRESULT GetCurFile(OLECHAR** path) override { return VOleNotImplemented(path); }
};

template <class Interface>
struct VOleViewPart : VOlePart<Interface> {
    using VOlePart<Interface>::VOlePart;

    HRESULT Draw(DWORD, LONG, void*, DVTARGETDEVICE*, HDC, HDC, const RECT*, const RECT*,
                 BOOL (*)(ULONG_PTR), ULONG_PTR) override {
        return E_NOTIMPL;
    }
    HRESULT GetColorSet(DWORD, LONG, void*, DVTARGETDEVICE*, HDC, LOGPALETTE** colors) override {
        return VOleNotImplemented(colors);
    }
    HRESULT Freeze(DWORD, LONG, void*, DWORD* freeze) override {
        return VOleNotImplemented(freeze);
    }
    HRESULT Unfreeze(DWORD) override { return E_NOTIMPL; }
    HRESULT SetAdvise(DWORD, DWORD, IAdviseSink*) override { return E_NOTIMPL; }
    HRESULT GetAdvise(DWORD*, DWORD*, IAdviseSink** sink) override {
        return VOleNotImplemented(sink);
    }
};

struct VIViewObject : VOleViewPart<IViewObject> {
    using VOleViewPart::VOleViewPart;
};

struct VIViewObject2 : VOleViewPart<IViewObject2> {
    using VOleViewPart::VOleViewPart;

    HRESULT GetExtent(DWORD, LONG, DVTARGETDEVICE*, SIZE*) override { return E_NOTIMPL; }
};
