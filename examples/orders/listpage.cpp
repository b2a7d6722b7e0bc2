#include "listpage.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "vfont.h"
#include "wingdi.h"
#include "winuser.h"

namespace {

const VColor kInk(45, 50, 60);
const VColor kFaded(125, 130, 140);
const VColor kStripe(244, 246, 249);
const VColor kAccent(32, 84, 147);

constexpr double kHeading = 24;
constexpr double kRow = 15;
constexpr double kFoot = 20;

}  // namespace

int ListPage::GetRowCount(const VRect& area) {
    return std::max(static_cast<int>((area.height - kHeading - kRow - kFoot) / kRow), 1);
}

void ListPage::Draw(const Table& list, int first, const VString& company, const VString& place) {
    fCanvas.SetBackMode(TRANSPARENT);
    fCanvas.SetFont(VFont("11.Arial.Bold", &fCanvas));
    fCanvas.SetTextColor(kAccent);
    Write(0, 0, company);
    Fill(0, 17, fArea.width, 18, kAccent);

    fCanvas.SetFont(VFont("8.Arial", &fCanvas));
    fCanvas.SetTextColor(kFaded);
    Write(fArea.width, 4, list.Title, TA_RIGHT);
    Write(fArea.width, fArea.height - 10, place, TA_RIGHT);
    std::vector<VString> titles;
    for (const Table::Column& column : list.Columns)
        titles.push_back(column.Title);
    DrawRow(list, kHeading, titles);
    fCanvas.SetTextColor(kInk);
    const int end = std::min(first + GetRowCount(fArea), list.RowCount);
    for (int row = first; row < end; ++row) {
        const double top = kHeading + (row - first + 1) * kRow;
        if ((row - first) % 2 == 0)
            Fill(0, top, fArea.width, top + kRow, kStripe);
        DrawRow(list, top, list.ReadRow(row));
    }
}

// As on the screen, the widest column has the room that the others leave.
void ListPage::DrawRow(const Table& list, double top, const std::vector<VString>& texts) {
    constexpr double kGap = 4, kLeast = 60;
    constexpr double kPoint = 72.0 / 96;  // a pixel of the screen
    std::vector<double> widths;
    for (const Table::Column& column : list.Columns)
        widths.push_back(column.Width * kPoint);
    const auto widest = std::ranges::max_element(widths);
    const double others = std::accumulate(widths.begin(), widths.end(), -*widest);
    *widest = std::max(fArea.width - others, kLeast);

    double left = 0;
    for (size_t i = 0; i < list.Columns.size(); ++i) {
        const double right = left + widths[i];
        fCanvas.DrawText(GetArea(left + kGap, top, right - kGap, top + kRow),
                         texts[i].GetAnsiText(), -1,
                         (list.Columns[i].IsRight ? DT_RIGHT : DT_LEFT) | DT_SINGLELINE |
                             DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
        left = right;
    }
}
