#include "rc/resources.h"

namespace rc {
namespace {

enum : uint16_t { kVirtualKey = 0x01, kShift = 0x04, kControl = 0x08, kLast = 0x80 };
constexpr int kCharacter = 0x100;  // only said in the text

int TakeOptions(Source& source) {
    constexpr std::pair<const char*, int> kOptions[] = {
        {"ASCII", kCharacter}, {"VIRTKEY", kVirtualKey}, {"NOINVERT", 0x02},
        {"SHIFT", kShift},     {"CONTROL", kControl},    {"ALT", 0x10},
    };
    int flags = 0;
    while (source.TakeIf(","))
        flags |= source.TakeWord(kOptions, "an option of keys");
    return flags;
}

bool IsLetterOrDigit(char16_t c) {
    return (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9');
}

char16_t Upper(char16_t c) {
    return c >= u'a' && c <= u'z' ? c - (u'a' - u'A') : c;
}

// A key is written as a character, as "^A" for one typed with Ctrl, or as a number. What nobody
// could ever type is refused, since it would go unnoticed.
uint16_t KeyOf(const Place& place, const std::u16string& text, int flags) {
    if (flags & kVirtualKey) {
        if (text.size() != 1 || !IsLetterOrDigit(Upper(text[0])))
            throw Mistake(place, "With VIRTKEY, a key is a letter, a digit or a number like 0x70");
        return Upper(text[0]);
    }
    if (text.size() == 2 && text[0] == u'^' && Upper(text[1]) >= u'@' && Upper(text[1]) <= u'_')
        return text[1] & 0x1F;
    if (text.size() != 1)
        throw Mistake(place, "A key is one character, or a letter with ^ before it for Ctrl");
    return text[0];
}

}  // namespace

Bytes CompileAccelerators(Source& source) {
    Bytes table;
    source.Expect("BEGIN");
    do {
        const Place place = source.Peek().place;
        const bool isText = source.Peek().kind == Token::kText;
        const std::u16string text = isText ? source.TakeText() : u"";
        uint16_t key = isText ? 0 : source.TakeShort();
        const uint16_t command = source.TakeNextShort();
        const int flags = TakeOptions(source);
        if (isText)
            key = KeyOf(place, text, flags);
        else if (!(flags & (kVirtualKey | kCharacter)))
            throw Mistake(place, "This number needs VIRTKEY for a key, or ASCII for a character");
        if (!key || key > (flags & kVirtualKey ? 0xFE : 0xFFFF))
            throw Mistake(place, "There is no such key");
        if (!(flags & kVirtualKey) && flags & (kShift | kControl))
            throw Mistake(place, "SHIFT and CONTROL need VIRTKEY");
        table.Put<uint16_t>((flags & 0xFF) | (source.Is("END") ? kLast : 0));
        table.Put<uint16_t>(key);
        table.Put<uint16_t>(command);
        table.Put<uint16_t>(0);
    } while (!source.TakeIf("END"));
    return table;
}

// Texts with numbers in a row are one block, and the blocks are listed first.
Bytes CompileMessages(Source& source) {
    constexpr uint16_t kUnicode = 1;
    std::map<uint32_t, std::u16string> messages;
    source.Expect("BEGIN");
    while (!source.TakeIf("END")) {
        Place place = source.Peek().place;
        uint32_t number = source.TakeNumber();
        source.TakeIf(",");
        if (!messages.emplace(number, source.TakeText()).second)
            throw Mistake(place, "There is a message " + std::to_string(number) + " already");
    }

    uint32_t count = 0;
    for (auto& [number, text] : messages)
        count += !number || !messages.contains(number - 1);
    Bytes blocks, texts;
    blocks.Put<uint32_t>(count);
    const size_t start = 4 + 12 * count;
    for (auto& [number, text] : messages) {
        if (!number || !messages.contains(number - 1)) {
            uint32_t last = number;
            while (messages.contains(last + 1))
                ++last;
            blocks.Put<uint32_t>(number);
            blocks.Put<uint32_t>(last);
            blocks.Put<uint32_t>(start + texts.GetSize());
        }
        size_t place = texts.GetSize();
        texts.Put<uint16_t>(0);
        texts.Put<uint16_t>(kUnicode);
        texts.AppendTerminated(text);
        texts.Align(4);
        texts.PutAt<uint16_t>(place, texts.GetSize() - place);
    }
    blocks.Append(texts.Get());
    return blocks;
}

}  // namespace rc
