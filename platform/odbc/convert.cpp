#include "odbc/convert.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <type_traits>
#include <utility>

#include "kernel/resources.h"
#include "kernel/text.h"
#include "odbc/datetime.h"
#include "res/texts.h"

namespace platform::odbc {
namespace {

constexpr char kHexDigits[] = "0123456789ABCDEF";

std::string HexOf(std::string_view bytes) {
    std::string digits;
    digits.reserve(2 * bytes.size());
    for (unsigned char byte : bytes) {
        digits += kHexDigits[byte >> 4];
        digits += kHexDigits[byte & 15];
    }
    return digits;
}

std::optional<std::string> BytesFromHex(std::string_view digits) {
    std::string bytes(digits.size() / 2, 0);
    for (size_t i = 0; i < bytes.size(); ++i) {
        auto* byte = reinterpret_cast<unsigned char*>(&bytes[i]);
        const char* pair = digits.data() + 2 * i;
        if (std::from_chars(pair, pair + 2, *byte, 16).ptr != pair + 2)
            return {};
    }
    if (digits.size() % 2)
        return {};
    return bytes;
}

std::string TextOf(double number) {
    char text[32];
    return std::string(text, std::to_chars(text, std::end(text), number).ptr);
}

// Amounts are shown with the digits that their column declares, unless they have more.
std::string WithDigitsOf(const Column& column, std::string number) {
    size_t point = std::min(number.find('.'), number.size());
    if (column.scale > 0)
        number.resize(std::max(number.size(), point + 1 + std::min<SWORD>(column.scale, 30)), '0');
    if (point < number.size())
        number[point] = '.';
    return number;
}

bool IsDecimal(SWORD sqlType) {
    return sqlType == SQL_DECIMAL || sqlType == SQL_NUMERIC;
}

// Amounts are right in so many digits. What real numbers have behind them comes from calculating:
// 3 * 1.10 is 3.3000000000000003.
constexpr int kRightDigits = std::numeric_limits<double>::digits10;

double WithRightDigits(double number) {
    if (std::abs(number) >= 1e15)  // a whole one
        return number;
    char text[32];
    const auto result = std::to_chars(text, std::end(text), number, std::chars_format::scientific,
                                      kRightDigits - 1);
    std::from_chars(text, result.ptr, number);
    return number;
}

// Without an exponent.
std::string DigitsOf(double number) {
    char text[400];  // small ones have hundreds of zeros
    return std::string(text,
                       std::to_chars(text, std::end(text), number, std::chars_format::fixed).ptr);
}

std::string TextOf(double number, const Column& column) {
    const bool isAmount = column.type != SQL_DOUBLE || column.origin.empty();
    if (!isAmount || std::abs(number) >= 1e15)
        return TextOf(number);
    std::string digits = DigitsOf(number);
    const size_t point = std::min(digits.find('.'), digits.size());
    // Declared ones are right, however many there are.
    if (static_cast<SWORD>(digits.size() - point) > column.scale + 1) {
        number = WithRightDigits(number);
        digits = DigitsOf(number);
    }
    return IsDecimal(column.type) ? WithDigitsOf(column, digits) : TextOf(number);
}

// The number that a text shows, if it shows nothing else.
std::optional<Value> NumberFrom(std::string_view text) {
    while (text.starts_with(' '))
        text.remove_prefix(1);
    while (text.ends_with(' '))
        text.remove_suffix(1);
    if (text.starts_with('+'))
        text.remove_prefix(1);
    const char* end = text.data() + text.size();
    int64_t integer;
    if (auto result = std::from_chars(text.data(), end, integer);
        result.ptr == end && result.ec == std::errc())
        return Value::Integer(integer);
    double real;
    if (auto result = std::from_chars(text.data(), end, real);
        result.ptr == end && result.ec == std::errc() && std::isfinite(real))
        return Value::Real(real);
    return {};
}

template <class Number>
bool Fits(const Value& number) {
    using Limits = std::numeric_limits<Number>;
    if constexpr (std::is_floating_point_v<Number>)
        return number.type == Value::kInteger || std::abs(number.real) <= Limits::max();
    else if (number.type == Value::kInteger)
        return number.integer >= int64_t{Limits::min()} && number.integer <= int64_t{Limits::max()};
    else
        return number.real > double{Limits::min()} - 1 && number.real < double{Limits::max()} + 1;
}

template <class Number>
RETCODE StoreNumber(const Value& value, const Target& target, Diagnostics& diagnostics) {
    if (value.type > Value::kReal) {
        std::optional<Value> number;
        if (value.type == Value::kText)
            number = NumberFrom(value.bytes);
        return number ? StoreNumber<Number>(*number, target, diagnostics)
                      : diagnostics.Fail("22005", "The value is not a number.");
    }
    if (!Fits<Number>(value))
        return diagnostics.Fail("22003", "The number is too large for the buffer's type.");
    Number stored = value.type == Value::kInteger ? static_cast<Number>(value.integer)
                                                  : static_cast<Number>(value.real);
    std::memcpy(target.buffer, &stored, sizeof stored);
    if (target.length)
        *target.length = sizeof stored;
    if (std::is_floating_point_v<Number> || value.type == Value::kInteger || stored == value.real)
        return SQL_SUCCESS;
    diagnostics.Add("01004", "The number's fraction was cut off.");
    return SQL_SUCCESS_WITH_INFO;
}

template <class Fields>
RETCODE StoreFields(const Fields& fields, const Target& target) {
    std::memcpy(target.buffer, &fields, sizeof fields);
    if (target.length)
        *target.length = sizeof fields;
    return SQL_SUCCESS;
}

RETCODE StoreDateTime(const Value& value, const Target& target, Diagnostics& diagnostics) {
    std::optional<DateTime> moment;
    if (value.type == Value::kText)
        moment = DateTime::Parse(value.bytes);
    if (!moment || !(target.type == SQL_C_TIME ? moment->hasTime : moment->hasDate))
        return diagnostics.Fail("22008", "The value is not a date or a time.");
    const TIMESTAMP_STRUCT& fields = moment->fields;
    if (target.type == SQL_C_DATE)
        return StoreFields(DATE_STRUCT{fields.year, fields.month, fields.day}, target);
    if (target.type == SQL_C_TIME)
        return StoreFields(TIME_STRUCT{fields.hour, fields.minute, fields.second}, target);
    return StoreFields(fields, target);
}

bool IsNumeric(SWORD sqlType) {
    return (sqlType >= SQL_NUMERIC && sqlType <= SQL_DOUBLE) ||
           (sqlType >= SQL_BIT && sqlType <= SQL_BIGINT);
}

bool IsDateTime(SWORD sqlType) {
    return sqlType >= SQL_DATE && sqlType <= SQL_TIMESTAMP;
}

bool IsBinary(SWORD sqlType) {
    return sqlType <= SQL_BINARY && sqlType >= SQL_LONGVARBINARY;
}

template <class Number>
Value NumberAt(const void* buffer) {
    Number number;
    std::memcpy(&number, buffer, sizeof number);
    if constexpr (std::is_floating_point_v<Number>)
        return Value::Real(number);
    else
        return Value::Integer(number);
}

template <class Fields>
Fields FieldsAt(const void* buffer) {
    Fields fields;
    std::memcpy(&fields, buffer, sizeof fields);
    return fields;
}

DateTime DateTimeAt(SWORD bufferType, const void* buffer) {
    if (bufferType == SQL_C_TIMESTAMP)
        return {FieldsAt<TIMESTAMP_STRUCT>(buffer), true, true};
    if (bufferType == SQL_C_DATE) {
        auto date = FieldsAt<DATE_STRUCT>(buffer);
        return {{date.year, date.month, date.day, 0, 0, 0, 0}, true, false};
    }
    auto time = FieldsAt<TIME_STRUCT>(buffer);
    return {{0, 0, 0, time.hour, time.minute, time.second, 0}, false, true};
}

// The words that many files and servers have for truth values.
std::optional<Value> TruthFrom(std::string_view text) {
    constexpr std::pair<const char*, const char*> kWords[] = {
        {"true", "false"}, {"t", "f"}, {"yes", "no"}, {"y", "n"}, {"on", "off"}};
    const std::string word(text);
    for (const auto& [yes, no] : kWords)
        if (const bool isTrue = strcasecmp(word.c_str(), yes) == 0;
            isTrue || strcasecmp(word.c_str(), no) == 0)
            return Value::Integer(isTrue);
    return {};
}

std::optional<Value> TextFor(SWORD sqlType, std::string_view text, std::string& scratch,
                             Diagnostics& diagnostics) {
    if (IsNumeric(sqlType)) {
        if (auto number = NumberFrom(text)) {
            // A real number may not have all the digits of a decimal one, or of a huge whole one.
            bool needsDigits =
                IsDecimal(sqlType) ||
                (sqlType == SQL_BIGINT && text.find_first_not_of("-0123456789") == text.npos);
            return needsDigits && number->type == Value::kReal ? Value::Text(text) : number;
        }
        if (const auto truth = sqlType == SQL_BIT ? TruthFrom(text) : std::nullopt)
            return truth;
        diagnostics.Add("22005", SystemText(kNoNumberText, {std::string(text)}));
        return {};
    }
    if (IsDateTime(sqlType)) {
        auto moment = DateTime::Parse(text);
        if (moment && (sqlType == SQL_TIME ? moment->hasTime : moment->hasDate))
            return Value::Text(scratch = moment->Format(sqlType));
        diagnostics.Add("22008", SystemText(kNoTimeText, {std::string(text)}));
        return {};
    }
    if (IsBinary(sqlType)) {
        if (auto bytes = BytesFromHex(text))
            return Value::Binary(scratch = std::move(*bytes));
        diagnostics.Add("22005", "The text for binary data is not made of hexadecimal digits.");
        return {};
    }
    return Value::Text(IsAscii(text) ? text : scratch = Utf8FromAnsi(text));
}

}  // namespace

SWORD BufferTypeOf(SWORD sqlType, bool isUnsigned) {
    switch (sqlType) {
    case SQL_BIT: return SQL_C_BIT;
    case SQL_TINYINT: return isUnsigned ? SQL_C_UTINYINT : SQL_C_STINYINT;
    case SQL_SMALLINT: return isUnsigned ? SQL_C_USHORT : SQL_C_SSHORT;
    case SQL_INTEGER: return isUnsigned ? SQL_C_ULONG : SQL_C_SLONG;
    case SQL_REAL: return SQL_C_FLOAT;
    case SQL_FLOAT:
    case SQL_DOUBLE: return SQL_C_DOUBLE;
    case SQL_DATE:
    case SQL_TIME:
    case SQL_TIMESTAMP: return sqlType;
    default: return IsBinary(sqlType) ? SQL_C_BINARY : SQL_C_CHAR;
    }
}

SDWORD SizeOf(SWORD bufferType) {
    switch (bufferType) {
    case SQL_C_BIT:
    case SQL_C_TINYINT:
    case SQL_C_STINYINT:
    case SQL_C_UTINYINT: return 1;
    case SQL_C_SHORT:
    case SQL_C_SSHORT:
    case SQL_C_USHORT: return 2;
    case SQL_C_LONG:
    case SQL_C_SLONG:
    case SQL_C_ULONG:
    case SQL_C_FLOAT: return 4;
    case SQL_C_DOUBLE: return 8;
    case SQL_C_DATE: return sizeof(DATE_STRUCT);
    case SQL_C_TIME: return sizeof(TIME_STRUCT);
    case SQL_C_TIMESTAMP: return sizeof(TIMESTAMP_STRUCT);
    default: return 0;
    }
}

// Characters that the code page lacks become the one that stands for lost ones, so that nobody
// takes what is shown for the whole text and stores it.
static std::string AnsiWithMarks(std::string_view text) {
    constexpr char kSubstitute = 0x1A;
    std::string all = AnsiFromUtf8(text);
    if (all.find('?') == all.npos)
        return all;
    const std::u16string wide = WideFromUtf8(text);
    all.clear();
    for (size_t i = 0; i < wide.size(); ++i) {
        const bool isPair = (wide[i] & 0xFC00) == 0xD800 && i + 1 < wide.size();
        const std::string one = AnsiFromWide(std::u16string_view(wide).substr(i, 1 + isPair));
        all += one.starts_with('?') && wide[i] != '?' ? std::string(1, kSubstitute) : one;
        i += isPair;
    }
    return all;
}

std::string_view BytesOf(const Value& value, const Column& column, SWORD bufferType,
                         std::string& scratch) {
    switch (value.type) {
    case Value::kText:
        return IsAscii(value.bytes) ? value.bytes : scratch = AnsiWithMarks(value.bytes);
    case Value::kBinary:
        return bufferType == SQL_C_BINARY ? value.bytes : scratch = HexOf(value.bytes);
    case Value::kInteger: return scratch = WithDigitsOf(column, std::to_string(value.integer));
    case Value::kReal: return scratch = TextOf(value.real, column);
    default: return {};
    }
}

RETCODE Store(const Value& value, const Column& column, const Target& target,
              Diagnostics& diagnostics) {
    if (value.type == Value::kNull) {
        if (!target.length)
            return diagnostics.Fail("22002", "A null value needs a length to tell it.");
        *target.length = SQL_NULL_DATA;
        return SQL_SUCCESS;
    }
    switch (target.type) {
    case SQL_C_BIT:
    case SQL_C_UTINYINT: return StoreNumber<uint8_t>(value, target, diagnostics);
    case SQL_C_TINYINT:
    case SQL_C_STINYINT: return StoreNumber<int8_t>(value, target, diagnostics);
    case SQL_C_SHORT:
    case SQL_C_SSHORT: return StoreNumber<int16_t>(value, target, diagnostics);
    case SQL_C_USHORT: return StoreNumber<uint16_t>(value, target, diagnostics);
    case SQL_C_LONG:
    case SQL_C_SLONG: return StoreNumber<int32_t>(value, target, diagnostics);
    case SQL_C_ULONG: return StoreNumber<uint32_t>(value, target, diagnostics);
    case SQL_C_FLOAT: return StoreNumber<float>(value, target, diagnostics);
    case SQL_C_DOUBLE: return StoreNumber<double>(value, target, diagnostics);
    case SQL_C_DATE:
    case SQL_C_TIME:
    case SQL_C_TIMESTAMP: return StoreDateTime(value, target, diagnostics);
    case SQL_C_CHAR:
    case SQL_C_BINARY: {
        std::string scratch;
        const std::string_view bytes = BytesOf(value, column, target.type, scratch);
        const RETCODE result = StoreBytes(bytes, target, diagnostics);
        // No other piece follows to complete the last character.
        if (result == SQL_SUCCESS_WITH_INFO && target.type == SQL_C_CHAR)
            CopyWhatFits(bytes, static_cast<char*>(target.buffer), std::max(target.size, 0));
        return result;
    }
    default: return diagnostics.Fail("S1003", "There is no such type of buffer.");
    }
}

RETCODE StoreBytes(std::string_view bytes, const Target& target, Diagnostics& diagnostics) {
    bool isText = target.type == SQL_C_CHAR;
    if (target.length)
        *target.length = static_cast<SDWORD>(bytes.size());
    size_t room = std::max(target.size - isText, 0);
    size_t copied = bytes.copy(static_cast<char*>(target.buffer), room);
    if (isText && target.size > 0)
        static_cast<char*>(target.buffer)[copied] = '\0';
    if (copied == bytes.size())
        return SQL_SUCCESS;
    diagnostics.Add("01004", "The value was cut.");
    return SQL_SUCCESS_WITH_INFO;
}

std::optional<Value> Load(SWORD bufferType, SWORD sqlType, const void* buffer, SDWORD length,
                          std::string& scratch, Diagnostics& diagnostics) {
    if (length == SQL_NULL_DATA)
        return Value::Null();
    if (bufferType == SQL_C_DEFAULT)
        bufferType = BufferTypeOf(sqlType, false);
    switch (bufferType) {
    case SQL_C_BIT:
    case SQL_C_UTINYINT: return NumberAt<uint8_t>(buffer);
    case SQL_C_TINYINT:
    case SQL_C_STINYINT: return NumberAt<int8_t>(buffer);
    case SQL_C_SHORT:
    case SQL_C_SSHORT: return NumberAt<int16_t>(buffer);
    case SQL_C_USHORT: return NumberAt<uint16_t>(buffer);
    case SQL_C_LONG:
    case SQL_C_SLONG: return NumberAt<int32_t>(buffer);
    case SQL_C_ULONG: return NumberAt<uint32_t>(buffer);
    case SQL_C_FLOAT: return NumberAt<float>(buffer);
    case SQL_C_DOUBLE: {
        const Value number = NumberAt<double>(buffer);
        return IsDecimal(sqlType) ? Value::Real(WithRightDigits(number.real)) : number;
    }
    case SQL_C_DATE:
    case SQL_C_TIME:
    case SQL_C_TIMESTAMP: {
        DateTime moment = DateTimeAt(bufferType, buffer);
        if (moment.IsValid())
            return Value::Text(scratch = moment.Format(IsDateTime(sqlType) ? sqlType : bufferType));
        diagnostics.Add("22008", "There is no such date or time.");
        return {};
    }
    case SQL_C_CHAR:
    case SQL_C_BINARY: {
        auto* bytes = static_cast<const char*>(buffer);
        std::string_view text(bytes, length == SQL_NTS ? std::strlen(bytes) : std::max(length, 0));
        if (bufferType == SQL_C_BINARY && IsBinary(sqlType))
            return Value::Binary(text);
        return TextFor(sqlType, text, scratch, diagnostics);
    }
    default: diagnostics.Add("S1003", "There is no such type of buffer."); return {};
    }
}

}  // namespace platform::odbc
