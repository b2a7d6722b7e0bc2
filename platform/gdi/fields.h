#pragma once

#include <cstddef>
#include <type_traits>
#include <utility>

namespace platform {
namespace fields_details {

struct Anything {
    template <class T>
    operator T() const;
};

template <class Struct, size_t... kFields>
constexpr bool HasFields(std::index_sequence<kFields...>) {
    return requires {
        Struct{(void(kFields), Anything())...};
    };
}

template <class Struct, size_t kMost = 8>
constexpr size_t CountFields() {
    if constexpr (kMost == 0 || HasFields<Struct>(std::make_index_sequence<kMost>()))
        return kMost;
    else
        return CountFields<Struct, kMost - 1>();
}

}  // namespace fields_details

// Calls visit with each field of a plain struct of up to eight, in their order.
template <class Struct, class Visit>
void VisitFields(Struct& object, Visit visit) {
    constexpr size_t kCount = fields_details::CountFields<std::remove_const_t<Struct>>();
    if constexpr (kCount == 1) {
        auto& [a] = object;
        visit(a);
    } else if constexpr (kCount == 2) {
        auto& [a, b] = object;
        visit(a), visit(b);
    } else if constexpr (kCount == 3) {
        auto& [a, b, c] = object;
        visit(a), visit(b), visit(c);
    } else if constexpr (kCount == 4) {
        auto& [a, b, c, d] = object;
        visit(a), visit(b), visit(c), visit(d);
    } else if constexpr (kCount == 5) {
        auto& [a, b, c, d, e] = object;
        visit(a), visit(b), visit(c), visit(d), visit(e);
    } else if constexpr (kCount == 6) {
        auto& [a, b, c, d, e, f] = object;
        visit(a), visit(b), visit(c), visit(d), visit(e), visit(f);
    } else if constexpr (kCount == 7) {
        auto& [a, b, c, d, e, f, g] = object;
        visit(a), visit(b), visit(c), visit(d), visit(e), visit(f), visit(g);
    } else if constexpr (kCount == 8) {
        auto& [a, b, c, d, e, f, g, h] = object;
        visit(a), visit(b), visit(c), visit(d), visit(e), visit(f), visit(g), visit(h);
    }
}

}  // namespace platform
