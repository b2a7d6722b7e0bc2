// What generated forms are made with: a program that lays out forms writes two kinds of resources
// and code that calls what follows, as examples/controls/generatedpage.cpp does. Forms that are
// written by hand are shorter with a dialog's template, see vdialog.h. Tab leads through a form
// that is derived from VModelessDialog.
//
//     OrderForm::OrderForm() {
//         SetEventHandler(CreateEvent, this, &OrderForm::MakeContents);
//         Create(nullptr, VRect(50, 50, 400, 300), "Orders");
//     }
//     bool OrderForm::MakeContents(VWindow*, VEventData*) {
//         fCustomer.SetWindowID(101);
//         VSelkan::CreateControl(this, "ORDERFORM", &fCustomer, 101);
//         ...
//         const HWND order[] = {fCustomer.GetHandle(), fAmount.GetHandle()};
//         VSelkan::SetInitialControlZOrder(this, 2, order);
//         VSelkan::SetFormIcon(this, false, "ORDERS");
//         fCompany.Create("ODBC");
//         fCompany.SetDataSource("Company");
//         VSelkan::ConnectTransaction(this, &fCompany, "Company", true);
//         VSelkan::CreateQuery(this, &fOrders, "Company", "Orders");
//         fOrders.SetSQL("select * from orders");  // once it has its transaction
//         fCustomer.SetDataColumns("Customer");
//         fCustomer.SetDataSource(VSelkan::GetDataSource(this, "Orders"));
//         VSelkan::AutoOpenQuery(this, &fOrders);
//         return false;
//     }
//     OrderForm::~OrderForm() {
//         VSelkan::RemoveObject(this, &fOrders);
//         VSelkan::RemoveObject(this, &fCompany);
//     }
//
// Both resources are RCDATA. Numbers have 32 bits, flags a byte, and the lowest byte comes first.
// Records follow each other without gaps.
//
// The controls of a form. A record has
//
//     its length, and the control's ID
//     x, y, width and height in the font's dialog units
//     the window's style and extended style
//     its text, which ends with a zero
//
//     ORDERFORM RCDATA {
//         41L, 101L, 62L, 10L, 110L, 13L, 0x50810080L, 0L, "Miller's\0",
//         ...
//     }
//
// A toolbar. It begins with
//
//     three flags: whether it has the system's pictures for usual commands and those for views of
//         lists, and whether these are the large ones; and a byte that isn't read
//     width and height of pictures, and of buttons
//     the number of buttons, a number that isn't read, the number of bitmaps, and another one that
//         isn't read
//
// Then each button has
//
//     its style, the index of its picture and that of its text on the toolbar
//     seven flags: enabled, checked, pressed, indeterminate, hidden, the last of its row, and
//         whether it is on the toolbar or only offered; and a byte that isn't read
//     the lengths of its name and of its tool tip, without their zeros
//     name and tool tip, each with a zero
//
// and each bitmap
//
//     its resource's number, how many pictures there are in it, and 0; or 1 if it is an icon
#pragma once

#include <utility>
#include <vector>

#include "varray.h"
#include "vevent.h"
#include "vforward.h"
#include "vresourceid.h"
#include "vtoolbar.h"

#pragma GCC visibility push(default)

// Where nothing is said of a module, resources are the program's. The form may be null everywhere
// but in SetFormIcon.
class VSelkan {
public:
    VSelkan() = delete;

    // Creates the window of a control as a resource describes it: the first record with the ID,
    // which the control itself gets by SetWindowID. Units are those of the font, or else of the
    // parent's. False when there is no such record or window.
    static bool CreateControl(VWindow* parent, const VResourceID& layout, VWindow* control, long id,
                              const VFont* font = nullptr, HINSTANCE module = nullptr);

    // Has the person go through a form's controls in the order of a list, from the top one on.
    // Windows that aren't in it stay as they are, above all others.
    static bool SetInitialControlZOrder(VForm* form, unsigned int count, const HWND* order);

    // Old systems know one icon for all forms of a class, and show it only if the flag is set.
    static void SetFormIcon(VForm* form, bool setClassIcon, const VResourceID& icon,
                            HINSTANCE module = nullptr);

    // --- Components: transactions and queries by their names ---

    // What is made here is known by its name to the form and to the whole program. Neither owns it:
    // the form's destructor calls RemoveObject for each component.
    //
    // When something can't be done, the person is told so and asked whether to exit the program,
    // which would end at once, with all that is typed elsewhere.

    // Connects the transaction if that is wanted. It is known also when that fails.
    static void ConnectTransaction(VForm* form, VTransaction* transaction, const char* name,
                                   bool autoConnect);
    // Attaches a query to its transaction. Without that the query isn't known either.
    static void CreateQuery(VForm* form, VQuery* query, const char* transactionName,
                            const char* queryName);
    // Opens a query, and goes to its first row.
    static void AutoOpenQuery(VForm* form, VQuery* query);

    // Null when there is none. The form, then those around it, and then the program are searched.
    static VDataSource* GetDataSource(VForm* form, const char* name);
    static VObject* GetObject(VForm* form, const char* name, unsigned long classID);
    // Without an object, it is the one of that name and class.
    static void RemoveObject(VForm* form, VObject* object, const char* name = nullptr,
                             unsigned long classID = 0);
};

// An object that the program has from its start to its end. Static variables put it on a list, the
// latest first, and the program's main function goes through that:
//
//     VSelkanCreateGlobal* globals;
//     VSelkanCreateGlobal settings(MakeSettings, EndSettings, &globals);
//
//     int main() {
//         VSelkanCreateGlobal::CreateGlobals(&globals);
//         ...
//         VSelkanCreateGlobal::DestroyGlobals(&globals);
//     }
class VSelkanCreateGlobal {
public:
    // The functions are called with false and null: each keeps and finds its object by itself.
    VSelkanCreateGlobal(VObject* (*create)(bool), void (*destroy)(VObject*),
                        VSelkanCreateGlobal** list)
        : fCreate(create), fDestroy(destroy), fNext(std::exchange(*list, this)) {}
    VSelkanCreateGlobal(const VSelkanCreateGlobal&) = delete;

    static void CreateGlobals(VSelkanCreateGlobal** list);
    static void DestroyGlobals(VSelkanCreateGlobal** list);

private:
    VObject* (*const fCreate)(bool);
    void (*const fDestroy)(VObject*);
    VSelkanCreateGlobal* const fNext;
};

// What a button of a toolbar does. The last one on a list is empty.
struct VSelkanToolbarEventList {
    VEventID eventID = NullEvent;  // ClickEvent
    VEventHandler handler;         // with a VToolbarEventData
    VToolbarItemHandle button = VToolbarNoItem;
};

// Fills a toolbar from its resource, and calls the target's functions when its buttons are clicked.
// The buttons have the handles 100, 101 and so on.
//
//     VSelkanToolbarEventList clicks[] = {{ClickEvent, &OrderForm::Save, VToolbarItemHandle(100)},
//                                         {}};
//     fTools = std::make_unique<VSelkanToolbarData>(clicks, this, &fToolbar);
//     fTools->BuildToolbar("ORDERTOOLS");
class VSelkanToolbarData : public VObject {
public:
    // What the resource says.
    struct VResourceToolbar {
        struct Bitmap {
            int resource = 0;
            int count = 0;
            bool isIcon = false;
        };

        bool hasStandardImages = false;
        bool hasViewImages = false;
        bool hasLargeImages = false;
        VSize bitmapSize;
        VSize buttonSize;
        VArray<VToolbarItemInfo> buttons;
        VArray<Bitmap> bitmaps;
    };

    // Copies the list.
    VSelkanToolbarData(const VSelkanToolbarEventList* events, VObject* target, VToolbar* toolbar);
    VSelkanToolbarData(const VSelkanToolbarData&) = delete;
    ~VSelkanToolbarData() override;

    // The toolbar exists already. False when the resource is missing or too short for what it
    // counts, and then nothing was done. A bitmap that can't be loaded leaves out the ones behind
    // it; the buttons come all the same, and the answer is theirs if there are any.
    bool BuildToolbar(const VResourceID& resource, HINSTANCE module = nullptr);
    bool BuildToolbar(const VResourceToolbar& description, HINSTANCE module = nullptr);

    // That of a button by its place in the resource; -1 when there is none.
    VToolbarItemHandle GetHandle(unsigned int index) const;

    bool ToolbarEventHandler(VObject* source, VToolbarEventData* data);

private:
    bool AddBitmaps(const VResourceToolbar& description, HINSTANCE module) const;

    std::vector<VSelkanToolbarEventList> fEvents;
    VObject* const fTarget;
    VLink<VToolbar> fToolbar;
    VArray<VToolbarItemInfo> fButtons;
};

#pragma GCC visibility pop
