#include "vdialog/template.h"

#include <algorithm>

#include "vapplication/system.h"
#include "vresourceid/reader.h"
#include "vwindow/classes.h"
#include "winuser.h"

namespace {

// A name, or 0xFFFF and a number: with its terminator, as it stands in the resource.
using Name = std::u16string;
constexpr char16_t kIsNumber = 0xFFFF;

struct Box {
    uint16_t x, y, width, height;
};

struct Control {
    uint32_t helpID, style, extendedStyle, id;
    Box box;
    Name className, title;
    std::vector<uint8_t> data;
};

struct Dialog {
    bool isExtended;
    uint32_t helpID, style, extendedStyle;
    Box box;
    Name menu, className, title;
    uint16_t pointSize, weight, italicAndCharacterSet;
    Name typeface;
    std::vector<Control> controls;

    bool HasFont() const { return style & DS_SETFONT; }
};

// --- Reading ---

Box ReadBox(ResourceReader& reader) {
    Box box;
    box.x = reader.ReadWord();
    box.y = reader.ReadWord();
    box.width = reader.ReadWord();
    box.height = reader.ReadWord();
    return box;
}

Name ReadName(ResourceReader& reader) {
    const char16_t first = reader.ReadWord();
    if (first == kIsNumber)
        return {first, reader.ReadWord()};
    return first ? first + reader.ReadText() + u'\0' : Name(1, u'\0');
}

Control ReadControl(ResourceReader& reader, bool isExtended) {
    Control control = {};
    reader.Align();
    if (isExtended) {
        control.helpID = reader.ReadDword();
        control.extendedStyle = reader.ReadDword();
        control.style = reader.ReadDword();
    } else {
        control.style = reader.ReadDword();
        control.extendedStyle = reader.ReadDword();
    }
    control.box = ReadBox(reader);
    control.id = isExtended ? reader.ReadDword() : reader.ReadWord();
    control.className = ReadName(reader);
    control.title = ReadName(reader);
    control.data.resize(reader.ReadWord());
    for (uint8_t& byte : control.data)
        byte = reader.ReadByte();
    return control;
}

// An empty one when the resource ends too early.
Dialog ReadDialog(std::span<const uint8_t> bytes) {
    Dialog dialog = {};
    ResourceReader reader(bytes);
    ResourceReader signature(bytes);
    signature.Skip(2);
    dialog.isExtended = signature.ReadWord() == kIsNumber;
    if (dialog.isExtended) {
        reader.Skip(4);
        dialog.helpID = reader.ReadDword();
        dialog.extendedStyle = reader.ReadDword();
        dialog.style = reader.ReadDword();
    } else {
        dialog.style = reader.ReadDword();
        dialog.extendedStyle = reader.ReadDword();
    }
    const int count = reader.ReadWord();
    dialog.box = ReadBox(reader);
    dialog.menu = ReadName(reader);
    dialog.className = ReadName(reader);
    dialog.title = ReadName(reader);
    if (dialog.HasFont()) {
        dialog.pointSize = reader.ReadWord();
        if (dialog.isExtended) {
            dialog.weight = reader.ReadWord();
            dialog.italicAndCharacterSet = reader.ReadWord();
        }
        dialog.typeface = ReadName(reader);
    }
    for (int i = 0; i < count && !reader.HasFailed(); i++)
        dialog.controls.push_back(ReadControl(reader, dialog.isExtended));
    return reader.HasFailed() ? Dialog() : dialog;
}

// --- Writing ---

class Writer {
public:
    std::vector<uint8_t> bytes;

    void Put16(uint16_t value) {
        bytes.push_back(static_cast<uint8_t>(value));
        bytes.push_back(static_cast<uint8_t>(value >> 8));
    }
    void Put32(uint32_t value) {
        Put16(static_cast<uint16_t>(value));
        Put16(static_cast<uint16_t>(value >> 16));
    }
    void Put(const Box& box) {
        for (uint16_t value : {box.x, box.y, box.width, box.height})
            Put16(value);
    }
    void Put(const Name& name) {
        for (char16_t unit : name)
            Put16(unit);
    }
    void Align() { bytes.resize((bytes.size() + 3) & ~size_t{3}); }
};

std::vector<uint8_t> Write(const Dialog& dialog, bool isExtended) {
    Writer writer;
    if (isExtended) {
        writer.Put16(1);
        writer.Put16(kIsNumber);
        writer.Put32(dialog.helpID);
        writer.Put32(dialog.extendedStyle);
        writer.Put32(dialog.style);
    } else {
        writer.Put32(dialog.style);
        writer.Put32(dialog.extendedStyle);
    }
    writer.Put16(static_cast<uint16_t>(dialog.controls.size()));
    writer.Put(dialog.box);
    writer.Put(dialog.menu);
    writer.Put(dialog.className);
    writer.Put(dialog.title);
    if (dialog.HasFont()) {
        writer.Put16(dialog.pointSize);
        if (isExtended) {
            writer.Put16(dialog.weight);
            writer.Put16(dialog.italicAndCharacterSet);
        }
        writer.Put(dialog.typeface);
    }
    for (const Control& control : dialog.controls) {
        writer.Align();
        if (isExtended) {
            writer.Put32(control.helpID);
            writer.Put32(control.extendedStyle);
            writer.Put32(control.style);
        } else {
            writer.Put32(control.style);
            writer.Put32(control.extendedStyle);
        }
        writer.Put(control.box);
        if (isExtended)
            writer.Put32(control.id);
        else
            writer.Put16(static_cast<uint16_t>(control.id));
        writer.Put(control.className);
        writer.Put(control.title);
        writer.Put16(static_cast<uint16_t>(control.data.size()));
        writer.bytes.insert(writer.bytes.end(), control.data.begin(), control.data.end());
    }
    writer.Align();
    return writer.bytes;
}

// --- Window classes of the library ---

constexpr unsigned long kDigits = 16;

bool IsHexDigit(char16_t unit) {
    return (unit >= '0' && unit <= '9') || (unit >= 'a' && unit <= 'f') ||
           (unit >= 'A' && unit <= 'F');
}

// Names of the library's classes end with the numbers of a process and a module. Whether it was
// one. The first window of that class may be the one in the dialog.
bool UseOwnClass(Name& name) {
    if (name.front() == kIsNumber || name.size() <= kDigits + 1 ||
        !std::all_of(name.end() - 1 - kDigits, name.end() - 1, IsHexDigit))
        return false;
    const VString logicalName(name.data(), name.size() - 1 - kDigits);
    name = VString(RegisterWindowClass(logicalName.GetAnsiText())).GetUnicodeText();
    name += u'\0';
    return true;
}

}  // namespace

VModelessDialog::Template::Template(const VResourceID& resource, HINSTANCE module)
    : fResource(resource), fModule(module) {
    const std::span<const uint8_t> bytes = FindResourceBytes(module, resource, RT_DIALOG);
    fExists = !bytes.empty();
    Dialog dialog = ReadDialog(bytes);
    const bool isPlain = !System::ReadsExtendedTemplates();
    bool isOwn = isPlain && dialog.isExtended;
    for (Control& control : dialog.controls) {
        isOwn |= UseOwnClass(control.className);
        if (dialog.isExtended)
            fHelpIDs.push_back({control.id, control.helpID});
        if (isPlain && dialog.isExtended)
            control.data.clear();
    }
    if (isOwn)
        fOwn = Write(dialog, dialog.isExtended && !isPlain);
}

VModelessDialog::Template::Template(const VRect& rectangle, const char* text, VStyle style,
                                    VStyle extendedStyle)
    : fResource(0), fModule(VApplication::GetExecutableModule().GetHandle()), fExists(true) {
    const Name none(1, u'\0');
    Dialog dialog = {};
    dialog.style = style & ~DS_SETFONT;
    dialog.extendedStyle = extendedStyle;
    dialog.box = {static_cast<uint16_t>(rectangle.x), static_cast<uint16_t>(rectangle.y),
                  static_cast<uint16_t>(rectangle.width), static_cast<uint16_t>(rectangle.height)};
    dialog.menu = none;
    dialog.className = none;
    dialog.title = VString(text).GetUnicodeText();
    dialog.title += u'\0';
    fOwn = Write(dialog, false);
}

const void* VModelessDialog::Template::GetData() const {
    return fOwn.empty() ? FindResourceBytes(fModule, fResource, RT_DIALOG).data() : fOwn.data();
}

static HWND OwnerOf(const VWindow* dialog) {
    const VWindow* parent = dialog->GetParent();
    return parent ? parent->GetHandle() : nullptr;
}

HWND VModelessDialog::Template::Create(VModelessDialog* dialog) const {
    const auto object = reinterpret_cast<LPARAM>(dialog);
    const auto procedure = VModelessDialog::DialogProcedure;
    if (fOwn.empty())
        return ::CreateDialogParam(fModule, fResource.GetName(), OwnerOf(dialog), procedure,
                                   object);
    return ::CreateDialogIndirectParam(fModule, reinterpret_cast<const DLGTEMPLATE*>(fOwn.data()),
                                       OwnerOf(dialog), procedure, object);
}

long VModelessDialog::Template::Run(VModelessDialog* dialog) const {
    const auto object = reinterpret_cast<LPARAM>(dialog);
    const auto procedure = VModelessDialog::DialogProcedure;
    if (fOwn.empty())
        return ::DialogBoxParam(fModule, fResource.GetName(), OwnerOf(dialog), procedure, object);
    return ::DialogBoxIndirectParam(fModule, reinterpret_cast<const DLGTEMPLATE*>(fOwn.data()),
                                    OwnerOf(dialog), procedure, object);
}
