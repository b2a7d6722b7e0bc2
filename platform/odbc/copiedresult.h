#pragma once

#include <cstdio>
#include <functional>
#include <memory>
#include <vector>

#include "odbc/column.h"
#include "odbc/result.h"

namespace platform::odbc {

// The rows of any select, copied when it is opened, since there is no way to find them again one by
// one. What is more than a page lies in a temporary file.
class CopiedResult : public Result {
public:
    explicit CopiedResult(size_t columns) : fPage(columns) {}

    // Calls a function that adds the next row, until there is none or there are enough of them; 0
    // for all. Columns without a declared type get the one that holds their values.
    bool Copy(const std::function<bool(Rows&)>& addNext, std::vector<Column>& columns,
              uint32_t mostRows, Diagnostics& diagnostics);

    bool Count(uint32_t limit, uint32_t& count, Diagnostics& diagnostics) override;
    bool Read(uint32_t position, uint32_t least, uint32_t most, Rows& rows,
              Diagnostics& diagnostics) override;

private:
    struct CloseFile {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    struct Page {
        uint32_t first;  // row
        long offset;     // in the file
    };

    bool StorePage(Diagnostics& diagnostics);
    bool LoadPage(uint32_t position, Diagnostics& diagnostics);

    uint32_t fCount = 0;
    Rows fPage;  // the last one until the first is stored, then any
    uint32_t fFirst = 0;
    std::vector<Page> fPages;
    std::unique_ptr<std::FILE, CloseFile> fFile;
};

}  // namespace platform::odbc
