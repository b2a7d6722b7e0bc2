// Text fields with formats, which read and write RTF files.
//
//     VRichTextBox letter;
//     letter.Create(this, VRect(10, 10, 400, 300));
//     letter.Load("C:\\letters\\order.rtf");
//     VCharacterFormat format = letter.GetCharacterFormat(VCharacterFormatType::Selection);
//     format.bold = true;
//     const unsigned long changed = CFM_BOLD;  // of richedit.h
//     letter.SetCharacterFormat(format, VCharacterFormatType::Selection, changed);
//
// Lengths are in twips, of which a point has 20 and an inch 1,440, unless they are in inches.
#pragma once

#include "varray.h"
#include "vcolor.h"
#include "vfont.h"
#include "vstring.h"
#include "vtextbox.h"

#pragma GCC visibility push(default)

struct VCharacterFormat {
    VCharacterFormat() = default;
    // Black characters of a font.
    explicit VCharacterFormat(const VFont& font, bool autoColor = false, bool isProtected = false,
                              long offset = 0);

    // Takes over everything but the colour. Always true.
    bool SetFont(const VFont& font, bool autoColor = false, bool isProtected = false,
                 long offset = 0);
    VFont GetFont() const;

    bool autoColor = false;  // the system's colour for text
    bool bold = false;
    bool italic = false;
    bool strikeOut = false;
    bool underline = false;
    bool isProtected = false;  // a person can't change the text
    long height = 0;
    long offset = 0;  // above the base line
    VColor color;     // none stands for the system's colour, too
    VFCharSetType characterSet = 0;
    VFPitchType pitch = 0;
    VFFamilyType family = 0;
    VString faceName;  // up to 31 characters
};

enum class VParagraphAlignment : int { Left, Center, Right };

struct VParagraphFormat {
    VParagraphAlignment alignment = VParagraphAlignment::Left;
    float startIndent = 0;  // of the first line, in inches like the others
    float offset = 0;       // of the lines behind it, from there
    float rightIndent = 0;
    VArray<long> tabStops;  // up to 32
    bool bullet = false;
};

// What a format is for.
enum class VCharacterFormatType : int {
    Default,    // all text for which nothing else was said
    Selection,  // or what is typed next, when nothing is selected
    Word,       // the words that the selection touches
};

class VRichTextBox : public VTextBox {
    VCLASS(VRichTextBox, VTextBox)
public:
    // Parts of a format, as richedit.h names them: CFM_BOLD and so on.
    static constexpr unsigned long kWholeFormat = 0xF800001F;

    VRichTextBox();

    // --- Formats ---

    // Where the selection has several formats, the first one is told. The format for words is the
    // default one.
    VCharacterFormat GetCharacterFormat(VCharacterFormatType type) const;
    // Sets the parts that the mask names. Heights of 0 and fonts without a name are left out.
    bool SetCharacterFormat(const VCharacterFormat& format, VCharacterFormatType type,
                            unsigned long mask = kWholeFormat);

    // Of the paragraphs that the selection touches; the first one is told.
    VParagraphFormat GetParagraphFormat() const;
    bool SetParagraphFormat(const VParagraphFormat& format);

    // --- Text ---

    VString GetSelectedText() const;

    // The first place of a text between two others, -1 when it isn't there. An end of -1 is that of
    // the text.
    int FindText(const VString& text, bool matchCase = false, bool wholeWord = false, int start = 0,
                 int end = -1) const;

    using VTextBox::CharacterIndex;
    bool CharacterIndex(const VPoint& point, int& character, int& line, bool) const {
        return CharacterIndex(point, character, line);
    }
    bool CharacterIndex(const VPoint& point, int& character, bool) const {
        return CharacterIndex(point, character);
    }
    bool CharacterPosition(VPoint& point, int character, bool = true) const;

    // --- Files ---

    // As RTF, or as plain text without formats. False when there was nothing to write or to read,
    // or not all could be. A file keeps what it had then, and so does the field.
    bool Save(VBuffer& buffer, bool plainText = false) const;
    bool Load(const VBuffer& buffer, bool plainText = false);
    bool Save(const VString& path, bool plainText = false) const;
    bool Load(const VString& path, bool plainText = false);

    // --- The context menu ---

    // Whether the right button fires ContextMenuEvent, which shows the popup menu. Without it the
    // field has a menu of its own. Setting a popup menu turns this on.
    bool GetContextMenuEnabled() const { return fHasContextMenu; }
    bool SetContextMenuEnabled(bool enable);

    bool AttachToWindow(HWND handle, bool ownsWindow, bool subclass) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;
    const char* InitializeClass() override;
    VStyle GetDefaultStyle() const override;
    // The colour and the font of text for which no format says anything else.
    bool SetBackColor(const VColor& color) override;
    bool SetForeColor(const VColor& color) override;
    bool SetPopup(VPopupMenu* menu) override;
    bool SetTextLimit(unsigned long limit) override;  // 0 for the greatest

    bool RightButtonUpEventHandler(VRichTextBox* source, VMouseEventData* data);

private:
    void Listen();

    bool fHasContextMenu = false;
};

#pragma GCC visibility pop
