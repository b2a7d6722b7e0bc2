/*
 * Checks how a VDataValue converts, compares, shares and stores its contents. Tables of cases do
 * most of the work: a value is given a type, filled from text, and read or set as another type
 * through WithAccess, after which the result, the error code and the remaining text are compared.
 * The later tests turn to memory: copies that share contents until one is set, values bound to a
 * buffer of the caller, and arrays that a value takes over.
 */
#include "vdatavalue.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "vdatavaluereference.h"

namespace {

// The copy into a std::string is made while the temporary text from GetCHAR still exists;
// returning the bare pointer would leave it dangling.
std::string Text(const VDataValue& value) {
    return value.GetCHAR().GetAnsiText();
}

// What a value of some type becomes when it is read as another: its text, and the error code.
struct Reading {
    const char* from;
    int fromType;
    int toType;
    const char* text;
    // Tells what the getter returned. The text is compared either way, since a refused reading
    // still leaves something behind.
    bool isRead;
};

// Calls a function with the getter and the setter of a type.
template <class Function>
bool WithAccess(int type, Function function) {
    switch (type) {
    case VDataType::CHAR: return function(&VDataValue::GetCHAR, &VDataValue::SetCHAR);
    case VDataType::SSHORT: return function(&VDataValue::GetSSHORT, &VDataValue::SetSSHORT);
    case VDataType::USHORT: return function(&VDataValue::GetUSHORT, &VDataValue::SetUSHORT);
    case VDataType::SLONG: return function(&VDataValue::GetSLONG, &VDataValue::SetSLONG);
    case VDataType::ULONG: return function(&VDataValue::GetULONG, &VDataValue::SetULONG);
    case VDataType::FLOAT: return function(&VDataValue::GetFLOAT, &VDataValue::SetFLOAT);
    case VDataType::DOUBLE: return function(&VDataValue::GetDOUBLE, &VDataValue::SetDOUBLE);
    case VDataType::BIT: return function(&VDataValue::GetBIT, &VDataValue::SetBIT);
    case VDataType::STINYINT: return function(&VDataValue::GetSTINYINT, &VDataValue::SetSTINYINT);
    case VDataType::UTINYINT: return function(&VDataValue::GetUTINYINT, &VDataValue::SetUTINYINT);
    case VDataType::DATE: return function(&VDataValue::GetDATE, &VDataValue::SetDATE);
    case VDataType::TIME: return function(&VDataValue::GetTIME, &VDataValue::SetTIME);
    case VDataType::TIMESTAMP:
        return function(&VDataValue::GetTIMESTAMP, &VDataValue::SetTIMESTAMP);
    // Any type not named above is treated as BINARY.
    default: return function(&VDataValue::GetBINARY, &VDataValue::SetBINARY);
    }
}

// Gets a value as a certain type and sets another one to that; whether it could be got.
bool Pass(const VDataValue& value, int type, VDataValue& result) {
    // The type T is deduced from the getter, and the setter has to match it. What was got is set
    // even after a refusal, so that the caller can see what the getter left.
    return WithAccess(type, [&]<class T>(bool (VDataValue::*get)(T&) const, auto set) {
        T got{};
        const bool isRead = (value.*get)(got);
        (result.*set)(got);
        return isRead;
    });
}

TEST(VDataValue, ConvertsEachTypeOrRefusesIt) {
    using T = VDataType;
    const int numbers[] = {T::SSHORT,   T::USHORT, T::SLONG, T::ULONG, T::STINYINT,
                           T::UTINYINT, T::BIT,    T::FLOAT, T::DOUBLE};
    // For text, numbers, bytes, dates, times and timestamps: whether a value of the type can be got
    // as that, and set to that. "x" refuses with an error code, "-" without one, as there is no
    // such conversion; "!" gives the digits of the bytes, and an error code.
    const struct {
        std::vector<int> types;
        VDataValue value;
        // One sign for each row of this table, in order: "++----" for numbers means that text and
        // numbers can be got from them, but no bytes, dates or times.
        const char* got;
        const char* set;
    } rows[] = {
        {{T::CHAR}, "12", "+++xxx", "++++++"},
        {{std::begin(numbers), std::end(numbers)}, 12, "++----", "++----"},
        {{T::BINARY}, VBuffer(1, "a"), "!x+---", "xx+---"},
        {{T::DATE}, "2001-02-03", "+--+-+", "x--+-+"},
        {{T::TIME}, "04:05:06", "+---++", "x---++"},
        {{T::TIMESTAMP}, "2001-02-03 04:05:06", "+--+++", "x--+++"},
    };
    // Combines the result of a call with the error code it left: '!' is success with an error, 'x'
    // failure with one, '+' and '-' are the same without.
    auto result = [](bool isDone, const VDataValue& value) {
        return value.GetErrorCode() ? isDone ? '!' : 'x' : isDone ? '+' : '-';
    };
    for (auto& row : rows)
        for (int type : row.types)
            for (int i = 0; i < 6; ++i)
                for (int other : rows[i].types) {
                    // Fresh copies for each pair, as both calls change the error code or the
                    // contents of the value.
                    VDataValue value = row.value, given = rows[i].value, unused;
                    value.SetType(type);
                    given.SetType(other);
                    const bool isGot = Pass(value, other, unused);
                    EXPECT_EQ(result(isGot, value), row.got[i]) << type << " as " << other;
                    // The given value is read as its own type first, so the setter under test gets
                    // a proper input and a refusal comes from the setter.
                    const bool isSet = WithAccess(
                        other, [&]<class G>(bool (VDataValue::*get)(G&) const, auto set) {
                            G got{};
                            (given.*get)(got);
                            return (value.*set)(got);
                        });
                    EXPECT_EQ(result(isSet, value), row.set[i]) << type << " from " << other;
                }
}

TEST(VDataValue, ConvertsWhatItHolds) {
    using T = VDataType;
    // A prefix chooses the base: 0x1F is 31 and 017 is 15. A partly read text gives what was read,
    // but false: "42abc" is 42. Integers too large for a byte keep the low part: 300 - 256 = 44.
    // The year keeps 16 bits: 67537 - 65536 = 2001, and 20010203 leaves 21723. Fractions of a
    // second are filled up to nine digits, further ones are dropped, and an offset such as +01
    // doesn't change the time.
    const Reading readings[] = {
        // Texts as numbers, blanks around them, other bases
        {" 42 ", T::CHAR, T::SLONG, "42", true},
        {"0x1F", T::CHAR, T::SLONG, "31", true},
        {"017", T::CHAR, T::SSHORT, "15", true},
        {"42abc", T::CHAR, T::SLONG, "42", false},
        {"abc", T::CHAR, T::SLONG, "0", false},
        {"nan", T::CHAR, T::DOUBLE, "0.000000", false},
        {"1e3", T::CHAR, T::DOUBLE, "1000.000000", true},
        {"1e3", T::CHAR, T::SLONG, "1", false},
        {"-1", T::CHAR, T::ULONG, "4294967295", true},
        {"3000000000", T::CHAR, T::SLONG, "2147483647", false},
        {"3000000000", T::CHAR, T::ULONG, "3000000000", true},
        {"4294967296", T::CHAR, T::ULONG, "4294967295", false},
        {"128", T::CHAR, T::STINYINT, "-128", false},
        {"255", T::CHAR, T::BIT, "255", true},
        {"256", T::CHAR, T::UTINYINT, "0", false},
        // Numbers as each other
        {"300", T::SLONG, T::UTINYINT, "44", false},
        {"-1", T::SLONG, T::ULONG, "4294967295", false},
        {"-128", T::SLONG, T::STINYINT, "-128", true},
        {"2.5", T::FLOAT, T::SLONG, "2", true},
        {"-2.5", T::DOUBLE, T::SLONG, "-2", true},
        {"-0.25", T::DOUBLE, T::USHORT, "0", false},
        {"1e10", T::DOUBLE, T::SLONG, "0", false},
        {"7", T::BIT, T::SLONG, "7", true},
        {"5", T::SLONG, T::DATE, "0000-00-00", false},
        {"5", T::SLONG, T::BINARY, "", false},
        // Dates and times
        {"2001/2/3", T::CHAR, T::DATE, "2001-02-03", true},
        {" 2001 . 02 . 03 ", T::CHAR, T::DATE, "2001-02-03", true},
        {"20010203", T::CHAR, T::DATE, "21723-00-00", false},
        {"2001-02-03x", T::CHAR, T::DATE, "2001-02-03", false},
        {"2001-13-01", T::CHAR, T::DATE, "2001-13-01", false},
        {"67537-01-01", T::CHAR, T::DATE, "2001-01-01", false},
        {"2001-02-03 04:05:06", T::CHAR, T::DATE, "2001-02-03", false},
        {"10:20", T::CHAR, T::TIME, "10:20:00", true},
        {"24:00:00", T::CHAR, T::TIME, "24:00:00", false},
        {"10:20:30:40", T::CHAR, T::TIME, "10:20:30", false},
        {"2001-02-03 04:05", T::CHAR, T::TIMESTAMP, "2001-02-03 04:05:00.000000000", true},
        {"2001-02-03 04:05:06.05", T::CHAR, T::TIMESTAMP, "2001-02-03 04:05:06.050000000", true},
        {"2001-02-03T04:05:06.1234567891+01", T::CHAR, T::TIMESTAMP,
         "2001-02-03 04:05:06.123456789", true},
        {"2001-02-03 04:05:06+05", T::CHAR, T::TIMESTAMP, "2001-02-03 04:05:06.000000000", true},
        {"2001-02-03 04:05-05", T::CHAR, T::TIMESTAMP, "2001-02-03 04:05:00.000000000", true},
        {"2001-02-03 04:05:06.5", T::TIMESTAMP, T::DATE, "2001-02-03", true},
        {"2001-02-03 04:05:06.5", T::TIMESTAMP, T::TIME, "04:05:06", true},
        {"2001-02-03", T::DATE, T::TIMESTAMP, "2001-02-03 00:00:00.000000000", true},
        {"04:05:06", T::TIME, T::TIMESTAMP, "0000-00-00 04:05:06.000000000", true},
        {"04:05:06", T::TIME, T::DATE, "0000-00-00", false},
        {"2001-02-03", T::DATE, T::SLONG, "0", false},
    };
    for (const Reading& reading : readings) {
        VDataValue from, to;
        from.SetType(reading.fromType);
        // The type is set before, so the text is converted to it here, and the reading below
        // starts from a real value of that type.
        from.SetCHAR(reading.from);
        to.SetType(reading.toType);
        EXPECT_EQ(Pass(from, reading.toType, to), reading.isRead)
            << reading.from << " as " << reading.toType;
        EXPECT_EQ(Text(to), reading.text) << reading.from << " as " << reading.toType;
    }
}

TEST(VDataValue, TellsWhatDidNotFit) {
    using Set = std::function<bool(VDataValue&)>;
    // A setter can store something and still leave an error. 70000 in a SSHORT keeps 70000 - 65536
    // = 4464, and 40000 becomes -25536; both return true with error 4. A double of 1e10 doesn't
    // fit a SLONG and gives 0 and false. Setting text knows no base: "0x10" stops at the x and
    // gives 0, while the getter above reads such texts as hexadecimal.
    const struct {
        int type;
        Set set;
        const char* text;
        bool isSet;
        unsigned long error;
    } cases[] = {
        {VDataType::SSHORT, [](auto& v) { return v.SetSLONG(70000); }, "4464", true, 4},
        {VDataType::SSHORT, [](auto& v) { return v.SetDOUBLE(32767.5); }, "32767", true, 4},
        {VDataType::SSHORT, [](auto& v) { return v.SetULONG(40000); }, "-25536", true, 4},
        {VDataType::SLONG, [](auto& v) { return v.SetDOUBLE(1e10); }, "0", false, 4},
        {VDataType::SLONG, [](auto& v) { return v.SetCHAR("12x"); }, "12", true, 4},
        {VDataType::SLONG, [](auto& v) { return v.SetCHAR("0x10"); }, "0", true, 4},
        {VDataType::SLONG, [](auto& v) { return v.SetCHAR("3000000000"); }, "2147483647", true, 4},
        {VDataType::ULONG, [](auto& v) { return v.SetCHAR("-1"); }, "4294967295", true, 0},
        {VDataType::ULONG, [](auto& v) { return v.SetDOUBLE(3e9); }, "3000000000", true, 0},
        {VDataType::DOUBLE, [](auto& v) { return v.SetCHAR("1.5e3"); }, "1500.000000", true, 0},
        {VDataType::DOUBLE, [](auto& v) { return v.SetCHAR("1e-400"); }, "0.000000", false, 4},
        {VDataType::DOUBLE, [](auto& v) { return v.SetCHAR("-1e400"); }, "-inf", false, 4},
        {VDataType::CHAR, [](auto& v) { return v.SetSLONG(5000000000); }, "5000000000", true, 0},
        {VDataType::DATE, [](auto& v) { return v.SetSLONG(1); }, "0000-00-00", false, 0},
        {VDataType::BINARY, [](auto& v) { return v.SetSLONG(1); }, "", false, 4},
    };
    for (auto& c : cases) {
        VDataValue value;
        value.SetType(c.type);
        EXPECT_EQ(c.set(value), c.isSet) << c.text;
        EXPECT_EQ(value.GetErrorCode(), c.error) << c.text;
        EXPECT_EQ(Text(value), c.text);
    }

    VDataValue null;
    long number = 5;
    // Reading a null value fails, but still overwrites the variable with 0, so a caller can't keep
    // a default in it.
    EXPECT_FALSE(null.GetSLONG(number));
    EXPECT_EQ(number, 0);
    EXPECT_EQ(null.GetErrorCode(), VDataValue::IsNull);
    EXPECT_TRUE(null.GetCHAR().GetNull());
}

TEST(VDataValue, ComparesByValue) {
    VDataValue null, date, moment;
    date.SetDATE({2001, 2, 3});
    moment.SetTIMESTAMP({2001, 2, 3, 4, 5, 6, 0});
    unsigned long one = 1;
    VDataValue unsignedOne;
    unsignedOne.SetULONG(one);
    // Text is compared as a number when the other side is one, so " 7" equals 7, and -1 stays
    // below an unsigned 1. Null equals null and is less than 0 and the empty text. The left side
    // decides for dates: a date equals a moment on the same day, but the moment is greater than
    // the date, which then counts as midnight.
    const struct {
        VDataValue a, b;
        const char* signs;  // those of == < > that hold
    } cases[] = {
        {"10", "9", ">"},
        {"abc", "abd", "<"},
        {"Abc", "abc", "<"},
        {" 7", 7, "="},
        {"Nan", "Nan", "="},
        {-1, unsignedOne, "<"},
        {1.5, "1.5", "="},
        {null, null, "="},
        {null, 0, "<"},
        {"", null, ">"},
        {date, "2001-2-3", "="},
        {date, moment, "="},
        {moment, date, ">"},
        {date, 5, ">"},
        {VBuffer(2, "ab"), VBuffer(2, "ab"), "=>"},
        {VBuffer(2, "ab"), VBuffer(2, "ac"), ">"},
    };
    // The three operators are asked separately, so a pair for which two of them hold, or none,
    // shows up in the signs.
    for (auto& c : cases) {
        std::string signs;
        if (c.a == c.b)
            signs += '=';
        if (c.a < c.b)
            signs += '<';
        if (c.a > c.b)
            signs += '>';
        EXPECT_EQ(signs, c.signs) << Text(c.a) << " and " << Text(c.b);
    }

    const VDataValue amount = "7.5";
    EXPECT_TRUE(amount == 7.5 && amount != 7 && amount > 7 && 8u >= amount);
    EXPECT_TRUE(amount < 5000000000 && null < 0);
    EXPECT_TRUE(VDataValue(5000000000) == 5e9 && VDataValue(-5000000000) < amount);
}

TEST(VDataValue, PassesNumbersOfAnyWidth) {
    VDataValue value = 5000000000;
    // The number needs more than 32 bits, so this test relies on a long of 64 bits.
    const long whole = value;
    EXPECT_EQ(whole, 5000000000);
    VDataValue null;
    // A null value has no type yet and takes one that is wide enough for the number.
    EXPECT_TRUE(null.SetValue(6000000001L));
    EXPECT_EQ(static_cast<unsigned long>(null), 6000000001);
    VDataValue unsignedNumber = 4000000000u, real = -5e9;
    EXPECT_EQ(static_cast<long>(unsignedNumber), 4000000000);
    EXPECT_EQ(static_cast<long>(real), -5000000000);

    const int count = VDataValue("7");
    const float part = VDataValue(2.5);
    EXPECT_EQ(count + part, 9.5);
    size_t size = 0;
    EXPECT_TRUE(VDataValue(short{3}).GetValue(size));
    EXPECT_EQ(size, 3);
    int tooSmall;
    // 5000000000 doesn't fit an int of 32 bits, so the call fails and leaves an error instead of
    // passing on the low part.
    EXPECT_FALSE(value.GetValue(tooSmall));
    EXPECT_EQ(value.GetErrorCode(), VDataValue::NotConverted);
}

TEST(VDataValue, SharesItsContentsUntilOneIsSet) {
    VDataValue a = 5;
    VDataValue b = a;
    // A copy points to the same memory until one of the two is set.
    EXPECT_EQ(a.GetData(), b.GetData());
    // Assigning a value to itself must not release the contents it is about to take.
    b = std::as_const(b);
    a.SetSLONG(6);
    EXPECT_EQ(b.GetSLONG(), 5);

    b = a;
    b.SetType(VDataType::CHAR);
    EXPECT_EQ(a.GetType(), VDataType::SLONG);
    EXPECT_EQ(Text(b), "6");
    VDataValue c = a;
    // Unlike the setters, CopyInto writes to the shared contents, so the copy c changes along with
    // a.
    EXPECT_TRUE(a.CopyInto("17"));
    EXPECT_EQ(c.GetSLONG(), 17);
}

TEST(VDataValue, ReadsTheMemoryThatItIsBoundTo) {
    // As a query binds a column, hands out its value and fetches the next row.
    int32_t buffer = 1;
    VDataValueReference* contents = VDVFactory::Allocate(VDataType::SLONG);
    // The contents read the variable itself and hold no copy of it, so a new number in the buffer
    // shows in each value that shares them.
    contents->SetData(&buffer, false);
    VDataValue column(contents, false);
    VDataValue handedOut = column;
    buffer = 2;
    EXPECT_EQ(handedOut.GetSLONG(), 2);
    // The other values get their own copy of the current number, 2, while column stays bound to
    // the buffer. To keep values that were handed out, this has to happen before the next row
    // overwrites the buffer.
    contents->DetachReferences(&column);
    buffer = 3;
    EXPECT_EQ(handedOut.GetSLONG(), 2);
    EXPECT_EQ(column.GetSLONG(), 3);

    char text[8] = "";
    contents = VDVFactory::Allocate(VDataType::CHAR);
    contents->SetData(text, false);
    contents->SetSize(sizeof text);
    VDataValue name(contents, false);
    // The buffer has eight characters, so seven are stored, followed by the terminating zero. The
    // text is cut, but the call succeeds.
    EXPECT_TRUE(name.SetCHAR("0123456789"));
    EXPECT_STREQ(text, "0123456");

    char bytes[2] = {};
    contents = VDVFactory::Allocate(VDataType::BINARY);
    contents->SetData(bytes, false);
    contents->SetSize(sizeof bytes);
    VDataValue picture(contents, false);
    // Bytes aren't cut as text is: three don't fit into two, so the call fails with an error.
    EXPECT_FALSE(picture.SetBINARY(VBuffer(3, "abc")));
    EXPECT_EQ(picture.GetErrorCode(), VDataValue::NotConverted);
    EXPECT_TRUE(picture.SetBINARY(VBuffer(2, "ab")));
    EXPECT_EQ(bytes[1], 'b');
}

TEST(VDataValue, OwnsMemoryThatItIsGiven) {
    VDataValueReference* contents = VDVFactory::Allocate(VDataType::CHAR);
    contents->SetData(new char[4]{'a', 'b', 'c', 0}, false);
    contents->SetSize(4);
    // From here on the contents answer for the array, which the test itself doesn't delete.
    EXPECT_TRUE(contents->AcquireDataResponsibility());
    VDataValue value(contents, false);
    EXPECT_EQ(Text(value), "abc");
    // The four characters given above are too few for this text, so the value has to get more
    // memory. Its size then counts the terminating zero, its length doesn't.
    value.SetCHAR(std::string(200, 'x').c_str());
    EXPECT_EQ(value.GetLength(), 200);
    EXPECT_EQ(value.GetSize(), 201);
}

TEST(VDataValue, KeepsTextAndBytesWhole) {
    VDataValue text;
    text.SetCHAR("");
    // The four bytes are A, B, zero and C. As the value is text, it ends at the zero and C is
    // lost.
    EXPECT_TRUE(text.SetBINARY(VBuffer(4, "AB\0C")));
    EXPECT_EQ(Text(text), "AB");
    VBuffer bytes(10);
    // The buffer shrinks from ten bytes to three: the two characters and the terminating zero.
    EXPECT_TRUE(text.GetBINARY(bytes));
    EXPECT_EQ(bytes, VBuffer(3, "AB"));

    // Characters that the code page lacks aren't lost until somebody else gets the bytes.
    const char16_t* const city = u"\u0141\u00F3d\u017A";
    text = VString(city);
    VDataValue copy = text;
    // Gives the copy contents of its own, which must carry over the wide characters and not just
    // the bytes of the code page.
    copy.CopyOnWrite(true);
    EXPECT_EQ(copy.GetCHAR(), city);
    // The new text must also replace the wide characters kept before, or GetCHAR would still
    // return the old city.
    copy.SetCHAR("Lodz");
    EXPECT_EQ(copy.GetCHAR(), "Lodz");

    VDataValue binary = VBuffer(2, "\x1F\xA0");
    // The low half of a byte comes first: 1F is written as F1 and A0 as 0A. The change of type
    // below keeps these digits as text.
    EXPECT_EQ(Text(binary), "F10A");
    binary.SetType(VDataType::CHAR);
    EXPECT_EQ(Text(binary), "F10A");
}

}  // namespace
