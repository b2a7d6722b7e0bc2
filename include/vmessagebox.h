// Message boxes.
//
//     if (VMessageBox::Messagef(this, VMessageBoxLevel::Question, VMessageBoxButton::YesNo,
//                               "Orders", "Delete order %d?", number) == VMessageBoxReturn::Yes)
#pragma once

#include "vstring.h"
#include "vwindow.h"

#pragma GCC visibility push(default)

// The parts of a style, which is made of the system's MB_ flags.
enum class VMessageBoxButton : int {
    OK,
    OKCancel,
    AbortRetryIgnore,
    YesNoCancel,
    YesNo,
    RetryCancel,
};

enum class VMessageBoxLevel : int {
    None = 0,
    Error = 0x10,
    Question = 0x20,
    Warning = 0x30,
    Information = 0x40,
};

enum class VMessageBoxDefaultButton : int {
    First = 0,
    Second = 0x100,
    Third = 0x200,
    Fourth = 0x300,
};

enum class VMessageBoxAttribute : int {
    ApplicationModal = 0,
    SystemModal = 0x1000,
    TaskModal = 0x2000,
};

// The button that was pressed.
enum class VMessageBoxReturn : int {
    OK = 1,
    Cancel,
    Abort,
    Retry,
    Ignore,
    Yes,
    No,
    Close,
    Help,
    Error,  // the box couldn't be shown
};

// A message that can be shown several times, and functions that show one at once.
//
// The parent owns the box if it can be seen and used. The focus is where it was before afterwards.
class VMessageBox : public VObject {
    VCLASS(VMessageBox, VObject)
public:
    VMessageBox() = default;

    VString GetText() const { return fText; }
    bool SetText(const VString& text);
    VString GetCaption() const { return fCaption; }
    bool SetCaption(const VString& caption);

    VStyle GetStyle() const { return fStyle; }
    bool SetStyle(VStyle style);
    bool ChangeStyle(VStyle bits, bool on);
    VMessageBoxButton GetButton() const;
    bool SetButton(VMessageBoxButton button);
    VMessageBoxLevel GetLevel() const;
    bool SetLevel(VMessageBoxLevel level);
    VMessageBoxDefaultButton GetDefaultButton() const;
    bool SetDefaultButton(VMessageBoxDefaultButton button);
    VMessageBoxAttribute GetAttribute() const;
    bool SetAttribute(VMessageBoxAttribute attribute);

    VWindow* GetParent() const { return fParent; }
    bool SetParent(VWindow* parent);

    VMessageBoxReturn Prompt() const;

    static VMessageBoxReturn Message(VWindow* parent, VStyle style, const char* caption,
                                     const char* text);
    static VMessageBoxReturn
    Message(VWindow* parent, VMessageBoxLevel level, VMessageBoxButton button, const char* caption,
            const char* text,
            VMessageBoxDefaultButton defaultButton = VMessageBoxDefaultButton::First,
            VMessageBoxAttribute attribute = VMessageBoxAttribute::TaskModal);

    // As printf makes texts.
    [[gnu::format(printf, 4, 5)]] static VMessageBoxReturn
    Messagef(VWindow* parent, VStyle style, const char* caption, const char* format, ...);
    [[gnu::format(printf, 5, 6)]] static VMessageBoxReturn
    Messagef(VWindow* parent, VMessageBoxLevel level, VMessageBoxButton button, const char* caption,
             const char* format, ...);
    [[gnu::format(printf, 3, 4)]] static void Info(VWindow* parent, const char* caption,
                                                   const char* format, ...);

    // They take text.GetAnsiText(), no VString.
    template <class... Arguments>
    requires(!VArePlain<Arguments...>) static VMessageBoxReturn
        Messagef(VWindow*, VStyle, const char*, const char*, const Arguments&...) = delete;
    template <class... Arguments>
    requires(!VArePlain<Arguments...>) static VMessageBoxReturn
        Messagef(VWindow*, VMessageBoxLevel, VMessageBoxButton, const char*, const char*,
                 const Arguments&...) = delete;
    template <class... Arguments>
    requires(!VArePlain<Arguments...>) static void Info(VWindow*, const char*, const char*,
                                                        const Arguments&...) = delete;

    // As VString::Format makes texts, with %1, %2 and so on for what follows.
    static VMessageBoxReturn MessageFormat(VWindow* parent, VStyle style, const char* caption,
                                           const char* format, ...);
    static VMessageBoxReturn MessageFormat(VWindow* parent, VMessageBoxLevel level,
                                           VMessageBoxButton button, const char* caption,
                                           const char* format, ...);

    // What all of the above end in; the text comes first here.
    static VMessageBoxReturn DoMessage(VWindow* parent, VStyle style, const char* text,
                                       const char* caption);
    static VMessageBoxReturn
    DoMessage(VWindow* parent, VMessageBoxLevel level, VMessageBoxButton button, const char* text,
              const char* caption,
              VMessageBoxDefaultButton defaultButton = VMessageBoxDefaultButton::First,
              VMessageBoxAttribute attribute = VMessageBoxAttribute::TaskModal);

private:
    VString fCaption;
    VString fText;
    VStyle fStyle = 0x12040;  // an OK button and the information sign, in front of the program
    VLink<VWindow> fParent;
};

#pragma GCC visibility pop
