#include "rc/object.h"

#include <elf.h>

#include "rc/bytes.h"

namespace rc {
namespace {

#if defined(__x86_64__)
constexpr int kMachine = EM_X86_64;
#elif defined(__aarch64__)
constexpr int kMachine = EM_AARCH64;
#else
#error "Object files of this machine are unknown"
#endif

struct Section {
    const char* name;
    uint32_t type;
    uint64_t flags;
    std::string_view content;
};

}  // namespace

std::string MakeObjectFile(std::string_view resources) {
    static constexpr char kNames[] = "\0vresources\0.note.GNU-stack\0.shstrtab";
    constexpr std::string_view names(kNames, sizeof kNames);
    const Section sections[] = {
        {"", SHT_NULL, 0, ""},
        // Nothing refers to it, which some linkers take for a reason to leave it out.
        {"vresources", SHT_PROGBITS, SHF_ALLOC | SHF_GNU_RETAIN, resources},
        {".note.GNU-stack", SHT_PROGBITS, 0, ""},  // nothing here needs an executable stack
        {".shstrtab", SHT_STRTAB, 0, names},
    };

    Bytes file;
    Elf64_Ehdr header = {
        .e_ident = {ELFMAG0, ELFMAG1, ELFMAG2, ELFMAG3, ELFCLASS64, ELFDATA2LSB, EV_CURRENT,
                    ELFOSABI_GNU},
        .e_type = ET_REL,
        .e_machine = kMachine,
        .e_version = EV_CURRENT,
        .e_ehsize = sizeof(Elf64_Ehdr),
        .e_shentsize = sizeof(Elf64_Shdr),
        .e_shnum = std::size(sections),
        .e_shstrndx = std::size(sections) - 1,
    };
    file.Put<Elf64_Ehdr>(header);
    Bytes table;
    for (const Section& section : sections) {
        table.Put<Elf64_Shdr>({
            .sh_name = static_cast<uint32_t>(names.find(section.name)),
            .sh_type = section.type,
            .sh_flags = section.flags,
            .sh_offset = section.type == SHT_NULL ? 0 : file.GetSize(),
            .sh_size = section.content.size(),
            .sh_addralign = section.flags ? 4u : 0u,
        });
        file.Append(section.content);
    }
    file.Align(8);
    header.e_shoff = file.GetSize();
    file.PutAt<Elf64_Ehdr>(0, header);
    file.Append(table.Get());
    return file.Get();
}

}  // namespace rc
