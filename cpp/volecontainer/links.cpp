// The document's links, and what dialogs do with them.
#include <cstring>
#include <set>

#include "oledlg.h"
#include "vole/creation.h"
#include "volecontainer/document.h"

using platform::Held;

namespace {

// Copies the text as ANSI into memory from CoTaskMemAlloc, which the receiver must free with
// CoTaskMemFree. The extra byte takes the terminating zero along. Null when there is no room.
char* GiveText(const OLECHAR* text) {
    const std::string ansi = VString(text).GetAnsiText();
    auto* copy = static_cast<char*>(::CoTaskMemAlloc(ansi.size() + 1));
    return copy ? static_cast<char*>(std::memcpy(copy, ansi.c_str(), ansi.size() + 1)) : nullptr;
}

// How much of a link's name is that of a file.
ULONG GetFileLength(IMoniker* source) {
    // Begins with the moniker itself, which is right for a link to a whole file. Only a composite
    // has it replaced by its first part. A name such as C:\a.xls!Sheet1, made of a file and an
    // item, gives 8, the length of C:\a.xls. Whatever doesn't begin with a file moniker gives 0.
    Held<IMoniker> file = source;
    Held<IEnumMoniker> parts;
    DWORD kind = 0;
    if (SUCCEEDED(source->IsSystemMoniker(&kind)) && kind == MKSYS_GENERICCOMPOSITE &&
        SUCCEEDED(source->Enum(true, parts.Receive())) && parts)
        parts->Next(1, file.Receive(), nullptr);
    if (!file || FAILED(file->IsSystemMoniker(&kind)) || kind != MKSYS_FILEMONIKER)
        return 0;
    Held<IBindCtx> context;
    OLECHAR* name = nullptr;
    if (FAILED(::CreateBindCtx(0, context.Receive())) ||
        FAILED(file->GetDisplayName(context.Get(), nullptr, &name)))
        return 0;
    // Counted in the ANSI text because GetLinkSource hands out the name in ANSI too. The count of
    // UTF-16 units can differ where a character takes two bytes.
    const size_t length = std::strlen(VString(name).GetAnsiText());
    ::CoTaskMemFree(name);
    return static_cast<ULONG>(length);
}

// The dialogs know links by the numbers of their objects.
class Links final : public platform::Implements<IOleUILinkContainer> {
public:
    explicit Links(VOleIContainer& document) : fDocument(&document) {}

    // Zero starts the walk and zero ends it. With the objects 3 (link), 5 (embedded) and 7 (link),
    // the answers are 3 for 0, 7 for 3, and 0 for 7.
    DWORD GetNextLink(DWORD link) override {
        if (!fDocument)
            return 0;
        bool isBehind = !link;
        for (const VLink<VOleObject>& object : fDocument->GetObjects()) {
            if (isBehind && object->GetLinked())
                return static_cast<DWORD>(object->GetObjectID());
            // Set only after the test above, or the walk would return the same link for ever. A
            // number that is no longer in the list leaves this false, which ends the walk.
            isBehind |= object->GetObjectID() == link;
        }
        return 0;
    }

    // Any option other than OLEUPDATE_ALWAYS makes the link a manual one.
    HRESULT SetLinkUpdateOptions(DWORD number, DWORD options) override {
        VOleObject* object = FindObject(number);
        return object ? (object->SetHotLink(options == OLEUPDATE_ALWAYS), S_OK) : E_FAIL;
    }

    HRESULT GetLinkUpdateOptions(DWORD number, DWORD* options) override {
        const Held<IOleLink> link = GetLink(number);
        return link ? link->GetUpdateOptions(options) : E_FAIL;
    }

    HRESULT SetLinkSource(DWORD number, char* displayName, ULONG fileLength, ULONG* eaten,
                          BOOL validate) override {
        const Held<IOleLink> link = GetLink(number);
        if (!link)
            return E_FAIL;
        // The link counts as unavailable until its source has been bound, so that each early
        // return below leaves it marked.
        fUnavailable.insert(number);
        Held<IBindCtx> context;
        Held<IMoniker> source;
        CLSID clsid = CLSID_NULL;
        ::CreateBindCtx(0, context.Receive());
        // Without validation the name is only split at fileLength and nothing is bound. The class
        // then stays CLSID_NULL, and so the link stays marked as unavailable.
        if (!validate) {
            source = ParseName(displayName, fileLength);
        } else if (SUCCEEDED(::MkParseDisplayName(context.Get(),
                                                  VString(displayName).GetUnicodeText(), eaten,
                                                  source.Receive()))) {
            // Binding shows that the source exists and tells its class. When it fails, the moniker
            // is still set, but with CLSID_NULL.
            Held<IOleObject> object;
            if (SUCCEEDED(source->BindToObject(context.Get(), nullptr, IID_IOleObject,
                                               object.ReceiveAny())))
                object->GetUserClassID(&clsid);
        }
        if (!source)
            return E_FAIL;
        const HRESULT result = link->SetSourceMoniker(source.Get(), clsid);
        if (FAILED(result) || !fDocument)
            return result;
        fDocument->SetDirty();
        if (clsid != CLSID_NULL)
            fUnavailable.erase(number);
        // Looked up only now, after the calls into OLE, and may be null. Whether the update
        // succeeds doesn't change the result, since the new source is already set.
        if (VOleObject* object = FindObject(number))
            object->UpdateLink();
        return S_OK;
    }

    HRESULT GetLinkSource(DWORD number, char** displayName, ULONG* fileLength, char** fullLinkType,
                          char** shortLinkType, BOOL* sourceAvailable, BOOL* selected) override {
        // Cleared before anything can fail, so that the caller finds null rather than leftovers.
        // Each of these results is optional.
        for (char** text : {displayName, fullLinkType, shortLinkType})
            if (text)
                *text = nullptr;
        if (fileLength)
            *fileLength = 0;
        const Held<IOleLink> link = GetLink(number);
        const auto object = Held<IOleObject>::From(link.Get());
        if (!object)
            return E_FAIL;
        if (sourceAvailable)
            *sourceAvailable = !fUnavailable.contains(number);
        if (selected)
            *selected = FindObject(number)->GetSelected();
        Held<IMoniker> source;
        // A link without a source moniker keeps null types and a file length of 0.
        if (SUCCEEDED(link->GetSourceMoniker(source.Receive())) && source) {
            GetType(*object.Get(), USERCLASSTYPE_FULL, fullLinkType);
            GetType(*object.Get(), USERCLASSTYPE_SHORT, shortLinkType);
            if (fileLength)
                *fileLength = GetFileLength(source.Get());
        }
        OLECHAR* name = nullptr;
        const HRESULT result = link->GetSourceDisplayName(&name);
        if (SUCCEEDED(result) && displayName)
            *displayName = GiveText(name);
        ::CoTaskMemFree(name);
        return result;
    }

    HRESULT OpenLinkSource(DWORD number) override {
        VOleObject* object = FindObject(number);
        return object && object->DoVerb(VOleObjectVerb::Open) ? S_OK : E_FAIL;
    }

    // Keeps fUnavailable in step with the outcome, which GetLinkSource reports to the dialog. A
    // number without an object counts as a failed update.
    HRESULT UpdateLink(DWORD number, BOOL errorMessage, BOOL) override {
        VOleObject* object = FindObject(number);
        if (object && object->UpdateLink()) {
            fUnavailable.erase(number);
            return S_OK;
        }
        fUnavailable.insert(number);
        if (errorMessage)
            VOleShowError("Vantrel OLE Update Link", "Could not update link.");
        return E_FAIL;
    }

    HRESULT CancelLink(DWORD number) override {
        VOleObject* object = FindObject(number);
        return object && object->BreakLink() ? S_OK : E_FAIL;
    }

private:
    // Zero is never looked for, as it means the start or the end of the walk in GetNextLink.
    VOleObject* FindObject(DWORD number) const {
        if (fDocument && number)
            for (const VLink<VOleObject>& object : fDocument->GetObjects())
                if (object->GetObjectID() == number)
                    return object;
        return nullptr;
    }

    // Null both when no object has the number and when its OLE object offers no IOleLink, so
    // callers need just one test.
    Held<IOleLink> GetLink(DWORD number) const {
        VOleObject* object = FindObject(number);
        return object ? Held<IOleLink>::From(object->EObject()->GetObject()) : nullptr;
    }

    // The reverse of GetFileLength: C:\a.xls!Sheet1 with 8 gives a file moniker for C:\a.xls and
    // an item moniker for Sheet1, which are then joined. A name that ends at the file, or one
    // character after it, gives the file moniker alone.
    static Held<IMoniker> ParseName(const std::string& name, ULONG fileLength) {
        Held<IMoniker> file, item, whole;
        if (FAILED(::CreateFileMoniker(VString(name.substr(0, fileLength).c_str()).GetUnicodeText(),
                                       file.Receive())) ||
            name.size() <= fileLength + 1)
            return file;
        const VString part = name.substr(fileLength + 1).c_str();
        // If either step fails, the result is null and SetLinkSource fails, instead of linking to
        // the whole file by mistake.
        if (SUCCEEDED(::CreateItemMoniker(u"!", part.GetUnicodeText(), item.Receive())))
            ::CreateGenericComposite(file.Get(), item.Get(), whole.Receive());
        return whole;
    }

    // Leaves the result as it was when there is no type, so the caller must have set it to null
    // before.
    static void GetType(IOleObject& object, DWORD form, char** result) {
        OLECHAR* type = nullptr;
        if (result && SUCCEEDED(object.GetUserType(form, &type)))
            *result = GiveText(type);
        ::CoTaskMemFree(type);
    }

    const VLink<VOleIContainer> fDocument;
    // Starts empty with each new container, so a link counts as available until an attempt on it
    // has failed.
    std::set<DWORD> fUnavailable;  // whose sources weren't found the last time
};

}  // namespace

static void Edit(VOleIContainer& document, Links& links) {
    const VString title = VOleContainer::GetApplicationTitle();
    OLEUIEDITLINKS edit{};
    edit.cbStruct = sizeof edit;
    edit.hWndOwner = document.GetFormWindow();
    // Without a caption of ours, null leaves the title to the dialog.
    edit.lpszCaption = title.GetEmpty() ? nullptr : title.GetAnsiText();
    edit.lpOleUILinkContainer = &links;
    ::OleUIEditLinks(&edit);
}

bool VOleContainer::GetHasLinks() const {
    return Held<Links>(new Links(*fDocument))->GetNextLink(0);
}

// False only when the document isn't open; failed updates still give true. Without automatic links
// no dialog appears.
bool VOleContainer::UpdateLinks() {
    VOleIContainer& document = *fDocument;
    if (!document.IsOpen())
        return false;
    // The dialogs below run message loops, in which the document may be destroyed. That is why
    // self is tested after each of them.
    const VEventGenerator::Guard self(document);
    const Held<Links> links(new Links(document));
    int count = 0;
    for (DWORD link = links->GetNextLink(0); link; link = links->GetNextLink(link)) {
        DWORD options = 0;
        // The comparison adds 1 for an automatic link and 0 for a manual one or one that can't be
        // asked.
        count +=
            SUCCEEDED(links->GetLinkUpdateOptions(link, &options)) && options == OLEUPDATE_ALWAYS;
    }
    if (!count)
        return true;
    const VString title = GetApplicationTitle();
    const char* caption = title.GetEmpty() ? nullptr : title.GetAnsiText();
    const HWND owner = document.GetFormWindow();
    // The same container goes on to Edit, so that the links marked while updating show there as
    // unavailable.
    if (!::OleUIUpdateLinks(links.Get(), owner, caption, count) && self &&
        ::OleUIPromptUser(IDD_CANNOTUPDATELINK, owner, caption) == ID_PU_LINKS && self)
        Edit(document, *links.Get());
    return true;
}

bool VOleContainer::EditLinks() {
    if (!fDocument->IsOpen())
        return false;
    // The temporary holder lives until the end of the statement, and so until the dialog is
    // closed.
    Edit(*fDocument, *Held<Links>(new Links(*fDocument)).Get());
    return true;
}
