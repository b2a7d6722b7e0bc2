// What an input mask lets stand at each of its places. Texts are filled in without a window.
#pragma once

#include <optional>
#include <vector>

#include "vstring.h"
#include "vvalues.h"

class Mask {
public:
    Mask() = default;
    Mask(const VString& mask, char16_t prompt);

    int GetLength() const { return static_cast<int>(fPlaces.size()); }
    bool IsLiteral(int place) const;
    // How many there are of a separator, which is named as in the mask.
    int CountSeparators(char16_t kind) const;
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
    VString GetEmpty() const { return GetEmpty(VRange(0, GetLength())); }
    VString GetEmpty(const VRange& places) const;

    // The places of a shown text that aren't literals, with or without the empty ones.
    VString GetEntered(const VString& shown, bool withEmpty = false) const;

    // A text without the characters that are literals here.
    VString DropLiterals(const VString& text) const;
    // What a person reads: without empty places, and without literals that nothing stands beside.
    VString GetRead(const VString& shown) const;
    // Whether there is something between all literals before a place, without gaps.
    bool HasWholeParts(const VString& shown, int end) const;

    // A number whose digits stand where they belong: next to the point, and with 0 for gaps behind
    // it. Other texts stay as they are.
    VString AlignNumber(VString shown) const;
    // The same for one that separators were typed in. Those of thousands that no three digits
    // follow are meant as the point; without one in the mask they stay where they are.
    VString AlignTypedNumber(const VString& shown) const;
    // Without the separators of thousands before a number's first digit, which no number has.
    VString DropLeadingThousands(VString shown) const;

    // Where a character goes that is put at a place: there, or past literals in steps of 1 or -1.
    // What is a literal itself may go to the next one of its kind.
    std::optional<int> FindPlace(int place, char16_t character, int step, const VRange& places,
                                 bool acceptsLiterals) const;

    // Puts a text into places of a shown one, and leaves out what doesn't fit. Its last character
    // stands as far to the right as possible, or its first one to the left if characters would be
    // lost otherwise. Texts with separators are put in as if they were typed with them.
    struct Filling {
        VString shown;
        int next = 0;    // the place that would have been filled next
        int filled = 0;  // so many characters found a place
    };
    Filling Fill(const VString& shown, const VRange& places, const VString& text) const;

    // Moves what stands before a literal, or the end, up to it, and the digits of a number over its
    // separators of thousands.
    VString CloseUp(VString shown, int literal) const;

private:
    struct Place {
        char16_t kind;   // the mask's character
        char16_t shown;  // in an empty field
        bool isLiteral;
    };

    bool IsLiteral(int place, char16_t typed) const;
    bool IsThousands(char16_t typed) const;
    unsigned long FindHalfGroup(const VString& number) const;
    bool Fits(int place, char16_t character) const;
    std::optional<int> FindLiteral(int place, char16_t typed, int end) const;
    Filling FillParts(VString shown, const VRange& places, const VString& text) const;
    Filling FillFrom(bool fromRight, VString shown, const VRange& places,
                     const VString& text) const;

    std::vector<Place> fPlaces;
    char16_t fPrompt = '_';
};
