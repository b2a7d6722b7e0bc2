#include <algorithm>
#include <functional>
#include <vector>

#include "vapplication.h"
#include "vsemaphore.h"
#include "vstring.h"

namespace {

struct NamedObject {
    VObject* object;
    VString name;
};

// Lasts for ever, since objects of other modules may use it until the process has ended.
struct Registry {
    VInlineCriticalSection lock;
    std::vector<NamedObject> objects;

    auto Find(const VString& name, unsigned long classID) {
        return std::ranges::find_if(objects, [&](const NamedObject& entry) {
            return entry.name == name && (!classID || entry.object->IsDerivedFrom(classID));
        });
    }
    auto Find(const VObject* object) {
        return std::ranges::find(objects, object, &NamedObject::object);
    }
    bool Remove(std::vector<NamedObject>::iterator found) {
        if (found == objects.end())
            return false;
        objects.erase(found);
        return true;
    }
};

Registry& GetRegistry() {
    static Registry& registry = *new Registry;
    return registry;
}

}  // namespace

bool VApplication::AddObject(VObject* object, const VString& name) {
    if (!object)
        return false;
    Registry& registry = GetRegistry();
    VSemaphoreLock lock(registry.lock);
    registry.Remove(registry.Find(object));
    registry.objects.push_back({object, name});
    return true;
}

VObject* VApplication::FindObject(const VString& name, unsigned long classID) {
    Registry& registry = GetRegistry();
    VSemaphoreLock lock(registry.lock);
    auto found = registry.Find(name, classID);
    return found == registry.objects.end() ? nullptr : found->object;
}

bool VApplication::RemoveObject(VObject* object) {
    Registry& registry = GetRegistry();
    VSemaphoreLock lock(registry.lock);
    return registry.Remove(registry.Find(object));
}

bool VApplication::RemoveObject(const VString& name, unsigned long classID) {
    Registry& registry = GetRegistry();
    VSemaphoreLock lock(registry.lock);
    return registry.Remove(registry.Find(name, classID));
}
