#include "ole/automation/standarddispatch.h"

#include <algorithm>

#include "kernel/text.h"

namespace platform {

HRESULT FindStandardMember(std::span<const StandardMember> members, OLECHAR** names, UINT count,
                           DISPID* ids) {
    if (!count)
        return E_INVALIDARG;
    std::fill_n(ids, count, DISPID_UNKNOWN);
    const std::u16string wanted = Folded(AnsiFromWide(names[0]));
    for (const StandardMember& member : members)
        if (Folded(member.name) == wanted)
            ids[0] = member.id;
    return ids[0] != DISPID_UNKNOWN && count == 1 ? S_OK : DISP_E_UNKNOWNNAME;
}

}  // namespace platform
