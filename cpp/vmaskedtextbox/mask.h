// An input mask, read once: what may stand at each of its places, and which of them belong
// together. Texts are filled in without a window.
#pragma once

#include <optional>
#include <vector>

#include "letters.h"
#include "sqlext.h"
#include "vmaskedtextbox.h"
#include "vvalues.h"

inline bool IsNumeric(int columnType) {
    return (columnType >= SQL_NUMERIC && columnType <= SQL_DOUBLE) || columnType == SQL_BIGINT ||
           columnType == SQL_TINYINT;
}

inline bool IsDateOrTime(int columnType) {
    return columnType >= SQL_DATE && columnType <= SQL_TIMESTAMP;
}

class Mask {
public:
    // A run of places between literals, which is a part of a date, a time or another text. Numbers
    // have two, whose literals only separate digits.
    enum class Part { Text, Time, Whole, Decimals };
    struct Field {
        Part part;
        int begin;
        int end;
    };

    Mask() = default;
    // The type is that of the column that gets the text: digits alone are a number in some only.
    Mask(const Letters& mask, char32_t prompt, VDateOrder order, int columnType);

    int GetLength() const { return static_cast<int>(fPlaces.size()); }
    bool IsLiteral(int place) const;
    const std::vector<Field>& GetFields() const { return fFields; }
    std::vector<Field> GetFields(Part part) const;
    bool IsNumber() const { return !fFields.empty() && fFields[0].part == Part::Whole; }
    // The parts of a date. Four places before the first literal can only be those of a year.
    VDateOrder GetDateOrder() const { return fOrder; }
    // The mask's character at a place.
    char32_t GetKind(int place) const { return fPlaces[place].kind; }

    // How an empty field shows, or some places of it.
    Letters GetEmpty() const { return GetEmpty(VRange(0, GetLength())); }
    Letters GetEmpty(const VRange& places) const;

    // What a window shows, with all places of the mask.
    Letters Fit(const VString& text) const;

    // What stands at places that aren't literals, with or without the empty ones.
    Letters GetEntered(const Letters& shown, bool withEmpty = false) const {
        return GetEntered(shown, VRange(0, GetLength()), withEmpty);
    }
    Letters GetEntered(const Letters& shown, const VRange& places, bool withEmpty = false) const;
    // The same of a field; nothing when it has gaps, since it is still being typed then.
    std::optional<Letters> GetPart(const Letters& shown, const Field& field) const;
    // What a person reads: without empty places, and without literals that nothing stands beside.
    Letters GetRead(const Letters& shown) const;
    // A text without the characters that are literals here.
    Letters DropLiterals(Letters text) const;

    // A number whose digits stand where they belong: next to the point, and with 0 for gaps behind
    // it, or for all places there. Other texts stay as they are.
    Letters Align(Letters shown, bool fillsDecimals = false) const;

    // Where a character goes that is put at a place: there, or past literals in steps of 1 or -1.
    // What is a literal itself may go to the next one of its kind.
    std::optional<int> FindPlace(int place, char32_t character, int step, const VRange& places,
                                 bool acceptsLiterals) const;

    struct Filling {
        Letters shown;
        int next = 0;       // the place that would have been filled next
        int filled = 0;     // so many characters found a place,
        Letters left = {};  // and these none
        bool hasParts = false;
        bool isHalf = false;  // which is no number yet, or none that has room
    };
    // Puts a text into places of a shown one as if it was typed. Literals end the part before them.
    Filling Type(Letters shown, const VRange& places, const Letters& text,
                 bool acceptsLiterals) const;
    // Its last character stands as far to the right as possible, or its first one to the left if
    // characters would be lost otherwise. Texts with separators are put in as if they were typed.
    Filling Fill(const Letters& shown, const VRange& places, const Letters& text) const;

    // Whether a text is to be read as a number here.
    bool MeansNumber(const Letters& text) const;
    // The same for a number, in which anybody's separators are understood. What should separate
    // thousands, but has no three digits behind it, is the point.
    Filling TypeNumber(const Letters& shown, VRange places, const Letters& text) const;
    Filling FillNumber(const Letters& shown, VRange places, const Letters& text) const;

private:
    struct Place {
        char32_t kind;   // the mask's character
        char32_t shown;  // in an empty field
        bool isLiteral;
    };

    int Find(char32_t kind) const;
    bool Has(char32_t kind) const { return Find(kind) < GetLength(); }
    void FindFields(int columnType);
    void SeparateDate();
    bool IsLiteral(int place, char32_t typed) const;
    bool IsPoint(char32_t typed) const;
    bool IsThousands(char32_t typed) const;
    bool IsSeparator(char32_t typed) const { return IsPoint(typed) || IsThousands(typed); }
    Letters ReadNumber(const Letters& text, bool& isHalf) const;
    bool Fits(int place, char32_t character) const;
    std::optional<int> FindLiteral(int place, char32_t typed, int end) const;
    Filling FillFromRight(Letters shown, const VRange& places, const Letters& text) const;
    Letters CloseUp(Letters shown, int literal) const;

    std::vector<Place> fPlaces;
    std::vector<Field> fFields;
    VDateOrder fOrder = VDateOrder::MonthDayYear;
    bool fTakesNumbers = false;
    char32_t fPrompt = '_';
    char32_t fPoint = '.', fThousands = ',';  // as the person writes numbers
};

// What was typed into a field since anything else was done there. With each character it is put in
// anew, since only the next ones tell separators of thousands from the point.
struct VMaskedTextBox::Typing {
    Letters before;  // in the field
    int start = 0;   // the place where it began,
    int next = 0;    // and where it goes on
    Letters text = {};
    Letters all = {};     // with what found no place
    bool isHalf = false;  // no number yet, or one that has no room
};
