/*
 * Fills the lists that make up a select statement, changes them and finds things in them. Parse()
 * empties them, lets SQLParser fill them, then asks the connection for the columns of the tables
 * and puts table names in place of correlations. Joins hold indexes into the table list, so
 * Update() has to follow changes to the tables. The connection given to Parse() is kept and used
 * again by Update(), so it has to live that long.
 */
#include <cstring>

#include "vsql.h"
#include "vsql/parser.h"
#include "vsqlconnection.h"

namespace {

// Longer ones stand before those they begin with, because the first match wins: with "<" ahead of
// "<=", "a <= 5" would split into "<" and "= 5". The blank behind a word keeps "in " from matching
// "index".
constexpr const char* kComparisons[] = {
    "not between ", "not like ", "not in ", "between ", "like ", "in ", "is not ", "is ", "==",
    "<=",           ">=",        "<>",      "~=",       "!=",    "<",   ">",       "=",
};

// The comparison at the start of a token, and the tokens behind it as far as it has several words.
VString ComparisonAt(const VString& text, const SQLTokenizer& tokens) {
    // Shifts and arrows are no comparisons.
    const char16_t before = tokens.GetStart() ? text[tokens.GetStart() - 1] : u' ';
    const char16_t after = text[tokens.GetEnd()];
    if ((tokens.Is("<") && (before == '<' || after == '<')) ||
        (tokens.Is(">") && (before == '>' || before == '-' || after == '>')))
        return {};
    for (const char* comparison : kComparisons) {
        const VString found = text.Substring(tokens.GetStart(), std::strlen(comparison));
        if (VString::Compare(found, comparison, false) == 0)
            return found;
    }
    return {};
}

}  // namespace

VString VSQLColumnExpr::GetText() const {
    return fAlias.GetEmpty() ? VString(*this) : *this + " AS " + fAlias;
}

bool VSQLCorrelation::IsSelect() const {
    return name[0] == '(';
}

VString VSQLCorrelation::GetText() const {
    if (IsSelect())
        return name;
    if (!written.GetEmpty())
        return written;
    return owner.GetEmpty() ? VSQLQuoteName(name)
                            : VSQLQuoteName(owner) + "." + VSQLQuoteName(name);
}

// Splits the condition at its first comparison outside parentheses. "salary >= 1000" becomes
// "salary ", ">=" and " 1000", blanks included. If there is none, as in "(a = 1 or b = 2)", or a
// bad token comes first, the whole text stays in left.
VSQLWhereExpr::VSQLWhereExpr(const VString& text, const VString& connector, bool groupBefore)
    : left(text), comparison(""), right(""), connector(connector), groupBefore(groupBefore) {
    int depth = 0;
    for (SQLTokenizer tokens(text); !tokens.IsAtEnd(); tokens.Next()) {
        if (tokens.GetKind() == SQLTokenizer::Kind::Error)
            return;
        depth += tokens.Is("(") - tokens.Is(")");
        const VString found = depth == 0 ? ComparisonAt(text, tokens) : VString();
        if (found.GetEmpty())
            continue;
        left = text.Left(tokens.GetStart());
        comparison = found;
        right = text.Substring(tokens.GetStart() + found.GetLength());
        return;
    }
}

// An empty text gives an empty statement. When the parser fails, the lists keep what was read up
// to there, and the steps with table columns and correlations are left out.
VString VSQLStatement::Parse(const VString& text, VSQLConnection* connection) {
    fConnection = connection;
    fDistinct = false;
    fColumns.ClearAndDestroy();
    fTables.ClearAndDestroy();
    fWheres.ClearAndDestroy();
    fHaves.ClearAndDestroy();
    fJoins.ClearAndDestroy();
    fGroups.ClearAndDestroy();
    fOrders.ClearAndDestroy();
    if (text.GetEmpty())
        return "";

    SQLParser parser(text);
    if (parser.ReadStatement(*this)) {
        ReadTableColumns();
        // Columns, groups and orders get the table names; joins and conditions keep the
        // correlations as they are written.
        for (VSQLColumnExpr* column : fColumns)
            *column = NameTableIn(*column);
        for (VSQLGroupExpr* group : fGroups)
            *group = NameTableIn(*group);
        for (VSQLOrderExpr* order : fOrders)
            order->expression = NameTableIn(order->expression);
    }
    return parser.GetError();
}

// Makes "employee.salary" of "e.salary", unless the statement has the table twice and only "e"
// tells which one is meant.
VString VSQLStatement::NameTableIn(const VString& expression) const {
    SQLTokenizer tokens(expression);
    // Only the start of the expression is looked at. "sum(e.salary)" has no "." behind its first
    // token and comes back unchanged.
    const VString correlation = VSQLUnquoteName(tokens.GetToken());
    tokens.Next();
    if (correlation.GetEmpty() || !tokens.Is("."))
        return expression;

    const VSQLTableExpr* named = nullptr;
    for (const VSQLTableExpr* table : fTables)
        if (table->correlation == correlation)
            named = table;
    if (!named || named->IsSelect())
        return expression;
    for (const VSQLTableExpr* table : fTables)
        if (table != named && table->IsTable(named->owner, named->name))
            return expression;
    const VString owner = named->owner.GetEmpty() ? "" : VSQLNameText(named->owner) + ".";
    // GetStart() is the place of the ".", so ".salary" is what gets added. With the owner "hr" the
    // result is "hr.employee.salary".
    return owner + VSQLNameText(named->name) + expression.Substring(tokens.GetStart());
}

bool VSQLStatement::ParseJoinCond(const VString& text, VVector<VString>& conditions) {
    conditions.ClearAndDestroy();
    return SQLParser(text).ReadJoinConditions(conditions);
}

// --- The select list ---

int VSQLStatement::CountColumns(bool computed) const {
    int count = 0;
    for (const VSQLColumnExpr* column : fColumns)
        count += column->IsComputed() == computed;
    return count;
}

// The index counts just the columns of the wanted sort, since it goes down only when one matches.
// Of a plain "a", a computed column and a plain "c", index 1 with computed false gives "c".
VString VSQLStatement::GetColumn(int index, bool computed) const {
    for (const VSQLColumnExpr* column : fColumns)
        if (column->IsComputed() == computed && index-- == 0)
            return column->GetText();
    return "";
}

// In front of the first "*" an index stands for an entry of the list. From there on only the
// database knows the columns, so the result is built from the table and name given. With "a, b,
// e.*" index 1 is "b", and index 3 is built.
VString VSQLStatement::GetExpression(int index, const VString& table, const VString& name) const {
    int listed = 0;
    while (listed < fColumns.GetCount() && fColumns[listed]->Right(1) != "*")
        listed++;
    if (index < listed)
        return *fColumns[index];
    // Several tables may have the name.
    VString qualifier("");
    int found = 0;
    for (const VSQLTableExpr* each : fTables)
        if (VString::Compare(each->name, table, false) == 0 && found++ == 0)
            qualifier = each->GetText() + ".";
    return (found == 1 ? qualifier : VString("")) + VSQLQuoteName(name);
}

void VSQLStatement::AddColumn(const VString& text) {
    VString alias;
    const VString expression = SQLNormalize(text, &alias);
    fColumns.Append(new VSQLColumnExpr(expression, alias));
}

void VSQLStatement::RemoveColumns(bool computed) {
    // Goes backwards, as RemoveAt() moves the later columns down. It hands the column over, so it
    // is deleted here.
    for (int i = fColumns.GetCount(); i-- > 0;)
        if (fColumns[i]->IsComputed() == computed)
            delete fColumns.RemoveAt(i);
}

// Compares the exact text, so the expression has to be normalized as in AddColumn().
int VSQLStatement::get_column_index(const VString& expression) const {
    for (int i = 0; i < fColumns.GetCount(); i++)
        if (*fColumns[i] == expression)
            return i;
    return -1;
}

// --- Tables and joins ---

void VSQLStatement::AddTable(const VString& owner, const VString& name) {
    const VString itsOwner = VSQLUnquoteName(owner);
    const VString itsName = VSQLUnquoteName(name);
    VString correlation = "";
    // DeleteTables() has put these here, so a table that is deleted and added again gets its
    // correlation back. The last match wins, which is the latest deletion.
    for (const VSQLCorrelation* remembered : fRemembered)
        if (remembered->IsTable(itsOwner, itsName))
            correlation = remembered->correlation;
    for (const VSQLTableExpr* table : fTables)
        if (table->correlation == correlation)
            correlation = "";
    fTables.Append(new VSQLTableExpr(itsOwner, itsName, correlation));
}

void VSQLStatement::DeleteTables() {
    for (const VSQLTableExpr* table : fTables)
        fRemembered.Append(new VSQLCorrelation(table->owner, table->name, table->correlation));
    fTables.ClearAndDestroy();
}

// The text up to the last "." that isn't inside quotes is the owner.
static void SplitName(const VString& text, VString& owner, VString& name) {
    // Of "hr.employee" the first token is the owner and the one behind the "." is the name.
    // Without a "." the only token is the name.
    SQLTokenizer tokens(text);
    owner = "";
    name = VSQLUnquoteName(tokens.GetToken());
    tokens.Next();
    if (!tokens.Is("."))
        return;
    tokens.Next();
    owner = name;
    name = VSQLUnquoteName(tokens.GetToken());
}

int VSQLStatement::get_table_index(const VString& text) const {
    VString owner, name;
    SplitName(text, owner, name);
    for (int i = 0; i < fTables.GetCount(); i++) {
        const VSQLTableExpr& table = *fTables[i];
        if (table.GetText() == text ||
            (table.name == name && (owner.GetEmpty() || table.owner == owner)))
            return i;
    }
    return -1;
}

void VSQLStatement::AddJoin(const VString& left, const VString& right, const VString& joinText) {
    fJoins.Append(new VSQLJoinExpr(left, right, joinText));
}

// The text needs its own "and" or "or" from the second condition on, as ReadJoinConditions()
// stores it.
void VSQLStatement::AddJoinCond(int join, const VString& text) {
    if (VSQLJoinExpr* found = fJoins[join])
        found->conditions.Append(new VString(text));
}

void VSQLStatement::DeleteJoinConds(int join) {
    if (VSQLJoinExpr* found = fJoins[join])
        found->conditions.ClearAndDestroy();
}

void VSQLStatement::ReadTableColumns() {
    if (!fConnection)
        return;
    for (VSQLTableExpr* table : fTables) {
        table->columns.ClearAndDestroy();
        // "1 = 2" is true for no row, so the cursor brings the column names without data. A table
        // that can't be opened is left with an empty list.
        if (table->IsSelect() ||
            !fConnection->OpenCursor("select * from " + table->GetText() + " where 1 = 2"))
            continue;
        VVector<VSQLColumn> columns(true);
        fConnection->BindColumns(columns);
        for (const VSQLColumn* column : columns)
            table->columns.Append(new VString(column->GetName()));
        fConnection->CloseCursor();
    }
}

void VSQLStatement::Update() {
    ReadTableColumns();
    // The joins look up their tables by text again, and a join that has lost one is deleted. Going
    // backwards, a removal doesn't make the loop skip a join.
    for (int i = fJoins.GetCount(); i-- > 0;) {
        VSQLJoinExpr& join = *fJoins[i];
        join.leftTable = get_table_index(join.left);
        join.rightTable = get_table_index(join.right);
        if (join.leftTable < 0 || join.rightTable < 0)
            delete fJoins.RemoveAt(i);
    }
}

// --- Conditions and lists ---

void VSQLStatement::AddWhere(const VString& text, const VString& connector, bool groupBefore) {
    fWheres.Append(new VSQLWhereExpr(text, connector, groupBefore));
}

void VSQLStatement::AddHave(const VString& text, const VString& connector) {
    fHaves.Append(new VSQLHaveExpr(text, connector));
}

// The text goes in as it is, without the SQLNormalize() that AddColumn() does.
void VSQLStatement::AddGroup(const VString& text) {
    fGroups.Append(new VSQLGroupExpr(text));
}

void VSQLStatement::AddOrder(const VString& text, bool ascending) {
    fOrders.Append(new VSQLOrderExpr(text, ascending));
}
