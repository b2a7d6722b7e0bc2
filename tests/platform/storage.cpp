#include <gtest/gtest.h>

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <string>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

#include "ole2.h"
#include "oleobject.h"
#include "windows.h"

using namespace platform;

// In place of the system's. Memory cards know only one name for each file, so all has to work so.
int link(const char*, const char*) noexcept {
    return errno = EPERM, -1;
}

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

// --- Storages ---

constexpr DWORD kChange = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;
constexpr DWORD kRead = STGM_READ | STGM_SHARE_EXCLUSIVE;

std::u16string Wide(const std::string& text) {
    return {text.begin(), text.end()};
}

const std::string kFile = std::string(std::getenv("HOME")) + "/document";

Held<IStorage> Create(DWORD mode = kChange | STGM_CREATE) {
    Held<IStorage> root;
    EXPECT_EQ(StgCreateDocfile(Wide(kFile).c_str(), mode, 0, root.Receive()), S_OK);
    return root;
}

Held<IStorage> Open(DWORD mode = kRead) {
    Held<IStorage> root;
    EXPECT_EQ(StgOpenStorage(Wide(kFile).c_str(), nullptr, mode, nullptr, 0, root.Receive()), S_OK);
    return root;
}

Held<IStream> OpenStream(const Held<IStorage>& storage, const char16_t* name, DWORD mode = kRead) {
    Held<IStream> stream;
    storage->OpenStream(name, nullptr, mode, 0, stream.Receive());
    return stream;
}

HRESULT Put(const Held<IStorage>& storage, const std::u16string& name, const std::string& text) {
    Held<IStream> stream;
    const HRESULT result =
        storage->CreateStream(name.c_str(), kChange | STGM_CREATE, 0, 0, stream.Receive());
    return FAILED(result) ? result : Write(stream, text);
}

Held<IStorage> Folder(const Held<IStorage>& storage, const char16_t* name, DWORD mode = kChange) {
    Held<IStorage> folder;
    if (FAILED(storage->OpenStorage(name, nullptr, mode, nullptr, 0, folder.Receive())))
        storage->CreateStorage(name, mode, 0, 0, folder.Receive());
    return folder;
}

// Everything in it, by path.
using Model = std::map<std::string, std::string>;

void List(const Held<IStorage>& storage, const std::string& path, Model& all) {
    Held<IEnumSTATSTG> elements;
    if (!storage || FAILED(storage->EnumElements(0, nullptr, 0, elements.Receive())))
        return;
    STATSTG info;
    while (elements->Next(1, &info, nullptr) == S_OK) {
        const std::u16string name = info.pwcsName;
        CoTaskMemFree(info.pwcsName);
        const std::string place = path + std::string(name.begin(), name.end());
        if (info.type == STGTY_STREAM) {
            const Held<IStream> stream = OpenStream(storage, name.c_str());
            // Those of damaged files may claim any size.
            all[place] = info.cbSize.QuadPart > 1 << 24 || !stream ? "?" : Contents(stream);
        } else {
            Held<IStorage> folder;
            storage->OpenStorage(name.c_str(), nullptr, kRead, nullptr, 0, folder.Receive());
            all[place + "/"] = "";
            List(folder, place + "/", all);
        }
    }
}

Model Everything(const Held<IStorage>& storage) {
    Model all;
    List(storage, "", all);
    return all;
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

TEST(Storage, ModesHoldAndFailuresSayWhy) {
    Held<IStorage> root = Create();
    EXPECT_EQ(Put(root, u"Text", "one"), S_OK);
    Held<IStream> stream, second;
    EXPECT_EQ(root->CreateStream(u"TEXT", kChange, 0, 0, stream.Receive()),
              STG_E_FILEALREADYEXISTS);
    EXPECT_EQ(root->CreateStream(u"a/b", kChange, 0, 0, stream.Receive()), STG_E_INVALIDNAME);
    EXPECT_EQ(root->CreateStream(std::u16string(32, u'x').c_str(), kChange, 0, 0, stream.Receive()),
              STG_E_INVALIDNAME);
    EXPECT_EQ(root->OpenStream(u"none", nullptr, kRead, 0, stream.Receive()), STG_E_FILENOTFOUND);
    EXPECT_EQ(root->OpenStream(u"Text", nullptr, STGM_READ, 0, stream.Receive()),
              STG_E_INVALIDFLAG);

    ASSERT_EQ(root->OpenStream(u"text", nullptr, kRead, 0, stream.Receive()), S_OK);
    EXPECT_EQ(Write(stream, "two"), STG_E_ACCESSDENIED);
    EXPECT_EQ(root->OpenStream(u"Text", nullptr, kRead, 0, second.Receive()), STG_E_ACCESSDENIED);
    EXPECT_EQ(root->RenameElement(u"Text", u"Other"), STG_E_ACCESSDENIED);
    EXPECT_EQ(root->DestroyElement(u"Text"), S_OK);
    char byte;
    EXPECT_EQ(stream->Read(&byte, 1, nullptr), STG_E_REVERTED);

    // The file is there with the first commit, and belongs to one writer.
    EXPECT_EQ(root->Commit(STGC_DEFAULT), S_OK);
    Held<IStorage> other;
    EXPECT_EQ(StgOpenStorage(Wide(kFile).c_str(), nullptr, kRead, nullptr, 0, other.Receive()),
              STG_E_SHAREVIOLATION);
    stream.Clear();
    root.Clear();
    EXPECT_EQ(StgIsStorageFile(Wide(kFile).c_str()), S_OK);
    EXPECT_EQ(StgCreateDocfile(Wide(kFile).c_str(), kChange, 0, other.Receive()),
              STG_E_FILEALREADYEXISTS);
    root = Open();
    EXPECT_EQ(Put(root, u"Text", "one"), STG_E_ACCESSDENIED);
    root.Clear();
    std::ofstream(kFile) << std::string(600, 'x');
    EXPECT_EQ(StgIsStorageFile(Wide(kFile).c_str()), S_FALSE);
    std::filesystem::remove(kFile);
    EXPECT_EQ(StgIsStorageFile(Wide(kFile).c_str()), STG_E_FILENOTFOUND);

    // A pipe, as a device, stays what it is, and nobody waits for it.
    mkfifo(kFile.c_str(), 0600);
    EXPECT_EQ(StgCreateDocfile(Wide(kFile).c_str(), kChange | STGM_CREATE, 0, other.Receive()),
              STG_E_ACCESSDENIED);
    EXPECT_EQ(StgOpenStorage(Wide(kFile).c_str(), nullptr, kRead, nullptr, 0, other.Receive()),
              STG_E_ACCESSDENIED);
    EXPECT_TRUE(std::filesystem::remove(kFile));
}

TEST(Storage, FilesHaveNamesOfAllLetters) {
    const std::string home = std::string(getenv("HOME")) + "/letters/";
    std::filesystem::create_directory(home);
    const std::u16string folder = Wide(home);
    const std::u16string names[] = {u"\u03a9mega", u"\u0394elta"};  // in no ANSI code page of ours
    Held<IStorage> root;
    for (const auto& name : names) {
        ASSERT_EQ(StgCreateDocfile((folder + name).c_str(), kChange, 0, root.Receive()), S_OK);
        EXPECT_EQ(Put(root, name, ""), S_OK);
        root.Clear();
    }
    for (const auto& name : names) {
        ASSERT_EQ(
            StgOpenStorage((folder + name).c_str(), nullptr, kRead, nullptr, 0, root.Receive()),
            S_OK);
        EXPECT_TRUE(OpenStream(root, name.c_str()));
    }
}

TEST(Storage, TransactionsWithinOneAnotherReachTheFileLevelByLevel) {
    Held<IStorage> root = Create(kChange | STGM_CREATE | STGM_TRANSACTED);
    Held<IStorage> outer = Folder(root, u"outer", kChange | STGM_TRANSACTED);
    Held<IStorage> inner = Folder(outer, u"inner", kChange | STGM_TRANSACTED);
    const std::string large(200'000, 'l');
    Put(inner, u"a", large);
    EXPECT_EQ(Everything(root), (Model{{"outer/", ""}}));
    EXPECT_EQ(inner->Commit(0), S_OK);
    Put(inner, u"a", "uncommitted");

    // A copy takes what open children have committed, and the own level as it is.
    Held<IStorage> copy;
    ASSERT_EQ(StgCreateDocfile(nullptr, kChange, 0, copy.Receive()), S_OK);
    EXPECT_EQ(outer->CopyTo(0, nullptr, nullptr, copy.Get()), S_OK);
    EXPECT_EQ(Everything(copy), (Model{{"inner/", ""}, {"inner/a", large}}));

    EXPECT_EQ(inner->Revert(), S_OK);
    EXPECT_EQ(Everything(inner), (Model{{"a", large}}));
    EXPECT_EQ(outer->Commit(0), S_OK);
    EXPECT_EQ(root->Commit(0), S_OK);
    EXPECT_EQ(outer->DestroyElement(u"inner"), S_OK);
    EXPECT_EQ(Put(inner, u"b", "lost"), STG_E_REVERTED);
    inner.Clear();
    outer.Clear();
    root.Clear();
    EXPECT_EQ(Everything(Open()),
              (Model{{"outer/", ""}, {"outer/inner/", ""}, {"outer/inner/a", large}}));
}

TEST(Storage, LettingTheRootGoWritesItAndEndsAllThatIsOpenWithin) {
    Held<IStorage> root = Create();
    const Held<IStorage> folder = Folder(root, u"folder", kChange | STGM_TRANSACTED);
    Put(folder, u"uncommitted", "lost");
    Put(root, u"a", "one");
    const Held<IStream> stream = OpenStream(root, u"a", kChange);
    root.Clear();
    EXPECT_EQ(Write(stream, "two"), STG_E_REVERTED);
    EXPECT_EQ(Put(folder, u"b", "two"), STG_E_REVERTED);
    EXPECT_EQ(folder->Commit(0), STG_E_REVERTED);
    EXPECT_EQ(Everything(Open()), (Model{{"a", "one"}, {"folder/", ""}}));
}

TEST(Storage, AFileThatIsBeingReplacedIsNobodyElsesAndStaysWhenTheProgramIsKilled) {
    Put(Create(), u"old", "one");
    static_cast<void>(!chown(kFile.c_str(), 1234, 1234));  // only root can give it away
    struct stat before, after;
    ASSERT_EQ(stat(kFile.c_str(), &before), 0);
    constexpr DWORD kReplace = kChange | STGM_CREATE | STGM_TRANSACTED;
    const pid_t child = fork();
    if (!child) {
        const Held<IStorage> root = Create(kReplace);
        Put(root, u"new", std::string(9000, 'n'));
        raise(SIGKILL);
    }
    waitpid(child, nullptr, 0);
    for (const auto& file : std::filesystem::directory_iterator(std::getenv("HOME")))
        EXPECT_FALSE(file.is_regular_file() && file.path() != kFile) << file;
    EXPECT_EQ(Everything(Open()), (Model{{"old", "one"}}));

    Held<IStorage> root = Create(kReplace), other;
    Put(root, u"new", "two");
    EXPECT_EQ(StgOpenStorage(Wide(kFile).c_str(), nullptr, kChange, nullptr, 0, other.Receive()),
              STG_E_SHAREVIOLATION);
    EXPECT_EQ(root->Commit(0), S_OK);
    EXPECT_EQ(StgOpenStorage(Wide(kFile).c_str(), nullptr, kChange, nullptr, 0, other.Receive()),
              STG_E_SHAREVIOLATION);
    root.Clear();
    EXPECT_EQ(Everything(Open()), (Model{{"new", "two"}}));
    ASSERT_EQ(stat(kFile.c_str(), &after), 0);
    EXPECT_EQ(after.st_uid, before.st_uid);
    EXPECT_EQ(after.st_gid, before.st_gid);
}

TEST(Storage, ADocumentCanLiveInMemoryAndItsElementsMove) {
    Held<ILockBytes> bytes;
    ASSERT_EQ(CreateILockBytesOnHGlobal(nullptr, TRUE, bytes.Receive()), S_OK);
    Held<IStorage> root;
    ASSERT_EQ(StgCreateDocfileOnILockBytes(bytes.Get(), kChange | STGM_CREATE, 0, root.Receive()),
              S_OK);
    const std::string large(100'000, 'l');
    Put(Folder(root, u"from"), u"a", large);
    Put(root, u"b", "small");
    EXPECT_EQ(root->MoveElementTo(u"from", root.Get(), u"B", STGMOVE_MOVE),
              STG_E_FILEALREADYEXISTS);
    EXPECT_EQ(root->MoveElementTo(u"from", root.Get(), u"to", STGMOVE_MOVE), S_OK);
    EXPECT_EQ(root->MoveElementTo(u"b", Folder(root, u"to").Get(), u"c", STGMOVE_COPY), S_OK);
    EXPECT_EQ(root->MoveElementTo(u"to", Folder(root, u"to").Get(), u"in", STGMOVE_MOVE),
              STG_E_ACCESSDENIED)
        << "it would be gone";
    EXPECT_EQ(root->RenameElement(u"b", u"B2"), S_OK);
    root.Clear();
    ASSERT_EQ(StgOpenStorageOnILockBytes(bytes.Get(), nullptr, kRead, nullptr, 0, root.Receive()),
              S_OK);
    EXPECT_EQ(Everything(root),
              (Model{{"B2", "small"}, {"to/", ""}, {"to/a", large}, {"to/c", "small"}}));
}

TEST(Storage, BytesOfTheCallersBecomeADocumentWithThem) {
    for (const std::string& old : {std::string(5000, 'o'), std::string("small")}) {
        const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, old.size());
        std::memcpy(GlobalLock(block), old.data(), old.size());
        GlobalUnlock(block);
        Held<ILockBytes> bytes;
        ASSERT_EQ(CreateILockBytesOnHGlobal(block, TRUE, bytes.Receive()), S_OK);
        Held<IStorage> root;
        EXPECT_EQ(StgCreateDocfileOnILockBytes(bytes.Get(), kChange, 0, root.Receive()),
                  STG_E_FILEALREADYEXISTS);
        ASSERT_EQ(
            StgCreateDocfileOnILockBytes(bytes.Get(), kChange | STGM_CONVERT, 0, root.Receive()),
            STG_S_CONVERTED);
        Put(root, u"new", "new");
        root.Clear();
        ASSERT_EQ(
            StgOpenStorageOnILockBytes(bytes.Get(), nullptr, kRead, nullptr, 0, root.Receive()),
            S_OK);
        EXPECT_EQ(Everything(root), (Model{{"CONTENTS", old}, {"new", "new"}}));
    }
}

TEST(Storage, AMoveThatFailsLeavesNoHalfCopy) {
    Held<IStorage> from, to = Create();
    ASSERT_EQ(StgCreateDocfile(nullptr, kChange, 0, from.Receive()), S_OK);
    Put(Folder(from, u"order"), u"picture", std::string(1'000'000, 'p'));
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit less = {500'000, limit.rlim_max};
    const auto old = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &less);
    EXPECT_EQ(from->MoveElementTo(u"order", to.Get(), u"order", STGMOVE_MOVE), STG_E_MEDIUMFULL);
    setrlimit(RLIMIT_FSIZE, &limit);
    signal(SIGXFSZ, old);
    EXPECT_EQ(Everything(to), Model());
    EXPECT_EQ(Everything(from).size(), 2);
}

TEST(Storage, ARandomSeriesEndsAsInASimpleModel) {
    std::mt19937 random(14);
    const auto below = [&](unsigned end) { return random() % end; };
    Create().Clear();
    Held<IStorage> root = Open(kChange | STGM_TRANSACTED);
    Model committed, now;
    for (int step = 0; step < 800; ++step) {
        const std::string name(1 + below(3), static_cast<char>('a' + below(8)));
        const unsigned action = below(100);
        if (action < 70) {
            // Sizes around those where the way of storing changes.
            const size_t sizes[] = {0, 60, 4000, 4096, 65'536, 150'000};
            const size_t place = sizes[below(6)] + below(200);
            const std::string text(sizes[below(5)] / (1 + below(3)), static_cast<char>(random()));
            Held<IStream> stream = OpenStream(root, Wide(name).c_str(), kChange);
            if (!stream)
                root->CreateStream(Wide(name).c_str(), kChange, 0, 0, stream.Receive());
            std::string& expected = now[name];
            if (action < 20) {
                ASSERT_EQ(stream->SetSize(Size(place)), S_OK);
                expected.resize(place);
            } else if (!text.empty()) {
                Seek(stream, place);
                ASSERT_EQ(Write(stream, text), S_OK);
                expected.resize(std::max(expected.size(), place + text.size()));
                expected.replace(place, text.size(), text);
            }
        } else if (action < 80) {
            EXPECT_EQ(root->DestroyElement(Wide(name).c_str()),
                      now.erase(name) ? S_OK : STG_E_FILENOTFOUND);
        } else if (action < 90) {
            ASSERT_EQ(root->Commit(0), S_OK);
            committed = now;
        } else if (action < 94) {
            ASSERT_EQ(root->Revert(), S_OK);
            now = committed;
        } else if (action < 97) {
            root.Clear();
            root = Open(kChange | STGM_TRANSACTED);
            now = committed;
        }
        if (step % 20 == 0) {
            ASSERT_EQ(Everything(root), now) << step;
        }
    }
    // The space of the last commit but one is free, so the file shrinks with the second.
    for (const auto& [name, text] : now)
        root->DestroyElement(Wide(name).c_str());
    root->Commit(0);
    Put(root, u"last", "");
    root->Commit(0);
    root.Clear();
    EXPECT_LT(std::filesystem::file_size(kFile), 10'000u);
}

TEST(Storage, AKillLeavesTheOldDocumentOrTheNewOne) {
    Create().Clear();
    std::mt19937 random(5);
    int last = 0;
    for (int round = 0; round < 25; ++round) {
        int committed[2];
        ASSERT_EQ(pipe(committed), 0);
        const pid_t child = fork();
        if (!child) {
            Held<IStorage> root = Open(kChange | STGM_TRANSACTED);
            for (int i = last + 1;; ++i) {
                const std::string text = std::to_string(i);
                Put(root, u"small", text);
                Put(root, u"large", text + std::string(5000 + i % 7 * 9000, 'x'));
                if (root->Commit(0) != S_OK || write(committed[1], "", 1) != 1)
                    _exit(1);
            }
        }
        close(committed[1]);
        char first;
        EXPECT_EQ(read(committed[0], &first, 1), 1);
        usleep(random() % 30'000);
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        close(committed[0]);
        Model all = Everything(Open());
        const int now = std::stoi(all["small"]);
        EXPECT_GT(now, last);
        EXPECT_EQ(all["large"], all["small"] + std::string(5000 + now % 7 * 9000, 'x'));
        last = now;
    }
}

TEST(Storage, DamagedFilesAreRefusedOrReadAsFarAsTheyAreSound) {
    Held<IStorage> root = Create();
    for (int i = 0; i < 12; ++i)
        Put(Folder(root, i % 2 ? u"odd" : u"even"), Wide("s" + std::to_string(i)),
            std::string(i * 900, static_cast<char>('a' + i)));
    root.Clear();
    std::ifstream file(kFile, std::ios::binary);
    const std::string sound{std::istreambuf_iterator<char>(file), {}};
    std::mt19937 random(9);
    int opened = 0;
    for (int round = 0; round < 250; ++round) {
        std::string bytes = sound;
        for (unsigned i = 0; i <= random() % 4; ++i) {
            // Numbers of sectors and marks do more harm than others.
            const size_t place = random() % 2 ? random() % 512 : random() % (bytes.size() - 4);
            const unsigned value = random() % 3 ? random() % 64 : ~0u - random() % 6;
            bytes.replace(place & ~3, 4, reinterpret_cast<const char*>(&value), 4);
        }
        if (random() % 4 == 0)
            bytes.resize(random() % bytes.size());
        std::ofstream(kFile, std::ios::binary) << bytes;
        Held<IStorage> damaged;
        if (FAILED(StgOpenStorage(Wide(kFile).c_str(), nullptr, kChange, nullptr, 0,
                                  damaged.Receive())))
            continue;
        ++opened;
        Everything(damaged);
        EXPECT_EQ(Put(damaged, u"new", std::string(9000, 'n')), S_OK);
        damaged.Clear();
        EXPECT_EQ(Everything(Open())["new"], std::string(9000, 'n')) << round;
    }
    EXPECT_GT(opened, 10);
}

TEST(Storage, KnowsItsClassAndBecomesOneOfTheSuccessor) {
    constexpr CLSID kOld = {0x5A0B6D01, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
    constexpr CLSID kNew = {0x5A0B6D02, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};
    const Held<IStorage> root = Create();
    CLIPFORMAT format;
    OLECHAR* type;
    EXPECT_EQ(ReadFmtUserTypeStg(root.Get(), &format, &type), STG_E_FILENOTFOUND);
    ASSERT_EQ(WriteClassStg(root.Get(), kOld), S_OK);
    for (const UINT written : {UINT{0}, UINT{CF_TEXT}, RegisterClipboardFormat("Some drawing")}) {
        ASSERT_EQ(WriteFmtUserTypeStg(root.Get(), written, u"\u0394rawing"), S_OK);
        ASSERT_EQ(ReadFmtUserTypeStg(root.Get(), &format, &type), S_OK);
        EXPECT_EQ(format, written);
        EXPECT_EQ(std::u16string(type), u"\u0394rawing");
        CoTaskMemFree(type);
    }

    CLSID clsid;
    EXPECT_EQ(OleDoAutoConvert(root.Get(), &clsid), REGDB_E_CLASSNOTREG);
    EXPECT_EQ(clsid, kOld);
    const auto set = [](const char* name, const char* text) {
        HKEY key;
        ASSERT_EQ(RegCreateKey(HKEY_CLASSES_ROOT, name, &key), ERROR_SUCCESS);
        RegSetValueEx(key, nullptr, 0, REG_SZ, text, strlen(text) + 1);
        RegCloseKey(key);
    };
    set("CLSID\\{5A0B6D01-1111-4222-8333-010203040506}\\AutoConvertTo",
        "{5A0B6D02-1111-4222-8333-010203040506}");
    set("CLSID\\{5A0B6D02-1111-4222-8333-010203040506}", "New drawing");
    EXPECT_EQ(OleDoAutoConvert(root.Get(), &clsid), S_OK);
    EXPECT_EQ(clsid, kNew);
    EXPECT_EQ(ReadClassStg(root.Get(), &clsid), S_OK);
    EXPECT_EQ(clsid, kNew);
    ASSERT_EQ(ReadFmtUserTypeStg(root.Get(), &format, &type), S_OK);
    EXPECT_EQ(std::u16string(type), u"New drawing");
    CoTaskMemFree(type);
    EXPECT_EQ(Contents(OpenStream(root, u"\1Ole"))[4], 4) << "to be converted when it is loaded";
}

TEST(Storage, TimesOfAFileCanBeSet) {
    Create().Clear();
    const FILETIME created = {5, 30'000'000};
    const FILETIME modified = {0, 29'000'000};
    ASSERT_EQ(StgSetTimes(Wide(kFile).c_str(), &created, nullptr, &modified), S_OK);
    STATSTG info;
    ASSERT_EQ(Open()->Stat(&info, STATFLAG_NONAME), S_OK);
    EXPECT_EQ(info.ctime.dwHighDateTime, created.dwHighDateTime);
    EXPECT_EQ(info.mtime.dwHighDateTime, modified.dwHighDateTime);
}
