#include <algorithm>
#include <cctype>
#include <string>
#include <string_view>

#include "vmodule.h"
#include "vresourceid.h"
#include "vstring.h"
#include "winbase.h"

static constexpr DWORD kSources =
    FORMAT_MESSAGE_FROM_STRING | FORMAT_MESSAGE_FROM_HMODULE | FORMAT_MESSAGE_FROM_SYSTEM;

// Inserts such as "%1" and "%1!9s!" read the address of a text. Those whose argument is a number
// come back as "%1!ld!" and "%1!9ld!".
static std::string AskForNumbers(std::string_view format, const bool* areNumbers) {
    std::string asked;
    for (size_t place = 0; place < format.size();) {
        asked += format[place++];
        if (asked.back() != '%' || place == format.size())
            continue;
        if (format[place] < '1' || format[place] > '9') {  // "%%" and its like
            asked += format[place++];
            continue;
        }
        size_t argument = format[place++] - '0';
        if (place < format.size() && std::isdigit(static_cast<unsigned char>(format[place])))
            argument = argument * 10 + format[place++] - '0';
        asked += std::to_string(argument);

        std::string type = "s";
        const size_t end = format.find('!', place + 1);
        if (format.substr(place).starts_with('!') && end != format.npos) {
            type = format.substr(place + 1, end - place - 1);
            place = end + 1;
        }
        argument += std::min<size_t>(std::ranges::count(type, '*'), 2);
        if ((type.ends_with('s') || type.ends_with('S')) && areNumbers[argument - 1])
            type = type.substr(0, type.find_first_of("hlwsS")) + "ld";
        asked += '!' + type + '!';
    }
    return asked;
}

unsigned long VString::FormatWords(const char* format, const uintptr_t* words,
                                   const bool* areNumbers) {
    const std::string asked = format ? AskForNumbers(format, areNumbers) : "";
    return FormatV(FORMAT_MESSAGE_ARGUMENT_ARRAY, format ? asked.c_str() : nullptr, 0,
                   reinterpret_cast<va_list*>(const_cast<uintptr_t*>(words)));
}

unsigned long VString::Format(unsigned long messageID, unsigned long languageID, ...) {
    va_list arguments;
    va_start(arguments, languageID);
    const unsigned long length = FormatV(FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_FROM_HMODULE,
                                         nullptr, messageID, languageID, 0, &arguments);
    va_end(arguments);
    return length;
}

unsigned long VString::Format(const VModule* module, unsigned long messageID,
                              unsigned long languageID, ...) {
    va_list arguments;
    va_start(arguments, languageID);
    const unsigned long length =
        FormatV(FORMAT_MESSAGE_FROM_HMODULE, module, messageID, languageID, 0, &arguments);
    va_end(arguments);
    return length;
}

unsigned long VString::FormatEx(unsigned long flags, const char* format, unsigned int width, ...) {
    va_list arguments;
    va_start(arguments, width);
    const unsigned long length = FormatV(flags, format, width, &arguments);
    va_end(arguments);
    return length;
}

unsigned long VString::FormatEx(unsigned long flags, const VModule* module, unsigned long messageID,
                                unsigned long languageID, unsigned int width, ...) {
    va_list arguments;
    va_start(arguments, width);
    const unsigned long length = FormatV(flags, module, messageID, languageID, width, &arguments);
    va_end(arguments);
    return length;
}

unsigned long VString::FormatV(unsigned long flags, const char* format, unsigned char width,
                               va_list* arguments) {
    return TakeMessage((flags & ~kSources) | FORMAT_MESSAGE_FROM_STRING | width, format, 0, 0,
                       arguments);
}

unsigned long VString::FormatV(unsigned long flags, const VModule* module, unsigned long messageID,
                               unsigned long languageID, unsigned char width, va_list* arguments) {
    flags &= ~FORMAT_MESSAGE_FROM_STRING;
    if (!(flags & kSources))
        flags |= FORMAT_MESSAGE_FROM_HMODULE;
    return TakeMessage(flags | width, module ? module->GetHandle() : nullptr, messageID, languageID,
                       arguments);
}

unsigned long VString::TakeMessage(unsigned long flags, const void* source, unsigned long messageID,
                                   unsigned long languageID, va_list* arguments) {
    char message[2000];
    flags &= ~FORMAT_MESSAGE_ALLOCATE_BUFFER;
    if (::FormatMessage(flags, source, messageID, languageID, message, sizeof message, arguments))
        return CreateAnsi(message) ? GetAnsiLength() : kFailed;
    Clear();
    return kFailed;
}

bool VString::Create(const VMessageID& id, HINSTANCE module) {
    return TakeMessage(FORMAT_MESSAGE_FROM_HMODULE | FORMAT_MESSAGE_IGNORE_INSERTS, module,
                       id.GetID(), id.GetLangID(), nullptr) != kFailed;
}
