/*
 * Tests storage in a compound file on disk. The fixture creates orders.doc anew for each test,
 * keeps it open in a member, and closes and deletes it afterwards. The tests write and reopen
 * streams, list and rename elements, look at where a failure is reported, and check that assigned
 * streams are one stream underneath.
 */
#include "volestorage.h"

#include <gtest/gtest.h>

#include "ole2.h"
#include "winbase.h"

namespace {

constexpr unsigned long kNew = STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE;
constexpr unsigned long kOpen = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;

class VOleStorageTest : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(VOleStorage::StgCreateDocfile("orders.doc", kNew, fFile)); }
    void TearDown() override {
        // Closing comes first, since the document was opened for exclusive use and can't be
        // removed while the storage still holds it.
        fFile.Clear();
        remove("orders.doc");
    }

    VOleStorage fFile;
};

TEST_F(VOleStorageTest, KeepsWhatIsWrittenInItsStreams) {
    VOleStream notes;
    unsigned long count = 0, position = 0;
    ASSERT_TRUE(fFile.CreateStream("Notes", kOpen, notes));
    EXPECT_TRUE(notes.Write("Ring first, then wait", 21, &count));
    EXPECT_EQ(count, 21);
    // The text has 21 bytes, so four back from the end is 17, and the read that follows can only
    // get "wait".
    EXPECT_TRUE(notes.Seek(-4, VSTREAM_SEEK::End, &position));
    EXPECT_EQ(position, 17);
    char text[10] = "";
    EXPECT_TRUE(notes.Read(text, sizeof text, &count));  // fewer at the end
    EXPECT_STREQ(text, "wait");
    EXPECT_EQ(count, 4);

    VOleStream copy;
    EXPECT_TRUE(VOleStream::CreateStreamOnHGlobal(nullptr, true, copy));
    EXPECT_TRUE(notes.Seek(0, VSTREAM_SEEK::Start) && notes.CopyTo(copy, 4, nullptr, &count));
    EXPECT_EQ(count, 4);
    EXPECT_EQ(std::string(static_cast<char*>(GlobalLock(copy.GetHGlobal())), 4), "Ring");
    GlobalUnlock(copy.GetHGlobal());

    // Both the stream and the storage must let go before the file can be opened again with
    // exclusive access.
    notes.Clear();
    fFile.Clear();
    ASSERT_TRUE(VOleStorage::StgOpenStorage("orders.doc", kOpen, fFile));
    EXPECT_TRUE(fFile.OpenStream("Notes", kOpen, notes));
    VStatStg stat;
    EXPECT_TRUE(notes.Stat(stat, VSTATFLAG::Default));
    EXPECT_EQ(stat.name, "Notes");
    EXPECT_EQ(stat.size, 21);
}

TEST_F(VOleStorageTest, TellsItsElements) {
    const VGUID kind = {1, 2, 3, {4}};
    const VFileTime time = {5, 0x01BE0000};
    VOleStorage order;
    VOleStream notes;
    ASSERT_TRUE(fFile.CreateStorage("Order", kOpen, 0, order) && order.SetClass(kind));
    ASSERT_TRUE(fFile.CreateStream("Notes", kOpen, notes) && notes.SetSize(5000));
    EXPECT_TRUE(fFile.SetElementTimes("Order", &time, nullptr, nullptr));
    notes.Clear();  // nobody may have it open
    EXPECT_TRUE(fFile.RenameElement("Notes", "Remarks"));

    VArray<VStatStg> elements;
    ASSERT_TRUE(fFile.EnumElements(elements));
    ASSERT_EQ(elements.GetCount(), 2);
    // The listing may come in either order, so the other element is found as 1 - first: with
    // "Order" at 1, "Remarks" is at 0.
    const int first = elements[0].name == "Order" ? 0 : 1;
    EXPECT_EQ(elements[first].type, STGTY_STORAGE);
    EXPECT_TRUE(elements[first].classID == kind);
    EXPECT_EQ(elements[first].created, time);
    EXPECT_EQ(elements[1 - first].name, "Remarks");
    EXPECT_EQ(elements[1 - first].size, 5000);

    // The array still has the two earlier entries, so a count of 1 also shows that listing
    // replaces them.
    EXPECT_TRUE(fFile.DestroyElement("Remarks") && fFile.EnumElements(elements));
    EXPECT_EQ(elements.GetCount(), 1);
}

TEST_F(VOleStorageTest, SaysWhyItFailed) {
    VOleStream stream;
    long result = 0;
    VOleStorage other;
    EXPECT_FALSE(fFile.OpenStream("Nothing", kOpen, stream));
    EXPECT_EQ(fFile.GetLastResult(), STG_E_FILENOTFOUND);
    EXPECT_FALSE(stream.GetValid());
    EXPECT_FALSE(VOleStorage::StgOpenStorage("nothing.doc", kOpen, other, &result));
    EXPECT_EQ(result, STG_E_FILENOTFOUND);

    // None of these objects is open except fFile, and its copy fails for want of an open
    // destination. Every call returns false, so the chain runs through to the last one.
    EXPECT_FALSE(stream.Write("x", 1, nullptr) || stream.Revert() || other.Commit(0) ||
                 other.CopyTo(fFile) || fFile.CopyTo(other));
    // The failed opening above was recorded in fFile, and calls on a stream that isn't open record
    // nothing.
    EXPECT_EQ(stream.GetLastResult(), S_OK);
}

TEST_F(VOleStorageTest, SharesWhatIsAssigned) {
    VOleStream first, second;
    ASSERT_TRUE(fFile.CreateStream("Notes", kOpen, first));
    second = first;
    // Assigning a stream to itself must not let go of what it holds.
    first = *&first;
    VOleStream third = second;
    EXPECT_TRUE(second.Write("abc", 3, nullptr));
    first.Clear();
    second.Clear();
    unsigned long position = 0;
    // The three bytes went through second, yet third stands at 3, because they share one position.
    // It also outlives the clearing of the others.
    EXPECT_TRUE(third.Seek(0, VSTREAM_SEEK::Current, &position));
    EXPECT_EQ(position, 3);
}

}  // namespace
