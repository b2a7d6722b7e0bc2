#include "vmessagebox.h"

#include <cstdarg>
#include <cstdio>
#include <string>

#include "vdialog/disabledwindows.h"
#include "vwindow.h"
#include "winuser.h"

// --- The object ---

bool VMessageBox::SetText(const VString& text) {
    fText = text;
    return true;
}

bool VMessageBox::SetCaption(const VString& caption) {
    fCaption = caption;
    return true;
}

bool VMessageBox::SetParent(VWindow* parent) {
    fParent = parent;
    return true;
}

bool VMessageBox::SetStyle(VStyle style) {
    fStyle = style;
    return true;
}

bool VMessageBox::ChangeStyle(VStyle bits, bool on) {
    return SetStyle(on ? fStyle | bits : fStyle & ~bits);
}

// Each part of the style has its own bits.
template <class Part>
static constexpr VStyle kBits = 0;
template <>
constexpr VStyle kBits<VMessageBoxButton> = 0x000F;
template <>
constexpr VStyle kBits<VMessageBoxLevel> = 0x00F0;
template <>
constexpr VStyle kBits<VMessageBoxDefaultButton> = 0x0F00;
template <>
constexpr VStyle kBits<VMessageBoxAttribute> = 0x3000;

template <class Part>
static VStyle With(VStyle style, Part part) {
    return (style & ~kBits<Part>) | (static_cast<VStyle>(part) & kBits<Part>);
}

VMessageBoxButton VMessageBox::GetButton() const {
    return static_cast<VMessageBoxButton>(fStyle & kBits<VMessageBoxButton>);
}

bool VMessageBox::SetButton(VMessageBoxButton button) {
    return SetStyle(With(fStyle, button));
}

VMessageBoxLevel VMessageBox::GetLevel() const {
    return static_cast<VMessageBoxLevel>(fStyle & kBits<VMessageBoxLevel>);
}

bool VMessageBox::SetLevel(VMessageBoxLevel level) {
    return SetStyle(With(fStyle, level));
}

VMessageBoxDefaultButton VMessageBox::GetDefaultButton() const {
    return static_cast<VMessageBoxDefaultButton>(fStyle & kBits<VMessageBoxDefaultButton>);
}

bool VMessageBox::SetDefaultButton(VMessageBoxDefaultButton button) {
    return SetStyle(With(fStyle, button));
}

VMessageBoxAttribute VMessageBox::GetAttribute() const {
    return static_cast<VMessageBoxAttribute>(fStyle & kBits<VMessageBoxAttribute>);
}

bool VMessageBox::SetAttribute(VMessageBoxAttribute attribute) {
    return SetStyle(With(fStyle, attribute));
}

VMessageBoxReturn VMessageBox::Prompt() const {
    return Message(fParent, fStyle, fCaption.GetAnsiText(), fText.GetAnsiText());
}

// --- Showing one ---

static VStyle Join(VMessageBoxLevel level, VMessageBoxButton button,
                   VMessageBoxDefaultButton defaultButton = VMessageBoxDefaultButton::First,
                   VMessageBoxAttribute attribute = VMessageBoxAttribute::TaskModal) {
    return static_cast<VStyle>(level) | static_cast<VStyle>(button) |
           static_cast<VStyle>(defaultButton) | static_cast<VStyle>(attribute);
}

VMessageBoxReturn VMessageBox::DoMessage(VWindow* parent, VStyle style, const char* text,
                                         const char* caption) {
    const HWND owner =
        parent && parent->IsVisible() && parent->IsEnabled() ? parent->GetHandle() : nullptr;
    const HWND active = ::GetActiveWindow();
    const HWND foreground = ::GetForegroundWindow();
    const HWND focus = ::GetFocus();
    int answer;
    {
        const VDialog::DisabledWindows ofDialogsAround;
        answer = ::MessageBox(owner, text, caption, style);
    }
    ::SetActiveWindow(active);
    ::SetForegroundWindow(foreground);
    // Nobody had it if another program had the keys, which the box has taken.
    if (::IsWindowVisible(focus))
        ::SetFocus(focus);
    return answer >= IDOK && answer < static_cast<int>(VMessageBoxReturn::Error)
               ? static_cast<VMessageBoxReturn>(answer)
               : VMessageBoxReturn::Error;
}

VMessageBoxReturn VMessageBox::DoMessage(VWindow* parent, VMessageBoxLevel level,
                                         VMessageBoxButton button, const char* text,
                                         const char* caption,
                                         VMessageBoxDefaultButton defaultButton,
                                         VMessageBoxAttribute attribute) {
    return DoMessage(parent, Join(level, button, defaultButton, attribute), text, caption);
}

VMessageBoxReturn VMessageBox::Message(VWindow* parent, VStyle style, const char* caption,
                                       const char* text) {
    return DoMessage(parent, style, text, caption);
}

VMessageBoxReturn VMessageBox::Message(VWindow* parent, VMessageBoxLevel level,
                                       VMessageBoxButton button, const char* caption,
                                       const char* text, VMessageBoxDefaultButton defaultButton,
                                       VMessageBoxAttribute attribute) {
    return DoMessage(parent, level, button, text, caption, defaultButton, attribute);
}

// --- Texts that are made for it ---

static std::string Print(const char* format, va_list arguments) {
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, again);
    va_end(again);
    std::string text(length < 0 ? 0 : length + 1, '\0');
    std::vsnprintf(text.data(), text.size(), format, arguments);
    return text;
}

VMessageBoxReturn VMessageBox::Messagef(VWindow* parent, VStyle style, const char* caption,
                                        const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = Print(format, arguments);
    va_end(arguments);
    return DoMessage(parent, style, text.c_str(), caption);
}

VMessageBoxReturn VMessageBox::Messagef(VWindow* parent, VMessageBoxLevel level,
                                        VMessageBoxButton button, const char* caption,
                                        const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = Print(format, arguments);
    va_end(arguments);
    return DoMessage(parent, Join(level, button), text.c_str(), caption);
}

void VMessageBox::Info(VWindow* parent, const char* caption, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = Print(format, arguments);
    va_end(arguments);
    DoMessage(parent, VMessageBox().GetStyle(), text.c_str(), caption);
}

VMessageBoxReturn VMessageBox::MessageFormat(VWindow* parent, VStyle style, const char* caption,
                                             const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    VString text("");
    text.FormatV(0, format, 0, &arguments);
    va_end(arguments);
    return DoMessage(parent, style, text.GetAnsiText(), caption);
}

VMessageBoxReturn VMessageBox::MessageFormat(VWindow* parent, VMessageBoxLevel level,
                                             VMessageBoxButton button, const char* caption,
                                             const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    VString text("");
    text.FormatV(0, format, 0, &arguments);
    va_end(arguments);
    return DoMessage(parent, Join(level, button), text.GetAnsiText(), caption);
}
