// Values as the clients of cursors have them in their memory.
#pragma once

#include "databind.h"
#include "vdatavalue.h"

struct ClientType;

// Dates of automation; false for what is none.
bool GetDate(const VDataValue& value, DATE& date);
bool SetDate(VDataValue& value, DATE date);

// How a client wants a value to be stored. All that converts values for clients knows their types
// from one table.
class ClientValue {
public:
    // Memory for what a value points to, such as a text. Storing takes what it needs off its start.
    struct Space {
        BYTE* start;
        uint64_t size;
    };

    // A maximum of 0 stands for none.
    ClientValue(DWORD type, DWORD binding, ULONG maximum);

    // Whether a client may ask for it, and whether anything is stored then.
    bool IsAllowed() const;
    bool IsStored() const;

    // The bytes that it takes in a row, and those that it points to. Without a maximum these depend
    // on what the column's longest value needs.
    uint64_t GetSize() const;
    uint64_t GetSpace(uint64_t longest) const;

    // False when the value can't be stored like that, or there is no space for it; nothing is
    // written then. Neither place needs to be aligned. The length is that of the stored bytes.
    bool Store(const VDataValue& value, BYTE* place, Space& space, ULONG& length) const;

    // What ICursorUpdateARow exchanges. These check the parameters, too.
    static HRESULT Read(const DBBINDPARAMS& parameters, VDataValue& value);
    static HRESULT Write(const VDataValue& value, DBBINDPARAMS& parameters);

    // Whether a value compares with the one that is looked for as `seek` tells, a DBSEEK_.
    static bool Matches(const VDataValue& value, const VARIANT& wanted, DWORD seek);

private:
    bool IsVariant() const { return fBinding & DBBINDING_VARIANT; }
    uint64_t GetHeaderSize() const;
    bool StoreBytes(const VDataValue& value, BYTE* place, Space& space, ULONG& length) const;
    bool Read(const BYTE* place, ULONG length, VDataValue& value) const;

    const ClientType& fType;
    const DWORD fBinding;
    const ULONG fMaximum;
};
