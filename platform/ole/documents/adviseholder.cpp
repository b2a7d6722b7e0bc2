#include <map>

#include "oleenumerators.h"

using namespace platform;

namespace {

class AdviseHolder final : public Implements<IOleAdviseHolder> {
public:
    HRESULT Advise(IAdviseSink* sink, DWORD* connection) override {
        if (!sink || !connection)
            return E_INVALIDARG;
        fSinks[*connection = ++fLastConnection] = sink;
        return S_OK;
    }
    HRESULT Unadvise(DWORD connection) override {
        const auto last = fSinks.extract(connection);
        return last ? S_OK : OLE_E_NOCONNECTION;
    }
    HRESULT EnumAdvise(IEnumSTATDATA** enumerator) override {
        std::vector<STATDATA> all;
        for (const auto& [connection, sink] : fSinks)
            all.push_back({{}, 0, sink.Get(), connection});
        return Enumerate(all, enumerator);
    }
    HRESULT SendOnRename(IMoniker* moniker) override {
        return Tell([&](IAdviseSink& sink) { sink.OnRename(moniker); });
    }
    HRESULT SendOnSave() override {
        return Tell([](IAdviseSink& sink) { sink.OnSave(); });
    }
    HRESULT SendOnClose() override {
        return Tell([](IAdviseSink& sink) { sink.OnClose(); });
    }

private:
    // Sinks may go, or take the object with them, when they hear of something.
    template <class Call>
    HRESULT Tell(Call call) {
        for (const auto& [connection, sink] : std::map(fSinks))
            call(*sink.Get());
        return S_OK;
    }

    std::map<DWORD, Held<IAdviseSink>> fSinks;
    DWORD fLastConnection = 0;
};

}  // namespace

HRESULT CreateOleAdviseHolder(IOleAdviseHolder** holder) {
    if (!holder)
        return E_POINTER;
    *holder = Held<IOleAdviseHolder>(new AdviseHolder).Detach();
    return S_OK;
}
