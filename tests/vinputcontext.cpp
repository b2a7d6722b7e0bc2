#include "vinputcontext.h"

#include <gtest/gtest.h>
#include <memory>

#include "on-system.h"
#include "vmessage.h"
#include "vmodule.h"
#include "vwindow.h"
#include "windows.h"

namespace {

TEST(VInputContext, IsMissingWhereNothingIsComposed) {
    ON_SYSTEM({.codePage = 1252});
    VWindow window;
    ASSERT_TRUE(window.Create(nullptr));
    EXPECT_EQ(window.GetInputMode(), 0x100);
    EXPECT_FALSE(window.SetInputMode(1));
    EXPECT_EQ(window.GetInputContext().GetHandle(), 0);
}

TEST(VInputContext, KeepsTheModeOfEachWindow) {
    ON_SYSTEM({.codePage = 932});
    const VModule methods(VModule::FindHandle("IMM32.DLL"));
    const auto setMode = reinterpret_cast<BOOL (*)(unsigned long, DWORD, DWORD)>(
        methods.FindProcedure("ImmSetConversionStatus"));
    const auto isOpen =
        reinterpret_cast<BOOL (*)(unsigned long)>(methods.FindProcedure("ImmGetOpenStatus"));
    const auto contextOf =
        reinterpret_cast<unsigned long (*)(HWND)>(methods.FindProcedure("ImmGetContext"));
    ASSERT_TRUE(setMode && isOpen && contextOf);

    auto name = std::make_unique<VWindow>();
    VWindow number;
    ASSERT_TRUE(name->Create(nullptr) && number.Create(nullptr));
    const unsigned long context = name->GetInputContext().GetHandle();
    EXPECT_EQ(contextOf(name->GetHandle()), context);
    EXPECT_TRUE(name->SetInputMode(9));
    EXPECT_TRUE(isOpen(context));
    EXPECT_TRUE(number.SetInputMode(0x100));
    EXPECT_FALSE(isOpen(number.GetInputContext().GetHandle()));

    // The person chooses another mode, and something else changes it while the focus is away.
    name->SetFocus();
    setMode(context, 3, 0);
    name->SendMessage(VMessage(WM_IME_NOTIFY, 6));
    number.SetFocus();
    setMode(context, 5, 0);
    name->SetFocus();
    EXPECT_EQ(name->GetInputMode(), 3);
    EXPECT_TRUE(isOpen(context));

    EXPECT_EQ(name->GetInputContext().GetStoredInputMode(), 0);  // a copy's own
    name->ChangeStyle(WS_THICKFRAME, false, true);
    const HWND handle = name->GetHandle();
    EXPECT_EQ(contextOf(handle), context);
    EXPECT_EQ(name->GetInputMode(), 3);
    name.reset();
    EXPECT_EQ(contextOf(handle), 0);
    EXPECT_FALSE(setMode(context, 1, 0));
}

}  // namespace
