#include <cstring>

#include "kernel/error.h"
#include "kernel/modules.h"
#include "kernel/resources.h"
#include "kernel/text.h"
#include "winuser.h"

using namespace platform;

// Sixteen texts stand together in one resource, each with its length before it. Empty ones are
// missing.
static std::u16string ReadText(Bytes block, UINT place) {
    Reader reader(block);
    for (; place; --place)
        reader.Read(reader.ReadWord() * sizeof(char16_t));
    std::u16string text(reader.ReadWord(), 0);
    for (char16_t& unit : text)
        unit = reader.ReadWord();
    return reader.HasFailed() ? Fail<std::u16string>(ERROR_INVALID_DATA) : text;
}

int LoadString(HINSTANCE handle, UINT id, char* buffer, int size) {
    if (!buffer || size <= 0)
        return 0;
    buffer[0] = 0;
    const Ref<Module> module = FindModule(handle);
    if (!module)
        return 0;
    const std::vector<const Resource*> blocks = module->resources.FindAll(
        ResourceName(RT_STRING), ResourceName(MAKEINTRESOURCE(id / 16 + 1)));
    if (blocks.empty())
        return Fail(ERROR_RESOURCE_NAME_NOT_FOUND);

    // What one language lacks is taken from the next, since each has a block of its own.
    std::u16string text;
    for (size_t i = 0; i < blocks.size() && text.empty(); ++i)
        text = ReadText(blocks[i]->data, id % 16);

    return CopyWhatFits(AnsiFromWide(text), buffer, size);
}
