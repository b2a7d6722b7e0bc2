// Dialog templates of both formats, read into one structure. The tests read them directly, so the
// function is exported.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kernel/reader.h"
#include "winuser.h"

namespace platform {

// A text in the code page, up to its terminator.
std::string ReadText(Reader& reader);

// What stands for a class, a menu or a picture: a text, or a number in its place.
struct TemplateName {
    bool IsEmpty() const { return !number && text.empty(); }

    // As functions take names of resources and classes; null when it is empty.
    const char* Get() const {
        if (number)
            return MAKEINTRESOURCE(number);
        return text.empty() ? nullptr : text.c_str();
    }

    WORD number = 0;
    std::string text;
};

struct TemplateArea {
    SHORT x = 0, y = 0, width = 0, height = 0;  // in dialog units
};

struct ControlTemplate {
    DWORD helpId = 0;
    DWORD style = 0;
    DWORD extendedStyle = 0;
    TemplateArea area;
    DWORD id = 0;
    TemplateName type;  // a text also for the system's controls, which have numbers in templates
    TemplateName title;
    Bytes data;  // for WM_CREATE; a part of the template
};

struct DialogTemplate {
    struct Font {
        WORD points = 0;
        WORD weight = FW_NORMAL;
        bool italic = false;
        BYTE charSet = DEFAULT_CHARSET;
        std::string face;
    };

    DWORD helpId = 0;
    DWORD style = 0;
    DWORD extendedStyle = 0;
    TemplateArea area;
    TemplateName menu;
    TemplateName type;
    std::string title;
    std::optional<Font> font;  // with DS_SETFONT
    std::vector<ControlTemplate> controls;
};

// Nothing with ERROR_INVALID_DATA for a template that doesn't end where its bytes do. A caller who
// doesn't know how many they are trusts the template and gives more.
[[gnu::visibility("default")]] std::optional<DialogTemplate> ReadDialogTemplate(Bytes bytes);

// One of the system's own dialogs, in the person's language. All its titles are numbers of texts.
[[gnu::visibility("default")]] DialogTemplate LoadSystemTemplate(const char* name, UINT title = 0);

}  // namespace platform
