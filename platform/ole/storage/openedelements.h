// Storages and streams that somebody has open. They find their contents through their parent at
// each call, so those that were destroyed or reverted meanwhile fail by themselves.
#pragma once

#include <exception>
#include <set>

#include "ole/storage/compoundfile.h"
#include "oleobject.h"

namespace platform {

class OpenedStorage;

// The part of a mode that tells whether one may read, write or both.
constexpr DWORD kAccess = 3;
inline bool IsForWriting(DWORD mode) {
    return (mode & kAccess) != STGM_READ;
}

class OpenedElement {
public:
    OpenedElement(std::shared_ptr<OpenedStorage> parent, const Element& element, DWORD mode);
    OpenedElement(const OpenedElement&) = delete;
    OpenedElement& operator=(const OpenedElement&) = delete;
    virtual ~OpenedElement();

    DWORD GetMode() const { return fMode; }

    // Both throw a StorageError when the element has gone or the mode forbids it.
    const Element& Look();
    Element& Change();

protected:
    virtual ElementRef& Find(bool forChange);

    const std::shared_ptr<OpenedStorage> fParent;

private:
    const DWORD fMode;
    const std::u16string fKey;
    const uint64_t fId;
    const uint64_t fParentRevision;
};

class OpenedStorage final : public OpenedElement {
public:
    // The first one is a root.
    OpenedStorage(std::unique_ptr<CompoundFile> file, DWORD mode);
    OpenedStorage(std::shared_ptr<OpenedStorage> parent, const Element& element, DWORD mode);

    Space& GetSpace();
    bool IsOpen(const Element& child) const { return fOpen.contains(child.id); }
    int GetDepth() const { return fDepth; }

    // Hands a version of its own to the parent or the file, or takes theirs again.
    void Commit();
    void Revert();

    // Called when its user has let it go; all that is open within goes with it. A root that is
    // direct is committed, and its file is free for others.
    void Close();

protected:
    ElementRef& Find(bool forChange) override;

private:
    friend class OpenedElement;

    void RevertChildren();

    const std::unique_ptr<CompoundFile> fFile;  // of a root
    const int fDepth;
    ElementRef fVersion;       // of a root or a transacted one
    uint64_t fRevision = 0;    // grows when the children are reverted
    std::set<uint64_t> fOpen;  // children
};

// The interface's answer for what the action does or throws.
template <class Action>
HRESULT Answer(Action action) {
    try {
        action();
        return S_OK;
    } catch (const StorageError& error) {
        return error.result;
    } catch (const std::exception&) {
        return STG_E_INSUFFICIENTMEMORY;
    }
}

// The record of an element; the caller frees the name.
void Describe(const Element& element, DWORD mode, bool withName, STATSTG& info);

Held<IStream> NewStream(std::shared_ptr<OpenedStorage> parent, const Element& element, DWORD mode);

}  // namespace platform
