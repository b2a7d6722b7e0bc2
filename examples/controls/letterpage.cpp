#include "page.h"
#include "richedit.h"
#include "vbuffer.h"
#include "vbutton.h"
#include "vrichtextbox.h"

class LetterPage : public Page {
    VCLASS(LetterPage, Page)
public:
    LetterPage() : Page("Letter") {
        Place({&fLetter, &fBold, &fItalic, &fUnderline, &fLarger, &fCentered, &fBullets});
        SetEventHandler(CreateEvent, this, &LetterPage::ShowLetter);
        for (VCommandButton* button : {&fBold, &fItalic, &fUnderline, &fLarger})
            button->SetEventHandler(ClickEvent, this, &LetterPage::ChangeCharacters);
        for (VCommandButton* button : {&fCentered, &fBullets})
            button->SetEventHandler(ClickEvent, this, &LetterPage::ChangeParagraphs);
    }

private:
    bool ShowLetter(VWindow*, VEventData*) {
        return !fLetter.Load(VBuffer(VString(
            "{\\rtf1\\ansi{\\fonttbl{\\f0\\fswiss Arial;}}{\\colortbl;\\red31\\green84\\blue150;}"
            "\\f0\\fs32\\cf1\\b Green Hills Nursery\\par\\fs20\\cf0\\b0\\par "
            "Dear Anna,\\par\\par the {\\i apple trees} have come. We deliver on "
            "{\\b Tuesday before noon}:\\par\\par "
            "\\pard{\\pntext\\'95\\tab}\\li360\\fi-240 two of the early sort\\par "
            "{\\pntext\\'95\\tab}one that keeps until {\\ul spring}\\par\\pard\\par "
            "\\qr Yours, Tom\\par}")));
    }

    bool ChangeCharacters(VCommandButton* button, VEventData*) {
        VCharacterFormat format = fLetter.GetCharacterFormat(VCharacterFormatType::Selection);
        format.bold ^= button == &fBold;
        format.italic ^= button == &fItalic;
        format.underline ^= button == &fUnderline;
        format.height += button == &fLarger ? 40 : 0;
        const unsigned long part = button == &fBold        ? CFM_BOLD
                                   : button == &fItalic    ? CFM_ITALIC
                                   : button == &fUnderline ? CFM_UNDERLINE
                                                           : CFM_SIZE;
        fLetter.SetCharacterFormat(format, VCharacterFormatType::Selection, part);
        return fLetter.SetFocus();
    }

    bool ChangeParagraphs(VCommandButton* button, VEventData*) {
        VParagraphFormat format = fLetter.GetParagraphFormat();
        format.bullet ^= button == &fBullets;
        if (button == &fCentered)
            format.alignment = format.alignment == VParagraphAlignment::Center
                                   ? VParagraphAlignment::Left
                                   : VParagraphAlignment::Center;
        fLetter.SetParagraphFormat(format);
        return fLetter.SetFocus();
    }

    VRichTextBox fLetter;
    VCommandButton fBold, fItalic, fUnderline, fLarger, fCentered, fBullets;
};

std::unique_ptr<Page> MakeLetterPage() {
    return std::make_unique<LetterPage>();
}
