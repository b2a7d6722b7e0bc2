// What an input mask lets stand at each of its places. Texts are filled in without a window.
#pragma once

#include <optional>
#include <vector>

#include "letters.h"
#include "vvalues.h"

class Mask {
public:
    Mask() = default;
    Mask(const Letters& mask, char32_t prompt);

    int GetLength() const { return static_cast<int>(fPlaces.size()); }
    bool IsLiteral(int place) const;
    // How many there are of a separator, which is named as in the mask.
    int CountSeparators(char32_t kind) const;
    // Where the decimal separator stands; -1 unless there is just one.
    int GetPoint() const;
    // Where the whole part of a number ends: there or, where digits have separators of thousands
    // or percent alone, behind the last digit. -1 in masks for other texts.
    int GetWholeEnd() const;
    bool HasDigitsOnly() const;
    // Whether its digits are one number without decimals.
    bool IsWholeNumber() const;

    // Where a time begins, behind a date or at once; the end without one.
    int GetTimeStart() const;
    // How a time shows here, as formats name it.
    VString GetTimePattern() const;

    // How an empty field shows, or some places of it.
    Letters GetEmpty() const { return GetEmpty(VRange(0, GetLength())); }
    Letters GetEmpty(const VRange& places) const;

    // The places of a shown text that aren't literals, with or without the empty ones.
    Letters GetEntered(const Letters& shown, bool withEmpty = false) const;

    // A text without the characters that are literals here.
    Letters DropLiterals(const Letters& text) const;
    // What a person reads: without empty places, and without literals that nothing stands beside.
    Letters GetRead(const Letters& shown) const;
    // Whether there is something between all literals before a place, without gaps.
    bool HasWholeParts(const Letters& shown, int end) const;

    // A number whose digits stand where they belong: next to the point, and with 0 for gaps behind
    // it. Other texts stay as they are.
    Letters AlignNumber(Letters shown) const;
    // The same for one that separators were typed in. Those of thousands that no three digits
    // follow are meant as the point; without one in the mask they stay where they are.
    Letters AlignTypedNumber(const Letters& shown) const;
    // Without the separators of thousands before a number's first digit, which no number has.
    Letters DropLeadingThousands(Letters shown) const;

    // Where a character goes that is put at a place: there, or past literals in steps of 1 or -1.
    // What is a literal itself may go to the next one of its kind.
    std::optional<int> FindPlace(int place, char32_t character, int step, const VRange& places,
                                 bool acceptsLiterals) const;

    // Puts a text into places of a shown one, and leaves out what doesn't fit. Its last character
    // stands as far to the right as possible, or its first one to the left if characters would be
    // lost otherwise. Texts with separators are put in as if they were typed with them.
    struct Filling {
        Letters shown;
        int next = 0;    // the place that would have been filled next
        int filled = 0;  // so many characters found a place
    };
    Filling Fill(const Letters& shown, const VRange& places, const Letters& text) const;

    // Moves what stands before a literal, or the end, up to it, and the digits of a number over its
    // separators of thousands.
    Letters CloseUp(Letters shown, int literal) const;

private:
    struct Place {
        char32_t kind;   // the mask's character
        char32_t shown;  // in an empty field
        bool isLiteral;
    };

    bool IsLiteral(int place, char32_t typed) const;
    bool IsThousands(char32_t typed) const;
    unsigned long FindHalfGroup(const Letters& number) const;
    bool Fits(int place, char32_t character) const;
    std::optional<int> FindLiteral(int place, char32_t typed, int end) const;
    Filling FillParts(Letters shown, const VRange& places, const Letters& text) const;
    Filling FillFrom(bool fromRight, Letters shown, const VRange& places,
                     const Letters& text) const;

    std::vector<Place> fPlaces;
    char32_t fPrompt = '_';
};
