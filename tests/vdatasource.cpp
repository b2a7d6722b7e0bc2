/*
 * Drives a MemorySource through the targets attached to it and checks what the targets show, what
 * reaches the rows and who is told. Small owners such as Field attach a target, answer its events
 * and mark it as changed; a later move or Update then asks for the new value. The plain tests
 * check single rules with fixed data. Two fixtures run seeded random steps: one compares the
 * source with a vector of texts, the other lets event handlers destroy targets and the source
 * while events are still being sent.
 */
#include "vdatasource.h"

#include <gtest/gtest.h>
#include <memory>
#include <random>
#include <string>

#include "memorysource.h"

namespace {

// A field of a form, as an application might make one: it shows a column of the current row and
// writes it back when it was edited.
class Field : public VEventGenerator {
public:
    // The handlers and the column are in place before the source is attached, so the field can
    // answer from the first event on. This matters when the source is already open, as a new field
    // then has to show the current row without a further move.
    Field(VDataSource& source, const char* column) {
        SetEventHandler(DataAvailableEvent, this, &Field::Show);
        SetEventHandler(DataRequestEvent, this, &Field::Write);
        SetEventHandler(DataCloseEvent, this, &Field::Empty);
        fTarget.SetDataColumns(column);
        fTarget.SetDataSource(&source);
    }

    const VString& GetText() const { return fText; }
    // Nothing is written yet. The mark makes the source send DataRequestEvent when the row is left
    // or updated, and Write then hands over the text.
    void Type(const VString& text) {
        fText = text;
        fTarget.SetDataChanged(true);
    }
    VDataTargetCell& GetTarget() { return fTarget; }

private:
    bool Show(VObject*, VDataAvailableEventData* data) {
        if (data->Reason == VDataReason::RowAvailable || data->Reason == VDataReason::NoRow) {
            fText = fTarget.GetSourceValue().GetCHAR();
            // The text now equals the source, so the mark is taken away; otherwise the next move
            // would write it back like an edit.
            fTarget.SetDataChanged(false);
        }
        return true;
    }
    bool Write(VObject*, VDataRequestEventData*) { return fTarget.SetSourceValue(fText); }
    bool Empty(VObject*, VEventData*) {
        fText = "";
        return true;
    }

    VDataTargetCell fTarget{this};
    VString fText;
};

TEST(VDataSource, ShowsAndStoresTheValuesOfAForm) {
    MemorySource orders{{"Customer"}, {"Amount", SQL_INTEGER}};
    orders.AppendRow({"Smith", 12});
    orders.AppendRow({"Jones", 7});

    Field customer(orders, "Customer"), amount(orders, "Amount");
    orders.Open();
    orders.MoveNext();
    EXPECT_EQ(customer.GetText(), "Smith");

    amount.Type("15");
    orders.MoveNext();
    EXPECT_EQ(orders.GetRows()[0].values[1], VDataValue(15));
    EXPECT_EQ(amount.GetText(), "7");

    // An INTEGER column refuses this text. Update is expected to return true all the same: the
    // refusal shows in the error list, and the field is back at 7, the value of the second row.
    amount.Type("many");
    EXPECT_TRUE(orders.Update());
    EXPECT_EQ(orders.GetErrorList()[0].GetErrorMessage(), "This is no value for Amount.");
    EXPECT_EQ(amount.GetText(), "7");
}

TEST(VDataSource, NamesTheColumnThatRefusesWhatWasTyped) {
    struct Picky : VEventGenerator {
        explicit Picky(VDataSource& source) {
            SetEventHandler(DataOpenEvent, this, &Picky::Bind);
            SetEventHandler(DataRequestEvent, this, &Picky::Refuse);
            target.SetDataSource(&source);
        }
        bool Bind(VObject*, VDataOpenEventData* data) {
            return data->Source->BindTarget(&target, column, VDataType::CHAR);
        }
        bool Refuse(VObject*, VDataRequestEventData* data) {
            // The refusal travels in the result of the event; the handler itself returns true, as
            // it did handle the request.
            data->result = 0;
            return true;
        }
        short column = 1;
        VDataTargetCell target{this};
    };
    MemorySource source{{"A"}, {"B"}};
    Picky box(source);
    for (box.column = 1; box.column <= 2; ++box.column) {
        // Bind runs on DataOpenEvent, so the source is reopened in both rounds to bind the target
        // to column 1 and then to column 2.
        source.Open();
        box.target.SetDataChanged(true);
        source.DataRequest(VDataAction::None, VDataReason::None, false);
        EXPECT_EQ(source.GetRefusedColumn(), box.column);
        source.Close();
    }
}

struct Listener : VEventGenerator {
    explicit Listener(VDataTargetType type) : target(this, type) {
        SetEventHandler(DataAvailableEvent, this, &Listener::Available);
    }
    bool Available(VObject*, VDataAvailableEventData* data) {
        heard += std::to_string(static_cast<int>(data->Reason)) + ' ';
        return true;
    }
    std::string heard;
    VDataTarget target;
};

TEST(VDataSource, TellsOnlyTheTargetsConcerned) {
    MemorySource source{{"A"}};
    Listener cell(VDataTargetType::Cell), column(VDataTargetType::Column),
        navigator(VDataTargetType::Navigator);
    for (Listener* listener : {&cell, &column, &navigator})
        listener->target.SetDataSource(&source);

    // The move is heard by all three targets as 1, LoadBegins by the column alone as 2, and
    // EditModeChanged by the navigator alone as 6.
    EXPECT_TRUE(source.DataAvailable(1, VDataAction::Moved, VDataReason::None, false));
    EXPECT_TRUE(source.DataAvailable(0, VDataAction::Loaded, VDataReason::LoadBegins, true));
    EXPECT_TRUE(source.DataAvailable(0, VDataAction::None, VDataReason::EditModeChanged, false));
    EXPECT_EQ(cell.heard, "1 ");
    EXPECT_EQ(column.heard, "1 2 ");
    EXPECT_EQ(navigator.heard, "1 6 ");

    // A target whose owner has no handler left makes the call return false, but the navigator must
    // still be told.
    cell.RemoveAllEventHandlers();
    EXPECT_FALSE(source.DataAvailable(1, VDataAction::Moved, VDataReason::None, false));
    EXPECT_EQ(navigator.heard, "1 6 1 ");
    source.SetTargetsEnabled(false);
    EXPECT_FALSE(source.DataAvailable(1, VDataAction::Moved, VDataReason::None, false));
    EXPECT_EQ(navigator.heard, "1 6 1 ");
}

TEST(VDataSource, MayEndWhenSomebodyStartsToEdit) {
    struct Navigator : VEventGenerator {
        Navigator() {
            source->AppendRow({"a"});
            source->Open();
            source->MoveFirst();
            SetEventHandler(DataAvailableEvent, this, &Navigator::End);
            target.SetDataSource(source.get());
        }
        bool End(VObject*, VDataAvailableEventData* data) {
            if (data->Reason == VDataReason::EditModeChanged)
                source.reset();
            return true;
        }
        // Declared before the target, so that the target goes first when a Navigator ends.
        std::unique_ptr<MemorySource> source{new MemorySource{{"A"}}};
        VDataTarget target{this, VDataTargetType::Navigator};
    };
    Navigator navigator;
    Field field(*navigator.source, "A");
    // The first change starts editing, which tells the navigator, whose handler deletes the
    // source. SetDataChanged is still running at that moment and has to come back with the field's
    // target detached.
    field.Type("b");
    EXPECT_EQ(field.GetTarget().GetDataSource(), nullptr);
}

TEST(VDataSource, KeepsTheColumnsThatTargetsNeed) {
    MemorySource source{{"A"}};
    VDataTarget a(nullptr, VDataTargetType::Cell), b(nullptr, VDataTargetType::Cell),
        c(nullptr, VDataTargetType::Cell);
    EXPECT_FALSE(source.BindTarget(&a, 3, VDataType::CHAR));
    for (VDataTarget* target : {&a, &b, &c})
        EXPECT_TRUE(target->SetDataSource(&source));
    EXPECT_TRUE(source.AddTarget(&a));
    EXPECT_TRUE(source.BindTarget(&a, 3, VDataType::CHAR));
    EXPECT_TRUE(source.BindTarget(&b, 5, VDataType::CHAR));
    EXPECT_TRUE(source.BindTarget(&c, 3, VDataType::ULONG));
    // Column -1, the index of an unknown name, is accepted but leaves no entry in the list below.
    EXPECT_TRUE(source.BindTarget(&c, -1, VDataType::CHAR));

    auto bound = [&] {
        std::string columns;
        for (vllist_node* node = source.GetBindListHeader().head; node; node = node->next) {
            auto* entry = static_cast<VDataSource::VBindEntry*>(node);
            columns += std::to_string(entry->column) + (entry->target == &a   ? "a "
                                                        : entry->target == &b ? "b "
                                                                              : "c ");
        }
        return columns;
    };
    // The entries are ordered by column, and within column 3 the newer one comes first: c was
    // bound after a and precedes it.
    EXPECT_EQ(bound(), "3c 3a 5b ");
    a.SetDataSource(nullptr);
    EXPECT_EQ(bound(), "3c 5b ");
    source.DataClose(false);
    EXPECT_EQ(bound(), "");
}

TEST(VDataSource, FindsColumnsByNameOrNumber) {
    MemorySource source{{"Name"}, {"City"}, {"1"}};
    // A name wins over a number: "1" is the name of the third column and gives 3, while "2" names
    // no column and counts as a position. Case is ignored. 0 comes back as it is, but 4 lies
    // beyond the three columns and gives -1, like the empty name.
    struct {
        const char* name;
        int index;
    } cases[] = {{"city", 2}, {"Name", 1}, {"1", 3}, {"2", 2}, {"0", 0}, {"4", -1}, {"", -1}};
    for (auto& c : cases)
        EXPECT_EQ(source.GetColumnIndex(c.name), c.index) << c.name;
    EXPECT_EQ(source["CITY"].GetIndex(), 2);
    EXPECT_EQ(source["Street"].GetIndex(), -1);
}

// A user who browses and edits, while the program opens and closes windows with the same data.
class RandomEditing : public testing::TestWithParam<unsigned> {
protected:
    static constexpr int kRows = 10000;

    int Random(int count) { return fRandom() % count; }
    std::string NewText() { return "new " + std::to_string(++fTexts); }
    int GetRow() const { return fSource.GetCurrentRow(); }

    // fExpected is the model to compare with. Its element i belongs to row i + 1, as the source
    // counts rows from 1.
    void SetUp() override {
        for (int i = 0; i < kRows; ++i) {
            fExpected.push_back("row " + std::to_string(i));
            fSource.AppendRow({fExpected.back().c_str()});
        }
        fSource.Open();
        OpenWindow();
    }

    void OpenWindow() { fFields.push_back(std::make_unique<Field>(fSource, "Text")); }

    // One window has to stay, since other steps pick a field with Random(fFields.size()), which
    // would divide by zero without any.
    void CloseWindow() {
        if (fFields.size() > 1)
            fFields.erase(fFields.begin() + Random(fFields.size()));
    }

    void Browse() {
        switch (Random(8)) {
        case 0: fSource.MoveFirst(); break;
        case 1: fSource.MoveLast(); break;
        case 2:
        case 3: fSource.MovePrevious(); break;
        case 4: fSource.MoveRelative(Random(200) - 100); break;
        case 5: fSource.Move(1 + Random(kRows), true, VDSMoveType::Absolute, true); break;
        default: fSource.MoveNext(); break;
        }
    }

    void EditRow() {
        if (fSource.GetNull())
            return;
        std::string text = NewText();
        fFields[Random(fFields.size())]->Type(text.c_str());
        // This has to come before the move below, which changes the row number.
        fExpected[GetRow() - 1] = text;
        ++fEdits;
        Random(2) ? fSource.MoveNext() : fSource.Update();
    }

    void GiveUpEditing() {
        if (fSource.GetNull())
            return;
        fFields[Random(fFields.size())]->Type("never mind");
        // The typed text must vanish from the fields without a request to the targets, so neither
        // fExpected nor fEdits changes here.
        fSource.CancelUpdate();
    }

    void AddRow() {
        // Before the first row, adding works: row is 0 and the new text goes to the front. Past
        // the last row, the position would lie behind the end of fExpected.
        if (fSource.GetEOF())
            return;
        int row = GetRow();
        EXPECT_TRUE(fSource.Add());
        std::string text = NewText();
        fFields[Random(fFields.size())]->Type(text.c_str());
        // The new row follows the current one: added at row 3 it becomes row 4, which is element 3
        // here.
        fExpected.insert(fExpected.begin() + row, text);
        ++fEdits;
        EXPECT_TRUE(fSource.Update());
    }

    void DeleteRow() {
        if (fSource.GetNull())
            return;
        fExpected.erase(fExpected.begin() + GetRow() - 1);
        EXPECT_TRUE(fSource.Delete());
    }

    void Step() {
        switch (Random(16)) {
        case 0: return OpenWindow();
        case 1: return CloseWindow();
        case 2:
        case 3: return EditRow();
        case 4: return GiveUpEditing();
        case 5: return AddRow();
        case 6: return DeleteRow();
        default: return Browse();
        }
    }

    void Check() {
        VString expected = fSource.GetNull() ? "" : fExpected[GetRow() - 1].c_str();
        for (auto& field : fFields)
            EXPECT_EQ(field->GetText(), expected) << "row " << GetRow();
        // A stored edit costs exactly one request; browsing, cancelling and opening windows must
        // not cause more.
        EXPECT_EQ(fSource.requests, fEdits);
    }

    std::minstd_rand fRandom{GetParam()};
    MemorySource fSource{{"Text"}};
    // Declared after the source, so the fields are destroyed while it still exists.
    std::vector<std::unique_ptr<Field>> fFields;
    std::vector<std::string> fExpected;
    int fTexts = 0;
    int fEdits = 0;
};

TEST_P(RandomEditing, ShowsAndKeepsEverything) {
    for (int i = 0; i < 3000 && !HasFailure(); ++i) {
        Step();
        Check();
    }
    fSource.Update();
    ASSERT_EQ(fSource.GetRows().size(), fExpected.size());
    for (size_t i = 0; i < fExpected.size(); ++i)
        EXPECT_EQ(fSource.GetRows()[i].values[0].GetCHAR(), fExpected[i].c_str()) << i;
}

INSTANTIATE_TEST_SUITE_P(VDataSource, RandomEditing, testing::Range(1u, 5u));

TEST(VDataSource, IsWalkedInBothDirections) {
    MemorySource source{{"Number", SQL_INTEGER}};
    for (int i = 1; i <= 10000; ++i)
        source.AppendRow({i});
    Field field(source, "1");
    source.Open();
    int row = 0;
    while (source.MoveNext())
        ASSERT_EQ(field.GetText().GetLong(), ++row);
    EXPECT_EQ(row, 10000);
    // The walk forward ended behind row 10000, so the first step back must show 10000 again, and
    // row then counts down to 0.
    while (source.MovePrevious())
        ASSERT_EQ(field.GetText().GetLong(), row--);
    EXPECT_EQ(row, 0);
}

// Each of its targets may end others or the whole source whenever it is told something.
class RandomEnds : public testing::TestWithParam<unsigned> {
protected:
    struct Victim : VEventGenerator {
        explicit Victim(RandomEnds& test) : test(test), target(test.MakeTarget(this)) {
            // The events are taken as one unbroken range of numbers; one that is added outside of
            // it would go unheard here.
            for (VEventID event = DataAvailableEvent; event <= DataGuardRowEvent; ++event)
                SetEventHandler(event, this, &Victim::Hear);
            target->SetDataColumns("1");
        }
        // The event is checked before Act, which may replace the source or delete this very
        // object. After Act no member may be touched.
        bool Hear(VObject*, VDataEventData* data) {
            EXPECT_EQ(data->Source, test.fSource.get());
            EXPECT_EQ(data->Target, target.get());
            if (auto* table = dynamic_cast<VDataTargetTable*>(target.get());
                table && data->eventID == DataOpenEvent)
                table->BindToSource();
            test.Act();
            return true;
        }
        void Write() {
            if (auto* table = dynamic_cast<VDataTargetTable*>(target.get()))
                table->SetSourceValue(0, "new");
            else if (auto* cell = dynamic_cast<VDataTargetCell*>(target.get()))
                cell->SetSourceValue("new");
        }

        RandomEnds& test;
        std::unique_ptr<VDataTarget> target;
    };

    std::unique_ptr<VDataTarget> MakeTarget(VEventGenerator* owner) {
        switch (Random(5)) {
        case 0: return std::make_unique<VDataTargetCell>(owner);
        case 1: return std::make_unique<VDataTargetColumn>(owner);
        case 2: return std::make_unique<VDataLookup>(owner);
        case 3: return std::make_unique<VDataTarget>(owner, VDataTargetType::Navigator);
        }
        auto table = std::make_unique<VDataTargetTable>(owner);
        // The kept rows are set first, since the guard rows may be at most a third of them: 3
        // allow 1.
        table->SetDataKeptRows(3);
        table->SetDataGuardRows(1);
        table->SetDataTrackRow(true);
        return table;
    }

    int Random(int count) { return fRandom() % count; }

    void Act() {
        // An action can send events whose handlers act again. The whole nest shares this counter,
        // so the recursion ends after 300 actions.
        if (++fActions > 300)
            return;
        Victim& victim = *fVictims[Random(fVictims.size())];
        switch (Random(16)) {
        case 0: fSource = MakeSource(); break;
        case 1:
        case 2: fVictims[Random(fVictims.size())] = std::make_unique<Victim>(*this); break;
        case 3: victim.target->SetDataSource(nullptr); break;
        case 4: victim.target->SetDataChanged(true); break;
        case 5: fSource->Update(); break;
        case 6: fSource->Close(); break;
        case 7: fSource->Open(); break;
        case 8: fSource->MoveNext(); break;
        case 9: fSource->MoveFirst(); break;
        case 10: victim.Write(); break;
        default: victim.target->SetDataSource(fSource.get()); break;
        }
    }

    static std::unique_ptr<MemorySource> MakeSource() {
        auto source = std::make_unique<MemorySource>(
            std::initializer_list<MemorySource::ColumnInfo>{{"Text"}});
        for (int i = 0; i < 5; ++i)
            source->AppendRow({i});
        return source;
    }

    std::minstd_rand fRandom{GetParam()};
    int fActions = 0;
    std::vector<std::unique_ptr<Victim>> fVictims;
    // Declared last, so at the end the source goes before the victims, with targets still
    // attached. The counter is above 300 by then, and the handlers no longer act.
    std::unique_ptr<MemorySource> fSource = MakeSource();
};

TEST_P(RandomEnds, LeaveNoTargetOrSourceBehind) {
    for (int i = 0; i < 6; ++i)
        fVictims.push_back(std::make_unique<Victim>(*this));
    for (int round = 0; round < 300; ++round) {
        // The previous round left the counter above 300, where Act does nothing, so it has to
        // start anew.
        fActions = 0;
        while (fActions <= 300)
            Act();
    }
}

INSTANTIATE_TEST_SUITE_P(VDataSource, RandomEnds, testing::Range(1u, 5u));

}  // namespace
