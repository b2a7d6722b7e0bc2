#include <cstdlib>
#include <string>
#include <string_view>

#include "vstring.h"
#include "vstring/formatted.h"

namespace {

template <class Unit>
class Formatter {
public:
    Formatter(VStringBuffer& out, const Unit* format, va_list* arguments)
        : fOut(out), fNext(format), fArguments(*arguments) {}

    bool Run() {
        while (*fNext) {
            const Unit* literal = fNext;
            while (*fNext && *fNext != '%')
                ++fNext;
            if (!fOut.Append(literal, (fNext - literal) * sizeof(Unit)))
                return false;
            if (*fNext && !Convert())
                return false;
        }
        return true;
    }

private:
    static constexpr bool kIsAnsi = sizeof(Unit) == 1;

    // Numbers are left to the printf for bytes, which gets their conversion with the width and the
    // precision written out.
    bool Convert() {
        std::string conversion(1, static_cast<char>(*fNext++));
        conversion += ReadAny("-+ #0");
        const int width = ReadNumber();
        if (width)
            conversion += std::to_string(width);
        int precision = -1;
        if (*fNext == '.') {
            ++fNext;
            precision = ReadNumber();
        }
        if (precision >= 0)
            conversion += '.' + std::to_string(precision);
        const bool isLeft = conversion.find('-') != conversion.npos;
        const std::string size = ReadAny("hljztL");
        const Unit type = *fNext;
        if (!type)
            return false;
        ++fNext;
        conversion += size + static_cast<char>(type);

        if (type == '%')
            return fOut.Append(&type, sizeof type);
        if (type == 'c' && !kIsAnsi)
            return AddText(ReadCharacter(size == "h"), width, isLeft);
        if (type == 's' && !(kIsAnsi && size == "l"))
            return AddText(ReadText(kIsAnsi || size == "h", precision), width, isLeft);
        if (type == 'p')
            return AddNumber(conversion, va_arg(fArguments, void*));
        if (IsAny(type, "cdiouxX"))
            return size.empty() || size[0] == 'h' ? AddNumber(conversion, va_arg(fArguments, int))
                                                  : AddNumber(conversion, va_arg(fArguments, long));
        if (IsAny(type, "eEfFgGaA"))
            return size == "L" ? AddNumber(conversion, va_arg(fArguments, long double))
                               : AddNumber(conversion, va_arg(fArguments, double));
        return false;
    }

    static bool IsAny(Unit unit, std::string_view characters) {
        return unit < 0x80 && characters.find(static_cast<char>(unit)) != characters.npos;
    }

    std::string ReadAny(std::string_view characters) {
        std::string read;
        while (*fNext && IsAny(*fNext, characters))
            read += static_cast<char>(*fNext++);
        return read;
    }

    // A number in the format or, for an asterisk, among the arguments.
    int ReadNumber() {
        if (*fNext == '*') {
            ++fNext;
            return va_arg(fArguments, int);
        }
        return std::atoi(ReadAny("0123456789").c_str());
    }

    VString ReadCharacter(bool isAnsi) {
        const auto character = static_cast<char16_t>(va_arg(fArguments, int));
        return isAnsi ? VString() + character : VString(&character, 1);
    }

    VString ReadText(bool isAnsi, int precision) {
        const unsigned long length = precision < 0 ? VString::kToEnd : precision;
        const void* text = va_arg(fArguments, const void*);
        if (!text)
            return "(null)";
        return isAnsi ? VString(static_cast<const char*>(text), length)
                      : VString(static_cast<const char16_t*>(text), length);
    }

    template <class Number>
    bool AddNumber(const std::string& conversion, Number number) {
        VString text;
        text.Sprintf(conversion.c_str(), number);
        return AddText(text, 0, false);
    }

    bool AddText(const VString& text, int width, bool isLeft) {
        const unsigned long length = kIsAnsi ? text.GetAnsiLength() : text.GetUnicodeLength();
        const long blanks = std::abs(long{width}) - static_cast<long>(length);
        return (isLeft || AddBlanks(blanks)) &&
               (kIsAnsi ? fOut.Append(text.GetAnsiText(), text.GetAnsiSize())
                        : fOut.Append(text.GetUnicodeText(), text.GetUnicodeSize())) &&
               (!isLeft || AddBlanks(blanks));
    }

    bool AddBlanks(long count) {
        constexpr Unit kBlank = ' ';
        while (count-- > 0)
            if (!fOut.Append(&kBlank, sizeof kBlank))
                return false;
        return true;
    }

    VStringBuffer& fOut;
    const Unit* fNext;
    va_list& fArguments;
};

}  // namespace

bool FormatAnsi(VStringBuffer& out, const char* format, va_list* arguments) {
    return Formatter(out, format, arguments).Run();
}

bool FormatUnicode(VStringBuffer& out, const char16_t* format, va_list* arguments) {
    return Formatter(out, format, arguments).Run();
}
