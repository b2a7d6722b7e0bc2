// What there is in a database: the same list of things for each kind, told apart by its number.

#include "vtransaction.h"

static constexpr unsigned long kUsual = 2;
static constexpr unsigned long kUnique = 1;
static constexpr unsigned long kExact = 2;

bool VTransaction::ListColumnPrivileges(VQuery& query, const VString& qualifier,
                                        const VString& owner, const VString& table,
                                        const VString& column) {
    const VTListSource source = {qualifier, owner, table, column, ""};
    return List(query, VTListType::ColumnPrivileges, &source, nullptr, kUsual);
}

bool VTransaction::ListColumns(VQuery& query, const VString& qualifier, const VString& owner,
                               const VString& table, const VString& column) {
    const VTListSource source = {qualifier, owner, table, column, ""};
    return List(query, VTListType::Columns, &source, nullptr, kUsual);
}

bool VTransaction::ListForeignKeys(VQuery& query, const VString& primaryQualifier,
                                   const VString& primaryOwner, const VString& primaryTable,
                                   const VString& foreignQualifier, const VString& foreignOwner,
                                   const VString& foreignTable) {
    const VTListSource primary = {primaryQualifier, primaryOwner, primaryTable, "", ""};
    const VTListSource foreign = {foreignQualifier, foreignOwner, foreignTable, "", ""};
    return List(query, VTListType::ForeignKeys, &primary, &foreign, kUsual);
}

bool VTransaction::ListIndexes(VQuery& query, const VString& qualifier, const VString& owner,
                               const VString& table, bool unique, bool ensure) {
    const VTListSource source = {qualifier, owner, table, "", ""};
    return List(query, VTListType::Indexes, &source, nullptr,
                (unique ? kUnique : 0) | (ensure ? kExact : 0));
}

bool VTransaction::ListPrimaryKeys(VQuery& query, const VString& qualifier, const VString& owner,
                                   const VString& table) {
    const VTListSource source = {qualifier, owner, table, "", ""};
    return List(query, VTListType::PrimaryKeys, &source, nullptr, kUsual);
}

bool VTransaction::ListProcedureColumns(VQuery& query, const VString& qualifier,
                                        const VString& owner, const VString& procedure,
                                        const VString& column) {
    const VTListSource source = {qualifier, owner, procedure, column, ""};
    return List(query, VTListType::ProcedureColumns, &source, nullptr, kUsual);
}

bool VTransaction::ListProcedures(VQuery& query, const VString& qualifier, const VString& owner,
                                  const VString& procedure) {
    const VTListSource source = {qualifier, owner, procedure, "", ""};
    return List(query, VTListType::Procedures, &source, nullptr, kUsual);
}

bool VTransaction::ListTablePrivileges(VQuery& query, const VString& qualifier,
                                       const VString& owner, const VString& table) {
    const VTListSource source = {qualifier, owner, table, "", ""};
    return List(query, VTListType::TablePrivileges, &source, nullptr, kUsual);
}

bool VTransaction::ListTables(VQuery& query, const VString& qualifier, const VString& owner,
                              const VString& table, const VString& tableType) {
    const VTListSource source = {qualifier, owner, table, "", tableType};
    return List(query, VTListType::Tables, &source, nullptr, kUsual);
}
