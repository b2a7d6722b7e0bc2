#pragma once

#include <algorithm>
#include <vector>

#include "vstring.h"

#pragma GCC visibility push(default)

// Makes the implementations that a facade works with, by the name of a database system. Modules
// that bring one register an allocator when they are loaded.
template <class Product>
class VFactory : public VObject {
public:
    // A new implementation, which belongs to the facade that asks; null for other names.
    using Allocator = Product* (*)(const VString& name, Product* facade);

    static void Register(Allocator allocator) { GetAllocators().push_back(allocator); }
    // Takes back one registration.
    static void Deregister(Allocator allocator) {
        auto found = std::ranges::find(GetAllocators(), allocator);
        if (found != GetAllocators().end())
            GetAllocators().erase(found);
    }

    // Asks the allocators in the order in which they were registered.
    static Product* Allocate(const VString& name, Product* facade) {
        // One of them may register others.
        for (size_t i = 0; i < GetAllocators().size(); i++)
            if (Product* made = GetAllocators()[i](name, facade))
                return made;
        return nullptr;
    }

protected:
    // Static objects register allocators and use them to the end.
    static std::vector<Allocator>& GetAllocators() {
        static auto& allocators = *new std::vector<Allocator>;
        return allocators;
    }
};

#pragma GCC visibility pop
