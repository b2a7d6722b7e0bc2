// Typed values, as they travel between a data source and whatever shows and edits them:
//
//     VDataValue price = query.GetValue(3);
//     price.SetDOUBLE(price.GetDOUBLE() * 1.1);
//     if (price > limit) ...
//
// A value keeps its type when it is set and converts what it is given; a null value takes the type
// of the first thing that it is set to. Copies share their contents until one of them is set.
#pragma once

#include <compare>
#include <concepts>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "sqltypes.h"
#include "vbuffer.h"
#include "vlist.h"
#include "vstring.h"

#pragma GCC visibility push(default)

class VDataValueReference;

// The types, numbered as databases number those of a program's variables.
struct VDataType {
    static constexpr int Null = 0;
    static constexpr int CHAR = 1;
    static constexpr int FLOAT = 7;
    static constexpr int DOUBLE = 8;
    static constexpr int DATE = 9;
    static constexpr int TIME = 10;
    static constexpr int TIMESTAMP = 11;
    static constexpr int BINARY = -2;
    static constexpr int BIT = -7;
    static constexpr int SSHORT = -15;
    static constexpr int SLONG = -16;  // 32 bits, whatever a long has
    static constexpr int USHORT = -17;
    static constexpr int ULONG = -18;
    static constexpr int BOOKMARK = ULONG;
    static constexpr int STINYINT = -26;
    static constexpr int UTINYINT = -28;
    static constexpr int Default = 99;  // the type that a column has by itself
};

// Getting tells by its result whether the value could be converted. When it could not, what is got
// is the empty form of its type (0, a null text, no bytes) or as much of the value as could be
// read, and the error code tells more. After setting only the error code tells it for all types: a
// whole number that is set to "12x" becomes 12, and the result is true.
class VDataValue : public VObject {
public:
    enum Error : unsigned long {
        NoError = 0,
        NoMemory = 1,
        IsNull = 3,
        NotConverted = 4,  // not readable as the type, or outside its range
    };

    VDataValue() = default;
    VDataValue(const VDataValue& other) : VObject(other) { Create(other); }
    VDataValue(const VString& text) { SetCHAR(text); }
    VDataValue(const char* text) { SetCHAR(text); }
    VDataValue(const VBuffer& bytes) { SetBINARY(bytes); }
    VDataValue(int number) { SetSLONG(number); }
    template <std::integral Number>
    VDataValue(Number number) {
        SetValue(number);
    }
    VDataValue(double number) { SetDOUBLE(number); }
    VDataValue(VDataValueReference* reference, bool hold) { Create(reference, hold); }
    ~VDataValue() override { Clear(); }

    // Makes the value null.
    bool Clear();
    bool Create() { return Clear(); }

    // Shares the other's contents.
    bool Create(const VDataValue& other);
    VDataValue& operator=(const VDataValue& other);

    // Gives the value the type and the contents of the argument.
    bool Create(int number) { return Clear() && SetSLONG(number); }
    template <std::integral Number>
    bool Create(Number number) {
        return Clear() && SetValue(number);
    }
    bool Create(double number) { return Clear() && SetDOUBLE(number); }
    bool Create(const VString& text) { return Clear() && SetCHAR(text); }
    bool Create(const char* text) { return Clear() && SetCHAR(text); }
    bool Create(const VBuffer& bytes) { return Clear() && SetBINARY(bytes); }

    // Takes contents as they are; without a hold, one that the caller has taken for this value.
    bool Create(VDataValueReference* reference, bool hold);

    static const VDataValue& GetNullValue();

    // --- Getting ---

    // Bytes give a text of two hexadecimal digits each, the lower one first: "F1" for 0x1F.
    bool GetCHAR(VString& value) const;
    bool GetSSHORT(short& value) const;
    bool GetUSHORT(unsigned short& value) const;
    bool GetSLONG(long& value) const;
    bool GetULONG(unsigned long& value) const;
    bool GetFLOAT(float& value) const;
    bool GetDOUBLE(double& value) const;
    bool GetBIT(unsigned char& value) const;
    bool GetSTINYINT(signed char& value) const;
    bool GetUTINYINT(unsigned char& value) const;
    bool GetBINARY(VBuffer& value) const;
    bool GetBOOKMARK(unsigned long& value) const;
    bool GetDATE(DATE_STRUCT& value) const;
    bool GetTIME(TIME_STRUCT& value) const;
    bool GetTIMESTAMP(TIMESTAMP_STRUCT& value) const;

    VString GetCHAR() const { return Got(&VDataValue::GetCHAR); }
    short GetSSHORT() const { return Got(&VDataValue::GetSSHORT); }
    unsigned short GetUSHORT() const { return Got(&VDataValue::GetUSHORT); }
    long GetSLONG() const { return Got(&VDataValue::GetSLONG); }
    unsigned long GetULONG() const { return Got(&VDataValue::GetULONG); }
    float GetFLOAT() const { return Got(&VDataValue::GetFLOAT); }
    double GetDOUBLE() const { return Got(&VDataValue::GetDOUBLE); }
    unsigned char GetBIT() const { return Got(&VDataValue::GetBIT); }
    signed char GetSTINYINT() const { return Got(&VDataValue::GetSTINYINT); }
    unsigned char GetUTINYINT() const { return Got(&VDataValue::GetUTINYINT); }
    VBuffer GetBINARY() const { return Got(&VDataValue::GetBINARY); }
    unsigned long GetBOOKMARK() const { return Got(&VDataValue::GetBOOKMARK); }
    DATE_STRUCT GetDATE() const { return Got(&VDataValue::GetDATE); }
    TIME_STRUCT GetTIME() const { return Got(&VDataValue::GetTIME); }
    TIMESTAMP_STRUCT GetTIMESTAMP() const { return Got(&VDataValue::GetTIMESTAMP); }

    // As a number of any type: int count = value;
    template <class Number>
    requires(std::is_arithmetic_v<Number> && !std::same_as<Number, bool>) operator Number() const {
        Number number;
        GetValue(number);
        return number;
    }

    // The same, chosen by the type of the variable. Unlike an SLONG or a ULONG, a long may have
    // more than 32 bits.
    bool GetValue(VString& value) const { return GetCHAR(value); }
    bool GetValue(short& value) const { return GetSSHORT(value); }
    bool GetValue(unsigned short& value) const { return GetUSHORT(value); }
    bool GetValue(long& value) const;
    bool GetValue(unsigned long& value) const;
    template <std::integral Number>
    bool GetValue(Number& value) const;
    bool GetValue(float& value) const { return GetFLOAT(value); }
    bool GetValue(double& value) const { return GetDOUBLE(value); }
    bool GetValue(signed char& value) const { return GetSTINYINT(value); }
    bool GetValue(unsigned char& value) const { return GetUTINYINT(value); }
    bool GetValue(VBuffer& value) const { return GetBINARY(value); }
    bool GetValue(DATE_STRUCT& value) const { return GetDATE(value); }
    bool GetValue(TIME_STRUCT& value) const { return GetTIME(value); }
    bool GetValue(TIMESTAMP_STRUCT& value) const { return GetTIMESTAMP(value); }

    // --- Setting ---

    bool SetCHAR(const VString& value);
    bool SetSSHORT(short value);
    bool SetUSHORT(unsigned short value);
    bool SetSLONG(long value);
    bool SetULONG(unsigned long value);
    bool SetFLOAT(float value);
    bool SetDOUBLE(double value);
    bool SetBIT(unsigned char value);
    bool SetSTINYINT(signed char value);
    bool SetUTINYINT(unsigned char value);
    bool SetBINARY(const VBuffer& value);
    bool SetBOOKMARK(unsigned long value);
    bool SetDATE(const DATE_STRUCT& value);
    bool SetTIME(const TIME_STRUCT& value);
    bool SetTIMESTAMP(const TIMESTAMP_STRUCT& value);

    // A null value becomes a text when a number has more than 32 bits. As such the values of
    // columns with long numbers are read, too.
    bool SetValue(const VString& value) { return SetCHAR(value); }
    bool SetValue(const char* value) { return SetCHAR(value); }
    bool SetValue(short value) { return SetSSHORT(value); }
    bool SetValue(unsigned short value) { return SetUSHORT(value); }
    bool SetValue(int value) { return SetSLONG(value); }
    bool SetValue(long value);
    bool SetValue(unsigned long value);
    template <std::integral Number>
    bool SetValue(Number value) {
        using Long = std::conditional_t<std::is_signed_v<Number>, long, unsigned long>;
        return SetValue(static_cast<Long>(value));
    }
    bool SetValue(float value) { return SetFLOAT(value); }
    bool SetValue(double value) { return SetDOUBLE(value); }
    bool SetValue(signed char value) { return SetSTINYINT(value); }
    bool SetValue(unsigned char value) { return SetUTINYINT(value); }
    bool SetValue(const VBuffer& value) { return SetBINARY(value); }
    bool SetValue(const DATE_STRUCT& value) { return SetDATE(value); }
    bool SetValue(const TIME_STRUCT& value) { return SetTIME(value); }
    bool SetValue(const TIMESTAMP_STRUCT& value) { return SetTIMESTAMP(value); }

    // --- Type and contents ---

    // A change converts the contents as far as they can be.
    int GetType() const;
    bool SetType(int type);

    // The contents themselves. A text's length leaves out its terminator, its size is that of the
    // memory that it is in. Changes reach all values that share the contents.
    void* GetData() const;
    unsigned long GetLength() const;
    bool SetLength(unsigned long length);
    unsigned long GetSize() const;
    bool SetSize(unsigned long size);

    // Converts the other's contents into this value's, for all that share them.
    bool CopyInto(const VDataValue& other);

    // Gives the value contents of its own when others share them, or in any case.
    void CopyOnWrite(bool force = false);

    // A number that whoever reads the value from a database keeps with it.
    int GetColumnType() const;
    bool SetColumnType(int type);

    unsigned long GetErrorCode() const { return fError; }
    void SetErrorCode(unsigned long error) { fError = error; }

    // Numbers compare by value, also with texts that read as numbers; a null value comes first.
    // What can't be compared is unequal.
    friend bool operator==(const VDataValue& a, const VDataValue& b);
    friend bool operator<(const VDataValue& a, const VDataValue& b);
    friend bool operator<=(const VDataValue& a, const VDataValue& b) { return a == b || a < b; }
    friend bool operator>(const VDataValue& a, const VDataValue& b);
    friend bool operator>=(const VDataValue& a, const VDataValue& b) { return a == b || a > b; }

    // The same with a number, which could become a value as well as the value a number.
    template <class Number>
    requires std::is_arithmetic_v<Number>
    friend bool operator==(const VDataValue& a, Number b) {
        return a == VDataValue(static_cast<double>(b));
    }
    template <class Number>
    requires std::is_arithmetic_v<Number>
    friend std::weak_ordering operator<=>(const VDataValue& a, Number b) {
        const VDataValue number = static_cast<double>(b);
        return a == number  ? std::weak_ordering::equivalent
               : a < number ? std::weak_ordering::less
                            : std::weak_ordering::greater;
    }

private:
    friend VDataValueReference;

    // The value's place among those that hold the same contents.
    struct Hold : vllist_node {
        VDataValue* value;
    };

    template <class T>
    T Got(bool (VDataValue::*get)(T&) const) const {
        T value{};
        (this->*get)(value);
        return value;
    }
    template <class T>
    bool Get(T& value, bool (VDataValueReference::*get)(T&, VDataValue*) const) const;
    template <class T>
    bool Set(int type, const T& value, bool (VDataValueReference::*set)(T, VDataValue*));
    template <class T>
    bool Set(int type, const T& value, bool (VDataValueReference::*set)(const T&, VDataValue*));
    bool PrepareToSet(int type);

    VDataValueReference* fReference = nullptr;
    mutable unsigned long fError = NoError;
    Hold fHold{{}, this};
};

template <std::integral Number>
bool VDataValue::GetValue(Number& value) const {
    long number;
    const bool isRead = GetValue(number);
    value = static_cast<Number>(number);
    if (!isRead || std::in_range<Number>(number))
        return isRead;
    fError = NotConverted;
    return false;
}

#pragma GCC visibility pop
