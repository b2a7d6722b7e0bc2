#include "voleapplication.h"

#include <gtest/gtest.h>
#include <thread>

#include "events.h"
#include "ole2.h"
#include "oledlg.h"
#include "oleobject.h"
#include "testing.h"
#include "vform.h"
#include "windows.h"

using namespace platform;

namespace {

// The filter that the calling thread has registered, and keeps.
Held<IMessageFilter> GetFilter() {
    Held<IMessageFilter> filter;
    ::CoRegisterMessageFilter(nullptr, filter.Receive());
    ::CoRegisterMessageFilter(filter.Get(), nullptr);
    return filter;
}

struct VOleApplicationTest : testing::Test {
    ~VOleApplicationTest() override {
        EXPECT_TRUE(VOleApplicationObject::OleApplicationUnInitialize());
        EXPECT_FALSE(GetFilter());
        testing_platform::AnswerDialogs({});
    }
    const bool isInitialized = VOleApplicationObject::OleApplicationInitialize();
    VOleApplicationObject& application = *VOleApplicationObject::GetOleApplicationObject();
};

TEST_F(VOleApplicationTest, StaysUntilTheLastUseOfTheThread) {
    EXPECT_TRUE(VOleApplicationObject::OleApplicationInitialize());
    EXPECT_EQ(VOleApplicationObject::GetOleApplicationObject(), &application);
    EXPECT_TRUE(VOleApplicationObject::OleApplicationUnInitialize());
    EXPECT_EQ(VOleApplicationObject::GetOleApplicationObject(), &application);
    EXPECT_TRUE(GetFilter());

    std::thread([] {
        EXPECT_EQ(VOleApplicationObject::GetOleApplicationObject(), nullptr);
        EXPECT_FALSE(VOleApplicationObject::OleApplicationUnInitialize());
        // What a thread forgets to end ends with it.
        EXPECT_TRUE(VOleInitialize());
        EXPECT_TRUE(VOleApplicationObject::OleApplicationInitialize());
    }).join();
}

TEST_F(VOleApplicationTest, SharesItsSettingsWithFurtherObjects) {
    VOleApplicationObject other;
    EXPECT_FALSE(other.SetServerBusyTimeout(200));
    EXPECT_EQ(other.GetServerBusyTimeout(), 0xFFFFFFFF);
    EXPECT_FALSE(other.GetUseServerBusyDialog());

    EXPECT_TRUE(other.Initialize());
    for (const auto& [wanted, stored] : {std::pair(0, 100), {100, 100}, {101, 101}}) {
        EXPECT_TRUE(other.SetServerBusyTimeout(wanted));
        EXPECT_EQ(application.GetServerBusyTimeout(), stored);
    }
    EXPECT_TRUE(other.SetShowAutomationErrors(true));
    EXPECT_TRUE(application.GetShowAutomationErrors());
    EXPECT_TRUE(application.SetShowAutomationErrors(false));
    EXPECT_FALSE(other.GetShowAutomationErrors());
    {
        VForm form;
        EXPECT_TRUE(other.SetApplicationWindow(&form));
        EXPECT_EQ(application.GetApplicationWindow(), &form);
    }
    EXPECT_EQ(application.GetApplicationWindow(), nullptr) << "it has ended";

    EXPECT_TRUE(other.Uninitialize());
    EXPECT_TRUE(GetFilter());
    // The thread's object may have been told to end its part.
    EXPECT_TRUE(application.Uninitialize());
    EXPECT_TRUE(other.Initialize());
    EXPECT_EQ(other.GetServerBusyTimeout(), 5000);
    EXPECT_TRUE(application.SetServerBusyTimeout(300));
    EXPECT_EQ(other.GetServerBusyTimeout(), 300);
}

TEST_F(VOleApplicationTest, AsksWhatToDoAboutBusyServers) {
    const Held<IMessageFilter> filter = GetFilter();
    const DWORD giveUp = 0xFFFFFFFF;
    int boxes = 0;
    UINT button = IDRETRY;
    EXPECT_TRUE(application.SetApplicationTitle("Orders"));
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& dialog) {
        EXPECT_EQ(dialog.caption, "Orders");
        ++boxes;
        return button;
    });
    EXPECT_EQ(filter->RetryRejectedCall(nullptr, 9999, SERVERCALL_REJECTED), giveUp);
    EXPECT_EQ(filter->RetryRejectedCall(nullptr, 5000, SERVERCALL_RETRYLATER), 500);
    EXPECT_EQ(boxes, 0);
    EXPECT_EQ(filter->RetryRejectedCall(nullptr, 5001, SERVERCALL_RETRYLATER), 0);
    button = IDCANCEL;
    EXPECT_EQ(filter->RetryRejectedCall(nullptr, 5001, SERVERCALL_RETRYLATER), giveUp);
    EXPECT_EQ(boxes, 2);
    const auto ended = reinterpret_cast<HTASK>(uintptr_t{0x7FFFFFFF});
    EXPECT_EQ(filter->RetryRejectedCall(ended, 5001, SERVERCALL_RETRYLATER), 5000);
    EXPECT_TRUE(application.SetUseServerBusyDialog(false));
    EXPECT_EQ(filter->RetryRejectedCall(nullptr, 1, SERVERCALL_RETRYLATER), giveUp);
    EXPECT_EQ(boxes, 2);
}

TEST_F(VOleApplicationTest, TellsOfServersThatDontRespondWhenThePersonActs) {
    const Held<IMessageFilter> filter = GetFilter();
    VForm form;
    ASSERT_TRUE(form.Create(nullptr));
    form.Show(SW_SHOW);
    ::SetForegroundWindow(form.GetHandle());
    HandleMessages();
    EXPECT_TRUE(application.SetApplicationWindow(&form));

    int boxes = 0;
    const auto ask = [&](DWORD time) {
        return filter->MessagePending(nullptr, time, PENDINGTYPE_TOPLEVEL);
    };
    testing_platform::AnswerDialogs([&](const testing_platform::ModalDialog& dialog) {
        ++boxes;
        EXPECT_EQ(::GetWindow(dialog.window, GW_OWNER), form.GetHandle());
        EXPECT_EQ(application.GetBusyDialogHandle(), dialog.window);
        EXPECT_EQ(ask(9999), PENDINGMSG_WAITDEFPROCESS) << "one box is enough";
        return IDRETRY;
    });
    testing_platform::MovePointer(5, 5);
    ::PostMessage(form.GetHandle(), WM_CHAR, 'a', 0);
    EXPECT_EQ(ask(9999), PENDINGMSG_WAITDEFPROCESS);
    testing_platform::PressKey('A');
    ::PostMessage(form.GetHandle(), WM_CLOSE, 0, 0);
    EXPECT_EQ(ask(5000), PENDINGMSG_WAITDEFPROCESS);
    EXPECT_EQ(boxes, 0);
    EXPECT_EQ(ask(5001), PENDINGMSG_WAITNOPROCESS);
    EXPECT_EQ(boxes, 1);
    EXPECT_EQ(application.GetBusyDialogHandle(), nullptr);
    testing_platform::ReleaseKey('A');
    HandleMessages();
    EXPECT_TRUE(::IsWindow(form.GetHandle())) << "it was told to close before the box";
}

// A class of this process, whose factory and objects are counted.
class Factory final : public Implements<IClassFactory> {
public:
    struct Object final : Implements<IUnknown> {
        Object() { ++objects; }
        ~Object() override { --objects; }
    };
    HRESULT CreateInstance(IUnknown*, REFIID iid, void** object) override {
        return Held<IUnknown>(new Object)->QueryInterface(iid, object);
    }
    HRESULT LockServer(BOOL lock) override {
        locks += lock ? 1 : -1;
        return S_OK;
    }
    static inline int locks = 0, objects = 0;
};

TEST(VOleLockServer, KeepsAServerUntilItWasUnlockedAsOften) {
    constexpr CLSID kClass = {0x5A0B6C30, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
    const VString id = "{5A0B6C30-1111-4222-8333-010203040506}", name = "Test.Locked";
    HKEY key;
    ASSERT_EQ(::RegCreateKey(HKEY_CLASSES_ROOT, "Test.Locked\\CLSID", &key), ERROR_SUCCESS);
    ::RegSetValueEx(key, nullptr, 0, REG_SZ, id.GetAnsiText(), id.GetAnsiSize() + 1);
    ::RegCloseKey(key);
    DWORD cookie;
    ::CoRegisterClassObject(kClass, Held<IUnknown>(new Factory).Get(), CLSCTX_INPROC_SERVER,
                            REGCLS_MULTIPLEUSE, &cookie);

    EXPECT_FALSE(VOleLockServer(id)) << "the thread hasn't begun to use objects";
    ASSERT_TRUE(VOleInitialize());
    EXPECT_FALSE(VOleLockServer("Test.Unknown"));
    EXPECT_FALSE(VOleLockServer("{5A0B6C30}"));
    EXPECT_TRUE(VOleLockServer(name));
    EXPECT_TRUE(VOleLockServer("{5a0b6c30-1111-4222-8333-010203040506}"));
    EXPECT_EQ(Factory::locks, 1);
    std::thread([&] { EXPECT_FALSE(VOleUnlockServer(id)) << "the lock isn't its own"; }).join();
    EXPECT_TRUE(VOleUnlockServer(id));
    EXPECT_EQ(Factory::locks + Factory::objects, 2);
    EXPECT_TRUE(VOleUnlockServer(id));
    EXPECT_EQ(Factory::locks + Factory::objects, 0);
    EXPECT_FALSE(VOleUnlockServer(id));

    EXPECT_TRUE(VOleLockServer(id));
    EXPECT_TRUE(VOleInitialize());
    VOleUnInitialize();
    EXPECT_EQ(Factory::locks, 1);
    VOleUnInitialize();
    EXPECT_EQ(Factory::locks + Factory::objects, 0);
    ::CoRevokeClassObject(cookie);
}

}  // namespace
