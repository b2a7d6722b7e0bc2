#include "vmodule.h"

#include <cstring>
#include <gtest/gtest.h>
#include <string>
#include <string_view>

#include "vapplication.h"
#include "vstring.h"
#include "winbase.h"

// Where the loaded module notes what happens to it.
extern "C" std::string* guestDiary;
std::string* guestDiary;

namespace {

TEST(VModule, StandsForTheProgramWithoutAName) {
    VModule module;
    EXPECT_TRUE(module.GetName().GetNull());
    EXPECT_TRUE(module.Load(nullptr));
    EXPECT_TRUE(module.Load(NULL, false));
    EXPECT_EQ(module, VApplication::GetExecutableModule());
    EXPECT_EQ(module.GetHandle(), ::GetModuleHandle(nullptr));
    EXPECT_TRUE(std::string_view(module.GetName().GetAnsiText()).ends_with("\\test-vmodule"));
    EXPECT_TRUE(module.Unload());
    EXPECT_EQ(module.GetHandle(), nullptr);
    EXPECT_NE(VApplication::GetLibraryModule(), VApplication::GetExecutableModule());
}

TEST(VModule, FreesItsModuleOnlyWhenAsked) {
    std::string diary;
    guestDiary = &diary;
    HINSTANCE handle;
    {
        VModule loaded;
        ASSERT_TRUE(loaded.Load("guest"));
        EXPECT_TRUE(loaded.FindProcedure("Answer"));
        handle = loaded.GetHandle();
        EXPECT_FALSE(loaded.Load("missing"));  // replaces the module without freeing it
    }
    EXPECT_EQ(VModule::FindHandle("guest"), handle);
    EXPECT_EQ(VModule::FindHandle(nullptr), nullptr);

    VModule first = handle, second = first;
    EXPECT_TRUE(first.Unload());
    EXPECT_EQ(VModule::FindHandle("guest"), nullptr);
    EXPECT_EQ(second.GetHandle(), handle);
    EXPECT_FALSE(second.Unload());
}

TEST(VModule, FindsProceduresOfWhatTheProgramWasLinkedWith) {
    const VModule& library = VApplication::GetLibraryModule();
    EXPECT_EQ(reinterpret_cast<void*>(library.FindProcedure("_Z11VGetClassIDPKc")),
              reinterpret_cast<void*>(&VGetClassID));
    EXPECT_FALSE(library.FindProcedure("malloc"));
}

// The system's loader knows it by this name; nothing else is installed with programs.
TEST(VModule, LoadsTheSystemsLibrariesByTheirFullNames) {
    VModule library;
    ASSERT_TRUE(library.Load("libz.so.1"));
    EXPECT_TRUE(library.FindProcedure("zlibVersion"));
    EXPECT_TRUE(library.Unload());
}

TEST(VGlobalMemory, CountsItsLocks) {
    VGlobalMemory* memory = VGlobalMemory::Allocate(5, GHND);
    ASSERT_TRUE(memory);
    EXPECT_EQ(memory->GetReferenceCount(), 1);
    EXPECT_EQ(memory->GetSize(), 5u);
    EXPECT_EQ(memory->Unlock(), 0);
    EXPECT_EQ(memory->Lock(), 1);
    EXPECT_EQ(memory->Lock(), 2);
    std::memcpy(memory->GetData(), "data", 5);
    EXPECT_EQ(memory->Unlock(), 1);

    VGlobalMemory* copy = memory->MakeCopy();
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->GetData(), nullptr);
    EXPECT_EQ(::GlobalFlags(memory->GetHandle()) & GMEM_LOCKCOUNT, 1u);
    copy->Lock();
    EXPECT_STREQ(static_cast<char*>(copy->GetData()), "data");
    copy->Unreference();
    memory->Unreference();
}

TEST(VGlobalMemory, LeavesABlockOfSomebodyElseAsItWas) {
    HGLOBAL block = ::GlobalAlloc(GMEM_MOVEABLE, 3);
    VGlobalMemory* memory = VGlobalMemory::Allocate(block, false);
    memory->Lock();
    memory->Lock();
    memory->Unreference();
    EXPECT_EQ(::GlobalFlags(block) & GMEM_LOCKCOUNT, 0u);
    EXPECT_EQ(::GlobalFree(block), nullptr);
    EXPECT_EQ(VGlobalMemory::Allocate(nullptr, true), nullptr);
    VGlobalMemory* const empty = VGlobalMemory::Allocate(0, GHND);
    ASSERT_TRUE(empty);
    EXPECT_EQ(empty->GetSize(), 0);
    empty->Unreference();
}

}  // namespace
