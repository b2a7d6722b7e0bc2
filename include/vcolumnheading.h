// Column headings above contents that the application shows itself. List views bring their own.
//
//     VColumnHeading headings;
//     headings.Create(this, VRect(0, 0, 400, 22));
//     headings.Add(-1, "Customer", 150);
//     headings.Add(-1, "Amount", 80, VColumnHeadingAlignment::Right);
//     headings.SetEventHandler(ClickEvent, this, &OrderForm::SortOrders);
#pragma once

#include "vcontrol.h"
#include "vstring.h"

#pragma GCC visibility push(default)

enum class VColumnHeadingItemType : int { Text, Bitmap, OwnerDrawn };
enum class VColumnHeadingAlignment : int { Left, Center, Right };

// ClickEvent, DoubleClickEvent, and ChangeEvent when the person has changed a width.
struct VColumnHeadingEventData : VEventData {
    int item = -1;   // none: beside them
    int button = 0;  // of the mouse, the left one being 0
};

// Headings are known by their index. Without such a heading getters answer -1, null, an empty text
// or the first value of their type, and setters false.
class VColumnHeading : public VControl {
    VCLASS(VColumnHeading, VControl)
public:
    // The new heading's index, or -1. A negative index adds it at the end. Bitmaps stay the
    // application's.
    int Add(int index, VColumnHeadingItemType type, HBITMAP bitmap, const VString& text, int width,
            VColumnHeadingAlignment alignment = VColumnHeadingAlignment::Left,
            void* userData = nullptr);
    int Add(int index, const VString& text, int width,
            VColumnHeadingAlignment alignment = VColumnHeadingAlignment::Left,
            void* userData = nullptr);
    int Add(int index, HBITMAP bitmap, int width,
            VColumnHeadingAlignment alignment = VColumnHeadingAlignment::Left,
            void* userData = nullptr);
    bool Delete(int index);
    int GetCount() const;

    // The heading at a point of the client area, or -1, and what lies there: HHT_ flags.
    int Retrieve(const VPoint& point, long* flags = nullptr) const;

    VString GetText(int index) const;  // no more than 256 characters
    bool SetText(int index, const VString& text);
    int GetColumnWidth(int index) const;
    bool SetColumnWidth(int index, int width);
    VColumnHeadingAlignment GetAlignment(int index) const;
    bool SetAlignment(int index, VColumnHeadingAlignment alignment);
    VColumnHeadingItemType GetType(int index) const;
    bool SetType(int index, VColumnHeadingItemType type);
    HBITMAP GetBitmapHandle(int index) const;
    bool SetBitmapHandle(int index, HBITMAP bitmap);
    void* GetUserData(int index) const;
    bool SetUserData(int index, void* data);

    // --- The control itself ---

    VStyle GetDefaultStyle() const override;
    VString GetText() const override;
    bool SetText(const VString& text) override;
    void* GetUserData() const override;
    bool SetUserData(void* data) override;
    const char* InitializeClass() override;
    bool ProcessNotify(unsigned int id, VNotify code, unsigned long lParam, long& result) override;
};

#pragma GCC visibility pop
