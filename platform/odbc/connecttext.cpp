#include "odbc/connecttext.h"

#include <algorithm>
#include <cctype>

namespace platform::odbc {
namespace {

std::string_view Trimmed(std::string_view text) {
    while (text.starts_with(' '))
        text.remove_prefix(1);
    while (text.ends_with(' '))
        text.remove_suffix(1);
    return text;
}

std::string UpperCase(std::string_view text) {
    std::string upper(text);
    std::transform(upper.begin(), upper.end(), upper.begin(), toupper);
    return upper;
}

// Takes the value at the beginning of the text, up to its ";". A "}" in braces is doubled.
std::string TakeValue(std::string_view& text) {
    std::string value;
    size_t end = 0;
    size_t brace = text.find_first_not_of(' ');
    if (brace < text.size() && text[brace] == '{') {
        for (end = brace + 1; end < text.size(); ++end) {
            if (text[end] == '}' && !text.substr(end + 1).starts_with('}'))
                break;
            end += text[end] == '}';
            value += text[end];
        }
        end = std::min(text.find(';', end), text.size());
    } else {
        end = std::min(text.find(';'), text.size());
        value = Trimmed(text.substr(0, end));
    }
    text.remove_prefix(std::min(end + 1, text.size()));
    return value;
}

std::string Braced(const std::string& value) {
    if (value.find_first_of(";{}") == value.npos)
        return value;
    std::string braced = "{";
    for (char c : value)
        braced.append(c == '}' ? 2 : 1, c);
    return braced + '}';
}

}  // namespace

ConnectText::ConnectText(std::string_view text) {
    while (!text.empty()) {
        size_t end = text.find_first_of("=;");
        if (end == text.npos || text[end] == ';') {
            text.remove_prefix(end == text.npos ? text.size() : end + 1);
            continue;
        }
        std::string key = UpperCase(Trimmed(text.substr(0, end)));
        text.remove_prefix(end + 1);
        fItems.emplace_back(key, TakeValue(text));
    }
}

void ConnectText::Set(const std::string& key, const std::string& value) {
    std::erase_if(fItems, [&](const auto& item) { return item.first == key; });
    Add(key, value);
}

const std::string& ConnectText::Get(std::string_view key) const {
    static const std::string& none = *new std::string;
    for (const auto& [name, value] : fItems)
        if (name == key && !value.empty())
            return value;
    return none;
}

std::string ConnectText::Format() const {
    std::string text;
    for (const auto& [key, value] : fItems)
        if (key != "PWD" && key != "PASSWORD" && !value.empty())
            text += key + "=" + Braced(value) + ";";
    return text;
}

std::string ConnectText::FormatAll() const {
    std::string text;
    for (const auto& [key, value] : fItems)
        if (!value.empty())
            text += key + "=" + Braced(value) + ";";
    return text;
}

}  // namespace platform::odbc
