// The names that objects are found by: of files, of items in what is named before them, and of
// both together.
#pragma once

#include <string>
#include <vector>

#include "oleidl.h"
#include "oleobject.h"

namespace platform {

inline constexpr CLSID kFileMonikerClass = OleGuid(0x00000303);
inline constexpr CLSID kItemMonikerClass = OleGuid(0x00000304);
inline constexpr CLSID kCompositeMonikerClass = OleGuid(0x00000309);

// What all kinds have in common. Two names are the same when they are shown alike.
class Moniker : public Implements<IMoniker> {
public:
    HRESULT GetDisplayName(IBindCtx* context, IMoniker* left, OLECHAR** name) final;
    HRESULT IsEqual(IMoniker* other) final;
    HRESULT Hash(DWORD* hash) final;
    HRESULT IsRunning(IBindCtx* context, IMoniker* left, IMoniker* newlyRunning) override;
    HRESULT GetTimeOfLastChange(IBindCtx* context, IMoniker* left, FILETIME* time) override;
    HRESULT ComposeWith(IMoniker* right, BOOL onlyIfNotGeneric, IMoniker** composite) final;
    HRESULT Enum(BOOL forward, IEnumMoniker** enumerator) override;
    HRESULT IsDirty() final { return S_FALSE; }

    // Nobody asks names for these.
    HRESULT BindToStorage(IBindCtx* context, IMoniker* left, REFIID iid, void** storage) final;
    HRESULT Reduce(IBindCtx* context, DWORD howFar, IMoniker** left, IMoniker** reduced) final;
    HRESULT Inverse(IMoniker** inverse) final;
    HRESULT CommonPrefixWith(IMoniker* other, IMoniker** prefix) final;
    HRESULT RelativePathTo(IMoniker* other, IMoniker** path) final;
    HRESULT ParseDisplayName(IBindCtx* context, IMoniker* left, OLECHAR* name, ULONG* eaten,
                             IMoniker** moniker) final;
    HRESULT GetSizeMax(ULARGE_INTEGER* size) final;

protected:
    virtual std::u16string GetName() const = 0;
};

// How a name is shown; empty when it can't be.
std::u16string NameOf(IMoniker* moniker);

// The file that a moniker names first; empty when it begins with something else.
std::u16string GetFileOf(IMoniker* moniker);

// Empty ones, to be loaded.
Held<IMoniker> NewFileMoniker();
Held<IMoniker> NewItemMoniker();
Held<IMoniker> NewCompositeMoniker();

// The moniker that OleSaveToStream has saved, null where none was. Streams come from outside: other
// classes aren't made, and the parts of a moniker have none themselves.
HRESULT LoadMoniker(IStream* stream, Held<IMoniker>& moniker, bool isPart = false);

// Texts as monikers are saved with them. One that comes from outside may claim any length.
HRESULT SaveText(IStream* stream, std::u16string_view text);
HRESULT LoadText(IStream* stream, std::u16string& text);

// All of it or a failure.
HRESULT ReadAll(IStream* stream, void* buffer, ULONG size);

// The object of this program that has registered under a name; null when there is none.
Held<IUnknown> FindRunning(IMoniker* name);

}  // namespace platform
