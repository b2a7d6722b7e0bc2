#include <algorithm>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "kernel/paths.h"
#include "kernel/text.h"
#include "ole/identifiers.h"
#include "ole/storage/filebytes.h"
#include "ole/storage/openedelements.h"

using namespace platform;

namespace {

constexpr DWORD kSharing = 0x70;
constexpr ULONG kCopyStep = 1 << 18;

std::u16string CheckedName(const OLECHAR* name) {
    const std::u16string_view text = name ? name : u"";
    if (text.empty() || text.size() > 31 || text.find_first_of(u"/\\:!") != text.npos)
        throw StorageError{STG_E_INVALIDNAME};
    return std::u16string(text);
}

class Enumerator final : public Implements<IEnumSTATSTG> {
public:
    explicit Enumerator(std::vector<ElementRef> elements, size_t next = 0)
        : fElements(std::move(elements)), fNext(next) {}

    HRESULT Next(ULONG count, STATSTG* elements, ULONG* fetched) override {
        if (!elements || (!fetched && count != 1))
            return STG_E_INVALIDPOINTER;
        ULONG done = 0;
        const HRESULT result = Answer([&] {
            for (; done < count && fNext < fElements.size(); ++done, ++fNext)
                Describe(*fElements[fNext], 0, true, elements[done]);
        });
        if (fetched)
            *fetched = done;
        return FAILED(result) ? result : done == count ? S_OK : S_FALSE;
    }
    HRESULT Skip(ULONG count) override {
        const size_t left = fElements.size() - fNext;
        fNext += std::min<size_t>(count, left);
        return count <= left ? S_OK : S_FALSE;
    }
    HRESULT Reset() override {
        fNext = 0;
        return S_OK;
    }
    HRESULT Clone(IEnumSTATSTG** clone) override {
        *clone = Held<IEnumSTATSTG>(new Enumerator(fElements, fNext)).Detach();
        return S_OK;
    }

private:
    const std::vector<ElementRef> fElements;  // without contents
    size_t fNext;
};

// --- Copies ---

constexpr DWORD kCopyMode = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;

void CopyBytes(const Element& from, IStream* stream) {
    std::vector<unsigned char> part(std::min<uint64_t>(kCopyStep, from.contents.GetSize()));
    for (uint64_t place = 0; place < from.contents.GetSize();) {
        const size_t size = from.contents.Read(place, part);
        ULONG written = 0;
        Check(stream->Write(part.data(), size, &written));
        if (written != size)
            throw StorageError{STG_E_MEDIUMFULL};
        place += size;
    }
}

struct Exclusions {
    bool streams = false;
    bool storages = false;
    std::vector<std::u16string> names;  // in upper case
};

void CopyElements(const Element& from, IStorage* target, const Exclusions& excluded = {}) {
    Check(target->SetClass(from.clsid));
    Check(target->SetStateBits(from.stateBits, ~DWORD{0}));
    for (const auto& [key, child] : from.children) {
        const bool isStream = child->type == STGTY_STREAM;
        if ((isStream ? excluded.streams : excluded.storages) ||
            std::ranges::find(excluded.names, key) != excluded.names.end())
            continue;
        const OLECHAR* name = child->name.c_str();
        if (isStream) {
            Held<IStream> stream;
            Check(target->CreateStream(name, kCopyMode | STGM_CREATE, 0, 0, stream.Receive()));
            CopyBytes(*child, stream.Get());
            continue;
        }
        Held<IStorage> storage;
        HRESULT result =
            target->OpenStorage(name, nullptr, kCopyMode, nullptr, 0, storage.Receive());
        if (result == STG_E_FILENOTFOUND)
            result = target->CreateStorage(name, kCopyMode | STGM_CREATE, 0, 0, storage.Receive());
        Check(result);
        CopyElements(*child, storage.Get());
    }
}

// --- Storages ---

class Storage final : public Implements<IStorage> {
public:
    // A root has a name of its own.
    explicit Storage(std::shared_ptr<OpenedStorage> storage, std::u16string path = {})
        : fStorage(std::move(storage)), fPath(std::move(path)) {}
    ~Storage() override { fStorage->Close(); }

    HRESULT CreateStream(const OLECHAR* name, DWORD mode, DWORD, DWORD, IStream** stream) override {
        return Give(stream, [&] {
            ElementRef element = Create(name, STGTY_STREAM, mode);
            return NewStream(fStorage, *element, mode);
        });
    }
    HRESULT OpenStream(const OLECHAR* name, void*, DWORD mode, DWORD, IStream** stream) override {
        return Give(stream,
                    [&] { return NewStream(fStorage, Existing(name, STGTY_STREAM, mode), mode); });
    }
    HRESULT CreateStorage(const OLECHAR* name, DWORD mode, DWORD, DWORD,
                          IStorage** storage) override {
        return Give(storage, [&] {
            ElementRef element = Create(name, STGTY_STORAGE, mode);
            return Child(*element, mode);
        });
    }
    HRESULT OpenStorage(const OLECHAR* name, IStorage* priority, DWORD mode, OLECHAR** excluded,
                        DWORD, IStorage** storage) override {
        return Give(storage, [&] {
            if (priority || excluded)
                throw StorageError{STG_E_INVALIDPARAMETER};
            return Child(Existing(name, STGTY_STORAGE, mode), mode);
        });
    }

    HRESULT CopyTo(DWORD excludedCount, const IID* excludedInterfaces, OLECHAR** excludedNames,
                   IStorage* target) override {
        return Answer([&] {
            if (!target)
                throw StorageError{STG_E_INVALIDPOINTER};
            Exclusions excluded;
            for (DWORD i = 0; i < excludedCount; ++i) {
                excluded.streams |= excludedInterfaces[i] == IID_IStream;
                excluded.storages |= excludedInterfaces[i] == IID_IStorage;
            }
            for (; excludedNames && *excludedNames; ++excludedNames)
                excluded.names.push_back(UpperCase(*excludedNames));
            // A version of its own, since the target may lie within.
            const Element all = fStorage->Look();
            CopyElements(all, target, excluded);
        });
    }
    HRESULT MoveElementTo(const OLECHAR* name, IStorage* target, const OLECHAR* newName,
                          DWORD flags) override {
        return Answer([&] {
            if (!target)
                throw StorageError{STG_E_INVALIDPOINTER};
            const ElementRef element = Find(fStorage->Look(), name);
            const bool moves = !(flags & STGMOVE_COPY);
            if (moves && fStorage->IsOpen(*element))  // perhaps by the target, which lies in it
                throw StorageError{STG_E_ACCESSDENIED};
            const bool isStream = element->type == STGTY_STREAM;
            Held<IStream> stream;
            Held<IStorage> storage;
            Check(isStream ? target->CreateStream(newName, kCopyMode, 0, 0, stream.Receive())
                           : target->CreateStorage(newName, kCopyMode, 0, 0, storage.Receive()));
            try {
                if (isStream)
                    CopyBytes(*element, stream.Get());
                else
                    CopyElements(*element, storage.Get());
                if (moves)
                    Check(DestroyElement(name));
            } catch (...) {  // half a copy is none
                stream.Clear();
                storage.Clear();
                target->DestroyElement(newName);
                throw;
            }
        });
    }

    HRESULT Commit(DWORD) override {
        return Answer([&] { fStorage->Commit(); });
    }
    HRESULT Revert() override {
        return Answer([&] { fStorage->Revert(); });
    }
    HRESULT EnumElements(DWORD, void*, DWORD, IEnumSTATSTG** enumerator) override {
        return Give(enumerator, [&] {
            std::vector<ElementRef> elements;
            for (const auto& [key, child] : fStorage->Look().children)
                elements.push_back(child);
            return Held<IEnumSTATSTG>(new Enumerator(std::move(elements)));
        });
    }
    HRESULT DestroyElement(const OLECHAR* name) override {
        return Answer([&] {
            Find(fStorage->Look(), name);
            Changed().children.erase(UpperCase(name));
        });
    }
    HRESULT RenameElement(const OLECHAR* oldName, const OLECHAR* newName) override {
        return Answer([&] {
            const std::u16string name = CheckedName(newName);
            const std::u16string key = UpperCase(name);
            const ElementRef old = Find(fStorage->Look(), oldName);
            if (fStorage->IsOpen(*old))
                throw StorageError{STG_E_ACCESSDENIED};
            if (key != UpperCase(oldName) && fStorage->Look().children.contains(key))
                throw StorageError{STG_E_FILEALREADYEXISTS};
            Element& storage = Changed();
            storage.children.erase(UpperCase(oldName));
            ElementRef renamed = std::make_shared<Element>(*old);
            renamed->name = name;
            storage.children[key] = std::move(renamed);
        });
    }
    HRESULT SetElementTimes(const OLECHAR* name, const FILETIME* created, const FILETIME*,
                            const FILETIME* modified) override {
        return Answer([&] {
            if (name)
                Find(fStorage->Look(), name);
            Element& storage = fStorage->Change();
            Element& element = name ? Own(storage.children.at(UpperCase(name))) : storage;
            element.created = created ? *created : element.created;
            element.modified = modified ? *modified : element.modified;
        });
    }
    HRESULT SetClass(REFCLSID clsid) override {
        return Answer([&] { Changed().clsid = clsid; });
    }
    HRESULT SetStateBits(DWORD bits, DWORD mask) override {
        return Answer([&] {
            Element& storage = Changed();
            storage.stateBits = (storage.stateBits & ~mask) | (bits & mask);
        });
    }
    HRESULT Stat(STATSTG* info, DWORD flags) override {
        if (!info)
            return STG_E_INVALIDPOINTER;
        return Answer([&] {
            const bool withName = !(flags & STATFLAG_NONAME);
            Describe(fStorage->Look(), fStorage->GetMode(), withName && fPath.empty(), *info);
            if (withName && !fPath.empty())
                info->pwcsName = NewTaskText(fPath);
        });
    }

private:
    template <class I, class Make>
    static HRESULT Give(I** object, Make make) {
        if (!object)
            return STG_E_INVALIDPOINTER;
        *object = nullptr;
        return Answer([&] { *object = Held<I>(make()).Detach(); });
    }

    static const ElementRef& Find(const Element& storage, const OLECHAR* name) {
        const auto found = storage.children.find(UpperCase(CheckedName(name)));
        if (found == storage.children.end())
            throw StorageError{STG_E_FILENOTFOUND};
        return found->second;
    }

    Element& Changed() {
        Element& storage = fStorage->Change();
        storage.modified = CurrentFileTime();
        return storage;
    }

    static void CheckMode(DWORD type, DWORD mode) {
        constexpr DWORD kKnown = kAccess | STGM_SHARE_EXCLUSIVE | STGM_CREATE | STGM_TRANSACTED;
        if ((mode & kSharing) != STGM_SHARE_EXCLUSIVE || (mode & kAccess) == kAccess ||
            mode & ~kKnown || (type == STGTY_STREAM && mode & STGM_TRANSACTED))
            throw StorageError{STG_E_INVALIDFLAG};
    }

    const Element& Existing(const OLECHAR* name, DWORD type, DWORD mode) {
        CheckMode(type, mode);
        const Element& element = *Find(fStorage->Look(), name);
        if (element.type != type)
            throw StorageError{STG_E_FILENOTFOUND};
        if (IsForWriting(mode) && !IsForWriting(fStorage->GetMode()))
            throw StorageError{STG_E_ACCESSDENIED};
        return element;
    }

    ElementRef Create(const OLECHAR* name, DWORD type, DWORD mode) {
        CheckMode(type, mode);
        auto element = std::make_shared<Element>();
        element->name = CheckedName(name);
        element->type = type;
        if (type == STGTY_STORAGE) {
            element->created = element->modified = CurrentFileTime();
            if (fStorage->GetDepth() + 1 >= CompoundFile::kDeepest)
                throw StorageError{STG_E_MEDIUMFULL};
        }
        const std::u16string key = UpperCase(element->name);
        if (!(mode & STGM_CREATE) && fStorage->Look().children.contains(key))
            throw StorageError{STG_E_FILEALREADYEXISTS};
        return Changed().children[key] = std::move(element);
    }

    Held<IStorage> Child(const Element& element, DWORD mode) {
        return new Storage(std::make_shared<OpenedStorage>(fStorage, element, mode));
    }

    const std::shared_ptr<OpenedStorage> fStorage;
    const std::u16string fPath;
};

// --- Files ---

std::string FileOf(const OLECHAR* path) {
    const std::string name = path && *path ? HostPath(path) : "";
    if (name.empty())
        throw StorageError{STG_E_INVALIDNAME};
    return name;
}

void CheckRootMode(DWORD mode, DWORD also) {
    constexpr DWORD kKnown = kAccess | kSharing | STGM_TRANSACTED;
    if (mode & ~(kKnown | also) || (mode & kAccess) == kAccess)
        throw StorageError{STG_E_INVALIDFLAG};
}

timespec TimeOfFile(const FILETIME* time) {
    if (!time)
        return {0, UTIME_OMIT};
    const uint64_t count = uint64_t{time->dwHighDateTime} << 32 | time->dwLowDateTime;
    return {static_cast<time_t>(count / 10'000'000) - kSecondsSince1601,
            static_cast<long>(count % 10'000'000 * 100)};
}

IStorage* NewRoot(std::unique_ptr<CompoundFile> file, DWORD mode, const OLECHAR* path) {
    auto root = std::make_shared<OpenedStorage>(std::move(file), mode);
    return Held<IStorage>(new Storage(std::move(root), path ? path : u"")).Detach();
}

}  // namespace

HRESULT StgCreateDocfile(const OLECHAR* path, DWORD mode, DWORD, IStorage** storage) {
    if (!storage)
        return STG_E_INVALIDPOINTER;
    *storage = nullptr;
    return Answer([&] {
        CheckRootMode(mode, STGM_CREATE | (path ? 0 : STGM_DELETEONRELEASE));
        if (!IsForWriting(mode))
            throw StorageError{STG_E_INVALIDFLAG};
        const std::string name = path ? FileOf(path) : "";
        const bool replaces = mode & STGM_CREATE && access(name.c_str(), F_OK) == 0;
        auto file = CompoundFile::Create(CreateFileBytes(name, replaces), !path);
        // One that replaces another, or is transacted, begins with its first commit. A full disk
        // would leave an empty file otherwise.
        if (!replaces && !(mode & STGM_TRANSACTED))
            file->Commit(file->GetCommitted());
        *storage = NewRoot(std::move(file), mode, path);
    });
}

HRESULT StgOpenStorage(const OLECHAR* path, IStorage* priority, DWORD mode, OLECHAR** excluded,
                       DWORD, IStorage** storage) {
    if (!storage)
        return STG_E_INVALIDPOINTER;
    *storage = nullptr;
    return Answer([&] {
        CheckRootMode(mode, 0);
        if (priority || excluded)
            throw StorageError{STG_E_INVALIDPARAMETER};
        auto bytes = OpenFileBytes(FileOf(path), IsForWriting(mode));
        *storage = NewRoot(CompoundFile::Open(std::move(bytes)), mode, path);
    });
}

HRESULT StgCreateDocfileOnILockBytes(ILockBytes* bytes, DWORD mode, DWORD, IStorage** storage) {
    if (!storage || !bytes)
        return STG_E_INVALIDPOINTER;
    *storage = nullptr;
    bool isConverted = false;
    const HRESULT result = Answer([&] {
        CheckRootMode(mode, STGM_CREATE | STGM_CONVERT);
        std::unique_ptr<FileBytes> own = UseLockBytes(bytes);
        uint64_t size = 0;
        Check(own->GetSize(size));
        isConverted = size && mode & STGM_CONVERT;
        if (size && !(mode & (STGM_CREATE | STGM_CONVERT)))
            throw StorageError{STG_E_FILEALREADYEXISTS};
        // All of them, since the document is written over them.
        std::vector<unsigned char> old(isConverted ? size : 0);
        if (isConverted)
            Check(own->Read(0, old));
        auto file = CompoundFile::Create(std::move(own), false);
        const auto root = std::make_shared<Element>(*file->GetCommitted());
        if (isConverted) {
            auto contents = std::make_shared<Element>();
            contents->name = u"CONTENTS";
            contents->contents.Write(file->GetSpace(), 0, old);
            root->children[contents->name] = std::move(contents);
        }
        file->Commit(root);
        *storage = NewRoot(std::move(file), mode, nullptr);
    });
    return result == S_OK && isConverted ? STG_S_CONVERTED : result;
}

HRESULT StgOpenStorageOnILockBytes(ILockBytes* bytes, IStorage* priority, DWORD mode,
                                   OLECHAR** excluded, DWORD, IStorage** storage) {
    if (!storage || !bytes)
        return STG_E_INVALIDPOINTER;
    *storage = nullptr;
    return Answer([&] {
        CheckRootMode(mode, 0);
        if (priority || excluded)
            throw StorageError{STG_E_INVALIDPARAMETER};
        *storage = NewRoot(CompoundFile::Open(UseLockBytes(bytes)), mode, nullptr);
    });
}

HRESULT StgIsStorageFile(const OLECHAR* path) {
    bool isStorage = false;
    const HRESULT result = Answer(
        [&] { isStorage = CompoundFile::HasSignature(*OpenFileBytes(FileOf(path), false)); });
    return FAILED(result) ? result : isStorage ? S_OK : S_FALSE;
}

// The time of creation is in the document only; the file system keeps none that could be set.
HRESULT StgSetTimes(const OLECHAR* path, const FILETIME* created, const FILETIME* accessed,
                    const FILETIME* modified) {
    return Answer([&] {
        Held<IStorage> root;
        Check(StgOpenStorage(path, nullptr, STGM_READWRITE | STGM_SHARE_EXCLUSIVE, nullptr, 0,
                             root.Receive()));
        Check(root->SetElementTimes(nullptr, created, nullptr, modified));
        Check(root->Commit(STGC_DEFAULT));
        root.Clear();
        const timespec times[] = {TimeOfFile(accessed), TimeOfFile(modified)};
        if (utimensat(AT_FDCWD, FileOf(path).c_str(), times, 0))
            throw StorageError{STG_E_ACCESSDENIED};
    });
}
