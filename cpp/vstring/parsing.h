// How texts are split into items, for all kinds of strings.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "varray.h"

// What VString::Parse is told, and one thing in which the kinds of strings differ.
struct ParseRules {
    const char* delimiters;
    bool skipEmpty;
    const char* quotes;
    bool stripQuotes;
    unsigned long start;
    unsigned long last;
    bool escapes;
    bool keepEmptyEnd = true;  // whether nothing but quotes at the end of the text is an item
};

// Without a value: an empty field between delimiters.
using ParsedItem = std::optional<std::string>;

std::vector<ParsedItem> ParseItems(const char* text, unsigned long size, const ParseRules& rules);

template <class String>
VArray<String> MakeStrings(const std::vector<ParsedItem>& items) {
    VArray<String> strings;
    strings.SetCount(static_cast<int>(items.size()));
    int index = 0;
    for (const ParsedItem& item : items) {
        if (item)
            strings[index].CreateAnsi(item->c_str());
        ++index;
    }
    return strings;
}
