/*
 * Turns the records of a document's objects into the bytes of a list and back, and reads and
 * writes whole streams. WriteObjectList puts a header before records of a fixed size, while
 * ReadObjectList goes by the sizes it finds, so that it can skip what longer headers or records
 * add. Both pass their numbers through Append and NumberAt, lowest byte first on any machine. A
 * record must pass IsSound before it reaches the caller. The functions share no state; the number
 * in a record leads to the names of the object's storage and stream.
 */
#include "volecontainer/objectlist.h"

using platform::Held;

static std::u16string AddNumber(std::u16string name, unsigned int number) {
    for (const char digit : std::to_string(number))
        name += static_cast<char16_t>(digit);
    return name;
}

std::u16string GetObjectStorageName(unsigned int number) {
    return AddNumber(u"VOle_Doc_Object_", number);
}

std::u16string GetProgIDStreamName(unsigned int number) {
    return u"PROGID" + GetObjectStorageName(number);
}

// --- Storages and streams ---

Held<IStorage> MakeScratchStorage() {
    // Without a name and with STGM_DELETEONRELEASE, this is a temporary file that vanishes with
    // its last reference.
    constexpr DWORD kMode = STGM_DELETEONRELEASE | STGM_TRANSACTED | STGM_CREATE |
                            STGM_SHARE_EXCLUSIVE | STGM_READWRITE;
    Held<IStorage> storage;
    ::StgCreateDocfile(nullptr, kMode, 0, storage.Receive());
    return storage;
}

bool WriteStream(IStorage& storage, const OLECHAR* name, std::string_view bytes) {
    Held<IStream> stream;
    const auto size = static_cast<ULONG>(bytes.size());
    ULONG written = 0;
    // STGM_CREATE replaces a stream of the same name. A write that stops short counts as a
    // failure.
    return SUCCEEDED(storage.CreateStream(name, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE,
                                          0, 0, stream.Receive())) &&
           SUCCEEDED(stream->Write(bytes.data(), size, &written)) && written == size;
}

std::optional<std::string> ReadStream(IStorage& storage, const OLECHAR* name) {
    constexpr ULONG kPart = 4096;
    constexpr size_t kLargest = 1 << 24;  // far more than all objects need
    Held<IStream> stream;
    if (FAILED(storage.OpenStream(name, nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE, 0,
                                  stream.Receive())))
        return std::nullopt;
    std::string bytes;
    // A full part means that more may follow. 5000 bytes come as 4096 and 904, while exactly 4096
    // need a second read that brings 0.
    for (ULONG read = kPart; read == kPart;) {
        const size_t before = bytes.size();
        bytes.resize(before + kPart);
        // The limit is tested before each read, so a stream of 16777216 bytes or more gives
        // nothing rather than a part of itself.
        if (before >= kLargest || FAILED(stream->Read(bytes.data() + before, kPart, &read)))
            return std::nullopt;
        bytes.resize(before + read);
    }
    return bytes;
}

// --- The list ---

// The list consists of numbers of 32 bits, whose order is that of the fields below. Records tell
// their size, since later ones may be longer.
static constexpr uint32_t kHeaderSize = 12, kRecordSize = 56;

static void Append(std::string& list, uint32_t number) {
    for (int i = 0; i < 4; ++i)
        list += static_cast<char>(number >> 8 * i);
}

// Bytes beyond the end count as zero, so a short record reads as if its last fields were 0.
static uint32_t NumberAt(std::string_view list, size_t place) {
    uint32_t number = 0;
    for (size_t i = 0; i < 4 && place + i < list.size(); ++i)
        number |= uint32_t{static_cast<unsigned char>(list[place + i])} << 8 * i;
    return number;
}

std::string WriteObjectList(const std::vector<ObjectRecord>& objects) {
    std::string list;
    for (const uint32_t number : {kHeaderSize, static_cast<uint32_t>(objects.size()), 1u})
        Append(list, number);
    for (const ObjectRecord& object : objects) {
        const RECT& place = object.rectangle;
        const FORMATETC& format = object.format;
        // These are 14 numbers of 4 bytes, which makes the 56 of kRecordSize; the two must change
        // together. ReadObjectList finds the fields by their position here.
        for (const auto number :
             {kRecordSize, object.number, static_cast<uint32_t>(object.kind), object.flags,
              static_cast<uint32_t>(place.left), static_cast<uint32_t>(place.top),
              static_cast<uint32_t>(place.right), static_cast<uint32_t>(place.bottom),
              uint32_t{format.cfFormat}, 0u, uint32_t{format.dwAspect},
              static_cast<uint32_t>(format.lindex), uint32_t{format.tymed},
              static_cast<uint32_t>(object.verb)})
            Append(list, number);
    }
    return list;
}

// The range of the number also protects the table in ReadObjectList, which is indexed with it.
static bool IsSound(const ObjectRecord& object) {
    constexpr LONG kFarthest = 1'000'000;  // 10 m, more than any form has
    const RECT& place = object.rectangle;
    const DWORD aspect = object.format.dwAspect;
    for (const LONG edge : {place.left, place.top, place.right, place.bottom})
        if (edge < -kFarthest || edge > kFarthest)
            return false;
    return object.number >= 1 && object.number <= kLastObjectNumber &&
           object.kind >= ObjectKind::Picture && object.kind <= ObjectKind::LinkFromData &&
           !(object.flags & ~kAllFlags) && (aspect == DVASPECT_CONTENT || aspect == DVASPECT_ICON);
}

// Stops at a header or a record size that can't be right, but keeps the records appended so far. A
// record that is merely unsound is left out and the reading goes on.
bool ReadObjectList(std::string_view list, std::vector<ObjectRecord>& objects) {
    const uint32_t headerSize = NumberAt(list, 0), count = NumberAt(list, 4);
    if (list.size() < kHeaderSize || headerSize < kHeaderSize || headerSize > list.size())
        return false;
    list.remove_prefix(headerSize);
    // Taken from the first record and used for all of them.
    const uint32_t recordSize = NumberAt(list, 0);
    std::vector<bool> isTaken(kLastObjectNumber + 1);
    bool isSound = true;
    for (uint32_t i = 0; i < count; ++i) {
        if (recordSize < 4 || recordSize > list.size())
            return false;
        const std::string_view record = list.substr(0, recordSize);
        // Field 0 is the record's size, and field 13, the verb, begins at byte 52. Fields that
        // aren't read keep the defaults of ObjectRecord.
        const auto number = [&](size_t field) {
            return static_cast<int32_t>(NumberAt(record, 4 * field));
        };
        ObjectRecord object;
        object.number = number(1);
        object.kind = static_cast<ObjectKind>(number(2));
        object.flags = number(3);
        object.rectangle = {number(4), number(5), number(6), number(7)};
        object.format.dwAspect = number(10);
        object.verb = number(13);
        // IsSound has to come first, since it keeps the index within the table. Of two records
        // with the same number, the first one stays.
        if (IsSound(object) && !isTaken[object.number]) {
            isTaken[object.number] = true;
            objects.push_back(object);
        } else {
            isSound = false;
        }
        list.remove_prefix(recordSize);
    }
    return isSound;
}
