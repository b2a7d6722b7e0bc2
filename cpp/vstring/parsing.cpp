#include "vstring/parsing.h"

#include "vstring.h"
#include "vstring/characters.h"

namespace {

struct Quotes {
    char16_t opening = 0;
    char16_t closing = 0;  // 0 for no quotes
};

class Parser {
public:
    Parser(const char* text, const char* end, const ParseRules& rules)
        : fRules(rules),
          fDelimiters(rules.delimiters ? rules.delimiters : VString::GetDefaultDelimiterList()),
          fNext(text), fEnd(end) {}

    std::vector<ParsedItem> Run() {
        while (fNext < fEnd) {
            fCharacter = fNext;
            const char16_t code = NextCode(fNext);
            if (fQuotes.closing)
                ReadInQuotes(code);
            else
                Read(code);
            fPrevious = code;
        }
        if (fItem && (!fItem->empty() || fRules.keepEmptyEnd))
            fItems.push_back(fItem);
        return std::move(fItems);
    }

private:
    void ReadInQuotes(char16_t code) {
        const char* next = fNext;
        if (fRules.escapes && code == '\\' && next < fEnd && CanBeEscaped(NextCode(next))) {
            fCharacter = std::exchange(fNext, next);
            return Take();
        }
        const bool isEnd = code == fQuotes.closing;
        if (isEnd)
            fQuotes = {};
        if (!isEnd || !fRules.stripQuotes)
            Take();
    }

    void Read(char16_t code) {
        const bool isDelimiter = Contains(fDelimiters, code);
        // Within an item, quotes come first, but not after a backslash.
        if (fItem ? fPrevious != '\\' : !isDelimiter)
            fQuotes = FindQuotes(code);
        if (fQuotes.closing) {
            if (!fItem)
                fItem.emplace();
            if (!fRules.stripQuotes)
                Take();
        } else if (!isDelimiter) {
            Take();
        } else if (fItem || !fRules.skipEmpty) {
            fItems.push_back(std::exchange(fItem, std::nullopt));
        }
    }

    void Take() {
        if (!fItem)
            fItem.emplace();
        fItem->append(fCharacter, fNext);
    }

    bool CanBeEscaped(char16_t code) const {
        return code == '\\' || code == fQuotes.opening || code == fQuotes.closing;
    }

    Quotes FindQuotes(char16_t opening) const {
        for (const char* pairs = fRules.quotes; pairs && *pairs;) {
            Quotes quotes{NextCode(pairs)};
            if (!*pairs)
                break;
            quotes.closing = NextCode(pairs);
            if (quotes.opening == opening)
                return quotes;
        }
        return {};
    }

    static bool Contains(const char* list, char16_t code) {
        while (*list)
            if (NextCode(list) == code)
                return true;
        return false;
    }

    const ParseRules& fRules;
    const char* const fDelimiters;
    const char* fNext;
    const char* const fEnd;
    const char* fCharacter = nullptr;  // the one that was read last
    char16_t fPrevious = 0;            // the one before it
    Quotes fQuotes;                    // that the parser is in
    ParsedItem fItem;                  // that was begun
    std::vector<ParsedItem> fItems;
};

}  // namespace

std::vector<ParsedItem> ParseItems(const char* text, unsigned long size, const ParseRules& rules) {
    const char* end = text + OffsetOfCharacter(text, size, rules.last);
    if (end < text + size)
        end += SizeOfCharacter(end);
    return Parser(text + OffsetOfCharacter(text, size, rules.start), end, rules).Run();
}

VArray<VString> VString::Parse(const char* delimiters, bool skipEmpty, const char* quotes,
                               bool stripQuotes, unsigned long start, unsigned long last,
                               bool escapes) const {
    const Text text = GetText(VStringType::Ansi);
    const ParseRules rules{delimiters, skipEmpty, quotes, stripQuotes, start, last, escapes};
    return MakeStrings<VString>(ParseItems(text.data, text.size, rules));
}
