// How objects are created for the application, with a box that tells when and why they can't be.
#pragma once

#include "ole2.h"
#include "vstring.h"

// The class that a name means, which is a ProgID or the class's ID in braces.
bool VOleFindClass(const VString& name, CLSID& clsid);

// One creation: what it is told, and what it tells.
struct VOleCreateData {
    bool isStorageInitialized = false;  // the object took the storage that it was given
    DWORD cacheConnection = 0;          // 0 when there is none
    VString progID;
    VString remoteHost;  // the machine; empty for this one
};

// An object of a class. With a cache format, the object is asked to keep its picture in that.
HRESULT VOleCreateFromFactory(REFCLSID clsid, IUnknown* outer, DWORD context, REFIID iid,
                              void** result, const FORMATETC* cacheFormat, VOleCreateData* data);

// The same for a place in a document: new on its storage, or from what the storage holds. When the
// storage's class can't be created, the one with the stored ProgID is tried.
HRESULT VOleCreateObjectInstance(REFCLSID clsid, IUnknown* outer, REFIID iid, void** result,
                                 IOleClientSite* site, IStorage* storage,
                                 const FORMATETC* cacheFormat, VOleCreateData* data);
HRESULT VOleCreateStoredControl(IUnknown* outer, REFIID iid, void** result, IOleClientSite* site,
                                IStorage* storage, VOleCreateData* data,
                                const VString& storedProgID);

// A link to what a name means: a file, or a part of one.
HRESULT VOleCreateLinkToFile(const VString& displayName, REFIID iid, void** result,
                             IStorage* storage, VOleCreateData* data);

// A message box with a stop sign, which belongs to the thread's application window.
void VOleShowError(const VString& caption, const VString& text);
