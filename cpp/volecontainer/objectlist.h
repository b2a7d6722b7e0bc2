// The list of a document's objects as its file has it. A file with one object has such a list, too.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ole2.h"
#include "oleobject.h"

// How an object came into the document.
enum class ObjectKind : unsigned int {
    None,
    Picture,  // without verbs; also a link that has lost its source
    New,
    FromFile,
    FromData,
    Link,
    LinkToFile,
    LinkFromData,
};

constexpr bool IsLink(ObjectKind kind) {
    return kind >= ObjectKind::Link;
}

// Settings that are stored with an object.
enum ObjectFlags : unsigned int {
    kInplaceAllowed = 0x001,
    kIconic = 0x002,
    kHandlesDrawn = 0x004,
    kDraggable = 0x008,
    kClippable = 0x010,
    kVisible = 0x020,
    kOwnExtent = 0x040,
    kVerbMenu = 0x080,
    kHotLink = 0x100,
    kActivatedByClick = 0x200,
    kActivatedByDoubleClick = 0x400,
    kInDialogUnits = 0x800,  // only in stored records
    kAllFlags = 0xFFF,
    kDefaultFlags = kInplaceAllowed | kDraggable | kClippable | kVisible | kVerbMenu | kHotLink |
                    kActivatedByDoubleClick,
};

struct ObjectRecord {
    unsigned int number = 0;  // names the object's storage
    ObjectKind kind = ObjectKind::None;
    unsigned int flags = 0;
    RECT rectangle{};  // in hundredths of a millimetre, or in dialog units of the form's font
    FORMATETC format{0, nullptr, DVASPECT_CONTENT, -1, TYMED_NULL};
    int verb = 0;  // that activates it
};

constexpr unsigned int kLastObjectNumber = 32766;

inline constexpr CLSID kDocumentClass{
    0xF08593F0, 0x0011, 0x00CD, {0x97, 0x8E, 0x00, 0x80, 0x5F, 0x78, 0x95, 0x15}};
inline constexpr char16_t kDocumentType[] = u"Vantrel Ole Objects";
inline constexpr char16_t kObjectList[] = u"VOleObjectList";

// The storage of an object's data, and the stream beside it with the ProgID of its class.
std::u16string GetObjectStorageName(unsigned int number);
std::u16string GetProgIDStreamName(unsigned int number);

// A storage for as long as somebody holds it; null without room.
platform::Held<IStorage> MakeScratchStorage();

// Whole streams of a storage; nothing when one is missing or can't be read.
bool WriteStream(IStorage& storage, const OLECHAR* name, std::string_view bytes);
std::optional<std::string> ReadStream(IStorage& storage, const OLECHAR* name);

std::string WriteObjectList(const std::vector<ObjectRecord>& objects);

// Appends the sound records; whether all of them are, and as many as the list says.
bool ReadObjectList(std::string_view list, std::vector<ObjectRecord>& objects);
