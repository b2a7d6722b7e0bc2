/*
 * Exercises a registry key object under HKEY_CURRENT_USER, each test on a key name of its own.
 * Values are written through the object and read back as text, as raw bytes, by size or by index.
 * The object holds one open handle, and a further Create or Open gives up the one before, which
 * decides where later calls land.
 */
#include "vregistry.h"

#include <gtest/gtest.h>

#include "vbuffer.h"
#include "vdebug.h"
#include "winreg.h"

namespace {

TEST(VRegistryKey, KeepsValuesOfEveryType) {
    VRegistryKey key;
    ASSERT_TRUE(key.Create(HKEY_CURRENT_USER, "Software\\Orders"));
    EXPECT_TRUE(key.SetStringValue("Printer", "Second floor"));
    EXPECT_TRUE(key.SetValue("Bytes", REG_BINARY, VBuffer(3, "a\0b")));
    EXPECT_TRUE(key.SetStringValue("Empty", ""));

    EXPECT_EQ(key.GetStringValue("printer"), "Second floor");
    // Twelve characters and the terminator.
    EXPECT_EQ(key.GetValueSize("Printer", REG_SZ), 13);
    EXPECT_EQ(key.GetValue("Bytes", REG_BINARY), VBuffer(3, "a\0b"));
    // Read as text, the three bytes end at the zero that follows the first.
    EXPECT_EQ(key.GetStringValue("Bytes"), "a");
    EXPECT_EQ(key.GetValueSize("Empty", REG_SZ), 1);
    EXPECT_TRUE(key.HasValue("Printer"));
    EXPECT_FALSE(key.HasValue("Printer", REG_DWORD));
    EXPECT_FALSE(key.HasStringValue("Bytes"));

    EXPECT_TRUE(key.DeleteValue("Printer"));
    // Cleared first, so that the code found below can only come from the failed query.
    VError::SetLastError(0);
    EXPECT_EQ(key.GetValueSize("Printer", REG_SZ), 0);
    EXPECT_EQ(VError::GetLastError(), VError::kRegistryQueryFailed);
    EXPECT_TRUE(key.GetStringValue("Printer").GetNull());
    EXPECT_TRUE(key.GetValue("Printer", REG_SZ).GetNull());
}

TEST(VRegistryKey, ReadsTextWithoutTerminator) {
    VRegistryKey key;
    key.Create(HKEY_CURRENT_USER, "Unterminated");
    const std::string text(100, 'x');
    // The size stored is 100, with no zero at the end, so both ways of reading have to end the
    // text themselves.
    EXPECT_TRUE(key.SetValue("Text", REG_SZ, VBuffer(text.size(), text.data())));
    EXPECT_EQ(key.GetStringValue("Text"), text.c_str());
    VString name, data;
    EXPECT_TRUE(key.EnumerateValue(0, name, data));
    EXPECT_EQ(name, "Text");
    EXPECT_EQ(data, text.c_str());
}

TEST(VRegistryKey, CountsSubkeysAndValues) {
    VRegistryKey key, subkey;
    ASSERT_TRUE(key.Create(HKEY_CURRENT_USER, "Counted"));
    ASSERT_TRUE(subkey.Create(key.GetHandle(), "First"));
    // The same object moves on from "First", so the value set next lands in "Second".
    ASSERT_TRUE(subkey.Create(key.GetHandle(), "Second"));
    // Three characters and the literal's implied zero make the four bytes of a REG_DWORD.
    subkey.SetValue("Number", REG_DWORD, VBuffer(4, "\1\0\0"));

    VString name;
    EXPECT_TRUE(key.EnumerateSubkey(1, name));
    EXPECT_EQ(name, "Second");
    EXPECT_FALSE(key.EnumerateSubkey(2, name));
    VRegistryDataType type;
    VBuffer data;
    EXPECT_TRUE(subkey.EnumerateValue(0, name, type, data));
    EXPECT_EQ(name, "Number");
    EXPECT_EQ(type, REG_DWORD);
    EXPECT_EQ(data.GetSize(), 4);
    EXPECT_FALSE(subkey.EnumerateValue(1, name, type, data));

    EXPECT_FALSE(key.Delete(VString()));
    EXPECT_TRUE(key.Delete("Second"));
    EXPECT_FALSE(key.Delete("Second"));
}

TEST(VRegistryKey, HoldsOneKeyAtMost) {
    VRegistryKey key;
    EXPECT_TRUE(key.Close());
    EXPECT_TRUE(key.Create(HKEY_CURRENT_USER, "One"));
    const HKEY first = key.GetHandle();
    // A failed open still gives up the key held before: the handle is null, and closing the old
    // one reports 6, ERROR_INVALID_HANDLE.
    EXPECT_FALSE(key.Open(HKEY_CURRENT_USER, "Missing", KEY_READ));
    EXPECT_EQ(key.GetHandle(), nullptr);
    EXPECT_EQ(::RegCloseKey(first), 6);
    EXPECT_TRUE(key.Open(nullptr, HKEY_CURRENT_USER));
    EXPECT_FALSE(key.Open("\\\\server", HKEY_CURRENT_USER));
}

}  // namespace
