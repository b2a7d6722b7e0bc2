#include "vquerycursor/clientvalue.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <string>
#include <string_view>

#include "vstring/characters.h"
#include "vvalues.h"

namespace {

template <class T>
T Take(const void* place) {
    T value;
    std::memcpy(&value, place, sizeof value);
    return value;
}

template <class T>
bool Put(BYTE* place, T value) {
    std::memcpy(place, &value, sizeof value);
    return true;
}

// --- Money and dates ---

constexpr double kTenThousand = 10000;

bool PutMoney(BYTE* place, const VDataValue& value) {
    const double amount = std::round(value.GetDOUBLE() * kTenThousand);
    constexpr double kLimit = 0x1p63;
    return std::abs(amount) < kLimit && Put(place, static_cast<int64_t>(amount));
}

}  // namespace

// Times without a day are of that which automation dates count from.
bool GetDate(const VDataValue& value, DATE& date) {
    // Where lists show the column, it comes as a text.
    TIMESTAMP_STRUCT time{};
    DATE_STRUCT day{};
    if (!value.GetTIMESTAMP(time)) {
        if (!value.GetDATE(day))
            return false;
        time = {day.year, day.month, day.day};
    }
    if (!time.month) {
        time.year = 1899;
        time.month = 12;
        time.day = 30;
    }
    SYSTEMTIME parts{};
    parts.wYear = time.year;
    parts.wMonth = time.month;
    parts.wDay = time.day;
    parts.wHour = time.hour;
    parts.wMinute = time.minute;
    parts.wSecond = time.second;
    date = VTime(parts);
    return true;
}

// --- All types ---

namespace {

enum class Kind {
    Unstored,  // may be asked for, and nothing comes
    Number,
    Date,
    Text,
    WideText,
    Bytes,
};

}  // namespace

struct ClientType {
    DWORD code;
    Kind kind = Kind::Unstored;
    ULONG size = 0;  // in a row; 0 for as many bytes as the client has there
    // Of those that have no bytes of the client's elsewhere.
    bool (*put)(BYTE* place, const VDataValue& value) = nullptr;
    bool (*read)(VDataValue& value, const BYTE* place) = nullptr;

    bool IsInRow() const { return kind != Kind::Unstored && !size; }
};

namespace {

constexpr DWORD kUnknown = -1;
constexpr ClientType kTypes[] = {
    {VT_I2, Kind::Number, 2, [](auto* place, auto& value) { return Put(place, value.GetSSHORT()); },
     [](auto& value, auto* place) { return value.SetSLONG(Take<SHORT>(place)); }},
    {VT_I4, Kind::Number, 4,
     [](auto* place, auto& value) { return Put(place, static_cast<LONG>(value.GetSLONG())); },
     [](auto& value, auto* place) { return value.SetSLONG(Take<LONG>(place)); }},
    {VT_R4, Kind::Number, 4, [](auto* place, auto& value) { return Put(place, value.GetFLOAT()); },
     [](auto& value, auto* place) { return value.SetDOUBLE(Take<float>(place)); }},
    {VT_R8, Kind::Number, 8, [](auto* place, auto& value) { return Put(place, value.GetDOUBLE()); },
     [](auto& value, auto* place) { return value.SetDOUBLE(Take<double>(place)); }},
    {VT_CY, Kind::Number, 8, [](auto* place, auto& value) { return PutMoney(place, value); },
     [](auto& value, auto* place) {
         return value.SetDOUBLE(static_cast<double>(Take<int64_t>(place)) / kTenThousand);
     }},
    {VT_DATE, Kind::Date, 8,
     [](auto* place, auto& value) {
         DATE date = 0;
         return (value.GetType() == VDataType::Null || GetDate(value, date)) && Put(place, date);
     },
     [](auto& value, auto* place) { return SetDate(value, Take<DATE>(place)); }},
    // Columns have 1 for what is true, as check boxes store it.
    {VT_BOOL, Kind::Number, 2,
     [](auto* place, auto& value) {
         return Put(place,
                    static_cast<VARIANT_BOOL>(value.GetSLONG() ? VARIANT_TRUE : VARIANT_FALSE));
     },
     [](auto& value, auto* place) { return value.SetSLONG(Take<VARIANT_BOOL>(place) != 0); }},
    {VT_UI2, Kind::Number, 2,
     [](auto* place, auto& value) { return Put(place, value.GetUSHORT()); },
     [](auto& value, auto* place) { return value.SetSLONG(Take<WORD>(place)); }},
    {VT_BSTR, Kind::WideText, sizeof(BSTR),
     [](auto* place, auto& value) {
         const BSTR text = ::SysAllocString(value.GetCHAR().GetUnicodeText());
         return text && Put(place, text);
     },
     [](auto& value, auto* place) {
         const BSTR text = Take<BSTR>(place);
         return !text || value.SetCHAR(text);
     }},
    {VT_LPSTR, Kind::Text, sizeof(char*)},
    {VT_LPWSTR, Kind::WideText, sizeof(char16_t*)},
    {VT_BLOB, Kind::Bytes, sizeof(BLOB)},
    {DBTYPE_COLUMNID, Kind::Bytes, sizeof(DBCOLUMNID)},
    {DBTYPE_BYTES, Kind::Bytes},
    {DBTYPE_CHARS, Kind::Text},
    {DBTYPE_WCHARS, Kind::WideText},
    {DBTYPE_ANYVARIANT},
    {VT_EMPTY},
    {VT_NULL},
    {VT_UI4},
    {VT_I8},
    {VT_UI8},
    {VT_HRESULT},
    {VT_FILETIME},
    {VT_CLSID},
    {503},
    {kUnknown},
};

// --- Texts and bytes ---

template <class Unit>
std::string WithEnd(const Unit* text) {
    const size_t size = (std::char_traits<Unit>::length(text) + 1) * sizeof(Unit);
    return {reinterpret_cast<const char*>(text), size};
}

std::string GetBytes(Kind kind, const VDataValue& value) {
    if (kind == Kind::Text)
        return WithEnd(value.GetCHAR().GetAnsiText());
    if (kind == Kind::WideText)
        return WithEnd(value.GetCHAR().GetUnicodeText());
    const VBuffer bytes = value.GetBINARY();
    return {reinterpret_cast<const char*>(bytes.GetBuffer()), bytes.GetSize()};
}

// Texts keep their end and whole characters. False when there is no room for the end.
bool Cut(std::string& bytes, Kind kind, ULONG maximum) {
    if (!maximum || bytes.size() <= maximum)
        return true;
    const size_t end = kind == Kind::Text ? 1 : kind == Kind::WideText ? sizeof(char16_t) : 0;
    if (maximum < end)
        return false;
    size_t left = maximum - end;
    if (kind == Kind::Text)
        left = MeasureWholeCharacters(bytes.data(), bytes.size(), left);
    if (kind == Kind::WideText) {
        left -= left % sizeof(char16_t);
        const auto next = Take<char16_t>(&bytes[left]);
        const bool isSecondHalf = next >= 0xDC00 && next < 0xE000;
        left -= isSecondHalf && left ? sizeof(char16_t) : 0;
    }
    bytes.resize(left);
    bytes.append(end, '\0');
    return true;
}

}  // namespace

bool SetDate(VDataValue& value, DATE date) {
    const VTime time(date);
    return time.wYear && value.SetTIMESTAMP({static_cast<SWORD>(time.wYear), time.wMonth, time.wDay,
                                             time.wHour, time.wMinute, time.wSecond, 0});
}

// --- Layout ---

ClientValue::ClientValue(DWORD type, DWORD binding, ULONG maximum)
    : fType(*std::find_if(std::begin(kTypes), std::end(kTypes) - 1,
                          [=](const ClientType& known) { return known.code == type; })),
      fBinding(binding), fMaximum(maximum) {}

bool ClientValue::IsAllowed() const {
    if (fType.code == kUnknown || fBinding & ~(DBBINDING_VARIANT | DBBINDING_ENTRYID))
        return false;
    if (fType.IsInRow())
        return !IsVariant() && fMaximum;
    return fType.code != DBTYPE_ANYVARIANT || fBinding == DBBINDING_VARIANT;
}

bool ClientValue::IsStored() const {
    return fType.kind != Kind::Unstored;
}

uint64_t ClientValue::GetSize() const {
    if (!IsStored())
        return 0;
    return IsVariant() ? sizeof(VARIANT) : fType.IsInRow() ? fMaximum : fType.size;
}

uint64_t ClientValue::GetSpace(uint64_t longest) const {
    if (!IsStored() || fType.put || fType.IsInRow())
        return 0;
    if (fType.code == DBTYPE_COLUMNID)
        return IsVariant() ? sizeof(DBCOLUMNID) : 0;
    return (fMaximum ? fMaximum : longest) + GetHeaderSize();
}

// A VARIANT has no room for a BLOB, and points to one.
uint64_t ClientValue::GetHeaderSize() const {
    return IsVariant() && fType.code == VT_BLOB ? sizeof(BLOB) : 0;
}

// --- Storing ---

bool ClientValue::Store(const VDataValue& value, BYTE* place, Space& space, ULONG& length) const {
    length = 0;
    if (!IsStored())
        return false;
    VARIANT variant{};
    variant.vt = static_cast<VARTYPE>(fType.code);
    BYTE* const target = IsVariant() ? reinterpret_cast<BYTE*>(&variant.llVal) : place;
    if (!(fType.put ? fType.put(target, value) : StoreBytes(value, target, space, length)))
        return false;
    return !IsVariant() || Put(place, variant);
}

bool ClientValue::StoreBytes(const VDataValue& value, BYTE* place, Space& space,
                             ULONG& length) const {
    const bool isColumnID = fType.code == DBTYPE_COLUMNID;
    std::string bytes = GetBytes(fType.kind, value);
    if (isColumnID ? bytes.size() != sizeof(DBCOLUMNID) : !Cut(bytes, fType.kind, fMaximum))
        return false;
    if (fType.IsInRow() || (isColumnID && !IsVariant())) {
        std::copy(bytes.begin(), bytes.end(), place);
        length = static_cast<ULONG>(bytes.size());
        return true;
    }
    if (fType.kind != Kind::Bytes && value.GetType() == VDataType::Null)
        return Put(place, nullptr);
    if (bytes.size() + GetHeaderSize() > space.size)
        return false;

    BYTE* const header = space.start;
    BYTE* const data = header + GetHeaderSize();
    std::copy(bytes.begin(), bytes.end(), data);
    space.start = data + bytes.size();
    space.size -= GetHeaderSize() + bytes.size();
    length = static_cast<ULONG>(bytes.size());
    if (fType.code != VT_BLOB)
        return Put(place, data);
    const BLOB blob{length, length ? data : nullptr};
    return IsVariant() ? Put(header, blob) && Put(place, header) : Put(place, blob);
}

HRESULT ClientValue::Write(const VDataValue& value, DBBINDPARAMS& parameters) {
    // Here texts are where a row has pointers to them.
    DWORD type = parameters.dwDataType;
    if (!(parameters.dwBinding & DBBINDING_VARIANT))
        type = type == VT_LPSTR ? DBTYPE_CHARS : type == VT_LPWSTR ? DBTYPE_WCHARS : type;
    const ClientValue client(type, parameters.dwBinding, parameters.cbMaxLen);
    constexpr uint64_t kUnlimited = std::numeric_limits<ULONG>::max();
    const bool isLimited = client.fMaximum || client.GetSpace(kUnlimited) < kUnlimited;
    if (!client.IsAllowed() || !isLimited)
        return DB_E_BADBINDING;
    if (!client.IsStored() || !parameters.pData) {
        parameters.dwInfo = DBINFO_NOTCONVERTED;
        return E_FAIL;
    }

    const bool isNull = value.GetType() == VDataType::Null;
    auto* const place = static_cast<BYTE*>(parameters.pData);
    Space behind{place + client.GetSize(), 2 * kUnlimited};
    ULONG length;
    const bool isStored = client.Store(value, place, behind, length);
    parameters.dwInfo = !isStored ? DBINFO_NOTCONVERTED : isNull ? DBINFO_NULL : DBINFO_NONE;
    // All that there is, so that the client can ask again with more room.
    const bool hasLength = !isNull && !client.fType.put;
    parameters.cbVarDataLen =
        hasLength ? static_cast<ULONG>(GetBytes(client.fType.kind, value).size()) : 0;
    return S_OK;
}

// --- Reading ---

HRESULT ClientValue::Read(const DBBINDPARAMS& parameters, VDataValue& value) {
    const ClientValue asked(parameters.dwDataType, parameters.dwBinding, parameters.cbMaxLen);
    if (!asked.IsAllowed())
        return DB_E_BADBINDING;
    const auto* place = static_cast<const BYTE*>(parameters.pData);
    if (!place)
        return E_FAIL;
    value.Clear();
    constexpr DWORD kMissing = -2;
    if (parameters.dwInfo == DBINFO_NULL || parameters.dwInfo == kMissing)
        return S_OK;
    if (!asked.IsVariant())
        return asked.Read(place, parameters.cbVarDataLen, value) ? S_OK : E_FAIL;
    const auto variant = Take<VARIANT>(place);
    const ClientValue client(variant.vt, asked.fBinding, asked.fMaximum);
    const bool isExpected =
        asked.fType.code == DBTYPE_ANYVARIANT || asked.fType.code == client.fType.code;
    return isExpected && client.IsAllowed() &&
                   client.Read(reinterpret_cast<const BYTE*>(&variant.llVal), 0, value)
               ? S_OK
               : E_FAIL;
}

static bool SetBytes(VDataValue& value, const void* bytes, ULONG size) {
    return !bytes || !size || value.SetBINARY(VBuffer(size, bytes));
}

// The length is that of bytes that are there themselves, with the end of texts.
bool ClientValue::Read(const BYTE* place, ULONG length, VDataValue& value) const {
    switch (fType.code) {
    case VT_LPSTR: {
        const auto* text = Take<const char*>(place);
        return !text || value.SetCHAR(text);
    }
    case VT_LPWSTR: {
        const auto* text = Take<const char16_t*>(place);
        return !text || value.SetCHAR(text);
    }
    case VT_BLOB: {
        const BYTE* const header = IsVariant() ? Take<const BYTE*>(place) : place;
        const BLOB blob = header ? Take<BLOB>(header) : BLOB{};
        return SetBytes(value, blob.pBlobData, blob.cbSize);
    }
    case DBTYPE_COLUMNID:
        return SetBytes(value, IsVariant() ? Take<const BYTE*>(place) : place, sizeof(DBCOLUMNID));
    case DBTYPE_BYTES: return SetBytes(value, place, length);
    case DBTYPE_CHARS: {
        const std::string text(reinterpret_cast<const char*>(place), std::max(length, 1u) - 1);
        return value.SetCHAR(text.c_str());
    }
    case DBTYPE_WCHARS: {
        std::u16string text(std::max(length / 2, 1u) - 1, u'\0');
        std::memcpy(text.data(), place, text.size() * sizeof(char16_t));
        return value.SetCHAR(text.c_str());
    }
    default: return IsStored() && fType.read(value, place);
    }
}

// --- Finding ---

template <class T>
static bool Compare(const T& value, const T& wanted, DWORD seek) {
    switch (seek) {
    case DBSEEK_LT: return value < wanted;
    case DBSEEK_LE: return value <= wanted;
    case DBSEEK_EQ: return value == wanted;
    case DBSEEK_GT: return value > wanted;
    case DBSEEK_GE: return value >= wanted;
    default: return false;
    }
}

bool ClientValue::Matches(const VDataValue& value, const VARIANT& wanted, DWORD seek) {
    VARIANT known = wanted;
    if (wanted.vt == VT_UI1)
        known = {.vt = VT_I2, .iVal = wanted.bVal};
    const ClientValue form(known.vt, DBBINDING_VARIANT, 0);
    VDataValue sought;
    if (!form.IsAllowed() || !form.Read(reinterpret_cast<const BYTE*>(&known.llVal), 0, sought))
        return false;

    switch (form.fType.kind) {
    case Kind::Number: {
        double number;
        if (!value.GetDOUBLE(number))
            return false;
        if (wanted.vt == VT_BOOL)
            return Compare(number != 0 ? -1L : 0L, -sought.GetSLONG(), seek);
        return Compare(number, sought.GetDOUBLE(), seek);
    }
    case Kind::Date: {
        DATE date, soughtDate;
        return GetDate(value, date) && GetDate(sought, soughtDate) &&
               Compare(date, soughtDate, seek);
    }
    case Kind::Bytes: return seek == DBSEEK_EQ && value.GetBINARY() == sought.GetBINARY();
    default: break;
    }
    const VString text = value.GetCHAR(), wantedText = sought.GetCHAR();
    return seek == DBSEEK_BEGINSWITH
               ? std::string_view(text.GetAnsiText()).starts_with(wantedText.GetAnsiText())
               : Compare(text, wantedText, seek);
}
