// The resources of a module, as the resource compiler writes them: one record after another, with a
// header that names type and name by number or in UTF-16.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kernel/reader.h"

namespace platform {

// A type or name: a number, or a text in upper case.
struct ResourceName {
    ResourceName() = default;
    // As callers of the platform give it.
    explicit ResourceName(const char* name);

    bool operator==(const ResourceName&) const = default;

    WORD number = 0;
    std::u16string text;
};

struct Resource {
    ResourceName type;
    ResourceName name;
    WORD language = 0;
    Bytes data;
};

class ResourceTable {
public:
    ResourceTable() = default;

    // Reads records that stay where they are. What is damaged ends the table.
    explicit ResourceTable(Bytes records);

    // Reads the resources of a program, a shared object or an object file; nothing for other files.
    static std::optional<ResourceTable> FromFile(const std::string& path);

    const std::vector<Resource>& GetAll() const { return fResources; }
    const Resource* Find(const ResourceName& type, const ResourceName& name) const;
    bool HasType(const ResourceName& type) const;

private:
    std::shared_ptr<void> fFile;  // what the data lie in, when read from one
    std::vector<Resource> fResources;
};

// The system's own: its icons, cursors and bitmaps.
const ResourceTable& GetSystemResources();

}  // namespace platform
