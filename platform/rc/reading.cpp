#include "rc/reading.h"

#include <fstream>
#include <sstream>

#include "rc/encoding.h"
#include "rc/source.h"

namespace rc {

static std::string ReadWhole(const std::filesystem::path& path) {
    std::ostringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    return content.str();
}

static std::string MarkerOf(const Place& place) {
    return "#line " + std::to_string(place.line) + " \"" + place.file + "\"\n";
}

std::optional<std::string> TextReader::Convert(const std::filesystem::path& path) {
    if (!fOpen.insert(path).second)
        return std::nullopt;
    std::string content = ReadWhole(path);
    const bool isUtf16 = content.starts_with("\xFF\xFE") || content.starts_with("\xFE\xFF");
    Place place = {path, 1};
    if (isUtf16) {
        std::optional<std::string> text = Utf8FromUtf16(content);
        if (!text)
            throw Mistake(place, "This text isn't UTF-16");
        content = *text;
    }

    bool isConverted = isUtf16;
    unsigned codePage = kUtf8;
    std::string result = MarkerOf(place);
    std::istringstream lines(content);
    for (std::string line; std::getline(lines, line); ++place.line) {
        if (codePage != kUtf8 && !isUtf16) {
            std::optional<std::string> text = Utf8FromAnsi(line, codePage);
            if (!text)
                throw Mistake(place, "This isn't text of code page " + std::to_string(codePage));
            isConverted = true;
            line = *text;
        }
        codePage = ReadCodePage(line).value_or(codePage);
        if (std::optional<std::string> included = ConvertInclude(line, path.parent_path())) {
            isConverted = true;
            result += *included + "#pragma code_page(" + std::to_string(codePage) + ")\n" +
                      MarkerOf({place.file, place.line + 1});
        } else {
            result += line + '\n';
        }
    }
    fOpen.erase(path);
    if (!isConverted)
        return std::nullopt;
    fOwnFolders.insert(path.has_parent_path() ? path.parent_path().string() : ".");
    return result;
}

std::optional<std::string> TextReader::ConvertInclude(const std::string& line,
                                                      const std::filesystem::path& folder) {
    size_t word = line.find_first_not_of(" \t");
    if (word == line.npos || line[word] != '#')
        return std::nullopt;
    word = line.find_first_not_of(" \t", word + 1);
    const size_t begin = line.find('"') + 1;
    const size_t end = line.find('"', begin);
    if (word == line.npos || line.compare(word, 7, "include") != 0 || !begin || end == line.npos)
        return std::nullopt;
    std::vector<std::filesystem::path> folders = fFolders;
    folders.insert(folders.begin(), folder);
    for (const std::filesystem::path& candidate : folders)
        if (std::filesystem::path path = candidate / line.substr(begin, end - begin);
            std::filesystem::is_regular_file(path))
            return Convert(path);
    return std::nullopt;
}

}  // namespace rc
