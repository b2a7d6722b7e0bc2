// An SQL select statement taken apart, so that its lists and conditions can be changed and the text
// be put together again:
//
//     VSQLStatement statement;
//     if (statement.Parse("select name from customer where city = 'Lund'").GetEmpty()) {
//         statement.AddWhere("credit > ?", "AND");
//         query.SetSQL(statement.Compose());
//     }
//
// Expressions are kept as text and never evaluated.
#pragma once

#include "vstring.h"
#include "vvector.h"

class SQLParser;

#pragma GCC visibility push(default)

class VSQLConnection;

class VSQLColumnExpr : public VString {
    VCLASS(VSQLColumnExpr, VString)
public:
    VSQLColumnExpr(const VString& expression, const VString& alias)
        : VString(expression), fAlias(alias) {}
    using VString::operator=;

    // Whether the expression calls a function or computes in parentheses.
    bool IsComputed() const { return Position("(") != kNotFound; }
    const VString& GetAlias() const { return fAlias; }

    // The expression and its alias as they stand in a select list.
    VString GetText() const;

private:
    VString fAlias;
};

// A table under the name by which a statement calls it. Names stand here without quotes; a table
// that is a select in parentheses has its text for a name.
class VSQLCorrelation : public VObject {
    VCLASS(VSQLCorrelation, VObject)
public:
    VSQLCorrelation(const VString& owner, const VString& name, const VString& correlation)
        : owner(owner), name(name), correlation(correlation) {}

    bool IsTable(const VString& itsOwner, const VString& itsName) const {
        return owner == itsOwner && name == itsName;
    }
    bool IsSelect() const;
    // The table as a statement names it, with its owner and with quotes.
    VString GetText() const;

    VString owner;
    VString name;
    VString correlation;
    // The table's name with its owner as the statement has it, if there are capitals: in some
    // databases these only count between quotes.
    VString written;
};

class VSQLTableExpr : public VSQLCorrelation {
    VCLASS(VSQLTableExpr, VSQLCorrelation)
public:
    using VSQLCorrelation::VSQLCorrelation;

    VVector<VString> columns{true};  // their names, when a connection was there to ask
};

// A condition, split at its comparison where it has one outside parentheses. The parts keep the
// blanks that they were written with.
class VSQLWhereExpr : public VObject {
    VCLASS(VSQLWhereExpr, VObject)
public:
    VSQLWhereExpr(const VString& text, const VString& connector, bool groupBefore = false);

    VString left;
    VString comparison;
    VString right;
    VString connector;  // how it joins those before it; empty for the first one
    bool groupBefore;   // whether those before it go into parentheses
};

class VSQLHaveExpr : public VSQLWhereExpr {
    VCLASS(VSQLHaveExpr, VSQLWhereExpr)
public:
    using VSQLWhereExpr::VSQLWhereExpr;
};

class VSQLJoinExpr : public VObject {
    VCLASS(VSQLJoinExpr, VObject)
public:
    VSQLJoinExpr(const VString& left, const VString& right, const VString& text)
        : left(left), right(right), text(text) {}

    VString left;  // the tables' names, with their owners when they have one
    VString right;
    VString text;        // "left outer join"
    int leftTable = -1;  // their places among the tables
    int rightTable = -1;
    VVector<VString> conditions{true};  // or only the columns that are equal: "using (id)"
};

using VSQLGroupExpr = VString;

class VSQLOrderExpr : public VObject {
    VCLASS(VSQLOrderExpr, VObject)
public:
    VSQLOrderExpr(const VString& expression, bool ascending)
        : expression(expression), ascending(ascending) {}

    VString expression;
    bool ascending;
};

class VSQLStatement : public VObject {
    VCLASS(VSQLStatement, VObject)
public:
    VSQLStatement() = default;
    VSQLStatement(const VSQLStatement&) = delete;
    VSQLStatement& operator=(const VSQLStatement&) = delete;

    // Takes a statement apart. The result tells what is wrong with it, and is empty when nothing
    // is; an empty text gives an empty statement. A connection is asked for the columns of the
    // tables, now and by Update.
    VString Parse(const VString& text, VSQLConnection* connection = nullptr);

    // Puts the statement together, one clause to a line. Tables without a name of their own in the
    // statement get one; a statement without columns gets all.
    VString Compose();

    // --- The select list; columns are counted from 0, computed ones apart ---

    int NumColumns() const { return CountColumns(false); }
    int NumComputed() const { return CountColumns(true); }
    // "price AS amount"; empty when there is no such column.
    VString Column(int index) const { return GetColumn(index, false); }
    VString Computed(int index) const { return GetColumn(index, true); }
    // How a condition can name a column of the result, of which the database tells the table and
    // the name. They are needed where a "*" stands for the column.
    VString GetExpression(int index, const VString& table, const VString& name) const;
    void AddColumn(const VString& text);
    void DeleteColumns() { RemoveColumns(false); }
    void DeleteComputed() { RemoveColumns(true); }

    // --- Tables and joins; call Update when they have been changed ---

    // A table that was deleted before comes back under the name that it had in the statement.
    void AddTable(const VString& owner, const VString& name);
    void DeleteTables();
    void AddJoin(const VString& left, const VString& right, const VString& joinText);
    void DeleteJoins() { fJoins.ClearAndDestroy(); }
    void AddJoinCond(int join, const VString& text);
    void DeleteJoinConds(int join);
    // Splits "a.x = b.x and a.y = b.y" into conditions; those after the first begin with their
    // "and" or "or".
    bool ParseJoinCond(const VString& text, VVector<VString>& conditions);

    // --- Conditions and lists ---

    void AddWhere(const VString& text, const VString& connector, bool groupBefore = false);
    void DeleteWheres() { fWheres.ClearAndDestroy(); }
    void AddHave(const VString& text, const VString& connector);
    void DeleteHaves() { fHaves.ClearAndDestroy(); }
    void AddGroup(const VString& text);
    void DeleteGroups() { fGroups.ClearAndDestroy(); }
    void AddOrder(const VString& text, bool ascending = true);
    void DeleteOrders() { fOrders.ClearAndDestroy(); }

    // Finds the joins' tables; joins of tables that aren't there are dropped.
    void Update();

    // --- Single clauses, empty when they have no items ---

    VString build_select() const;
    VString build_from() const;
    VString build_where() const;
    VString build_groupby() const;
    VString build_having() const;
    VString build_orderby() const;

    // The place of a table, named with or without its owner, or of a column's expression; -1 when
    // there is none.
    int get_table_index(const VString& name) const;
    int get_column_index(const VString& expression) const;

    // Whether one of the conditions is an alternative to others, so that a condition that is added
    // must put them into parentheses.
    bool HasAlternatives() const;

private:
    friend class SQLParser;

    int CountColumns(bool computed) const;
    VString GetColumn(int index, bool computed) const;
    void RemoveColumns(bool computed);

    void ReadTableColumns();
    VString NameTableIn(const VString& expression) const;
    void NameTables();
    VString substitute_correlation_names(const VString& text) const;

    bool fDistinct = false;
    VVector<VSQLColumnExpr> fColumns{true};
    VVector<VSQLTableExpr> fTables{true};
    VVector<VSQLWhereExpr> fWheres{true};
    VVector<VSQLHaveExpr> fHaves{true};
    VVector<VSQLJoinExpr> fJoins{true};
    VVector<VSQLGroupExpr> fGroups{true};
    VVector<VSQLOrderExpr> fOrders{true};
    VVector<VSQLCorrelation> fRemembered{true};  // the names of deleted tables
    VSQLConnection* fConnection = nullptr;
};

// The place of a word, in lower case, among the words that SQL keeps for itself; -1 for others.
int VSQLFindReservedWord(const char* word);

// A name with double quotes around it, and those inside doubled; or only where it needs them.
VString VSQLQuoteName(const VString& name);
VString VSQLNameText(const VString& name);

// The name inside double quotes; any other text as it is.
VString VSQLUnquoteName(const VString& name);

// How many parameters ("?") the text takes. Literals, quoted names and comments have none.
int VSQLCountMarkers(const VString& text);

#pragma GCC visibility pop
