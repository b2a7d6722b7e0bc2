#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>

#include "windows.h"

extern "C" std::string* guestDiary;
std::string* guestDiary;

// The program is a module like others.
static std::string& ProgramDiary() {
    static std::string diary;
    return diary;
}

std::string GetFarewell();  // of a static library

static void TellEnd(const char* text) {
    if (std::getenv("TELL_END"))
        std::fputs(text, stderr);
}

static struct Object {
    Object() { ProgramDiary() += "built "; }
    ~Object() { TellEnd("destroyed"); }
} object;

BOOL DllMain(HINSTANCE module, DWORD reason, void* reserved) {
    if (reason == DLL_PROCESS_ATTACH && reserved && module == GetModuleHandle(nullptr))
        ProgramDiary() += "attached ";
    if (reason == DLL_PROCESS_DETACH && reserved)
        TellEnd("detached ");
    return TRUE;
}

namespace {

TEST(Modules, RunTheirMainAroundTheirObjects) {
    std::string diary;
    guestDiary = &diary;
    HMODULE guest = LoadLibrary("Guest.dll");
    ASSERT_TRUE(guest) << GetLastError();
    EXPECT_EQ(diary, "built attach ");
    EXPECT_EQ(LoadLibrary("GUEST"), guest);
    EXPECT_EQ(GetModuleHandle("guest"), guest);

    HANDLE thread = CreateThread(
        nullptr, 0, [](void*) -> DWORD { return 0; }, nullptr, 0, nullptr);
    WaitForSingleObject(thread, INFINITE);
    CloseHandle(thread);
    EXPECT_EQ(diary, "built attach thread+ thread- ");

    FARPROC answer = GetProcAddress(guest, "Answer");
    ASSERT_TRUE(answer);
    EXPECT_EQ(reinterpret_cast<int (*)()>(answer)(), 42);
    for (const auto& [address, module] :
         {std::pair(reinterpret_cast<const char*>(answer), guest),
          {reinterpret_cast<const char*>(&guestDiary), GetModuleHandle(nullptr)}}) {
        HMODULE found = nullptr;
        EXPECT_TRUE(GetModuleHandleEx(GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT |
                                          GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS,
                                      address, &found));
        EXPECT_EQ(found, module);
    }
    EXPECT_FALSE(GetProcAddress(guest, "GetTickCount"));
    EXPECT_EQ(GetLastError(), ERROR_PROC_NOT_FOUND);

    diary.clear();
    EXPECT_TRUE(FreeLibrary(guest));
    EXPECT_EQ(diary, "");
    EXPECT_TRUE(FreeLibrary(guest));
    EXPECT_EQ(diary, "detach destroyed ");
    EXPECT_FALSE(FreeLibrary(guest));
    EXPECT_FALSE(GetModuleHandle("guest"));
}

TEST(ModulesDeathTest, EndBeforeTheirObjects) {
    auto end = [] {
        setenv("TELL_END", "1", true);
        std::exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "detached destroyed");
}

TEST(Modules, MayRefuseToStart) {
    std::string diary = "refuse ";
    guestDiary = &diary;
    EXPECT_FALSE(LoadLibrary("guest"));
    EXPECT_EQ(GetLastError(), ERROR_DLL_INIT_FAILED);
    EXPECT_EQ(diary, "refuse built attach detach destroyed ");
    EXPECT_FALSE(GetModuleHandle("guest"));
}

TEST(Modules, ComeFromTheProgramNotFromTheCurrentFolder) {
    char path[MAX_PATH];
    GetModuleFileName(nullptr, path, sizeof path);
    const std::string guest =
        std::filesystem::path(GetHostPath(path)).parent_path() / "libguest.so";
    std::filesystem::current_path(std::getenv("HOME"));
    std::filesystem::copy_file(guest, "libstranger.so");
    EXPECT_FALSE(LoadLibrary("stranger"));
    EXPECT_EQ(GetLastError(), ERROR_MOD_NOT_FOUND);

    std::string diary;
    guestDiary = &diary;
    HMODULE stranger = LoadLibrary(".\\stranger.dll");
    EXPECT_TRUE(stranger);
    EXPECT_TRUE(FreeLibrary(stranger));
    std::ofstream("libstranger.so") << "nothing";
    EXPECT_FALSE(LoadLibrary(".\\stranger"));
    EXPECT_FALSE(LoadLibraryEx(".\\stranger", nullptr, LOAD_LIBRARY_AS_DATAFILE));
    EXPECT_EQ(GetLastError(), ERROR_BAD_FORMAT);
}

TEST(Modules, StandForTheLayersOwnLibraries) {
    for (const char* name : {"COMCTL32", "user32.dll", "Kernel32"}) {
        HMODULE module = GetModuleHandle(name);
        EXPECT_TRUE(module) << name;
        EXPECT_EQ(LoadLibrary(name), module);
        EXPECT_TRUE(GetProcAddress(module, "GetTickCount"));
        EXPECT_FALSE(GetProcAddress(module, "malloc"));
        EXPECT_TRUE(FreeLibrary(module));
    }
    EXPECT_FALSE(LoadLibrary("CTL3D32"));
    EXPECT_EQ(GetLastError(), ERROR_MOD_NOT_FOUND);
}

TEST(Modules, KnowTheProgram) {
    EXPECT_EQ(ProgramDiary(), "built attached ");
    char path[MAX_PATH];
    DWORD length = GetModuleFileName(nullptr, path, sizeof path);
    EXPECT_TRUE(std::string(path, length).ends_with("\\test-platform-modules")) << path;
    EXPECT_EQ(GetModuleHandle(path), GetModuleHandle(nullptr));
    EXPECT_EQ(LoadLibrary(path), GetModuleHandle(nullptr));
    EXPECT_EQ(GetModuleFileName(nullptr, path, 4), 3);
    EXPECT_STREQ(path, "C:\\");
}

TEST(Resources, AreFoundByTypeAndName) {
    HRSRC data = FindResource(nullptr, "DATA", "#10");
    ASSERT_TRUE(data);
    EXPECT_EQ(SizeofResource(nullptr, data), 3);
    EXPECT_EQ(std::memcmp(LockResource(LoadResource(nullptr, data)), "ABC", 3), 0);

    EXPECT_FALSE(FindResource(nullptr, "other", RT_RCDATA));
    EXPECT_EQ(GetLastError(), ERROR_RESOURCE_NAME_NOT_FOUND);
    EXPECT_FALSE(FindResource(nullptr, "data", RT_BITMAP));
    EXPECT_EQ(GetLastError(), ERROR_RESOURCE_TYPE_NOT_FOUND);
}

TEST(Resources, HoldTexts) {
    char text[7];
    EXPECT_EQ(LoadString(nullptr, 17, text, sizeof text), 6);
    EXPECT_STREQ(text, "Hellö");
    EXPECT_EQ(LoadString(nullptr, 17, text, 3), 2);
    EXPECT_STREQ(text, "He");
    EXPECT_EQ(LoadString(nullptr, 16, text, sizeof text), 0);
    EXPECT_EQ(LoadString(nullptr, 500, text, sizeof text), 0);
    EXPECT_STREQ(text, "");
}

TEST(Resources, OfStaticLibrariesStandBesideTheProgramsOwn) {
    char text[7];
    EXPECT_EQ(GetFarewell(), "Bye");
    EXPECT_EQ(LoadString(nullptr, 17, text, sizeof text), 6) << "in the same block";
    auto picture = [](const char* name) {
        ICONINFO icon = {};
        GetIconInfo(LoadIcon(GetModuleHandle(nullptr), name), &icon);
        BITMAPINFO info = {{.biSize = sizeof info.bmiHeader,
                            .biWidth = 32,
                            .biHeight = 32,
                            .biPlanes = 1,
                            .biBitCount = 32}};
        std::string bits(32 * 32 * 4, 0);
        HDC screen = GetDC(nullptr);
        EXPECT_EQ(GetDIBits(screen, icon.hbmColor, 0, 32, bits.data(), &info, DIB_RGB_COLORS), 32);
        ReleaseDC(nullptr, screen);
        return bits;
    };
    EXPECT_NE(picture("PROGRAM"), picture("PART"));
}

TEST(Resources, AreReadFromFilesWithoutRunningThem) {
    char path[MAX_PATH];
    GetModuleFileName(nullptr, path, sizeof path);
    HMODULE copy = LoadLibraryEx(path, nullptr, LOAD_LIBRARY_AS_DATAFILE);
    ASSERT_TRUE(copy);
    EXPECT_NE(copy, GetModuleHandle(nullptr));
    char text[20];
    EXPECT_EQ(LoadString(copy, 17, text, sizeof text), 6);
    EXPECT_FALSE(GetProcAddress(copy, "main"));
    EXPECT_TRUE(FreeLibrary(copy));
    EXPECT_EQ(LoadString(copy, 17, text, sizeof text), 0);
}

}  // namespace
