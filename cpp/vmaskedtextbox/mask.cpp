#include "mask.h"

#include <algorithm>

#include "separators.h"
#include "sqlext.h"

constexpr const char32_t* kDigits = U"0123456789";
constexpr const char32_t* kGreaterDigits = kDigits + 1;
constexpr char32_t kMinus = U'−';  // of printed texts, which keyboards rarely have

bool IsNumeric(int columnType) {
    return (columnType >= SQL_NUMERIC && columnType <= SQL_DOUBLE) || columnType == SQL_BIGINT ||
           columnType == SQL_TINYINT;
}

bool IsDateOrTime(int columnType) {
    return columnType >= SQL_DATE && columnType <= SQL_TIMESTAMP;
}

// --- Reading ---

Mask::Mask(const Letters& mask, char32_t prompt, VDateOrder order, bool enforcesOrder,
           int columnType)
    : fOrder(order), fEnforcesOrder(enforcesOrder), fColumnType(columnType), fPrompt(prompt) {
    const auto add = [this](char32_t kind, const Letters& shown) {
        fKinds.append(shown.size(), kind);
        fEmpty += shown;
    };
    for (size_t i = 0; i < mask.size(); ++i) {
        const char32_t c = mask[i];
        switch (c) {
        case '#':
        case '*':
        case '?':
        case 'L':
        case 'M':
        case 'U': add(c, Letters(1, prompt)); break;
        case ',': add(c, ToLetters(Separators::GetThousands())); break;
        case '.': add(c, ToLetters(Separators::GetDecimal())); break;
        case '/': add(c, ToLetters(Separators::GetDate())); break;
        case ':': add(c, ToLetters(Separators::GetTime())); break;
        case '\\': add(0, mask.substr(++i, 1)); break;
        default: add(c, Letters(1, c));
        }
    }
    FindFields();
    if (!fTakesNumbers)
        return;
    fPoint = ToLetters(Separators::GetDecimal())[0];
    fThousands = ToLetters(Separators::GetThousands())[0];
    fSeparators = {fPoint, fThousands, '.', ','};
    if (constexpr char32_t kNoBreakSpace = 0xA0; fThousands >= kNoBreakSpace)
        fSeparators += ' ';  // which keyboards have
    if (IsNumber() && !Has(':'))
        fSeparators += U":;";  // as Swedes write the point, and beside it on keyboards
}

bool Mask::HasValues() const {
    return IsDateOrTime(fColumnType) || (IsNumeric(fColumnType) && IsNumber());
}

// A number's first place may take a sign, as any character.
bool Mask::TakesLetters() const {
    return fFields.empty() || fKinds.find('*', 1) != fKinds.npos ||
           fKinds.find_first_of(U"?LMU") != fKinds.npos;
}

bool Mask::IsLiteral(int place) const {
    constexpr std::u32string_view kPlaces = U"#*?LMU";
    return place >= 0 && place < GetLength() && kPlaces.find(fKinds[place]) == kPlaces.npos;
}

// Digits alone are a number for some columns only.
void Mask::FindFields() {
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

    // What is longer than a date is whatever the column makes of it.
    constexpr int kDateLength = 10;
    if (fColumnType == SQL_TIMESTAMP && fFields.size() == 1 &&
        fFields[0].end - fFields[0].begin > kDateLength)
        fColumnType = SQL_CHAR;

    const auto points = std::ranges::count(fKinds, U'.');
    const bool hasSeparators = points || Has(',') || Has('%');
    fTakesNumbers = !TakesLetters() && points < 2 && !IsDateOrTime(fColumnType);
    if (!fTakesNumbers || (!hasSeparators && !IsNumeric(fColumnType))) {
        SeparateDate();
        return;
    }
    fFields = {{Part::Whole, 0, Find('.')}};
    if (points)
        fFields.push_back({Part::Decimals, Find('.') + 1, GetLength()});
}

// Four places are those of a year, in any order. Without literals the parts of a date are those
// that its order gives to so many places.
void Mask::SeparateDate() {
    const auto count = [this](size_t i) {
        return i < fFields.size() ? fFields[i].end - fFields[i].begin : 0;
    };
    if (count(0) == 4 && fFields.size() > 1)
        fOrder = VDateOrder::YearMonthDay;
    else if (count(2) == 4 && fOrder == VDateOrder::YearMonthDay)
        fOrder = VDateOrder::MonthDayYear;
    const bool isAlone = count(0) && fFields[0].part == Part::Text &&
                         (fFields.size() == 1 || fFields[1].part == Part::Time);
    if (!isAlone || fKinds[fFields[0].begin] != '#' || (count(0) != 6 && count(0) != 8))
        return;
    const auto [part, begin, end] = fFields[0];
    const int first = fOrder == VDateOrder::YearMonthDay ? end - 4 : begin + 2;
    fFields[0].end = first;
    fFields.insert(fFields.begin() + 1, {{part, first, first + 2}, {part, first + 2, end}});
}

// --- What a field shows ---

Letters Mask::Fit(const VString& text) const {
    const Letters shown = ToLetters(text).substr(0, fEmpty.size());
    return shown + fEmpty.substr(shown.size());
}

Letters Mask::Clear(Letters shown, const VRange& places) const {
    for (int i = std::max(places.min, 0); i < std::min(places.max, GetLength()); ++i)
        shown[i] = fEmpty[i];
    return shown;
}

Letters Mask::GetEntered(const Letters& shown, bool withEmpty) const {
    Letters text;
    for (int i = 0; i < GetLength(); ++i)
        if (!IsLiteral(i) && (withEmpty || shown[i] != fPrompt))
            text += shown[i];
    return text;
}

// A literal behind the last part stays where that would come back at another place without it.
Letters Mask::GetRead(const Letters& shown) const {
    Letters text, literals;
    bool isBehindEmpty = false;
    bool isBehindPart = false;  // of which nothing was entered
    for (int i = 0; i < GetLength(); ++i) {
        if (IsLiteral(i)) {
            literals += shown[i];
            isBehindPart |= isBehindEmpty;
        } else if (shown[i] == fPrompt) {
            isBehindEmpty = true;
        } else {
            const bool isBehindSign = IsNumber() && text.size() == 1 && !IsDigit(text[0]);
            if ((!text.empty() && !isBehindSign) || !(IsNumber() ? isBehindEmpty : isBehindPart))
                text += literals;
            else if (IsNumber() && fKinds[i - 1] == '.')
                text += shown[i - 1];
            text += shown[i];
            literals.clear();
            isBehindEmpty = false;
        }
    }
    if (!isBehindEmpty)
        text += literals;
    else if (Fill(fEmpty, VRange(0, GetLength()), text).shown != shown)
        text += literals.substr(0, 1);
    return text;
}

Letters Mask::GetStored(const Letters& shown) const {
    const Letters entered = GetEntered(shown);
    if (IsNumber() && !entered.empty())
        return GetEntered(Align(shown, true));
    const bool isSame = Fill(fEmpty, VRange(0, GetLength()), entered).shown == shown;
    return isSame ? entered : GetRead(shown);
}

Letters Mask::Align(Letters shown, bool fillsDecimals) const {
    if (!IsNumber())
        return shown;
    const int end = fFields[0].end;
    shown = CloseUp(shown, end);
    fillsDecimals &= std::ranges::any_of(GetEntered(shown), IsDigit);  // a sign alone isn't 0
    for (int i = GetLength() - 1; i > end; --i) {
        if (fillsDecimals && !IsLiteral(i) && shown[i] == fPrompt)
            shown[i] = '0';
        fillsDecimals |= !IsLiteral(i) && shown[i] != fPrompt;
    }
    return shown;
}

// --- Finding places ---

bool Mask::Fits(int place, char32_t c) const {
    switch (fKinds[place]) {
    case '#': return IsDigit(c);
    case '?': return IsDigit(c) || IsLetter(c);
    case 'L': return IsSmall(c);
    case 'M': return IsLetter(c);
    case 'U': return IsCapital(c);
    default: return c >= ' ' && !(IsNumber() && fSeparators.find(c) != fSeparators.npos);
    }
}

// Also one that is written otherwise elsewhere, unless that stands for another literal here.
bool Mask::IsLiteral(int place, char32_t typed) const {
    if (!IsLiteral(place) || fEmpty[place] == typed)
        return IsLiteral(place);
    constexpr std::u32string_view kDateSeparators = U"/.-";
    const bool isDate = kDateSeparators.find(typed) != kDateSeparators.npos &&
                        kDateSeparators.find(fEmpty[place]) != kDateSeparators.npos;
    return !IsNumber() && (isDate || fKinds[place] == typed) && fEmpty.find(typed) == fEmpty.npos;
}

// The next one of its kind, unless others end the part before. Those of thousands don't.
std::optional<int> Mask::FindLiteral(int place, char32_t typed, int end) const {
    for (bool isEnded = false; place < end && !(isEnded && !IsLiteral(place)); ++place) {
        if (IsLiteral(place, typed))
            return place;
        isEnded |= IsLiteral(place) && fKinds[place] != ',';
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
    if (place < std::max(places.min, 0) || place >= std::min(places.max, GetLength()))
        return std::nullopt;
    if (Fits(place, character))
        return place;
    return acceptsLiterals ? FindLiteral(from, character, places.max) : std::nullopt;
}

// --- Putting texts in ---

// Moves what stands before a literal up to it. Decimals stay next to the point.
Letters Mask::CloseUp(Letters shown, int literal) const {
    const auto next =
        std::ranges::find_if(fFields, [=](const Field& each) { return each.begin >= literal; });
    if (next == fFields.begin() || next[-1].part == Part::Decimals)
        return shown;
    const Field before{next[-1].part, next[-1].begin, std::min(next[-1].end, literal)};
    VRange places(before.begin, before.end);
    Letters text = GetEntered(shown, before);
    shown = Clear(shown, places);
    if (IsNumber() && fKinds[places.min] == '*' && !text.empty() && !IsDigit(text[0])) {
        shown[places.min++] = text[0];  // the sign stays in front
        text.erase(0, 1);
    }
    return Fill(shown, places, text).shown;
}

Mask::Filling Mask::Put(Letters shown, const VRange& places, const Letters& text, int step,
                        bool acceptsLiterals) const {
    Filling filling{std::move(shown), step > 0 ? places.min : places.max - 1};
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t character = text[step > 0 ? i : text.size() - 1 - i];
        if (fTakesNumbers && character == kMinus)
            character = '-';
        const std::optional<int> place =
            FindPlace(filling.next, character, step, places, acceptsLiterals);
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
        filling.next = *place + step;
    }
    return filling;
}

Mask::Filling Mask::Fill(const Letters& shown, const VRange& places, const Letters& text) const {
    if (IsNumber() && text.find_first_of(fSeparators) != text.npos)
        return PutNumber(shown, places.min, text, true);
    Filling whole = Put(shown, places, text, -1, false);
    if (whole.left.empty())
        return whole;
    Filling fromLeft = Put(shown, places, text, 1, false);
    Filling inParts = Put(shown, places, text, 1, true);
    if (fromLeft.filled > whole.filled)
        whole = std::move(fromLeft);
    return inParts.hasParts && inParts.filled >= whole.filled ? inParts : whole;
}

Letters Mask::PutAgain(Letters typed, const Letters& shown) const {
    const Letters before = GetEntered(typed), entered = GetEntered(shown);
    if (before.size() != entered.size() ||
        VString::Compare(ToText(before), ToText(entered), false) != 0)
        return shown;
    auto next = entered.begin();
    for (int i = 0; i < GetLength(); ++i)
        if (!IsLiteral(i) && typed[i] != fPrompt)
            typed[i] = *next++;
    return typed;
}

Mask::Filling Mask::Type(const Letters& shown, int start, const Letters& text,
                         bool acceptsLiterals) const {
    const VRange all(0, GetLength());
    if (IsNumber())
        return PutNumber(shown, start, text, false, acceptsLiterals);
    Filling typed = Put(shown, VRange(start, all.max), text, 1, acceptsLiterals);
    typed.isOther = HasUnknownName(text) || IsCutDate(typed.left);
    const Letters date = typed.left.empty() ? Letters() : ConvertDate(text);
    return date.empty() ? typed
                        : Filling{.shown = Fill(fEmpty, all, date).shown,
                                  .next = all.max,
                                  .isConverted = true};
}

Mask::Filling Mask::Paste(const Letters& shown, int start, const Letters& text) const {
    const VRange all(0, GetLength()), places(start, all.max);
    if (const Letters date = ConvertDate(text); !date.empty())
        return Fill(fEmpty, all, date);
    if (HasUnknownName(text))
        return {.shown = shown, .isOther = true};
    if (IsNumber())
        return PutNumber(shown, start, text, true);
    const auto [whole, decimals] = ReadNumber(text);
    const bool isWhole = decimals.find_first_of(fSeparators, 1) == decimals.npos;
    if (!fTakesNumbers || fFields.size() > 1 || !isWhole) {
        Filling filling = Fill(shown, places, text);
        filling.isOther = IsCutDate(filling.left);
        return filling;
    }
    Filling filling = Fill(shown, places, whole);
    filling.isOther = decimals.find_first_of(kGreaterDigits) != decimals.npos;
    return filling;
}

// --- Numbers ---

// Three digits stand behind a separator of thousands, or two between commas, as in 1,23,456. The
// last one must be that of the person.
bool Mask::DividesThousands(const Letters& text, size_t place) const {
    constexpr size_t kGroup = 3;
    const size_t before = place - (text.substr(0, place).find_last_not_of(kDigits) + 1);
    const size_t end = std::min(text.find_first_not_of(kDigits, place + 1), text.size());
    const size_t behind = end - place - 1;
    const bool isLast = text.find_first_of(fSeparators, place + 1) == text.npos;
    if (before == 0)
        return !isLast;
    if (before <= 2 && behind == 2)
        return fThousands == ',' && text[place] == ',' && text.substr(end, 1) == U",";
    return before <= kGroup && behind == kGroup &&
           (!isLast || text[place] == fThousands || text[place] == ' ');
}

// The whole part without separators, and the rest from the point on: the first separator that can't
// be one of thousands. Dashes behind it stand for no decimals, as in 75.- and 75,--.
std::pair<Letters, Letters> Mask::ReadNumber(const Letters& text) const {
    Letters whole;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool isSeparator = fSeparators.find(text[i]) != fSeparators.npos;
        if (isSeparator && !DividesThousands(text, i)) {
            const size_t rest = std::min(text.find_first_not_of('-', i + 1), text.size());
            return {whole, fPoint + text.substr(rest)};
        }
        if (!isSeparator)
            whole += text[i];
    }
    return {whole, {}};
}

// Digits that are typed alone go on behind the point, unless that is to be typed, too. What is lost
// makes another number, but for the last decimals that are typed.
Mask::Filling Mask::PutNumber(const Letters& shown, int start, const Letters& text, bool isPasted,
                              bool needsPoint) const {
    const auto [whole, decimals] = ReadNumber(text);
    const bool hasPoint = Has('.');
    const bool isDigits = !isPasted && text.find_first_of(fSeparators) == text.npos;
    const int end = fFields[0].end;
    const bool isBehind = start > end;
    const bool goesOn = hasPoint && isDigits && (!needsPoint || isBehind || !end);
    const VRange places(start, goesOn || isBehind ? GetLength() : end);
    const Filling before = Put(shown, places, whole, 1, true);
    Filling filling = Put(before.shown, VRange(before.next, GetLength()),
                          hasPoint ? decimals : Letters(), 1, true);

    const auto has = [](const Letters& lost, const Letters& parts) {
        return lost.find_first_of(parts) != lost.npos;
    };
    const Letters lost = hasPoint ? filling.left : decimals;
    const bool isWholeLost = has(before.left, kDigits) && has(whole, kGreaterDigits);
    filling.isOther = has(before.left + lost, U"-(") || (isWholeLost && !goesOn) ||
                      ((isPasted || !hasPoint) && has(lost, kGreaterDigits)) ||
                      (isPasted && hasPoint && has(lost, {fPoint}));
    filling.filled += before.filled;
    filling.left = before.left + filling.left;
    if (isDigits)  // which are typed on from the left
        return filling;
    if (isPasted || decimals.empty())
        filling.shown = Align(filling.shown);
    if (decimals.empty())
        filling.next = end;
    return filling;
}
