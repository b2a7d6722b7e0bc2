#include "vole/objects.h"

#include "oleobject.h"
#include "voledispatch/invokehelper.h"

using platform::Held;

std::shared_ptr<VOleInvokeHelper> VOleDriveObject(IUnknown* object, REFCLSID clsid) {
    const Held<IDispatch> dispatch = VOleGetDispatchInterface(object, clsid);
    if (!dispatch)
        return nullptr;
    auto helper = std::make_shared<VOleInvokeHelper>();
    helper->Create(dispatch.Get(), false, false);
    return helper;
}

bool VOleIsModified(IUnknown* object) {
    const auto embedded = Held<IOleObject>::From(object);
    return embedded && embedded->IsUpToDate() != S_OK;
}

bool VOleFollowsSource(IUnknown* object) {
    const auto link = Held<IOleLink>::From(object);
    DWORD options = 0;
    return link && SUCCEEDED(link->GetUpdateOptions(&options)) && options == OLEUPDATE_ALWAYS;
}

void VOleSetFollowsSource(IUnknown* object, bool follows) {
    if (const auto link = Held<IOleLink>::From(object))
        link->SetUpdateOptions(follows ? OLEUPDATE_ALWAYS : OLEUPDATE_ONCALL);
}
