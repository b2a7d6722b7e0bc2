#include "odbc/copiedresult.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace platform::odbc {
namespace {

constexpr size_t kPageSize = 64 * 1024;

// What the values of a column have in common. SQLite's numbers of types grow with what they hold.
struct Range {
    void Add(const Value& value) {
        if (value.type == Value::kNull)
            return;
        type = type == Value::kNull ? value.type : std::max(type, value.type);
        size_t size = value.bytes.size();
        if (value.type == Value::kInteger)
            size = value.integer == static_cast<SDWORD>(value.integer) ? 4 : 8;
        longest = std::max(longest, static_cast<UDWORD>(size));
    }

    size_t column;
    Value::Type type = Value::kNull;
    UDWORD longest = 1;
};

}  // namespace

bool CopiedResult::Copy(Connection& connection, const Query& query, std::vector<Column>& columns,
                        uint32_t mostRows, Diagnostics& diagnostics) {
    std::vector<Range> ranges;
    for (size_t i = 0; i < columns.size(); ++i)
        if (!columns[i].HasType())
            ranges.push_back({i});

    Run run(query);
    while ((!mostRows || fCount < mostRows) && run.Next()) {
        fPage.Add(query.Get());
        for (Range& range : ranges)
            range.Add(fPage.Get(fPage.GetCount() - 1, range.column));
        ++fCount;
        if (fPage.GetSize() > kPageSize && !StorePage(diagnostics))
            return false;
    }
    if (run.HasFailed())
        return connection.Fail(diagnostics);
    for (const Range& range : ranges)
        columns[range.column].SetType(range.type, range.longest);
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
    if (std::fseek(fFile.get(), page->offset, SEEK_SET) != 0 || !fPage.Load(fFile.get()))
        return diagnostics.Fail("S1000", "The result's temporary file can't be read.");
    return true;
}

}  // namespace platform::odbc
