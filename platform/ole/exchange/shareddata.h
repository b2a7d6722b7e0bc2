// Data that leaves its program, by the clipboard or by dragging. Nothing of it needs the object
// that it comes from any more.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ole/exchange/media.h"
#include "oleobject.h"

namespace platform {

// A handle in a clipboard format.
struct SharedItem {
    CLIPFORMAT format;
    Medium medium;
};

// Reads all that a data object offers. Texts and pictures become those of all programs, everything
// else one block of a format that only programs of this kind know. What can't be rendered is left
// out, but an object in a storage may not be lost: then this fails, as it does when there is
// nothing at all.
HRESULT ShareData(IDataObject* data, std::vector<SharedItem>& items);
UINT GetObjectsFormat();

struct DataPiece {
    FORMATETC format;  // for any device, with the number that it has where it comes from
    std::string name;  // of a registered format
    std::string bytes;
};

// The other side of the exchange. Formats that this program hasn't registered aren't told.
class SharedData : public Implements<IDataObject> {
public:
    explicit SharedData(std::string_view block);

    HRESULT GetData(FORMATETC* format, STGMEDIUM* medium) override;
    HRESULT GetDataHere(FORMATETC* format, STGMEDIUM* medium) override;
    HRESULT QueryGetData(FORMATETC* format) override;
    HRESULT GetCanonicalFormatEtc(FORMATETC* in, FORMATETC* out) override;
    HRESULT SetData(FORMATETC* format, STGMEDIUM* medium, BOOL release) override;
    HRESULT EnumFormatEtc(DWORD direction, IEnumFORMATETC** enumerator) override;
    HRESULT DAdvise(FORMATETC* format, DWORD flags, IAdviseSink* sink, DWORD* connection) override;
    HRESULT DUnadvise(DWORD connection) override;
    HRESULT EnumDAdvise(IEnumSTATDATA** enumerator) override;

protected:
    // What isn't in the block: texts, pictures, and what others have in blocks of their own. The
    // handle is the caller's.
    virtual bool HasOther(UINT format) const = 0;
    virtual HANDLE GetOther(UINT format) const = 0;

private:
    const DataPiece* Find(const FORMATETC& format) const;

    std::vector<DataPiece> fPieces;
};

}  // namespace platform
