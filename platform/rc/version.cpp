#include "rc/resources.h"

namespace rc {
namespace {

// What can be given, and its place in the record. The two versions have four numbers of 16 bits.
constexpr std::pair<const char*, int> kFields[] = {
    {"FILEVERSION", 2}, {"PRODUCTVERSION", 4}, {"FILEFLAGSMASK", 6}, {"FILEFLAGS", 7},
    {"FILEOS", 8},      {"FILETYPE", 9},       {"FILESUBTYPE", 10},
};

Bytes TakeNumbers(Source& source) {
    uint32_t numbers[13] = {0xFEEF04BD, 0x10000};
    while (!source.Is("BEGIN")) {
        int place = source.TakeWord(kFields, "\"BEGIN\"");
        uint32_t* number = &numbers[place];
        *number = source.TakeNumber();
        if (place > 4)
            continue;
        number[0] = number[0] << 16 | (source.TakeNextNumber(0) & 0xFFFF);
        number[1] = source.TakeNextNumber(0) << 16;
        number[1] |= source.TakeNextNumber(0) & 0xFFFF;
    }
    Bytes bytes;
    for (uint32_t number : numbers)
        bytes.Put<uint32_t>(number);
    return bytes;
}

// A node has its size, that of its value, whether that is a text, a key, the value and more nodes.
size_t BeginNode(Bytes& version, std::u16string_view key, size_t valueSize, bool isText) {
    version.Align(4);
    size_t place = version.GetSize();
    version.Put<uint16_t>(0);
    version.Put<uint16_t>(valueSize);
    version.Put<uint16_t>(isText);
    version.AppendTerminated(key);
    version.Align(4);
    return place;
}

void EndNode(Bytes& version, size_t place) {
    version.PutAt<uint16_t>(place, version.GetSize() - place);
}

void AppendValue(Source& source, Bytes& version) {
    std::u16string key = source.TakeText();
    source.TakeIf(",");
    if (source.Peek().kind == Token::kText) {
        std::u16string text = source.TakeText();
        text.resize(text.find_last_not_of(u'\0') + 1);  // many write the terminator themselves
        size_t place = BeginNode(version, key, text.size() + 1, true);
        version.AppendTerminated(text);
        return EndNode(version, place);
    }
    Bytes numbers;
    do
        numbers.Put<uint16_t>(source.TakeShort());
    while (source.TakeIf(","));
    size_t place = BeginNode(version, key, numbers.GetSize(), false);
    version.Append(numbers.Get());
    EndNode(version, place);
}

void AppendNodes(Source& source, Bytes& version) {
    source.Expect("BEGIN");
    while (!source.TakeIf("END")) {
        if (source.TakeIf("VALUE")) {
            AppendValue(source, version);
            continue;
        }
        source.Expect("BLOCK");
        size_t place = BeginNode(version, source.TakeText(), 0, true);
        AppendNodes(source, version);
        EndNode(version, place);
    }
}

}  // namespace

Bytes CompileVersion(Source& source) {
    Bytes numbers = TakeNumbers(source);
    Bytes version;
    size_t place = BeginNode(version, u"VS_VERSION_INFO", numbers.GetSize(), false);
    version.Append(numbers.Get());
    AppendNodes(source, version);
    EndNode(version, place);
    return version;
}

}  // namespace rc
