#include "mask.h"

#include <algorithm>

#include "separators.h"

static bool IsDigit(char32_t c) {
    return c >= '0' && c <= '9';
}

static bool IsSmall(char32_t c) {
    return c >= 'a' && c <= 'z';
}

static bool IsCapital(char32_t c) {
    return c >= 'A' && c <= 'Z';
}

Mask::Mask(const Letters& mask, char32_t prompt) : fPrompt(prompt) {
    const auto add = [&](char32_t kind, const Letters& literals) {
        for (unsigned long i = 0; i < literals.GetLength(); ++i)
            fPlaces.push_back({kind, literals[i], true});
    };
    for (unsigned long i = 0; i < mask.GetLength(); ++i) {
        const char32_t c = mask[i];
        switch (c) {
        case '#':
        case '*':
        case '?':
        case 'L':
        case 'M':
        case 'U': fPlaces.push_back({c, prompt, false}); break;
        case ',': add(c, Separators::GetThousands()); break;
        case '.': add(c, Separators::GetDecimal()); break;
        case '/': add(c, Separators::GetDate()); break;
        case ':': add(c, Separators::GetTime()); break;
        case '\\':
            if (const char32_t escaped = mask[++i])
                fPlaces.push_back({0, escaped, true});
            break;
        default: fPlaces.push_back({c, c, true});
        }
    }
}

bool Mask::IsLiteral(int place) const {
    return place >= 0 && place < GetLength() && fPlaces[place].isLiteral;
}

int Mask::CountSeparators(char32_t kind) const {
    return static_cast<int>(std::ranges::count(fPlaces, kind, &Place::kind));
}

int Mask::GetPoint() const {
    const auto found = std::ranges::find(fPlaces, U'.', &Place::kind);
    return CountSeparators('.') == 1 ? static_cast<int>(found - fPlaces.begin()) : -1;
}

bool Mask::HasDigitsOnly() const {
    return std::ranges::all_of(
        fPlaces, [](const Place& each) { return each.isLiteral || each.kind == '#'; });
}

bool Mask::IsWholeNumber() const {
    int parts = 0;
    bool isInside = false;
    for (const Place& each : fPlaces) {
        parts += !each.isLiteral && !isInside;
        isInside = !each.isLiteral || (isInside && each.kind == ',');
    }
    return parts == 1 && HasDigitsOnly();
}

int Mask::GetWholeEnd() const {
    const bool isNumber = CountSeparators(',') || CountSeparators('%');
    if (!isNumber || CountSeparators('.') || !HasDigitsOnly())
        return GetPoint();
    int end = GetLength();
    while (end > 0 && IsLiteral(end - 1))
        --end;
    return end;
}

int Mask::GetTimeStart() const {
    const auto separator = std::ranges::find(fPlaces, U':', &Place::kind);
    auto start = static_cast<int>(separator - fPlaces.begin());
    while (start < GetLength() && start > 0 && !IsLiteral(start - 1))
        --start;
    return start;
}

// Seconds need a separator of their own, and halves of the day letters.
VString Mask::GetTimePattern() const {
    const VString rest = CountSeparators(':') > 1 ? ":mm:ss" : ":mm";
    const char32_t last = fPlaces.empty() ? U'#' : fPlaces.back().kind;
    const bool hasHalf = last == 'U' || last == 'L' || last == 'M';
    return hasHalf ? "hh" + rest + (last == 'L' ? " a" : " A") : "tt" + rest;
}

bool Mask::Fits(int place, char32_t c) const {
    if (place < 0 || place >= GetLength() || fPlaces[place].isLiteral)
        return false;
    switch (fPlaces[place].kind) {
    case '#': return IsDigit(c);
    case '?': return IsDigit(c) || IsSmall(c) || IsCapital(c);
    case 'L': return IsSmall(c);
    case 'M': return IsSmall(c) || IsCapital(c);
    case 'U': return IsCapital(c);
    default: return c >= ' ';
    }
}

Letters Mask::GetEmpty(const VRange& places) const {
    Letters text = "";
    for (int i = std::max(places.min, 0); i < std::min(places.max, GetLength()); ++i)
        text += fPlaces[i].shown;
    return text;
}

Letters Mask::GetEntered(const Letters& shown, bool withEmpty) const {
    Letters text = "";
    for (int i = 0; i < GetLength(); ++i)
        if (!fPlaces[i].isLiteral && (withEmpty || shown[i] != fPrompt))
            text += shown[i];
    return text;
}

Letters Mask::DropLiterals(const Letters& text) const {
    Letters rest = "";
    for (unsigned long i = 0; i < text.GetLength(); ++i)
        if (std::ranges::none_of(fPlaces, [&](const Place& each) {
                return each.isLiteral && each.shown == text[i];
            }))
            rest += text[i];
    return rest;
}

// A literal behind the last part stays where that would come back at another place without it.
Letters Mask::GetRead(const Letters& shown) const {
    Letters text = "", literals = "";
    bool isBehindEmpty = false;
    for (int i = 0; i < GetLength(); ++i) {
        if (IsLiteral(i)) {
            literals += shown[i];
        } else if (shown[i] == fPrompt) {
            isBehindEmpty = true;
        } else {
            if (!text.GetEmpty() || !isBehindEmpty)
                text += literals;
            text += shown[i];
            literals = "";
            isBehindEmpty = false;
        }
    }
    if (!isBehindEmpty)
        text += literals;
    else if (Fill(GetEmpty(), VRange(0, GetLength()), text).shown != shown)
        text += literals.Left(1);
    return text;
}

bool Mask::HasWholeParts(const Letters& shown, int end) const {
    bool hasPart = true, isBehindPart = false;
    for (int i = 0; i < end; ++i) {
        if (IsLiteral(i)) {
            if (!hasPart)
                return false;
            continue;
        }
        if (i == 0 || IsLiteral(i - 1))
            hasPart = isBehindPart = false;
        const bool isEmpty = shown[i] == fPrompt;
        if (isBehindPart && !isEmpty)
            return false;
        isBehindPart = hasPart && isEmpty;
        hasPart |= !isEmpty;
    }
    return hasPart;
}

Letters Mask::AlignNumber(Letters shown) const {
    const int end = GetWholeEnd();
    if (end <= 0)
        return shown;
    shown = CloseUp(shown, end);
    bool isBeforeDigit = false;
    for (int i = GetLength() - 1; i > end; --i) {
        if (isBeforeDigit && shown[i] == fPrompt && Fits(i, '0'))
            shown.SetCharacter(i, '0');
        isBeforeDigit |= !IsLiteral(i) && shown[i] != fPrompt;
    }
    return shown;
}

bool Mask::IsThousands(char32_t typed) const {
    return std::ranges::any_of(
        fPlaces, [=](const Place& each) { return each.kind == ',' && each.shown == typed; });
}

unsigned long Mask::FindHalfGroup(const Letters& number) const {
    constexpr unsigned long kGroup = 3;
    unsigned long separator = VString::kNotFound;
    for (unsigned long i = 0; i <= number.GetLength(); ++i) {
        if (i < number.GetLength() && !IsThousands(number[i]))
            continue;
        if (separator != VString::kNotFound && i - separator != kGroup + 1)
            return separator;
        separator = i;
    }
    return VString::kNotFound;
}

Letters Mask::AlignTypedNumber(const Letters& shown) const {
    const int point = GetPoint(), end = GetWholeEnd();
    if (end <= 0 || shown.Substring(end) != GetEmpty().Substring(end))
        return AlignNumber(shown);
    Letters number = "";
    const bool isAligned = shown[end - 1] != fPrompt;
    for (int i = 0; i < end; ++i) {
        const bool isBeforeNumber =
            number.GetEmpty() && IsLiteral(i) && (isAligned || shown[i + 1] == fPrompt);
        if (shown[i] != fPrompt && !isBeforeNumber)
            number += shown[i];
    }
    const unsigned long half = FindHalfGroup(number);
    if (half == VString::kNotFound)
        return AlignNumber(shown);
    if (point < 0)
        return shown;
    number.SetCharacter(half, fPlaces[point].shown);
    return AlignNumber(Fill(GetEmpty(), VRange(0, GetLength()), number).shown);
}

Letters Mask::DropLeadingThousands(Letters shown) const {
    for (int i = 0; i < GetLength() && (IsLiteral(i) || shown[i] == fPrompt); ++i)
        if (fPlaces[i].kind == ',')
            shown.SetCharacter(i, fPrompt);
    return shown;
}

// Also a separator as the mask names it, unless that stands for another one here.
bool Mask::IsLiteral(int place, char32_t typed) const {
    const auto shows = [&](const Place& each) { return each.isLiteral && each.shown == typed; };
    return IsLiteral(place) && (shows(fPlaces[place]) || (fPlaces[place].kind == typed &&
                                                          std::ranges::none_of(fPlaces, shows)));
}

// The next one of its kind, unless others end the part before. Those of thousands don't.
std::optional<int> Mask::FindLiteral(int place, char32_t typed, int end) const {
    for (bool isEnded = false; place < end && !(isEnded && !IsLiteral(place)); ++place) {
        if (IsLiteral(place, typed))
            return place;
        isEnded |= IsLiteral(place) && fPlaces[place].kind != ',';
    }
    return std::nullopt;
}

std::optional<int> Mask::FindPlace(int place, char32_t character, int step, const VRange& places,
                                   bool acceptsLiterals) const {
    const int from = place;
    if (acceptsLiterals && IsLiteral(place, character))
        return place;
    while (place >= places.min && place < places.max && IsLiteral(place))
        place += step;
    if (place < places.min || place >= places.max)
        return std::nullopt;
    if (Fits(place, character))
        return place;
    if (!acceptsLiterals)
        return std::nullopt;
    const std::optional<int> found = FindLiteral(from, character, places.max);
    const int point = GetPoint();
    return found || point < 0 || !IsThousands(character)
               ? found
               : FindLiteral(from, fPlaces[point].shown, places.max);
}

Mask::Filling Mask::FillFrom(bool fromRight, Letters shown, const VRange& places,
                             const Letters& text) const {
    const int step = fromRight ? -1 : 1, length = static_cast<int>(text.GetLength());
    Filling filling{std::move(shown), fromRight ? places.max - 1 : places.min};
    for (int i = 0; i < length; ++i) {
        const char32_t character = text[fromRight ? length - 1 - i : i];
        const std::optional<int> place = FindPlace(filling.next, character, step, places, false);
        if (!place)
            continue;
        filling.shown.SetCharacter(*place, character);
        filling.next = *place + step;
        ++filling.filled;
    }
    return filling;
}

Mask::Filling Mask::FillParts(Letters shown, const VRange& places, const Letters& text) const {
    Filling filling{std::move(shown), places.min};
    int filled = 0;
    bool hasParts = false;
    for (unsigned long i = 0; i < text.GetLength(); ++i) {
        const std::optional<int> place = FindPlace(filling.next, text[i], 1, places, true);
        if (!place)
            continue;
        const bool isLiteral = IsLiteral(*place);
        if (isLiteral)
            filling.shown = CloseUp(filling.shown, *place);
        else
            filling.shown.SetCharacter(*place, text[i]);
        hasParts |= isLiteral;
        filled += !isLiteral;
        filling.next = *place + 1;
    }
    filling.filled = hasParts ? filled : 0;
    return filling;
}

Mask::Filling Mask::Fill(const Letters& shown, const VRange& places, const Letters& text) const {
    Filling fromRight = FillFrom(true, shown, places, text);
    if (fromRight.filled == static_cast<int>(text.GetLength()))
        return fromRight;
    Filling inParts = FillParts(shown, places, text);
    Filling fromLeft = FillFrom(false, shown, places, text);
    Filling& whole = fromLeft.filled > fromRight.filled ? fromLeft : fromRight;
    return inParts.filled && inParts.filled >= whole.filled ? inParts : whole;
}

Letters Mask::CloseUp(Letters shown, int literal) const {
    const char32_t kind = literal < GetLength() ? fPlaces[literal].kind : '.';
    const bool isNumber = kind == '.' || kind == ',' || literal == GetWholeEnd();
    int first = literal;
    while (first > 0 && (!IsLiteral(first - 1) || (isNumber && fPlaces[first - 1].kind == ',')))
        --first;
    if (first > 0 && first - 1 == GetPoint())
        return shown;  // decimals stand next to it
    Letters entered = "";
    for (int i = first; i < literal; ++i) {
        if (IsLiteral(i))
            continue;
        if (shown[i] != fPrompt)
            entered += shown[i];
        shown.SetCharacter(i, fPrompt);
    }
    return Fill(shown, VRange(first, literal), entered).shown;
}
