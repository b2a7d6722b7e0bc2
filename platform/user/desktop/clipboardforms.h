// Texts and pictures on the clipboard have several forms, which are made from each other.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "gdi/surface.h"

namespace platform {

bool IsTextFormat(UINT format);
bool IsPictureFormat(UINT format);

// What a block or a bitmap holds, up to a text's terminator. Empty when it makes no sense.
std::u16string ReadText(UINT format, HANDLE data);
Surface ReadPicture(UINT format, HANDLE data);

// Null when the format's code page lacks one of the characters, or there is no memory.
HANDLE MakeText(UINT format, std::u16string_view text);
HANDLE MakePicture(UINT format, const Surface& picture);

// --- What other programs read and write ---

constexpr const char* kPng = "image/png";
constexpr const char* kBmp = "image/bmp";

// Data in a clipboard format.
struct ClipboardItem {
    UINT format;
    HANDLE data;
    bool isMade = false;  // from another one
};

// The names by which they know a format, the best one first; none for what stays here.
std::vector<std::string> GetTypesOf(UINT format);
std::vector<std::string> GetTypesOf(std::span<const ClipboardItem> items);

// Their data as a handle, null when it makes no sense; and the other way round.
HANDLE ImportData(UINT format, const std::string& type, const std::string& data);
std::optional<std::string> ExportData(std::span<const ClipboardItem> items,
                                      const std::string& type);

std::string ExportText(std::u16string_view text);
std::u16string ImportText(std::string_view text);
std::string ExportPicture(const std::string& type, const Surface& picture);
Surface ImportPicture(const std::string& type, std::string_view data);

// Another program has put its data on the clipboard.
void ClipboardTaken();

}  // namespace platform
