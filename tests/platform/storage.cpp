#include <gtest/gtest.h>

#include <string>

#include "ole/interfaces.h"
#include "ole2.h"
#include "windows.h"

using namespace platform;

namespace {

ULARGE_INTEGER Size(uint64_t size) {
    ULARGE_INTEGER value;
    value.QuadPart = size;
    return value;
}

uint64_t Seek(const Held<IStream>& stream, int64_t distance, DWORD origin = STREAM_SEEK_SET) {
    LARGE_INTEGER value;
    value.QuadPart = distance;
    ULARGE_INTEGER position = Size(~0ull);
    stream->Seek(value, origin, &position);
    return position.QuadPart;
}

HRESULT Write(const Held<IStream>& stream, const std::string& text) {
    return stream->Write(text.data(), text.size(), nullptr);
}

// All from the beginning.
std::string Contents(const Held<IStream>& stream) {
    STATSTG info{};
    if (FAILED(stream->Stat(&info, STATFLAG_NONAME)))
        return "no size";
    std::string text(info.cbSize.QuadPart + 10, '?');
    Seek(stream, 0);
    ULONG read = 0;
    const HRESULT result = stream->Read(text.data(), text.size(), &read);
    return result == S_OK ? text.substr(0, read) : "no contents";
}

}  // namespace

TEST(MemoryStream, ItsBlockHoldsExactlyWhatWasWritten) {
    Held<IStream> stream;
    ASSERT_EQ(CreateStreamOnHGlobal(nullptr, FALSE, stream.Receive()), S_OK);
    EXPECT_EQ(Write(stream, "one two"), S_OK);
    EXPECT_EQ(Seek(stream, -3, STREAM_SEEK_END), 4u);
    EXPECT_EQ(Seek(stream, -5, STREAM_SEEK_CUR), ~0ull) << "before the beginning";

    // A clone has the same bytes and a place of its own.
    Held<IStream> clone;
    ASSERT_EQ(stream->Clone(clone.Receive()), S_OK);
    EXPECT_EQ(Write(clone, "2"), S_OK);
    EXPECT_EQ(Seek(stream, 0, STREAM_SEEK_CUR), 4u);
    EXPECT_EQ(Contents(stream), "one 2wo");

    HGLOBAL memory = nullptr;
    ASSERT_EQ(GetHGlobalFromStream(stream.Get(), &memory), S_OK);

    // Beyond the end there are zeros first.
    Seek(stream, 9);
    EXPECT_EQ(Write(stream, "!"), S_OK);
    EXPECT_EQ(Contents(clone), std::string("one 2wo\0\0!", 10));
    GlobalLock(memory);
    EXPECT_EQ(Write(stream, "!"), STG_E_MEDIUMFULL) << "the caller has its address";
    GlobalUnlock(memory);
    Seek(stream, INT64_MAX);
    EXPECT_EQ(Write(stream, "!"), STG_E_MEDIUMFULL);
    EXPECT_EQ(stream->SetSize(Size(3)), S_OK);

    // The block of now is the caller's when the streams have gone.
    ASSERT_EQ(GetHGlobalFromStream(stream.Get(), &memory), S_OK);
    stream.Clear();
    clone.Clear();
    EXPECT_EQ(GlobalSize(memory), 3u);
    EXPECT_EQ(std::string(static_cast<char*>(GlobalLock(memory)), 3), "one");
    GlobalUnlock(memory);

    ASSERT_EQ(CreateStreamOnHGlobal(memory, TRUE, stream.Receive()), S_OK);
    EXPECT_EQ(Contents(stream), "one");
    stream.Clear();
    EXPECT_EQ(GlobalSize(memory), 0u) << "freed with the stream";
    EXPECT_EQ(CreateStreamOnHGlobal(memory, TRUE, stream.Receive()), E_INVALIDARG);
}

TEST(MemoryStream, CopiesGoOnFromBothPlacesAndEndWithTheSource) {
    Held<IStream> from, to;
    ASSERT_EQ(CreateStreamOnHGlobal(nullptr, TRUE, from.Receive()), S_OK);
    ASSERT_EQ(CreateStreamOnHGlobal(nullptr, TRUE, to.Receive()), S_OK);
    const std::string text(700'000, 'x');
    Write(from, text);
    Write(to, "ab");
    Seek(from, 100);
    ULARGE_INTEGER read, written;
    EXPECT_EQ(from->CopyTo(to.Get(), Size(~0ull), &read, &written), S_OK);
    EXPECT_EQ(read.QuadPart, 699'900u);
    EXPECT_EQ(written.QuadPart, 699'900u);
    EXPECT_EQ(Contents(to), "ab" + text.substr(100));

    // A clone as the target, which moves the end on while the copy runs.
    Held<IStream> clone;
    ASSERT_EQ(to->Clone(clone.Receive()), S_OK);
    Seek(to, 0);
    Seek(clone, 0, STREAM_SEEK_END);
    EXPECT_EQ(to->CopyTo(clone.Get(), Size(~0ull), nullptr, nullptr), S_OK);
    EXPECT_EQ(Seek(to, 0, STREAM_SEEK_END), 2 * 699'902u);
}
