#include <cstring>

#include "kernel/error.h"
#include "kernel/reader.h"
#include "kernel/text.h"
#include "winuser.h"

using namespace platform;

// Sixteen texts stand together in one resource, each with its length before it.
int LoadString(HINSTANCE module, UINT id, char* buffer, int size) {
    if (!buffer || size <= 0)
        return 0;
    buffer[0] = 0;
    HRSRC block = FindResource(module, MAKEINTRESOURCE(id / 16 + 1), RT_STRING);
    if (!block)
        return 0;
    auto* data = static_cast<const unsigned char*>(LockResource(LoadResource(module, block)));
    Reader reader({data, SizeofResource(module, block)});
    for (UINT skipped = 0; skipped < id % 16; skipped++)
        reader.Read(reader.ReadWord() * sizeof(char16_t));
    std::u16string text(reader.ReadWord(), 0);
    for (char16_t& unit : text)
        unit = reader.ReadWord();
    if (reader.HasFailed())
        return Fail<int>(ERROR_INVALID_DATA);

    // Cut by whole characters, which may have two bytes.
    std::string ansi = AnsiFromWide(text);
    while (ansi.size() >= size_t(size)) {
        text.pop_back();
        ansi = AnsiFromWide(text);
    }
    std::memcpy(buffer, ansi.c_str(), ansi.size() + 1);
    return ansi.size();
}
