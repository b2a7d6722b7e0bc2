/*
 * Cuts an SQL text into tokens, one for each Next(), which skips blanks and comments and then lets
 * Read() choose the kind by the first character. fNext is the reading position that all steps move
 * on. A copy of a tokenizer goes on by itself, which is how IsCall() looks ahead.
 */
#include "vsql/tokenizer.h"

#include <cstring>

static bool IsDigit(char16_t code) {
    return code >= '0' && code <= '9';
}

bool SQLIsNameStart(char16_t code) {
    // The bit turns "A" (0x41) into "a" (0x61), while "[" becomes "{", which is behind "z".
    const char16_t lower = code | 0x20;
    return (lower >= 'a' && lower <= 'z') || code == '_' || code >= 0x80;
}

bool SQLIsNamePart(char16_t code) {
    return SQLIsNameStart(code) || IsDigit(code) || code == '@' || code == '$' || code == '#';
}

void SQLTokenizer::SkipBlanks() {
    for (;; fNext++) {
        const char16_t code = At(fNext);
        if (code == '-' && At(fNext + 1) == '-') {
            const unsigned long end = fText.Position(u'\n', fNext);
            fNext = end == VString::kNotFound ? fText.GetLength() - 1 : end;
        } else if (code == '/' && At(fNext + 1) == '*') {
            const unsigned long end = fText.Position("*/", fNext + 2);
            fNext = end == VString::kNotFound ? fText.GetLength() - 1 : end + 1;
        } else if (!code || !std::strchr(" \t\r\n", code < 0x80 ? code : 'x')) {
            // The end of the text is tested by itself, because strchr() would find the 0 behind
            // its list, too.
            return;
        }
    }
}

bool SQLTokenizer::Next() {
    const unsigned long end = fNext;
    SkipBlanks();
    fFollowsBlank = fNext > end;
    fStart = fNext;
    fKind = Read();
    fToken = fKind == Kind::End ? VString() : fText.Substring(fStart, fNext - fStart);
    return fKind != Kind::Error;
}

SQLTokenizer::Kind SQLTokenizer::Read() {
    const char16_t first = At(fNext++);
    if (!first) {
        // Stays at the end, so Next() can be called there again.
        fNext--;
        return Kind::End;
    }
    if (first == ';') {
        SkipBlanks();
        return At(fNext) ? Fail("Invalid character encountered") : Kind::End;
    }
    if (first == '"' || first == '\'')
        return ReadQuoted(first);

    if (SQLIsNameStart(first) || first == ':') {
        while (SQLIsNamePart(At(fNext)))
            fNext++;
        return Kind::Word;
    }

    auto skipDigits = [&] {
        while (IsDigit(At(fNext)))
            fNext++;
    };
    if (IsDigit(first)) {
        skipDigits();
        if (At(fNext) == '.') {
            fNext++;
            skipDigits();
        }
        if ((At(fNext) | 0x20) == 'e') {
            const bool hasSign = At(fNext + 1) == '+' || At(fNext + 1) == '-';
            // An "e" belongs to the number only if digits follow: "2e-3" is one token, but "2em"
            // is "2" and "em".
            if (IsDigit(At(fNext + 1 + hasSign))) {
                fNext += 1 + hasSign;
                skipDigits();
            }
        }
        return Kind::Number;
    }

    // Pairs go first, or "<=" would be two tokens. "<<" isn't among them and comes as two "<",
    // which ComparisonAt() expects.
    for (const char* pair : {"<=", ">=", "~=", "<>", "!=", "||", "=="})
        if (first == char16_t(pair[0]) && At(fNext) == char16_t(pair[1])) {
            fNext++;
            return Kind::Operator;
        }
    if (first < 0x80 && std::strchr("+-*/%&|~().=<>,?", first))
        return Kind::Operator;
    return Fail("Invalid character encountered");
}

SQLTokenizer::Kind SQLTokenizer::ReadQuoted(char16_t quote) {
    for (;; fNext++) {
        if (!At(fNext))
            return Fail("Unmatched quote");
        if (At(fNext) != quote)
            continue;
        // A doubled quote belongs to the text.
        if (At(++fNext) != quote)
            return quote == '"' ? Kind::QuotedName : Kind::Literal;
    }
}

SQLTokenizer::Kind SQLTokenizer::Fail(const char* error) {
    fError = error;
    return Kind::Error;
}
