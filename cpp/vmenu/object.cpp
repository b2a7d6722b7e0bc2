#include "vmenu.h"
#include "vmenu/entries.h"
#include "vperthread.h"

// IDs from here up are the system's commands.
static constexpr unsigned short kFirstSystemID = 0xF000;
// Those below belong to the usual buttons of dialogs.
static constexpr unsigned short kFirstOwnID = 100;

unsigned short TakeMenuID(unsigned short id) {
    VClassPerThreadData* thread = VGetClassPerThreadData(true);
    if (!thread)
        return id;
    unsigned short& next = thread->nextMenuID;
    const bool isTaken = !id;
    if (isTaken)
        id = next;
    if (id >= next && id < kFirstSystemID)
        next = id + 1 < kFirstSystemID ? id + 1 : kFirstOwnID;
    return id;
}

VMenuObject::VMenuObject(unsigned short id, const char* text, const char* hintText) : fID(id) {
    if (text)
        fText = text;
    if (hintText)
        fHintText = hintText;
}

VMenuObject::~VMenuObject() = default;

VString VMenuObject::GetText() const {
    return fText;
}

bool VMenuObject::SetText(const VString& text) {
    fText = text;
    return true;
}

bool VMenuObject::SetHintText(const VString& text) {
    fHintText = text;
    return true;
}

void* VMenuObject::GetUserData() const {
    return fUserData;
}

bool VMenuObject::SetUserData(void* data) {
    fUserData = data;
    return true;
}

bool VMenuObject::SetParent(VObject* parent) {
    fParent = parent;
    return true;
}

bool VMenuObject::SetNegotiatePosition(VNegotiatePosition position) {
    fNegotiatePosition = position;
    return true;
}
