// Member functions as values. A class registers one of its own for an event, a filter or a thread;
// the caller knows nothing of that class.
#pragma once

#include <bit>
#include <cstddef>

#pragma GCC visibility push(default)

class VObject;

template <class Signature>
class VMemberFunction;

// Takes any member function with the signature's result and number of arguments. A pointer
// argument may point to a class derived from the signature's, as event records do:
//
//     bool OrderForm::Moved(VObject* source, VMouseEventData* data);
//
// is a VMemberFunction<bool(VObject*, VEventData*)>.
template <class Result, class... Arguments>
class VMemberFunction<Result(Arguments...)> {
public:
    VMemberFunction() = default;
    VMemberFunction(std::nullptr_t) {}

    template <class Target, class... Actual>
    VMemberFunction(Result (Target::*function)(Actual...)) {
        static_assert(sizeof...(Actual) == sizeof...(Arguments),
                      "This function has other parameters than its callers pass. Handlers of "
                      "events are: bool Name(VObject* source, VEventData* data)");
        if (!function)
            return;
        fWords = std::bit_cast<Words>(function);
        fCall = [](Words words, VObject* target, Arguments... arguments) -> Result {
            auto function = std::bit_cast<Result (Target::*)(Actual...)>(words);
            return (static_cast<Target*>(target)->*function)(static_cast<Actual>(arguments)...);
        };
    }

    explicit operator bool() const { return fCall; }

    // Calls the function on an object of the class that it is a member of.
    Result operator()(VObject* target, Arguments... arguments) const {
        return fCall(fWords, target, arguments...);
    }

    // Whether both are the same function; what it is called on doesn't matter. Virtual functions
    // of unrelated classes can look the same: compare the targets, too, where they are known.
    friend bool operator==(const VMemberFunction& a, const VMemberFunction& b) {
        return a.fWords.function == b.fWords.function;
    }

private:
    // What a pointer to a member function is made of on this platform.
    struct Words {
        void* function = nullptr;  // or the place in the table of virtual functions
        std::ptrdiff_t adjustment = 0;
    };

    Words fWords;
    Result (*fCall)(Words, VObject*, Arguments...) = nullptr;
};

#pragma GCC visibility pop
