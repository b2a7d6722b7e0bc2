// What was shared by wrappers of drawing objects and is held by nobody any more. Some of it is put
// aside, so that the next brush or canvas takes no memory.
#pragma once

#include "vobject.h"

class VGDICache {
public:
    enum Kind { kCanvas, kHandle, kBitmap, kKinds };

    // An object that the caller holds, as good as new; null when there is no memory. Its class has
    // a Kind named kKind, and its DeleteSelf lets go of what it has and calls Store.
    template <class Reference>
    static Reference* Allocate() {
        auto* reference = static_cast<Reference*>(Retrieve(Reference::kKind));
        if (reference)
            reference->ReinitSelf();
        else
            reference = new Reference;
        if (reference)
            reference->Reference();
        return reference;
    }

    // Puts an object aside, or deletes it when there are enough of its kind.
    static void Store(Kind kind, VReferenceObject* object);

private:
    static VReferenceObject* Retrieve(Kind kind);
};
