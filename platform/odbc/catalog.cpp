#include <algorithm>
#include <cctype>
#include <tuple>

#include "kernel/text.h"
#include "odbc/calls.h"
#include "odbc/server/manager.h"
#include "odbc/statement.h"

using namespace platform;
using namespace platform::odbc;

namespace {

constexpr char kName[] = "varchar(128)";
constexpr char kText[] = "varchar(254)";
constexpr char kShort[] = "smallint";
constexpr char kLong[] = "integer";

// All databases of a connection with their tables. Programs bind qualifiers and owners without a
// length, so they are empty rather than null. The parameters are the patterns for qualifier, owner
// and table.
constexpr char kTables[] = R"(
    (select iif(schema = 'main', '', schema) qualifier, '' owner, name, schema,
            case when name like 'sqlite\_%' escape '\' or type = 'shadow' then 'SYSTEM TABLE'
                 when type = 'view' then 'VIEW'
                 when schema = 'temp' then 'LOCAL TEMPORARY'
                 else 'TABLE' end type
     from pragma_table_list
     where qualifier like ?1 escape '\' and owner like ?2 escape '\' and name like ?3 escape '\') t
)";

// What a program passes as a pattern; null stands for any text.
std::string Pattern(const UCHAR* text, SWORD length) {
    return text ? Utf8FromAnsi(TextOf(text, length)) : "%";
}

// A name that is no pattern.
std::string Exactly(const UCHAR* text, SWORD length) {
    if (!text)
        return "%";
    std::string pattern;
    for (char c : Utf8FromAnsi(TextOf(text, length))) {
        if (c == '%' || c == '_' || c == '\\')
            pattern += '\\';
        pattern += c;
    }
    return pattern;
}

// A list such as "'TABLE', 'VIEW'" as ",TABLE,VIEW,"; empty for any types.
std::string TypeList(const UCHAR* text, SWORD length) {
    std::string list = TextOf(text, length);
    std::erase_if(list, [](char c) { return c == '\''; });
    std::transform(list.begin(), list.end(), list.begin(), toupper);
    std::string types = ",";
    for (char c : list)
        if (c != ' ' || !types.ends_with(','))
            types += c;
    return list.empty() || list == "%" ? "" : types + ",";
}

using Call = decltype(Listing::call);

// What the system's driver manager takes for an argument.
class Name {
public:
    Name(const UCHAR* text, SWORD length)
        : fIsThere(text), fText(WideFromAnsi(TextOf(text, length))) {}
    auto Get() const {
        return std::make_tuple(fIsThere ? fText.c_str() : nullptr,
                               static_cast<short>(fText.size()));
    }

private:
    bool fIsThere;
    std::u16string fText;
};
template <class Value>
struct Number {
    auto Get() const { return std::make_tuple(value); }
    Value value;
};

// The same list on a server.
template <class Function, class... Arguments>
Call Ask(Function Manager::*function, const Arguments&... arguments) {
    return [=](const Manager& manager, void* statement) {
        return std::apply(manager.*function,
                          std::tuple_cat(std::make_tuple(statement), arguments.Get()...));
    };
}

RETCODE Open(HSTMT statement, const std::string& sql, const std::vector<std::string>& parameters,
             std::vector<Column> columns, const Call& call,
             const char* name = __builtin_FUNCTION()) {
    return odbc::Call<Statement>(
        statement,
        [&](Statement& statement) {
            return statement.OpenList({sql, parameters, call}, std::move(columns));
        },
        name);
}

// A list of what a file never has.
RETCODE OpenEmpty(HSTMT statement, std::vector<Column> columns, const Call& call,
                  const char* name = __builtin_FUNCTION()) {
    return Open(statement, "select null where false", {}, std::move(columns), call, name);
}

}  // namespace

RETCODE SQLTables(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                  const UCHAR* owner, SWORD ownerLength, const UCHAR* table, SWORD tableLength,
                  const UCHAR* types, SWORD typesLength) {
    return Open(statement,
                std::string("select qualifier, owner, name, type, null from") + kTables +
                    "where ?4 = '' or instr(?4, ',' || type || ',') order by type, qualifier, name",
                {Pattern(qualifier, qualifierLength), Pattern(owner, ownerLength),
                 Pattern(table, tableLength), TypeList(types, typesLength)},
                {{"TABLE_QUALIFIER", kName},
                 {"TABLE_OWNER", kName},
                 {"TABLE_NAME", kName},
                 {"TABLE_TYPE", kName},
                 {"REMARKS", kText}},
                Ask(&Manager::Tables, Name(qualifier, qualifierLength), Name(owner, ownerLength),
                    Name(table, tableLength), Name(types, typesLength)));
}

RETCODE SQLColumns(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                   const UCHAR* owner, SWORD ownerLength, const UCHAR* table, SWORD tableLength,
                   const UCHAR* column, SWORD columnLength) {
    // The numbers are those of SQLColAttributes.
    return Open(
        statement,
        std::string("select qualifier, owner, t.name, c.name, odbc_attribute(c.type, 2), "
                    "iif(c.type = '', 'text', c.type), odbc_attribute(c.type, 4), "
                    "odbc_attribute(c.type, 3), odbc_attribute(c.type, 5), "
                    "iif(odbc_attribute(c.type, 2) in (-7, -6, -5, 2, 3, 4, 5, 8), 10, null), "
                    "not c.\"notnull\", null from") +
            kTables +
            "join pragma_table_xinfo(t.name, t.schema) c "
            "where c.hidden <> 1 and c.name like ?4 escape '\\' "
            "order by qualifier, t.name, c.cid",
        {Pattern(qualifier, qualifierLength), Pattern(owner, ownerLength),
         Pattern(table, tableLength), Pattern(column, columnLength)},
        {{"TABLE_QUALIFIER", kName},
         {"TABLE_OWNER", kName},
         {"TABLE_NAME", kName},
         {"COLUMN_NAME", kName},
         {"DATA_TYPE", kShort},
         {"TYPE_NAME", kName},
         {"PRECISION", kLong},
         {"LENGTH", kLong},
         {"SCALE", kShort},
         {"RADIX", kShort},
         {"NULLABLE", kShort},
         {"REMARKS", kText}},
        Ask(&Manager::Columns, Name(qualifier, qualifierLength), Name(owner, ownerLength),
            Name(table, tableLength), Name(column, columnLength)));
}

RETCODE SQLPrimaryKeys(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                       const UCHAR* owner, SWORD ownerLength, const UCHAR* table,
                       SWORD tableLength) {
    return Open(statement,
                std::string("select qualifier, owner, t.name, c.name, c.pk, null from") + kTables +
                    "join pragma_table_info(t.name, t.schema) c where c.pk > 0 "
                    "order by qualifier, t.name, c.pk",
                {Exactly(qualifier, qualifierLength), Exactly(owner, ownerLength),
                 Exactly(table, tableLength)},
                {{"TABLE_QUALIFIER", kName},
                 {"TABLE_OWNER", kName},
                 {"TABLE_NAME", kName},
                 {"COLUMN_NAME", kName},
                 {"KEY_SEQ", kShort},
                 {"PK_NAME", kName}},
                Ask(&Manager::PrimaryKeys, Name(qualifier, qualifierLength),
                    Name(owner, ownerLength), Name(table, tableLength)));
}

RETCODE SQLForeignKeys(HSTMT statement, const UCHAR* primaryQualifier, SWORD primaryQualifierLength,
                       const UCHAR* primaryOwner, SWORD primaryOwnerLength,
                       const UCHAR* primaryTable, SWORD primaryTableLength,
                       const UCHAR* foreignQualifier, SWORD foreignQualifierLength,
                       const UCHAR* foreignOwner, SWORD foreignOwnerLength,
                       const UCHAR* foreignTable, SWORD foreignTableLength) {
    // A key that names no columns refers to the primary key. Both tables are in the same database.
    constexpr char kRule[] = "case %s when 'CASCADE' then 0 when 'SET NULL' then 2 else 1 end";
    auto rule = [&](const char* column) {
        char text[100];
        return std::string(text, std::snprintf(text, sizeof text, kRule, column));
    };
    return Open(
        statement,
        "select qualifier, owner, k.\"table\", coalesce(k.\"to\", (select name from "
        "pragma_table_info(k.\"table\", t.schema) where pk = k.seq + 1)), "
        "qualifier, owner, t.name, k.\"from\", k.seq + 1, " +
            rule("on_update") + ", " + rule("on_delete") + ", null, null from" + kTables +
            "join pragma_foreign_key_list(t.name, t.schema) k "
            "where k.\"table\" like ?4 escape '\\' order by 1, 3, 5, 7, k.id, k.seq",
        {Exactly(foreignQualifier, foreignQualifierLength),
         Exactly(foreignOwner, foreignOwnerLength), Exactly(foreignTable, foreignTableLength),
         Exactly(primaryTable, primaryTableLength)},
        {{"PKTABLE_QUALIFIER", kName},
         {"PKTABLE_OWNER", kName},
         {"PKTABLE_NAME", kName},
         {"PKCOLUMN_NAME", kName},
         {"FKTABLE_QUALIFIER", kName},
         {"FKTABLE_OWNER", kName},
         {"FKTABLE_NAME", kName},
         {"FKCOLUMN_NAME", kName},
         {"KEY_SEQ", kShort},
         {"UPDATE_RULE", kShort},
         {"DELETE_RULE", kShort},
         {"FK_NAME", kName},
         {"PK_NAME", kName}},
        Ask(&Manager::ForeignKeys, Name(primaryQualifier, primaryQualifierLength),
            Name(primaryOwner, primaryOwnerLength), Name(primaryTable, primaryTableLength),
            Name(foreignQualifier, foreignQualifierLength), Name(foreignOwner, foreignOwnerLength),
            Name(foreignTable, foreignTableLength)));
}

RETCODE SQLStatistics(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                      const UCHAR* owner, SWORD ownerLength, const UCHAR* table, SWORD tableLength,
                      UWORD unique, UWORD accuracy) {
    // The first row is for the table itself, whose size nobody has counted.
    return Open(
        statement,
        std::string("with t as materialized (select * from") + kTables + ") " +
            "select qualifier, owner, name, null, null, null, 0, null, null, null, null, "
            "null, null from t union all "
            "select qualifier, owner, t.name, not i.\"unique\", '', i.name, 3, c.seqno + 1, "
            "c.name, iif(c.\"desc\", 'D', 'A'), null, null, null "
            "from t join pragma_index_list(t.name, t.schema) i "
            "join pragma_index_xinfo(i.name, t.schema) c "
            "where c.key and (i.\"unique\" or ?4 <> '0') order by 4, 7, 6, 8",
        {Exactly(qualifier, qualifierLength), Exactly(owner, ownerLength),
         Exactly(table, tableLength), std::to_string(unique)},
        {{"TABLE_QUALIFIER", kName},
         {"TABLE_OWNER", kName},
         {"TABLE_NAME", kName},
         {"NON_UNIQUE", kShort},
         {"INDEX_QUALIFIER", kName},
         {"INDEX_NAME", kName},
         {"TYPE", kShort},
         {"SEQ_IN_INDEX", kShort},
         {"COLUMN_NAME", kName},
         {"COLLATION", "char(1)"},
         {"CARDINALITY", kLong},
         {"PAGES", kLong},
         {"FILTER_CONDITION", kText}},
        Ask(&Manager::Statistics, Name(qualifier, qualifierLength), Name(owner, ownerLength),
            Name(table, tableLength), Number<uint16_t>{unique}, Number<uint16_t>{accuracy}));
}

RETCODE SQLGetTypeInfo(HSTMT statement, SWORD type) {
    return Open(statement,
                R"(with types(name, quote, params, scale) as (values
                       ('bit', null, null, null), ('tinyint', null, null, 0),
                       ('bigint', null, null, 0), ('blob', 'x''', null, null),
                       ('varbinary(8000)', 'x''', 'max length', null), ('text', '''', null, null),
                       ('char(8000)', '''', 'length', null),
                       ('decimal', null, 'precision,scale', 15), ('integer', null, null, 0),
                       ('smallint', null, null, 0), ('double', null, null, null),
                       ('date', '''', null, null), ('time', '''', null, null),
                       ('timestamp', '''', null, null), ('varchar(8000)', '''', 'max length', null))
                   select replace(name, '(8000)', ''), odbc_attribute(name, 2),
                          odbc_attribute(name, 4), quote, substr(quote, -1), params, 1,
                          quote = '''', 3, iif(quote is null, 0, null), 0, 0, null,
                          iif(scale is null, null, 0), scale
                   from types where ?1 = '0' or odbc_attribute(name, 2) = cast(?1 as integer)
                   order by 2)",
                {std::to_string(type)},
                {{"TYPE_NAME", kName},
                 {"DATA_TYPE", kShort},
                 {"PRECISION", kLong},
                 {"LITERAL_PREFIX", kName},
                 {"LITERAL_SUFFIX", kName},
                 {"CREATE_PARAMS", kName},
                 {"NULLABLE", kShort},
                 {"CASE_SENSITIVE", kShort},
                 {"SEARCHABLE", kShort},
                 {"UNSIGNED_ATTRIBUTE", kShort},
                 {"MONEY", kShort},
                 {"AUTO_INCREMENT", kShort},
                 {"LOCAL_TYPE_NAME", kName},
                 {"MINIMUM_SCALE", kShort},
                 {"MAXIMUM_SCALE", kShort}},
                Ask(&Manager::GetTypeInfo, Number<short>{type}));
}

RETCODE SQLProcedures(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                      const UCHAR* owner, SWORD ownerLength, const UCHAR* procedure,
                      SWORD procedureLength) {
    return OpenEmpty(statement,
                     {{"PROCEDURE_QUALIFIER", kName},
                      {"PROCEDURE_OWNER", kName},
                      {"PROCEDURE_NAME", kName},
                      {"NUM_INPUT_PARAMS", kShort},
                      {"NUM_OUTPUT_PARAMS", kShort},
                      {"NUM_RESULT_SETS", kShort},
                      {"REMARKS", kText},
                      {"PROCEDURE_TYPE", kShort}},
                     Ask(&Manager::Procedures, Name(qualifier, qualifierLength),
                         Name(owner, ownerLength), Name(procedure, procedureLength)));
}

RETCODE SQLProcedureColumns(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                            const UCHAR* owner, SWORD ownerLength, const UCHAR* procedure,
                            SWORD procedureLength, const UCHAR* column, SWORD columnLength) {
    return OpenEmpty(statement,
                     {{"PROCEDURE_QUALIFIER", kName},
                      {"PROCEDURE_OWNER", kName},
                      {"PROCEDURE_NAME", kName},
                      {"COLUMN_NAME", kName},
                      {"COLUMN_TYPE", kShort},
                      {"DATA_TYPE", kShort},
                      {"TYPE_NAME", kName},
                      {"PRECISION", kLong},
                      {"LENGTH", kLong},
                      {"SCALE", kShort},
                      {"RADIX", kShort},
                      {"NULLABLE", kShort},
                      {"REMARKS", kText}},
                     Ask(&Manager::ProcedureColumns, Name(qualifier, qualifierLength),
                         Name(owner, ownerLength), Name(procedure, procedureLength),
                         Name(column, columnLength)));
}

RETCODE SQLTablePrivileges(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                           const UCHAR* owner, SWORD ownerLength, const UCHAR* table,
                           SWORD tableLength) {
    return OpenEmpty(statement,
                     {{"TABLE_QUALIFIER", kName},
                      {"TABLE_OWNER", kName},
                      {"TABLE_NAME", kName},
                      {"GRANTOR", kName},
                      {"GRANTEE", kName},
                      {"PRIVILEGE", kName},
                      {"IS_GRANTABLE", "varchar(3)"}},
                     Ask(&Manager::TablePrivileges, Name(qualifier, qualifierLength),
                         Name(owner, ownerLength), Name(table, tableLength)));
}

RETCODE SQLColumnPrivileges(HSTMT statement, const UCHAR* qualifier, SWORD qualifierLength,
                            const UCHAR* owner, SWORD ownerLength, const UCHAR* table,
                            SWORD tableLength, const UCHAR* column, SWORD columnLength) {
    return OpenEmpty(statement,
                     {{"TABLE_QUALIFIER", kName},
                      {"TABLE_OWNER", kName},
                      {"TABLE_NAME", kName},
                      {"COLUMN_NAME", kName},
                      {"GRANTOR", kName},
                      {"GRANTEE", kName},
                      {"PRIVILEGE", kName},
                      {"IS_GRANTABLE", "varchar(3)"}},
                     Ask(&Manager::ColumnPrivileges, Name(qualifier, qualifierLength),
                         Name(owner, ownerLength), Name(table, tableLength),
                         Name(column, columnLength)));
}
