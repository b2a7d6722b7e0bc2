#include <algorithm>
#include <charconv>
#include <cstring>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "odbc/server/patience.h"
#include "odbc/server/server.h"
#include "res/texts.h"

namespace platform::odbc {
namespace {

// What the driver manager calls things
constexpr short kBigInteger = -25;  // a buffer of 64 bits
constexpr int32_t kQueryTimeout = 0;
constexpr int32_t kCursorType = 6;
constexpr int32_t kRowsetSize = 27;
constexpr int32_t kFetchedRows = 26;
constexpr uint16_t kTypeName = 14;
constexpr uint16_t kBaseColumn = 22;
constexpr uint16_t kBaseTable = 23;
constexpr uint16_t kSchema = 16;
constexpr uint16_t kIsAutomatic = 11;
constexpr uint16_t kIsCaseSensitive = 12;
constexpr uint16_t kIsUnsigned = 8;

constexpr uint64_t kRowsAtATime = 256;
// Longer values are read singly.
constexpr size_t kLongestBound = 512;
constexpr size_t kLongestReal = 32;

bool IsWhole(SWORD type) {
    return type == SQL_INTEGER || type == SQL_SMALLINT || type == SQL_TINYINT || type == SQL_BIT ||
           type == SQL_BIGINT;
}

// The driver has these as bytes, from the highest on.
bool AreBits(const Column& column) {
    return column.type == SQL_BIGINT && column.typeName == "bit";
}

bool IsReal(SWORD type) {
    return type == SQL_DOUBLE || type == SQL_FLOAT || type == SQL_REAL;
}

// What is no number stays a text.
Value RealFrom(std::string_view text) {
    double number = 0;
    const char* end = std::from_chars(text.data(), text.data() + text.size(), number).ptr;
    if (end == text.data() + text.size())
        return Value::Real(number);
    if (*end != ',' || end == text.data())
        return Value::Text(text);
    // The driver writes it as the program's locale does.
    std::string plain(text);
    plain[end - text.data()] = '.';
    const Value value = RealFrom(plain);
    return value.type == Value::kReal ? value : Value::Text(text);
}

size_t TerminatorOf(short type) {
    return type == Manager::kWideText ? sizeof(char16_t) : type == SQL_C_CHAR;
}

// The text that bytes of UTF-16 are. Most have nothing but ASCII.
std::string_view TextFrom(std::string_view bytes, std::string& scratch) {
    const size_t count = bytes.size() / sizeof(char16_t);
    scratch.resize(count);
    char16_t all = 0;
    for (size_t i = 0; i < count; ++i) {
        char16_t unit;
        std::memcpy(&unit, bytes.data() + i * sizeof unit, sizeof unit);
        scratch[i] = static_cast<char>(unit);
        all |= unit;
    }
    if (all > 0x7F) {
        std::u16string wide(count, 0);
        std::memcpy(wide.data(), bytes.data(), count * sizeof(char16_t));
        scratch = Utf8FromWide(wide);
    }
    return scratch;
}

// Of the memory for a value.
size_t SizeOf(const Column& column) {
    if (IsWhole(column.type) || IsReal(column.type))
        return 8;
    // A character may have four bytes, in UTF-16 as well.
    return std::min<size_t>(4 * size_t{column.precision} + 8, kLongestBound);
}

}  // namespace

ServerQuery::ServerQuery(Server& server, std::string_view sql)
    : fServer(server), fSql(WideFromUtf8(TakeMarkerNumbers(sql, fOrder))) {
    Allocate();
}

ServerQuery::~ServerQuery() {
    const Patience patience(fServer.GetWork());  // the server is told to forget it
    if (fHandle)
        fServer.GetManager().FreeHandle(Manager::kStatement, fHandle);
}

bool ServerQuery::Check(short result, Diagnostics& diagnostics) {
    if (result == SQL_SUCCESS || result == SQL_SUCCESS_WITH_INFO || result == SQL_NO_DATA_FOUND)
        return true;
    fHasFailed = true;
    return fServer.Fail(Manager::kStatement, fHandle, diagnostics);
}

void ServerQuery::Allocate() {
    const Manager& manager = fServer.GetManager();
    manager.AllocHandle(Manager::kStatement, fServer.GetHandle(), &fHandle);
    // Static results are those whose values can be read singly, too.
    manager.SetStmtAttr(fHandle, kCursorType, reinterpret_cast<void*>(SQL_CURSOR_STATIC), 0);
}

bool ServerQuery::List(const Listing& listing, Diagnostics& diagnostics) {
    const Patience patience(fServer.GetWork());
    Allocate();
    return fIsOpen = Check(listing.call(fServer.GetManager(), fHandle), diagnostics) &&
                     Describe(diagnostics);
}

bool ServerQuery::Prepare(std::string_view sql, Diagnostics& diagnostics) {
    const Manager& manager = fServer.GetManager();
    const Patience patience(fServer.GetWork());
    Allocate();
    const std::u16string text = WideFromUtf8(TakeMarkerNumbers(sql, fOrder));
    return Check(manager.Prepare(fHandle, text.c_str(), static_cast<int32_t>(text.size())),
                 diagnostics) &&
           Describe(diagnostics);
}

// --- Columns ---

bool ServerQuery::Describe(Diagnostics& diagnostics) {
    fColumns.clear();
    short count = 0;
    if (!Check(fServer.GetManager().NumResultCols(fHandle, &count), diagnostics))
        return false;
    for (short i = 1; i <= count; ++i)
        fColumns.push_back(DescribeColumn(i));
    return true;
}

std::string ServerQuery::ReadText(uint16_t column, uint16_t attribute) const {
    char16_t text[256] = u"";
    short length;
    fServer.GetManager().ColAttribute(fHandle, column, attribute, text, sizeof text, &length,
                                      nullptr);
    return Utf8FromWide(text);
}

Column ServerQuery::DescribeColumn(uint16_t index) const {
    const Manager& manager = fServer.GetManager();
    auto number = [&](uint16_t attribute) {
        Manager::Length value = 0;
        manager.ColAttribute(fHandle, index, attribute, nullptr, 0, nullptr, &value);
        return value;
    };
    char16_t name[256] = u"";
    short length, type = 0;
    uint64_t precision = 0;
    Column column("", "");
    manager.DescribeCol(fHandle, index, name, std::size(name), &length, &type, &precision,
                        &column.scale, &column.nullable);
    column.name = AnsiFromWide(name);
    column.typeName = AnsiFromUtf8(ReadText(index, kTypeName));
    column.origin = ReadText(index, kBaseColumn);
    column.table = AnsiFromUtf8(ReadText(index, kBaseTable));
    column.owner = AnsiFromUtf8(ReadText(index, kSchema));
    // Types that are unknown here are texts.
    bool isKnown = type >= SQL_BIT && type <= SQL_VARCHAR && type != 0;
    column.type = type == SQL_FLOAT || type == SQL_REAL ? SQL_DOUBLE : isKnown ? type : SQL_VARCHAR;
    column.precision = static_cast<UDWORD>(std::min<uint64_t>(precision, 1'000'000'000));
    if ((column.IsText() || column.IsBinary()) && (!precision || precision > 8000)) {
        column.type = column.IsText() ? SQL_LONGVARCHAR : SQL_LONGVARBINARY;
        column.precision = std::max<UDWORD>(column.precision, 65535);
    }
    // The driver knows no length of types that it doesn't know, and takes bit(5) for a truth value.
    if (column.typeName == "unknown") {
        column.type = SQL_VARCHAR;
        column.precision = std::max<UDWORD>(column.precision, 255);
    }
    // A driver shows truth values as texts, but the server doesn't search them for patterns.
    if (column.typeName == "bool")
        column.type = SQL_BIT;
    // Amounts come with the sign of their money, and bits are compared as numbers.
    if (column.typeName == "money")
        column.type = SQL_VARCHAR;
    if (column.typeName == "bit" && column.IsBinary())
        column.type = SQL_BIGINT;
    column.isUnsigned = AreBits(column) || (IsWhole(column.type) && number(kIsUnsigned));
    column.isAutoIncrement = number(kIsAutomatic);
    column.isCaseSensitive = number(kIsCaseSensitive);
    return column;
}

// --- Running ---

void ServerQuery::End() {
    constexpr uint16_t kClose = 0;
    if (std::exchange(fIsOpen, false))
        fServer.GetManager().FreeStmt(fHandle, kClose);
    fFetched = fRow = 0;
}

bool ServerQuery::Run(const std::vector<Value>& parameters, Diagnostics& diagnostics) {
    const Manager& manager = fServer.GetManager();
    const Patience patience(fServer.GetWork());
    End();
    fHasFailed = false;

    std::vector<std::u16string> texts(fOrder.size());
    std::vector<Manager::Length> lengths(fOrder.size());
    for (size_t i = 0; i < fOrder.size(); ++i) {
        const Value& value = parameters[fOrder[i]];
        short type = SQL_C_CHAR, sqlType = SQL_VARCHAR;
        const void* buffer = value.bytes.data();
        lengths[i] = static_cast<Manager::Length>(value.bytes.size());
        switch (value.type) {
        case Value::kInteger:
            type = kBigInteger;
            sqlType = fServer.GetKind().numberType;
            buffer = &value.integer;
            lengths[i] = sizeof value.integer;
            break;
        case Value::kReal:
            type = SQL_C_DOUBLE;
            sqlType = SQL_DOUBLE;
            buffer = &value.real;
            lengths[i] = sizeof value.real;
            break;
        case Value::kText:
            if (fServer.GetKind().passesUtf8)
                break;
            type = Manager::kWideText;
            texts[i] = WideFromUtf8(value.bytes);
            buffer = texts[i].data();
            lengths[i] = static_cast<Manager::Length>(texts[i].size() * sizeof(char16_t));
            break;
        case Value::kBinary:
            type = SQL_C_BINARY;
            sqlType = SQL_LONGVARBINARY;
            break;
        default: lengths[i] = SQL_NULL_DATA; break;
        }
        // A null address would be a null value.
        if (!buffer)
            buffer = "";
        if (!Check(manager.BindParameter(fHandle, static_cast<uint16_t>(i + 1), SQL_PARAM_INPUT,
                                         type, sqlType, std::max<uint64_t>(value.bytes.size(), 1),
                                         0, const_cast<void*>(buffer),
                                         std::max<Manager::Length>(lengths[i], 0), &lengths[i]),
                   diagnostics))
            return false;
    }

    const Work& work = fServer.GetWork();
    const uintptr_t seconds = work.GetSeconds();
    if (!fServer.GetKind().timeout.first)
        manager.SetStmtAttr(fHandle, kQueryTimeout, reinterpret_cast<void*>(seconds), 0);
    if (!fServer.SetTimeout(seconds, diagnostics))
        return false;

    // A cancel finds it from here on; one that came before is heard as well.
    fServer.SetRunning(fHandle);
    if (work.IsCancelled()) {
        fServer.SetRunning(nullptr);
        return diagnostics.Fail("S1008", SystemText(kStatementCancelledText));
    }
    short result =
        fSql.empty() ? manager.Execute(fHandle)
                     : manager.ExecDirect(fHandle, fSql.c_str(), static_cast<int32_t>(fSql.size()));
    fServer.SetRunning(nullptr);
    if (!Check(result, diagnostics))
        return false;
    const bool mayHaveFailed = result == SQL_SUCCESS_WITH_INFO && fServer.GetKind().warnsOfErrors;
    Diagnostics reasons;
    if (mayHaveFailed)  // the driver forgets them with the next call
        fServer.Fail(Manager::kStatement, fHandle, reasons);
    short count = 0;
    manager.NumResultCols(fHandle, &count);
    if (mayHaveFailed && !count) {
        diagnostics = reasons;
        fHasFailed = true;
        return false;
    }
    // Some servers only know now what a changed row returns.
    if (fColumns.empty() && count && !Describe(diagnostics))
        return false;
    fIsOpen = true;
    return static_cast<size_t>(count) == fColumns.size() || FailForColumns(diagnostics);
}

SDWORD ServerQuery::GetCount() const {
    Manager::Length count = 0;
    fServer.GetManager().RowCount(fHandle, &count);
    return static_cast<SDWORD>(std::max<Manager::Length>(count, 0));
}

// --- Reading ---

void ServerQuery::BindColumns() {
    const Manager& manager = fServer.GetManager();
    const ServerKind& kind = fServer.GetKind();
    bool isShort = std::all_of(fColumns.begin(), fColumns.end(),
                               [](const Column& column) { return SizeOf(column) < kLongestBound; });
    uint64_t rows = isShort || kind.readsAnyRow ? kRowsAtATime : 1;
    manager.SetStmtAttr(fHandle, kRowsetSize, reinterpret_cast<void*>(rows), 0);
    manager.SetStmtAttr(fHandle, kFetchedRows, &fFetched, 0);
    for (const Column& column : fColumns) {
        Field& field = fFields.emplace_back();
        field.isReal = IsReal(column.type);
        bool isText = kind.hasRealTexts && field.isReal;
        field.type = AreBits(column) || column.IsBinary() ? SQL_C_BINARY
                     : IsWhole(column.type)               ? kBigInteger
                     : field.isReal && !isText            ? SQL_C_DOUBLE
                     : isText || kind.passesUtf8          ? SQL_C_CHAR
                                                          : Manager::kWideText;
        field.size = isText ? kLongestReal : SizeOf(column);
        // Some drivers fill only the first byte of a truth value.
        field.values = std::make_unique<char[]>(field.size * rows);
        field.lengths.reset(new Manager::Length[rows]);
        manager.BindCol(fHandle, static_cast<uint16_t>(fFields.size()), field.type,
                        field.values.get(), static_cast<Manager::Length>(field.size),
                        field.lengths.get());
    }
}

bool ServerQuery::Fetch(Diagnostics& diagnostics) {
    if (fFields.empty())
        BindColumns();
    fRow = fFetched = 0;
    const Patience patience(fServer.GetWork());
    fServer.SetRunning(fHandle);
    short result = fServer.GetManager().Fetch(fHandle);
    fServer.SetRunning(nullptr);
    if (!Check(result, diagnostics))
        return false;
    if (result == SQL_NO_DATA_FOUND)
        fFetched = 0;
    return fFetched > 0;
}

// A "*" means other columns once the table has them.
bool ServerQuery::FailForColumns(Diagnostics& diagnostics) {
    End();
    fHasFailed = true;
    return diagnostics.Fail("S1000", SystemText(kColumnsChangedText));
}

bool ServerQuery::Next(Rows& rows, Diagnostics& diagnostics) {
    if (fIsOpen && fColumns.size() != rows.GetColumns())
        return FailForColumns(diagnostics);
    if (!fIsOpen || (fRow == fFetched && !Fetch(diagnostics))) {
        End();
        return false;
    }
    rows.AddRow();
    for (size_t column = 0; column < fFields.size(); ++column)
        if (!AddValue(rows, column, diagnostics))
            return false;
    ++fRow;
    return true;
}

bool ServerQuery::AddValue(Rows& rows, size_t column, Diagnostics& diagnostics) {
    const Field& field = fFields[column];
    const char* bytes = field.values.get() + fRow * field.size;
    Manager::Length length = field.lengths[fRow];
    uint32_t row = rows.GetCount() - 1;
    if (length == SQL_NULL_DATA) {
        rows.Set(row, column, Value::Null());
    } else if (field.type == kBigInteger) {
        int64_t number;
        std::memcpy(&number, bytes, sizeof number);
        // Half of these have no number here.
        if (fColumns[column].type == SQL_BIGINT && fColumns[column].isUnsigned)
            rows.Set(row, column, Value::Text(std::to_string(static_cast<uint64_t>(number))));
        else
            rows.Set(row, column, Value::Integer(number));
    } else if (AreBits(fColumns[column])) {
        uint64_t bits = 0;
        for (Manager::Length i = 0; i < length; ++i)
            bits = bits << 8 | static_cast<unsigned char>(bytes[i]);
        rows.Set(row, column, Value::Integer(static_cast<int64_t>(bits)));
    } else if (field.type == SQL_C_DOUBLE) {
        double number;
        std::memcpy(&number, bytes, sizeof number);
        rows.Set(row, column, Value::Real(number));
    } else if (field.isReal) {
        rows.Set(row, column, RealFrom({bytes, static_cast<size_t>(length)}));
    } else {
        const size_t terminator = TerminatorOf(field.type);
        std::string whole;
        std::string_view value(bytes, std::max<Manager::Length>(length, 0));
        if (length < 0 || static_cast<size_t>(length) + terminator > field.size) {
            if (!ReadLong(column, whole, diagnostics))
                return false;
            value = whole;
        }
        if (field.type == Manager::kWideText) {
            value = TextFrom(value, fText);
            // The driver writes amounts as the program's locale does.
            if (fColumns[column].type == SQL_NUMERIC || fColumns[column].type == SQL_DECIMAL)
                std::ranges::replace(fText, ',', '.');
        }
        rows.Set(row, column, terminator ? Value::Text(value) : Value::Binary(value));
    }
    return true;
}

bool ServerQuery::ReadLong(size_t column, std::string& bytes, Diagnostics& diagnostics) {
    const Manager& manager = fServer.GetManager();
    const size_t terminator = TerminatorOf(fFields[column].type);
    if (fServer.GetKind().readsAnyRow &&
        !Check(manager.SetPos(fHandle, fRow + 1, SQL_POSITION, SQL_LOCK_NO_CHANGE), diagnostics))
        return false;
    char piece[16384];
    for (short result = SQL_SUCCESS_WITH_INFO; result == SQL_SUCCESS_WITH_INFO;) {
        Manager::Length length = 0;
        result = manager.GetData(fHandle, static_cast<uint16_t>(column + 1), fFields[column].type,
                                 piece, sizeof piece, &length);
        if (!Check(result, diagnostics))
            return false;
        if (result == SQL_NO_DATA_FOUND)
            break;
        const size_t room = sizeof piece - terminator;
        bytes.append(piece, length < 0 ? room : std::min<size_t>(length, room));
    }
    return true;
}

}  // namespace platform::odbc
