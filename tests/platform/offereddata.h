// What somebody copies or drags: data that is made when it is asked for.
//
//     const Held<OfferedData> data = new OfferedData({{text}, MakeText});
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "oleenumerators.h"

class OfferedData final : public platform::Implements<IDataObject> {
public:
    using Give = std::function<HRESULT(const FORMATETC& format, STGMEDIUM& medium)>;

    OfferedData(std::vector<FORMATETC> formats, Give give)
        : fFormats(std::move(formats)), fGive(std::move(give)) {
        ++count;
    }
    ~OfferedData() override { --count; }

    HRESULT GetData(FORMATETC* format, STGMEDIUM* medium) override {
        return QueryGetData(format) == S_OK ? fGive(*format, *medium) : DV_E_FORMATETC;
    }
    HRESULT QueryGetData(FORMATETC* format) override {
        for (const FORMATETC& each : fFormats)
            if (each.cfFormat == format->cfFormat && each.tymed & format->tymed)
                return S_OK;
        return DV_E_FORMATETC;
    }
    HRESULT EnumFormatEtc(DWORD, IEnumFORMATETC** enumerator) override {
        return platform::Enumerate(fFormats, enumerator);
    }
    HRESULT GetDataHere(FORMATETC*, STGMEDIUM*) override { return E_NOTIMPL; }
    HRESULT GetCanonicalFormatEtc(FORMATETC*, FORMATETC*) override { return E_NOTIMPL; }
    HRESULT SetData(FORMATETC*, STGMEDIUM*, BOOL) override { return E_NOTIMPL; }
    HRESULT DAdvise(FORMATETC*, DWORD, IAdviseSink*, DWORD*) override { return E_NOTIMPL; }
    HRESULT DUnadvise(DWORD) override { return E_NOTIMPL; }
    HRESULT EnumDAdvise(IEnumSTATDATA**) override { return E_NOTIMPL; }

    static inline int count = 0;

private:
    const std::vector<FORMATETC> fFormats;
    const Give fGive;
};

inline FORMATETC FormatOf(UINT format, DWORD tymed) {
    return {static_cast<CLIPFORMAT>(format), nullptr, DVASPECT_CONTENT, -1, tymed};
}
