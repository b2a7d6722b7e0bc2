#pragma once

#include "vstring.h"

// Goes through the words, names, literals and operators of an SQL text. Blanks and comments stand
// between them, and a semicolon may stand at the end.
class SQLTokenizer {
public:
    enum class Kind { End, Word, Number, QuotedName, Literal, Operator, Error };

    // Reads the first token.
    explicit SQLTokenizer(const VString& text) : fText(text) { Next(); }

    // Reads the next one; false at an error.
    bool Next();

    Kind GetKind() const { return fKind; }
    bool IsAtEnd() const { return fKind == Kind::End; }
    // The token as it is written.
    const VString& GetToken() const { return fToken; }
    bool Is(const char* word) const { return VString::Compare(fToken, word, false) == 0; }

    // Whether "(" comes next.
    bool IsCall() const { return SQLTokenizer(*this).NextIs("("); }

    // Whether something separates the token from the one before it.
    bool FollowsBlank() const { return fFollowsBlank; }
    // Where the token starts, and where the next one is looked for.
    unsigned long GetStart() const { return fStart; }
    unsigned long GetEnd() const { return fNext; }

    // What is wrong, when it is an error.
    const char* GetError() const { return fError; }

private:
    bool NextIs(const char* word) { return Next() && Is(word); }
    char16_t At(unsigned long index) const { return fText.GetCharacter(index); }
    void SkipBlanks();
    Kind Read();
    Kind ReadQuoted(char16_t quote);
    Kind Fail(const char* error);

    const VString fText;
    unsigned long fStart = 0;
    unsigned long fNext = 0;
    VString fToken;
    Kind fKind = Kind::End;
    bool fFollowsBlank = false;
    const char* fError = "";
};

// Characters that names are made of. Those beyond ASCII count as letters.
bool SQLIsNameStart(char16_t code);
bool SQLIsNamePart(char16_t code);
