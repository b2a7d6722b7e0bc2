#include "odbc/copiedresult.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace platform::odbc {
namespace {

constexpr size_t kPageSize = 64 * 1024;

}  // namespace

bool CopiedResult::Copy(const std::function<bool(Rows&)>& addNext, std::vector<Column>& columns,
                        uint32_t mostRows, Diagnostics& diagnostics) {
    std::vector<std::pair<size_t, ValueRange>> ranges;
    for (size_t i = 0; i < columns.size(); ++i)
        if (!columns[i].HasType())
            ranges.emplace_back(i, ValueRange());

    while ((!mostRows || fCount < mostRows) && addNext(fPage)) {
        for (auto& [column, range] : ranges)
            range.Add(fPage.Get(fPage.GetCount() - 1, column));
        ++fCount;
        if (fPage.GetSize() > kPageSize && !StorePage(diagnostics))
            return false;
    }
    for (const auto& [column, range] : ranges)
        columns[column].SetType(range);
    return fPages.empty() || StorePage(diagnostics);
}

bool CopiedResult::Count(uint32_t, uint32_t& count, Diagnostics&) {
    count = fCount;
    return true;
}

bool CopiedResult::Read(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
                        Diagnostics& diagnostics) {
    rows.Clear();
    while (position < fCount && rows.GetCount() < least) {
        if (!LoadPage(position, diagnostics))
            return false;
        for (; position - fFirst < fPage.GetCount() && rows.GetCount() < most; ++position)
            rows.Add(fPage, position - fFirst);
    }
    return true;
}

bool CopiedResult::StorePage(Diagnostics& diagnostics) {
    if (!fFile)
        fFile.reset(std::tmpfile());
    long offset = fFile ? std::ftell(fFile.get()) : -1;
    if (offset < 0 || !fPage.Save(fFile.get()))
        return diagnostics.Fail("S1000",
                                std::string("The result can't be kept in a temporary file: ") +
                                    std::strerror(errno));
    fPages.push_back({fFirst, offset});
    fFirst = fCount;
    fPage.Clear();
    return true;
}

bool CopiedResult::LoadPage(uint32_t position, Diagnostics& diagnostics) {
    if (position - fFirst < fPage.GetCount())
        return true;
    auto page = std::upper_bound(fPages.begin(), fPages.end(), position,
                                 [](uint32_t row, const Page& page) { return row < page.first; }) -
                1;
    fFirst = page->first;
    if (std::fseek(fFile.get(), page->offset, SEEK_SET) == 0 && fPage.Load(fFile.get()))
        return true;
    fPage.Clear();
    return diagnostics.Fail("S1000", "The result's temporary file can't be read.");
}

}  // namespace platform::odbc
