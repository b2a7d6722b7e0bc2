#include "ole/storage/compoundfile.h"

#include <algorithm>
#include <array>
#include <bit>
#include <utility>

#include "kernel/reader.h"
#include "kernel/text.h"
#include "ole/storage/writer.h"

namespace platform {
namespace {

constexpr std::array<unsigned char, 8> kSignature = {0xD0, 0xCF, 0x11, 0xE0,
                                                     0xA1, 0xB1, 0x1A, 0xE1};
constexpr size_t kHeaderSize = 512;
constexpr size_t kTablesInHeader = 109;  // sectors of the allocation table that the header lists
constexpr size_t kEntrySize = 128;
constexpr size_t kNameBytes = 64;
constexpr unsigned kSmallShift = 6;  // small streams share sectors, in units of 64 bytes

// Numbers in the allocation tables that aren't sectors.
constexpr uint32_t kOfTableList = 0xFFFFFFFC;
constexpr uint32_t kOfTable = 0xFFFFFFFD;
constexpr uint32_t kEnd = 0xFFFFFFFE;
constexpr uint32_t kNothing = 0xFFFFFFFF;  // a free sector, or no entry of the directory

enum EntryType : unsigned char { kUnused = 0, kStorage = 1, kStream = 2, kRoot = 5 };

GUID ReadGuid(Reader& reader) {
    GUID guid;
    guid.Data1 = reader.ReadDword();
    guid.Data2 = reader.ReadWord();
    guid.Data3 = reader.ReadWord();
    std::ranges::copy(reader.Read(8), guid.Data4);
    return guid;
}

FILETIME ReadTime(Reader& reader) {
    const DWORD low = reader.ReadDword();
    return {low, reader.ReadDword()};
}

[[noreturn]] void Refuse() {
    throw StorageError{STG_E_DOCFILECORRUPT};
}

}  // namespace

// --- Opening ---

class CompoundFile::Reading {
public:
    Reading(CompoundFile& file, Bytes header) : fFile(file), fSpace(file.fSpace), fHeader(header) {}

    void Run() {
        Reader header(fHeader);
        header.Read(44);
        const uint32_t tables = header.ReadDword();
        const uint32_t directory = header.ReadDword();
        header.Read(8);
        const uint32_t smallTable = header.ReadDword();
        header.ReadDword();
        uint32_t list = header.ReadDword();
        header.ReadDword();

        for (size_t i = 0; i < kTablesInHeader && i < tables; ++i)
            AddTable(header.ReadDword());
        size_t left = tables - std::min<size_t>(tables, kTablesInHeader);
        while (left) {
            const std::vector<unsigned char> bytes = ReadTable(Take(list));
            Reader entries(bytes);
            for (size_t i = 0; i + 1 < bytes.size() / 4 && left; ++i, --left)
                AddTable(entries.ReadDword());
            if (left)
                list = Reader(Bytes(bytes).last(4)).ReadDword();
        }

        fDirectory = ReadTable(WholeChain(directory));
        if (fDirectory.empty() || TypeOf(0) != kRoot)
            Refuse();
        fIsSeen.resize(fDirectory.size() / kEntrySize);
        const std::vector<unsigned char> small = ReadTable(WholeChain(smallTable));
        for (Reader reader(small); reader.GetPlace() < small.size();)
            fSmallTable.push_back(reader.ReadDword());
        fIsSmallUsed.resize(fSmallTable.size());
        ReadTree();
    }

private:
    Reader Entry(size_t index) const {
        return Reader(Bytes(fDirectory).subspan(index * kEntrySize, kEntrySize));
    }
    unsigned char TypeOf(size_t index) const { return fDirectory[index * kEntrySize + 66]; }

    void AddTable(uint32_t sector) {
        const std::vector<unsigned char> bytes = ReadTable(Take(sector));
        for (Reader reader(bytes); reader.GetPlace() < bytes.size();)
            fTable.push_back(reader.ReadDword());
    }

    Sectors Take(uint32_t sector) {
        if (!fSpace.Claim(sector))
            Refuse();
        return {sector};
    }

    // Each sector belongs to one chain, so that none is endless. `next` ends where the chain does,
    // or the sound part of it.
    Sectors Chain(uint32_t& next, size_t most) {
        Sectors sectors;
        while (sectors.size() < most && next < fTable.size() && fSpace.Claim(next)) {
            sectors.push_back(next);
            next = fTable[next];
        }
        return sectors;
    }
    Sectors WholeChain(uint32_t start) {
        Sectors sectors = Chain(start, SIZE_MAX);
        if (start != kEnd && start != kNothing)
            Refuse();
        return sectors;
    }

    // The last commit's tables stay as they are until the next one.
    const Piece& Keep(Sectors sectors) {
        fFile.fTables.push_back(std::make_unique<Piece>(fSpace, std::move(sectors)));
        return *fFile.fTables.back();
    }
    std::vector<unsigned char> ReadTable(Sectors sectors) {
        const Piece& piece = Keep(std::move(sectors));
        std::vector<unsigned char> bytes(piece.GetRoom());
        piece.Read(0, bytes);
        return bytes;
    }

    struct Parent {
        Element* storage;
        uint32_t child;
        int depth;
    };

    void ReadTree() {
        fFile.fCommitted = std::make_shared<Element>();
        fFile.fCommitted->type = STGTY_STORAGE;
        std::vector<Parent> parents;
        ReadEntry(0, *fFile.fCommitted, 0, parents);
        while (!parents.empty()) {
            const Parent parent = parents.back();
            parents.pop_back();
            std::vector<uint32_t> siblings = {parent.child};
            while (!siblings.empty()) {
                const uint32_t index = siblings.back();
                siblings.pop_back();
                if (index == kNothing)
                    continue;
                if (index >= fIsSeen.size() ||
                    (TypeOf(index) != kStorage && TypeOf(index) != kStream))
                    Refuse();
                auto element = std::make_shared<Element>();
                const auto [left, right] = ReadEntry(index, *element, parent.depth, parents);
                siblings.insert(siblings.end(), {left, right});
                const std::u16string key = UpperCase(element->name);
                if (!parent.storage->children.emplace(key, std::move(element)).second)
                    Refuse();
            }
        }
    }

    // Answers the entries beside it.
    std::pair<uint32_t, uint32_t> ReadEntry(uint32_t index, Element& element, int depth,
                                            std::vector<Parent>& parents) {
        if (fIsSeen[index])
            Refuse();
        fIsSeen[index] = true;
        Reader entry = Entry(index);
        Reader name(entry.Read(kNameBytes));
        const WORD nameSize = entry.ReadWord();
        if (nameSize < 4 || nameSize > kNameBytes || nameSize % 2)
            Refuse();
        for (int i = 0; i < nameSize / 2 - 1; ++i)
            element.name += static_cast<char16_t>(name.ReadWord());
        entry.Read(2);
        const uint32_t left = entry.ReadDword();
        const uint32_t right = entry.ReadDword();
        const uint32_t child = entry.ReadDword();
        element.clsid = ReadGuid(entry);
        element.stateBits = entry.ReadDword();
        element.created = ReadTime(entry);
        element.modified = ReadTime(entry);
        uint32_t start = entry.ReadDword();
        uint64_t size = entry.ReadDword();
        if (const uint64_t high = entry.ReadDword(); fSpace.GetSectorSize() > kHeaderSize)
            size |= high << 32;  // with small sectors some programs leave anything there
        if (!index)
            fSmall = &Keep(Chain(start, fSpace.CountSectors(size)));
        if (TypeOf(index) == kStream) {
            element.contents =
                size < Contents::kSmall ? ReadSmall(start, size) : ReadLarge(start, size);
        } else {
            element.type = STGTY_STORAGE;
            if (depth == kDeepest)
                Refuse();
            if (child != kNothing)
                parents.push_back({&element, child, depth + 1});
        }
        return {left, right};
    }

    Contents ReadSmall(uint32_t start, uint64_t size) {
        std::string bytes;
        for (uint32_t unit = start; bytes.size() < size; unit = fSmallTable[unit]) {
            const size_t place = size_t{unit} << kSmallShift;
            if (unit >= fSmallTable.size() || fIsSmallUsed[unit] ||
                place + (1 << kSmallShift) > fSmall->GetRoom())
                break;
            fIsSmallUsed[unit] = true;
            std::array<unsigned char, 1 << kSmallShift> part;
            fSmall->Read(place, part);
            bytes.append(part.begin(), part.end());
        }
        bytes.resize(std::min<size_t>(bytes.size(), size));
        return Contents(size, std::move(bytes));
    }

    Contents ReadLarge(uint32_t start, uint64_t size) {
        const Sectors sectors = Chain(start, fSpace.CountSectors(size));
        std::vector<std::shared_ptr<Piece>> pieces;
        const size_t step = Piece::kSize / fSpace.GetSectorSize();
        for (size_t i = 0; i < sectors.size(); i += step) {
            const auto first = sectors.begin() + i;
            const auto last = first + std::min(step, sectors.size() - i);
            pieces.push_back(std::make_shared<Piece>(fSpace, Sectors(first, last)));
        }
        return Contents(size, std::move(pieces));
    }

    CompoundFile& fFile;
    Space& fSpace;
    const Bytes fHeader;
    std::vector<uint32_t> fTable;
    std::vector<uint32_t> fSmallTable;
    std::vector<bool> fIsSmallUsed;
    std::vector<unsigned char> fDirectory;
    std::vector<bool> fIsSeen;
    const Piece* fSmall = nullptr;  // what small streams lie in; they are copied to memory
};

bool CompoundFile::HasSignature(FileBytes& bytes) {
    uint64_t size;
    std::array<unsigned char, kSignature.size()> start;
    Check(bytes.GetSize(size));
    if (size < kHeaderSize)
        return false;
    Check(bytes.Read(0, start));
    return start == kSignature;
}

std::unique_ptr<CompoundFile> CompoundFile::Open(std::unique_ptr<FileBytes> bytes) {
    if (!HasSignature(*bytes))
        throw StorageError{STG_E_FILEALREADYEXISTS};  // as callers know it: it is something else
    std::array<unsigned char, kHeaderSize> start;
    Check(bytes->Read(0, start));
    Reader header(start);
    header.Read(26);
    const WORD version = header.ReadWord();
    const WORD order = header.ReadWord();
    const WORD shift = header.ReadWord();
    const WORD smallShift = header.ReadWord();
    header.Read(22);
    if (order != 0xFFFE || shift != (version == 4 ? 12 : 9) || smallShift != kSmallShift ||
        header.ReadDword() != Contents::kSmall)
        throw StorageError{STG_E_INVALIDHEADER};
    std::unique_ptr<CompoundFile> file(new CompoundFile(std::move(bytes), shift, false));
    Reading(*file, start).Run();
    return file;
}

std::unique_ptr<CompoundFile> CompoundFile::Create(std::unique_ptr<FileBytes> bytes,
                                                   bool isScratch) {
    std::unique_ptr<CompoundFile> file(new CompoundFile(std::move(bytes), 9, isScratch));
    file->fCommitted = std::make_shared<Element>();
    file->fCommitted->name = u"Root Entry";
    file->fCommitted->type = STGTY_STORAGE;
    return file;
}

// --- Committing ---

class CompoundFile::Writing {
public:
    explicit Writing(Space& space) : fSpace(space) {}

    // Writes all but the header, which it answers.
    std::vector<unsigned char> Run(const Element& root) {
        ListElements(root);
        fTable.resize(fSpace.GetSectorCount(), kNothing);
        for (Entry& entry : fEntries)
            Place(entry);

        Writer smallTable;
        for (const uint32_t next : fSmallTable)
            smallTable.Dword(next);
        const size_t smallTableSectors = fSpace.CountSectors(smallTable.bytes.size());
        smallTable.FillTo(smallTableSectors * fSpace.GetSectorSize(), 0xFF);
        fEntries[0].size = fSmall.size();
        fEntries[0].start = Store(fSmall);
        const uint32_t smallTableStart = Store(smallTable.bytes);
        const std::vector<unsigned char> directory = MakeDirectory();
        const uint32_t directoryStart = Store(directory);

        // The table covers its own sectors, too, and the list of them.
        const size_t perSector = fSpace.GetSectorSize() / 4;
        Sectors tables;
        Sectors lists;
        const auto missesTable = [&] {
            return tables.size() * perSector < fSpace.GetSectorCount();
        };
        const auto missesList = [&] {
            return kTablesInHeader + lists.size() * (perSector - 1) < tables.size();
        };
        while (missesTable() || missesList())
            Take(1, missesTable() ? tables : lists);
        fTable.resize(tables.size() * perSector, kNothing);
        for (const uint32_t sector : tables)
            fTable[sector] = kOfTable;
        for (const uint32_t sector : lists)
            fTable[sector] = kOfTableList;
        Writer table;
        for (const uint32_t next : fTable)
            table.Dword(next);
        fSpace.Write(tables, 0, table.bytes);
        for (size_t i = 0; i < lists.size(); ++i) {
            Writer list;
            const size_t first = kTablesInHeader + i * (perSector - 1);
            for (size_t k = first; k < first + perSector - 1; ++k)
                list.Dword(k < tables.size() ? tables[k] : kNothing);
            list.Dword(i + 1 < lists.size() ? lists[i + 1] : kEnd);
            fSpace.Write({lists[i]}, 0, list.bytes);
        }

        const bool isLarge = fSpace.GetSectorSize() > kHeaderSize;
        Writer header;
        header.bytes.assign(kSignature.begin(), kSignature.end());
        header.Guid(GUID_NULL).Word(0x3E).Word(isLarge ? 4 : 3).Word(0xFFFE);
        header.Word(isLarge ? 12 : 9).Word(kSmallShift).Word(0).Dword(0);
        header.Dword(isLarge ? fSpace.CountSectors(directory.size()) : 0);
        header.Dword(tables.size()).Dword(directoryStart).Dword(0).Dword(Contents::kSmall);
        header.Dword(smallTableStart).Dword(smallTableSectors);
        header.Dword(lists.empty() ? kEnd : lists[0]).Dword(lists.size());
        for (size_t i = 0; i < kTablesInHeader; ++i)
            header.Dword(i < tables.size() ? tables[i] : kNothing);
        return std::move(header.bytes);
    }

    std::vector<std::unique_ptr<Piece>> TakeTables() { return std::move(fPieces); }

private:
    struct Entry {
        const Element* element;
        uint32_t left = kNothing;
        uint32_t right = kNothing;
        uint32_t child = kNothing;
        bool isRed = false;
        uint32_t start = 0;
        uint64_t size = 0;
    };

    void ListElements(const Element& root) {
        fEntries.push_back({&root});
        for (size_t i = 0; i < fEntries.size(); ++i) {
            const auto& children = fEntries[i].element->children;
            if (children.empty())
                continue;
            const size_t first = fEntries.size();
            for (const auto& [key, child] : children)
                fEntries.push_back({child.get()});
            fEntries[i].child = Join(first, children.size(), std::bit_width(children.size()) - 1);
        }
    }

    // Makes a red-black tree of neighbours. All its levels but the last are full, so with that one
    // red there are as many black entries on every way.
    uint32_t Join(size_t first, size_t count, int levelsBelow, bool isTop = true) {
        if (!count)
            return kNothing;
        const size_t middle = first + count / 2;
        Entry& entry = fEntries[middle];
        entry.left = Join(first, count / 2, levelsBelow - 1, false);
        entry.right = Join(middle + 1, count - count / 2 - 1, levelsBelow - 1, false);
        entry.isRed = !levelsBelow && !isTop;
        return static_cast<uint32_t>(middle);
    }

    void Place(Entry& entry) {
        if (entry.element->type != STGTY_STREAM)
            return;
        const Contents& contents = entry.element->contents;
        entry.size = contents.GetSize();
        entry.start = kEnd;
        if (entry.size < Contents::kSmall) {
            const std::string& bytes = contents.GetSmall();
            if (bytes.empty())
                return;
            entry.start = static_cast<uint32_t>(fSmallTable.size());
            fSmall.insert(fSmall.end(), bytes.begin(), bytes.end());
            fSmall.resize((fSmall.size() + (1 << kSmallShift) - 1) >> kSmallShift << kSmallShift);
            while (fSmallTable.size() < fSmall.size() >> kSmallShift)
                fSmallTable.push_back(static_cast<uint32_t>(fSmallTable.size() + 1));
            fSmallTable.back() = kEnd;
            return;
        }
        size_t left = fSpace.CountSectors(entry.size);
        uint32_t* link = &entry.start;
        for (const auto& piece : contents.GetPieces()) {
            const size_t count = std::min(left, piece->GetSectors().size());
            link = Link(piece->GetSectors(), count, link);
            left -= count;
        }
    }

    // Goes on with a chain from the place that names its next sector; answers the new such place.
    uint32_t* Link(const Sectors& sectors, size_t count, uint32_t* link) {
        for (size_t i = 0; i < count; ++i) {
            *link = sectors[i];
            link = &fTable[sectors[i]];
        }
        *link = kEnd;
        return link;
    }

    // Adds sectors that are in use as long as the commit is the last one.
    void Take(size_t count, Sectors& sectors) {
        Sectors taken;
        fSpace.Take(count, taken);
        sectors.insert(sectors.end(), taken.begin(), taken.end());
        fPieces.push_back(std::make_unique<Piece>(fSpace, std::move(taken)));
    }

    // Answers where the chain of the bytes begins.
    uint32_t Store(std::vector<unsigned char> bytes) {
        Sectors sectors;
        Take(fSpace.CountSectors(bytes.size()), sectors);
        bytes.resize(sectors.size() * fSpace.GetSectorSize());
        fSpace.Write(sectors, 0, bytes);
        fTable.resize(fSpace.GetSectorCount(), kNothing);
        uint32_t start;
        Link(sectors, sectors.size(), &start);
        return start;
    }

    std::vector<unsigned char> MakeDirectory() const {
        Writer directory;
        for (const Entry& entry : fEntries) {
            const Element& element = *entry.element;
            const size_t start = directory.bytes.size();
            for (const char16_t unit : element.name)
                directory.Word(unit);
            directory.FillTo(start + kNameBytes);
            directory.Word(static_cast<uint16_t>((element.name.size() + 1) * 2));
            directory.Byte(&entry == &fEntries[0]         ? kRoot
                           : element.type == STGTY_STREAM ? kStream
                                                          : kStorage);
            directory.Byte(!entry.isRed);
            directory.Dword(entry.left).Dword(entry.right).Dword(entry.child);
            directory.Guid(element.clsid).Dword(element.stateBits);
            directory.Time(element.created).Time(element.modified);
            directory.Dword(entry.start).Qword(entry.size);
        }
        while (directory.bytes.size() % fSpace.GetSectorSize()) {
            directory.FillTo(directory.bytes.size() + 68);
            directory.Dword(kNothing).Dword(kNothing).Dword(kNothing);
            directory.FillTo(directory.bytes.size() + kEntrySize - 80);
        }
        return std::move(directory.bytes);
    }

    Space& fSpace;
    std::vector<Entry> fEntries;
    std::vector<unsigned char> fSmall;
    std::vector<uint32_t> fSmallTable;
    std::vector<uint32_t> fTable;
    std::vector<std::unique_ptr<Piece>> fPieces;
};

void CompoundFile::Commit(ElementRef root) {
    FileBytes& bytes = fSpace.GetBytes();
    if (!fIsScratch && (root != fCommitted || fTables.empty())) {
        Writing writing(fSpace);
        const std::vector<unsigned char> header = writing.Run(*root);
        Check(bytes.Flush());
        Check(bytes.Write(0, header));
        {
            // The sectors of the last commit aren't free before the new header is safe.
            const auto oldTables = std::exchange(fTables, writing.TakeTables());
            const ElementRef oldRoot = std::exchange(fCommitted, root);
            Check(bytes.Flush());
        }
        fSpace.Trim();
    }
    fCommitted = root;
    if (!fIsScratch)
        Check(bytes.Publish());
}

}  // namespace platform
