#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <utility>

#include "vevent.h"
#include "winbase.h"

namespace {

// The compiler knows the names already: here, the function's own name ends in "ClickEvent]".
template <VBuiltInEvent event>
constexpr const char* FunctionName() {
    return __PRETTY_FUNCTION__;
}

template <int event>
constexpr std::string_view NameOf() {
    std::string_view function = FunctionName<VBuiltInEvent(event)>();
    function.remove_prefix(function.rfind(':') + 1);
    function.remove_suffix(1);
    return function;
}

// It also knows how many there are: the next number has no name.
template <int count = 0>
constexpr int CountEvents() {
    if constexpr (NameOf<count>().ends_with("Event"))
        return CountEvents<count + 1>();
    return count;
}

constexpr int kBuiltInEvents = CountEvents();

template <int... events>
auto MakeNames(std::integer_sequence<int, events...>) {
    return new std::array<std::string, kBuiltInEvents>{std::string(NameOf<events>())...};
}

const std::array<std::string, kBuiltInEvents>& GetNames() {
    static const auto& names = *MakeNames(std::make_integer_sequence<int, kBuiltInEvents>());
    return names;
}

// Only the letters A to Z have two cases here.
char Folded(char c) {
    return c >= 'A' && c <= 'Z' ? c + ('a' - 'A') : c;
}

bool IsSameName(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, Folded, Folded);
}

}  // namespace

VEventID VEventGenerator::EventID(const char* name) {
    const auto& names = GetNames();
    auto found = std::ranges::find_if(
        names, [name](std::string_view builtIn) { return IsSameName(builtIn, name); });
    return found == names.end() ? ::AddAtom(name) : found - names.begin();
}

const char* VEventGeneratorSpy::EventName(VEventID id, const char* defaultName) {
    if (id >= 0 && id < kBuiltInEvents)
        return GetNames()[id].c_str();
    thread_local char name[256];
    return ::GetAtomName(static_cast<ATOM>(id), name, sizeof name) ? name : defaultName;
}
