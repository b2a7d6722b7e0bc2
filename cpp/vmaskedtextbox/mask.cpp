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

Mask::Mask(const Letters& mask, char32_t prompt, VDateOrder order, int columnType)
    : fOrder(order), fPrompt(prompt) {
    const auto add = [&](char32_t kind, const VString& literals) {
        for (const char32_t literal : ToLetters(literals))
            fPlaces.push_back({kind, literal, true});
    };
    for (size_t i = 0; i < mask.size(); ++i) {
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
            if (++i < mask.size())
                fPlaces.push_back({0, mask[i], true});
            break;
        default: fPlaces.push_back({c, c, true});
        }
    }
    FindFields(columnType);
}

int Mask::Find(char32_t kind) const {
    return static_cast<int>(std::ranges::find(fPlaces, kind, &Place::kind) - fPlaces.begin());
}

// A number's first place may take a sign, as any character.
void Mask::FindFields(int columnType) {
    for (int i = 0; i < GetLength(); ++i) {
        if (IsLiteral(i))
            continue;
        if (i == 0 || IsLiteral(i - 1))
            fFields.push_back({Part::Text, i, i});
        fFields.back().end = i + 1;
    }
    for (Field& each : fFields)
        if (Has(':') && each.end >= Find(':'))
            each.part = Part::Time;

    const auto isYear = [&](size_t i) {
        return fFields.size() > i && fFields[i].end - fFields[i].begin == 4;
    };
    if (isYear(0) && fFields.size() > 1)
        fOrder = VDateOrder::YearMonthDay;
    else if (isYear(2) && fOrder == VDateOrder::YearMonthDay)
        fOrder = VDateOrder::MonthDayYear;

    const bool hasDigits = std::ranges::all_of(fPlaces, [&](const Place& each) {
        return each.isLiteral || each.kind == '#' || (each.kind == '*' && &each == &fPlaces[0]);
    });
    const auto points = std::ranges::count(fPlaces, U'.', &Place::kind);
    if (fFields.empty() || !hasDigits || points > 1)
        return;
    fPoint = ToLetters(Separators::GetDecimal())[0];
    fThousands = ToLetters(Separators::GetThousands())[0];
    const bool isNumber = points || Has(',') || Has('%') || IsNumeric(columnType);
    fTakesNumbers = !IsDateOrTime(columnType) && (isNumber || fFields.size() == 1);
    if (!fTakesNumbers || !isNumber) {
        SeparateDate();
        return;
    }
    fFields = {{Part::Whole, 0, Find('.')}};
    if (points)
        fFields.push_back({Part::Decimals, Find('.') + 1, GetLength()});
}

// Without literals the parts of a date are those that its order gives to so many places.
void Mask::SeparateDate() {
    const auto [part, begin, end] = fFields[0];
    if (part != Part::Text || (end - begin != 6 && end - begin != 8) || GetFields(part).size() > 1)
        return;
    const int first = fOrder == VDateOrder::YearMonthDay ? end - 4 : begin + 2;
    fFields[0].end = first;
    fFields.insert(fFields.begin() + 1, {{part, first, first + 2}, {part, first + 2, end}});
}

bool Mask::IsLiteral(int place) const {
    return place >= 0 && place < GetLength() && fPlaces[place].isLiteral;
}

std::vector<Mask::Field> Mask::GetFields(Part part) const {
    std::vector<Field> fields;
    std::ranges::copy_if(fFields, std::back_inserter(fields),
                         [=](const Field& each) { return each.part == part; });
    return fields;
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
    default: return c >= ' ' && !(IsNumber() && IsPoint(c));
    }
}

// --- What is there ---

Letters Mask::GetEmpty(const VRange& places) const {
    Letters text;
    for (int i = std::max(places.min, 0); i < std::min(places.max, GetLength()); ++i)
        text += fPlaces[i].shown;
    return text;
}

Letters Mask::Fit(const VString& text) const {
    Letters shown = ToLetters(text), empty = GetEmpty();
    shown.resize(std::min(shown.size(), empty.size()));
    return shown + empty.substr(shown.size());
}

Letters Mask::GetEntered(const Letters& shown, const VRange& places, bool withEmpty) const {
    Letters text;
    for (int i = places.min; i < places.max; ++i)
        if (!IsLiteral(i) && (withEmpty || shown[i] != fPrompt))
            text += shown[i];
    return text;
}

std::optional<Letters> Mask::GetPart(const Letters& shown, const Field& field) const {
    const Letters entered = GetEntered(shown, VRange(field.begin, field.end));
    const bool isWhole = shown.substr(0, field.end).find(entered, field.begin) != shown.npos;
    return isWhole ? std::optional(entered) : std::nullopt;
}

Letters Mask::DropLiterals(Letters text) const {
    std::erase_if(text, [&](char32_t c) {
        return std::ranges::any_of(
            fPlaces, [=](const Place& each) { return each.isLiteral && each.shown == c; });
    });
    return text;
}

// A literal behind the last part stays where that would come back at another place without it.
Letters Mask::GetRead(const Letters& shown) const {
    Letters text, literals;
    bool isBehindEmpty = false;
    for (int i = 0; i < GetLength(); ++i) {
        if (IsLiteral(i)) {
            literals += shown[i];
        } else if (shown[i] == fPrompt) {
            isBehindEmpty = true;
        } else {
            if (!text.empty() || !isBehindEmpty)
                text += literals;
            else if (IsNumber() && fPlaces[i - 1].kind == '.')
                text += shown[i - 1];
            text += shown[i];
            literals.clear();
            isBehindEmpty = false;
        }
    }
    if (!isBehindEmpty)
        text += literals;
    else if (Fill(GetEmpty(), VRange(0, GetLength()), text).shown != shown)
        text += literals.substr(0, 1);
    return text;
}

// --- Putting texts in ---

// Also one that is written otherwise elsewhere, unless that stands for another literal here.
bool Mask::IsLiteral(int place, char32_t typed) const {
    const auto shows = [=](const Place& each) { return each.isLiteral && each.shown == typed; };
    if (!IsLiteral(place) || shows(fPlaces[place]))
        return IsLiteral(place);
    const auto isDateSeparator = [](char32_t c) { return c == '/' || c == '.' || c == '-'; };
    const bool isDate = isDateSeparator(typed) && isDateSeparator(fPlaces[place].shown);
    return !IsNumber() && (isDate || fPlaces[place].kind == typed) &&
           std::ranges::none_of(fPlaces, shows);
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
    return acceptsLiterals ? FindLiteral(from, character, places.max) : std::nullopt;
}

// Moves what stands before a literal up to it. Decimals stay next to the point.
Letters Mask::CloseUp(Letters shown, int literal) const {
    const auto next =
        std::ranges::find_if(fFields, [=](const Field& each) { return each.begin >= literal; });
    if (next == fFields.begin() || next[-1].part == Part::Decimals)
        return shown;
    const VRange places(next[-1].begin, std::min(next[-1].end, literal));
    const Letters entered = GetEntered(shown, places);
    shown.replace(places.min, places.max - places.min, GetEmpty(places));
    return Fill(shown, places, entered).shown;
}

Mask::Filling Mask::Type(Letters shown, const VRange& places, const Letters& text,
                         bool acceptsLiterals) const {
    Filling filling{std::move(shown), places.min};
    for (const char32_t character : text) {
        const std::optional<int> place =
            FindPlace(filling.next, character, 1, places, acceptsLiterals);
        if (!place) {
            filling.left += character;
            continue;
        }
        if (IsLiteral(*place)) {
            filling.shown = CloseUp(filling.shown, *place);
            filling.hasParts = true;
        } else {
            filling.shown[*place] = character;
            ++filling.filled;
        }
        filling.next = *place + 1;
    }
    return filling;
}

Mask::Filling Mask::FillFromRight(Letters shown, const VRange& places, const Letters& text) const {
    Filling filling{std::move(shown), places.max - 1};
    for (size_t i = text.size(); i-- > 0;) {
        const std::optional<int> place = FindPlace(filling.next, text[i], -1, places, false);
        if (!place) {
            filling.left += text[i];
            continue;
        }
        filling.shown[*place] = text[i];
        filling.next = *place - 1;
        ++filling.filled;
    }
    return filling;
}

Mask::Filling Mask::Fill(const Letters& shown, const VRange& places, const Letters& text) const {
    if (IsNumber() && std::ranges::any_of(text, [&](char32_t c) { return IsPoint(c); }))
        return FillNumber(shown, places, text);
    Filling whole = FillFromRight(shown, places, text);
    if (whole.left.empty())
        return whole;
    Filling fromLeft = Type(shown, places, text, false), inParts = Type(shown, places, text, true);
    if (fromLeft.filled > whole.filled)
        whole = std::move(fromLeft);
    return inParts.hasParts && inParts.filled >= whole.filled ? inParts : whole;
}

// --- Numbers ---

bool Mask::IsPoint(char32_t c) const {
    return c == fPoint || c == '.' || c == ',';
}

// Some have a space for it that no keyboard has.
bool Mask::IsThousands(char32_t c) const {
    constexpr char32_t kFirstOtherSpace = 0xA0;
    return c == fThousands || (c == ' ' && fThousands >= kFirstOtherSpace);
}

// A number with the separators of the mask. Without a place for the point, what has no three digits
// behind it may still get them.
Letters Mask::ReadNumber(const Letters& text, bool& isHalf) const {
    constexpr int kGroup = 3;
    const auto isSeparator = [this](char32_t c) { return IsSeparator(c); };
    Letters number;
    long before = 0;
    for (auto each = text.begin(); each != text.end(); ++each) {
        if (!isSeparator(*each)) {
            before += IsDigit(*each);
            number += *each;
            continue;
        }
        const auto end = std::find_if(each + 1, text.end(), isSeparator);
        const bool isLast = end == text.end(), isThousands = IsThousands(*each);
        const long behind = std::count_if(each + 1, end, IsDigit);
        const bool isGroup = before ? before <= kGroup && behind == kGroup : !isLast;
        const bool dividesThousands = isGroup && (isThousands || !isLast);
        const bool isOpen = !dividesThousands && isThousands && !Has('.');
        before = 0;
        if (isOpen && !behind)
            continue;
        if (IsPoint(*each) && !dividesThousands && !isOpen)
            number += fPoint;
        else if (Has(','))
            number += fThousands;
        isHalf |= isOpen && IsPoint(*each);
    }
    // Zeros at the end of the decimals need no places.
    const size_t point = number.find(fPoint);
    const size_t places = Has('.') ? GetLength() - Find('.') : 0;
    while (point != number.npos && number.size() > point + places &&
           (number.back() == '0' || number.size() == point + 1))
        number.pop_back();
    return number;
}

bool Mask::MeansNumber(const Letters& text) const {
    bool isHalf = false;
    return IsNumber() ||
           (fTakesNumbers && std::ranges::count(ReadNumber(text, isHalf), fPoint) < 2);
}

// Digits alone go on behind the point.
Mask::Filling Mask::TypeNumber(const Letters& shown, VRange places, const Letters& text) const {
    bool isHalf = false;
    const Letters number = ReadNumber(text, isHalf);
    const bool isWhole = number.find(fPoint) == number.npos &&
                         std::ranges::any_of(text, [this](char32_t c) { return IsSeparator(c); });
    const int end = fFields[0].end;
    if (isWhole && places.min < end)
        places.max = std::min(places.max, end);
    Filling filling = Type(shown, places, number, true);
    filling.isHalf = isHalf || (isWhole && !filling.left.empty());
    return filling;
}

Mask::Filling Mask::FillNumber(const Letters& shown, VRange places, const Letters& text) const {
    bool isHalf = false;
    const Letters number = ReadNumber(text, isHalf);
    if (!IsNumber())
        return Fill(shown, places, number);
    if (number.find(fPoint) == number.npos && places.min < fFields[0].end)
        places.max = std::min(places.max, fFields[0].end);
    Filling filling = Type(shown, places, number, true);
    filling.shown = Align(filling.shown);
    return filling;
}

Letters Mask::Align(Letters shown, bool fillsDecimals) const {
    if (!IsNumber())
        return shown;
    const int end = fFields[0].end;
    shown = CloseUp(shown, end);
    for (int i = GetLength() - 1; i > end; --i) {
        if (fillsDecimals && Fits(i, '0') && shown[i] == fPrompt)
            shown[i] = '0';
        fillsDecimals |= !IsLiteral(i) && shown[i] != fPrompt;
    }
    return shown;
}
