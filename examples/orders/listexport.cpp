#include "listexport.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "commdlg.h"
#include "progress.h"
#include "vmessagebox.h"
#include "vthread.h"
#include "vwindowevent.h"
#include "winbase.h"
#include "winnls.h"

namespace {

constexpr VFileFilter kTypes[] = {{"Text with tabs", "*.txt"},
                                  {"Text with commas", "*.csv"},
                                  {"Text with semicolons", "*.csv"},
                                  {}};
constexpr char kSeparators[] = {'\t', ',', ';'};

std::string ToUtf8(const VString& text) {
    // The database gives a mark for characters that the program's code page lacks.
    constexpr char16_t kLost = 0x1A, kReplacement = 0xFFFD;
    std::u16string characters = text.GetUnicodeText();
    std::ranges::replace(characters, kLost, kReplacement);
    const int size = static_cast<int>(characters.size());
    std::string bytes(3 * size, '\0');
    bytes.resize(::WideCharToMultiByte(CP_UTF8, 0, characters.data(), size, bytes.data(), 3 * size,
                                       nullptr, nullptr));
    return bytes;
}

// Quotes keep a text together that has a separator or a quote itself.
std::string ToField(const VString& text, char separator) {
    const std::string plain = ToUtf8(text);
    if (plain.find_first_of(std::string("\"\r\n") + separator) == plain.npos)
        return plain;
    std::string quoted = "\"";
    for (const char character : plain)
        quoted.append(character == '"' ? 2 : 1, character);
    return quoted + '"';
}

std::string ToLine(const std::vector<VString>& fields, char separator) {
    std::string line;
    for (const VString& field : fields)
        line += ToField(field, separator) + separator;
    line.back() = '\n';
    return line;
}

}  // namespace

ListExport::ListExport() {
    ChangeStyle(OFN_OVERWRITEPROMPT, true);
    SetEventHandler(CommonDialogPromptEvent, this, &ListExport::Prompted);
}

bool ListExport::Prompted(VObject*, VCommonDialogPromptEventData* data) {
    auto& structure = *static_cast<OPENFILENAME*>(data->structure);
    structure.lpstrDefExt = "txt";
    if (structure.nFilterIndex)
        fType = structure.nFilterIndex - 1;
    return false;
}

void ListExport::Export(VWindow* owner, const Table& list) {
    std::string name = list.Title.GetAnsiText();
    std::ranges::replace_if(
        name, [](char character) { return std::strchr("/\\:", character); }, '-');
    if (!PromptForSave(owner, name.c_str(), "Export", kTypes))
        return;
    std::vector<VString> titles;
    for (const Table::Column& column : list.Columns)
        titles.push_back(column.Title);
    std::string text = ToLine(titles, kSeparators[fType]);
    Progress lines(list.RowCount, [&](int row) {
        text += ToLine(list.ReadRow(row), kSeparators[fType]);
        return true;
    });
    if (!lines.Run(owner, "Export") ||
        ::SaveFile(GetFilePath().GetAnsiText(), text.data(), text.size()))
        return;
    const VString reason = VCurrentThread::GetErrorMessage();
    const VString file = GetFilePath().GetFileParts(VFilePath::kFileName | VFilePath::kExtension);
    VMessageBox::Messagef(owner, VMessageBoxLevel::Error, VMessageBoxButton::OK, "Orders",
                          "%s can't be written.\n%s", file.GetAnsiText(), reason.GetAnsiText());
}
