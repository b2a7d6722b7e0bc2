#include "odbc/sqltext.h"

#include <algorithm>
#include <strings.h>

namespace platform::odbc {
namespace {

enum class Kind { End, Word, Name, Text, Number, Marker, Symbol };

struct Token {
    // Whether it is a certain word, in any letter case, or symbol.
    bool Is(std::string_view wanted) const {
        return (kind == Kind::Word || kind == Kind::Symbol) && text.size() == wanted.size() &&
               strncasecmp(text.data(), wanted.data(), wanted.size()) == 0;
    }
    template <size_t count>
    bool IsOneOf(const std::string_view (&words)[count]) const {
        return std::any_of(words, words + count, [this](auto word) { return Is(word); });
    }
    const char* End() const { return text.data() + text.size(); }

    Kind kind;
    std::string_view text;
    int depth;  // how many parentheses are open around it
};

bool IsWordCharacter(char c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_' ||
           c == '$' || c < 0;
}

// The length of what a quote opens; a doubled one doesn't close it.
size_t QuotedLength(std::string_view sql) {
    char close = sql[0] == '[' ? ']' : sql[0];
    for (size_t i = 1; i < sql.size(); ++i) {
        if (sql[i] != close)
            continue;
        if (close == ']' || i + 1 == sql.size() || sql[i + 1] != close)
            return i + 1;
        ++i;
    }
    return sql.size();
}

// The length of a text of PostgreSQL's in which backslashes escape characters, E'it\'s'; 0 for any
// other.
size_t EscapedLength(std::string_view sql) {
    if (!sql.starts_with("E'") && !sql.starts_with("e'"))
        return 0;
    for (size_t i = 2; i < sql.size(); ++i) {
        if (sql[i] == '\'' && !sql.substr(i + 1).starts_with('\''))
            return i + 1;
        i += sql[i] == '\\' || sql[i] == '\'';
    }
    return sql.size();
}

size_t BlankLength(std::string_view sql) {
    if (sql.starts_with("--"))
        return std::min(sql.find('\n'), sql.size());
    if (sql.starts_with("/*"))
        return std::min(sql.find("*/", 2), sql.size() - 2) + 2;
    return sql[0] == ' ' || (sql[0] >= '\t' && sql[0] <= '\r');
}

size_t WordLength(std::string_view sql) {
    return std::find_if_not(sql.begin(), sql.end(), IsWordCharacter) - sql.begin();
}

// The tokens of a statement, with one at its end.
std::vector<Token> Tokenize(std::string_view sql) {
    std::vector<Token> tokens;
    int depth = 0;
    while (!sql.empty()) {
        char c = sql[0];
        size_t length = BlankLength(sql);
        if (length) {
            sql.remove_prefix(length);
            continue;
        }
        Kind kind = Kind::Symbol;
        length = 1;
        if (size_t escaped = EscapedLength(sql)) {
            kind = Kind::Text;
            length = escaped;
        } else if (c == '\'' || c == '"' || c == '`' || c == '[') {
            kind = c == '\'' ? Kind::Text : Kind::Name;
            length = QuotedLength(sql);
        } else if (c == '?') {
            kind = Kind::Marker;
            length = 1 + WordLength(sql.substr(1));
        } else if (IsWordCharacter(c)) {
            kind = c >= '0' && c <= '9' ? Kind::Number : Kind::Word;
            length = WordLength(sql);
        } else if (c == ')') {
            --depth;
        }
        tokens.push_back({kind, sql.substr(0, length), depth});
        if (c == '(')
            ++depth;
        sql.remove_prefix(length);
    }
    tokens.push_back({Kind::End, sql, 0});
    return tokens;
}

std::string Unquoted(const Token& token) {
    std::string name(token.text);
    if (token.kind != Kind::Name)
        return name;
    char quote = name[0];
    name = name.substr(1, name.size() - 2);
    if (quote != '[')
        for (size_t i = 0; (i = name.find(quote, i)) != name.npos; ++i)
            name.erase(i, 1);
    return name;
}

bool IsName(const Token& token) {
    return token.kind == Kind::Word || token.kind == Kind::Name;
}

// Steps over a table's name, which may be qualified; null when there is none.
const Token* SkipTable(const Token* token) {
    if (!IsName(*token))
        return nullptr;
    if (!token[1].Is("."))
        return token + 1;
    return IsName(token[2]) ? token + 3 : nullptr;
}

std::string_view Between(const Token* first, const Token* end) {
    return first == end ? std::string_view()
                        : std::string_view(first->text.data(), end[-1].End() - first->text.data());
}

// The end of a statement without a last semicolon and "for update", which the database doesn't
// know.
const Token* EndOf(const std::vector<Token>& tokens) {
    const Token* end = &tokens.back();
    while (end != tokens.data() && end[-1].Is(";"))
        --end;
    for (const Token* token = tokens.data(); token + 1 < end; ++token)
        if (token->depth == 0 && token->Is("for") && token[1].Is("update"))
            return token;
    return end;
}

// Collects what is called there; false when there is a subquery, whose columns can't be told from
// the table's own.
bool FindFunctions(const Token* token, const Token* end, std::vector<std::string>& functions) {
    for (; token != end; ++token) {
        if (token->Is("select"))
            return false;
        if (IsName(*token) && token[1].Is("("))
            functions.push_back(Unquoted(*token));
    }
    return true;
}

const Token* FindWord(const Token* first, const Token* end, std::string_view word) {
    return std::find_if(first, end,
                        [&](const Token& token) { return token.depth == 0 && token.Is(word); });
}

// Whether nothing in the list has a name of its own, which the order could mean.
bool ListsColumns(const Token* token, const Token* end) {
    for (; token != end; ++token)
        if (IsName(*token) ? IsName(token[1]) && token + 1 != end
                           : !token->Is(".") && !token->Is(",") && !token->Is("*"))
            return false;
    return true;
}

}  // namespace

SqlText::SqlText(std::string_view sql, bool hasBraces) {
    static constexpr std::string_view kBraced[] = {"d", "t", "ts", "fn", "oj"};

    std::vector<Token> tokens = Tokenize(sql);
    const Token* first = tokens.data();
    const Token* end = EndOf(tokens);
    readsTables = first->Is("select") && FindWord(first, end, "from") != end;
    if (end - first > 4 && end[-4].Is("where") && end[-3].Is("current") && end[-2].Is("of")) {
        cursor = Unquoted(end[-1]);
        end -= 4;
        deletes = first->Is("delete");
        if (const Token* after = SkipTable(first + 1 + deletes))
            table = Unquoted(after[-1]);
    }

    int braces = 0;
    const char* copied = sql.data();
    for (const Token* token = first; token != end; ++token) {
        text.append(copied, token->text.data());
        copied = token->End();
        if (token->kind == Kind::Marker) {
            text += "?" + std::to_string(++parameters);
        } else if (hasBraces && token->Is("{") && token[1].IsOneOf(kBraced)) {
            ++braces;
            copied = (++token)->End();
        } else if (braces && token->Is("}")) {
            --braces;
        } else {
            text += token->text;
        }
    }
}

std::optional<TableSelect> FindTableSelect(std::string_view sql) {
    static constexpr std::string_view kRest[] = {"where", "order", "limit"};
    static constexpr std::string_view kOther[] = {
        "cross", "except",  "full", "group", "having", "indexed", "inner", "intersect", "join",
        "left",  "natural", "not",  "on",    "outer",  "right",   "union", "using",     "window"};

    std::vector<Token> tokens = Tokenize(sql);
    const Token* first = tokens.data();
    const Token* end = &tokens.back();
    if (!first->Is("select") || first[1].Is("distinct"))
        return {};
    const Token* from = FindWord(first, end, "from");
    if (from == end)
        return {};
    const Token* afterTable = SkipTable(from + 1);
    if (!afterTable)
        return {};

    const Token* alias = afterTable - 1;
    const Token* rest = afterTable;
    if (rest->Is("as"))
        alias = ++rest;
    else if (IsName(*rest) && !rest->IsOneOf(kRest) && !rest->IsOneOf(kOther))
        alias = rest;
    if (alias == rest)
        ++rest;
    if (rest != end && !rest->IsOneOf(kRest))
        return {};
    if (std::any_of(rest, end, [](const Token& token) {
            return token.depth == 0 && token.IsOneOf(kOther) && !token.Is("not");
        }))
        return {};

    const Token* order = FindWord(rest, end, "order");
    TableSelect select;
    if (!FindFunctions(first + 1, from, select.functions) ||
        !FindFunctions(order, end, select.functions))
        return {};
    select.hasPlainList =
        ListsColumns(first + 1, from) &&
        std::none_of(order, FindWord(order, end, "limit"),
                     [](const Token& token) { return token.kind == Kind::Number; });
    select.list = Between(first, from);
    select.source = Between(from + 1, rest);
    select.alias = alias->text;
    select.rest = Between(rest, end);
    select.schema = afterTable - from > 2 ? Unquoted(from[1]) : "";
    select.table = Unquoted(afterTable[-1]);
    return select;
}

bool CallsFunctions(std::string_view sql) {
    std::vector<Token> tokens = Tokenize(sql);
    const Token* first = tokens.data();
    const Token* end = &tokens.back();
    const Token* from = FindWord(first, end, "from");
    std::vector<std::string> functions;
    if (!first->Is("select"))
        return false;
    if (from == end)
        return !FindFunctions(first + 1, end, functions) || !functions.empty();
    const Token* afterTable = SkipTable(from + 1);
    return afterTable && afterTable->Is("(");
}

std::string TakeMarkerNumbers(std::string_view sql, std::vector<size_t>& parameters) {
    parameters.clear();
    std::string text;
    const char* copied = sql.data();
    for (const Token& token : Tokenize(sql)) {
        if (token.kind != Kind::Marker)
            continue;
        text.append(copied, token.text.data() + 1);
        copied = token.End();
        parameters.push_back(std::stoul(std::string(token.text.substr(1))) - 1);
    }
    return text.append(copied, sql.data() + sql.size());
}

std::string_view FirstWord(std::string_view sql) {
    Token first = Tokenize(sql)[0];
    return first.text;
}

std::string Quoted(std::string_view name) {
    std::string quoted = "\"";
    for (char c : name)
        quoted.append(c == '"' ? 2 : 1, c);
    return quoted + '"';
}

}  // namespace platform::odbc
