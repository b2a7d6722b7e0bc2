#include "vmetafile.h"

#include <filesystem>
#include <memory>

#include "pictures.h"
#include "vcanvas.h"
#include "vvalues.h"

namespace {

constexpr const char* kFile = "chart.emf";
const VRect kPlace(5, 5, 20, 10);

// Whether playing fills the rectangle, as it does with a single black one.
bool ShowsTheRectangle(const VMetafile& metafile) {
    Drawing drawn(30, 20), played(30, 20);
    PatBlt(drawn, 5, 5, 20, 10, BLACKNESS);
    return metafile.Play(VCanvas(played, false), kPlace) && played.GetPixels() == drawn.GetPixels();
}

TEST(VMetafile, RecordsUntilItIsClosed) {
    VMetafile chart;
    VCanvas* canvas = chart.Create(nullptr, "Sales", nullptr, nullptr, nullptr);
    ASSERT_TRUE(canvas);
    const VMetafile copy = chart;
    EXPECT_FALSE(copy.GetValid());
    PatBlt(canvas->GetHandle(), 0, 0, 7, 7, BLACKNESS);
    EXPECT_TRUE(chart.Close(true));
    EXPECT_TRUE(chart.Close(false)) << "nothing to do any more";
    EXPECT_TRUE(ShowsTheRectangle(copy));
    EXPECT_EQ(chart.Create(copy), nullptr);
    EXPECT_EQ(chart.Create(chart), nullptr);
    EXPECT_TRUE(chart.GetValid());

    const HENHMETAFILE handle = chart.RelinquishHandle();
    EXPECT_FALSE(copy.GetValid());
    EXPECT_FALSE(copy.Play(VCanvas(), kPlace));
    EXPECT_TRUE(DeleteEnhMetaFile(handle));
}

TEST(VMetafile, IsDeletedWithItsLastOwner) {
    HENHMETAFILE handle;
    {
        VMetafile empty;
        EXPECT_TRUE(empty.Close(true));
        VMetafile copy = empty;
        empty.Clear();
        handle = copy.GetHandle();
        EXPECT_TRUE(handle);
    }
    EXPECT_FALSE(DeleteEnhMetaFile(handle));
}

TEST(VMetafile, IsKeptInFiles) {
    {
        VMetafile chart(kFile, nullptr, nullptr, nullptr, nullptr);
        EXPECT_FALSE(chart.Load(nullptr));
        VCanvas* canvas = chart.Create(kFile, nullptr, nullptr, nullptr, nullptr);
        PatBlt(canvas->GetHandle(), 0, 0, 7, 7, BLACKNESS);
        // Copying ends the recording.
        std::unique_ptr<VMetafile> copy(chart.Copy(nullptr));
        ASSERT_TRUE(copy);
        EXPECT_TRUE(ShowsTheRectangle(*copy));
        EXPECT_TRUE(chart.GetValid());
    }
    VMetafile loaded;
    EXPECT_TRUE(loaded.Load(kFile));
    EXPECT_TRUE(ShowsTheRectangle(loaded));
    std::filesystem::remove(kFile);
    EXPECT_FALSE(loaded.Load(kFile));
    EXPECT_FALSE(loaded.Copy(nullptr));
}

}  // namespace
