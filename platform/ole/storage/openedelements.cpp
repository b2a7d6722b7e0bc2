#include "ole/storage/openedelements.h"

#include "kernel/text.h"
#include "ole/identifiers.h"

namespace platform {

OpenedElement::OpenedElement(std::shared_ptr<OpenedStorage> parent, const Element& element,
                             DWORD mode)
    : fParent(std::move(parent)), fMode(mode), fKey(UpperCase(element.name)), fId(element.id),
      fParentRevision(fParent ? fParent->fRevision : 0) {
    if (fParent && !fParent->fOpen.insert(fId).second)
        throw StorageError{STG_E_ACCESSDENIED};
}

OpenedElement::~OpenedElement() {
    if (fParent && fParentRevision == fParent->fRevision)
        fParent->fOpen.erase(fId);
}

ElementRef& OpenedElement::Find(bool forChange) {
    if (fParentRevision != fParent->fRevision)
        throw StorageError{STG_E_REVERTED};
    ElementRef& parent = fParent->Find(forChange);
    auto& children = (forChange ? Own(parent) : *parent).children;
    const auto found = children.find(fKey);
    if (found == children.end() || found->second->id != fId)
        throw StorageError{STG_E_REVERTED};
    return found->second;
}

const Element& OpenedElement::Look() {
    return *Find(false);
}

Element& OpenedElement::Change() {
    if (!IsForWriting(fMode))
        throw StorageError{STG_E_ACCESSDENIED};
    return Own(Find(true));
}

OpenedStorage::OpenedStorage(std::unique_ptr<CompoundFile> file, DWORD mode)
    : OpenedElement(nullptr, *file->GetCommitted(), mode), fFile(std::move(file)), fDepth(0),
      fVersion(fFile->GetCommitted()) {}

OpenedStorage::OpenedStorage(std::shared_ptr<OpenedStorage> parent, const Element& element,
                             DWORD mode)
    : OpenedElement(std::move(parent), element, mode), fDepth(fParent->fDepth + 1) {
    if (mode & STGM_TRANSACTED)
        fVersion = OpenedElement::Find(false);
}

Space& OpenedStorage::GetSpace() {
    return fFile ? fFile->GetSpace() : fParent->GetSpace();
}

ElementRef& OpenedStorage::Find(bool forChange) {
    if (fFile)
        return fVersion;
    if (!fVersion)
        return OpenedElement::Find(forChange);
    OpenedElement::Find(false);  // it may have gone
    return fVersion;
}

void OpenedStorage::Commit() {
    if (!IsForWriting(GetMode()))
        throw StorageError{STG_E_ACCESSDENIED};
    if (fFile)
        fFile->Commit(fVersion);
    else if (fVersion)
        OpenedElement::Find(true) = fVersion;
}

void OpenedStorage::Revert() {
    if (!(GetMode() & STGM_TRANSACTED))
        return;
    fVersion = fFile ? fFile->GetCommitted() : OpenedElement::Find(false);
    RevertChildren();
}

void OpenedStorage::RevertChildren() {
    ++fRevision;
    fOpen.clear();
}

void OpenedStorage::Close() {
    if (fFile && !(GetMode() & STGM_TRANSACTED) && IsForWriting(GetMode()))
        Answer([&] { Commit(); });
    RevertChildren();
    if (!fFile)
        return;
    fVersion.reset();  // the file gives back what only this one needed
    fFile->Close();
}

void Describe(const Element& element, DWORD mode, bool withName, STATSTG& info) {
    info = {};
    info.type = element.type;
    info.cbSize.QuadPart = element.contents.GetSize();
    info.mtime = element.modified;
    info.ctime = element.created;
    info.grfMode = mode;
    info.clsid = element.clsid;
    info.grfStateBits = element.stateBits;
    if (withName && !(info.pwcsName = NewTaskText(element.name)))
        throw StorageError{STG_E_INSUFFICIENTMEMORY};
}

}  // namespace platform
