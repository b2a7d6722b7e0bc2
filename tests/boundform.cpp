// A form with all kinds of bound controls on one query, used as people use it.

#include <algorithm>
#include <gtest/gtest.h>
#include <map>
#include <optional>
#include <random>

#include "commctrl.h"
#include "events.h"
#include "testing.h"
#include "vcheckbox.h"
#include "vcolor.h"
#include "vcombobox.h"
#include "vdatanavigator.h"
#include "vdialog.h"
#include "vform.h"
#include "vgrid.h"
#include "vlistbox.h"
#include "vlistview.h"
#include "vmaskedtextbox.h"
#include "vodbc.h"
#include "vtextbox.h"
#include "windows.h"

namespace {

void Click(const VWindow& window, int x, int y) {
    POINT place{x, y};
    ::ClientToScreen(window.GetHandle(), &place);
    testing_platform::Click(place);
    HandleMessages();
}

struct Row {
    std::string name, amount, paid, customer;
    auto operator<=>(const Row&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Row& row) {
    return out << row.name << "|" << row.amount << "|" << row.paid << "|" << row.customer;
}

class BoundForm : public VODBCTest, public testing::WithParamInterface<unsigned> {
protected:
    BoundForm() {
        outsider.Run("create table c (id integer primary key, name varchar(40));"
                     "insert into c values (1, 'Ann'), (2, 'Bob'), (3, 'Cid');"
                     "create table o (id integer primary key, name varchar(40), amount integer,"
                     "                paid integer, customer integer);"
                     "with n(i) as (values (1) union all select i + 1 from n where i < 9)"
                     "insert into o select i, 'name' || i, i * 10, i % 2, i % 3 + 1 from n");
        table = ReadTable();
        customers.SetSQL("select * from c");
        orders.SetSQL(Pick(2) ? "select * from o" : "select * from o order by id");
        orders.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        orders.SetAutoRefresh(Pick(2));

        // Whatever comes first.
        void (BoundForm::*steps[])() = {&BoundForm::OpenQuery, &BoundForm::OpenForm,
                                        &BoundForm::BindFields};
        std::ranges::shuffle(steps, random);
        for (const auto step : steps)
            (this->*step)();
        EXPECT_TRUE(view.SetDataTrackRow(true));  // which has to be there
        Bind(view, "id name amount");
        HandleMessages();
        Look();
    }

    void OpenQuery() {
        EXPECT_TRUE(orders.Open()) << TellErrors(orders);
        orders.MoveFirst();
    }

    void OpenForm() {
        EXPECT_TRUE(form.Create(nullptr, VRect(50, 50, 700, 450), "orders"));
        id.Create(&form, VRect(10, 10, 60, 21));
        name.Create(&form, VRect(80, 10, 100, 21));
        amount.Create(&form, VRect(190, 10, 80, 21));
        paid.Create(&form, VRect(280, 10, 60, 18));
        customer.Create(&form, VRect(350, 10, 120, 120), "", WS_CHILD | WS_VISIBLE | CBS_DROPDOWN,
                        0);
        list.Create(&form, VRect(10, 80, 150, 300));
        view.Create(&form, VRect(180, 80, 400, 300), "",
                    view.GetDefaultStyle() | LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS, 0);
        navigator.Create(&form, VRect(10, 45, 300, 24));
    }

    void BindFields() {
        Bind(id, "id");
        Bind(name, "name");
        Bind(amount, "amount");
        Bind(paid, "paid");
        Bind(customer, "customer");
        customer.SetDataLookupColumns("id name");
        customer.SetDataLookupSource(&customers);
        EXPECT_TRUE(list.SetDataTrackRow(true));
        Bind(list, "name");
        navigator.SetDataSource(&orders);
    }

    int Pick(int count) { return static_cast<int>(random() % count); }

    template <class Control>
    void Bind(Control& control, const char* columns) {
        control.SetDataColumns(columns);
        EXPECT_TRUE(control.SetDataSource(&orders));
    }

    std::map<int, Row> ReadTable() {
        std::map<int, Row> rows;
        for (std::string row : Split(outsider.Run("select * from o"))) {
            std::string fields[5];
            for (auto& field : fields) {
                field = row.substr(0, row.find('|'));
                row.erase(0, field.size() + 1);
                if (field == "null")
                    field.clear();
            }
            rows[std::stoi(fields[0])] = {fields[1], fields[2], fields[3], fields[4]};
        }
        return rows;
    }

    // --- What the form shows ---

    static std::string TextOf(const VWindow& window) { return window.GetText().GetAnsiText(); }
    Row GetShown() const {
        const VString chosen = customer.GetDataLookupValue(customer.GetSelected()).GetCHAR();
        // A new row has no value there until the box is clicked.
        return {TextOf(name), TextOf(amount), paid.GetChecked() ? "1" : wanted.paid.substr(0, 1),
                customer.GetSelected() < 0 ? TextOf(customer) : chosen.GetAnsiText()};
    }
    static std::string ItemOf(const VListBox& box, int index) {
        return box.GetText(index).GetAnsiText();
    }

    // Nothing is being edited any more.
    void Look() {
        isAdding = isChanged = false;
        current = std::atoi(TextOf(id).c_str());
        wanted = shown = table.contains(current) ? table[current] : Row();
    }

    void Check() {
        EXPECT_EQ(ReadTable(), table);
        EXPECT_EQ(outsider.Run("select count(*) from o where typeof(amount) = 'text'"), "0");
        EXPECT_EQ(GetShown(), wanted);
        std::vector<std::string> names, seen, inView;
        int selected = -1;
        for (const auto& [number, row] : table) {
            if (number == current && !isAdding)
                selected = static_cast<int>(names.size());
            names.push_back(row.name);
            if (number == current && isAdding) {
                selected = static_cast<int>(names.size());
                names.push_back(shown.name);
            }
        }
        for (int i = 0; i < list.GetCount(); ++i)
            seen.push_back(ItemOf(list, i));
        for (int i = 0; i < view.GetCount(); ++i)
            inView.push_back(view.GetText(i, 1).GetAnsiText());
        EXPECT_EQ(seen, names);
        EXPECT_EQ(inView, names);
        EXPECT_EQ(list.GetSelected(), selected);
        EXPECT_EQ(view.Retrieve(-1, LVNI_SELECTED), selected);
    }

    // --- What has to become of an edit that is left; false when it has to stay ---

    bool Store() {
        if (!isChanged && !isAdding)
            return true;
        if (isChanged && wanted.amount == "abc") {
            shown.paid = wanted.paid;  // the row keeps it, and it isn't null any more
            return false;
        }
        if (isAdding && isChanged)
            table[table.rbegin()->first + 1] = wanted;
        else if (isChanged)
            table[current] = wanted;
        return true;
    }

    // --- What the person does ---

    void Write(VWindow& field, const std::string& text) {
        isChanged |= !text.empty() || field.GetTextLength();
        field.SetFocus();
        testing_platform::PressKeys({VK_CONTROL, 'A'});
        testing_platform::PressKeys({VK_DELETE});
        testing_platform::Type(text);
        HandleMessages();
    }

    std::string Type() {
        if (!current && !isAdding)
            return "";
        const int way = Pick(4);
        const std::string number = std::to_string(++texts);
        if (way == 0) {
            Write(name, wanted.name = "text" + number);
        } else if (way == 1) {
            constexpr const char* kAmounts[] = {"", "abc"};
            Write(amount, wanted.amount = Pick(4) ? number : kAmounts[Pick(2)]);
        } else if (way == 2) {
            Click(paid, 5, 9);
            wanted.paid = wanted.paid != "1" ? "1" : shown.paid.empty() ? "" : "0";
            isChanged = true;
        } else {
            const int chosen = Pick(3);
            constexpr const char* kNames[] = {"Ann", "Bob", "Cid"};
            Write(customer, kNames[chosen]);
            wanted.customer = std::to_string(chosen + 1);
            customer.SetSelected(customer.Find(kNames[chosen]));
        }
        return "typed " + std::to_string(way);
    }

    std::string Press(int button) {
        const bool isEditing = isChanged || isAdding;
        const bool isUsed =
            button <= VDataNavigator::kMoveLast ||
            (button == VDataNavigator::kUpdate || button == VDataNavigator::kCancel) == isEditing;
        bool isLeft = true;
        isChanged |= isAdding && button == VDataNavigator::kUpdate;  // empty rows, too, if wanted
        if (isUsed && button != VDataNavigator::kCancel)
            isLeft = Store();
        const int before = current;
        Click(navigator, 10 + 30 * button, 10);
        if (!isLeft || !isUsed)
            return "pressed in vain";
        if (button == VDataNavigator::kEdit) {
            isChanged = true;
            return "edited";
        }
        if (button == VDataNavigator::kAdd) {
            isAdding = true;
            wanted = shown = {};
            return "added";
        }
        if (button == VDataNavigator::kDelete)
            table.erase(before);
        Look();
        return "pressed " + std::to_string(button);
    }

    std::string Choose() {
        const int item = Pick(static_cast<int>(table.size()));
        const int number = std::next(table.begin(), item)->first;
        if (isAdding || number == current)
            return "";
        const bool isLeft = Store();
        if (Pick(2)) {
            RECT place;
            ::SendMessage(list.GetHandle(), LB_GETITEMRECT, item, reinterpret_cast<LPARAM>(&place));
            Click(list, 20, place.top + 5);
        } else {
            const VRect place = view.GetRectangle(item, VLVRectType::Item);
            Click(view, 15, place.y + 5);
        }
        if (!isLeft)
            return "chosen in vain";
        Look();
        EXPECT_EQ(current, number);
        return "chosen " + std::to_string(number);
    }

    // A new window takes over all that the old one had.
    std::string MakeAnew() {
        VWindow* const windows[] = {&form,     &name, &amount, &paid,
                                    &customer, &list, &view,   &navigator};
        VWindow& window = *windows[Pick(std::size(windows))];
        EXPECT_TRUE(window.ChangeStyle(WS_CLIPSIBLINGS, Pick(2), true));
        return std::string(window.GetClassName()) + " anew";
    }

    // What was typed waits in the query for the next form.
    std::string OpenAgain() {
        EXPECT_TRUE(form.Destroy());
        HandleMessages();
        OpenForm();
        HandleMessages();
        shown = wanted;
        return "opened again";
    }

    std::string Step() {
        const int step = Pick(15);
        if (step > 13)
            return OpenAgain();
        if (step > 11)
            return MakeAnew();
        if (step < 5)
            return Type();
        if (step < 8)
            return Choose();
        const int button = Pick(VDataNavigator::kSearch);
        if (button == VDataNavigator::kDelete && table.size() < 4)
            return "";
        return Press(button);
    }

    std::mt19937 random{GetParam()};
    std::map<int, Row> table;
    int current = 0;
    Row shown;   // when the form was last told of the row
    Row wanted;  // with what was typed since
    bool isAdding = false;
    bool isChanged = false;
    int texts = 0;

    VQuery customers{&transaction};
    VQuery orders{&transaction};
    VForm form;
    VTextBox id, name, amount;
    VCheckBox paid;
    VComboBox customer;
    VListBox list;
    VListView view;
    VDataNavigator navigator;
};

TEST_P(BoundForm, ShowsAndStoresEverything) {
    std::string steps;
    for (int i = 0; i < 60 && !HasFailure(); ++i) {
        steps += Step() + ", ";
        Check();
    }
    if (HasFailure())
        std::cerr << steps << "\n" << TellErrors(orders);
}

// --- Dialogs ---

struct PersonDialog : VDialog {
    PersonDialog(VQuery& people, VQuery& towns) {
        VControl* const controls[] = {&name, &born, &kind, &town, &list};
        for (unsigned int id = 100; VControl * control : controls) {
            control->SetWindowID(id++);
            AddControl(control);
        }
        born.SetDataColumns("born");
        born.SetDataSource(&people);
        name.SetDataColumns("name");
        name.SetDataSource(&people);
        kind.SetDataColumns("kind");
        kind.SetDataSource(&people);
        town.SetDataColumns("town");
        town.SetDataSource(&people);
        town.SetDataLookupColumns("id name");
        town.SetDataLookupSource(&towns);
        list.SetDataColumns("name");
        list.SetDataTrackRow(true);
        list.SetDataSource(&people);
        SetEventHandler(VEvents::CreateEvent, this, &PersonDialog::Fill);
        SetEventHandler(OKEvent, this, &PersonDialog::Accept);
        SetEventHandler(CancelEvent, this, &PersonDialog::Refuse);
    }
    bool Fill(VObject*, VEventData*) {
        born.SetInputMask("##/##/####");
        kind.Add("client");
        kind.Add("friend");
        return true;
    }
    bool Accept(VObject*, VEventData*) {
        Dismiss(IDOK);
        return true;
    }
    bool Refuse(VObject*, VEventData*) {
        Dismiss(IDCANCEL);
        return true;
    }

    std::string Tell() const {
        std::string shown;
        for (const VString& text :
             {name.GetText(), born.GetMaskedText(), kind.GetText(), town.GetText()})
            shown += std::string(text.GetAnsiText()) + " ";
        return shown + list.GetText(list.GetSelected()).GetAnsiText();
    }

    VTextBox name;
    VMaskedTextBox born;
    VComboBox kind, town;
    VListBox list;
};

class BoundDialogTest : public VODBCTest {
protected:
    BoundDialogTest() {
        outsider.Run("create table t (id integer primary key, name varchar(20));"
                     "insert into t values (1, 'Rome'), (2, 'Oslo');"
                     "create table p (id integer primary key, name varchar(20), born date,"
                     "                kind varchar(10), town integer);"
                     "insert into p values (1, 'Ann', '1980-02-03', 'friend', 2),"
                     "                     (2, 'Bob', '2001-12-24', 'client', 1)");
        towns.SetSQL("select * from t");
        people.SetSQL("select * from p");
        people.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        people.Open();
        people.MoveFirst();
        form.Create(nullptr, VRect(0, 0, 400, 300), "people");
    }
    ~BoundDialogTest() override { testing_platform::AnswerDialogs({}); }

    template <class Control>
    void Bind(Control& control, const char* columns) {
        control.SetDataColumns(columns);
        EXPECT_TRUE(control.SetDataSource(&people));
    }

    // Returns what the dialog showed, after somebody has typed into one of its fields.
    static std::string Use(PersonDialog& dialog, VWindow& field, const std::vector<int>& keys) {
        std::string shown;
        testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog&) {
            shown = dialog.Tell();
            field.SetFocus();
            HandleMessages();
            for (const int key : keys)
                testing_platform::PressKeys({key});
            return 0;
        });
        EXPECT_TRUE(dialog.Create(nullptr, VResourceID("Person")));
        return shown;
    }

    VQuery towns{&transaction}, people{&transaction};
    VForm form;
};

TEST_F(BoundDialogTest, LeaveWhatWasTypedInTheQuery) {
    PersonDialog dialog(people, towns);
    EXPECT_EQ(Use(dialog, dialog.name, {VK_END, 'A', VK_RETURN}), "Ann 02/03/1980 friend Oslo Ann");
    ASSERT_EQ(dialog.GetReturnValue(), IDOK);
    EXPECT_TRUE(people.Update()) << TellErrors(people);
    EXPECT_EQ(Use(dialog, dialog.town, {VK_UP, VK_ESCAPE}), "Anna 02/03/1980 friend Oslo Anna");
    ASSERT_EQ(dialog.GetReturnValue(), IDCANCEL);
    EXPECT_TRUE(people.CancelUpdate());

    // Whatever leaves the row stores it, too, and other dialogs show it as it was typed.
    PersonDialog other(people, towns);
    EXPECT_EQ(Use(dialog, dialog.town, {VK_UP, VK_RETURN}), "Anna 02/03/1980 friend Oslo Anna");
    EXPECT_EQ(Use(other, other.kind, {VK_UP, VK_RETURN}), "Anna 02/03/1980 friend Rome Anna");
    EXPECT_TRUE(people.MoveNext()) << TellErrors(people);
    EXPECT_EQ(outsider.Run("select * from p"),
              "1|Anna|1980-02-03|client|1 2|Bob|2001-12-24|client|1");
}

TEST_F(BoundDialogTest, LeaveNoHalfTypedDateBehind) {
    PersonDialog dialog(people, towns);
    Use(dialog, dialog.born, {VK_HOME, VK_DELETE, VK_RIGHT, VK_DELETE, VK_RETURN});
    EXPECT_FALSE(people.Update());
    EXPECT_EQ(TellErrors(people), " What was typed is no value for born.\n");
    EXPECT_FALSE(people.MoveNext());
    EXPECT_TRUE(people.CancelUpdate());
    EXPECT_EQ(Use(dialog, dialog.born, {VK_ESCAPE}), "Ann 02/03/1980 friend Oslo Ann");
    EXPECT_TRUE(people.MoveNext());
}

struct BoundFieldsTest : BoundDialogTest {
    BoundFieldsTest() {
        name.Create(&form, VRect(10, 10, 100, 21));
        born.Create(&form, VRect(10, 40, 100, 21));
        born.SetInputMask("##/##/####");
        kind.Create(&form, VRect(10, 70, 100, 100), "", WS_CHILD | WS_VISIBLE | CBS_DROPDOWN, 0);
        grid.Create(&form, VRect(120, 10, 200, 200));
        grid.SetDataTrackRow(true);
        Bind(name, "name");
        Bind(born, "born");
        Bind(kind, "kind");
        kind.Add("friend");
        Bind(grid, "name");
    }

    VTextBox name;
    VMaskedTextBox born;
    VComboBox kind;
    VGrid grid;
};

// The program does something after each key.
TEST_F(BoundFieldsTest, LetThePersonGoOnTyping) {
    const auto readAll = [this] {
        people.BeginReading();
        for (bool isRow = people.MoveFirst(); isRow;)
            isRow = people.MoveNext();
        people.EndReading();
    };
    const auto store = [this] {
        EXPECT_TRUE(people.GetEditMode() == VDSEditMode::None || people.Update())
            << TellErrors(people);
    };
    const std::function<void()> programs[] = {
        readAll,
        [&] { EXPECT_TRUE(people.RefreshTargets()); },
        [&] {
            people.SetValue(5, people.GetValue(5).GetSLONG() + 1);
            EXPECT_TRUE(people.RefreshTargets());
        },
        [&] {
            people.SetTargetsEnabled(false);
            readAll();
            HandleMessages();  // as while a window tells how far it is
            people.SetTargetsEnabled(true);
        },
        [&] { people.MoveNext() && people.MoveFirst(); },
        [&] {  // others have changed something
            store();
            people.Open();
            people.MoveFirst();
        },
    };
    const struct {
        VWindow& field;
        std::vector<int> keys;
        const char* stored;
    } cases[] = {{name, {VK_HOME, VK_RIGHT, 'X', 'Y', 'Z'}, "Axyznn|1980-02-03|friend"},
                 {born, {VK_HOME, '0', '4', '1', '2'}, "Ann|1980-04-12|friend"},
                 {kind, {VK_HOME, 'X'}, "Ann|1980-02-03|xfriend"},
                 {kind, {VK_HOME, VK_RIGHT, 'X', 'Y', 'Z'}, "Ann|1980-02-03|fxyzriend"},
                 {grid, {VK_F2, VK_HOME, VK_RIGHT, 'X', 'Y', 'Z'}, "Axyznn|1980-02-03|friend"}};
    for (const auto& program : programs)
        for (const auto& [field, keys, stored] : cases) {
            field.SetFocus();
            HandleMessages();
            for (const int key : keys) {
                testing_platform::PressKeys({key});
                HandleMessages();
                program();
            }
            store();
            EXPECT_EQ(outsider.Run("select name, born, kind from p where id = 1"), stored)
                << &program - programs << " " << field.GetClassName();
            outsider.Run("update p set name = 'Ann', born = '1980-02-03', kind = 'friend'");
            people.Refresh();
        }
}

// Others have changed it since it was selected, as by Tab.
TEST_F(BoundFieldsTest, LetThePersonTypeOverWhatATimerShows) {
    const struct {
        VWindow& field;
        const char *column, *typed, *stored;
    } cases[] = {{name, "name", "Al", "Al"},
                 {born, "born", "03041999", "1999-03-04"},
                 {kind, "kind", "boss", "boss"},
                 {grid, "name", "Al", "Al"}};
    for (const auto& [field, column, typed, stored] : cases) {
        field.SetFocus();
        testing_platform::PressKeys({VK_F2});
        testing_platform::PressKeys({VK_CONTROL, 'A'});
        HandleMessages();
        outsider.Run("update p set name = 'Theirs', born = '2000-01-01', kind = 'other'");
        EXPECT_TRUE(people.Refresh());
        testing_platform::Type(typed);
        HandleMessages();
        EXPECT_TRUE(people.Update()) << TellErrors(people);
        EXPECT_EQ(outsider.Run(std::string("select ") + column + " from p where id = 1"), stored);
    }
}

// Their columns write 1 as 1.00, 1.0 as 1, and 10:3 as 10:03:00.
TEST_F(BoundDialogTest, LetThePersonGoOnTypingNumbersAndTimes) {
    outsider.Run("alter table p add column price numeric(8, 2)");
    outsider.Run("alter table p add column weight double");
    outsider.Run("alter table p add column at time");
    VTextBox price, weight, at;
    VComboBox list;
    VGrid grid;
    price.Create(&form, VRect(10, 10, 100, 21));
    weight.Create(&form, VRect(10, 40, 100, 21));
    at.Create(&form, VRect(10, 100, 100, 21));
    list.Create(&form, VRect(10, 70, 100, 100), "", WS_CHILD | WS_VISIBLE | CBS_DROPDOWN, 0);
    grid.Create(&form, VRect(120, 10, 200, 200));
    people.Open();
    people.MoveFirst();
    Bind(price, "price");
    Bind(weight, "weight");
    Bind(list, "price");
    Bind(grid, "price");
    Bind(at, "at");
    const struct {
        VWindow& field;
        const char *column, *typed, *stored;
    } cases[] = {{price, "price", "1.05", "1.05"},
                 {weight, "weight", "1.05", "1.05"},
                 {list, "price", "1.05", "1.05"},
                 {grid, "price", "1.05", "1.05"},
                 {at, "at", "10:30", "10:30:00"}};
    for (const auto& [field, column, typed, stored] : cases) {
        outsider.Run("update p set price = 7");
        people.Refresh();
        field.SetFocus();
        testing_platform::PressKeys({VK_F2});
        testing_platform::PressKeys({VK_CONTROL, 'A'});
        for (const char character : std::string(typed)) {
            testing_platform::Type(std::string(1, character));
            HandleMessages();
            people.Refresh();
        }
        EXPECT_EQ(outsider.Run(std::string("select ") + column + " from p where id = 1"), stored);
    }

    // The next row's isn't what was typed, though both are the same double.
    outsider.Run("update p set price = 1234567890123456780 + id");
    people.Refresh();
    price.SetFocus();
    testing_platform::PressKeys({VK_END});
    HandleMessages();
    EXPECT_TRUE(people.MoveNext());
    EXPECT_EQ(price.GetText(), "1234567890123456782.00");
}

// The row has 12.00 then, and 6 would become 612.00.
TEST_F(BoundDialogTest, BeginANumberAnewThatTheNavigatorHasStored) {
    outsider.Run("alter table p add column price numeric(8, 2)");
    VTextBox price;
    VDataNavigator navigator;
    price.Create(&form, VRect(10, 10, 100, 21));
    navigator.Create(&form, VRect(10, 40, 300, 24));
    people.Open();
    people.MoveLast();
    Bind(price, "price");
    navigator.SetDataSource(&people);
    price.SetFocus();
    for (const int button : {VDataNavigator::kUpdate, VDataNavigator::kMoveNext}) {
        testing_platform::Type("12");
        HandleMessages();
        Click(navigator, 10 + 30 * button, 10);
        EXPECT_EQ(price.GetText(), "12.00");
        testing_platform::Type("6");
        HandleMessages();
        EXPECT_EQ(price.GetText(), "6");
        price.SetEditSelection(VRange(0, -1));
    }
}

// The query is back on the row before, until the program goes to the new one.
TEST_F(BoundDialogTest, LetThePersonGoOnTypingInANewRowThatIsStored) {
    VTextBox name;
    VComboBox kind;
    VMaskedTextBox town;
    name.Create(&form, VRect(10, 10, 100, 21));
    kind.Create(&form, VRect(10, 40, 100, 100), "", WS_CHILD | WS_VISIBLE | CBS_DROPDOWN, 0);
    town.Create(&form, VRect(10, 70, 100, 21));
    town.SetInputMask("####");
    Bind(name, "name");
    Bind(kind, "kind");
    Bind(town, "town");
    for (VWindow* field : std::initializer_list<VWindow*>{&name, &kind, &town}) {
        EXPECT_TRUE(people.Add());
        field->SetFocus();
        for (const char* digit : {"4", "5"}) {
            testing_platform::Type(digit);
            HandleMessages();
            EXPECT_TRUE(people.Update() && people.MoveLast()) << TellErrors(people);
        }
    }
    EXPECT_EQ(outsider.Run("select name, kind, town from p where id > 2"),
              "45|null|null null|45|null null|null|45");
}

// Each click stores the row, and the program goes on in it.
TEST_F(BoundDialogTest, LetThePersonGoOnTypingInANewRowThatTheNavigatorHasStored) {
    VTextBox name;
    VDataNavigator navigator;
    name.Create(&form, VRect(10, 10, 100, 21));
    navigator.Create(&form, VRect(10, 40, 300, 24));
    Bind(name, "name");
    navigator.SetDataSource(&people);
    Events events;
    events.On(navigator, ClickEvent, [&](auto&) { return people.Update() && people.MoveLast(); });
    EXPECT_TRUE(people.Add());
    name.SetFocus();
    for (const char* part : {"Ci", "d"}) {
        testing_platform::Type(part);
        HandleMessages();
        Click(navigator, 10 + 30 * VDataNavigator::kUpdate, 10);
    }
    EXPECT_EQ(outsider.Run("select name from p where id > 2"), "Cid");
}

// As a timer does, since others may have changed something.
TEST_F(BoundDialogTest, LetThePersonGoOnTypingInANewRowWhileTheQueryIsRefreshed) {
    VTextBox name;
    VGrid grid;
    name.Create(&form, VRect(10, 10, 100, 21));
    grid.Create(&form, VRect(120, 10, 200, 200));
    Bind(name, "name");
    Bind(grid, "name");
    for (VWindow* control : std::initializer_list<VWindow*>{&name, &grid}) {
        EXPECT_TRUE(people.Add(false, true));
        control->SetFocus();
        for (const std::string letter : {"a", "b"}) {
            testing_platform::Type(letter);
            HandleMessages();
            outsider.Run("update p set name = '" + letter + "' where id = 2");
            EXPECT_TRUE(people.Refresh());
            EXPECT_EQ(grid.GetText(1, 0), letter.c_str());
        }
        EXPECT_TRUE(people.Update()) << TellErrors(people);
    }
    EXPECT_EQ(outsider.Run("select name from p where id > 2"), "ab ab");

    grid.Destroy();
    people.Add();
    outsider.Run("update p set name = 'Eve' where id = 1");
    EXPECT_TRUE(people.Refresh());
    people.CancelUpdate();
    EXPECT_EQ(name.GetText(), "Eve");
}

// Others may change something meanwhile. Where it is the same text, theirs stays, and a beep tells.
TEST_F(BoundDialogTest, LetThePersonGoOnTypingInALabelWhateverTheQueryDoes) {
    VListView view;
    view.Create(&form, VRect(10, 10, 200, 200), "",
                view.GetDefaultStyle() | LVS_REPORT | LVS_EDITLABELS, 0);
    Bind(view, "name kind");
    const std::function<void()> programs[] = {
        [&] { EXPECT_TRUE(people.Refresh()); },
        [&] { EXPECT_TRUE(people.MoveFirst()); },
    };
    for (const auto& program : programs)
        for (const char* theirs : {"Bob", "Eve"}) {
            const int beeps = testing_platform::CountBeeps();
            view.EditLabel(1);
            testing_platform::PressKeys({VK_HOME});
            for (const char* letter : {"x", "y"}) {
                testing_platform::Type(letter);
                HandleMessages();
                VQuery(&transaction)
                    .Execute(VString("update p set name = '") + theirs + "', kind = '" + letter +
                             "' where id = 2");
                program();
            }
            testing_platform::PressKeys({VK_RETURN});
            HandleMessages();
            people.MoveFirst();
            const bool isTheirs = theirs[0] == 'E';
            EXPECT_EQ(outsider.Run("select name from p where id = 2"), isTheirs ? theirs : "xyBob");
            EXPECT_EQ(testing_platform::CountBeeps(), beeps + isTheirs);
            outsider.Run("update p set name = 'Bob'");
            people.Refresh();
        }
}

TEST_F(BoundDialogTest, LetThePersonGoOnTypingInWhatHandlersHaveCorrected) {
    VTextBox name;
    VGrid grid;
    name.Create(&form, VRect(10, 10, 100, 21));
    grid.Create(&form, VRect(120, 10, 200, 200));
    grid.SetDataTrackRow(true);
    Bind(name, "name");
    Bind(grid, "name");
    Events events;
    events.On<VValidateDataEventData>(people, ValidateDataEvent, [this](auto& data) {
        if (!data.Perform)
            return false;
        VString corrected = people["name"].GetValue().GetCHAR().Strip();
        corrected.ToUppercase();
        people["name"].SetValue(corrected);
        return true;
    });
    const auto type = [this](VWindow& field, const std::vector<int>& keys) {
        field.SetFocus();
        for (const int key : keys)
            testing_platform::PressKeys({key});
        HandleMessages();
        EXPECT_TRUE(people.Update()) << TellErrors(people);
        testing_platform::PressKeys({'Z'});
        HandleMessages();
        EXPECT_TRUE(people.Update()) << TellErrors(people);
    };
    type(name, {VK_END, 'X', VK_SPACE});
    type(grid, {VK_F2, VK_END, 'Y', VK_SPACE});
    EXPECT_EQ(outsider.Run("select name from p where id = 1"), "ANNXZYZ");
}

// The field doesn't show the rows itself, and all of them come in between.
TEST_F(BoundDialogTest, LetThePersonGoOnTypingInWhatHandlersShow) {
    outsider.Run("insert into p (name) values ('Cid')");
    VTextBox name;
    name.Create(&form, VRect(10, 10, 100, 21));
    Events events;
    events.On<VDataAvailableEventData>(name, DataAvailableEvent, [&](auto& data) {
        VString shown = people["name"].GetValue().GetCHAR();
        shown.ToUppercase();
        return data.Reason == VDataReason::RowAvailable && name.SetText(shown);
    });
    Bind(name, "name");
    name.SetFocus();
    testing_platform::PressKeys({VK_END});
    for (const char* letter : {"x", "y", "z"}) {
        testing_platform::Type(letter);
        HandleMessages();
        EXPECT_TRUE(people.Update()) << TellErrors(people);
        while (people.MoveNext())
            ;
        people.MoveFirst();
    }
    EXPECT_EQ(outsider.Run("select name from p where id = 1"), "ANNXYz");
}

TEST_F(BoundDialogTest, StayWhereThePersonIsInALongText) {
    VTextBox name;
    name.Create(&form, VRect(10, 10, 100, 50), "",
                name.GetDefaultStyle() | ES_MULTILINE | ES_AUTOVSCROLL | WS_VSCROLL, 0);
    Bind(name, "name");
    name.SetFocus();
    testing_platform::PressKeys({VK_END});
    for (int line = 0; line < 9; ++line)
        testing_platform::PressKeys({VK_RETURN});
    HandleMessages();
    const long top = name.SendMessage(EM_GETFIRSTVISIBLELINE);
    EXPECT_GT(top, 0);
    EXPECT_TRUE(people.MoveNext() && people.MovePrevious()) << TellErrors(people);
    EXPECT_EQ(name.SendMessage(EM_GETFIRSTVISIBLELINE), top);
}

// As one does that shows a total while the person types.
TEST_F(BoundDialogTest, LetHandlersOfTheirChangesShowTheRowAgain) {
    VTextBox name;
    VMaskedTextBox born;
    name.Create(&form, VRect(10, 10, 100, 21));
    born.Create(&form, VRect(10, 40, 100, 21));
    born.SetInputMask("##/##/####");
    Events events;
    for (VWindow* field : std::initializer_list<VWindow*>{&name, &born})
        events.On(*field, ChangeEvent, [this](auto&) { return !people.RefreshTargets(); });
    Bind(name, "name");
    Bind(born, "born");
    name.SetFocus();
    testing_platform::PressKeys({VK_END});
    testing_platform::Type("ie");
    HandleMessages();
    EXPECT_TRUE(people.MoveNext()) << TellErrors(people);
    EXPECT_EQ(name.GetText(), "Bob");
    EXPECT_EQ(born.GetMaskedText(), "12/24/2001");
    EXPECT_EQ(outsider.Run("select name, born from p where id = 1"), "Annie|1980-02-03");
    EXPECT_FALSE(people.MoveNext());
    EXPECT_EQ(name.GetText(), "");
}

// As one does that sets the price of what was chosen.
TEST_F(BoundDialogTest, KeepWhatWasChosenWhenAHandlerShowsTheRowAgain) {
    VComboBox town;
    town.Create(&form, VRect(10, 10, 100, 100), "", WS_CHILD | WS_VISIBLE | CBS_DROPDOWNLIST, 0);
    town.SetDataLookupColumns("id name");
    town.SetDataLookupSource(&towns);
    Bind(town, "town");
    Events events;
    events.On(town, SelectEvent, [this](auto&) { return !people.RefreshTargets(); });
    town.SetFocus();
    testing_platform::PressKeys({VK_UP});
    HandleMessages();
    EXPECT_EQ(town.GetText(), "Rome");
    EXPECT_TRUE(people.Update()) << TellErrors(people);
    EXPECT_EQ(outsider.Run("select town from p where id = 1"), "1");
}

// None of the choices is what was meant.
TEST_F(BoundDialogTest, KeepWhatWasTypedWhenAListIsClosed) {
    VComboBox name;
    name.Create(&form, VRect(10, 10, 100, 100), "", WS_CHILD | WS_VISIBLE | CBS_DROPDOWN, 0);
    name.Add("Cid");
    name.Add("Dan");
    Bind(name, "name");
    name.SetFocus();
    for (const int end : {VK_RETURN, VK_ESCAPE}) {
        testing_platform::PressKeys({VK_CONTROL, 'A'});
        testing_platform::Type("Eve");
        testing_platform::PressKeys({VK_DOWN});
        testing_platform::PressKeys({end == VK_ESCAPE ? VK_DOWN : VK_F4});
        testing_platform::PressKeys({end});
        HandleMessages();
        EXPECT_TRUE(people.Update()) << TellErrors(people);
        EXPECT_EQ(outsider.Run("select name from p where id = 1"), "Eve");
        outsider.Run("update p set name = 'Ann' where id = 1");
        people.Refresh();
    }
}

TEST_F(BoundDialogTest, KeepAValueThatIsntInTheirListWhenThatIsClosed) {
    VComboBox kind;
    kind.Create(&form, VRect(10, 10, 100, 100), "", WS_CHILD | WS_VISIBLE | CBS_DROPDOWNLIST, 0);
    kind.Add("other");
    Bind(kind, "kind");
    kind.SetFocus();
    for (int i = 0; i < 2; ++i)
        testing_platform::PressKeys({VK_F4});
    HandleMessages();
    EXPECT_FALSE(people.GetRowChanged());
}

// What stood in the cell before isn't meant, either.
TEST_F(BoundDialogTest, KeepWhatWasTypedIntoAFieldWhenItsCellIsGivenUp) {
    VTextBox name;
    VGrid grid;
    name.Create(&form, VRect(10, 10, 100, 21));
    grid.Create(&form, VRect(120, 10, 200, 200));
    Bind(name, "name");
    Bind(grid, "name");
    name.SetFocus();
    testing_platform::PressKeys({VK_CONTROL, 'A'});
    testing_platform::Type("Eve");
    HandleMessages();
    grid.SetFocus();
    grid.SetSelected(0, 0);
    testing_platform::PressKeys({VK_F2});
    testing_platform::Type("x");
    testing_platform::PressKeys({VK_ESCAPE});
    HandleMessages();
    EXPECT_TRUE(people.Update()) << TellErrors(people);
    EXPECT_EQ(outsider.Run("select name from p where id = 1"), "Eve");
}

// Their text would be lost if the person typed on in the one that came first.
TEST_F(BoundDialogTest, OpenWhatOthersHaveChanged) {
    VListView view;
    VGrid grid;
    view.Create(&form, VRect(10, 10, 100, 200), "",
                view.GetDefaultStyle() | LVS_REPORT | LVS_EDITLABELS, 0);
    grid.Create(&form, VRect(120, 10, 200, 200));
    Bind(view, "name");
    Bind(grid, "name");
    const std::function<void()> openings[] = {
        [&] { view.EditLabel(1); },
        [&] {
            grid.SetFocus();
            grid.SetSelected(1, 0);
            testing_platform::PressKeys({VK_F2});
        },
    };
    for (const auto& open : openings) {
        people.Open();
        people.MoveFirst();
        VQuery(&transaction).Execute("update p set name = 'theirs' where id = 2");
        open();
        testing_platform::PressKeys({VK_END});
        testing_platform::Type("!");
        testing_platform::PressKeys({VK_RETURN});
        HandleMessages();
        EXPECT_TRUE(people.Update()) << TellErrors(people);
        EXPECT_EQ(outsider.Run("select name from p where id = 2"), "theirs!");
        outsider.Run("update p set name = 'Bob' where id = 2");
    }
}

// What is done there isn't meant for the next one.
TEST_F(BoundDialogTest, StandOnRowsThatOthersHaveDeleted) {
    VTextBox name;
    VListBox list;
    VListView view;
    VGrid grid;
    name.Create(&form, VRect(10, 10, 100, 21));
    list.Create(&form, VRect(10, 40, 100, 200));
    view.Create(&form, VRect(120, 10, 100, 200), "",
                view.GetDefaultStyle() | LVS_REPORT | LVS_SINGLESEL, 0);
    grid.Create(&form, VRect(230, 10, 100, 200));
    Bind(name, "name");
    list.SetDataTrackRow(true);
    Bind(list, "name");
    view.SetDataTrackRow(true);
    Bind(view, "name");
    grid.SetMultipleSelection(false);
    grid.SetDataTrackRow(true);
    Bind(grid, "name");
    for (VWindow* control : std::initializer_list<VWindow*>{&list, &view, &grid}) {
        for (const bool types : {false, true}) {
            SCOPED_TRACE(control->GetClassName());
            outsider.Run(
                "delete from p; insert into p (id, name) values (1, 'A'), (2, 'B'), (3, 'C')");
            people.Open();
            people.MoveFirst();
            VQuery(&transaction).Execute("delete from p where id = 2");
            control->SetFocus();
            testing_platform::PressKeys({VK_DOWN});
            HandleMessages();
            EXPECT_EQ(name.GetText(), "");
            if (types) {
                name.SetFocus();
                testing_platform::Type("typed");
                HandleMessages();
                EXPECT_FALSE(people.MoveNext());
                EXPECT_EQ(name.GetText(), "typed");
            }
            EXPECT_TRUE(types ? people.CancelUpdate(true) : people.Delete());
            EXPECT_EQ(name.GetText(), "C");
            EXPECT_EQ(list.GetCount(), 2);
            EXPECT_EQ(outsider.Run("select name from p"), "A C");
        }
    }
}

// The rest of the word isn't meant for the next one, either.
TEST_F(BoundDialogTest, StandOnRowsThatOthersDeleteWhileThePersonIsTyping) {
    VTextBox name;
    VGrid grid;
    name.Create(&form, VRect(10, 10, 100, 21));
    grid.Create(&form, VRect(120, 10, 200, 200));
    grid.SetMultipleSelection(false);
    grid.SetDataTrackRow(true);
    Bind(name, "name");
    Bind(grid, "name");
    for (VWindow* control : std::initializer_list<VWindow*>{&name, &grid}) {
        outsider.Run("insert or replace into p (id, name) values (1, 'A'), (2, 'B')");
        people.Open();
        people.MoveFirst();
        control->SetFocus();
        testing_platform::Type("x");
        HandleMessages();
        EXPECT_TRUE(people.Refresh());
        outsider.Run("delete from p where id = 1");
        for (const char* letter : {"y", "z"}) {
            people.Refresh();
            testing_platform::Type(letter);
            HandleMessages();
        }
        EXPECT_FALSE(people.Update());
        EXPECT_EQ(outsider.Run("select name from p"), "B");
        people.CancelUpdate();
    }
}

// As in an empty table, to which others add the first row.
TEST_F(BoundDialogTest, KeepWhatIsTypedWhereThereIsNoRow) {
    VTextBox name;
    VListBox list;
    name.Create(&form, VRect(10, 10, 100, 21));
    list.Create(&form, VRect(10, 40, 100, 200));
    Bind(name, "name");
    Bind(list, "name");
    outsider.Run("delete from p");
    people.Open();
    people.MoveFirst();
    outsider.Run("insert into p (name) values ('B')");
    name.SetFocus();
    for (const char* letter : {"x", "y"}) {
        testing_platform::Type(letter);
        HandleMessages();
        EXPECT_TRUE(people.Refresh());
        EXPECT_EQ(list.GetText(0), "B");
    }
    EXPECT_EQ(name.GetText(), "xy");
    EXPECT_FALSE(people.Update());
    EXPECT_TRUE(people.MoveFirst());
    EXPECT_EQ(outsider.Run("select name from p"), "B");
}

// A date and a number, typed into masks.
struct MaskedFormTest : BoundDialogTest {
    MaskedFormTest() {
        born.Create(&form, VRect(10, 10, 100, 21));
        born.SetInputMask("##/##/####");
        town.Create(&form, VRect(10, 40, 100, 21));
        town.SetInputMask("####");
        Bind(born, "born");
        Bind(town, "town");
    }

    VMaskedTextBox born, town;
};

// Half a date is no value, and half a number is another one.
TEST_F(MaskedFormTest, LetThePersonGoOnInTheMiddle) {
    transaction.SetAutoCommit(false);
    const std::function<void()> programs[] = {
        [&] { people.RefreshTargets(); },
        [&] { EXPECT_TRUE(transaction.Rollback()); },
    };
    for (const auto& program : programs) {
        const auto type = [&](VMaskedTextBox& field, const std::string& text) {
            field.SetFocus();
            for (const char letter : text) {
                testing_platform::Type(std::string(1, letter));
                HandleMessages();
                program();
            }
        };
        type(born, "0412");
        EXPECT_EQ(born.GetMaskedText(), "04/12/____");
        type(town, "123");
        EXPECT_FALSE(people.Update()) << "half a date";
        born.SetFocus();
        born.SetEditSelection(VRange(6, 6));
        testing_platform::Type("1995");
        HandleMessages();
        EXPECT_TRUE(people.Update()) << TellErrors(people);
        EXPECT_TRUE(transaction.Commit());
        EXPECT_EQ(outsider.Run("select born, town from p where id = 1"), "1995-04-12|123");
        outsider.Run("update p set born = null, town = null");
        people.Refresh();
    }
}

// The first two digits of a year are one already, and stored numbers stand at the right.
TEST_F(MaskedFormTest, LetThePersonGoOnAfterTheyAreStored) {
    const std::function<void()> programs[] = {
        [&] { people.Update(); },  // refused until there is a year
        [&] {
            people.SetTargetsEnabled(false);
            people.SetTargetsEnabled(true);
        },
    };
    for (const auto& program : programs) {
        const auto type = [&](VMaskedTextBox& field, const std::vector<int>& keys) {
            field.SetFocus();
            for (const int key : keys) {
                testing_platform::PressKeys({key});
                HandleMessages();
                program();
            }
        };
        type(born, {'0', '4', '1', '2', '2', '0', '2', '1'});
        type(town, {'1', '2', VK_BACK, '3', VK_LEFT, '4'});
        people.Update();
        EXPECT_EQ(outsider.Run("select born, town from p where id = 1"), "2021-04-12|14");
        outsider.Run("update p set born = null, town = null");
        people.Refresh();
    }
}

// As they are when somebody deletes a form that is still open.
TEST_F(BoundDialogTest, LeaveWhatWasTypedAlsoWhenTheirControlsAreDeleted) {
    const auto use = [&]<class Control>(const char* column, const std::vector<int>& keys,
                                        Control* control) {
        const std::unique_ptr<Control> owner(control);
        control->Create(&form, VRect(10, 10, 200, 80));
        if constexpr (std::is_same_v<Control, VMaskedTextBox>)
            control->SetInputMask("##/##/####");
        Bind(*control, column);
        control->SetFocus();
        for (const int key : keys)
            testing_platform::PressKeys({key});
        HandleMessages();
    };
    use("name", {VK_END, 'A'}, new VTextBox);
    use("born", {VK_HOME, '1'}, new VMaskedTextBox);
    use("town", {VK_SPACE}, new VCheckBox);
    use("kind", {VK_HOME, 'A'}, new VComboBox);
    EXPECT_TRUE(people.Update()) << TellErrors(people);
    EXPECT_EQ(outsider.Run("select * from p where id = 1"), "1|Anna|1980-12-03|afriend|1");
    use("name", {VK_F2, VK_END, 'S'}, new VGrid);
    EXPECT_TRUE(people.Update()) << TellErrors(people);
    EXPECT_EQ(outsider.Run("select name from p where id = 1"), "Annas");
}

// One letter typed into them would take the place of what can't be seen.
TEST_F(BoundDialogTest, ProtectWhatNoTextCanShow) {
    outsider.Run("create table f (id integer primary key, data blob, text varchar(20), ok text);"
                 "insert into f values (1, x'0010ff14', 'ab' || char(0) || 'cd', 'ok')");
    people.SetSQL("select * from f");
    ASSERT_TRUE(people.Open());
    people.MoveFirst();
    VGrid grid;
    grid.Create(&form, VRect(10, 100, 300, 100));
    grid.SetDataColumns("data text ok");
    grid.SetDataSource(&people);
    for (const unsigned int column : {0, 1, 2}) {
        const bool isText = column == 2;
        VTextBox field;
        field.Create(&form, VRect(10, 10, 100, 21));
        field.SetDataColumns(grid.GetColumnTitle(column));
        field.SetDataSource(&people);
        EXPECT_EQ(field.GetReadOnly(), !isText);
        grid.SetFocus();
        grid.SetSelected(0, column);
        for (const int key : std::initializer_list<int>{VK_F2, VK_END, 'X'})
            testing_platform::PressKeys({key});
        HandleMessages();
        EXPECT_EQ(people.GetRowChanged(), isText);
    }
    EXPECT_TRUE(people.Update());
    EXPECT_EQ(outsider.Run("select hex(data), hex(text), ok from f"), "0010FF14|6162006364|okx");
}

INSTANTIATE_TEST_SUITE_P(Seeds, BoundForm, testing::Range(1u, 16u));

}  // namespace
