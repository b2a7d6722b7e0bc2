// A person browses and edits a table in a form with lists beside it, while others write to the same
// table. Whatever they do, the table has what a simple model of it says, the form shows what the
// person has typed and seen, and nothing is stored that no validator saw.

#include <algorithm>
#include <map>
#include <optional>
#include <random>
#include <set>

#include "vdatatarget.h"
#include "vodbc.h"

namespace {

// A text box.
class Box : public VEventGenerator {
public:
    Box(VDataSource& source, const char* column) {
        SetEventHandler(DataAvailableEvent, this, &Box::Show);
        SetEventHandler(DataRequestEvent, this, &Box::Store);
        fTarget.SetDataColumns(column);
        fTarget.SetDataSource(&source);
    }
    void Type(const std::string& typed) {
        text = typed;
        fTarget.SetDataChanged(true);
    }

    std::string text = "none";

private:
    bool Show(VObject*, VDataAvailableEventData* data) {
        if (data->Reason == VDataReason::RowAvailable)
            text = TextOf(fTarget.GetSourceValue());
        else if (data->Reason == VDataReason::NoRow)
            text = "none";
        return true;
    }
    bool Store(VObject*, VEventData*) { return fTarget.SetSourceValue(text.c_str()); }

    VDataTargetCell fTarget{this};
};

// A list of the rows' IDs: of all rows, or of a window that moves when it is scrolled.
class List : public VEventGenerator {
public:
    struct Item {
        int32_t row;  // 0 for one that is being added
        std::string id;
    };

    List(VDataSource& source, int32_t keptRows) {
        SetEventHandler(DataOpenEvent, this, &List::Bind);
        SetEventHandler(DataAvailableEvent, this, &List::Show);
        SetEventHandler(DataGuardRowEvent, this, &List::TakeGuardRow);
        fTarget.SetDataKeptRows(keptRows);
        fTarget.SetDataGuardRows(keptRows / 3);
        fTarget.SetDataColumns("id");
        fTarget.SetDataSource(&source);
    }
    void ScrollTo(int32_t row, bool staysThere) { fTarget.FetchGuardRows(row, staysThere); }

    std::vector<Item> items;

private:
    std::vector<Item>::iterator Find(int32_t row) {
        return std::ranges::find(items, row, &Item::row);
    }
    Item MakeItem(int32_t row) const { return {row, TextOf(fTarget.GetSourceValue(0))}; }
    void TellWindow() {
        if (items.empty())
            return;
        fTarget.SetTopRow(items.front().row);
        fTarget.SetBottomRow(items.back().row);
    }

    bool Bind(VObject*, VEventData*) {
        items.clear();
        return fTarget.BindToSource();
    }
    bool Show(VObject*, VDataAvailableEventData* data) {
        if (data->Reason == VDataReason::LoadBegins)
            items.clear();
        else if (data->Reason == VDataReason::LoadEnds)
            TellWindow();
        else if (data->Reason == VDataReason::RowsRenumbered)
            for (size_t i = 0; i < items.size(); ++i)
                items[i].row = static_cast<int32_t>(i + 1);
        else if (data->Reason == VDataReason::RowAvailable)
            ShowRow(data->Action, data->Row);
        return true;
    }
    void ShowRow(VDataAction action, int32_t row) {
        const bool isOfNewRow = action == VDataAction::Inserted || action == VDataAction::Canceled;
        const auto item = Find(isOfNewRow ? 0 : row);
        if (action == VDataAction::Loaded)
            items.push_back(MakeItem(row));
        else if (action == VDataAction::Adding)
            items.insert(Find(row + 1), MakeItem(0));
        else if (action == VDataAction::Updated && item != items.end())
            *item = MakeItem(row);
        else if ((isOfNewRow || action == VDataAction::Deleted) && item != items.end())
            items.erase(item);
        if (action == VDataAction::Inserted)
            items.push_back(MakeItem(row));
    }
    bool TakeGuardRow(VObject*, VDataGuardRowEventData* data) {
        if (data->Kind == VDataSeries::End) {
            TellWindow();
        } else if (data->Kind == VDataSeries::Item && data->Backward) {
            items.insert(items.begin() + data->Index, MakeItem(data->Row));
            items.pop_back();
        } else if (data->Kind == VDataSeries::Item) {
            items.push_back(MakeItem(data->Row));
            items.erase(items.begin());
        }
        return true;
    }

    VDataTargetTable fTarget{this};
};

struct Row {
    std::string name;
    std::string amount;
    auto operator<=>(const Row&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Row& row) {
    return out << row.name << " " << row.amount;
}
using Table = std::map<int, Row>;

class VODBCFormTest : public VODBCTest,
                      public VObject,
                      public testing::WithParamInterface<unsigned> {
protected:
    VODBCFormTest() {
        outsider.Run("create table o (id integer primary key, name varchar(40), amount integer);"
                     "with n(i) as (values (1) union all select i + 1 from n where i < 12)"
                     "insert into o select i, 'name' || i, i * 10 from n");
        Learn();
        constexpr const char* kStatements[] = {"select * from o", "select * from o order by id",
                                               "select *, amount * 2 from o where id > 0"};
        transaction.SetAutoCommit(Pick(2));
        query.SetSQL(kStatements[Pick(3)]);
        query.SetConcurrencyLevel(VQueryConcurrencyLevel::Values);
        query.SetUpdatePolicy(Pick(2) ? VQueryUpdatePolicy::Cursor : VQueryUpdatePolicy::Statement);
        query.SetRowsetSize(1 + 3 * Pick(2));
        query.SetAutoRefresh(Pick(2));
        query.SetEventHandler(ValidateDataEvent, this, &VODBCFormTest::Validate);
        EXPECT_TRUE(query.Open()) << TellErrors(query);
        query.MoveFirst();
        Look();
    }
    ~VODBCFormTest() override { query.RemoveAllEventHandlers(); }

    int Pick(int count) { return static_cast<int>(random() % count); }

    // --- What the person may expect ---

    bool IsOnRow() const { return current != 0; }
    bool IsEditing() const { return isAdding || isChanged; }
    Row GetWanted() const {
        return {typedName.value_or(seen.name), typedAmount.value_or(seen.amount)};
    }

    // Whether nobody else has changed the row since it was shown.
    bool IsUpToDate() const {
        const auto row = table.find(current);
        return !isOutdated && row != table.end() && row->second == seen;
    }

    static Table ReadTable(const std::string& text) {
        Table rows;
        for (const std::string& row : Split(text)) {
            const size_t first = row.find('|'), second = row.rfind('|');
            rows[std::stoi(row)] = {row.substr(first + 1, second - first - 1),
                                    row.substr(second + 1)};
        }
        return rows;
    }
    // What the program itself finds, also before it is committed.
    std::string ReadOwn() {
        VQuery rows(&transaction);
        std::string text;
        EXPECT_TRUE(rows.Execute("select * from o")) << TellErrors(rows);
        while (rows.MoveNext())
            text += TextOf(rows.GetValue(1)) + "|" + TextOf(rows.GetValue(2)) + "|" +
                    TextOf(rows.GetValue(3)) + " ";
        return text;
    }
    // Takes what others have written.
    void Learn() {
        committed = table = ReadTable(outsider.Run("select * from o"));
        for (auto& [id, row] : table)
            versions[id].insert(row);
    }
    void Store(int id, const Row& row) {
        NoteChange();
        table[id] = row;
        versions[id].insert(row);
    }

    // Others can't write before it is committed.
    void NoteChange() { isPending = !transaction.GetAutoCommit(); }

    // Nothing is being edited any more: the form shows some row as it is, or was a moment ago.
    void Look() {
        typedName = typedAmount = corrected = {};
        isAdding = isChanged = isOutdated = false;
        current = id.text == "none" ? 0 : std::atoi(id.text.c_str());
        seen = {name.text, amount.text};
        EXPECT_TRUE(current ? versions[current].contains(seen) : (seen == Row{"none", "none"}))
            << id.text << ": " << seen;
    }

    // The same as before, if it is still there.
    void LookAtSameRow() {
        const int before = current;
        Look();
        if (table.contains(before)) {
            EXPECT_EQ(current, before);
        }
    }

    enum Verdict { Fine, Corrected, GivenUp, Ended, Refused };
    static Verdict Judge(const Row& row) {
        return std::atoi(row.amount.c_str()) < 10 ? Refused
               : row.name.ends_with('!')          ? Ended
               : row.name.ends_with('?')          ? GivenUp
               : row.name.ends_with('*')          ? Corrected
                                                  : Fine;
    }
    static std::string Correct(const std::string& name) {
        return name.substr(0, name.size() - 1) + '+';
    }

    bool Validate(VQuery*, VValidateDataEventData* data) {
        if (!data->Perform || data->Kind == data->kDelete)
            return false;
        ++validations;
        const Row row = GetWanted();
        if (isAdding || IsUpToDate()) {  // otherwise it won't be written anyway
            EXPECT_EQ((Row{TextOf(query.GetValue(2)), TextOf(query.GetValue(3))}), row);
        }
        const Verdict verdict = Judge(row);
        if (verdict == Ended)
            return EndEdit();
        data->Cancel = verdict == Refused;
        data->Perform = verdict != GivenUp;
        if (verdict == Corrected) {
            EXPECT_TRUE(query.SetValue(2, Correct(row.name).c_str()));
        }
        if (std::exchange(isOvertaken, false))
            LetOthersChange(current);
        return true;
    }

    // A handler gives up what was typed itself, and may delete the row.
    bool EndEdit() {
        EXPECT_TRUE(query.CancelUpdate());
        typedName = typedAmount = {};
        if (Pick(2) || !IsOnRow())
            return false;
        // Others may have deleted or changed the one before.
        current = std::atoi(TextOf(query.GetValue(1)).c_str());
        const Row shown = {TextOf(query.GetValue(2)), TextOf(query.GetValue(3))};
        const bool canDelete = table.contains(current) && table[current] == shown;
        EXPECT_EQ(query.Delete(), canDelete || !IsOnRow()) << TellErrors(query);
        if (canDelete)
            Erase(current);
        return false;
    }
    void Erase(int id) {
        NoteChange();
        table.erase(id);
    }

    // What has to become of the edit when it is to be written.
    Verdict Write() {
        ++validationsWanted;
        Row wanted = GetWanted();
        const Verdict verdict = Judge(wanted);
        if (verdict == Corrected)
            corrected = wanted.name = Correct(wanted.name);
        if (verdict >= GivenUp || (!isAdding && wanted == seen))
            return verdict;
        if (isAdding)
            Store(*addedRows.insert(table.empty() ? 1 : table.rbegin()->first + 1).first, wanted);
        else if (isOvertaken = IsUpToDate() && !isPending && Pick(8) == 0; isOvertaken)
            return Refused;
        else if (IsUpToDate())
            Store(current, wanted);
        else
            return Refused;  // somebody else has changed it
        return verdict;
    }

    // --- What the person does ---

    void Type() {
        if (!IsOnRow() && !IsEditing())
            return;
        if (Pick(2)) {
            constexpr const char* kEnds[] = {"", "", "", "?", "*", "!"};
            typedName = "text" + std::to_string(++texts) + kEnds[Pick(6)];
            corrected = {};
            lastName = Pick(2) ? &name : &sameName;
            lastName->Type(*typedName);
        } else {
            typedAmount = std::to_string(Pick(10) ? 1000 + ++texts : Pick(10));
            amount.Type(*typedAmount);
        }
        isChanged = true;
    }

    void Move(int offset, VDSMoveType type) {
        const Verdict verdict = isChanged ? Write() : Fine;
        const bool isHidden = Pick(8) == 0;
        query.SetTargetsEnabled(!isHidden);
        const bool isFound =
            Pick(4) ? query.Move(offset, true, type, true) : query.Fetch(offset, true, type, true);
        query.SetTargetsEnabled(true);
        if (isHidden)
            SeeOthers();
        if (verdict != Refused)
            return Look();
        EXPECT_FALSE(isFound);
    }

    void Update() {
        const Verdict verdict = IsEditing() ? Write() : Refused;
        EXPECT_EQ(query.Update(), verdict < GivenUp) << TellErrors(query);
        if (verdict != Refused)
            LookAtSameRow();
    }

    void Cancel() {
        EXPECT_EQ(query.CancelUpdate(), IsEditing());
        if (IsEditing())
            LookAtSameRow();
    }

    // A new row goes on, and so does what was typed where there is none.
    void Refresh() {
        const bool goesOn = isAdding || (isChanged && (query.GetBOF() || query.GetEOF()));
        const Verdict verdict = isChanged && !goesOn ? Write() : Fine;
        const int way = Pick(3);
        if (way == 0)
            query.Refresh();
        else if (way == 1)
            query.RefreshTargets(true);
        else
            query.SetAutoRefresh(false), query.SetAutoRefresh(true);
        if (verdict != Refused && !goesOn)
            LookAtSameRow();
    }

    void Add() {
        if (IsEditing())
            return;
        const bool copies = IsOnRow() && Pick(2);
        EXPECT_TRUE(query.Add(copies, Pick(2))) << TellErrors(query);
        isAdding = true;
        if (!copies)
            seen = {"null", "null"};
        else
            isChanged = query.SetValue(3, seen.amount.c_str());
    }

    void Delete() {
        const bool canDelete = !IsEditing() && IsUpToDate();
        if (!IsEditing() && !IsOnRow())
            return;
        EXPECT_EQ(query.Delete(), canDelete) << TellErrors(query);
        if (!canDelete)
            return;
        Erase(current);
        Look();
    }

    void Search() {
        if (isAdding) {
            EXPECT_FALSE(query.SearchUsingTargets());
            return;
        }
        if (Pick(2)) {
            query.SearchUsingTargets();  // for what was typed
            return Look();
        }
        const Verdict verdict = isChanged ? Write() : Fine;
        EXPECT_EQ(query.Search("id", Pick(12), VStmtCondition::And, VStmtCompare::GreaterOrEqual),
                  verdict != Refused)
            << TellErrors(query);
        if (verdict != Refused)
            Look();
    }

    void Reopen() {
        const Verdict verdict = isChanged ? Write() : Fine;
        EXPECT_EQ(query.Resubmit(), verdict != Refused);
        if (verdict == Refused)
            return;
        query.MoveFirst();
        Look();
    }

    // --- What happens beside ---

    void AttachOrDetach() {
        if (Pick(3) == 0)
            return lists.clear();
        if (Pick(2)) {
            lists.push_back(std::make_unique<List>(query, 6 * Pick(2)));
            return;
        }
        Box late(query, "name");
        if (!isChanged) {
            EXPECT_EQ(late.text, seen.name);
        }
        VEventGenerator choices;
        VDataLookup lookup(&choices);
        lookup.SetDataColumns("id name");
        lookup.SetDataSource(&query);
        EXPECT_TRUE(lookup.FetchLookupItems());
    }

    void UseList() {
        if (lists.empty())
            return;
        List& list = *lists[Pick(static_cast<int>(lists.size()))];
        if (list.items.empty())
            return;
        const List::Item item = list.items[Pick(static_cast<int>(list.items.size()))];
        if (Pick(2))
            return list.ScrollTo(item.row, !IsEditing());  // what is edited stays anyway
        if (IsEditing())
            return;
        const bool isThere = table.contains(std::atoi(item.id.c_str()));
        Move(item.row, VDSMoveType::Absolute);
        if (isThere) {
            EXPECT_EQ(id.text, item.id);
        }
    }

    void LetOthersChange(int id) {
        outsider.Run("update o set name = 'theirs" + std::to_string(++texts) +
                     "' where id = " + std::to_string(id));
        Learn();
    }

    void EndTransaction() {
        const bool commits = Pick(2);
        if (!commits && !IsUpToDate())
            isOutdated = true;  // which a rollback doesn't change
        EXPECT_TRUE(commits ? transaction.Commit() : transaction.Rollback())
            << TellErrors(transaction);
        if (std::exchange(isPending, false))
            (commits ? committed : table) = commits ? table : committed;
        const std::set<int> added = std::exchange(addedRows, {});
        // What is typed stays, beside the old values.
        if (commits)
            return;
        // A row that it had added is gone, even if another one with the same ID comes back.
        if (!table.contains(current) ||
            (added.contains(current) && (isAdding || !std::atoi(id.text.c_str()))))
            current = 0;
        if (!isAdding)
            seen = current ? table[current] : Row{"null", "null"};
        SeeOthers();
    }

    // When the row is shown again, what a handler has made of the text takes its place, and what
    // others have written where nothing was typed.
    void SeeOthers() {
        if (corrected && lastName->text == corrected)
            typedName = corrected;
        if (!isChanged || isAdding)
            return;
        const Row shown = {typedName ? seen.name : name.text,
                           typedAmount ? seen.amount : amount.text};
        isOutdated |= std::exchange(seen, shown) != shown;
    }

    // The program reads all rows or shows the current one again, which doesn't disturb typing.
    void ReadInPassing() {
        const bool isHidden = Pick(2);
        query.SetTargetsEnabled(!isHidden);
        if (Pick(3) && query.BeginReading()) {
            for (bool isRow = query.MoveFirst(); isRow;)
                isRow = query.MoveNext();
            EXPECT_TRUE(query.EndReading() || !IsUpToDate());
        } else if (IsEditing()) {
            EXPECT_TRUE(query.RefreshTargets());
        }
        query.SetTargetsEnabled(true);
        SeeOthers();
    }

    void LetOthersWrite() {
        if (isPending)
            return;
        const int id = 1 + Pick(16);
        const int way = Pick(4);
        if (way > 1)
            return LetOthersChange(id);
        outsider.Run(way ? "delete from o where id = " + std::to_string(id)
                         : "insert into o (name, amount) values ('new" + std::to_string(++texts) +
                               "', 50)");
        Learn();
    }

    std::string Step() {
        const int step = Pick(28);
        if (step < 6)
            return Type(), "typed";
        if (step < 11) {
            const int offset = Pick(20) - 10;
            const auto type = static_cast<VDSMoveType>(1 + Pick(6));
            Move(offset, type);
            return "moved " + std::to_string(int(type)) + " by " + std::to_string(offset);
        }
        switch (step) {
        case 11: return Update(), "updated";
        case 12: return Cancel(), "cancelled";
        case 13: return Refresh(), "refreshed";
        case 14:
        case 15: return Add(), "added";
        case 16: return Delete(), "deleted";
        case 17: return Search(), "searched";
        case 18: return Reopen(), "reopened";
        case 19: AttachOrDetach(); break;
        case 20:
        case 21: UseList(); break;
        case 22: EndTransaction(); break;
        case 23:
        case 24: ReadInPassing(); break;
        default: return LetOthersWrite(), "others wrote";
        }
        // Reading other rows may have shown that others have changed this one.
        if (!IsEditing())
            LookAtSameRow();
        return step == 19   ? "attached"
               : step == 22 ? "ended transaction"
               : step > 22  ? "read in passing"
                            : "used a list";
    }

    void Check() {
        EXPECT_EQ(ReadTable(outsider.Run("select * from o")), isPending ? committed : table);
        EXPECT_EQ(ReadTable(ReadOwn()), table);
        EXPECT_EQ((Row{lastName->text, amount.text}), GetWanted());
        if (!typedName) {
            EXPECT_EQ(name.text, sameName.text);
        }
        EXPECT_EQ(validations, validationsWanted);
        EXPECT_EQ(query.GetEditMode() != VDSEditMode::None, IsEditing());
    }

    std::mt19937 random{GetParam()};
    Table table;
    Table committed;
    bool isPending = false;                 // something isn't committed
    std::set<int> addedRows;                // since the last transaction ended
    std::map<int, std::set<Row>> versions;  // that each row ever had

    // What the form showed when nothing was edited, and what was typed since.
    int current = 0;
    Row seen;
    std::optional<std::string> typedName, typedAmount;
    bool isAdding = false;
    bool isChanged = false;
    bool isOutdated = false;  // others have changed the row, and all that shows that is gone
    std::optional<std::string> corrected;
    bool isOvertaken = false;  // others are about to change the row before it is written
    int texts = 0;
    int validations = 0;
    int validationsWanted = 0;

    VQuery query{&transaction};
    Box id{query, "id"}, name{query, "name"}, amount{query, "amount"}, sameName{query, "name"};
    Box* lastName = &name;  // into which a name was typed
    std::vector<std::unique_ptr<List>> lists;
};

TEST_P(VODBCFormTest, StoresWhatWasTypedAndValidated) {
    std::string steps;
    for (int i = 0; i < 200 && !HasFailure(); ++i) {
        steps += Step() + ", ";
        Check();
    }
    if (HasFailure())
        std::cerr << steps << "\n" << TellErrors(query);
}

INSTANTIATE_TEST_SUITE_P(Seeds, VODBCFormTest, testing::Range(1u, 21u));

}  // namespace
