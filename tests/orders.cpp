#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <sys/wait.h>
#include <unistd.h>

#include "child-test.h"
#include "company.h"
#include "events.h"
#include "mainform.h"
#include "progress.h"
#include "shop.h"
#include "vbstring.h"
#include "voleprogrammable.h"
#include "vquery.h"
#include "vtransaction.h"
#include "winerror.h"
#include "winuser.h"

namespace {

using namespace testing_platform;

// A client of examples/orders.
class Customer : public VObject {
public:
    Customer() { fShop.SetOleEventHandler(this, 0, 1, &Customer::OrderAdded); }

    bool Enter() { return fShop.Create("Orders.Shop") && fShop.IDofName("Add", fAdd); }
    void Leave() { fShop.Destroy(); }

    int Order(const char* name) {
        VBString customer(name);
        constexpr unsigned short kTypes[] = {VT_BSTR, VT_R8};
        int number = 0;
        EXPECT_TRUE(fShop.Method(fAdd, 2, kTypes, VT_I4, &number, &customer, 120.0));
        return number;
    }

    // Waits until it knows of so many orders.
    void Hear(size_t count) {
        for (int i = 0; i < 2000 && heard.size() < count; ++i) {
            usleep(10'000);
            HandleMessages();
        }
        EXPECT_EQ(heard.size(), count);
    }

    std::vector<int> heard;

private:
    void OrderAdded(unsigned int, long, VVariant* arguments, int) {
        heard.push_back(arguments[0]);
        if (heard.size() == 1)
            Order("Inner");
    }

    VOleProgrammableObject fShop;
    long fAdd = 0;
};

TEST(Client, DISABLED_StandsStill) {
    Customer customer;
    EXPECT_TRUE(customer.Enter());
    raise(SIGSTOP);
}

TEST(Orders, AreTakenFromOtherProgramsAndToldOnce) {
    const std::filesystem::path program(ORDERS), home = getenv("HOME");
    for (const char* file : {"orders", "orders.tlb"})
        std::filesystem::copy_file(program.parent_path() / file, home / file);
    ASSERT_EQ(std::system((home / "orders -RegServer").c_str()), 0);

    Customer customer;
    ASSERT_TRUE(customer.Enter());
    const int first = customer.Order("Outer");
    customer.Hear(2);
    EXPECT_EQ(customer.Order("Last"), first + 2);
    customer.Hear(3);
    EXPECT_EQ(customer.heard, (std::vector{first, first + 1, first + 2}));

    // One who listens and stands still keeps nobody else from ordering.
    const pid_t idle = fork();
    if (!idle) {
        execl("/bin/sh", "sh", "-c", ("exec " + ChildCommand("StandsStill")).c_str(), nullptr);
        _exit(1);
    }
    int state = 0;
    ASSERT_EQ(waitpid(idle, &state, WUNTRACED), idle);
    ASSERT_TRUE(WIFSTOPPED(state));
    customer.Order("Another");
    customer.Hear(4);
    customer.Order("One more");
    customer.Hear(5);
    kill(idle, SIGKILL);
    waitpid(idle, nullptr, 0);

    // Whoever types a name in capital letters means the same customer.
    customer.Order("Müller");
    customer.Order("MÜLLER");
    VTransaction company;
    company.Create("ODBC");
    company.SetConnectParams("DATABASE=" + VString((home / "company.db").c_str()));
    ASSERT_TRUE(company.Connect());
    VQuery names(&company);
    names.SetSQL("select name from customers where name like 'müller'");
    ASSERT_TRUE(names.Open());
    EXPECT_EQ(names.GetRowCount(true), 1);
    customer.Leave();

    const std::string all = "for i in 1 2 3 4 5; do " AUTOMATE " & all=\"$all $!\"; done; "
                            "for each in $all; do wait $each || exit 1; done";
    EXPECT_EQ(std::system(all.c_str()), 0);
}

// The window comes after half a second.
TEST(Progress, EndsWithTheTaskOrWhenThePersonHasEnough) {
    constexpr int kPieces = 6, kFailing = 4;
    const struct {
        int button;
        bool fails;
        unsigned long error;
    } cases[] = {{0, false, 0}, {0, true, ERROR_DISK_FULL}, {IDCANCEL, false, ERROR_CANCELLED}};
    for (const auto& [button, fails, error] : cases) {
        SCOPED_TRACE(error);
        int done = 0, doneInTime = 0;
        AnswerDialogs([button = button](const auto&) { return button; });
        Progress task(kPieces, [&, fails = fails](int number) {
            Sleep(doneInTime ? 0 : 150);
            SetLastError(ERROR_DISK_FULL);
            return ++done, !fails || number != kFailing;
        });
        EXPECT_EQ(task.Run(nullptr, "Task") ? 0 : GetLastError(), error);
        doneInTime = done;
        Sleep(20);
        HandleMessages();
        EXPECT_EQ(done, doneInTime);
    }
    AnswerDialogs(nullptr);
}

// The program's window with the books of a new company, where the person gives one answer to all
// questions.
struct OrdersForm : testing::Test {
    OrdersForm() {
        const std::string file = getenv("HOME") + std::string("/form.db");
        std::filesystem::remove(file);
        VString reason;
        EXPECT_TRUE(OpenCompany(company, ("C:" + file).c_str(), reason));
        Shop::Open(company, [] {});
        form = std::make_unique<MainForm>(company);
        HandleMessages();
        AnswerDialogs([this](const auto&) { return ++questions, answer; });
    }
    ~OrdersForm() override { AnswerDialogs(nullptr); }

    static void Do(const std::function<void()>& action) {
        action();
        HandleMessages();
    }

    VTransaction company;
    std::unique_ptr<MainForm> form;
    int questions = 0;
    int answer = IDCANCEL;
};

TEST_F(OrdersForm, AsksOnlyAboutWhatWasTyped) {
    const struct {
        const char* customer;  // whose orders are shown; null for the list of customers
        const char* typed;
        bool asks;
    } cases[] = {{"", "", false},
                 {"Harbour Inn", "", false},
                 {"", "Garden Club", true},
                 {"", "\t\t5", true},
                 {"", "\t\t\tFor the summer party", true},
                 {nullptr, "", false},
                 {nullptr, "\tTom Reed", true}};
    for (const auto& [customer, typed, asks] : cases) {
        SCOPED_TRACE(typed);
        if (customer)
            form->ShowOrders(customer);
        else
            Do([] {
                PressKeys({VK_MENU, 'F'});
                Type("c");
            });
        Do([] { PressKeys({VK_CONTROL, 'N'}); });
        Do([typed = typed] { Type(typed); });
        questions = 0;
        EXPECT_EQ(form->CallEventHandler(QueryCloseEvent, form.get()), asks);
        EXPECT_EQ(questions, asks);
        Do([] { PressKeys({VK_ESCAPE}); });
        EXPECT_EQ(questions, 2 * asks);
        answer = IDOK;
        Do([] { PressKeys({VK_ESCAPE}); });
        answer = IDCANCEL;
    }
}

TEST_F(OrdersForm, LeadsFromTheListToTheFields) {
    Do([] {
        PressKeys({VK_MENU, 'F'});
        Type("c");
    });
    Do([] { PressKeys({VK_RETURN}); });
    Do([] { Type("Miller\n"); });
    EXPECT_EQ(Ask(company, "select name from customers order by number").GetCHAR(), "Miller");
}

// Escape ends the first number.
TEST_F(OrdersForm, LeadsToTheTypedNumberAlsoWhenOthersHaveDeletedOrders) {
    VQuery(&company).Execute("delete from orders where number in (2, 3)");
    for (const char* number : {"4", "30"}) {
        Do([&] { Type(number); });
        Do([] { PressKeys({VK_ESCAPE}); });
    }
    Do([] { PressKeys({VK_MENU, 'A'}); });
    Do([] { Type("99\n"); });
    EXPECT_EQ(Ask(company, "select number from orders where amount = 99").GetSLONG(), 30);
}

TEST_F(OrdersForm, BeginsANumberAnewWhenItWasGivenUp) {
    Do([] { PressKeys({VK_MENU, 'A'}); });
    Do([] { Type("9"); });
    Do([] { PressKeys({VK_ESCAPE}); });
    Do([] { Type("5\n"); });
    EXPECT_EQ(Ask(company, "select amount from orders where number = 1").GetSLONG(), 5);
}

// The articles are stored before it, and stay when the person gives it up.
TEST_F(OrdersForm, HasTheAmountOfItsArticlesAlsoWhenItCouldNotBeSaved) {
    const struct {
        const char* change;  // by somebody else
        const char* day;
        const char* quantity;
    } cases[] = {{"update orders set paid = 1 - paid", "02/20/2027", "7\n"},
                 {"", "02/30/2027", "8\n"}};
    answer = IDOK;
    for (const auto& [change, day, quantity] : cases) {
        SCOPED_TRACE(day);
        Do([] { PressKeys({VK_F5}); });
        VQuery(&company).Execute(change);
        Do([] { PressKeys({VK_MENU, 'T'}); });
        Do([&] { Type(day); });
        for (int i = 0; i < 8; ++i)
            Do([] { PressKeys({VK_TAB}); });
        questions = 0;
        Do([] { PressKeys({VK_F2}); });
        Do([&] { Type(quantity); });
        EXPECT_EQ(questions, 1);
        Do([] { PressKeys({VK_ESCAPE}); });
        Do([] { PressKeys({VK_ESCAPE}); });
        EXPECT_EQ(Ask(company, "select amount from orders where number = 1").GetSLONG(),
                  Ask(company, "select sum(quantity * price) from lines where ordernumber = 1")
                      .GetSLONG());
    }
}

TEST_F(OrdersForm, HasTheAmountOfItsArticlesAlsoWhenItsWindowIsClosedInstead) {
    Do([] { PressKeys({VK_MENU, 'T'}); });
    Do([] { Type("02/30/2027"); });
    for (int i = 0; i < 8; ++i)
        Do([] { PressKeys({VK_TAB}); });
    Do([] { PressKeys({VK_F2}); });
    Do([] { Type("7\n"); });
    answer = IDNO;
    Do([] { PressKeys({VK_CONTROL, VK_F4}); });
    EXPECT_EQ(questions, 2);
    EXPECT_EQ(Ask(company, "select amount from orders where number = 1").GetSLONG(), 260);
}

TEST_F(OrdersForm, HasThePriceOfAnArticleThatIsSavedWhileItIsChosen) {
    Do([] { PressKeys({VK_MENU, 'R'}); });
    Do([] { Type("g"); });
    Do([] { PressKeys({VK_CONTROL, 'S'}); });
    EXPECT_EQ(Ask(company, "select price from lines order by number desc").GetSLONG(), 120);
    EXPECT_EQ(Ask(company, "select amount from orders where number = 1").GetSLONG(), 1360);
}

// A copy is paid as its order was.
TEST_F(OrdersForm, IsPaidAsItsCustomerDoesWhoseNameWasTypedLast) {
    Do([] { PressKeys({VK_CONTROL, 'N'}); });
    Do([] { PressKeys({VK_MENU, 'A'}); });
    Do([] { Type("5"); });
    Do([] { PressKeys({VK_MENU, 'C'}); });
    Do([] { Type("O'Neill\n"); });
    const char* const last = "select payment from orders order by number desc";
    EXPECT_EQ(Ask(company, last).GetCHAR(), "cash");

    VQuery(&company).Execute("update orders set payment = 'debit'");
    Do([] { PressKeys({VK_F5}); });
    Do([] { PressKeys({VK_CONTROL, 'D'}); });
    EXPECT_EQ(Ask(company, last).GetCHAR(), "debit");
}

TEST_F(OrdersForm, AddsNoArticleToAnOrderThatOthersHaveDeleted) {
    VQuery(&company).Execute("delete from orders where number = 1");
    Do([] { PressKeys({VK_MENU, 'R'}); });
    Do([] { Type("g\n"); });
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(Ask(company, "select count(*) from lines where ordernumber = 1").GetSLONG(), 0);
    Do([] { PressKeys({VK_ESCAPE}); });
    Do([] { PressKeys({VK_ESCAPE}); });
}

TEST_F(OrdersForm, TellsWhyAnArticleCannotBeStored) {
    VQuery(&company).Execute("update orders set amount = 50");
    Do([] { PressKeys({VK_F5}); });
    VQuery(&company).Execute("update lines set quantity = 2");
    Do([] { PressKeys({VK_MENU, 'T'}); });
    for (int i = 0; i < 7; ++i)
        Do([] { PressKeys({VK_TAB}); });
    Do([] { PressKeys({VK_F2}); });
    Do([&] { Type("3\n"); });
    EXPECT_EQ(questions, 1);
    Do([] { PressKeys({VK_ESCAPE}); });
    Do([] { PressKeys({VK_ESCAPE}); });
    EXPECT_EQ(Ask(company, "select quantity from lines").GetSLONG(), 2);
    EXPECT_EQ(Ask(company, "select amount from orders where number = 1").GetSLONG(), 50);
}

TEST_F(OrdersForm, SavesAnOrderWithoutAnAmountWhenTheSessionEnds) {
    Do([] { PressKeys({VK_CONTROL, 'N'}); });
    Do([] { Type("Garden Club"); });
    form->SendMessage(VMessage(WM_ENDSESSION, true));
    EXPECT_EQ(questions, 0);
    EXPECT_EQ(Ask(company, "select customer from orders order by number desc").GetCHAR(),
              "Garden Club");
}

// What the person doesn't want to save is still there when another program keeps the session open.
TEST_F(OrdersForm, SavesWhatIsWantedWhenTheSessionEnds) {
    const auto typeIntoField = [] {
        PressKeys({VK_MENU, 'A'});
        Type("99");
    };
    const auto typeIntoCell = [] {
        for (const int key : {VK_HOME, VK_RIGHT, VK_RIGHT, VK_RIGHT, VK_F2})
            PressKeys({key});
        Type("99");
    };
    const auto ask = [this](int button) {
        answer = button;
        return form->SendMessage(VMessage(WM_QUERYENDSESSION)) != 0;
    };
    const auto end = [this](bool ends) { form->SendMessage(VMessage(WM_ENDSESSION, ends)); };
    const struct {
        const char* name;
        std::function<void()> happens;
        bool isSaved;
    } cases[] = {{"nobody asks", [&] { end(true); }, true},
                 {"yes", [&] { EXPECT_TRUE(ask(IDYES)); }, true},
                 {"no",
                  [&] {
                      EXPECT_TRUE(ask(IDNO));
                      end(true);
                  },
                  false},
                 {"no, but the person types on",
                  [&] {
                      EXPECT_TRUE(ask(IDNO));
                      Do([] {
                          PressKeys({VK_BACK});
                          Type("9");
                      });
                      end(true);
                  },
                  true},
                 {"cancel", [&] { EXPECT_FALSE(ask(IDCANCEL)); }, false},
                 {"no, but the session goes on",
                  [&] {
                      EXPECT_TRUE(ask(IDNO));
                      end(false);
                      EXPECT_TRUE(ask(IDYES));
                  },
                  true}};
    for (const auto& type : {std::function(typeIntoCell), std::function(typeIntoField)})
        for (const auto& [name, happens, isSaved] : cases) {
            SCOPED_TRACE(name);
            VQuery(&company).Execute("update orders set amount = null");
            Do([] { PressKeys({VK_F5}); });
            Do(type);
            happens();
            const VDataValue stored = Ask(company, "select max(amount) from orders");
            EXPECT_EQ(stored.GetSLONG(), isSaved ? 99 : 0);
            answer = IDOK;
            Do([] { PressKeys({VK_ESCAPE}); });
            Do([] { PressKeys({VK_ESCAPE}); });
        }
}

}  // namespace
