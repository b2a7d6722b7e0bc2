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

    // Those of a type and name, in the order of SortByLanguage for a language, or else for that of
    // the calling thread, and the first of them.
    std::vector<const Resource*> FindAll(const ResourceName& type, const ResourceName& name,
                                         LANGID language = 0) const;
    const Resource* Find(const ResourceName& type, const ResourceName& name) const;

    // A picture that a group of this table lists by its number. Each object file counts its own
    // from 1, so that a program with several has the closest one before the group.
    const Resource* FindPicture(const Resource& group, WORD number) const;

    bool HasType(const ResourceName& type) const;

    // A text of STRINGTABLE. What one language lacks is taken from the next. Empty, with an error,
    // when there is none.
    std::string GetText(UINT id, LANGID language = 0) const;

private:
    std::shared_ptr<void> fFile;  // what the data lie in, when read from one
    std::vector<Resource> fResources;
};

// The bytes of a module's resource, which stay as long as the module. Nothing, with an error code,
// when there is none.
Bytes FindResourceBytes(HMODULE module, const char* name, const char* type);

// First those in a language, or at least one that is spoken elsewhere (German in Austria), then
// neutral ones, then any.
void SortByLanguage(std::vector<const Resource*>& resources, LANGID language);

// The system's own: its icons, cursors, bitmaps, dialogs and texts.
const ResourceTable& GetSystemResources();

// One of the texts that res/texts.h numbers, with values in the places of %1, %2 and so on.
std::string SystemText(UINT id, const std::vector<std::string>& values = {});

}  // namespace platform
