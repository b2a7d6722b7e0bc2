#pragma once

#include <span>

#include "vsql.h"
#include "vsql/tokenizer.h"

// Reads a select statement, clause by clause, into the lists of a VSQLStatement. The first error
// ends the reading.
class SQLParser {
public:
    using Words = std::span<const char* const>;

    explicit SQLParser(const VString& text) : fTokens(text) {}

    bool ReadStatement(VSQLStatement& statement);
    // Up to the next clause; a comma ends them, too, and is left to the caller.
    bool ReadJoinConditions(VVector<VString>& conditions);

    // What is wrong; empty when nothing is.
    const VString& GetError() const { return fError; }

private:
    enum Stop { AtWords = 0, AtComma = 1, AtAndOr = 2 };

    bool Fail(const char* error);
    bool FailAt(const VString& token);
    bool Next();
    bool IsOneOf(Words words) const;
    VString TakeConnector();

    // One item up to a comma, an "and" or "or", or one of the words, as it is written; null after
    // an error.
    VString ReadItem(int stop, Words words);

    bool ReadColumns(VSQLStatement& statement);
    bool ReadTables(VSQLStatement& statement);
    int ReadTable(VSQLStatement& statement);
    bool ReadBy(const char* error);
    template <class Condition>
    bool ReadConditions(VVector<Condition>& conditions, Words words);
    bool ReadGroups(VSQLStatement& statement);
    bool ReadOrders(VSQLStatement& statement);

    SQLTokenizer fTokens;
    VString fError = "";
};

// An expression with single blanks between words and none elsewhere, and with quotes around those
// names only that need them. An alias after "as" goes into its own string.
VString SQLNormalize(const VString& expression, VString* alias = nullptr);
