// Searching within the rows of a query: its statement runs with more conditions.

#include "vodbc/columninfo.h"
#include "vodbc/parameter.h"
#include "vodbcquery.h"
#include "vsql.h"

static constexpr const char* kComparisons[] = {"LIKE", "NOT LIKE", "=", "<>", "<", ">", "<=", ">="};

bool VODBCQuery::ResetSearch() {
    Operation operation(this);
    fSearch = "";
    return VSQLStatement().Parse(fSQL).GetEmpty();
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
    const VString name = GetOpened() ? GetColumn(column).GetName() : VString();
    return !name.GetEmpty() &&
           AddSearchParameter(VSQLQuoteName(name), value, condition, compare, quote);
}

bool VODBCQuery::DeleteSearchParameters() {
    Operation operation(this);
    for (int i = VSQLCountMarkers(fSearch); i > 0; --i)
        UnbindParameter(static_cast<short>(VSQLCountMarkers(fSQL) + i));
    return ResetSearch();
}

bool VODBCQuery::Search() {
    Operation operation(this);
    VSQLStatement statement;
    if (!statement.Parse(fSQL).GetEmpty())
        return false;
    const int added = VSQLCountMarkers(fSearch);
    if (added) {
        // The rows are to be among those of the statement, so the new conditions belong together.
        const int before = VSQLCountMarkers(statement.build_select()) +
                           VSQLCountMarkers(statement.build_from()) +
                           VSQLCountMarkers(statement.build_where());
        const int own = VSQLCountMarkers(fSQL);
        for (VQueryParameter& parameter : fParameters)
            if (parameter.number > before)
                parameter.place += parameter.number > own ? before - own : added;
        statement.AddWhere(added == 1 ? fSearch : "( " + fSearch + " )", "AND",
                           statement.HasAlternatives());
    }
    const bool isOpen = Execute(statement.Compose());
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
    if (!GetOpened() || !ResetSearch())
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
