// Linked last into every program and shared object, so that its own objects surround all others:
// see startup.h.
#include "startup.h"

#include "winbase.h"

// These are the module's own, if it has them. The linker marks where the resources begin and end.
extern "C" {
[[gnu::weak, gnu::visibility("hidden")]] extern const unsigned char __start_vresources[];
[[gnu::weak, gnu::visibility("hidden")]] extern const unsigned char __stop_vresources[];

// By this name the linker finds the file in its library.
[[gnu::visibility("hidden")]] char vantrel_startup;
}

// For modules without their own. Not every linker can make a null of what is missing.
[[gnu::weak]] BOOL DllMain(HINSTANCE, DWORD, void*) {
    return TRUE;
}

namespace {

struct Announcement {
    Announcement() {
        const MODULE_START start = {this, __start_vresources, __stop_vresources, DllMain};
        module = AnnounceModule(&start);
    }

    HINSTANCE module;
};

// The first priority that programs may use.
[[gnu::init_priority(101)]] Announcement announcement;

struct Attachment {
    Attachment() { AttachModule(announcement.module); }
    ~Attachment() { DetachModule(announcement.module); }
} attachment;

}  // namespace
