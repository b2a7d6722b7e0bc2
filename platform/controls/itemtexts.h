// How the texts of items are sorted, and found by a person who types.
#pragma once

#include <compare>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "winnls.h"
#include "winuser.h"

namespace platform {

// What a text is sorted by in a language, regardless of letter case.
std::string MakeSortKey(std::string_view text, LCID order = GetSystemDefaultLCID());

// Such a key as an item keeps it, which takes little room in lists that aren't sorted.
class SortKey {
public:
    SortKey() = default;
    SortKey(std::string key) : fKey(std::make_unique<std::string>(std::move(key))) {}

    bool IsEmpty() const { return !fKey; }
    std::strong_ordering operator<=>(const SortKey& other) const { return Get() <=> other.Get(); }

private:
    std::string_view Get() const { return fKey ? *fKey : std::string_view(); }

    std::unique_ptr<std::string> fKey;
};

// The letters that a person types to find an item.
class TypedLetters {
public:
    // Letters that come soon after each other are the beginning of one text; the same letter again
    // and again goes on to the next item. Calls find(beginning, goesOn), which chooses an item and
    // tells whether there was one, and may begin with the present one unless it goes on.
    template <class Find>
    void Add(char letter, Find find) {
        if (static_cast<BYTE>(letter) < ' ')
            return;
        if (!IsGoingOn())
            fLetters.clear();
        fLastTime = GetMessageTime();
        if (fLetters.empty() && letter == ' ')
            return;
        fLetters += letter;
        const std::string all = fLetters;
        if (all.size() > 1 && find(all, false))
            return;
        if (all.find_first_not_of(letter) == std::string::npos)
            find(all.substr(0, 1), true);
    }

    // Whether the next letter is still one of the same text.
    bool IsGoingOn() const {
        constexpr DWORD kPatience = 1000;
        return !fLetters.empty() && GetMessageTime() - fLastTime <= kPatience;
    }

private:
    std::string fLetters;
    DWORD fLastTime = 0;
};

}  // namespace platform
