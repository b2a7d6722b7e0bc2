#include "rc/resources.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <fstream>
#include <sstream>

#include "kernel/reader.h"
#include "rc/encoding.h"

namespace rc {
namespace {

std::string Lowered(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(),
                   [](unsigned char c) { return std::tolower(c); });
    return text;
}

struct Type {
    std::string number;
    Bytes (*compile)(Source&);
    bool mayBeFile = false;
};

// Any other type has data without a meaning, as RCDATA has.
const std::map<std::string, Type> kTypes = {
    {"accelerators", {"#9", CompileAccelerators}},
    {"bitmap", {"#2", CompileData, true}},
    {"dialog", {"#5", [](Source& source) { return CompileDialog(source, false); }}},
    {"dialogex", {"#5", [](Source& source) { return CompileDialog(source, true); }}},
    {"menu", {"#4", [](Source& source) { return CompileMenu(source, false); }}},
    {"menuex", {"#4", [](Source& source) { return CompileMenu(source, true); }}},
    {"messagetable", {"#11", CompileMessages, true}},
    {"rcdata", {"#10", CompileData, true}},
    {"versioninfo", {"#16", CompileVersion}},
};

}  // namespace

void SkipAttributes(Source& source) {
    constexpr const char* kWords[] = {"PRELOAD", "LOADONCALL", "FIXED",  "MOVEABLE", "DISCARDABLE",
                                      "PURE",    "IMPURE",     "SHARED", "NONSHARED"};
    auto takeWord = [&] {
        return std::any_of(std::begin(kWords), std::end(kWords),
                           [&](const char* word) { return source.TakeIf(word); });
    };
    for (;;) {
        if (takeWord())
            continue;
        if (source.TakeIf("LANGUAGE")) {
            uint32_t primary = source.TakeNumber();
            source.language = source.TakeNextNumber() << 10 | primary;
        } else if (source.TakeIf("CHARACTERISTICS") || source.TakeIf("VERSION")) {
            source.TakeNumber();
        } else {
            return;
        }
    }
}

void PutName(const std::string& name, Bytes& bytes) {
    char* end = nullptr;
    unsigned long number = name.starts_with('#') ? std::strtoul(&name[1], &end, 10) : 0;
    if (!end || end == &name[1] || *end)
        return bytes.AppendTerminated(WideFromUtf8(name).value_or(u""));
    bytes.Put<uint16_t>(0xFFFF);
    bytes.Put<uint16_t>(number);
}

// A text in a code page, with the bytes that were written as numbers.
std::string BytesOf(const Token& text, unsigned codePage) {
    std::string bytes;
    size_t start = 0;
    const auto addUntil = [&](size_t end) {
        const std::string_view part = std::string_view(text.text).substr(start, end - start);
        const auto ansi = AnsiFromWide(WideFrom(part, text.place), codePage);
        if (!ansi)
            throw Mistake(text.place, "Code page " + std::to_string(codePage) +
                                          " lacks a letter of this text: write L\"...\"");
        bytes += *ansi;
    };
    for (const size_t place : text.bytes) {
        addUntil(place);
        bytes += static_cast<char>(text.text[place] << 6 | (text.text[place + 1] & 0x3F));
        start = place + 2;
    }
    addUntil(text.text.size());
    return bytes;
}

Bytes CompileData(Source& source) {
    Bytes data;
    source.Expect("BEGIN");
    while (!source.TakeIf("END")) {
        const Place place = source.Peek().place;
        if (source.Peek().kind == Token::kText && source.Peek().isLong) {
            data.Append(source.TakeText());
        } else if (source.Peek().kind == Token::kText) {
            const unsigned codePage = source.GetCodePage();
            data.Append(BytesOf(source.Take(), codePage));
        } else {
            const uint32_t number = source.TakeNumber();
            if (source.WasLong())
                data.Put<uint32_t>(number);
            else
                data.Put<uint16_t>(Source::Shorten(number, place));
        }
        source.TakeIf(",");
    }
    return data;
}

void ResourceList::Compile(Source& source) {
    for (SkipAttributes(source); source.Peek().kind != Token::kEnd; SkipAttributes(source)) {
        uint16_t language = source.language;
        if (source.TakeIf("STRINGTABLE"))
            AddStrings(source);
        else
            AddResource(source);
        source.language = language;  // what a resource says counts for it alone
    }
}

void ResourceList::AddResource(Source& source) {
    Place place = source.Peek().place;
    std::string name = source.TakeName();
    if (source.Peek().kind == Token::kSymbol)
        source.Refuse("a type of resource");
    const std::string written = source.TakeName();
    const std::string keyword = Lowered(written);
    SkipAttributes(source);
    if (keyword == "icon" || keyword == "cursor")
        return AddPictures(name, keyword == "cursor", source);
    auto known = kTypes.find(keyword);
    const bool isOwn = known == kTypes.end();
    Type type = isOwn ? Type{keyword, CompileData, true} : known->second;
    if (isOwn && !source.Is("BEGIN") && FindFile(source.Peek()).empty())
        throw Mistake(place, "There is no type " + written + ", nor a file with data of that type");
    Bytes data;
    if (!type.mayBeFile || source.Is("BEGIN"))
        data = type.compile(source);
    else
        data.Append(keyword == "bitmap" ? ReadBitmap(source) : ReadFile(source));
    Add(type.number, name, source.language, data, place);
}

void ResourceList::AddStrings(Source& source) {
    SkipAttributes(source);
    source.Expect("BEGIN");
    while (!source.TakeIf("END")) {
        Place place = source.Peek().place;
        uint32_t number = source.TakeNumber();
        source.TakeIf(",");
        std::u16string text = source.TakeText();
        if (number > 0xFFFF || text.size() > 0xFFFF)
            throw Mistake(place, "Numbers and lengths of strings end at 65535");
        if (!fStrings[source.language].emplace(number, text).second)
            throw Mistake(place, "There is a string " + std::to_string(number) + " already");
    }
}

std::string ResourceList::Finish() {
    for (auto& [language, strings] : fStrings)
        AddBlocks(language, strings);
    return fRecords.Get();
}

// 16 strings are one resource, and may come from several tables.
void ResourceList::AddBlocks(uint16_t language, const Strings& strings) {
    constexpr int kStrings = 16;
    for (auto next = strings.begin(); next != strings.end();) {
        int first = next->first / kStrings * kStrings;
        Bytes block;
        for (int number = first; number < first + kStrings; ++number) {
            bool exists = next != strings.end() && next->first == number;
            std::u16string text = exists ? (next++)->second : u"";
            block.Put<uint16_t>(text.size());
            block.Append(text);
        }
        Add("#6", '#' + std::to_string(first / kStrings + 1), language, block, {});
    }
}

void ResourceList::Add(const std::string& type, const std::string& name, uint16_t language,
                       const Bytes& data, const Place& place) {
    if (!fKeys.emplace(type, Lowered(name), language).second)
        throw Mistake(place, "There is a resource " + name + " of this type already");
    Bytes names;
    PutName(type, names);
    PutName(name, names);
    names.Align(4);
    fRecords.Put<uint32_t>(data.GetSize());
    fRecords.Put<uint32_t>(names.GetSize() + 24);  // the size of all this
    fRecords.Append(names.Get());
    fRecords.Put<uint32_t>(0);  // a version of the data
    fRecords.Put<uint16_t>(0);  // how older systems keep it in memory
    fRecords.Put<uint16_t>(language);
    fRecords.Put<uint64_t>(0);  // a version of the resource, and its characteristics
    fRecords.Append(data.Get());
    fRecords.Align(4);
}

std::filesystem::path ResourceList::FindFile(const Token& token) const {
    std::vector<std::filesystem::path> folders = fFolders;
    folders.insert(folders.begin(), std::filesystem::path(token.place.file).parent_path());
    for (const std::filesystem::path& folder : folders)
        if (std::filesystem::path path = folder / token.GetFileName();
            std::filesystem::is_regular_file(path))
            return path;
    return {};
}

std::string ResourceList::ReadFile(Source& source) {
    if (!source.Peek().IsFileName())
        source.Refuse("a file");
    const Token token = source.Take();
    const std::filesystem::path path = FindFile(token);
    std::ifstream file(path, std::ios::binary);
    if (!file)
        throw Mistake(token.place, "There is no file " + token.GetFileName());
    fFiles.insert(path);
    std::ostringstream content;
    content << file.rdbuf();
    return content.str();
}

// Drawing programs write longer headers, which begin like the one that all readers know.
static std::string WithUsualHeader(std::string image) {
    constexpr size_t kUsual = 40, kMasks = 12;
    constexpr uint32_t kHasMasks = 3;
    platform::Reader reader({reinterpret_cast<const uint8_t*>(image.data()), image.size()});
    const size_t size = reader.ReadDword();
    reader.Read(12);
    const size_t kept = reader.ReadDword() == kHasMasks ? kUsual + kMasks : kUsual;
    if (reader.HasFailed() || size <= kUsual || size < kept || size > image.size())
        return image;
    image.erase(kept, size - kept);
    return image.replace(0, 4, {kUsual, 0, 0, 0});
}

std::string ResourceList::ReadBitmap(Source& source) {
    constexpr size_t kFileHeader = 14;
    Place place = source.Peek().place;
    std::string file = ReadFile(source);
    if (!file.starts_with("BM") || file.size() < kFileHeader)
        throw Mistake(place, "This is no bitmap");
    return WithUsualHeader(file.substr(kFileHeader));
}

// A file of pictures becomes one resource for each of them, and one that lists them.
void ResourceList::AddPictures(const std::string& name, bool isCursor, Source& source) {
    Place place = source.Peek().place;
    std::string file = ReadFile(source);
    std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(file.data()), file.size());
    platform::Reader reader(bytes);
    const uint16_t kind = isCursor ? 2 : 1;
    if (reader.ReadWord() != 0 || reader.ReadWord() != kind)
        throw Mistake(place, isCursor ? "This is no cursor" : "This is no icon");
    auto count = reader.ReadWord();

    Bytes group;
    group.Put<uint16_t>(0);
    group.Put<uint16_t>(kind);
    group.Put<uint16_t>(count);
    for (int i = 0; i < count; ++i) {
        auto dimensions = reader.ReadDword();  // as bytes: width, height, colours, 0
        auto hotX = reader.ReadWord();
        auto hotY = reader.ReadWord();
        auto size = reader.ReadDword();
        auto offset = reader.ReadDword();
        if (offset > bytes.size() || size > bytes.size() - offset || size < 16)
            throw Mistake(place, "This picture is damaged");

        platform::Reader header(bytes.subspan(offset, size));
        header.Read(4);
        auto width = header.ReadDword();
        auto height = header.ReadDword();
        auto planes = header.ReadWord();
        auto bits = header.ReadWord();
        Bytes picture;
        if (isCursor) {
            picture.Put<uint16_t>(hotX);
            picture.Put<uint16_t>(hotY);
            group.Put<uint16_t>(width);
            group.Put<uint16_t>(height);
        } else {
            group.Put<uint32_t>(dimensions);
        }
        picture.Append(std::string_view(file).substr(offset, size));
        group.Put<uint16_t>(planes);
        group.Put<uint16_t>(bits);
        group.Put<uint32_t>(picture.GetSize());
        group.Put<uint16_t>(++fPictures);
        Add(isCursor ? "#1" : "#3", '#' + std::to_string(fPictures), source.language, picture,
            place);
    }
    Add(isCursor ? "#12" : "#14", name, source.language, group, place);
}

}  // namespace rc
