#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/codepage.h"
#include "kernel/localename.h"
#include "kernel/modules.h"
#include "kernel/reader.h"
#include "kernel/text.h"
#include "winnls.h"
#include "winuser.h"

using namespace platform;

namespace {

constexpr char kLineEnd[] = "\r\n";

// The arguments of a message by their place, wherever in the text they are used.
class Arguments {
public:
    Arguments(DWORD flags, va_list* arguments) {
        if (!arguments)
            return;
        if (flags & FORMAT_MESSAGE_ARGUMENT_ARRAY) {
            fArray = reinterpret_cast<const uintptr_t*>(arguments);
        } else {
            fIsList = true;
            va_copy(fList, *arguments);
        }
    }
    Arguments(const Arguments&) = delete;
    ~Arguments() {
        if (fIsList)
            va_end(fList);
    }

    explicit operator bool() const { return fArray || fIsList; }

    uintptr_t operator[](size_t index) {
        if (fArray)
            return fArray[index];
        while (fWords.size() <= index)
            fWords.push_back(va_arg(fList, uintptr_t));
        return fWords[index];
    }

private:
    const uintptr_t* fArray = nullptr;
    bool fIsList = false;
    va_list fList;
    std::vector<uintptr_t> fWords;  // those taken off the list so far
};

std::string Printf(const std::string& format, auto value) {
    int length = snprintf(nullptr, 0, format.c_str(), value);
    std::string text(std::max(length, 0), 0);
    snprintf(text.data(), text.size() + 1, format.c_str(), value);
    return text;
}

// Takes a width or a precision off a format, which may leave it to the next argument. Nothing when
// it is larger than any message.
std::optional<std::string> TakeNumber(std::string_view& format, size_t& index,
                                      Arguments& arguments) {
    constexpr int kMost = 0xFFFF;
    const size_t digits = std::min(format.find_first_not_of("0123456789"), format.size());
    std::string number(format.substr(0, digits));
    format.remove_prefix(digits);
    if (!digits && format.starts_with('*')) {
        format.remove_prefix(1);
        number = std::to_string(static_cast<int>(arguments[index++]));
    }
    return std::abs(std::atol(number.c_str())) > kMost ? std::nullopt : std::optional(number);
}

// What "%*.*s" makes of a text. printf counts bytes there, and may cut a character.
std::string Measured(const char* text, int width, int most, bool isLeft) {
    const CodePage& ansi = CodePage::Ansi();
    const char* end = text;
    int length = 0;
    for (; length != most && *end; ++length)
        ansi.Next(end, end + ansi.GetLongest());
    const std::string blanks(std::max(std::abs(width) - length, 0), ' ');
    const std::string shown(text, end);
    return isLeft ? shown + blanks : blanks + shown;
}

// Turns one argument into text as a printf format, without its percent sign, asks for it. Formats
// that read an argument as something else than a number or text are refused.
std::optional<std::string> ArgumentText(std::string_view format, size_t index,
                                        Arguments& arguments) {
    const size_t flags = std::min(format.find_first_not_of("-+ #0"), format.size());
    std::string printf = '%' + std::string(format.substr(0, flags));
    format.remove_prefix(flags);
    const std::optional<std::string> width = TakeNumber(format, index, arguments);
    if (!width)
        return std::nullopt;
    printf += *width;
    const bool isLeft = printf.find('-') != printf.npos;
    int most = -1;
    if (format.starts_with('.')) {
        format.remove_prefix(1);
        const std::optional<std::string> precision = TakeNumber(format, index, arguments);
        if (!precision)
            return std::nullopt;
        printf += '.' + *precision;
        most = std::atoi(precision->c_str());
    }
    if (format.empty())
        return std::nullopt;

    const char type = format.back();
    const std::string_view size = format.substr(0, format.size() - 1);
    const bool isLong = size == "l" || size == "ll" || size == "I64";
    if (!isLong && !size.empty() && size != "h" && size != "w")
        return std::nullopt;
    const uintptr_t value = arguments[index];
    switch (type) {
    case 'c': return Printf(printf + type, static_cast<int>(value));
    case 'd':
    case 'i':
    case 'u':
    case 'o':
    case 'x':
    case 'X':
        if (isLong)
            return Printf(printf + 'l' + type, value);
        return Printf(printf + type, static_cast<int>(value));
    case 's':
    case 'S': {
        const bool isWide = size == "l" || size == "w" || (type == 'S' && size != "h");
        std::string converted;
        if (isWide && value)
            converted = AnsiFromWide(reinterpret_cast<const char16_t*>(value));
        const char* text = !value   ? "(null)"
                           : isWide ? converted.c_str()
                                    : reinterpret_cast<const char*>(value);
        return Measured(text, std::atoi(width->c_str()), most, isLeft);
    }
    default: return std::nullopt;
    }
}

// %1 to %99, with or without !format!.
struct Insert {
    explicit Insert(std::string_view text) {
        for (; size < text.size() && size < 2 && isdigit(static_cast<unsigned char>(text[size]));)
            number = 10 * number + text[size++] - '0';
        size_t end = text.find('!', size + 1);
        if (size == text.size() || text[size] != '!' || end == text.npos)
            return;
        format = text.substr(size + 1, end - size - 1);
        size = end + 1;
    }

    size_t number = 0;
    std::string_view format = "s";
    size_t size = 0;
};

// Nothing when an insert has no argument or a wrong format.
std::optional<std::string> Compose(std::string_view message, DWORD flags, va_list* list) {
    Arguments arguments(flags, list);
    std::string text;
    for (size_t place = 0; place < message.size();) {
        char c = message[place++];
        if ((c == '\r' || c == '\n') && (flags & FORMAT_MESSAGE_MAX_WIDTH_MASK)) {
            place += c == '\r' && message.substr(place).starts_with('\n');
            text += ' ';
            continue;
        }
        if (c != '%' || place == message.size()) {
            text += c;
            continue;
        }
        char escaped = message[place];
        if (escaped == '0')
            break;
        if (escaped < '1' || escaped > '9') {
            ++place;
            text += escaped == 'n' ? kLineEnd : escaped == 'r' ? "\r" : std::string(1, escaped);
            continue;
        }
        Insert insert(message.substr(place));
        if (flags & FORMAT_MESSAGE_IGNORE_INSERTS) {
            text += message.substr(place - 1, insert.size + 1);
        } else {
            std::optional<std::string> argument;
            if (arguments)
                argument = ArgumentText(insert.format, insert.number - 1, arguments);
            if (!argument)
                return std::nullopt;
            text += *argument;
        }
        place += insert.size;
    }
    return text;
}

// Breaks longer lines at their last space within the width.
std::string Wrap(const std::string& text, size_t width) {
    std::string wrapped;
    size_t line = 0;
    size_t space = std::string::npos;
    for (char c : text) {
        wrapped += c;
        if (c == '\n') {
            line = wrapped.size();
            space = std::string::npos;
        } else if (c == ' ') {
            space = wrapped.size() - 1;
        }
        if (c != '\r' && wrapped.size() - line > width && space != std::string::npos) {
            wrapped.replace(space, 1, kLineEnd);
            line = space + strlen(kLineEnd);
            space = std::string::npos;
        }
    }
    return wrapped;
}

// The text of a message in a table: first blocks of consecutive numbers, each with the place of its
// texts, and every text with its size, and whether it is UTF-16, before it.
std::optional<std::string> FindInTable(Bytes table, DWORD message) {
    constexpr WORD kIsUnicode = 1;
    Reader blocks(table);
    for (DWORD left = blocks.ReadDword(); left && !blocks.HasFailed(); --left) {
        DWORD number = blocks.ReadDword();
        const DWORD last = blocks.ReadDword();
        const DWORD place = blocks.ReadDword();
        if (message < number || message > last || place > table.size())
            continue;
        for (Reader texts(table.subspan(place)); !texts.HasFailed(); ++number) {
            const WORD size = texts.ReadWord();
            const WORD flags = texts.ReadWord();
            const Bytes bytes = texts.Read(std::max(size, WORD{4}) - 4);
            if (number != message)
                continue;
            const std::string text(bytes.begin(), bytes.end());
            if (!(flags & kIsUnicode))
                return text.c_str();
            std::u16string wide(text.size() / sizeof(char16_t), 0);
            memcpy(wide.data(), text.data(), wide.size() * sizeof(char16_t));
            return AnsiFromWide(wide.c_str());
        }
    }
    return std::nullopt;
}

// LANG_NEUTRAL stands for any.
WORD PrimaryLanguage(DWORD language) {
    return language & 0x3FF;
}

// Both answer nothing, with an error, when there is no such text.
std::optional<std::string> ModuleMessage(HMODULE handle, DWORD message, DWORD language) {
    const Ref<Module> module = FindModule(handle);
    if (!module)
        return std::nullopt;
    std::vector<const Resource*> tables;
    for (const Resource& resource : module->resources.GetAll()) {
        const bool isMeant = !PrimaryLanguage(language) || !PrimaryLanguage(resource.language) ||
                             resource.language == language;
        if (isMeant && resource.type == ResourceName(RT_MESSAGETABLE))
            tables.push_back(&resource);
    }
    if (tables.size() > 1)
        SortByLanguage(tables, PrimaryLanguage(language) ? language : GetTextLanguage());
    for (const Resource* table : tables)
        if (std::optional<std::string> text = FindInTable(table->data, message))
            return text;
    return Fail<std::optional<std::string>>(ERROR_MR_MID_NOT_FOUND);
}

std::optional<std::string> SystemMessage(DWORD message, DWORD language) {
    // What the system's language lacks is in English, so that everybody gets a text.
    if (PrimaryLanguage(language) && PrimaryLanguage(language) != LANG_ENGLISH &&
        language != GetSystemDefaultLangID())
        return Fail<std::optional<std::string>>(ERROR_RESOURCE_LANG_NOT_FOUND);
    if (const std::string text = ErrorText(message, PrimaryLanguage(language) ? language : 0);
        !text.empty())
        return text + kLineEnd;
    return Fail<std::optional<std::string>>(ERROR_MR_MID_NOT_FOUND);
}

std::optional<std::string> FindMessage(DWORD flags, const void* source, DWORD message,
                                       DWORD language) {
    if (flags & FORMAT_MESSAGE_FROM_STRING)
        return static_cast<const char*>(source);
    std::optional<std::string> text;
    if (flags & FORMAT_MESSAGE_FROM_HMODULE)
        text = ModuleMessage(static_cast<HMODULE>(const_cast<void*>(source)), message, language);
    if (!text && flags & FORMAT_MESSAGE_FROM_SYSTEM)
        text = SystemMessage(message, language);
    return text;
}

}  // namespace

DWORD FormatMessage(DWORD flags, const void* source, DWORD message, DWORD language, char* buffer,
                    DWORD size, va_list* arguments) {
    if (!buffer || (!source && (flags & FORMAT_MESSAGE_FROM_STRING)))
        return Fail(ERROR_INVALID_PARAMETER);
    std::optional<std::string> found = FindMessage(flags, source, message, language);
    if (!found)
        return 0;
    std::optional<std::string> text = Compose(*found, flags, arguments);
    if (!text)
        return Fail(ERROR_INVALID_PARAMETER);
    DWORD width = flags & FORMAT_MESSAGE_MAX_WIDTH_MASK;
    if (width && width != FORMAT_MESSAGE_MAX_WIDTH_MASK)
        text = Wrap(*text, width);

    if (flags & FORMAT_MESSAGE_ALLOCATE_BUFFER) {
        size = std::max<size_t>(size, text->size() + 1);
        char* block = static_cast<char*>(malloc(size));
        *reinterpret_cast<char**>(buffer) = block;
        if (!block)
            return Fail(ERROR_NOT_ENOUGH_MEMORY);
        buffer = block;
    }
    if (text->size() >= size)
        return Fail(ERROR_INSUFFICIENT_BUFFER);
    memcpy(buffer, text->c_str(), text->size() + 1);
    return text->size();
}

HLOCAL LocalFree(HLOCAL block) {
    free(block);
    return nullptr;
}
