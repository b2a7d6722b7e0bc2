#include "templates.h"

#include <iterator>

#include "kernel/error.h"
#include "kernel/resources.h"
#include "kernel/text.h"

namespace platform {

std::string ReadText(Reader& reader) {
    std::u16string text;
    while (const WORD unit = reader.ReadWord())
        text += unit;
    return AnsiFromWide(text);
}

namespace {

TemplateName ReadName(Reader& reader) {
    constexpr WORD kNumber = 0xFFFF;
    Reader ahead = reader;
    if (ahead.ReadWord() != kNumber)
        return {.text = ReadText(reader)};
    reader.ReadWord();
    return {.number = reader.ReadWord()};
}

TemplateName ReadControlType(Reader& reader) {
    constexpr WORD kFirst = 0x80;
    constexpr const char* kTypes[] = {"BUTTON",  "EDIT",      "STATIC",
                                      "LISTBOX", "SCROLLBAR", "COMBOBOX"};
    TemplateName type = ReadName(reader);
    if (type.number >= kFirst && type.number < kFirst + std::size(kTypes))
        return {.text = kTypes[type.number - kFirst]};
    return type;
}

TemplateArea ReadArea(Reader& reader) {
    TemplateArea area;
    for (SHORT* side : {&area.x, &area.y, &area.width, &area.height})
        *side = static_cast<SHORT>(reader.ReadWord());
    return area;
}

// Dialogs and controls begin alike, with the styles the other way round in each format.
template <class Template>
void ReadStyles(Reader& reader, bool isExtended, Template& made) {
    if (isExtended)
        made.helpId = reader.ReadDword();
    const DWORD first = reader.ReadDword(), second = reader.ReadDword();
    made.style = isExtended ? second : first;
    made.extendedStyle = isExtended ? first : second;
}

DialogTemplate::Font ReadFont(Reader& reader, bool isExtended) {
    DialogTemplate::Font font;
    font.points = reader.ReadWord();
    if (isExtended) {
        font.weight = reader.ReadWord();
        const WORD kind = reader.ReadWord();
        font.italic = LOBYTE(kind);
        font.charSet = HIBYTE(kind);
    }
    font.face = ReadText(reader);
    return font;
}

ControlTemplate ReadControl(Reader& reader, bool isExtended) {
    ControlTemplate control;
    reader.Align();
    ReadStyles(reader, isExtended, control);
    control.area = ReadArea(reader);
    control.id = isExtended ? reader.ReadDword() : reader.ReadWord();
    control.type = ReadControlType(reader);
    control.title = ReadName(reader);
    control.data = reader.Read(reader.ReadWord());
    return control;
}

// The second word of a plain template belongs to its style, in which not all those bits are set.
bool TakeSignature(Reader& reader) {
    Reader ahead = reader;
    ahead.ReadWord();
    const bool isExtended = ahead.ReadWord() == 0xFFFF;
    if (isExtended)
        reader.ReadDword();
    return isExtended;
}

}  // namespace

std::optional<DialogTemplate> ReadDialogTemplate(Bytes bytes) {
    Reader reader(bytes);
    const bool isExtended = TakeSignature(reader);
    DialogTemplate dialog;
    ReadStyles(reader, isExtended, dialog);
    const WORD count = reader.ReadWord();
    dialog.area = ReadArea(reader);
    dialog.menu = ReadName(reader);
    dialog.type = ReadName(reader);
    dialog.title = ReadText(reader);
    if (dialog.style & DS_SETFONT)
        dialog.font = ReadFont(reader, isExtended);
    for (int i = 0; i < count && !reader.HasFailed(); i++)
        dialog.controls.push_back(ReadControl(reader, isExtended));
    if (reader.HasFailed())
        return Fail<std::optional<DialogTemplate>>(ERROR_INVALID_DATA);
    return dialog;
}

DialogTemplate LoadSystemTemplate(const char* name, UINT title) {
    const Resource* resource =
        GetSystemResources().Find(ResourceName(RT_DIALOG), ResourceName(name));
    DialogTemplate pattern = *ReadDialogTemplate(resource->data);
    if (title)
        pattern.title = SystemText(title);
    for (ControlTemplate& control : pattern.controls) {
        const bool isPicture =
            control.type.text == "STATIC" && (control.style & SS_TYPEMASK) == SS_ICON;
        if (control.title.number && !isPicture)
            control.title = {.text = SystemText(control.title.number)};
    }
    return pattern;
}

}  // namespace platform
