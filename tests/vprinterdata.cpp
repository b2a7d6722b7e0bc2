#include "vprinterdata.h"

#include <cstring>
#include <gtest/gtest.h>

#include "commdlg.h"
#include "vcanvas.h"
#include "vmodule.h"
#include "vstring.h"
#include "windows.h"

namespace {

HGLOBAL MakeNames(DEVNAMES names, unsigned long size = 60) {
    const HGLOBAL block = ::GlobalAlloc(GHND, size);
    auto* data = static_cast<char*>(::GlobalLock(block));
    std::memcpy(data, &names, sizeof names);
    std::strcpy(data + 8, "WINSPOOL");
    std::strcpy(data + 20, "PDF");
    std::memset(data + 40, 'x', size - 40);
    ::GlobalUnlock(block);
    return block;
}

HGLOBAL MakeMode(SHORT width) {
    const HGLOBAL block = ::GlobalAlloc(GHND, sizeof(DEVMODE));
    auto* mode = static_cast<DEVMODE*>(::GlobalLock(block));
    mode->dmFields = DM_PAPERWIDTH;
    mode->dmPaperWidth = width;
    ::GlobalUnlock(block);
    return block;
}

TEST(VPrinterData, ReadsNamesWithinTheBlockOnly) {
    VPrinterData data(nullptr, MakeNames({8, 20, 40, 0}), true);
    EXPECT_TRUE(data.GetValid());
    EXPECT_STREQ(data.GetDriverName().GetAnsiText(), "WINSPOOL");
    EXPECT_STREQ(data.GetDeviceName().GetAnsiText(), "PDF");
    EXPECT_EQ(data.GetOutputName().GetLength(), 20u) << "there is no end in the block";
    data.Create(nullptr, MakeNames({60, 9000, 0, 0}), true);
    for (const VString& name : {data.GetDriverName(), data.GetDeviceName(), data.GetOutputName()})
        EXPECT_TRUE(name.GetEmpty());
}

TEST(VPrinterData, KeepsTheBlocksThatItHasAlready) {
    const HGLOBAL mode = MakeMode(600), names = MakeNames({8, 20, 40, 0});
    VPrinterData data(mode, names, true);
    VGlobalMemory* const held = data.GetRawDeviceName();
    EXPECT_TRUE(data.Create(mode, names, true));
    EXPECT_EQ(data.GetRawDeviceName(), held);
    EXPECT_FALSE(data.Create(nullptr, names, true));
    EXPECT_EQ(data.GetRawDeviceName(), held);
    EXPECT_FALSE(data.GetRawDeviceData());
    EXPECT_EQ(::GlobalSize(mode), 0u) << "it was freed";
}

TEST(VPrinterData, IsSharedOrCopiedAndOpensThePrinter) {
    VPrinterData first(MakeMode(600), MakeNames({8, 20, 40, 0}), true);
    VPrinterData shared, copied(first, true);
    shared = first;
    EXPECT_EQ(shared.GetRawDeviceData(), first.GetRawDeviceData());
    EXPECT_NE(copied.GetRawDeviceData(), first.GetRawDeviceData());
    VGlobalMemory* const mode = shared.GetRawDeviceData();
    mode->Lock();
    static_cast<DEVMODE*>(mode->GetData())->dmPaperWidth = 900;
    mode->Unlock();
    EXPECT_EQ(VPrinterCanvas(first).QueryCapability(HORZSIZE), 90);
    EXPECT_EQ(VPrinterCanvas(copied).QueryCapability(HORZSIZE), 60);
    EXPECT_FALSE(VPrinterCanvas(VPrinterData()).GetHandle());

    const HGLOBAL cut = ::GlobalAlloc(GHND, sizeof(DEVMODE) / 2);
    const VPrinterData damaged(cut, MakeNames({8, 20, 40, 0}), true);
    EXPECT_EQ(VPrinterCanvas(damaged).QueryCapability(HORZSIZE), 216);
}

}  // namespace
