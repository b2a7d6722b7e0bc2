#include <vector>

#include "vsql.h"
#include "vsql/tokenizer.h"

using Kind = SQLTokenizer::Kind;

// --- What the statement calls its tables ---

// A made-up name has letters and digits only, so that it needs no quotes.
static VString PlainName(const VString& name) {
    VString plain("");
    for (unsigned long i = 0; i < name.GetLength(); i++)
        if (SQLIsNamePart(name[i]) && VString("_@$#").Position(name[i]) == VString::kNotFound)
            plain += name[i];
    return VSQLNameText(plain) == plain ? plain : "c" + plain;
}

void VSQLStatement::NameTables() {
    auto isTaken = [&](const VString& name, bool isNumbered) {
        for (const VSQLTableExpr* table : fTables)
            if (table->correlation == name || (isNumbered && table->name == name))
                return true;
        return false;
    };
    for (VSQLTableExpr* table : fTables) {
        if (!table->correlation.GetEmpty() || table->IsSelect())
            continue;
        const VString name = PlainName(table->name);
        VString numbered = name;
        for (int number = 2; isTaken(numbered, number > 2); number++)
            (numbered = name).Concatf("%d", number);
        table->correlation = numbered;
    }
}

// --- The tables' names in expressions ---

namespace {

struct Token {
    Kind kind;
    VString text;  // names without their quotes
    unsigned long start, end;

    bool IsName() const { return kind == Kind::Word || kind == Kind::QuotedName; }
    bool Is(const char* word) const { return VString::Compare(text, word, false) == 0; }
};

std::vector<Token> TokensOf(const VString& text) {
    std::vector<Token> list;
    for (SQLTokenizer tokens(text); !tokens.IsAtEnd(); tokens.Next()) {
        if (tokens.GetKind() == Kind::Error)
            break;
        list.push_back({tokens.GetKind(), VSQLUnquoteName(tokens.GetToken()), tokens.GetStart(),
                        tokens.GetEnd()});
    }
    list.push_back({Kind::End, "", text.GetLength(), text.GetLength()});
    return list;
}

// How many tokens from a place on name the table: "table" or "owner . table".
size_t LengthOfName(const std::vector<Token>& tokens, size_t at, const VSQLTableExpr& table) {
    auto isName = [&](size_t place, const VString& name) {
        return place < tokens.size() && tokens[place].IsName() && tokens[place].text == name;
    };
    if (at > 0 && tokens[at - 1].Is("."))
        return 0;
    if (table.owner.GetEmpty())
        return isName(at, table.name);
    return isName(at, table.owner) && tokens[at + 1].Is(".") && isName(at + 2, table.name) ? 3 : 0;
}

// Whether a select in parentheses around the place has the table in its own from clause: then its
// columns are that one's.
bool IsHidden(const std::vector<Token>& tokens, size_t place, const VSQLTableExpr& table) {
    int depth = 0;
    for (size_t open = place; open-- > 0;) {
        depth += tokens[open].Is(")") - tokens[open].Is("(");
        if (depth >= 0 || !tokens[open].Is("(") || !tokens[open + 1].Is("select"))
            continue;
        depth = 0;
        int inner = 0;
        for (size_t i = open + 1; inner >= 0 && i + 1 < tokens.size(); i++) {
            inner += tokens[i].Is("(") - tokens[i].Is(")");
            const bool startsTable =
                tokens[i].Is("from") || tokens[i].Is("join") || tokens[i].Is(",");
            const size_t length = startsTable ? LengthOfName(tokens, i + 1, table) : 0;
            if (length && !tokens[i + 1 + length].Is("."))
                return true;
        }
    }
    return false;
}

}  // namespace

VString VSQLStatement::substitute_correlation_names(const VString& text) const {
    const std::vector<Token> tokens = TokensOf(text);
    VString result("");
    unsigned long copied = 0;
    for (size_t i = 0; i + 1 < tokens.size(); i++)
        for (const VSQLTableExpr* table : fTables) {
            const size_t length = LengthOfName(tokens, i, *table);
            if (!length || !tokens[i + length].Is(".") || IsHidden(tokens, i, *table))
                continue;
            result += text.Substring(copied, tokens[i].start - copied);
            result += VSQLNameText(table->correlation);
            copied = tokens[i + length - 1].end;
            const Token& column = tokens[i + length + 1];
            for (const VString* known : table->columns)
                if (column.kind == Kind::Word && column.text == *known) {
                    result += "." + VSQLQuoteName(*known);
                    copied = column.end;
                }
            break;
        }
    return result + text.Substring(copied);
}

// --- The clauses ---

VString VSQLStatement::Compose() {
    if (fColumns.GetCount() == 0)
        fColumns.Append(new VSQLColumnExpr("*", ""));
    NameTables();
    VString text("");
    for (const VString& clause : {build_select(), build_from(), build_where(), build_groupby(),
                                  build_having(), build_orderby()})
        if (!clause.GetEmpty())
            text += clause + "\r\n";
    return text;
}

VString VSQLStatement::build_select() const {
    VString text = fDistinct ? "SELECT DISTINCT" : "SELECT ";
    const char* separator = " ";
    for (const VSQLColumnExpr* column : fColumns) {
        text += separator;
        text += VSQLColumnExpr(substitute_correlation_names(*column), column->GetAlias()).GetText();
        separator = ", ";
    }
    return text;
}

VString VSQLStatement::build_from() const {
    auto nameOf = [&](int table) {
        const VSQLTableExpr& found = *fTables[table];
        return found.correlation.GetEmpty()
                   ? found.GetText()
                   : found.GetText() + " " + VSQLNameText(found.correlation);
    };
    // Tables that are joined to each other, in one text.
    struct Chain {
        std::vector<int> tables;
        VString text;
    };
    std::vector<Chain> chains;
    auto chainOf = [&](int table) -> Chain* {
        for (Chain& chain : chains)
            for (int each : chain.tables)
                if (each == table)
                    return &chain;
        return nullptr;
    };

    for (const VSQLJoinExpr* join : fJoins) {
        if (join->leftTable < 0 || join->rightTable < 0)
            continue;
        Chain* chain = chainOf(join->leftTable);
        if (!chain)
            chain = &chains.emplace_back(Chain{{join->leftTable}, nameOf(join->leftTable)});
        chain->tables.push_back(join->rightTable);
        chain->text += " " + join->text + " " + nameOf(join->rightTable);
        const VString* first = join->conditions[0];
        const char* separator = first && SQLTokenizer(*first).Is("using") ? " " : " ON ";
        for (const VString* condition : join->conditions) {
            chain->text += separator + substitute_correlation_names(*condition);
            separator = " ";
        }
    }

    VString text("");
    auto add = [&](const VString& tables) { text += (text.GetEmpty() ? "FROM " : ", ") + tables; };
    for (int i = 0; i < fTables.GetCount(); i++)
        if (!chainOf(i))
            add(nameOf(i));
    for (const Chain& chain : chains)
        add(chain.text);
    return text;
}

VString VSQLStatement::build_where() const {
    VString text("");
    for (const VSQLWhereExpr* condition : fWheres) {
        if (!text.GetEmpty()) {
            if (condition->groupBefore)
                text = "( " + text + " ) ";
            text += " " + (condition->connector.GetEmpty() ? "AND" : condition->connector) + " ";
        }
        text += substitute_correlation_names(condition->left) + " " + condition->comparison +
                substitute_correlation_names(condition->right);
    }
    return text.GetEmpty() ? text : "WHERE " + text;
}

VString VSQLStatement::build_groupby() const {
    VString text("");
    for (const VSQLGroupExpr* group : fGroups)
        text += (text.GetEmpty() ? "GROUP BY " : ", ") + substitute_correlation_names(*group);
    return text;
}

VString VSQLStatement::build_having() const {
    VString text("");
    for (const VSQLHaveExpr* condition : fHaves) {
        text += (text.GetEmpty() ? "HAVING " : " " + condition->connector) + " ";
        text += substitute_correlation_names(condition->left) + " " + condition->comparison + " " +
                substitute_correlation_names(condition->right);
    }
    return text;
}

VString VSQLStatement::build_orderby() const {
    VString text("");
    for (const VSQLOrderExpr* order : fOrders) {
        text += text.GetEmpty() ? "ORDER BY " : ", ";
        // Computed columns are named by their number.
        const int column = get_column_index(order->expression);
        if (column >= 0 && fColumns[column]->IsComputed())
            text.Concatf("%d", column + 1);
        else
            text += substitute_correlation_names(order->expression);
        if (!order->ascending)
            text += " DESC";
    }
    return text;
}

bool VSQLStatement::HasAlternatives() const {
    for (const VSQLWhereExpr* condition : fWheres)
        if (VString::Compare(condition->connector, "or", false) == 0)
            return true;
    return false;
}
