// A look into any database, for tools: its tables, and the rows of any statement as texts.
//
//     VSQLConnection company;
//     VVector<VSQLColumn> columns(true);
//     if (!company.Open("Company", user, password) || !company.OpenCursor("select * from orders"))
//         tell(company.GetError());
//     company.BindColumns(columns);
//     while (company.Fetch())
//         print(columns[0]->GetText());
#pragma once

#include "vtransaction.h"

#pragma GCC visibility push(default)

struct VSQLTable : VObject {
    VString owner;
    VString name;
    VString type;  // "TABLE", "VIEW" and so on
};

// A column of the open statement, and its value in the row that was fetched last.
class VSQLColumn : public VObject {
public:
    explicit VSQLColumn(const VString& name) : fName(name) {}

    const VString& GetName() const { return fName; }
    // As far as there is room for it; empty for a null value.
    const char* GetText() const { return fText; }
    bool GetNull() const { return fLength < 0; }

private:
    friend class VSQLConnection;

    const VString fName;
    char fText[100] = "";
    int32_t fLength = 0;
};

class VSQLConnection : public VObject {
    VCLASS(VSQLConnection, VObject)
public:
    VSQLConnection() = default;
    ~VSQLConnection() override { Close(); }

    // An empty type stands for "ODBC".
    bool Open(const VString& dataSource, const VString& userid, const VString& password,
              const VString& connectParams = "", const VString& dbmsType = "");
    bool Close();

    // What went wrong in the last operation; empty when nothing did.
    const VString& GetError() const { return fError; }

    // Both replace what the vector has, which is deleted. An empty text stands for any.
    bool EnumTables(VVector<VSQLTable>& tables, const VString& tableName = "",
                    const VString& owner = "", const VString& tableType = "");
    // The columns must stay until the cursor is closed or others are bound.
    bool BindColumns(VVector<VSQLColumn>& columns);

    // With so many rows at most; 0 for all.
    bool OpenCursor(const VString& sql, int32_t maxRows = 0);
    bool CloseCursor();
    // Goes to the next row; false when there is none, and then without an error.
    bool Fetch();
    int32_t GetRowsFetched() const { return fRowsFetched; }

    // The values of the "?" in the next statement, from 1.
    bool InitParameters() { return fQuery.UnbindParameter(-1); }
    bool SetParameter(int number, const VDataValue& value);
    VString GetParameter(int number) const;

private:
    bool Fail(const VArray<VDataError>& errors, int explanation = 0);

    VTransaction fTransaction;
    VQuery fQuery;
    VVector<VSQLColumn> fColumns;  // those that are bound
    VString fError = "";
    int32_t fRowsFetched = 0;
};

#pragma GCC visibility pop
