// What the clients of cursors get into their memory, and what is read from there.

#include <gtest/gtest.h>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "foreigngrid.h"
#include "vodbc.h"
#include "vquerycursor.h"

using platform::Held;

namespace {

// The columns of the query carry this GUID together with their number; DescribeThoseOfTheQuery
// expects the columns cursor to report the same one, and another for the bookmark column.
constexpr GUID kQueryColumns{
    0x88C8D399, 0x863C, 0x101B, {0xAC, 0x3B, 0, 0xAA, 0, 0x44, 0x77, 0x3D}};

// Numbers count from 1 as in Columns below. A number without a column, such as 10 for this table,
// makes SetBindings answer DB_E_NOCOLUMN.
DBCOLUMNID ColumnID(LONG number) {
    return {kQueryColumns, DBCOLKIND_GUID_NUMBER, number};
}

// Copies the bytes instead of dereferencing a cast pointer, because the tests put values at odd
// offsets such as 1, 5 and 9. T has to be trivially copyable.
template <class T>
T Take(const void* place) {
    T value;
    std::memcpy(&value, place, sizeof value);
    return value;
}

// A null pointer becomes the word "null", which is also what the tests expect of outsider.Run for
// a null in the table, so both sides compare as plain strings.
std::string ToText(const char16_t* text) {
    return text ? VString(text).GetAnsiText() : "null";
}

// Ten significant digits tell a date with its time exactly enough (35864.75) and give 1e30 as
// "1e+30", the spelling used in kValues.
std::string ToText(double number) {
    char text[40];
    std::snprintf(text, sizeof text, "%.10g", number);
    return text;
}

// Two hexadecimal digits for a byte, plus the terminator that snprintf needs. With a size of 0 the
// pointer is not touched, so the empty BLOB of a null value may have a null pointer.
std::string ToDigits(const BYTE* bytes, size_t size) {
    std::string text;
    for (size_t i = 0; i < size; i++) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02X", bytes[i]);
        text += digits;
    }
    return text;
}

// A value in a client's memory, as text.
std::string Tell(DWORD type, bool isVariant, const BYTE* place, ULONG length) {
    // The length counts bytes and is used only for wide texts and for bytes in place; the other
    // types know their own end. For most types a variant makes no difference here, as the caller
    // passes the place of the value inside it. Only a BLOB and a column id are one pointer further
    // away.
    switch (type) {
    case VT_I2:
    case VT_BOOL: return std::to_string(Take<SHORT>(place));
    case VT_UI2: return std::to_string(Take<WORD>(place));
    case VT_I4: return std::to_string(Take<LONG>(place));
    case VT_R4: return ToText(Take<float>(place));
    case VT_R8:
    case VT_DATE: return ToText(Take<double>(place));
    case VT_CY: return std::to_string(Take<int64_t>(place));
    case VT_BSTR: {
        // Reading a BSTR also frees it, after the text was copied, so a place may be told only
        // once. ExchangeSingleValues, which still needs the BSTR afterwards, doesn't call this for
        // it.
        const BSTR text = Take<BSTR>(place);
        const std::string told = ToText(text);
        ::SysFreeString(text);
        return told;
    }
    case VT_LPSTR: return Take<const char*>(place) ? Take<const char*>(place) : "null";
    case VT_LPWSTR: {
        const std::vector<char16_t> text(length / 2);  // it may lie anywhere
        // The pointer has to be tested before the copy. The length includes the terminator, so 18
        // bytes make 9 units and ToText finds its end within the vector.
        if (!Take<const void*>(place))
            return "null";
        std::memcpy(const_cast<char16_t*>(text.data()), Take<const void*>(place), length);
        return ToText(text.data());
    }
    case VT_BLOB: {
        // A row holds the BLOB structure itself, a variant only a pointer to it. In both cases the
        // bytes lie elsewhere, at pBlobData.
        const BLOB blob = Take<BLOB>(isVariant ? Take<const BYTE*>(place) : place);
        return ToDigits(blob.pBlobData, blob.cbSize);
    }
    // 24 is the size of a DBCOLUMNID: 16 bytes of GUID, 4 of kind and 4 of number. The value in
    // row 3 of the table has just as many bytes.
    case DBTYPE_COLUMNID: return ToDigits(isVariant ? Take<const BYTE*>(place) : place, 24);
    case DBTYPE_BYTES: return ToDigits(place, length);
    // The characters themselves lie in the place, so this relies on the cursor having written a
    // terminator even where it cut the text.
    case DBTYPE_CHARS: return reinterpret_cast<const char*>(place);
    case DBTYPE_WCHARS: {
        std::vector<char16_t> text(length / 2);
        // The place may be odd, so the units are copied to aligned memory before they are read as
        // char16_t.
        std::memcpy(text.data(), place, length);
        return ToText(text.data());
    }
    default: return "?";
    }
}

// The order is that of the columns in the create table statement, starting at 1. The values serve
// as column numbers in bindings and as indexes into the query, so a new column must be added at
// the same position in both.
enum Columns { kId = 1, kNumber, kReal, kPrice, kDay, kTime, kText, kBytes, kLong };

class CursorRows : public VODBCTest {
protected:
    CursorRows() {
        // Row 1 has ordinary values with letters of one, two and four UTF-8 bytes, row 2 has nulls
        // in everything but its id, and row 3 has extremes: a number too big for a SHORT, a real
        // too big for a currency and bytes as long as a DBCOLUMNID. ExchangeSingleValues takes row
        // 2 for the null one by its number.
        outsider.Run(
            "create table t (id integer primary key, number integer, real double,"
            "                price decimal(10,2), day date, moment timestamp, text varchar(10),"
            "                bytes varbinary(24), long text);"
            "insert into t values (1, -5, 2.5, 12.35, '1998-03-10', '1998-03-10 18:00:00',"
            "                      'Größe 😀', x'010203', 'long'),"
            "                     (2, null, null, null, null, null, null, null, null),"
            "                     (3, 65535, 1e30, 1, '1998-03-11', '1998-03-11 00:00:00', 'Gr',"
            "                      x'000102030405060708090A0B0C0D0E0F1011121314151617', 'Gr')");
        // Sorting by id makes the position of a row equal to its id, which GoTo and the
        // comparisons with GetCurrentRow depend on.
        query.SetSQL("select * from t order by id");
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        EXPECT_TRUE(query.Open()) << TellErrors(query);
        Held<IUnknown> made;
        *made.Receive() = VCreateQueryICursor(&query);
        // The three interfaces are asked of one object, so a move through the cursor decides which
        // row the editor changes and where the finder's current row is.
        cursor = Held<ICursorScroll>::From(made.Get());
        editor = Held<ICursorUpdateARow>::From(made.Get());
        finder = Held<ICursorFind>::From(made.Get());
    }

    // Goes to a row counted from 1, wherever the cursor stood: the one-byte bookmark 2 means
    // before the first row, and from there the offset 3 leads to row 3. With a fetch, rows are
    // read from that row on.
    HRESULT GoTo(int row, DBFETCHROWS* fetch = nullptr) {
        BYTE before = 2;
        LARGE_INTEGER offset{};
        offset.QuadPart = row;
        return cursor->Move(1, &before, offset, fetch);
    }
    // Flags of 0 replace the earlier bindings and 1 adds to them. A row length of 0 lets the
    // cursor calculate it from the bindings.
    HRESULT Bind(std::vector<DBCOLUMNBINDING> bindings, ULONG rowLength = 0, DWORD flags = 0) {
        return cursor->SetBindings(bindings.size(), bindings.data(), rowLength, flags);
    }

    // Members are destroyed in reverse order, so the interfaces declared after the query are
    // released while it still exists. Keep it first.
    VQuery query{&transaction};
    Held<ICursorScroll> cursor;
    Held<ICursorUpdateARow> editor;
    Held<ICursorFind> finder;
};

// --- Values ---

const struct ValueCase {
    int row;
    Columns column;
    DWORD type;
    // The most bytes the client allows, terminator included; 0 sets no limit. With 4 bytes for
    // "Größe" only "Gr" fits, because the ö takes two bytes and the terminator one.
    ULONG maximum;
    // "kept" marks values that can't be converted or don't fit at all, where the memory must stay
    // as it was. A currency counts ten-thousandths, so 12.35 is 123500. A date counts days with
    // the time as a fraction, so 18:00 adds 0.75.
    std::string text;  // as stored
    // In bytes with the terminator, and 0 for other types. "Größe 😀" has 1+1+2+2+1+1+4 = 12 bytes
    // in UTF-8 and so 13; in UTF-16 it has 8 units, the last two a surrogate pair, and so (8+1)*2
    // = 18. A maximum of 17 would split the pair, so 6 units remain: 14 bytes.
    ULONG length;      // of texts and bytes
} kValues[] = {
    {1, kNumber, VT_I2, 0, "-5", 0},
    {1, kNumber, VT_I4, 0, "-5", 0},
    {3, kNumber, VT_UI2, 0, "65535", 0},
    {1, kNumber, VT_BOOL, 0, "-1", 0},
    {2, kNumber, VT_BOOL, 0, "0", 0},
    {1, kReal, VT_R4, 0, "2.5", 0},
    {3, kReal, VT_R8, 0, "1e+30", 0},
    {1, kPrice, VT_CY, 0, "123500", 0},
    {3, kReal, VT_CY, 0, "kept", 0},
    {1, kDay, VT_DATE, 0, "35864", 0},
    {1, kTime, VT_DATE, 0, "35864.75", 0},
    {2, kTime, VT_DATE, 0, "0", 0},
    {1, kText, VT_DATE, 0, "kept", 0},
    {1, kText, VT_BSTR, 0, "Größe 😀", 0},
    {1, kPrice, VT_BSTR, 0, "12.35", 0},
    {1, kText, VT_LPSTR, 0, "Größe 😀", 13},
    {1, kText, VT_LPSTR, 5, "Grö", 5},
    {1, kText, VT_LPSTR, 4, "Gr", 3},  // and no half letter
    {1, kText, VT_LPSTR, 1, "", 1},
    {2, kText, VT_LPSTR, 0, "null", 0},
    {1, kText, VT_LPWSTR, 0, "Größe 😀", 18},
    {1, kText, VT_LPWSTR, 17, "Größe ", 14},
    {1, kText, VT_LPWSTR, 9, "Grö", 8},
    {1, kText, VT_LPWSTR, 1, "kept", 0},
    {1, kBytes, VT_BLOB, 0, "010203", 3},
    {1, kBytes, VT_BLOB, 2, "0102", 2},
    {2, kBytes, VT_BLOB, 0, "", 0},
    {3, kBytes, DBTYPE_COLUMNID, 0, "000102030405060708090A0B0C0D0E0F1011121314151617", 24},
    {1, kBytes, DBTYPE_COLUMNID, 0, "kept", 0},
    {1, kBytes, DBTYPE_BYTES, 2, "0102", 2},
    {1, kText, DBTYPE_CHARS, 4, "Gr", 3},
    {2, kText, DBTYPE_CHARS, 1, "", 1},
    {1, kText, DBTYPE_WCHARS, 18, "Größe 😀", 18},
    {1, kText, DBTYPE_WCHARS, 1, "kept", 0},
};

// Many cases share row and column, so a failure can only be told apart with the type, the maximum
// and the variant in its trace.
std::string Name(const ValueCase& value, bool isVariant) {
    return "row " + std::to_string(value.row) + ", column " + std::to_string(value.column) +
           ", type " + std::to_string(value.type) + ", maximum " + std::to_string(value.maximum) +
           (isVariant ? ", in a variant" : "");
}

// As columns come that are shown by lists.
TEST_F(CursorRows, HaveDatesThatAreWrittenAsTexts) {
    // The long column is text, and here its content can be read as a date, unlike "Größe 😀", which
    // is kept in kValues. The query is resubmitted to have the changed row.
    outsider.Run("update t set long = '1998-03-10' where id = 1");
    EXPECT_TRUE(query.Resubmit());
    double date = 0;
    DBFETCHROWS fetch{1, 0, &date};
    ASSERT_EQ(Bind({{ColumnID(kLong), 0, 0, DB_NOVALUE, DB_NOVALUE, 0, VT_DATE}}), S_OK);
    EXPECT_EQ(GoTo(1, &fetch), S_OK);
    EXPECT_EQ(date, 35864);
}

// The row's memory begins at an odd place, and ends with the row.
TEST_F(CursorRows, HaveValuesInAllForms) {
    for (const ValueCase& value : kValues) {
        for (const bool isVariant : {false, true}) {
            // Types from DBTYPE_BYTES on put their content right into the row, which a variant
            // can't do; AreAsLongAsTheirBindingsNeed has such a binding refused.
            if (isVariant && value.type >= DBTYPE_BYTES)
                continue;
            SCOPED_TRACE(Name(value, isVariant));
            const DWORD binding = isVariant ? DBBINDING_VARIANT : 0;
            ULONG rowLength = 0;
            // The length goes to byte 1, the info to byte 5 and the data to byte 9, so none of
            // them is aligned, and byte 0 belongs to nothing.
            ASSERT_EQ(Bind({{ColumnID(value.column), 9, value.maximum, 1, 5, binding, value.type}}),
                      S_OK);
            // The memory gets just the length the cursor calculated, so a value written beyond it
            // would leave the allocation and not hide in spare bytes.
            cursor->GetBindings(nullptr, nullptr, &rowLength);
            const auto memory = std::make_unique<BYTE[]>(rowLength);
            // The filling shows what was written. For a value that is "kept", all bytes must still
            // be 0xEE, those of length and info included.
            std::fill_n(memory.get(), rowLength, 0xEE);
            const auto space = std::make_unique<BYTE[]>(100);
            // Pointed-to texts and the bytes of BLOBs go to the separate 100 bytes, and the row
            // only gets pointers into them.
            DBFETCHROWS fetch{1, 0, memory.get(), space.get(), 100};
            // Any success code will do, since a value that can't be converted doesn't fail the
            // fetch; its row is returned and counted like the others.
            ASSERT_GE(GoTo(value.row, &fetch), S_OK);
            ASSERT_EQ(fetch.cRowsReturned, 1u);
            if (value.text == "kept") {
                EXPECT_EQ(std::count(memory.get(), memory.get() + rowLength, 0xEE), rowLength);
                continue;
            }
            if (isVariant) {
                EXPECT_EQ(Take<VARTYPE>(&memory[9]), value.type);
            }
            EXPECT_EQ(Take<ULONG>(&memory[1]), value.length);
            // In a row, nulls and cut texts have DBINFO_NONE too. A null shows only in the value:
            // 0 for numbers, a null pointer for texts, an empty BLOB.
            EXPECT_EQ(Take<DWORD>(&memory[5]), DBINFO_NONE);
            // The value in a variant comes 8 bytes after its start, behind the type and the
            // reserved words: 9 + 8 = 17.
            EXPECT_EQ(Tell(value.type, isVariant, &memory[isVariant ? 17 : 9], value.length),
                      value.text);
        }
    }
}

// Single values come in the same forms, but texts themselves are where a row has pointers to them.
// What a client got, it can set elsewhere.
TEST_F(CursorRows, ExchangeSingleValues) {
    for (const ValueCase& value : kValues) {
        for (const bool isVariant : {false, true}) {
            if (isVariant && value.type >= DBTYPE_BYTES)
                continue;
            SCOPED_TRACE(Name(value, isVariant));
            // GetColumn writes the characters themselves where a VT_LPSTR or VT_LPWSTR is asked
            // for without a variant, so the memory has to be read as if it were DBTYPE_CHARS or
            // DBTYPE_WCHARS.
            const DWORD type = isVariant                 ? value.type
                               : value.type == VT_LPSTR  ? DBTYPE_CHARS
                               : value.type == VT_LPWSTR ? DBTYPE_WCHARS
                                                         : value.type;
            // GetColumn refuses texts and BLOBs without a maximum, as the end of
            // TakeValuesAsClientsHaveThem shows, so cases without one get 50, more than any value
            // in the table needs.
            const ULONG maximum = value.maximum ? value.maximum : 50;
            // Next to the maximum there is room for what describes the value: 32 bytes for a
            // variant and 16 for a BLOB structure. Contents in place need only the maximum, and 24
            // bytes hold a column id or anything smaller.
            const size_t size = isVariant              ? 32 + maximum
                                : type == VT_BLOB      ? 16 + maximum
                                : type >= DBTYPE_BYTES ? maximum
                                                       : 24;
            const auto memory = std::make_unique<BYTE[]>(size);
            DBBINDPARAMS parameters{.cbMaxLen = maximum,
                                    .dwBinding = isVariant ? DBBINDING_VARIANT : 0,
                                    .dwDataType = value.type,
                                    .pData = memory.get()};
            DBCOLUMNID column = ColumnID(value.column);
            GoTo(value.row);
            // GetColumn is called within an edit, which Cancel ends without writing anything to
            // the row.
            ASSERT_EQ(editor->BeginUpdate(DBUPDATE_EDIT), S_OK);
            EXPECT_EQ(editor->GetColumn(&column, &parameters, nullptr), S_OK);
            EXPECT_EQ(editor->Cancel(), S_OK);
            const bool isNull = value.row == 2;
            // Here the info tells nulls and failed conversions apart, which a row doesn't do. The
            // call itself returns S_OK in both cases.
            EXPECT_EQ(parameters.dwInfo, value.text == "kept" ? DBINFO_NOTCONVERTED
                                         : isNull             ? DBINFO_NULL
                                                              : DBINFO_NONE);
            if (value.text == "kept" || isNull)
                continue;
            // Only a lower bound, because the table has 0 for numbers, dates and BSTRs, whatever
            // length is reported for them.
            EXPECT_GE(parameters.cbVarDataLen, value.length);
            const BYTE* const place = &memory[isVariant ? 8 : 0];
            // Tell would free the BSTR that SetColumn is to read below. Its content is checked by
            // what arrives in the table.
            if (value.type != VT_BSTR) {
                EXPECT_EQ(Tell(type, isVariant, place, value.length), value.text);
            }
            // Cut values would not equal the original. Texts got in place can't go back with the
            // same parameters either: for VT_LPSTR, SetColumn expects a pointer in the memory, not
            // the characters.
            if (value.maximum || type != value.type)
                continue;

            // Each case starts with a fresh row of nulls, so nothing from the case before can pass
            // for its result. After the ids 1, 2 and 3 it is the fourth row.
            outsider.Run("delete from t where id = 9; insert into t (id) values (9)");
            query.Resubmit();
            GoTo(4);
            ASSERT_EQ(editor->BeginUpdate(DBUPDATE_EDIT), S_OK);
            // The parameters go back as GetColumn left them, with its length and info, so both
            // calls must understand these fields alike.
            EXPECT_EQ(editor->SetColumn(&column, &parameters), S_OK);
            EXPECT_EQ(editor->Update(nullptr, nullptr, nullptr), S_OK) << TellErrors(query);
            const std::string read = std::string("select ") +
                                     query[value.column].GetName().GetAnsiText() +
                                     " from t where id = ";
            // Check boxes have 1 for what is true.
            EXPECT_EQ(outsider.Run(read + "9"),
                      value.type == VT_BOOL ? "1" : outsider.Run(read + std::to_string(value.row)));
            // The last use of the BSTR is over; its text was never told, so it has not been freed
            // yet.
            if (value.type == VT_BSTR)
                ::SysFreeString(Take<BSTR>(place));
        }
    }
}

TEST_F(CursorRows, TakeValuesAsClientsHaveThem) {
    char16_t wide[] = u"Tür";
    const struct {
        DWORD type, binding;
        // Reaches SetColumn as a pointer to this pointer, or inside a variant.
        const void* data;
        ULONG length;
        // DBINFO_NULL wins over the data: with it "pointed" is stored as null.
        DWORD info;
        // As the empty string means refusal here, storing an empty text can't be a case of this
        // table and is tested in the loop after it.
        std::string stored;  // or empty, when it is refused
    } cases[] = {
        {VT_LPSTR, 0, "pointed", 0, DBINFO_NONE, "pointed"},
        {VT_LPWSTR, 0, wide, 0, DBINFO_NONE, "Tür"},
        {VT_LPSTR, 0, nullptr, 0, DBINFO_NONE, "null"},
        {VT_LPSTR, 0, "pointed", 0, DBINFO_NULL, "null"},
        {VT_I8, 0, "pointed", 0, DBINFO_NONE, ""},
        {VT_LPSTR, DBBINDING_VARIANT, "pointed", 0, DBINFO_NONE, "pointed"},
        {DBTYPE_ANYVARIANT, DBBINDING_VARIANT, "pointed", 0, DBINFO_NONE, "pointed"},
        {DBTYPE_ANYVARIANT, 0, "pointed", 0, DBINFO_NONE, ""},
        {VT_BSTR, DBBINDING_VARIANT, "pointed", 0, DBINFO_NONE, ""},  // but it is no BSTR
    };
    DBCOLUMNID column = ColumnID(kText);
    for (const auto& [type, binding, data, length, info, stored] : cases) {
        SCOPED_TRACE(std::to_string(type) + " " + std::to_string(binding));
        // The variant is a VT_LPSTR whatever type the case names. DBTYPE_ANYVARIANT accepts the
        // type found inside, while VT_BSTR contradicts it and is refused.
        VARIANT variant{.vt = VT_LPSTR, .byref = const_cast<void*>(data)};
        const void* pointer = data;
        DBBINDPARAMS parameters{.cbMaxLen = 0,
                                .dwBinding = binding,
                                .dwDataType = type,
                                .cbVarDataLen = length,
                                .dwInfo = info,
                                .pData = binding ? static_cast<void*>(&variant) : &pointer};
        GoTo(1);
        ASSERT_EQ(editor->BeginUpdate(DBUPDATE_EDIT), S_OK);
        // A refused value doesn't end the edit: Update still succeeds, without a change to the
        // column, and the next case can begin its own edit.
        EXPECT_EQ(SUCCEEDED(editor->SetColumn(&column, &parameters)), !stored.empty());
        EXPECT_EQ(editor->Update(nullptr, nullptr, nullptr), S_OK);
        if (!stored.empty()) {
            EXPECT_EQ(outsider.Run("select text from t where id = 1"), stored);
        }
    }
    // Lengths that leave no room for the end.
    for (const DWORD type : {DBTYPE_CHARS, DBTYPE_WCHARS}) {
        // One byte is just the terminator of a narrow text and less than one unit of a wide text.
        // Both lengths must store an empty text and not null, and the memory is no longer than
        // said, so reading further would leave it.
        for (const ULONG length : {0, 1}) {
            const auto data = std::make_unique<BYTE[]>(length);
            DBBINDPARAMS parameters{
                .cbMaxLen = 10, .dwDataType = type, .cbVarDataLen = length, .pData = data.get()};
            editor->BeginUpdate(DBUPDATE_EDIT);
            EXPECT_EQ(editor->SetColumn(&column, &parameters), S_OK);
            EXPECT_EQ(editor->Update(nullptr, nullptr, nullptr), S_OK);
            EXPECT_EQ(outsider.Run("select text from t where id = 1"), "");
        }
    }
    // In rows these types may go without a maximum, as their contents have a room of their own. A
    // single value has only pData, whose size the cursor can't know.
    for (const DWORD type : {VT_LPSTR, VT_LPWSTR, VT_BLOB}) {
        BYTE data[16];
        DBBINDPARAMS parameters{.dwDataType = type, .pData = data};
        editor->BeginUpdate(DBUPDATE_EDIT);
        EXPECT_EQ(editor->GetColumn(&column, &parameters, nullptr), DB_E_BADBINDING)
            << "nobody says how long it may be";
        editor->Cancel();
    }
}

// --- Layouts ---

TEST_F(CursorRows, AreAsLongAsTheirBindingsNeed) {
    const ULONG none = DB_NOVALUE;
    // Four bytes from byte 4 on make a row of 8 bytes; with the text below, 20 bytes from byte 8
    // on, it has 28.
    const DBCOLUMNBINDING number{ColumnID(kNumber), 4, 0, none, none, 0, VT_I4};
    const DBCOLUMNBINDING text{ColumnID(kText), 8, 20, none, none, 0, DBTYPE_CHARS};
    // Takes the binding by value, so the cases get altered copies and the two originals stay
    // usable.
    auto with = [](DBCOLUMNBINDING binding, auto change) {
        change(binding);
        return binding;
    };
    using Binding = DBCOLUMNBINDING;
    const struct {
        const char* name;
        std::vector<Binding> bindings;
        ULONG rowLength, flags;
        HRESULT result;
        // What GetBindings tells after the call. A refused call leaves the former bindings in
        // force, so the expectation depends on the cases before it: "too short" still has 1 and 8
        // from "nothing more". Binding the same column again replaces it, so "replaced" still
        // counts 2. Don't reorder the cases.
        ULONG count, length;  // afterwards
    } cases[] = {
        {"one", {number}, 0, 0, S_OK, 1, 8},
        {"nothing more", {}, 0, 1, S_OK, 1, 8},
        {"too short", {number, text}, 27, 0, DB_E_ROWTOOSHORT, 1, 8},
        {"added", {text}, 0, 1, S_OK, 2, 28},
        {"replaced", {with(text, [](Binding& b) { b.cbMaxLen = 30; })}, 50, 1, S_OK, 2, 50},
        {"length last", {with(number, [](Binding& b) { b.obVarDataLen = 60; })}, 0, 0, S_OK, 1, 64},
        {"only its length",
         {with(text, [](Binding& b) { b.obData = DB_NOVALUE, b.obInfo = 0; })},
         0,
         0,
         S_OK,
         1,
         4},
        {"not stored",
         {with(number, [](Binding& b) { b.dwDataType = VT_I8; })},
         0,
         0,
         S_OK,
         1,
         128},
        {"all", {number, text}, 0, 0, S_OK, 2, 28},
        {"no maximum",
         {with(text, [](Binding& b) { b.cbMaxLen = 0; })},
         0,
         0,
         DB_E_BADBINDING,
         2,
         28},
        {"text in a variant",
         {with(text, [](Binding& b) { b.dwBinding = 1; })},
         0,
         0,
         DB_E_BADBINDING,
         2,
         28},
        {"unknown way",
         {with(number, [](Binding& b) { b.dwBinding = 4; })},
         0,
         0,
         DB_E_BADBINDING,
         2,
         28},
        {"unknown type",
         {with(number, [](Binding& b) { b.dwDataType = 9; })},
         0,
         0,
         DB_E_BADBINDING,
         2,
         28},
        {"any value without a variant",
         {with(number, [](Binding& b) { b.dwDataType = 511; })},
         0,
         0,
         DB_E_BADBINDING,
         2,
         28},
        {"no such column",
         {with(number, [](Binding& b) { b.columnID.lNumber = 10; })},
         0,
         0,
         DB_E_NOCOLUMN,
         2,
         28},
        {"beyond all memory",
         {with(number, [](Binding& b) { b.obData = 0xFFFFFFFE; })},
         0,
         0,
         DB_E_BADBINDING,
         2,
         28},
        {"much too long",
         {with(text, [](Binding& b) { b.cbMaxLen = 0xFFFFFFFF; })},
         0,
         0,
         DB_E_BADBINDING,
         2,
         28},
        {"unknown flags", {number}, 0, 2, E_INVALIDARG, 2, 28},
        {"cleared", {}, 0, 0, S_OK, 0, 0},
    };
    for (const auto& [name, bindings, rowLength, flags, result, count, length] : cases) {
        SCOPED_TRACE(name);
        EXPECT_EQ(Bind(bindings, rowLength, flags), result);
        // Values that no case expects, so an output that isn't written shows up.
        ULONG newCount = 9, newLength = 9;
        // The array is allocated for the caller, who has to free it. Without bindings there is
        // none, and freeing the null pointer does nothing.
        DBCOLUMNBINDING* all = nullptr;
        EXPECT_EQ(cursor->GetBindings(&newCount, &all, &newLength), S_OK);
        EXPECT_EQ(newCount, count);
        EXPECT_EQ(newLength, length);
        EXPECT_EQ(all != nullptr, count > 0);
        ::CoTaskMemFree(all);
    }
    EXPECT_EQ(cursor->SetBindings(1, nullptr, 0, 0), E_INVALIDARG);
}

TEST_F(CursorRows, FindRoomForAllTheirTexts) {
    const ULONG none = DB_NOVALUE;
    // Ten letters fill the varchar(10) and take the most bytes possible: 10*4+1 = 41 in UTF-8 and
    // (10*2+1)*2 = 42 in UTF-16. The number is the longest an integer can have, 11 characters and
    // thus 24 bytes when wide. All rows get them, so three full sets need room.
    outsider.Run("update t set text = '😀😀😀😀😀😀😀😀😀😀', number = -2147483648");
    query.Resubmit();
    for (const DWORD type : {VT_LPSTR, VT_LPWSTR}) {
        Bind({{ColumnID(kNumber), 0, 0, none, none, 0, type},
              {ColumnID(kText), 8, 0, none, none, 0, type},
              {ColumnID(kBytes), 16, 0, none, none, 0, VT_BLOB}});
        // With DBFETCH_ALLOCATES the cursor provides the rows and the room for their contents, and
        // the caller frees both blocks, as below.
        DBFETCHROWS fetch{3, DBFETCH_ALLOCATES};
        EXPECT_EQ(GoTo(1, &fetch), S_OK);
        ASSERT_EQ(fetch.cRowsReturned, 3u);
        for (int i = 0; i < 3; i++) {
            // A row is 32 bytes long: two pointers of 8 bytes and a BLOB structure of 16.
            const BYTE* const row = static_cast<BYTE*>(fetch.pData) + 32 * i;
            EXPECT_EQ(Tell(type, false, row, 24), "-2147483648");
            EXPECT_EQ(Tell(type, false, row + 8, 42), "😀😀😀😀😀😀😀😀😀😀");
            EXPECT_EQ(Take<BLOB>(row + 16).cbSize, i == 0 ? 3u : i == 1 ? 0u : 24u);
        }
        ::CoTaskMemFree(fetch.pData);
        ::CoTaskMemFree(fetch.pVarData);
    }

    // The client's own room ends after the first row's bytes.
    Bind({{ColumnID(kBytes), 0, 0, none, none, 0, VT_BLOB},
          {ColumnID(kId), 16, 0, none, none, 0, 3}});
    // A row takes 16 + 4 = 20 bytes, so the third begins at 40 and has its id at 56. The first
    // row's 3 bytes leave 2 of the room, too few for the third row's 24; its BLOB is then empty
    // and not cut, while its id still arrives and the fetch succeeds.
    BYTE rows[60]{}, room[5];
    DBFETCHROWS fetch{3, 0, rows, room, sizeof room};
    EXPECT_EQ(GoTo(1, &fetch), S_OK);
    EXPECT_EQ(Take<BLOB>(rows).cbSize, 3u);
    EXPECT_EQ(Take<BLOB>(rows + 40).cbSize, 0u);
    EXPECT_EQ(Take<LONG>(rows + 56), 3);

    // In turn: no memory for the rows and no wish to have it allocated, an unknown flag, more rows
    // than can be allocated, and no rows at all, which is allowed.
    const struct {
        DBFETCHROWS fetch;
        HRESULT result;
    } cases[] = {
        {{1, 0}, DB_E_BADFETCH},
        {{1, 4, rows}, DB_E_BADFETCH},
        {{0xFFFFFFFF, DBFETCH_ALLOCATES}, E_OUTOFMEMORY},
        {{0}, S_OK},
    };
    // The fetch is copied, as GoTo needs one it can write to. Even after a failure it must say
    // that no rows came and leave nothing to be freed.
    for (auto [fetch, result] : cases) {
        EXPECT_EQ(GoTo(1, &fetch), result);
        EXPECT_EQ(fetch.cRowsReturned, 0u);
        EXPECT_FALSE(fetch.pVarData);
    }
}

// --- Finding ---

TEST_F(CursorRows, AreFoundByTheirValues) {
    outsider.Run(
        "delete from t;"
        "insert into t (id, number, price, day, text, bytes) values"
        "(1, 1, 12.35, '1998-03-10', 'Ann', x'0102'), (2, 0, 7, '1998-03-11', 'Anna', null),"
        "(3, -1, null, null, null, null), (4, 5, 12.5, '1998-03-12', 'ann', x'0103')");
    query.Resubmit();
    // Fills the member that belongs to the type. Nothing checks that the two fit, so type and
    // field have to be chosen together.
    auto make = [](VARTYPE type, auto VARIANT::*field, auto value) {
        VARIANT variant{.vt = type};
        variant.*field = value;
        return variant;
    };
    auto text = [&](const char* text) {
        return make(VT_LPSTR, &VARIANT::pcVal, const_cast<char*>(text));
    };
    char16_t wide[] = u"Anna";
    // The same bytes as in row 4. BLOBs are found by equality only: DBSEEK_GE finds nothing in the
    // cases below, though this row is equal.
    BYTE bytes[] = {1, 3};
    BLOB blob{2, bytes};
    // Including the current row matters only where the search starts on a row: from row 2, the
    // number 0 is found there with the flag and not at all without it.
    const DWORD forward = DBFIND_FORWARD, backward = DBFIND_BACKWARD, at = DBFIND_INCLUDECURRENT;
    constexpr BYTE kCurrent = 1, kBefore = 2, kAfter = 3;  // the cursor stands on row 2
    const struct {
        Columns column;
        VARIANT value;
        // The row's value stands on the left: DBSEEK_LT with 0 finds the row with -1. Nulls match
        // nothing, not even a price of 0, and texts are compared with regard to case, so "An"
        // searched backward passes over 'ann' and finds 'Anna'.
        DWORD seek, flags;
        BYTE start;
        int row;  // 0 for none
    } cases[] = {
        {kNumber, make(VT_I4, &VARIANT::lVal, 0), DBSEEK_EQ, forward, kBefore, 2},
        {kNumber, make(VT_I4, &VARIANT::lVal, 0), DBSEEK_EQ, forward | at, kBefore, 2},
        {kNumber, make(VT_I4, &VARIANT::lVal, 0), DBSEEK_EQ, forward, kCurrent, 0},
        {kNumber, make(VT_I4, &VARIANT::lVal, 0), DBSEEK_EQ, forward | at, kCurrent, 2},
        {kNumber, make(VT_I4, &VARIANT::lVal, 0), DBSEEK_LT, backward, kAfter, 3},
        {kNumber, make(VT_I4, &VARIANT::lVal, 5), DBSEEK_GE, backward, kAfter, 4},
        {kNumber, make(VT_I4, &VARIANT::lVal, 5), DBSEEK_GE, backward | at, kAfter, 4},
        {kNumber, make(VT_I4, &VARIANT::lVal, 5), DBSEEK_GE, forward, kAfter, 0},
        {kNumber, make(VT_I2, &VARIANT::iVal, SHORT{1}), DBSEEK_GT, forward, kBefore, 4},
        {kNumber, make(VT_UI1, &VARIANT::bVal, BYTE{5}), DBSEEK_EQ, forward, kBefore, 4},
        {kNumber, make(VT_BOOL, &VARIANT::boolVal, VARIANT_TRUE), DBSEEK_EQ, forward, kCurrent, 3},
        {kNumber, make(VT_BOOL, &VARIANT::boolVal, VARIANT_TRUE), DBSEEK_EQ, backward, kCurrent, 1},
        {kPrice, make(VT_R8, &VARIANT::dblVal, 12.4), DBSEEK_GT, forward, kBefore, 4},
        {kPrice, make(VT_R4, &VARIANT::fltVal, 12.5f), DBSEEK_EQ, forward, kBefore, 4},
        {kPrice, make(VT_CY, &VARIANT::cyVal, CY{.int64 = 123500}), DBSEEK_EQ, forward, kBefore, 1},
        {kPrice, make(VT_I4, &VARIANT::lVal, 0), DBSEEK_EQ, forward, kBefore, 0},
        {kDay, make(VT_DATE, &VARIANT::date, 35865.), DBSEEK_EQ, forward, kBefore, 2},
        {kDay, make(VT_DATE, &VARIANT::date, 35865.), DBSEEK_GT, forward, kBefore, 4},
        {kText, text("Anna"), DBSEEK_BEGINSWITH, forward, kBefore, 2},
        {kText, text("An"), DBSEEK_BEGINSWITH, backward, kAfter, 2},
        {kText, text("Ann"), DBSEEK_EQ, backward, kAfter, 1},
        {kText, make(VT_LPWSTR, &VARIANT::byref, static_cast<void*>(wide)), DBSEEK_EQ, forward,
         kBefore, 2},
        {kText, text("b"), DBSEEK_GT, forward, kBefore, 0},
        {kBytes, make(VT_BLOB, &VARIANT::byref, static_cast<void*>(&blob)), DBSEEK_EQ, forward,
         kBefore, 4},
        {kBytes, make(VT_BLOB, &VARIANT::byref, static_cast<void*>(&blob)), DBSEEK_GE, forward,
         kBefore, 0},
        {kNumber, make(VT_I8, &VARIANT::llVal, int64_t{0}), DBSEEK_EQ, forward, kBefore, 0},
    };
    LONG id;
    Bind({{ColumnID(kId), 0, 0, DB_NOVALUE, DB_NOVALUE, 0, VT_I4}});
    for (const auto& [column, value, seek, flags, start, row] : cases) {
        SCOPED_TRACE(&value - &cases[0].value);
        // A successful search moves the cursor, so every case starts anew on row 2, which kCurrent
        // refers to.
        GoTo(2);
        VARIANT wanted = value;
        DBCOLUMNID number = ColumnID(column);
        DWORD way = seek;
        BYTE bookmark = start;
        DBFETCHROWS fetch{1, 0, &id};
        EXPECT_EQ(finder->FindByValues(1, &bookmark, flags, 1, &number, &wanted, &way, &fetch),
                  row ? S_OK : E_FAIL);
        EXPECT_EQ(fetch.cRowsReturned, row != 0);
        // A search without a result must leave the cursor where it was.
        EXPECT_EQ(query.GetCurrentRow(), row ? row : 2);
        if (row) {
            EXPECT_EQ(id, row);
        }
    }
    BYTE bookmark = kBefore;
    EXPECT_EQ(finder->FindByValues(1, &bookmark, 3, 0, nullptr, nullptr, nullptr, nullptr),
              E_INVALIDARG);
    // This call announces one column but passes no arrays; the next one needs no arrays but has no
    // bookmark to start from. The error codes differ.
    EXPECT_EQ(finder->FindByValues(1, &bookmark, 1, 1, nullptr, nullptr, nullptr, nullptr),
              E_INVALIDARG);
    EXPECT_EQ(finder->FindByValues(1, nullptr, 1, 0, nullptr, nullptr, nullptr, nullptr),
              DB_E_BADBOOKMARK);
}

TEST_F(CursorRows, TellWhetherARowWasFound) {
    std::string heard;
    HRESULT answer = S_OK;
    const Held<ForeignSink> sink = new ForeignSink;
    // The first argument carries the direction of the search. The second is a boolean only once
    // the result is known, which adds + or - to the phase; the phases before have just a space.
    sink->whenTold = [&](const std::string& phase, DWORD, const DBNOTIFYREASON& reason) {
        EXPECT_EQ(reason.dwReason, DBREASON_FIND);
        EXPECT_EQ(reason.arg1.lVal, LONG{DBFIND_FORWARD});
        heard += phase + (reason.arg2.vt == VT_BOOL ? reason.arg2.boolVal ? "+ " : "- " : " ");
        // Only the answer to "ok" is varied. S_FALSE there vetoes the search, so that "cancelled"
        // follows at once and none of the later phases.
        return phase == "ok" ? answer : S_OK;
    };
    sink->Connect(cursor.Get());
    const ForeignRows rows(cursor.Get());
    auto find = [&](const char* id) {
        heard.clear();
        ForeignRows::Rows found;
        return rows.Find(kId, id, DBSEEK_EQ, DBFIND_FORWARD, ForeignRows::kBeforeFirst, &found);
    };
    EXPECT_EQ(find("3"), S_OK);
    EXPECT_EQ(heard, "ok sync about synced+ did+ ");
    // No row has the id 4. The clients hear the same phases as for a success, only with a negative
    // result.
    EXPECT_EQ(find("4"), E_FAIL);
    EXPECT_EQ(heard, "ok sync about synced- did- ");
    answer = S_FALSE;
    EXPECT_EQ(find("1"), DB_S_CANCELLED);
    EXPECT_EQ(heard, "ok cancelled ");
    // Still the row of the first search: neither the failed nor the cancelled one moved the
    // cursor.
    EXPECT_EQ(query.GetCurrentRow(), 3);
    // The sink's function refers to local variables of this test, so it must not be told anything
    // after they are gone.
    sink->Disconnect();
}

// --- Columns ---

class CursorColumns : public CursorRows {
protected:
    // The memory of one row from a columns cursor. GetColumns binds the id at offset 0 and the
    // name with 20 bytes, so the id has to stay first, and the size of the name must change in
    // both places.
    struct Row {
        DBCOLUMNID id;
        LONG type, maxLength, updatable, isData, isFixed, isNullable;
        char name[20];
    };

    // Gives a cursor over the columns of another cursor, bound so that fetches fill Row, and their
    // number in count. It works on a columns cursor as well, which has columns of its own.
    static Held<ICursorMove> GetColumns(ICursor* cursor, ULONG& count) {
        Held<IUnknown> columns;
        // Scrolling can't be asked for directly here, though the object has that interface:
        // AreReachedAsRowsAre gets it from the ICursorMove.
        EXPECT_EQ(cursor->GetColumnsCursor(IID_ICursorScroll, columns.Receive(), &count),
                  E_NOINTERFACE);
        EXPECT_EQ(cursor->GetColumnsCursor(IID_ICursorMove, columns.Receive(), &count), S_OK);
        const auto found = Held<ICursorMove>::From(columns.Get());
        const std::pair<LONG, size_t> numbers[]{{DBCOLUMN_TYPE, offsetof(Row, type)},
                                                {DBCOLUMN_MAXLENGTH, offsetof(Row, maxLength)},
                                                {DBCOLUMN_UPDATABLE, offsetof(Row, updatable)},
                                                {DBCOLUMN_DATACOLUMN, offsetof(Row, isData)},
                                                {DBCOLUMN_FIXED, offsetof(Row, isFixed)},
                                                {DBCOLUMN_NULLABLE, offsetof(Row, isNullable)}};
        const ULONG none = DB_NOVALUE;
        std::vector<DBCOLUMNBINDING> bindings{
            {{DBGUID_COLUMNS, 1, DBCOLUMN_ID}, 0, 0, none, none, 0, DBTYPE_COLUMNID},
            {{DBGUID_COLUMNS, 1, DBCOLUMN_NAME},
             offsetof(Row, name),
             20,
             none,
             none,
             0,
             DBTYPE_CHARS}};
        for (const auto& [number, offset] : numbers)
            bindings.push_back(
                {{DBGUID_COLUMNS, 1, number}, ULONG(offset), 0, none, none, 0, VT_I4});
        // The length is given explicitly so that rows fetched together lie as far apart as the
        // elements of an array of Row.
        EXPECT_EQ(found->SetBindings(bindings.size(), bindings.data(), sizeof(Row), 0), S_OK);
        return found;
    }
};

TEST_F(CursorColumns, DescribeThoseOfTheQuery) {
    const struct {
        const char* name;
        // Lengths are in characters for texts: decimal(10,2) needs 12, for ten digits, sign and
        // point, and a timestamp 19. The last entry, without a name, is the bookmark column, which
        // follows the nine of the table.
        LONG type, maxLength, isFixed;
    } expected[] = {
        {"id", VT_I4, 4, 1},       {"number", VT_I4, 4, 1},   {"real", VT_R8, 8, 1},
        {"price", VT_BSTR, 12, 1}, {"day", VT_BSTR, 10, 1},   {"moment", VT_BSTR, 19, 1},
        {"text", VT_BSTR, 10, 0},  {"bytes", VT_BLOB, 24, 0}, {"long", VT_BSTR, 65535, 0},
        {"", VT_BLOB, 8, 1},
    };
    ULONG count = 0;
    const Held<ICursorMove> columns = GetColumns(cursor.Get(), count);
    ASSERT_EQ(count, 10u);
    Row rows[12];
    DBFETCHROWS fetch{12, 0, rows};
    // Asking for 12 rows where 10 exist returns these and says that the end was reached, so the
    // status is not S_OK although nothing failed.
    EXPECT_EQ(columns->GetNextRows({}, &fetch), DB_S_ENDOFCURSOR);
    ASSERT_EQ(fetch.cRowsReturned, 10u);
    for (int i = 0; i < 10; i++) {
        SCOPED_TRACE(expected[i].name);
        const bool isBookmark = i == 9;
        EXPECT_STREQ(rows[i].name, expected[i].name);
        EXPECT_EQ(rows[i].type, expected[i].type);
        EXPECT_EQ(rows[i].maxLength, expected[i].maxLength);
        EXPECT_EQ(rows[i].isFixed, expected[i].isFixed);
        EXPECT_EQ(rows[i].isData, !isBookmark);
        EXPECT_EQ(rows[i].updatable, isBookmark);  // 1 says that it isn't
        // The columns of the query are numbered from 1 as in Columns; the bookmark has 0 and a
        // GUID of its own.
        EXPECT_EQ(rows[i].id.lNumber, isBookmark ? 0 : i + 1);
        EXPECT_TRUE(rows[i].id.guid == (isBookmark ? DBGUID_BOOKMARK : kQueryColumns));
    }

    // A columns cursor describes its own rows in the same way, with 10 columns and a bookmark. The
    // fetch is used again and overwrites the rows checked above.
    const Held<ICursorMove> own = GetColumns(columns.Get(), count);
    EXPECT_EQ(count, 11u);
    EXPECT_EQ(own->GetNextRows({}, &fetch), DB_S_ENDOFCURSOR);
    std::string names;
    for (ULONG i = 0; i < fetch.cRowsReturned; i++)
        names += std::string(rows[i].name) + " ";
    EXPECT_EQ(names, "ID Name Type MaxLength EntryIDMaxLength Updatable DataColumn BindType Fixed "
                     "AutoIncrement Nullable ");
}

TEST_F(CursorColumns, AreReachedAsRowsAre) {
    ULONG count = 0;
    const Held<ICursorMove> columns = GetColumns(cursor.Get(), count);
    const auto scrolled = Held<ICursorScroll>::From(columns.Get());
    // The first three are the one-byte bookmarks for the current row, before the first and after
    // the last. That of a row has 8 bytes with the row's number at byte 4; the length is given
    // because the zeros would otherwise end the string.
    const std::string kCurrent{1}, kBefore{2}, kAfter{3}, kThird{"\xFD\0\0\0\3\0\0\0", 8};
    const struct {
        std::string bookmark;
        int offset, row;  // which is 0 or 11 where there is none
    } cases[] = {
        {kBefore, 0, 0},   {kBefore, 4, 4},    {kCurrent, 2, 6}, {kCurrent, -9, 0},
        {kAfter, 0, 10},   {kAfter, -1, 10},   {kAfter, -2, 9},  {kAfter, 1, 11},
        {kCurrent, 5, 11}, {kCurrent, -1, 10}, {kThird, 0, 3},   {kThird, -1, 2},
    };
    // The cases build on each other: kCurrent starts where the one before ended. So 4 comes first,
    // 2 further is 6, and 9 back from there is before the first row. Beyond either end the cursor
    // stops just outside, so one step back from 11 is row 10.
    for (const auto& [bookmark, offset, row] : cases) {
        SCOPED_TRACE(testing::Message() << int(bookmark[0]) << " " << offset);
        std::string bytes = bookmark;
        LARGE_INTEGER distance{};
        distance.QuadPart = offset;
        const bool isRow = row > 0 && row <= 10;
        EXPECT_EQ(columns->Move(bytes.size(), bytes.data(), distance, nullptr),
                  isRow ? S_OK : DB_S_ENDOFCURSOR);
        DBCOLUMNID type{DBGUID_BOOKMARK, DBCOLKIND_GUID_NUMBER, 0};
        BYTE place[8];
        ULONG size = 0;
        // Outside the rows the bookmark is the single byte that Move takes, too: 2 before the
        // first row and 3 after the last.
        EXPECT_EQ(columns->GetBookmark(&type, 8, &size, place), S_OK);
        EXPECT_EQ(size, isRow ? 8u : 1u);
        EXPECT_EQ(isRow ? place[4] : place[0], isRow ? row : row ? 3 : 2);
        ULONG before = 0, all = 0;
        EXPECT_EQ(scrolled->GetApproximatePosition(size, place, &before, &all), S_OK);
        // The row itself is counted: on row 4 it is 4. Before the first row it is 0, and after the
        // last it stays at 10.
        EXPECT_EQ(before, ULONG(std::min(row, 10)));
        EXPECT_EQ(all, 10u);
    }
    Row row;
    DBFETCHROWS fetch{1, 0, &row};
    // Half of the ten rows leads to the fifth, which the clones below start from.
    EXPECT_EQ(scrolled->Scroll(1, 2, &fetch), S_OK);
    EXPECT_STREQ(row.name, "day");
    Held<IUnknown> same, other;
    EXPECT_EQ(columns->Clone(1, IID_ICursor, same.Receive()), S_OK);
    EXPECT_EQ(columns->Clone(0, IID_ICursor, other.Receive()), S_OK);
    // The order matters. The clone made with 1 shares its position with the original: it reads the
    // sixth row, and the original then goes on with the seventh. The clone made with 0 has its own
    // position, still on the fifth, and reads the sixth again. Both fill the row without being
    // bound, so they took over the bindings.
    for (const auto& [clone, name] :
         {std::pair(same, "moment"), {columns, "text"}, {other, "moment"}}) {
        Held<ICursor>::From(clone.Get())->GetNextRows({}, &fetch);
        EXPECT_STREQ(row.name, name);
    }
    // A fraction with the denominator 0 is refused.
    EXPECT_EQ(scrolled->Scroll(0, 0, nullptr), DB_E_BADFRACTION);
    // The editing interface exists on a columns cursor too, but its rows can be neither changed
    // nor deleted.
    EXPECT_EQ(Held<ICursorUpdateARow>::From(columns.Get())->BeginUpdate(DBUPDATE_EDIT), E_FAIL);
    EXPECT_EQ(Held<ICursorUpdateARow>::From(columns.Get())->Delete(), E_FAIL);
}

}  // namespace
