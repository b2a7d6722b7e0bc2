#include "kernel/sortkey.h"

#include <clocale>
#include <cstring>
#include <map>
#include <memory>
#include <type_traits>

#include "kernel/localedata.h"
#include "kernel/localename.h"
#include "kernel/text.h"

namespace platform {
namespace {

struct Freeing {
    void operator()(locale_t locale) const { freelocale(locale); }
};

// Without the language's locale on this machine the order of the letters' numbers remains.
locale_t GetOrder(LCID id) {
    thread_local std::map<LCID, std::unique_ptr<std::remove_pointer_t<locale_t>, Freeing>> known;
    auto [found, isNew] = known.try_emplace(id);
    if (isNew) {
        std::string name =
            LOWORD(id) == GetSystemDefaultLCID() ? GetOrderLocale() : NameOfLocale(id);
        const size_t script = name.find('_'), country = name.find('_', script + 1);
        if (country != name.npos)  // the system has "sr_RS" for "sr_Latn_RS"
            name.erase(script, country - script);
        found->second.reset(newlocale(LC_COLLATE_MASK, (name + ".UTF-8").c_str(), nullptr));
        if (!found->second)
            found->second.reset(newlocale(LC_COLLATE_MASK, "C", nullptr));
    }
    return found->second.get();
}

}  // namespace

std::string MakeSortKey(std::string_view text, LCID order) {
    const std::string folded = Utf8FromWide(Folded(text));
    std::string key(4 * folded.size() + 1, 0);
    const size_t size = strxfrm_l(key.data(), folded.c_str(), key.size(), GetOrder(order));
    if (size >= key.size()) {
        key.resize(size + 1);
        strxfrm_l(key.data(), folded.c_str(), key.size(), GetOrder(order));
    }
    key.resize(size);
    return key;
}

}  // namespace platform
