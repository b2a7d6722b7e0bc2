#pragma once

#include <cstdint>
#include <string>

#include "odbc/diagnostics.h"

namespace platform::odbc {

// The functions of the system's driver manager, through which servers are reached. They are those
// of ODBC 3, with texts in UTF-16 and lengths of 64 bits.
class Manager {
public:
    // Loads it when it is first wanted. Null, with a record, on a system without one.
    static const Manager* Get(Diagnostics& diagnostics);

    // What the system's odbc.ini says of a data source; empty when it says nothing.
    static std::string GetSetting(const std::string& source, const char* name);

    using Handle = void*;
    // What connections belong to; null when there is no memory. Its owner frees it.
    Handle MakeEnvironment() const;

    using Length = int64_t;
    static constexpr short kWideText = -8;  // a buffer for UTF-16
    enum Kind : short { kEnvironment = 1, kConnection, kStatement };

    short (*AllocHandle)(short kind, Handle parent, Handle* handle);
    short (*FreeHandle)(short kind, Handle handle);
    short (*GetDiagRec)(short kind, Handle handle, short number, char16_t* state,
                        int32_t* nativeError, char16_t* message, short size, short* length);

    short (*SetEnvAttr)(Handle environment, int32_t attribute, void* value, int32_t length);
    short (*SetConnectAttr)(Handle connection, int32_t attribute, void* value, int32_t length);
    short (*GetConnectAttr)(Handle connection, int32_t attribute, void* value, int32_t size,
                            int32_t* length);
    short (*EndTran)(short kind, Handle handle, short type);
    short (*DriverConnect)(Handle connection, void* window, const char16_t* text, short length,
                           char16_t* completed, short size, short* completedLength,
                           uint16_t prompt);
    short (*Disconnect)(Handle connection);
    short (*GetInfo)(Handle connection, uint16_t type, void* value, short size, short* length);

    short (*SetStmtAttr)(Handle statement, int32_t attribute, void* value, int32_t length);
    short (*FreeStmt)(Handle statement, uint16_t option);
    short (*Prepare)(Handle statement, const char16_t* sql, int32_t length);
    short (*ExecDirect)(Handle statement, const char16_t* sql, int32_t length);
    short (*BindParameter)(Handle statement, uint16_t number, short direction, short type,
                           short sqlType, uint64_t size, short digits, void* buffer,
                           Length bufferSize, Length* length);
    short (*Execute)(Handle statement);
    short (*Cancel)(Handle statement);
    short (*RowCount)(Handle statement, Length* count);

    short (*NumResultCols)(Handle statement, short* count);
    short (*DescribeCol)(Handle statement, uint16_t column, char16_t* name, short size,
                         short* length, short* type, uint64_t* precision, short* scale,
                         short* nullable);
    short (*ColAttribute)(Handle statement, uint16_t column, uint16_t attribute, void* text,
                          short size, short* length, Length* number);
    short (*BindCol)(Handle statement, uint16_t column, short type, void* buffer, Length size,
                     Length* lengths);
    short (*Fetch)(Handle statement);
    short (*SetPos)(Handle statement, uint64_t row, uint16_t operation, uint16_t lock);
    short (*GetData)(Handle statement, uint16_t column, short type, void* buffer, Length size,
                     Length* length);

    using Text = const char16_t*;
    // Lists of what there is. Each name has its length behind it; null stands for any.
    using List3 = short (*)(Handle, Text, short, Text, short, Text, short);
    using List4 = short (*)(Handle, Text, short, Text, short, Text, short, Text, short);
    List4 Tables, Columns, ProcedureColumns, ColumnPrivileges;
    List3 PrimaryKeys, Procedures, TablePrivileges;
    short (*ForeignKeys)(Handle, Text, short, Text, short, Text, short, Text, short, Text, short,
                         Text, short);
    short (*Statistics)(Handle, Text, short, Text, short, Text, short, uint16_t, uint16_t);
    short (*GetTypeInfo)(Handle, short);
    // One by one, each with its description.
    short (*DataSources)(Handle environment, uint16_t direction, char16_t* name, short nameSize,
                         short* nameLength, char16_t* description, short descriptionSize,
                         short* descriptionLength);

private:
    explicit Manager(void* library);

    bool fIsWhole = true;
};

}  // namespace platform::odbc
