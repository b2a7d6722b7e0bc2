#include "kernel/resources.h"

#include <elf.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "kernel/error.h"
#include "kernel/localename.h"
#include "kernel/modules.h"
#include "kernel/reader.h"
#include "kernel/text.h"
#include "winuser.h"

// The linker marks where the layer's own resources begin and end.
extern "C" {
[[gnu::visibility("hidden")]] extern const unsigned char __start_vresources[];
[[gnu::visibility("hidden")]] extern const unsigned char __stop_vresources[];
}

namespace platform {
namespace {

constexpr const char* kSection = "vresources";

char16_t Upper(char16_t unit) {
    return unit >= 'a' && unit <= 'z' ? unit - ('a' - 'A') : unit;
}

ResourceName ReadName(Reader& reader) {
    ResourceName name;
    const WORD first = reader.ReadWord();
    if (first == 0xFFFF) {
        name.number = reader.ReadWord();
        return name;
    }
    for (WORD unit = first; unit && !reader.HasFailed(); unit = reader.ReadWord())
        name.text += Upper(unit);
    return name;
}

// Null for what lies outside, or where none can be.
template <class T>
const T* At(Bytes file, uint64_t offset, uint64_t count = 1) {
    const bool isInside = offset <= file.size() && count <= (file.size() - offset) / sizeof(T);
    return isInside && offset % alignof(T) == 0 ? reinterpret_cast<const T*>(file.data() + offset)
                                                : nullptr;
}

// The section of a program or shared object that holds its resources.
Bytes FindSection(Bytes file) {
    auto* header = At<Elf64_Ehdr>(file, 0);
    if (!header)
        return {};
    auto* sections = At<Elf64_Shdr>(file, header->e_shoff, header->e_shnum);
    if (!sections || header->e_shstrndx >= header->e_shnum)
        return {};
    const uint64_t names = sections[header->e_shstrndx].sh_offset;
    for (const Elf64_Shdr& section : std::span(sections, header->e_shnum)) {
        auto* name = At<char>(file, names + section.sh_name, std::strlen(kSection) + 1);
        if (name && std::strcmp(name, kSection) == 0)
            if (auto* data = At<unsigned char>(file, section.sh_offset, section.sh_size))
                return {data, section.sh_size};
    }
    return {};
}

}  // namespace

ResourceName::ResourceName(const char* name) {
    const auto value = reinterpret_cast<uintptr_t>(name);
    if (value < 0x10000) {
        number = static_cast<WORD>(value);
    } else if (name[0] == '#') {
        number = static_cast<WORD>(std::strtoul(name + 1, nullptr, 10));
    } else {
        text = WideFromAnsi(name);
        std::ranges::transform(text, text.begin(), Upper);
    }
}

ResourceTable::ResourceTable(Bytes records) {
    Reader reader(records);
    while (reader.GetPlace() < records.size()) {
        Resource resource;
        const DWORD size = reader.ReadDword();
        reader.ReadDword();  // the size of this header, which its contents tell as well
        resource.type = ReadName(reader);
        resource.name = ReadName(reader);
        reader.Align();
        reader.Read(6);  // the version of the data, memory flags of older systems
        resource.language = reader.ReadWord();
        reader.Read(8);  // the resource's own version and characteristics
        resource.data = reader.Read(size);
        if (reader.HasFailed())
            return;
        reader.Align();
        fResources.push_back(std::move(resource));
    }
}

std::optional<ResourceTable> ResourceTable::FromFile(const std::string& path) {
    const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat status = {};
    if (descriptor < 0 || fstat(descriptor, &status) != 0)
        return std::nullopt;
    const size_t size = status.st_size;
    void* start = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, descriptor, 0);
    close(descriptor);
    if (start == MAP_FAILED)
        return std::nullopt;
    std::shared_ptr<void> mapping(start, [size](void* start) { munmap(start, size); });
    const Bytes file(static_cast<unsigned char*>(start), size);
    if (size < SELFMAG || std::memcmp(start, ELFMAG, SELFMAG) != 0)
        return std::nullopt;
    ResourceTable table(FindSection(file));
    table.fFile = std::move(mapping);
    return table;
}

std::vector<const Resource*>
ResourceTable::FindAll(const ResourceName& type, const ResourceName& name, LANGID language) const {
    std::vector<const Resource*> found;
    for (const Resource& resource : fResources)
        if (resource.name == name && resource.type == type)
            found.push_back(&resource);
    if (found.size() > 1)  // otherwise nobody needs to know the language
        SortByLanguage(found, language ? language : GetTextLanguage());
    return found;
}

const Resource* ResourceTable::Find(const ResourceName& type, const ResourceName& name) const {
    const std::vector<const Resource*> found = FindAll(type, name);
    return found.empty() ? nullptr : found.front();
}

const Resource* ResourceTable::FindPicture(const Resource& group, WORD number) const {
    const ResourceName name(MAKEINTRESOURCE(number));
    const ResourceName type(group.type == ResourceName(RT_GROUP_CURSOR) ? RT_CURSOR : RT_ICON);
    for (const Resource* resource = &group; resource != fResources.data();)
        if (--resource; resource->name == name && resource->type == type)
            return resource;
    return nullptr;
}

bool ResourceTable::HasType(const ResourceName& type) const {
    return std::ranges::find(fResources, type, &Resource::type) != fResources.end();
}

// Sixteen texts stand together in one resource, each with its length before it. Empty ones are
// missing.
static std::u16string ReadText(Bytes block, UINT place) {
    Reader reader(block);
    for (; place; --place)
        reader.Read(reader.ReadWord() * sizeof(char16_t));
    std::u16string text(reader.ReadWord(), 0);
    for (char16_t& unit : text)
        unit = reader.ReadWord();
    return reader.HasFailed() ? Fail<std::u16string>(ERROR_INVALID_DATA) : text;
}

std::string ResourceTable::GetText(UINT id, LANGID language) const {
    const std::vector<const Resource*> blocks =
        FindAll(ResourceName(RT_STRING), ResourceName(MAKEINTRESOURCE(id / 16 + 1)), language);
    if (blocks.empty())
        return Fail<std::string>(ERROR_RESOURCE_NAME_NOT_FOUND);
    std::u16string text;
    for (size_t i = 0; i < blocks.size() && text.empty(); ++i)
        text = ReadText(blocks[i]->data, id % 16);
    return AnsiFromWide(text);
}

void SortByLanguage(std::vector<const Resource*>& resources, LANGID language) {
    auto primary = [](LANGID id) { return id & 0x3FF; };
    std::ranges::stable_sort(resources, {}, [&](const Resource* resource) {
        return resource->language == language                     ? 0
               : !primary(resource->language)                     ? 2
               : primary(resource->language) == primary(language) ? 1
                                                                  : 3;
    });
}

const ResourceTable& GetSystemResources() {
    static const auto& table = *new ResourceTable({__start_vresources, __stop_vresources});
    return table;
}

std::string SystemText(UINT id, const std::vector<std::string>& values) {
    const std::string pattern = GetSystemResources().GetText(id);
    std::string text;
    for (size_t i = 0; i < pattern.size(); ++i) {
        const size_t value =
            pattern[i] == '%' && i + 1 < pattern.size() ? pattern[i + 1] - '1' : -1;
        if (value < values.size())
            text += values[value], ++i;
        else
            text += pattern[i];
    }
    return text;
}

}  // namespace platform

using namespace platform;

// A resource's handle is the address of its entry, which stays as long as its module.

static const Resource* FromResourceHandle(HMODULE module, HRSRC handle) {
    const Ref<Module> found = FindModule(module);
    if (found)
        for (const Resource& resource : found->resources.GetAll())
            if (&resource == reinterpret_cast<const Resource*>(handle))
                return &resource;
    return Fail<const Resource*>(ERROR_INVALID_HANDLE);
}

HRSRC FindResource(HMODULE module, const char* name, const char* type) {
    const Ref<Module> found = FindModule(module);
    if (!found)
        return nullptr;
    const ResourceName itsType(type);
    if (const Resource* resource = found->resources.Find(itsType, ResourceName(name)))
        return reinterpret_cast<HRSRC>(const_cast<Resource*>(resource));
    return Fail<HRSRC>(found->resources.GetAll().empty()    ? ERROR_RESOURCE_DATA_NOT_FOUND
                       : !found->resources.HasType(itsType) ? ERROR_RESOURCE_TYPE_NOT_FOUND
                                                            : ERROR_RESOURCE_NAME_NOT_FOUND);
}

Bytes platform::FindResourceBytes(HMODULE module, const char* name, const char* type) {
    const auto* resource = reinterpret_cast<const Resource*>(FindResource(module, name, type));
    return resource ? resource->data : Bytes();
}

HGLOBAL LoadResource(HMODULE module, HRSRC handle) {
    const Resource* resource = FromResourceHandle(module, handle);
    return resource ? const_cast<unsigned char*>(resource->data.data()) : nullptr;
}

void* LockResource(HGLOBAL data) {
    return data;
}

DWORD SizeofResource(HMODULE module, HRSRC handle) {
    const Resource* resource = FromResourceHandle(module, handle);
    return resource ? resource->data.size() : 0;
}

int LoadString(HINSTANCE handle, UINT id, char* buffer, int size) {
    if (!buffer || size <= 0)
        return 0;
    buffer[0] = 0;
    const Ref<Module> module = FindModule(handle);
    return module ? CopyWhatFits(module->resources.GetText(id), buffer, size) : 0;
}
