#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "vbasequery.h"
#include "vdatatarget.h"
#include "vtransaction.h"

namespace {

// Database systems for tests: each has a table of one column with three rows, which tell its name.
template <char Name>
class SmallTransaction : public VTransaction {
public:
    bool Create(uintptr_t, uintptr_t) override { return true; }
    VString GetDBMSName() const override { return VString() + Name; }
    bool Disconnect(bool) override { return true; }
};

template <char Name>
class SmallQuery : public VBaseQuery {
public:
    explicit SmallQuery(VQuery* facade) : VBaseQuery(facade) { living++; }
    ~SmallQuery() override { living--; }

    static inline int living = 0;

    bool Create(VTransaction*) override { return true; }
    bool Open(bool, bool sameColumns) override {
        fState = Opened;
        fFacade->DataOpen(sameColumns);
        return true;
    }
    bool Close(bool, bool sameColumns) override {
        if (!GetOpened())
            return false;
        fState = NewState;
        return fFacade->DataClose(sameColumns);
    }
    bool Move(int32_t row, bool, VDSMoveType, bool) override {
        fCurrentRow = row;
        return fFacade->DataAvailable(row, VDataAction::Moved, VDataReason::RowAvailable, false);
    }
    short GetColumnCount() const override { return 1; }
    VDataValue GetValue(short, int) const override {
        VString text;
        text.Sprintf("%c%d", Name, fCurrentRow);
        return text;
    }
};

template <char Name>
void RegisterSystem() {
    auto serves = [](const VString& name) { return name == (VString() + Name); };
    static auto isServed = serves;
    VTransactionFactory::Register([](const VString& name, VTransaction*) -> VTransaction* {
        return isServed(name) ? new SmallTransaction<Name> : nullptr;
    });
    VQueryFactory::Register([](const VString& name, VQuery* facade) -> VQuery* {
        return isServed(name) ? new SmallQuery<Name>(facade) : nullptr;
    });
}

const bool areRegistered = (RegisterSystem<'B'>(), RegisterSystem<'R'>(), true);

// Shows the first column as bound controls do.
class Label : public VEventGenerator {
public:
    explicit Label(VDataSource& source) {
        SetEventHandler(DataAvailableEvent, this, &Label::Show);
        SetEventHandler(DataCloseEvent, this, &Label::Empty);
        target.SetDataColumns("1");
        target.SetDataSource(&source);
    }

    bool Show(VObject*, VDataAvailableEventData* data) {
        text = data->Source->GetValue(1).GetCHAR();
        return true;
    }
    bool Empty(VObject*, VEventData*) {
        text = "";
        return true;
    }

    VDataTargetCell target{this};
    VString text = "";
};

TEST(VQuery, AnswersWithoutADatabase) {
    VQuery query;
    EXPECT_TRUE(query.GetEOF());
    EXPECT_TRUE(query.GetReadOnly());
    EXPECT_TRUE(query.GetForwardOnly());
    EXPECT_FALSE(query.GetBOF());
    EXPECT_FALSE(query.Open());
    EXPECT_EQ(query.GetRowsetSize(), 1);
    EXPECT_EQ(query.GetRowCount(), -1);
    EXPECT_EQ(query.GetColumnIndex("x"), -1);
    EXPECT_TRUE(query.GetSQL().GetEmpty());
    bool isThere = true;
    EXPECT_EQ(query.GetNumericOption(9, &isThere), 0);
    EXPECT_FALSE(isThere);
    isThere = true;
    EXPECT_EQ(query.GetOptionID("Timeout", &isThere), 0);
    EXPECT_FALSE(isThere);

    VTransaction transaction;
    EXPECT_FALSE(transaction.SetDBMSName("unheard of"));
    EXPECT_STREQ(transaction.GetDBMSName().GetAnsiText(), "ODBC");
    EXPECT_EQ(transaction.GetLoginPrompt(), VTLoginPrompt::CompleteRequired);
    EXPECT_TRUE(transaction.Disconnect());
}

TEST(VQuery, ChangesItsDatabaseUnderItsTargets) {
    auto* transaction = new VTransaction;
    ASSERT_TRUE(transaction->SetDBMSName("B"));
    VQuery first(transaction), second(transaction);
    Label firstLabel(first), secondLabel(second);
    auto show = [&](int32_t row) {
        for (VQuery* query : {&first, &second})
            EXPECT_TRUE(query->Open() && query->Move(row, true, VDSMoveType::Absolute, true));
        return std::string(firstLabel.text.GetAnsiText()) + secondLabel.text.GetAnsiText();
    };
    EXPECT_EQ(show(2), "B2B2");

    EXPECT_FALSE(transaction->SetDBMSName("G"));
    EXPECT_EQ(SmallQuery<'B'>::living, 2);
    EXPECT_TRUE(transaction->SetDBMSName("R"));
    EXPECT_EQ(first.GetTransactionObject(), transaction);
    EXPECT_EQ(SmallQuery<'B'>::living, 0);
    EXPECT_TRUE(firstLabel.text.GetEmpty());
    EXPECT_FALSE(first.GetOpened());
    EXPECT_EQ(show(3), "R3R3");

    delete transaction;
    EXPECT_EQ(SmallQuery<'R'>::living, 0);
    EXPECT_EQ(first.GetTransactionObject(), nullptr);
    EXPECT_TRUE(firstLabel.text.GetEmpty());
    EXPECT_EQ(firstLabel.target.GetDataSource(), &first);
}

TEST(VQuery, MayEndWhileItLosesItsDatabase) {
    struct Form : VEventGenerator {
        explicit Form(VTransaction& transaction) {
            for (auto& query : queries) {
                query = std::make_unique<VQuery>(&transaction);
                query->Open();
            }
            SetEventHandler(DataCloseEvent, this, &Form::End);
            target.SetDataSource(queries[1].get());
        }
        bool End(VObject*, VEventData*) {
            for (auto& query : queries)
                query.reset();
            return true;
        }
        VDataTarget target{this, VDataTargetType::Navigator};
        std::unique_ptr<VQuery> queries[3];
    };
    VTransaction transaction;
    transaction.SetDBMSName("B");
    Form form(transaction), other(transaction);
    EXPECT_TRUE(transaction.SetDBMSName("R"));
    EXPECT_EQ(SmallQuery<'B'>::living + SmallQuery<'R'>::living, 0);

    Form last(transaction);
    last.queries[1]->SetTransactionObject(nullptr);
    EXPECT_EQ(SmallQuery<'R'>::living, 0);
}

TEST(VBaseQuery, FindsTheTableOfItsStatement) {
    const struct {
        const char* sql;
        const char* table;
    } cases[] = {
        {"select * from orders where x = 1", "orders"},
        {"select *\nFROM\torders;", "orders"},
        {"select a from t1, t2", ""},
        {"select \" from x\" from \"Order Details\" o", "\"Order Details\""},
        {"select a from (select b from c) d", ""},
        {"delete", ""},
    };
    SmallQuery<'B'> query(nullptr);
    for (auto& c : cases) {
        query.SetSQL(c.sql);
        EXPECT_STREQ(query.GetTableNameFromStatement().GetAnsiText(), c.table) << c.sql;
    }
}

TEST(VBaseQuery, KeepsOptionsForItsStatement) {
    SmallQuery<'B'> query(nullptr);
    bool isThere = false;
    EXPECT_TRUE(query.SetNumericOption(0x10003, 500));
    EXPECT_EQ(query.GetBindLimit(), 500);
    EXPECT_EQ(query.GetNumericOption(0x10002, &isThere), 1);
    EXPECT_TRUE(isThere);
    EXPECT_FALSE(query.SetNumericOption(7, 1));

    EXPECT_FALSE(query.ThreadLock(true, 100));
    EXPECT_TRUE(query.SetThreadSafe(true));
    EXPECT_TRUE(query.ThreadLock(false, 0));
    EXPECT_TRUE(query.SetThreadSafe(false));
    EXPECT_TRUE(query.ThreadUnlock());
    EXPECT_FALSE(query.GetThreadSafe());
}

TEST(VBaseQuery, TellsItsProxyWhichQueryEnds) {
    struct Proxy : VICursorProxyBase {
        bool ReleaseQuery(VQuery* query) override {
            released = query;
            return true;
        }
        VQuery* released = nullptr;
    } proxy;
    VTransaction transaction;
    transaction.SetDBMSName("B");
    VQuery query(&transaction);
    EXPECT_TRUE(query.SetICursorProxy(&proxy));
    query.Destroy();
    EXPECT_EQ(proxy.released, &query);
}

}  // namespace
