#include <optional>
#include <vector>

#include "kernel/reader.h"
#include "kernel/text.h"
#include "ole/identifiers.h"
#include "ole/storage/writer.h"
#include "oleidl.h"
#include "oleobject.h"
#include "winbase.h"
#include "winuser.h"

using namespace platform;

namespace {

constexpr const OLECHAR* kTypeStream = u"\1CompObj";
constexpr const OLECHAR* kObjectStream = u"\1Ole";
constexpr DWORD kUnicodeFollows = 0x71B239F4;
constexpr DWORD kStandardFormat = 0xFFFFFFFF;  // its number follows, no name
constexpr CLIPFORMAT kFirstNamedFormat = 0xC000;
constexpr DWORD kConvert = 4;
constexpr ULONG kLargest = 1 << 16;  // these streams are small

std::vector<unsigned char> ReadStream(IStorage* storage, const OLECHAR* name, HRESULT& result) {
    std::vector<unsigned char> bytes;
    Held<IStream> stream;
    result =
        storage->OpenStream(name, nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE, 0, stream.Receive());
    if (FAILED(result))
        return bytes;
    bytes.resize(kLargest);
    ULONG size = 0;
    result = stream->Read(bytes.data(), kLargest, &size);
    bytes.resize(size);
    return bytes;
}

HRESULT WriteStream(IStorage* storage, const OLECHAR* name,
                    const std::vector<unsigned char>& bytes) {
    Held<IStream> stream;
    const HRESULT result = storage->CreateStream(
        name, STGM_CREATE | STGM_WRITE | STGM_SHARE_EXCLUSIVE, 0, 0, stream.Receive());
    return FAILED(result) ? result : stream->Write(bytes.data(), bytes.size(), nullptr);
}

// Texts begin with their length, which counts the zero at their end.
void WriteText(Writer& writer, const std::string& text) {
    writer.Dword(text.size() + 1);
    for (const char c : text)
        writer.Byte(static_cast<unsigned char>(c));
    writer.Byte(0);
}
void WriteText(Writer& writer, const std::u16string& text) {
    writer.Dword(text.size() + 1);
    for (const char16_t c : text)
        writer.Word(c);
    writer.Word(0);
}

std::string ReadText(Reader& reader, DWORD length) {
    const Bytes bytes = reader.Read(length);
    const std::string text(bytes.begin(), bytes.end());
    return AnsiFromStored(text.substr(0, text.find('\0')));
}
std::u16string ReadWideText(Reader& reader) {
    Reader units(reader.Read(size_t{reader.ReadDword()} * 2));
    std::u16string text;
    while (const WORD unit = units.ReadWord())
        text += static_cast<char16_t>(unit);
    return text;
}

template <class Text>
void WriteFormat(Writer& writer, CLIPFORMAT format, const Text& name) {
    if (!format)
        writer.Dword(0);
    else if (format < kFirstNamedFormat)
        writer.Dword(kStandardFormat).Dword(format);
    else
        WriteText(writer, name);
}

CLIPFORMAT ReadFormat(Reader& reader) {
    const DWORD length = reader.ReadDword();
    if (length >= kStandardFormat - 1)
        return static_cast<CLIPFORMAT>(reader.ReadDword());
    const std::string name = ReadText(reader, length);
    return name.empty() ? 0 : static_cast<CLIPFORMAT>(RegisterClipboardFormat(name.c_str()));
}

}  // namespace

HRESULT ReadClassStg(IStorage* storage, CLSID* clsid) {
    if (!storage || !clsid)
        return E_INVALIDARG;
    STATSTG info{};
    const HRESULT result = storage->Stat(&info, STATFLAG_NONAME);
    *clsid = info.clsid;
    return result;
}

HRESULT WriteClassStg(IStorage* storage, REFCLSID clsid) {
    return storage ? storage->SetClass(clsid) : E_INVALIDARG;
}

HRESULT WriteFmtUserTypeStg(IStorage* storage, CLIPFORMAT format, const OLECHAR* userType) {
    CLSID clsid;
    if (const HRESULT result = ReadClassStg(storage, &clsid); FAILED(result))
        return result;
    char formatName[256] = "";
    if (format >= kFirstNamedFormat && !GetAtomName(format, formatName, sizeof formatName))
        return E_INVALIDARG;
    const std::u16string type = userType ? userType : u"";
    Writer writer;
    writer.Dword(0xFFFE0001).Dword(0x0A03).Dword(0xFFFFFFFF).Guid(clsid);
    WriteText(writer, AnsiFromWide(type));
    WriteFormat(writer, format, std::string(formatName));
    writer.Dword(0).Dword(kUnicodeFollows);
    WriteText(writer, type);
    WriteFormat(writer, format, WideFromAnsi(formatName));
    writer.Dword(0);
    return WriteStream(storage, kTypeStream, writer.bytes);
}

HRESULT ReadFmtUserTypeStg(IStorage* storage, CLIPFORMAT* format, OLECHAR** userType) {
    if (format)
        *format = 0;
    if (userType)
        *userType = nullptr;
    if (!storage)
        return E_INVALIDARG;
    HRESULT result;
    const std::vector<unsigned char> bytes = ReadStream(storage, kTypeStream, result);
    if (FAILED(result))
        return result;
    Reader reader(bytes);
    reader.Read(28);
    std::u16string type = WideFromAnsi(ReadText(reader, reader.ReadDword()));
    const CLIPFORMAT read = ReadFormat(reader);
    if (reader.HasFailed())
        return STG_E_READFAULT;
    // Older programs end here.
    reader.Read(reader.ReadDword());
    if (reader.ReadDword() == kUnicodeFollows)
        if (const std::u16string wide = ReadWideText(reader); !reader.HasFailed())
            type = wide;
    if (format)
        *format = read;
    if (userType && !(*userType = NewTaskText(type)))
        return E_OUTOFMEMORY;
    return S_OK;
}

HRESULT SetConvertStg(IStorage* storage, BOOL convert) {
    if (!storage)
        return E_INVALIDARG;
    HRESULT result;
    std::vector<unsigned char> bytes = ReadStream(storage, kObjectStream, result);
    if (FAILED(result) && result != STG_E_FILENOTFOUND)
        return result;
    if (bytes.size() < 8) {
        Writer writer;
        writer.Dword(0x02000001);
        writer.FillTo(20);
        bytes = std::move(writer.bytes);
    }
    bytes[4] = static_cast<unsigned char>(convert ? bytes[4] | kConvert : bytes[4] & ~kConvert);
    return WriteStream(storage, kObjectStream, bytes);
}

HRESULT OleDoAutoConvert(IStorage* storage, CLSID* newClass) {
    CLSID oldClass;
    HRESULT result = newClass ? ReadClassStg(storage, &oldClass) : E_INVALIDARG;
    if (FAILED(result))
        return result;
    *newClass = oldClass;
    CLSID successor;
    result = OleGetAutoConvert(oldClass, &successor);
    if (FAILED(result))
        return result;
    CLIPFORMAT format = 0;
    ReadFmtUserTypeStg(storage, &format, nullptr);  // it may have none
    const std::u16string type = WideFromAnsi(ClassText(successor, "").value_or(""));
    result = WriteClassStg(storage, successor);
    if (SUCCEEDED(result))
        result = WriteFmtUserTypeStg(storage, format, type.c_str());
    if (SUCCEEDED(result))
        result = SetConvertStg(storage, TRUE);
    if (SUCCEEDED(result))
        *newClass = successor;
    else
        WriteClassStg(storage, oldClass);
    return result;
}
