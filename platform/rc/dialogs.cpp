#include <algorithm>
#include <iterator>
#include <strings.h>

#include "rc/resources.h"

namespace rc {
namespace {

constexpr uint32_t kGroup = 0x00020000;    // WS_GROUP
constexpr uint32_t kTabStop = 0x00010000;  // WS_TABSTOP
constexpr uint32_t kBorder = 0x00800000;   // WS_BORDER
constexpr uint32_t kVisibleChild = 0x50000000;
constexpr uint32_t kCaption = 0x00C00000;
constexpr uint32_t kPopupWithBorderAndMenu = 0x80880000;
constexpr uint32_t kSetFont = 0x40;  // DS_SETFONT

// The window classes that templates call by a number.
enum Class : uint16_t { kButton = 128, kEdit, kStatic, kListBox, kScrollBar, kComboBox };

constexpr std::pair<const char*, Class> kClasses[] = {
    {"BUTTON", kButton},   {"EDIT", kEdit},           {"STATIC", kStatic},
    {"LISTBOX", kListBox}, {"SCROLLBAR", kScrollBar}, {"COMBOBOX", kComboBox},
};

struct ControlType {
    const char* keyword;
    Class windowClass;
    uint32_t style;
    bool hasText = true;
};

constexpr ControlType kControlTypes[] = {
    {"LTEXT", kStatic, 0 | kGroup},
    {"CTEXT", kStatic, 1 | kGroup},
    {"RTEXT", kStatic, 2 | kGroup},
    {"ICON", kStatic, 3},
    {"PUSHBUTTON", kButton, 0 | kTabStop},
    {"DEFPUSHBUTTON", kButton, 1 | kTabStop},
    {"CHECKBOX", kButton, 2 | kTabStop},
    {"AUTOCHECKBOX", kButton, 3 | kTabStop},
    {"RADIOBUTTON", kButton, 4 | kTabStop},
    {"STATE3", kButton, 5 | kTabStop},
    {"AUTO3STATE", kButton, 6 | kTabStop},
    {"GROUPBOX", kButton, 7},
    {"AUTORADIOBUTTON", kButton, 9 | kTabStop},
    {"PUSHBOX", kButton, 10 | kTabStop},
    {"EDITTEXT", kEdit, kBorder | kTabStop, false},
    {"LISTBOX", kListBox, 1 | kBorder, false},
    {"COMBOBOX", kComboBox, 1 | kTabStop, false},
    {"SCROLLBAR", kScrollBar, 0, false},
};

// A place and a size; icons may leave theirs to the picture.
struct Area {
    explicit Area(Source& source, bool needsSize = true) {
        numbers[0] = source.TakeShort();
        numbers[1] = source.TakeNextShort();
        for (int i : {2, 3})
            numbers[i] = needsSize ? source.TakeNextShort() : source.TakeNextShort(0);
    }

    void AppendTo(Bytes& bytes) const {
        for (uint16_t number : numbers)
            bytes.Put<uint16_t>(number);
    }

    uint16_t numbers[4];
};

void PutClass(Bytes& bytes, Class number) {
    bytes.Put<uint16_t>(0xFFFF);
    bytes.Put<uint16_t>(number);
}

// In quotes, "#12" is a text like any other.
void AppendName(Source& source, Bytes& bytes) {
    if (source.Peek().kind == Token::kText)
        bytes.AppendTerminated(source.TakeText());
    else
        PutName(source.TakeName(), bytes);
}

void TakeClass(Source& source, Bytes& windowClass) {
    const Token& token = source.Peek();
    const std::string& name = token.kind == Token::kText ? token.text : token.spelling;
    for (auto& [known, number] : kClasses) {
        if (strcasecmp(name.c_str(), known) == 0) {
            source.Take();
            return PutClass(windowClass, number);
        }
    }
    AppendName(source, windowClass);
}

// A dialog and its controls begin alike.
void PutStyles(Bytes& bytes, uint32_t helpID, uint32_t exStyle, uint32_t style, bool isExtended) {
    if (isExtended)
        bytes.Put<uint32_t>(helpID);
    bytes.Put<uint32_t>(isExtended ? exStyle : style);
    bytes.Put<uint32_t>(isExtended ? style : exStyle);
}

// The bits that tell the kinds of a window class apart. They are a number, not one bit for each.
uint32_t KindsOf(Class windowClass) {
    switch (windowClass) {
    case kButton: return 0x0F;
    case kStatic: return 0x1F;
    case kComboBox: return 0x03;
    default: return 0;
    }
}

// A kind that is given replaces the one of the keyword; all else is added.
uint32_t TakeStyle(Source& source, uint32_t standard, uint32_t kinds) {
    const uint32_t style = source.TakeBits(standard & ~kinds);
    return style & kinds ? style : style | (standard & kinds);
}

void AppendControl(Source& source, Bytes& dialog, bool isExtended) {
    bool isGeneral = source.TakeIf("CONTROL");
    const ControlType* type = std::find_if(
        std::begin(kControlTypes), std::end(kControlTypes),
        [&](const ControlType& type) { return !isGeneral && source.TakeIf(type.keyword); });
    if (!isGeneral && type == std::end(kControlTypes))
        source.Refuse("a control");

    Bytes title;
    if (isGeneral || type->hasText) {
        AppendName(source, title);
        source.Expect(",");
    } else {
        title.Put<uint16_t>(0);
    }
    uint32_t id = isExtended ? source.TakeNumber() : source.TakeShort();
    source.Expect(",");
    Bytes windowClass;
    uint32_t style = kVisibleChild;
    if (isGeneral) {
        TakeClass(source, windowClass);
        source.Expect(",");
        style = source.TakeBits(style);
        source.Expect(",");
    } else {
        PutClass(windowClass, type->windowClass);
        style |= type->style;
    }
    Area area(source, isGeneral || type->windowClass != kStatic);
    if (!isGeneral && source.TakeIf(","))
        style = TakeStyle(source, style, KindsOf(type->windowClass));
    uint32_t exStyle = source.TakeIf(",") ? source.TakeBits(0) : 0;
    uint32_t helpID = source.TakeNextNumber(0);
    Bytes data;
    if (source.Is("BEGIN"))
        data = CompileData(source);

    dialog.Align(4);
    PutStyles(dialog, helpID, exStyle, style, isExtended);
    area.AppendTo(dialog);
    isExtended ? dialog.Put<uint32_t>(id) : dialog.Put<uint16_t>(id);
    dialog.Append(windowClass.Get());
    dialog.Append(title.Get());
    dialog.Put<uint16_t>(data.GetSize());
    dialog.Append(data.Get());
}

struct DialogHeader {
    uint32_t helpID = 0;
    uint32_t style = kPopupWithBorderAndMenu;
    uint32_t exStyle = 0;
    Bytes menu, windowClass;
    std::u16string title;
    Bytes font;
};

Bytes TakeFont(Source& source, bool isExtended) {
    Bytes font;
    font.Put<uint16_t>(source.TakeShort());
    source.Expect(",");
    std::u16string face = source.TakeText();
    uint32_t weight = source.TakeNextNumber(0);
    uint32_t isItalic = source.TakeNextNumber(0);
    uint32_t characterSet = source.TakeNextNumber(1);
    if (isExtended) {
        font.Put<uint16_t>(weight);
        font.Put<uint8_t>(isItalic);
        font.Put<uint8_t>(characterSet);
    }
    font.AppendTerminated(face);
    return font;
}

DialogHeader TakeHeader(Source& source, bool isExtended) {
    DialogHeader header;
    header.helpID = source.TakeNextNumber(0);
    bool hasStyle = false;
    for (SkipAttributes(source); !source.Is("BEGIN"); SkipAttributes(source)) {
        if (source.TakeIf("STYLE")) {
            header.style = source.TakeBits(0);
            hasStyle = true;
        } else if (source.TakeIf("EXSTYLE")) {
            header.exStyle = source.TakeBits(0);
        } else if (source.TakeIf("CAPTION")) {
            header.title = source.TakeText();
        } else if (source.TakeIf("MENU")) {
            AppendName(source, header.menu);
        } else if (source.TakeIf("CLASS")) {
            AppendName(source, header.windowClass);
        } else if (source.TakeIf("FONT")) {
            header.font = TakeFont(source, isExtended);
        } else {
            source.Refuse("\"BEGIN\"");
        }
    }
    if (!hasStyle && !header.title.empty())
        header.style |= kCaption;
    header.style = header.font.GetSize() ? header.style | kSetFont : header.style & ~kSetFont;
    return header;
}

void AppendNameOrNone(const Bytes& name, Bytes& dialog) {
    name.GetSize() ? dialog.Append(name.Get()) : dialog.Put<uint16_t>(0);
}

}  // namespace

Bytes CompileDialog(Source& source, bool isExtended) {
    Area area(source);
    DialogHeader header = TakeHeader(source, isExtended);
    Bytes dialog;
    if (isExtended) {
        dialog.Put<uint16_t>(1);
        dialog.Put<uint16_t>(0xFFFF);
    }
    PutStyles(dialog, header.helpID, header.exStyle, header.style, isExtended);
    size_t countPlace = dialog.GetSize();
    dialog.Put<uint16_t>(0);
    area.AppendTo(dialog);
    AppendNameOrNone(header.menu, dialog);
    AppendNameOrNone(header.windowClass, dialog);
    dialog.AppendTerminated(header.title);
    dialog.Append(header.font.Get());

    source.Expect("BEGIN");
    uint16_t count = 0;
    for (; !source.TakeIf("END"); ++count)
        AppendControl(source, dialog, isExtended);
    dialog.PutAt<uint16_t>(countPlace, count);
    return dialog;
}

}  // namespace rc
