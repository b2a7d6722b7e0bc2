#include "vmodule.h"
#include "vresourceid.h"
#include "vstring.h"
#include "winbase.h"

static constexpr DWORD kSources =
    FORMAT_MESSAGE_FROM_STRING | FORMAT_MESSAGE_FROM_HMODULE | FORMAT_MESSAGE_FROM_SYSTEM;

unsigned long VString::FormatWords(const char* format, const uintptr_t* words) {
    return FormatV(FORMAT_MESSAGE_ARGUMENT_ARRAY, format, 0,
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
