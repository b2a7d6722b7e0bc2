#include "vhotkey.h"

#include <gtest/gtest.h>

#include "events.h"
#include "testing.h"
#include "vcolor.h"
#include "vform.h"
#include "windows.h"

namespace {

TEST(HotKeyTest, GivesItsFormTheKeysThatWereTyped) {
    VForm form;
    form.Create(nullptr, VRect(10, 10, 400, 300), "form");
    VHotKey key;
    key.Create(&form, VRect(10, 10, 120, 21));
    EXPECT_EQ(key.GetHotKey().key, 0u);
    EXPECT_EQ(key.GetBackColor(true), VColor(VColorValue::Window));
    key.SetHotKey({6, 'A'});
    key.SpecifyInvalidCombos(1, 2);
    key.ChangeStyle(WS_BORDER, true, true);
    EXPECT_EQ(key.GetHotKey().modifiers, 6u);
    EXPECT_EQ(key.GetHotKey().key, 'A');

    key.SetFocus();
    testing_platform::PressKeys({'K'});
    HandleMessages();
    EXPECT_EQ(key.GetHotKey().modifiers, 2u) << "a letter alone is refused";
    EXPECT_TRUE(form.SetHotKey(&key));
    EXPECT_EQ(form.GetHotKey().key, 'K');
    EXPECT_EQ(form.GetHotKey().modifiers, 2u);
    form.SetHotKey(nullptr);
    EXPECT_EQ(form.GetHotKey().key, 0u);
}

}  // namespace
