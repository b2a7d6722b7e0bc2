// Searching within the rows of a query: its statement runs with more conditions.

#include "vodbc/columninfo.h"
#include "vodbc/parameter.h"
#include "vodbc/query.h"
#include "vsql.h"
#include "vsql/tokenizer.h"

static constexpr const char* kComparisons[] = {"LIKE", "NOT LIKE", "=", "<>", "<", ">", "<=", ">="};

bool VODBCQuery::ParseForSearch(VSQLStatement& statement, const VString& sql) {
    const VString error = statement.Parse(sql);
    return error.GetEmpty() ||
           fErrors.Fail("Only a plain select can be searched, without a union or a limit: " +
                        error);
}

bool VODBCQuery::ResetSearch() {
    Operation operation(this);
    fSearch = "";
    VSQLStatement statement;
    return ParseForSearch(statement, fSQL);
}

// As statements have it: only quotes keep the capitals of a name in some databases. The quotes that
// a reserved word needs shall not.
static VString WriteName(const VString& name, bool quote) {
    const VString plain = VSQLUnquoteName(name);
    if (quote || plain != name)
        return VSQLQuoteName(plain);
    VString word = name;
    word.ToLowercase();
    return VSQLFindReservedWord(word.GetAnsiText()) < 0 ? VSQLNameText(name) : VSQLQuoteName(word);
}

bool VODBCQuery::AddSearchParameter(const VString& column, VDataValue value,
                                    VStmtCondition condition, VStmtCompare compare, bool quote) {
    Operation operation(this);
    // A column that is shown is found in any letter case.
    if (const short index = quote ? -1 : GetColumnIndex(column); index > 0)
        if (const VString expression = GetExpression(index); !expression.GetEmpty())
            return AddCondition(expression, value, condition, compare);
    VString name("");
    const char* separator = "";
    for (const VString& part : column.Parse(".", true, VString::GetDefaultQuoteList(), false)) {
        name += separator + WriteName(part, quote);
        separator = ".";
    }
    return AddCondition(name, value, condition, compare);
}

bool VODBCQuery::AddSearchParameter(short column, VDataValue value, VStmtCondition condition,
                                    VStmtCompare compare, bool) {
    Operation operation(this);
    return AddCondition(GetExpression(column), value, condition, compare);
}

// How conditions can name a column; empty when they can't.
VString VODBCQuery::GetExpression(short column) {
    VSQLStatement statement;
    if (!IsOpen() || column < 1 || column > GetColumnCount() || !ParseForSearch(statement, fSQL))
        return "";
    const VDataColumn& found = fColumns[column];
    return statement.GetExpression(column - 1, found.GetTable(), found.GetName());
}

bool VODBCQuery::AddCondition(const VString& expression, const VDataValue& value,
                              VStmtCondition condition, VStmtCompare compare) {
    if (expression.GetEmpty())
        return false;
    if (!fSearch.GetEmpty())
        fSearch += condition == VStmtCondition::Or ? " OR " : " AND ";
    fSearch += expression;
    // Null is like nothing, not even itself.
    if (value.GetType() == VDataType::Null && compare <= VStmtCompare::NotEqual) {
        const bool isNegated =
            compare == VStmtCompare::NotLike || compare == VStmtCompare::NotEqual;
        fSearch += isNegated ? " IS NOT NULL" : " IS NULL";
        return true;
    }
    fSearch.Concatf(" %s ?", kComparisons[static_cast<int>(compare)]);
    const int number = VSQLCountMarkers(fSQL) + VSQLCountMarkers(fSearch);
    return SetParameter(static_cast<short>(number), value, 0, VQueryParameterType::Input, 0);
}

bool VODBCQuery::DeleteSearchParameters() {
    Operation operation(this);
    for (int i = VSQLCountMarkers(fSearch); i > 0; --i)
        UnbindParameter(static_cast<short>(VSQLCountMarkers(fSQL) + i));
    return ResetSearch();
}

// Writes something else for the tokens for which the function returns a text.
template <class Function>
static VString ReplaceTokens(const VString& sql, Function replacementOf) {
    VString text("");
    unsigned long copied = 0;
    for (SQLTokenizer tokens(sql);
         !tokens.IsAtEnd() && tokens.GetKind() != SQLTokenizer::Kind::Error; tokens.Next()) {
        const VString replacement = replacementOf(tokens.GetToken());
        if (replacement.GetEmpty())
            continue;
        text += sql.Substring(copied, tokens.GetStart() - copied) + replacement;
        copied = tokens.GetEnd();
    }
    return text + sql.Substring(copied);
}

bool VODBCQuery::Search() {
    Operation operation(this);
    Announcement change(*this, static_cast<int>(VDSMoveType::First));
    return change && change.SetDone(SaveEdit() && RunSearch());
}

// The statement is put together anew, where its parameters may get other places. Literals with
// their numbers stand for them meanwhile.
bool VODBCQuery::RunSearch() {
    int number = 0;
    auto numbered = [&](const VString& token) {
        VString literal;
        if (token == "?")
            literal.Sprintf("'\1%d'", ++number);
        return literal;
    };
    VSQLStatement statement;
    if (!ParseForSearch(statement, ReplaceTokens(fSQL, numbered)))
        return false;
    // The rows are to be among those of the statement, whatever the conditions are joined by.
    if (!fSearch.GetEmpty())
        statement.AddWhere("( " + ReplaceTokens(fSearch, numbered) + " )", "AND",
                           statement.HasAlternatives());
    short place = 0;
    const VString sql = ReplaceTokens(statement.Compose(), [&](const VString& token) -> VString {
        if (token[0] != '\'' || token[1] != '\1')
            return {};
        ++place;
        for (VQueryParameter& parameter : fParameters)
            if (parameter.number == token.Substring(2).GetLong())
                parameter.place = place;
        return "?";
    });
    const bool isOpen = Execute(sql);
    for (VQueryParameter& parameter : fParameters)
        parameter.place = parameter.number;
    if (isOpen)
        MoveNext(true, true);
    return isOpen;
}

template <class Column>
bool VODBCQuery::SearchFor(const Column& column, const VDataValue& value, VStmtCondition condition,
                           VStmtCompare compare, bool quote) {
    Operation operation(this);
    const bool isDone =
        ResetSearch() && AddSearchParameter(column, value, condition, compare, quote) && Search();
    DeleteSearchParameters();
    return isDone;
}

bool VODBCQuery::Search(const VString& column, VDataValue value, VStmtCondition condition,
                        VStmtCompare compare, bool quote) {
    return SearchFor(column, value, condition, compare, quote);
}

bool VODBCQuery::Search(short column, VDataValue value, VStmtCondition condition,
                        VStmtCompare compare, bool quote) {
    return SearchFor(column, value, condition, compare, quote);
}

// A number or a date is written in many ways. Unless the person has typed a pattern, the value
// counts and not its text, which some databases can't even compare.
static VStmtCompare ChooseComparison(const VODBCQueryColumnInfo& column, VDataValue& value,
                                     VStmtCompare compare) {
    const bool isByText = compare == VStmtCompare::Like || compare == VStmtCompare::NotLike;
    if (!isByText || column.IsText() || value.GetType() == VDataType::Null ||
        value.GetCHAR().Position('%') != VString::kNotFound ||
        value.GetCHAR().Position('_') != VString::kNotFound)
        return compare;
    column.Convert(value);
    return compare == VStmtCompare::Like ? VStmtCompare::Equal : VStmtCompare::NotEqual;
}

// Looks for the values that were set and not written.
bool VODBCQuery::BuildSearch(VStmtCondition condition, VStmtCompare compare) {
    if (!IsOpen() || !ResetSearch())
        return false;
    for (const auto& [index, newValue] : fEdit->newValues) {
        VODBCQueryColumnInfo* column = fColumnInfo[index];
        VString expression = GetExpression(index);
        VDataValue value = FindValue(*column);
        // A control that was emptied looks for rows that show nothing there.
        if (value.GetType() == VDataType::CHAR && value.GetCHAR().GetEmpty()) {
            if (column->IsText())
                expression = "nullif( " + expression + ", '' )";
            value.Clear();
        }
        const VStmtCompare chosen = ChooseComparison(*column, value, compare);
        // Some databases find patterns in texts only.
        if (chosen <= VStmtCompare::NotLike && !column->IsText())
            expression = "cast( " + expression + " as varchar(100) )";
        if (!AddCondition(expression, value, condition, chosen))
            return false;
    }
    return !fSearch.GetEmpty();
}

bool VODBCQuery::BoundControlSearch(VStmtCondition condition, VStmtCompare compare, bool) {
    Operation operation(this);
    Announcement change(*this, static_cast<int>(VDSMoveType::First));
    if (!change || fEdit->IsOfNewRow())
        return false;
    change.SetDone();
    fTakesSearch = true;
    const bool isWanted = GetRowTargetChanged() && RequestValues(true);
    fTakesSearch = false;
    const bool isFound = isWanted && BuildSearch(condition, compare) && RunSearch();
    const VODBCErrors reason = fErrors;
    DeleteSearchParameters();
    if (!isFound && Open(true, false)) {
        MoveNext(true, true);
        fErrors = reason;
    }
    return isFound;
}
