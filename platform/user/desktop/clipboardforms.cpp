#include "clipboardforms.h"

#include <iconv.h>

#include <algorithm>
#include <cstring>

#include "gdi/dib.h"
#include "gdi/format.h"
#include "gdi/objects.h"
#include "kernel/blocks.h"
#include "kernel/codepage.h"
#include "kernel/localename.h"
#include "kernel/text.h"
#include "screen/clipboard.h"
#include "screen/picture.h"
#include "winbase.h"
#include "winuser.h"

namespace platform {
namespace {

// Programs of the console have a code page of their own.
const char* GetConsolePage() {
    return CodePage::Ansi().IsJapanese() ? "CP932" : GetPages(GetSystemLocale()).console;
}

// False when the target lacks a character.
bool Convert(const char* from, const char* to, std::string_view text, std::string& result) {
    const iconv_t converter = iconv_open(to, from);
    if (converter == reinterpret_cast<iconv_t>(-1))
        return false;
    result.assign(2 * text.size(), '\0');
    auto* source = const_cast<char*>(text.data());
    char* target = result.data();
    size_t left = text.size(), room = result.size();
    const bool isDone = iconv(converter, &source, &left, &target, &room) == 0;
    iconv_close(converter);
    result.resize(result.size() - room);
    return isDone;
}

std::string_view BytesOf(std::u16string_view text) {
    return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

std::u16string WideFromBytes(std::string_view bytes) {
    std::u16string text(bytes.size() / sizeof(char16_t), 0);
    std::memcpy(text.data(), bytes.data(), text.size() * sizeof(char16_t));
    return text;
}

template <class Text>
Text UpToTerminator(Text text) {
    text.resize(std::min(text.find(typename Text::value_type()), text.size()));
    return text;
}

// A header with the rows behind it, as both blocks and files have them.
std::string MakeImage(const Surface& picture) {
    constexpr int kBits = 24, kAlignment = 4;
    const int width = picture.GetWidth(), height = picture.GetHeight();
    const size_t rowSize = GetRowSize(width, kBits, kAlignment);
    BITMAPINFOHEADER header{};
    header.biSize = sizeof header;
    header.biWidth = width;
    header.biHeight = height;
    header.biPlanes = 1;
    header.biBitCount = kBits;
    header.biSizeImage = static_cast<DWORD>(rowSize * height);

    std::string image(sizeof header + rowSize * height, '\0');
    std::memcpy(image.data(), &header, sizeof header);
    const PixelFormat format(kBits);
    RowWriter writer(format);
    auto* row = reinterpret_cast<uint8_t*>(image.data() + sizeof header);
    for (int y = height - 1; y >= 0; --y, row += rowSize)
        writer.Write(picture.GetPixels(y), row);
    return image;
}

Surface ReadImage(std::string_view image) {
    Reader reader(AsBytes(image));
    const std::optional<ImageInfo> info = ReadImageInfo(reader);
    return info ? ReadImageRows(reader, *info) : Surface();
}

}  // namespace

bool IsTextFormat(UINT format) {
    return format == CF_TEXT || format == CF_OEMTEXT || format == CF_UNICODETEXT;
}

bool IsPictureFormat(UINT format) {
    return format == CF_BITMAP || format == CF_DIB;
}

std::u16string ReadText(UINT format, HANDLE data) {
    const std::string bytes = ReadBlock(data);
    if (format == CF_UNICODETEXT)
        return UpToTerminator(WideFromBytes(bytes));
    const std::string text = UpToTerminator(bytes);
    if (format == CF_TEXT)
        return WideFromAnsi(text);
    std::string wide;
    return Convert(GetConsolePage(), "UTF-16LE", text, wide) ? WideFromBytes(wide)
                                                             : std::u16string();
}

HANDLE MakeText(UINT format, std::u16string_view text) {
    if (format == CF_UNICODETEXT) {
        std::string bytes(BytesOf(text));
        return MakeBlock(bytes.append(sizeof(char16_t), '\0'));
    }
    std::string bytes;
    if (format == CF_OEMTEXT) {
        if (!Convert("UTF-16LE", GetConsolePage(), BytesOf(text), bytes))
            return nullptr;
    } else {
        bool isLost = false;
        bytes.resize(CodePage::Ansi().GetMostBytes() * text.size());
        bytes.resize(CodePage::Ansi().ToAnsi(text.data(), text.size(), bytes.data(),
                                             CodePage::kUnknown, &isLost) -
                     bytes.data());
        if (isLost)
            return nullptr;
    }
    return MakeBlock(bytes + '\0');
}

Surface ReadPicture(UINT format, HANDLE data) {
    if (format == CF_DIB)
        return ReadImage(ReadBlock(data));
    const Ref<Bitmap> bitmap = FromHandle<Bitmap>(data);
    Surface room;
    return bitmap ? Copy(bitmap->GetPlain(room)) : Surface();
}

HANDLE MakePicture(UINT format, const Surface& picture) {
    if (!picture)
        return nullptr;
    if (format == CF_DIB)
        return MakeBlock(MakeImage(picture));
    return MakeHandle(new Bitmap(Copy(picture), picture.IsMonochrome() ? 1 : 32));
}

// --- What other programs read and write ---

// Programs of this kind also exchange data that only they know.
static constexpr std::string_view kPrivateType = "application/x-vantrel-";

// By the name that they have registered.
static std::vector<std::string> GetRegisteredTypes(UINT format) {
    char name[MAX_PATH];
    if (format > 0xFFFF || !GetAtomName(static_cast<ATOM>(format), name, sizeof name))
        return {};
    if (std::string_view(name) == "Rich Text Format")
        return {"text/rtf", "application/rtf"};
    return {std::string(kPrivateType) + name};
}

std::vector<std::string> GetTypesOf(UINT format) {
    if (IsTextFormat(format))
        return {kTextType};
    if (IsPictureFormat(format))
        return {kPng, kBmp};
    return GetRegisteredTypes(format);
}

HANDLE ImportData(UINT format, const std::string& type, const std::string& data) {
    return IsTextFormat(format)      ? MakeText(format, ImportText(data))
           : IsPictureFormat(format) ? MakePicture(format, ImportPicture(type, data))
                                     : MakeBlock(data);
}

std::vector<std::string> GetTypesOf(std::span<const ClipboardItem> items) {
    std::vector<std::string> types;
    for (const ClipboardItem& item : items)
        for (std::string& type : GetTypesOf(item.format))
            if (std::ranges::find(types, type) == types.end())
                types.push_back(std::move(type));
    return types;
}

std::optional<std::string> ExportData(std::span<const ClipboardItem> items,
                                      const std::string& type) {
    for (const auto& [format, data, isMade] : items) {
        const std::vector<std::string> types = GetTypesOf(format);
        if (std::ranges::find(types, type) == types.end())
            continue;
        return IsTextFormat(format)      ? ExportText(ReadText(format, data))
               : IsPictureFormat(format) ? ExportPicture(type, ReadPicture(format, data))
                                         : ReadBlock(data);
    }
    return {};
}

// Lines of other programs' texts end with a line feed alone.

std::string ExportText(std::u16string_view text) {
    std::u16string exported;
    for (size_t i = 0; i < text.size(); ++i)
        if (text.substr(i, 2) != u"\r\n")
            exported += text[i];
    return Utf8FromWide(exported);
}

std::u16string ImportText(std::string_view text) {
    std::u16string imported;
    for (char16_t c : UpToTerminator(WideFromUtf8(text))) {
        if (c == u'\n' && !imported.ends_with(u'\r'))
            imported += u'\r';
        imported += c;
    }
    return imported;
}

std::string ExportPicture(const std::string& type, const Surface& picture) {
    if (!picture)
        return {};
    if (type == kPng)
        return EncodePicture({picture.GetRow(0), picture.GetWidth(), picture.GetHeight(),
                              static_cast<int>(picture.GetRow(1) - picture.GetRow(0))});
    const std::string image = MakeImage(picture);
    constexpr DWORD kStart = sizeof(BITMAPFILEHEADER) + sizeof(BITMAPINFOHEADER);
    const BITMAPFILEHEADER header{'B' | 'M' << 8, static_cast<DWORD>(sizeof header + image.size()),
                                  0, 0, kStart};
    return std::string(reinterpret_cast<const char*>(&header), sizeof header) + image;
}

Surface ImportPicture(const std::string& type, std::string_view data) {
    if (type == kBmp)
        return data.size() > sizeof(BITMAPFILEHEADER)
                   ? ReadImage(data.substr(sizeof(BITMAPFILEHEADER)))
                   : Surface();
    const Picture picture = DecodePicture(data);
    Surface surface(picture.width, picture.height);
    for (int y = 0; y < surface.GetHeight(); ++y)
        std::copy_n(picture.pixels.begin() + size_t(y) * picture.width, picture.width,
                    surface.GetRow(y));
    return surface;
}

}  // namespace platform
