// Searching within the rows of a query: its statement runs with more conditions.

#include "vodbc/columninfo.h"
#include "vodbc/parameter.h"
#include "vodbcquery.h"
#include "vsql.h"
#include "vsql/tokenizer.h"

static constexpr const char* kComparisons[] = {"LIKE", "NOT LIKE", "=", "<>", "<", ">", "<=", ">="};

bool VODBCQuery::ResetSearch() {
    Operation operation(this);
    fSearch = "";
    const VString error = VSQLStatement().Parse(fSQL);
    return error.GetEmpty() || fErrors.Fail(error);
}

bool VODBCQuery::AddSearchParameter(const VString& column, VDataValue value,
                                    VStmtCondition condition, VStmtCompare compare, bool quote) {
    Operation operation(this);
    if (column.GetEmpty())
        return false;
    if (!fSearch.GetEmpty())
        fSearch += condition == VStmtCondition::Or ? " OR " : " AND ";
    const char* separator = "";
    for (const VString& part : column.Parse(".", true, VString::GetDefaultQuoteList(), false)) {
        const VString name = VSQLUnquoteName(part);
        fSearch += separator + (quote ? VSQLQuoteName(name) : VSQLNameText(name));
        separator = ".";
    }
    fSearch.Concatf(" %s ?", kComparisons[static_cast<int>(compare)]);
    const int number = VSQLCountMarkers(fSQL) + VSQLCountMarkers(fSearch);
    return SetParameter(static_cast<short>(number), value, 0, VQueryParameterType::Input, 0);
}

bool VODBCQuery::AddSearchParameter(short column, VDataValue value, VStmtCondition condition,
                                    VStmtCompare compare, bool quote) {
    const VString name = IsOpen() ? GetColumn(column).GetName() : VString();
    return !name.GetEmpty() &&
           AddSearchParameter(VSQLQuoteName(name), value, condition, compare, quote);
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

// The statement is put together anew, where its parameters may get other places. Literals with
// their numbers stand for them meanwhile.
bool VODBCQuery::Search() {
    Operation operation(this);
    int number = 0;
    auto numbered = [&](const VString& token) {
        VString literal;
        if (token == "?")
            literal.Sprintf("'\1%d'", ++number);
        return literal;
    };
    VSQLStatement statement;
    const VString error = statement.Parse(ReplaceTokens(fSQL, numbered));
    if (!error.GetEmpty())
        return fErrors.Fail(error);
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

bool VODBCQuery::Search(const VString& column, VDataValue value, VStmtCondition condition,
                        VStmtCompare compare, bool quote) {
    Operation operation(this);
    const bool isDone =
        ResetSearch() && AddSearchParameter(column, value, condition, compare, quote) && Search();
    DeleteSearchParameters();
    return isDone;
}

bool VODBCQuery::Search(short column, VDataValue value, VStmtCondition condition,
                        VStmtCompare compare, bool quote) {
    Operation operation(this);
    const VString name = GetColumn(column).GetName();
    return !name.GetEmpty() && Search(VSQLQuoteName(name), value, condition, compare, quote);
}

// Looks for the values that were set and not written.
bool VODBCQuery::BuildSearch(VStmtCondition condition, VStmtCompare compare, bool quote) {
    if (!IsOpen() || !ResetSearch())
        return false;
    for (const VODBCQueryColumnInfo* column : fColumnInfo)
        if (column->isChanged &&
            !AddSearchParameter(column->GetIndex(), column->newValue, condition, compare, quote))
            return false;
    return true;
}

bool VODBCQuery::BoundControlSearch(VStmtCondition condition, VStmtCompare compare, bool quote) {
    Operation operation(this);
    if (fEditMode == VDSEditMode::Adding)
        return false;
    const bool isWanted = GetRowTargetChanged();
    if (isWanted)
        RequestValues(true);
    const bool isFound = isWanted && BuildSearch(condition, compare, quote) && Search();
    DeleteSearchParameters();
    if (!isFound && Open(true, false))
        MoveNext(true, true);
    return isFound;
}
