#include "rc/resources.h"

namespace rc {
namespace {

// A letter, "^A" for one with Ctrl, or the number of a key.
uint16_t TakeKey(Source& source) {
    if (source.Peek().kind != Token::kText)
        return source.TakeNumber();
    Place place = source.Peek().place;
    std::u16string text = source.TakeText();
    if (text.size() == 2 && text[0] == u'^')
        return text[1] & 0x1F;
    if (text.size() != 1)
        throw Mistake(place, "A key is one letter, with ^ before it for Ctrl");
    return text[0];
}

uint16_t TakeOptions(Source& source) {
    constexpr std::pair<const char*, int> kOptions[] = {
        {"ASCII", 0x00}, {"VIRTKEY", 0x01}, {"NOINVERT", 0x02},
        {"SHIFT", 0x04}, {"CONTROL", 0x08}, {"ALT", 0x10},
    };
    uint16_t flags = 0;
    while (source.TakeIf(","))
        flags |= source.TakeWord(kOptions, "an option of keys");
    return flags;
}

}  // namespace

Bytes CompileAccelerators(Source& source) {
    constexpr uint16_t kLast = 0x80;
    Bytes table;
    source.Expect("BEGIN");
    do {
        uint16_t key = TakeKey(source);
        uint16_t command = source.TakeNextNumber();
        uint16_t flags = TakeOptions(source);
        table.Put<uint16_t>(source.Is("END") ? flags | kLast : flags);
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
