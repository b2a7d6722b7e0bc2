// Contents on their way out of the field and into it.
#include <algorithm>
#include <string>

#include "richedit.h"
#include "vbuffer.h"
#include "vbuffer/file.h"
#include "vrichtextbox.h"

static DWORD Collect(DWORD_PTR cookie, BYTE* bytes, LONG count, LONG* copied) {
    reinterpret_cast<std::string*>(cookie)->append(reinterpret_cast<char*>(bytes), count);
    *copied = count;
    return 0;
}

static DWORD Supply(DWORD_PTR cookie, BYTE* bytes, LONG count, LONG* copied) {
    auto& rest = *reinterpret_cast<std::string_view*>(cookie);
    *copied = static_cast<LONG>(rest.copy(reinterpret_cast<char*>(bytes), count));
    rest.remove_prefix(*copied);
    return 0;
}

bool VRichTextBox::Save(VBuffer& buffer, bool plainText) const {
    std::string bytes;
    EDITSTREAM stream{reinterpret_cast<DWORD_PTR>(&bytes), 0, Collect};
    SendMessage(EM_STREAMOUT, plainText ? SF_TEXT : SF_RTF, &stream);
    buffer.Clear();
    return !bytes.empty() && buffer.Create(bytes.size(), bytes.data());
}

bool VRichTextBox::Load(const VBuffer& buffer, bool plainText) {
    std::string_view bytes(reinterpret_cast<const char*>(buffer.GetBuffer()), buffer.GetSize());
    EDITSTREAM stream{reinterpret_cast<DWORD_PTR>(&bytes), 0, Supply};
    return SendMessage(EM_STREAMIN, plainText ? SF_TEXT : SF_RTF, &stream);
}

bool VRichTextBox::Save(const VString& path, bool plainText) const {
    VBuffer buffer;
    const bool hasText = Save(buffer, plainText);
    return GetHandle() && WriteFile(path.GetAnsiText(), buffer) && hasText;
}

bool VRichTextBox::Load(const VString& path, bool plainText) {
    const VBuffer buffer = ReadFile(path.GetAnsiText());
    return !buffer.GetNull() && Load(buffer, plainText);
}
