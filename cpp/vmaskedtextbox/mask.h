// An input mask, read once for the column that gets its text: what may stand at each place, and
// which places belong together. What is shown, typed and stored are conversions of these, without a
// window.
#pragma once

#include <optional>
#include <vector>

#include "letters.h"
#include "vmaskedtextbox.h"
#include "vvalues.h"

class VMaskedTextBox::Mask {
public:
    Mask() = default;
    Mask(const Letters& mask, char32_t prompt, VDateOrder order, bool enforcesOrder,
         int columnType);

    int GetLength() const { return static_cast<int>(fKinds.size()); }
    bool IsLiteral(int place) const;
    bool IsNumber() const { return !fFields.empty() && fFields[0].part == Part::Whole; }
    VDateOrder GetDateOrder() const { return fOrder; }
    // Whether something else than digits and a sign can be typed.
    bool TakesLetters() const;
    // Whether the text means a value to its column, and isn't just what was entered.
    bool HasValues() const;

    // --- What a field shows, with all places of the mask ---

    const Letters& GetEmpty() const { return fEmpty; }
    // The text of a window.
    Letters Fit(const VString& text) const;
    Letters Clear(Letters shown, const VRange& places) const;
    // What stands at places that aren't literals, with or without the empty ones.
    Letters GetEntered(const Letters& shown, bool withEmpty = false) const;
    // The same with something between the parts of a date.
    Letters GetParts(const Letters& shown, char32_t between) const;
    // What a person reads: without empty places, and without literals that nothing stands beside.
    Letters GetRead(const Letters& shown) const;
    // What columns of texts get: what was entered, with literals only where it would come back at
    // other places without them.
    Letters GetStored(const Letters& shown) const;
    // A number whose digits stand where they belong: next to the point, and with 0 for gaps behind
    // it, or for all places there. Other texts stay as they are.
    Letters Align(Letters shown, bool fillsDecimals = false) const;

    // --- Putting texts in ---

    // Where a character goes that is put at a place: there, or past literals in steps of 1 or -1.
    // What is a literal itself may go to the next one of its kind.
    std::optional<int> FindPlace(int place, char32_t character, int step, const VRange& places,
                                 bool acceptsLiterals) const;

    struct Filling {
        Letters shown;
        int next = 0;              // the place that would have been filled next
        int filled = 0;            // so many characters found a place,
        Letters left = {};         // and these none
        bool hasParts = false;     // which literals have ended
        bool isConverted = false;  // from a date in another form, which may be going on
        bool isOther = false;      // a number or date that isn't the one that was put in
    };
    // What was typed at one go, from a place on. Literals end the part before them. In numbers
    // anybody's separators are understood: what should separate thousands, but has no three digits
    // behind it, is the point. Dates with a whole year may have any form.
    Filling Type(const Letters& shown, int start, const Letters& text, bool acceptsLiterals) const;
    Filling Paste(const Letters& shown, int start, const Letters& text) const;
    // The last character stands as far to the right as possible, or the first one to the left if
    // characters would be lost otherwise. Texts with separators are put in as if they were typed.
    Filling Fill(const Letters& shown, const VRange& places, const Letters& text) const;
    // What was entered, at the places where the same was typed, perhaps in other letter case. What
    // is something else stays as it is.
    Letters PutAgain(Letters typed, const Letters& shown) const;

    // --- Values as databases write them ---

    // "" for what isn't one of the column's type, or is still being typed.
    VString GetValue(const Letters& shown) const;
    // The text, but so that no column takes it for a value.
    VString GetRefusedText(Letters shown) const;
    // "" when there are no places for such a value.
    VString ShowValue(const VString& value) const;
    // As the person writes it, whatever the places.
    VString ShowWhole(const VString& value) const;
    // Whether nothing is missing of a value or text that was put in, but for literals.
    bool HasAllOf(const VString& text, const Letters& shown) const;

private:
    // A run of places between literals, which is a part of a date, a time or another text. Numbers
    // have two, whose literals only separate digits.
    enum class Part { Text, Time, Whole, Decimals };
    struct Field {
        Part part;
        int begin;
        int end;
    };

    bool Has(char32_t kind) const { return fKinds.find(kind) != fKinds.npos; }
    int Find(char32_t kind) const {
        return static_cast<int>(std::min(fKinds.find(kind), fKinds.size()));
    }
    void FindFields();
    void SeparateDate();

    bool IsLiteral(int place, char32_t typed) const;
    std::optional<int> FindLiteral(int place, char32_t typed, int end) const;
    bool Fits(int place, char32_t character) const;
    Letters CloseUp(Letters shown, int literal) const;
    Filling Put(Letters shown, const VRange& places, const Letters& text, int step,
                bool acceptsLiterals) const;

    bool DividesThousands(const Letters& text, size_t place) const;
    std::pair<Letters, Letters> ReadNumber(const Letters& text) const;
    Filling PutNumber(const Letters& shown, int start, const Letters& text, bool isPasted,
                      bool needsPoint = false) const;

    Letters GetEntered(const Letters& shown, const Field& field) const;
    std::optional<Letters> GetPart(const Letters& shown, const Field& field) const;
    bool HasPart(const Letters& shown, Part part) const;
    VString FindDate(const VString& text) const;
    VString ShowDate(const VString& date, bool hasWholeYear) const;
    Letters ConvertDate(const Letters& text) const;
    bool HasUnknownName(const Letters& text) const;
    bool IsCutDate(const Letters& left) const;
    VString GetDate(const Letters& shown) const;
    VString GetTime(const Letters& shown) const;
    VString ShowTime(const VString& time) const;
    VString WriteNumber(const std::string& number) const;
    VString GetNumber(const Letters& shown) const;

    Letters fKinds;  // the mask's characters; 0 for those behind a backslash
    Letters fEmpty;  // what an empty field shows
    std::vector<Field> fFields;
    VDateOrder fOrder = VDateOrder::MonthDayYear;
    bool fEnforcesOrder = false;
    int fColumnType = 0;
    bool fTakesNumbers = false;
    char32_t fPrompt = '_';
    char32_t fPoint = '.', fThousands = ',';  // as the person writes numbers
    Letters fSeparators;                      // and others do
};

using Mask = VMaskedTextBox::Mask;

// What was typed into a field since anything else was done there. It is put in anew with each
// character, since only the next ones tell separators of thousands from the point.
struct VMaskedTextBox::Typing {
    Letters before;    // in the field
    VRange selection;  // where the next character goes on
    int start = 0;
    Letters text = {};
    Mask::Filling filling = {};
    bool hasChanged = false;  // the field
};

bool IsNumeric(int columnType);
bool IsDateOrTime(int columnType);
