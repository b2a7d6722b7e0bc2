// Column headings. A list view shares those of its header control, and knows its columns also when
// the control is gone.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "winuser.h"

namespace platform {

struct Heading {
    std::string title;
    HBITMAP bitmap = nullptr;  // not owned
    int width = 0;
    int format = 0;  // HDF_
    LPARAM data = 0;
    int subItem = 0;  // what programs note with columns of list views
};

class Headings {
public:
    int GetCount() const { return static_cast<int>(fHeadings.size()); }
    bool Has(int index) const { return index >= 0 && index < GetCount(); }
    Heading& operator[](int index) { return fHeadings[index]; }

    void Insert(int index, Heading heading);
    void Remove(int index);

    // The headings from left to right, by their numbers.
    const std::vector<int>& GetOrder() const { return fOrder; }
    void Move(int index, int place);

    int GetLeft(int index) const;
    int GetWidth() const;  // of all

    // The heading at a distance from the left, or -1.
    int Find(int x) const;

private:
    std::vector<Heading> fHeadings;
    std::vector<int> fOrder;
};

// The headings of a header control.
std::shared_ptr<Headings> GetHeadings(HWND header);

}  // namespace platform
