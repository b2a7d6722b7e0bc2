// How the texts of items are sorted, and found by a person who types.
#pragma once

#include <compare>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "kernel/sortkey.h"
#include "kernel/text.h"
#include "user/messages/queue.h"
#include "winuser.h"

namespace platform {

// What MakeSortKey gives, as an item keeps it, which takes little room in lists that aren't sorted.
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
    // Letters that come soon after each other, with nothing else in between, are the beginning of
    // one text; the same letter again and again goes on to the next item. Calls find(beginning,
    // goesOn), which chooses an item and tells whether there was one, and may begin with the
    // present one unless it goes on.
    template <class Find>
    void Add(char byte, Find find) {
        if (static_cast<BYTE>(byte) < ' ')
            return;
        const std::string letter = fBytes.Add(byte);
        if (letter.empty())
            return;
        if (!IsGoingOn())
            fLetters.clear();
        fLastTime = GetMessageTime();
        fInterruptions = CurrentQueue().GetInput()->interruptions;
        if (fLetters.empty() && letter == " ")
            return;
        fLetters += letter;
        const std::string all = fLetters;
        if (all.size() > letter.size() && find(all, false))
            return;
        size_t same = 0;
        while (all.compare(same, letter.size(), letter) == 0)
            same += letter.size();
        if (same == all.size())
            find(letter, true);
    }

    // Whether the next letter is still one of the same text.
    bool IsGoingOn() const {
        constexpr DWORD kPatience = 1000;
        return !fLetters.empty() && GetMessageTime() - fLastTime <= kPatience &&
               fInterruptions == CurrentQueue().GetInput()->interruptions;
    }

    // To be called when something else has chosen an item, or the list opens or closes.
    void End() { fLetters.clear(); }

private:
    CharacterBytes fBytes;
    std::string fLetters;
    DWORD fLastTime = 0;
    unsigned fInterruptions = 0;  // when the last one came
};

}  // namespace platform
