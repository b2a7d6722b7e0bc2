/*
 * Takes a select apart in one pass over the tokens. The clause readers share a single tokenizer,
 * and each leaves it at the token where the next one starts. ReadItem() cuts out the pieces by
 * counting parentheses and looking for stop words, and the clause readers turn them into objects
 * that belong to the statement's lists. SQLNormalize() brings expressions into one form and works
 * on a tokenizer of its own.
 */
#include "vsql/parser.h"

#include <algorithm>

using Kind = SQLTokenizer::Kind;

namespace {

// The words that end an item, by what is being read.
constexpr const char* kAfterColumns[] = {"from"};
// A table or a join condition ends at any of these. "==" is among them because it joins two tables
// without the word "join".
constexpr const char* kInTables[] = {
    "cross", "natural", "key",   "inner", "outer", "left",  "right",  "full",
    "join",  "on",      "using", "==",    "where", "group", "having", "order"};
// The join words aren't here, so ReadTables() goes on at "left" or "join" and collects them as the
// text of the join.
constexpr const char* kAfterTables[] = {"where", "group", "having", "order"};
constexpr const char* kAfterWhere[] = {"group", "having", "order"};
constexpr const char* kAfterGroups[] = {"having", "order"};
constexpr const char* kAfterHaving[] = {"order"};
// These end any clause. With conditions that are added here the statement would find rows that it
// hasn't found without them.
constexpr const char* kAfterAll[] = {"union", "except", "intersect", "limit"};

bool IsWordLike(Kind kind) {
    return kind != Kind::Operator;
}

// In some databases only quotes keep them.
bool HasCapitals(const VString& text) {
    VString small = text;
    small.ToLowercase();
    return small != text;
}

}  // namespace

bool SQLParser::Fail(const char* error) {
    fError = error;
    return false;
}

bool SQLParser::FailAt(const VString& token) {
    fError = "Expecting a comma but found'" + token + "'";
    return false;
}

bool SQLParser::Next() {
    return fTokens.Next() || Fail(fTokens.GetError());
}

bool SQLParser::IsOneOf(Words words) const {
    // There are functions of these names, too.
    if (fTokens.IsCall() && (fTokens.Is("left") || fTokens.Is("right")))
        return false;
    auto isNext = [&](const char* word) { return fTokens.Is(word); };
    // A "union" or "limit" ends the item whatever the list is. Behind the tables no clause takes
    // it, so ReadStatement() stops there with "Expecting end-of-string".
    return std::ranges::any_of(words, isNext) || std::ranges::any_of(kAfterAll, isNext);
}

// An item can end only where no parenthesis is open. In "count(a, b), c" the first comma is at
// depth 1 and is kept; the second is at depth 0, so "count(a, b)" comes back and the tokenizer
// stays at that comma.
VString SQLParser::ReadItem(int stop, Words words) {
    VString item;
    for (int depth = 0;;) {
        if (fTokens.GetKind() == Kind::Error) {
            Fail(fTokens.GetError());
            return {};
        }
        if (fTokens.IsAtEnd()) {
            if (depth == 0 && !item.GetNull())
                return item;
            Fail("End-of-string encountered");
            return {};
        }

        // The first token is taken without a look at the stop words. That lets a join condition
        // begin with "using", although the word is in kInTables.
        if (depth == 0 && !item.GetNull()) {
            const bool ends = ((stop & AtComma) && fTokens.Is(",")) ||
                              ((stop & AtAndOr) && (fTokens.Is("and") || fTokens.Is("or"))) ||
                              IsOneOf(words);
            if (ends)
                return item;
        }
        depth += fTokens.Is("(") - fTokens.Is(")");
        if (depth < 0) {
            Fail("Misplaced or mismatched parentheses");
            return {};
        }

        // Line ends, comments and runs of blanks all become one blank here. ReadOrders() needs
        // that to find " desc".
        if (fTokens.FollowsBlank() && !item.GetNull())
            item += ' ';
        item += fTokens.GetToken();
        fTokens.Next();
    }
}

bool SQLParser::ReadStatement(VSQLStatement& statement) {
    if (fTokens.GetKind() == Kind::Error)
        return Fail("No tokens");
    if (!fTokens.Is("select"))
        return Fail("SELECT not found");
    if (!fTokens.Next())
        return Fail("No tokens");
    statement.fDistinct = fTokens.Is("distinct");
    if ((statement.fDistinct || fTokens.Is("all")) && !Next())
        return false;

    if (!ReadColumns(statement) || !ReadTables(statement))
        return false;
    if (fTokens.Is("where") && !(Next() && ReadConditions(statement.fWheres, kAfterWhere)))
        return false;
    if (fTokens.Is("group") && !(Next() && ReadGroups(statement)))
        return false;
    if (fTokens.Is("having") && !(Next() && ReadConditions(statement.fHaves, kAfterHaving)))
        return false;
    if (fTokens.Is("order") && !(Next() && ReadOrders(statement)))
        return false;
    return fTokens.IsAtEnd() || Fail("Expecting end-of-string");
}

bool SQLParser::ReadColumns(VSQLStatement& statement) {
    for (;;) {
        const VString item = ReadItem(AtComma, kAfterColumns);
        if (item.GetNull())
            return false;
        VString alias;
        const VString expression = SQLNormalize(item, &alias);
        statement.fColumns.Append(new VSQLColumnExpr(expression, alias));
        if (fTokens.IsAtEnd())
            return Fail("End-of-string encountered");
        const bool isLast = fTokens.Is("from");
        // Only the words of kAfterAll get here, as in "select a union".
        if (!isLast && !fTokens.Is(","))
            return FailAt(fTokens.GetToken());
        if (!Next())
            return false;
        if (isLast)
            return true;
    }
}

bool SQLParser::ReadTables(VSQLStatement& statement) {
    int left = -1;
    VString joinText;
    for (;;) {
        const int table = ReadTable(statement);
        if (table < 0)
            return false;
        // With "dept d left outer join emp e" the first round reads table 0 and collects "left
        // outer join"; the second reads table 1 and joins 0 with 1. After a comma the text is
        // null, so no join is made.
        if (!joinText.GetNull()) {
            auto* join = new VSQLJoinExpr(statement.fTables[left]->GetText(),
                                          statement.fTables[table]->GetText(), joinText);
            join->leftTable = left;
            join->rightTable = table;
            statement.fJoins.Append(join);
        }
        left = table;
        joinText.Clear();

        const bool hasConditions = fTokens.Is("on");
        if (hasConditions || fTokens.Is("using")) {
            if (statement.fJoins.GetCount() == 0)
                return Fail("'ON' encountered but no tables have been joined");
            auto* join = statement.fJoins[statement.fJoins.GetCount() - 1];
            // "on" is skipped, but "using" stays as the first token of the condition, so the text
            // tells the two apart.
            if ((hasConditions && !Next()) || !ReadJoinConditions(join->conditions))
                return false;
        }
        if (fTokens.IsAtEnd() || IsOneOf(kAfterTables))
            return true;
        if (fTokens.Is(",")) {
            if (!Next())
                return false;
            continue;
        }

        // "left outer join" and its like; "==" joins by itself.
        for (bool isWhole = false; !isWhole;) {
            if (fTokens.IsAtEnd())
                return Fail("End-of-string encountered");
            isWhole = fTokens.Is("join") || fTokens.Is("==");
            if (!joinText.GetNull())
                joinText += ' ';
            joinText += fTokens.GetToken();
            if (!Next())
                return false;
        }
    }
}

// "owner.name as correlation", or a select in parentheses in place of the name.
int SQLParser::ReadTable(VSQLStatement& statement) {
    const VString item = ReadItem(AtComma, kInTables);
    if (item.GetNull())
        return -1;

    // The item gets a tokenizer of its own, so fTokens stays at the token behind the table.
    SQLTokenizer tokens(item);
    VString owner = "";
    VString name;
    VString written;
    if (tokens.Is("(")) {
        int depth = 0;
        // ReadItem() returns balanced items only, so the depth gets back to 0 before the item
        // ends. The name then holds the whole select with both parentheses.
        do {
            depth += tokens.Is("(") - tokens.Is(")");
            name = item.Left(tokens.GetEnd());
            tokens.Next();
        } while (depth > 0);
    } else {
        name = VSQLUnquoteName(tokens.GetToken());
        written = item.Left(tokens.GetEnd());
        tokens.Next();
        if (tokens.Is(".")) {
            tokens.Next();
            owner = name;
            name = VSQLUnquoteName(tokens.GetToken());
            written = item.Left(tokens.GetEnd());
            tokens.Next();
        }
    }
    if (tokens.Is("as"))
        tokens.Next();
    const VString correlation = VSQLUnquoteName(tokens.GetToken());
    tokens.Next();
    if (!tokens.IsAtEnd()) {
        FailAt(tokens.GetToken());
        return -1;
    }

    // The same table with the same correlation is listed once. In "emp e join dept d on e.d =
    // d.id, emp e join job j" the second "emp e" gives index 0 again, so the second join goes from
    // 0 to 2.
    for (int i = 0; i < statement.fTables.GetCount(); i++) {
        const VSQLTableExpr& table = *statement.fTables[i];
        if (table.IsTable(owner, name) && table.correlation == correlation)
            return i;
    }
    auto* table = new VSQLTableExpr(owner, name, correlation);
    if (HasCapitals(written))
        table->written = written;
    return statement.fTables.Append(table);
}

VString SQLParser::TakeConnector() {
    if (!fTokens.Is("and") && !fTokens.Is("or"))
        return "";
    const VString connector = fTokens.GetToken();
    fTokens.Next();
    return connector;
}

bool SQLParser::ReadJoinConditions(VVector<VString>& conditions) {
    for (;;) {
        const VString connector = conditions.GetCount() ? TakeConnector() : VString("");
        const VString condition = ReadItem(AtComma | AtAndOr, kInTables);
        // This replaces the message that ReadItem() has left.
        if (condition.GetNull())
            return Fail("Join condition expected following 'ON'");
        // The connector becomes part of the text: "a.x = b.x and a.y = b.y" gives "a.x = b.x" and
        // "and a.y = b.y".
        conditions.Append(
            new VString(connector.GetEmpty() ? condition : connector + " " + condition));
        if (!fTokens.Is("and") && !fTokens.Is("or"))
            return true;
    }
}

// Unlike in a join, the connector is kept apart from the condition. "a = 1 or (b = 2 and c = 3)"
// gives two conditions, the second with "or", because the "and" is inside parentheses.
template <class Condition>
bool SQLParser::ReadConditions(VVector<Condition>& conditions, Words words) {
    for (;;) {
        const VString connector = conditions.GetCount() ? TakeConnector() : VString("");
        const VString text = ReadItem(AtAndOr, words);
        if (text.GetNull())
            return false;
        conditions.Append(new Condition(text, connector));
        // Otherwise ReadItem() has stopped at an "and" or "or", which TakeConnector() picks up in
        // the next round.
        if (fTokens.IsAtEnd() || IsOneOf(words))
            return true;
    }
}

bool SQLParser::ReadBy(const char* error) {
    return fTokens.Is("by") ? Next() : Fail(error);
}

bool SQLParser::ReadGroups(VSQLStatement& statement) {
    if (!ReadBy("'by' expected after 'group'"))
        return false;
    for (;;) {
        const VString item = ReadItem(AtComma, kAfterGroups);
        if (item.GetNull())
            return false;
        statement.fGroups.Append(new VSQLGroupExpr(SQLNormalize(item)));
        if (!fTokens.Is(","))
            return true;
        if (!Next())
            return false;
    }
}

bool SQLParser::ReadOrders(VSQLStatement& statement) {
    if (!ReadBy("'by' expected after 'order'"))
        return false;
    // Counts the columns in front of the first "*". With "a, b, t.*, c" it is 2, so "order by 2"
    // becomes "b" and "order by 4" stays a number.
    int numbered = 0;
    while (numbered < statement.fColumns.GetCount() &&
           statement.fColumns[numbered]->Right(1) != "*")
        numbered++;
    for (;;) {
        VString item = ReadItem(AtComma, {});
        if (item.GetNull())
            return false;
        auto ends = [&](const char* word, unsigned long length) {
            return item.GetLength() > length &&
                   VString::Compare(item.Right(length), word, false) == 0;
        };
        const bool descending = ends(" desc", 5);
        if (descending || ends(" asc", 4))
            item.Chop(descending ? -5 : -4);

        // A number stands for a column; behind a "*" only the database knows for which.
        bool isNumber;
        const unsigned long column = item.GetULong(&isNumber);
        if (isNumber && column >= 1 && column <= (unsigned long)numbered)
            item = *statement.fColumns[column - 1];
        else
            item = SQLNormalize(item);
        statement.fOrders.Append(new VSQLOrderExpr(item, !descending));
        if (!fTokens.Is(","))
            return true;
        if (!Next())
            return false;
    }
}

VString SQLNormalize(const VString& expression, VString* alias) {
    VString normal;
    VString last;
    auto lastKind = Kind::Operator;
    int depth = 0;
    for (SQLTokenizer tokens(expression); !tokens.IsAtEnd(); tokens.Next()) {
        // "as" counts outside parentheses only: "cast(x as int) as n" gives the alias "n" and
        // keeps the first "as". The alias is the rest of the text, stripped but not normalized.
        if (alias && depth == 0 && !normal.GetNull() && tokens.Is("as")) {
            *alias = expression.Substring(tokens.GetEnd()).Strip();
            return normal;
        }
        depth += tokens.Is("(") - tokens.Is(")");
        // Two signs that would begin a comment stay apart, too.
        const bool apart = tokens.FollowsBlank() &&
                           ((IsWordLike(lastKind) && IsWordLike(tokens.GetKind())) ||
                            (last == "-" && tokens.Is("-")) || (last == "/" && tokens.Is("*")));
        // So "a + b" becomes "a+b", "is  null" becomes "is null" and "1 - - 2" becomes "1- -2".
        if (apart)
            normal += ' ';
        last = tokens.GetToken();
        lastKind = tokens.GetKind();
        const bool mayDropQuotes = lastKind == Kind::QuotedName && !HasCapitals(last);
        normal += mayDropQuotes ? VSQLNameText(VSQLUnquoteName(last)) : last;
    }
    return normal;
}
