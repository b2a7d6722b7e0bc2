#pragma once

#include <memory>

#include "vdatavaluereference.h"
#include "vodbcdriver.h"

// A column of a query's result: what the driver tells about it, the memory that it is bound to, and
// its value in the current row.
class VODBCQueryColumnInfo : public VDataColumnReference {
public:
    // Column 0, the bookmark.
    explicit VODBCQueryColumnInfo(VDataSource* source);
    VODBCQueryColumnInfo(VDataSource* source, const VODBCDriver& driver, void* statement,
                         short index);

    // To be called when the result is closed: an application may keep the description.
    void Forget();

    // --- Bound memory: an element for each row ---

    // Both are 0 for no limit, and none for a long column of no given size.
    struct Limits {
        uint32_t size;
        uint32_t longSize;
    };
    // Takes the program's memory, or makes some, with one element more than there are rows. False
    // when the column can't be bound like that.
    bool Bind(int valueType, int32_t rows, int32_t size, void* buffer, int32_t* lengths,
              const Limits& limits);
    void Unbind();

    // Gives a value the type in which the column's are read; false leaves it as it is.
    bool Convert(VDataValue& value) const;

    bool IsText() const;
    // Whether there is no telling how long the values are.
    bool IsLong() const;

    int GetValueType() const { return fValueType; }
    // The numbers of their types are the lowest.
    bool IsWholeNumber() const { return fValueType <= VDataType::BIT; }
    char* GetBuffer() const { return fBuffer; }
    int32_t GetSize() const { return fSize; }
    int32_t* GetLengths() const { return fLengths; }

    // The value in a row. It stays in the memory until the row is left.
    VDataValue GetBoundValue(int32_t row);
    void SetBoundValue(int32_t row, const VDataValue& value);
    // Whether the value is longer than its element.
    bool IsCut(int32_t row) const;

    // Whether the database numbers new rows by it.
    bool IsNumbering() const { return fIsNumbering; }

    // Whether only the query has bound it, to read it faster.
    bool isBoundToRead = false;
    // The fetches of the query when the column was bound: only later ones fill the memory.
    int fetchesBefore = 0;

    // --- The current row ---

    // Ends what is known of it. Values that others have been given stay as they are.
    void LeaveRow();
    // Only the latter: the memory is about to change.
    void ReleaseBoundValue();

    VDataValue readValue;  // of a column that isn't bound, once somebody has asked for it
    bool isRead = false;

private:
    int32_t ChooseSize(int32_t wanted, const Limits& limits) const;
    void PointTo(int32_t row);

    bool fIsNumbering = false;
    int fValueType = VDataType::Null;
    int32_t fSize = 0;
    char* fBuffer = nullptr;
    int32_t* fLengths = nullptr;
    std::unique_ptr<char[]> fOwnBuffer;
    std::unique_ptr<int32_t[]> fOwnLengths;

    VDataValue fBoundValue;
    VDataValueReference* fBoundReference = nullptr;  // what it holds
    int32_t fBoundRow = -1;                          // where it points to
};
