#include "vapplication/librarytext.h"
#include "vsqlconnection.h"

// Keeps the messages, and an explanation of the library's where there is one.
bool VSQLConnection::Fail(const VArray<VDataError>& errors, int explanation) {
    fError = "";
    for (const VDataError& error : errors)
        fError += error.GetErrorMessage() + "\r\n";
    if (!explanation)
        return false;
    if (!fError.GetEmpty())
        fError += "\r\n";
    fError += GetLibraryText(explanation);
    return false;
}

bool VSQLConnection::Open(const VString& dataSource, const VString& userid, const VString& password,
                          const VString& connectParams, const VString& dbmsType) {
    Close();
    if (!fTransaction.Create(dbmsType.GetEmpty() ? "ODBC" : dbmsType))
        return Fail({}, dbmsType == "JDBC" ? kNoJDBCConnectionText : kNoConnectionText);
    fTransaction.SetConnectParams(connectParams);
    fTransaction.SetDataSource(dataSource);
    fTransaction.SetUserid(userid);
    fTransaction.SetPassword(password);
    fTransaction.SetDisplayErrorDialog(false);
    fTransaction.SetDisplayWarningDialog(false);
    if (!fTransaction.Connect(nullptr, true))
        return Fail(fTransaction.GetErrorList(),
                    dbmsType == "JDBC" ? kNoJDBCConnectionText : kNoConnectionText);
    if (!fQuery.Create(&fTransaction)) {
        fTransaction.Destroy();
        return Fail(fQuery.GetErrorList(), kNoQueryText);
    }
    fQuery.SetDisplayErrorDialog(false);
    fQuery.SetDisplayWarningDialog(false);
    return true;
}

bool VSQLConnection::Close() {
    CloseCursor();
    fQuery.Destroy();
    fTransaction.Destroy();
    return true;
}

bool VSQLConnection::EnumTables(VVector<VSQLTable>& tables, const VString& tableName,
                                const VString& owner, const VString& tableType) {
    CloseCursor();
    tables.ClearAndDestroy();
    if (!fTransaction.ListTables(fQuery, "", owner, tableName, tableType))
        return Fail(fQuery.GetErrorList(),
                    fTransaction.GetDBMSName() == "JDBC" ? kNoJDBCTablesText : kNoTablesText);
    while (fQuery.FetchNext()) {
        auto* table = new VSQLTable;
        table->owner = fQuery.GetValue(2).GetCHAR();
        table->name = fQuery.GetValue(3).GetCHAR();
        table->type = fQuery.GetValue(4).GetCHAR();
        tables.Append(table);
    }
    return true;
}

bool VSQLConnection::OpenCursor(const VString& sql, int32_t maxRows) {
    CloseCursor();
    fQuery.SetSQL(sql);
    fQuery.SetMaxRows(maxRows);
    return fQuery.Open(true, false) || Fail(fQuery.GetErrorList());
}

bool VSQLConnection::CloseCursor() {
    fQuery.Close(true, false);
    fColumns.Clear(false);
    fError = "";
    fRowsFetched = 0;
    return true;
}

bool VSQLConnection::BindColumns(VVector<VSQLColumn>& columns) {
    fError = "";
    fQuery.UnbindColumn(-1);
    fColumns.Clear(false);
    columns.ClearAndDestroy();
    for (short i = 1; i <= fQuery.GetColumnCount(); ++i) {
        auto* column = new VSQLColumn(fQuery.GetColumn(i).GetName());
        fQuery.BindColumn(i, VDataType::CHAR, column->fText, sizeof column->fText,
                          &column->fLength);
        columns.Append(column);
        fColumns.Append(column);
    }
    return true;
}

bool VSQLConnection::Fetch() {
    fError = "";
    if (fQuery.GetEOF())
        return false;
    for (VSQLColumn* column : fColumns)
        column->fText[0] = 0;  // which a null value would leave as it is
    if (fQuery.FetchNext()) {
        ++fRowsFetched;
        return true;
    }
    return fQuery.GetEOF() ? false : Fail(fQuery.GetErrorList());
}

bool VSQLConnection::SetParameter(int number, const VDataValue& value) {
    return fQuery.SetParameter(static_cast<short>(number), value);
}

VString VSQLConnection::GetParameter(int number) const {
    return fQuery.GetParameter(static_cast<short>(number)).GetCHAR();
}
