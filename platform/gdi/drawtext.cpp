// Text within a rectangle: its lines, tabs and ellipses, and the character that '&' marks.
#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "gdi/text.h"
#include "winuser.h"

using namespace platform;

namespace {

using Text = std::u16string_view;

constexpr Text kDots = u"...";
constexpr int kUsualTab = 8;  // average characters
constexpr UINT kTabDistance = 0xFF00;

// Calls visit(part, x) for the parts of a line between its tabs, and returns where it ends.
template <class Visit>
int WalkTabs(const DeviceContext& context, Text line, int tabWidth, Visit visit) {
    for (int x = 0;;) {
        size_t tab = line.find(u'\t');
        Text part = line.substr(0, tab);
        visit(part, x);
        x += TextLine(context, part).GetLogicalWidth();
        if (tab == Text::npos)
            return x;
        x = (x / tabWidth + 1) * tabWidth;
        line.remove_prefix(tab + 1);
    }
}

// Languages without spaces break their lines anywhere.
bool IsIdeograph(char16_t c) {
    return c >= 0x2E80 && c < 0xD800;
}

bool EndsLine(char16_t c) {
    return c == u'\r' || c == u'\n';
}

// The place behind the next word, up to which a line may reach; the same place where the line ends.
size_t EndOfWord(Text text, size_t from) {
    size_t end = from;
    while (end < text.size() && text[end] == u' ')
        ++end;
    if (end < text.size() && IsIdeograph(text[end]))
        return end + 1;
    while (end < text.size() && text[end] != u' ' && !EndsLine(text[end]) &&
           !IsIdeograph(text[end]))
        ++end;
    return end;
}

// A text to be drawn into a rectangle, as its format asks.
class TextBox {
public:
    // Tab stops are so many characters apart.
    TextBox(DeviceContext& context, Text text, UINT format, int tab);

    // Draws the text, or with DT_CALCRECT makes the rectangle as large as it needs. Returns how far
    // the text reaches down from the rectangle's top.
    int Draw(RECT& box);

private:
    bool Has(UINT flags) const { return (fFormat & flags) == flags; }
    void RemoveMarks();
    Text FitWords(Text text, int width) const;
    Text TakeLine(Text& rest, int width) const;
    Text Shorten(Text line, int width);
    void DrawLine(Text line, int width, const RECT& box, int y);
    void DrawMark(Text part, POINT start, const RECT& box);

    int WidthOf(Text line) const {
        return WalkTabs(fContext, line, fTabWidth, [](Text, int) {});
    }

    DeviceContext& fContext;
    const UINT fFormat;
    std::u16string fText;
    size_t fMarked = Text::npos;  // the character that is underlined
    std::u16string fShortened;
    int fTabWidth;
    int fLineHeight;  // below zero where coordinates grow upwards
};

TextBox::TextBox(DeviceContext& context, Text text, UINT format, int tab)
    : fContext(context), fFormat(format), fText(text) {
    const StrikeMeasures& measures = TextLine(context, {}).GetMeasures();
    Transform toLogical = context.state.mapping.ToDevice().Inverted();
    int height = measures.ascent + measures.descent;
    if (Has(DT_EXTERNALLEADING))
        height += measures.externalLeading;
    fLineHeight = static_cast<int>(std::lround(height * toLogical.scaleY));

    fTabWidth = std::max(
        static_cast<int>(std::lround(tab * measures.averageWidth * std::abs(toLogical.scaleX))), 1);
    if (!Has(DT_EXPANDTABS))
        std::replace(fText.begin(), fText.end(), u'\t', u' ');
    if (!Has(DT_NOPREFIX))
        RemoveMarks();
}

// "&&" is an ampersand; of several marks the last one counts.
void TextBox::RemoveMarks() {
    size_t kept = 0;
    for (size_t i = 0; i < fText.size(); ++i) {
        if (fText[i] == u'&' && i + 1 < fText.size() && fText[++i] != u'&')
            fMarked = kept;
        fText[kept++] = fText[i];
    }
    fText.resize(kept);
}

// The start of a text, up to the last word that fits, but with one word at least.
Text TextBox::FitWords(Text text, int width) const {
    std::vector<size_t> ends;
    auto fits = [&](size_t end) { return WidthOf(text.substr(0, end)) <= width; };
    for (size_t from = 0, end = EndOfWord(text, 0); end > from; end = EndOfWord(text, from)) {
        ends.push_back(from = end);
        // Measured ever more seldom, since that takes longer the longer the line is.
        if (std::has_single_bit(ends.size()) && !fits(end))
            break;
    }
    if (ends.empty())
        return {};
    const auto after = std::partition_point(ends.begin() + 1, ends.end(), fits);
    return text.substr(0, after[-1]);
}

// The next line, without the line break or the spaces at its end.
Text TextBox::TakeLine(Text& rest, int width) const {
    if (Has(DT_SINGLELINE))
        return std::exchange(rest, {});
    const Text line =
        Has(DT_WORDBREAK) ? FitWords(rest, width) : rest.substr(0, rest.find_first_of(u"\r\n"));
    rest.remove_prefix(line.size());
    if (Has(DT_WORDBREAK))
        rest.remove_prefix(std::min(rest.find_first_not_of(u' '), rest.size()));
    if (!rest.empty() && EndsLine(rest.front()))
        rest.remove_prefix(rest.starts_with(u"\r\n") ? 2 : 1);
    return line;
}

// As much of a line as fits, and dots for what is left out: in the middle for paths, whose last
// part tells most.
Text TextBox::Shorten(Text line, int width) {
    if (!(fFormat & (DT_END_ELLIPSIS | DT_WORD_ELLIPSIS | DT_PATH_ELLIPSIS)) ||
        WidthOf(line) <= width)
        return line;
    Text tail;
    if (Has(DT_PATH_ELLIPSIS))
        tail = line.substr(std::min(line.find_last_of(u"\\/"), line.size()));
    Text head = line.substr(0, line.size() - tail.size());
    auto fits = [&](size_t length) {
        fShortened = head.substr(0, length);
        if (length && fShortened.back() >> 10 == 0xD800 >> 10)
            fShortened.pop_back();  // half a character
        fShortened += kDots;
        fShortened += tail;
        return WidthOf(fShortened) <= width;
    };
    size_t fitting = 0;
    for (size_t step = std::bit_floor(head.size()); step; step /= 2)
        if (fitting + step <= head.size() && fits(fitting + step))
            fitting += step;
    fits(fitting);
    return fShortened;
}

int TextBox::Draw(RECT& box) {
    int y = box.top;
    int room = box.bottom - box.top - fLineHeight;
    if (Has(DT_SINGLELINE) && !Has(DT_CALCRECT))
        y += Has(DT_BOTTOM) ? room : Has(DT_VCENTER) ? room / 2 : 0;
    int widest = 0;
    Text rest = fText;
    do {
        Text line = Shorten(TakeLine(rest, box.right - box.left), box.right - box.left);
        int width = WidthOf(line);
        widest = std::max(widest, width);
        if (!Has(DT_CALCRECT))
            DrawLine(line, width, box, y);
        y += fLineHeight;
    } while (!rest.empty());

    int height = std::abs(y - box.top);
    if (Has(DT_CALCRECT)) {
        box.right = box.left + widest;
        box.bottom = y;
    }
    return height;
}

void TextBox::DrawLine(Text line, int width, const RECT& box, int y) {
    int x = box.left;
    if (Has(DT_CENTER))
        x = (box.left + box.right - width) / 2;
    else if (Has(DT_RIGHT))
        x = box.right - width;
    UINT options = Has(DT_NOCLIP) ? 0 : ETO_CLIPPED;
    WalkTabs(fContext, line, fTabWidth, [&](Text part, int offset) {
        fContext.Do(call::Text{{x + offset, y}, options, box, part, {}});
        if (line.data() != fShortened.data())
            DrawMark(part, {x + offset, y}, box);
    });
}

void TextBox::DrawMark(Text part, POINT start, const RECT& box) {
    size_t index = fMarked - (part.data() - fText.data());
    if (fMarked == Text::npos || index >= part.size())
        return;
    TextLine before(fContext, part.substr(0, index));
    TextLine marked(fContext, part.substr(index, 1));
    const StrikeMeasures& measures = marked.GetMeasures();
    RECT line;
    line.left = start.x + before.GetLogicalWidth();
    line.right = line.left + marked.GetLogicalWidth();
    line.top = start.y + marked.ToLogicalHeight(measures.ascent - measures.underline);
    line.bottom = line.top + marked.ToLogicalHeight(measures.underlineThickness);
    if (!Has(DT_NOCLIP))
        line = Intersection(line, box);
    Ref<Brush> brush = new Brush({BS_SOLID, fContext.state.textColor, 0});
    fContext.Do(call::Fill{line, brush.Get(), kPaintPattern});
}

}  // namespace

int DrawTextEx(HDC dc, const char* text, int length, RECT* rectangle, UINT format,
               DRAWTEXTPARAMS* parameters) {
    if (!text || !rectangle ||
        (parameters && (parameters->iLeftMargin || parameters->iRightMargin)))
        return Fail(ERROR_INVALID_PARAMETER);
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    if (!context)
        return 0;
    int tab = kUsualTab;
    if (format & DT_TABSTOP && parameters) {
        tab = parameters->iTabLength;
    } else if (format & DT_TABSTOP) {
        // The distance takes the place of the flags there.
        tab = HIBYTE(format);
        format &= ~kTabDistance;
    }
    // The alignment is that of the format alone.
    int align = context->state.textAlign;
    if (align)
        context->Do(call::Set{&ContextState::textAlign, int{TA_LEFT}});
    WideText wide(*context, text, length < 0 ? strlen(text) : length);
    int height = TextBox(*context, wide, format, tab).Draw(*rectangle);
    if (parameters)
        parameters->uiLengthDrawn = length < 0 ? strlen(text) : length;
    if (align)
        context->Do(call::Set{&ContextState::textAlign, align});
    return height;
}

int DrawText(HDC dc, const char* text, int length, RECT* rectangle, UINT format) {
    return DrawTextEx(dc, text, length, rectangle, format, nullptr);
}
