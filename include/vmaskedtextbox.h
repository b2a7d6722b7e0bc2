// Text fields that take only what fits a mask, and show dates, times and numbers in a format.
//
//     VMaskedTextBox phone;
//     phone.Create(this, VRect(80, 10, 120, 21));
//     phone.SetInputMask("(###) ###-####");  // after Create
//     phone.SetText("5551234567");           // shows (555) 123-4567
//     phone.GetText();                       // "5551234567"
//
//     VMaskedTextBox day;
//     day.Create(this, VRect(80, 40, 120, 21));
//     day.SetInputMask("##/##/####");
//     day.SetOutputFormat("D:www d mmm yyyy");  // without the focus: Sun 7 Mar 1999
//
// GetText has no literals, and neither has the variable of SetFDXDataSource: 12.5 is "125" there,
// and comes back as 1.25. Without a data source, an amount or a day is read as it shows:
//
//     price.SetInputMask("####.##");  // without separators of thousands
//     price.SetPromptChar(' ');
//     numInf number;  // of 12.5 the digits 125 with the exponent -1, and of 0 no digits
//     if (VMaskedTextBox::FormatInNumberInfo(&number, price.GetMaskedText()))
//         amount.Sprintf("0%se%d", number.digits.GetAnsiText(), number.exponent);
//
// In a mask, these characters are places for one character each:
//
//     #  a digit             L  a letter from a to z        *  any character
//     ?  a digit, L or U     U  a letter from A to Z
//                            M  L or U
//
// "," "." "/" and ":" show the person's separators of thousands, decimals, dates and times. All
// others show themselves, as does what stands behind a backslash. They are literals, which the
// person can't change: typing goes past them. Without a mask nothing can be typed.
//
// Empty places show the prompt character. A text that doesn't fill the mask ends at its end, so
// that "5" in "##/##" shows as __/_5. With separators its parts find their places by these: 1/2/99
// in "##/##/####" shows as _1/_2/99__.
#pragma once

#include <memory>
#include <string>

#include "vstring.h"
#include "vtextbox.h"

#pragma GCC visibility push(default)

// In which order a date's numbers are taken when nothing else tells what they are.
enum class VDateOrder : int { MonthDayYear, DayMonthYear, YearMonthDay };

// What was read of a date, a time and a number.
struct dateInf {
    int month = 0;  // from 0
    int year = 0;
    int day = 0;
    int weekday = 0;  // 0 is Sunday
    bool weekdaySet = false;
    bool daySet = false;
    bool yearSet = false;
    bool monthSet = false;
};

struct timeInf {
    int hours = 0;
    int minutes = 0;
    int seconds = 0;
    int fraction = 0;  // microseconds
    bool fractionSet = false;
    bool secondsSet = false;
    bool minutesSet = false;
    bool hoursSet = false;
};

// The digits without a point, times 10 to the power of the exponent. No digits are 0.
struct numInf {
    VString digits;
    int exponent = 0;
    bool negative = false;
};

class VMaskedTextBox : public VTextBox {
    VCLASS(VMaskedTextBox, VTextBox)
public:
    class Mask;  // what was read of an input mask

    VMaskedTextBox();
    ~VMaskedTextBox() override;

    // False before the window exists. What was entered is poured into the new mask. Masks for
    // digits alone close the input method.
    VString GetInputMask() const { return fInputMask; }
    bool SetInputMask(const VString& mask);
    char GetPromptChar() const { return fPromptChar; }
    bool SetPromptChar(char prompt);

    // How the text is shown while the field doesn't have the focus, or is read-only; "" for as it
    // is. False before the window exists.
    //
    // "D:", "T:" and "N:" begin formats of dates, times and numbers; see FormatOutDateInfo and its
    // neighbours. Any other format is one of texts.
    VString GetOutputFormat() const { return fOutputFormat; }
    bool SetOutputFormat(const VString& format);
    // Whether the format gets the text without the mask's literals.
    bool GetRemoveInputLiterals() const { return fRemoveInputLiterals; }
    bool SetRemoveInputLiterals(bool remove);

    // Whether the focus moves on when all places are filled.
    bool GetAutoTab() const { return fAutoTab; }
    bool SetAutoTab(bool autoTab);
    // Whether a literal may be typed, too. The caret then goes behind the next one of its kind, so
    // that dates can be typed as people write them. In numbers separators always may be typed,
    // since they would be others without them. What should separate thousands there, but has no
    // three digits behind it, is the point.
    //
    // Without it, digits go on behind a number's point by themselves: 12345 in "####.##" is 1234.5.
    // With it they are refused there until the point is typed.
    bool GetAcceptLiterals() const { return fAcceptLiterals; }
    bool SetAcceptLiterals(bool accept);
    // Whether what doesn't fit is answered by a sound.
    bool GetBeepOnInvalidInput() const { return fBeepOnInvalidInput; }
    bool SetBeepOnInvalidInput(bool beep);

    // How dates are read: as the person writes them, until a program wants another order. Masks
    // that begin or end with four places have the year there in any order.
    //
    // Days that don't exist in the order are read in another one: 1.13.2026 is 13 January for
    // Germans, too. Where the order is enforced, they are refused. Dates are numbers in the order
    // then, or have a month's name in its place. What is typed may also begin with a whole year.
    VDateOrder GetDateOrder() const { return fDateOrder; }
    bool SetDateOrder(VDateOrder order);
    bool GetEnforceDateInputOrder() const { return fEnforceDateInputOrder; }
    bool SetEnforceDateInputOrder(bool enforce);
    // Whether today and now stand for what is missing in a date or time.
    bool GetUseCurrentDate() const { return fUseCurrentDate; }
    bool SetUseCurrentDate(bool use);
    // Whether formats of dates know eras. At first they don't.
    bool GetUsePeriodDateFormat() const { return fUsePeriodDateFormat; }
    bool SetUsePeriodDateFormat(bool use);

    // The text with literals and prompt characters, as it shows while the field has the focus.
    VString GetMaskedText() const;
    // As it shows without the focus; "" without a format.
    VString GetFormattedText() const;
    // What the field's format makes of such a text.
    VString FormatString(const VString& text) const;

    // --- Parts of its work, for derived classes ---

    // Finds the place for a character from a position on, past literals, in steps of 1 or -1; the
    // range is that from the position to the end by default. Selects it and answers true, or beeps.
    bool ProcessCharacter(int* position, int character, int step, const VRange* range = nullptr);
    // What the field makes of a key; true leaves it to the system.
    bool ProcessKeyPress(int key);
    // Fills places of the range with the text, from the right, and answers the range that is left.
    // What fits no place is left out.
    VRange FilterAndInsert(VRange range, VString text);
    void PasteText();

    // Makes the places of a mask, without a text.
    void SetNewPromptStr(const VString& mask);

    // How many of the places from the first to the last are literals.
    int GetNumLiterals(VRange range) const;
    bool PositionIsLiteral(int position) const;
    // Moves the focus on if that is wanted and all places are filled.
    void CheckAutoTab() const;

    // The selection in characters, of which some have several bytes.
    VRange GetEditSelectionWithDBCS() const;
    bool SetEditSelectionWithDBCS(const VRange& selection);

    // --- Formats, for any text ---

    // The text in a format, or "" when it can't be read. stripPrompt takes the prompt character out
    // of it first.
    static VString FormatString(const VString& text, const VString& format, bool useCurrentDate,
                                bool usePeriodDateFormat, VDateOrder order, bool stripPrompt,
                                char promptChar, bool enforceDateInputOrder);
    static VString Format(const VString& text, const VString& format, bool useCurrentDate,
                          bool usePeriodDateFormat, VDateOrder order, bool enforceDateInputOrder);
    static VString FormatDate(const VString& text, const VString& pattern, bool useCurrentDate,
                              bool usePeriodDateFormat, VDateOrder order,
                              bool enforceDateInputOrder);
    static VString FormatTime(const VString& text, const VString& pattern, bool useCurrentTime);
    static VString FormatNumber(const VString& text, const VString& pattern);

    // U3, L3 and M3 are the next three characters of the text: in capitals, in small letters, and
    // unchanged; U*, L* and M* all that follow. Everything else shows itself.
    static VString FormatOutString(const VString& text, const VString& pattern);

    // d, dd         the day              m, mm        the month
    // ddd           day of the year      mmm, mmmm    its name, in three letters or whole
    // dddd          days since year 1    www, wwww    the weekday
    // yy, yyyy      the year             gg, n, nn    era, and year of it
    // /             the person's separator
    //
    // The result ends where a part of the date isn't known. FormatDate also takes the names
    // Basedate, Days, European, Month, Normal, Ordered, Sorted, Usa and Weekday.
    static VString FormatOutDateInfo(const dateInf* date, const VString& pattern,
                                     bool usePeriodDateFormat);

    // h, hh         hours to 12          t, tt        hours to 24
    // mm            minutes              mmm          minutes since midnight
    // ss, ss.sss    seconds              sss          seconds since midnight
    // a, A          am or pm             p, P         pm, or nothing before noon
    // :             the person's separator
    //
    // FormatTime also takes the names Civil, Hours, Long, Minutes, Normal and Seconds.
    static VString FormatOutTimeInfo(const timeInf* time, const VString& pattern);

    // The first W.F is the number, with at most W digits before the point and F behind it; each may
    // be * for as many as there are. Behind it may stand
    //
    //     ,   separators of thousands      L0  fills empty places before the number with 0,
    //     %   percent                      R0  behind the point,
    //     ()  negative ones in brackets    P0  and in the exponent
    //     E2  an exponent of 2 digits
    //
    // "" when there isn't enough room for the number.
    static VString FormatOutNumberInfo(const numInf* number, const VString& pattern);
    // Appends a number in such a format, and answers how long the format is; 0 without room.
    static int FormatOutNumber(VString& result, const VString& specification, numInf* number);

    // The era of a year, counted by today's day and month.
    static bool GetEraYear(unsigned long year, VString& name, unsigned long& eraYear);

    // --- Reading dates, times and numbers ---

    // False when the text is none. The person's separators are understood, and the point of amounts
    // such as 12.50 everywhere; month and weekday are English words, or as much of them as was
    // written, or have their names in the person's language.
    static bool FormatInDateInfo(dateInf* date, const VString& text, bool useCurrentDate,
                                 VDateOrder order, bool enforceDateInputOrder);
    static bool FormatInTimeInfo(timeInf* time, const VString& text, bool useCurrentTime);
    static bool FormatInNumberInfo(numInf* number, const VString& text);

    // Months count from 0, and days since the first one of year 1 as well.
    static unsigned long DaysThisYear(unsigned long year, unsigned long month, unsigned long day);
    static unsigned long BaseDate(unsigned long year, unsigned long month, unsigned long day);
    static void InvBaseDate(unsigned long number, dateInf* date);
    // Whether the month has that many days.
    static bool DayCheck(const dateInf* date);

    // --- What it overrides ---

    unsigned long GetDialogCode(unsigned int key, long message) override;
    using VTextBox::GetText;
    VString GetText() const override;  // what was entered, without literals and prompt characters
    bool SetText(const VString& text) override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool ProcessCommand(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
    void Clear() override;  // empties the selected places
    bool Copy() override;
    void Cut() override;
    void Paste() override;
    // Dates, times and numbers with decimals go to and come from columns of their kind as such. A
    // value that doesn't fit the mask shows as it is, and can't be changed. Numbers that were typed
    // are refused then: places for digits take no sign, but *###.## has one for it.
    bool AllocDTCell() override;

    bool CreateEventHandler(VMaskedTextBox* source, VEventData* data);
    bool GotFocusHandler(VMaskedTextBox* source, VEventData* data);
    bool LostFocusHandler(VMaskedTextBox* source, VEventData* data);

protected:
    // What the text means depends on the column that gets it.
    void SetColumnType(int type);
    // What is entered as databases have it in such a column: 1999-03-07, 15:04:05, or a number
    // such as -1234.50 where the mask has its separators. Where times belong to dates, days
    // are their midnights. "" when it can't be read so.
    VString GetValue() const;
    // The same for columns of texts: what was entered, or with the literals as a person reads it.
    VString GetColumnText(bool hasLiterals) const;
    // Whether the mask has no place for a part of the number that was typed, or a date has a name
    // that isn't known. No column gets the rest.
    bool IsOther() const;
    // As it shows, but so that no column takes it for a value.
    VString GetRefusedText() const;
    // False for masks that have no places for such values.
    bool SetValue(const VString& value);
    // Whether nothing is missing of a value or text that was set, but for the mask's literals.
    bool HasAllOf(const VString& text) const;
    // Whether the person is typing, and has done nothing else since.
    bool IsTyping() const;
    // Numbers are typed from the left, and half a year is one of two digits. The next digit would
    // go elsewhere when their value is shown again, so what was noted then stands as it was typed,
    // until the field is left.
    void NoteTyping();
    void ShowTyping();

private:
    class Binding;
    struct Typing;

    VString FormatValue(const VString& value) const;
    VString GetShownText() const { return VTextBox::GetText(); }
    VString GetWholeText() const;
    std::u32string GetMasked() const;
    std::u32string GetAligned() const;
    bool IsShownFormatted() const;
    VString GetUnfocusedText() const;
    void Show(const VString& masked);
    void ShowInPlace(const VString& masked);
    void ShowForFocus();
    void Change(const std::u32string& shown, int caret, std::unique_ptr<Typing> typing);
    void Empty(const VRange& places);
    void Erase(int position, bool backwards);
    void BeginEmptyText();
    void Type(char32_t character);
    bool ProcessTyped(const VMessage& message, long& result);
    void Reject() const;

    VString fInputMask;
    VString fOutputFormat;
    VString fMaskedText;  // while the window shows the formatted one
    VString fUnfitting;   // the value of a column of which the mask has only a part
    std::unique_ptr<Mask> fMask;
    std::unique_ptr<Typing> fTyping;  // while nothing else was done
    std::unique_ptr<Typing> fTyped;   // before the field was shown anew
    VRange fLeft;                     // what was selected when the person was interrupted
    int fColumnType = 0;
    VDateOrder fDateOrder;
    char fPromptChar = '_';
    VString fTypedBytes;  // of a character that isn't whole yet
    bool fUseCurrentDate = false;
    bool fAutoTab = false;
    bool fUsePeriodDateFormat = false;
    bool fShowsFormatted = false;
    bool fGoesOn = false;       // it was disabled, hidden or in the background, and not left
    bool fIsSwitching = false;  // between the two, which is no change of the text
    bool fAcceptLiterals = false;
    bool fBeepOnInvalidInput = true;
    bool fEnforceDateInputOrder = false;
    bool fRemoveInputLiterals = false;
};

#pragma GCC visibility pop
