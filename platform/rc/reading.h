#pragma once

#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace rc {

// The preprocessor reads UTF-8 only, but resource texts also come in UTF-16, marked as such, or in
// the code page that "#pragma code_page" names in them. This puts such files, and what they
// include by such names, into one text for the preprocessor.
class TextReader {
public:
    // The folders are searched for what texts include.
    explicit TextReader(std::vector<std::filesystem::path> folders)
        : fFolders(std::move(folders)) {}

    // Nothing when the file and all that it includes can go to the preprocessor as they are.
    std::optional<std::string> Convert(const std::filesystem::path& path);

    // The folders of the converted files, whose other includes are relative to them.
    const std::set<std::string>& GetFolders() const { return fOwnFolders; }

private:
    std::optional<std::string> ConvertInclude(const std::string& line,
                                              const std::filesystem::path& folder);

    std::vector<std::filesystem::path> fFolders;
    std::set<std::string> fOwnFolders;
    std::set<std::filesystem::path> fOpen;  // which may include themselves
};

}  // namespace rc
