// What a compilation yields, and the compilers of the single types, which are called behind the
// type's keyword.
#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "rc/bytes.h"
#include "rc/source.h"

namespace rc {

class ResourceList {
public:
    // The folders are searched for files that resources are made of.
    explicit ResourceList(std::vector<std::filesystem::path> folders)
        : fFolders(std::move(folders)) {}

    // Adds all resources of a text.
    void Compile(Source& source);

    // Then, the resources as a module has them, one record after the other.
    std::string Finish();

    // All files that the resources were made from.
    const std::set<std::string>& GetFiles() const { return fFiles; }

private:
    using Strings = std::map<uint16_t, std::u16string>;

    void AddResource(Source& source);
    void AddStrings(Source& source);
    void AddBlocks(uint16_t language, const Strings& strings);
    void AddPictures(const std::string& name, bool isCursor, Source& source);
    void Add(const std::string& type, const std::string& name, uint16_t language, const Bytes& data,
             const Place& place);
    std::filesystem::path FindFile(const Token& token) const;  // empty when there is none
    std::string ReadFile(Source& source);
    std::string ReadBitmap(Source& source);

    std::vector<std::filesystem::path> fFolders;
    std::set<std::string> fFiles;
    Bytes fRecords;
    std::set<std::tuple<std::string, std::string, uint16_t>> fKeys;  // in lower case
    std::map<uint16_t, Strings> fStrings;                            // by language
    int fPictures = 0;
};

// Notes the LANGUAGE, and steps over DISCARDABLE and what else older systems wanted to know.
void SkipAttributes(Source& source);

// Names are texts or numbers, which are written "#123" here.
void PutName(const std::string& name, Bytes& bytes);

Bytes CompileAccelerators(Source& source);
Bytes CompileData(Source& source);
Bytes CompileDialog(Source& source, bool isExtended);
Bytes CompileMenu(Source& source, bool isExtended);
Bytes CompileMessages(Source& source);
Bytes CompileVersion(Source& source);

}  // namespace rc
