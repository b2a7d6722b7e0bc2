// What a data source tells of its columns, and of what went wrong:
//
//     int width = orders.GetColumn("Customer").GetDisplaySize();
#pragma once

#include "varray.h"
#include "vdatavalue.h"
#include "vforward.h"
#include "vstring.h"

#pragma GCC visibility push(default)

// The description that the copies of a column share. Sources derive a class from it that fills in
// the fields.
class VDataColumnReference : public VReferenceObject {
public:
    // A description for the caller, who holds the one reference to it.
    static VDataColumnReference* Allocate();

    // The type in which the values of a column of the database are read.
    static int ColumnTypeToNativeType(int sqlType, bool isUnsigned);

    // The manual is with VDataColumn.
    virtual bool GetBound() const { return fBound; }
    virtual bool GetCaseSensitive() const { return fCaseSensitive; }
    virtual short GetIndex() const { return fIndex; }
    virtual VString GetLabel() const { return fLabel; }
    virtual VString GetName() const { return fName; }
    virtual int GetType() const { return fType; }
    virtual int GetNativeType() const { return ColumnTypeToNativeType(fType, fUnsigned); }
    virtual short GetScale() const { return fScale; }
    virtual unsigned long GetPrecision() const { return fPrecision; }
    virtual unsigned long GetLength() const { return fLength; }
    virtual short GetNullable() const { return fNullable; }
    virtual VDataSource* GetDataSource() const { return fDataSource; }
    virtual short GetUpdatable() const { return fUpdatable; }
    virtual bool GetUnsigned() const { return fUnsigned; }
    virtual unsigned long GetDisplaySize() const { return fDisplaySize; }
    virtual VString GetTable() const { return fTable; }
    virtual VString GetOwner() const { return fOwner; }
    virtual VString GetQualifier() const { return fQualifier; }
    virtual VDataValue GetValue() const;
    virtual bool SetValue(const VDataValue& value);
    virtual long QueryNumericAttribute(unsigned short attribute) const;
    virtual VString QueryStringAttribute(unsigned short attribute) const;

protected:
    VDataSource* fDataSource = nullptr;
    short fIndex = -1;
    VString fLabel;
    VString fName;
    int fType = 0;
    short fScale = 0;
    unsigned int fPrecision = 0;
    short fNullable = 2;
    short fUpdatable = 2;
    bool fCaseSensitive = true;
    unsigned int fLength = 0;
    bool fUnsigned = true;
    unsigned int fDisplaySize = 0;
    bool fBound = false;
    VString fTable;
    VString fOwner;
    VString fQualifier;
};

// A column, as VDataSource::GetColumn returns it. Copies share the description. An empty one, which
// stands for a column that isn't there, answers 0, false and null texts unless told otherwise.
class VDataColumn : public VObject {
public:
    VDataColumn() = default;
    VDataColumn(const VDataColumn& other) : VObject(other) { Create(other); }
    ~VDataColumn() override { Clear(); }

    static const VDataColumn& GetNullColumn();

    VDataColumn& operator=(const VDataColumn& other) {
        Create(other);
        return *this;
    }
    bool Create() { return Clear(); }
    bool Create(const VDataColumn& other) { return Create(other.fReference, true); }
    // Without `addReference` the column takes over the caller's.
    bool Create(VDataColumnReference* reference, bool addReference);
    bool Clear();

    // 0 is the column of bookmarks, 1 the first one of the result; -1 when empty.
    short GetIndex() const { return Get().GetIndex(); }
    VString GetName() const { return Get().GetName(); }
    // The heading.
    VString GetLabel() const { return Get().GetLabel(); }
    VString GetTable() const { return Get().GetTable(); }
    // The schema and the catalog of the table.
    VString GetOwner() const { return Get().GetOwner(); }
    VString GetQualifier() const { return Get().GetQualifier(); }
    VDataSource* GetDataSource() const { return Get().GetDataSource(); }

    // The type in the database, as an SQL_ code, and the VDataType that values have by themselves.
    int GetType() const { return Get().GetType(); }
    int GetNativeType() const { return fReference ? fReference->GetNativeType() : VDataType::Null; }
    unsigned long GetPrecision() const { return Get().GetPrecision(); }
    short GetScale() const { return Get().GetScale(); }
    unsigned long GetLength() const { return Get().GetLength(); }
    unsigned long GetDisplaySize() const { return Get().GetDisplaySize(); }
    bool GetUnsigned() const { return Get().GetUnsigned(); }  // true when empty
    bool GetCaseSensitive() const { return fReference && fReference->GetCaseSensitive(); }

    // Whether null values and changes are possible: 0 no, 1 yes, 2 unknown, as when empty.
    short GetNullable() const { return Get().GetNullable(); }
    short GetUpdatable() const { return Get().GetUpdatable(); }
    bool GetReadOnly() const { return GetUpdatable() == 0; }

    // Whether the source reads the column together with its rows.
    bool GetBound() const { return Get().GetBound(); }

    // The value in the current row.
    VDataValue GetValue() const { return Get().GetValue(); }
    bool SetValue(const VDataValue& value) const {
        return fReference && fReference->SetValue(value);
    }

    // What else a certain kind of source knows of its columns.
    long QueryNumericAttribute(unsigned short attribute) const {
        return Get().QueryNumericAttribute(attribute);
    }
    VString QueryStringAttribute(unsigned short attribute) const {
        return Get().QueryStringAttribute(attribute);
    }

private:
    // The description, or that of an empty column.
    const VDataColumnReference& Get() const;

    VDataColumnReference* fReference = nullptr;
};

// Something that went wrong in a database, as sources and transactions list it.
class VDataError : public VObject {
    VCLASS(VDataError, VObject)
public:
    // The error code of one that only has a message.
    static constexpr long kMessageOnly = -1000;

    VDataError() = default;
    VDataError(long errorCode, long functionCode) : VDataError(errorCode, functionCode, true, {}) {}
    VDataError(long errorCode, long functionCode, bool set, const VString& message,
               const char* state = nullptr, long nativeCode = 0);
    VDataError(const VString& message)
        : VDataError(message.GetEmpty() ? 0 : kMessageOnly, 0, false, message) {}

    VDataError& operator=(const VString& message) { return *this = VDataError(message); }
    // Replaces everything, as the constructor with the same arguments would; true.
    template <class... Arguments>
    bool Create(const Arguments&... arguments) {
        *this = VDataError(arguments...);
        return true;
    }
    void Clear() { *this = VDataError(); }

    static const VDataError& GetNullError();
    static const VArray<VDataError>& GetNullErrorArray();

    // Whether a diagnostic was given, rather than a mere message.
    bool GetSet() const { return fSet; }
    // What the function returned, and which one it was.
    long GetErrorCode() const { return fErrorCode; }
    long GetFunctionCode() const { return fFunctionCode; }
    // The driver's own number.
    long GetNativeCode() const { return fNativeCode; }
    VString GetSQLState() const { return fState; }
    VString GetErrorMessage() const { return fMessage; }

    // Whether it is the same diagnostic again: with the same error code, and the same state in any
    // letter case or the same message.
    bool operator==(const VDataError& other) const;

private:
    bool fSet = false;
    long fErrorCode = 0;
    long fFunctionCode = 0;
    long fNativeCode = 0;
    VString fState;
    VString fMessage;
};

#pragma GCC visibility pop
