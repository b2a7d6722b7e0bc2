#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace platform::odbc {

// A connect string: items of a key and a value, each ended by ";". Braces around a value keep what
// is in it.
class ConnectText {
public:
    explicit ConnectText(std::string_view text);

    void Add(const std::string& key, const std::string& value) { fItems.emplace_back(key, value); }
    // Replaces all values with the key.
    void Set(const std::string& key, const std::string& value);
    // The first value with the key, in any letter case; empty when there is none.
    const std::string& Get(std::string_view key) const;
    // The items with their keys in capitals, but without the password and what is empty; or all of
    // them, for the system's driver manager.
    std::string Format() const;
    std::string FormatAll() const;

private:
    std::vector<std::pair<std::string, std::string>> fItems;
};

}  // namespace platform::odbc
