#include "commdlg.h"
#include "kernel/text.h"

using namespace platform;

SHORT GetFileTitle(const char* path, char* title, WORD size) {
    const std::u16string wide = WideFromAnsi(path ? path : "");
    const std::string name = AnsiFromWide(wide.substr(wide.find_last_of(u"\\/:") + 1));
    if (name.empty() || name.find_first_of("*?") != name.npos)
        return -1;
    return CopyToCaller(name, title, size) == name.size() ? 0 : static_cast<SHORT>(name.size() + 1);
}
