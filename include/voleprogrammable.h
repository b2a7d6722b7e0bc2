// An object of another program or library that has no place on a form, with its events:
//
//     VOleProgrammableObject fShop;
//
//     fShop.SetOleEventHandler(this, 0, kOrderAdded, &OrderForm::OrderAdded);
//     if (fShop.Create("Orders.Application"))
//         fShop.PropertyGet(kCount, VT_I4, &count);
//
//     void OrderForm::OrderAdded(unsigned int, long, VVariant* arguments, int count);
#pragma once

#include <memory>

#include "objbase.h"
#include "vevent.h"
#include "voledispatch.h"
#include "volepointer.h"

#pragma GCC visibility push(default)

struct ICursor;
class VOleEventHandler;

// Gets the index of the event's interface, its number, and its arguments, the last one first. The
// values are the source's. Variables that it passes may be changed, also texts:
//
//     *static_cast<VBString*>(arguments[1]) = VBString("Bob");
using VOleEventMember = VMemberFunction<void(unsigned int, long, VVariant*, int)>;

// It belongs to the thread that makes it. Events of other programs come while that processes
// messages, or waits for the answer to a call. Their handlers may let the object go, open another
// one, or delete the programmable object. The other program waits for them: what takes long, or
// asks the person, is better begun by an event that the handler posts.
class VOleProgrammableObject : public VEventGenerator, public VOleCalls {
    VCLASS(VOleProgrammableObject, VEventGenerator)
public:
    VOleProgrammableObject();
    ~VOleProgrammableObject() override;
    VOleProgrammableObject(const VOleProgrammableObject&) = delete;
    VOleProgrammableObject& operator=(const VOleProgrammableObject&) = delete;

    // Make a new object of a class, named by its ProgID or its ID in braces; or take one that there
    // is, with the caller's reference or with one of their own. A class that can't be created is
    // told to the person, one that isn't known isn't.
    bool Create(const VString& name);
    bool Create(IDispatch* object, bool takeOver);
    bool Create(IUnknown* object, bool takeOver);

    // A new object of the class that a derived C++ class stands for.
    bool Create();

    // A link to a document, or to a part of it.
    bool CreateLink(const VString& displayName);

    // Lets the object go. Handlers of its events stay for the next one.
    void Destroy();

    bool GetOpened() const { return static_cast<bool>(fObject); }
    bool GetLinked() const { return fIsLinked; }
    bool GetModified() const;

    // The name that the object was created by, otherwise its class's ProgID or ID.
    VString GetObjectClassID() const { return fClassName; }

    // All interfaces are given out with a reference for the caller; null when there is none.
    IUnknown* GetObjectInterface() const;
    operator IUnknown*() const { return GetObjectInterface(); }
    operator IDispatch*() const;
    ICursor* GetICursor() const;
    bool GetHasICursor() const;

    // The machine on which the next object is made; an empty name is this one.
    bool SetRemoteHost(const VString& host);
    VString GetRemoteHost() const { return fRemoteHost; }

    // Whether a link follows its source by itself.
    bool SetHotLink(bool hot);
    bool GetHotLink();
    bool UpdateLink();

    void FreezeControlEvents(bool freeze);

    // --- Events ---

    // Registers a member function for an event of one of the interfaces that the object calls, of
    // which the first is 0. It takes the place of an earlier one, which a null function only
    // removes, and may come before the object.
    bool SetOleEventHandler(VObject* target, unsigned int eventInterface, long dispid,
                            VOleEventMember handler);

    // What Create() makes: a ProgID or a class's ID in braces. Null here.
    virtual const char* GetRegisteredClass() { return nullptr; }

private:
    // Makes the new object the open one. False when something has deleted this one meanwhile.
    bool Open(IUnknown* object, const VString& className, const GUID& classID, bool isLink);

    const std::unique_ptr<VOleEventHandler> fEvents;
    VOlePointer<IUnknown> fObject;
    VString fClassName;
    VString fRemoteHost;
    bool fIsLinked = false;
    bool fIsHot = true;
};

#pragma GCC visibility pop
