// Rich texts as files: the Rich Text Format, as many programs write and read it.
#pragma once

#include <optional>

#include "richformat.h"

namespace platform {

// Nothing when this isn't such a file. What is damaged or unknown in it is passed over, and formats
// that the control hasn't got are left out; the text stays.
std::optional<Passage> ReadRtf(std::string_view file, RichFormats& formats);

// What isn't set in a format is taken from the standard one, but for the colour.
std::string WriteRtf(const Passage& passage, const RichFormats& formats,
                     const CharacterFormat& standard);

// The code page of fonts for certain letters; 0 when the ANSI code page or none at all is meant.
UINT GetCodePageOf(BYTE charSet);

// The character set whose fonts have a UTF-16 unit that the ANSI code page lacks, and its byte.
struct ForeignCharacter {
    BYTE charSet;
    char byte;
};
std::optional<ForeignCharacter> FindForeign(char16_t unit);

}  // namespace platform
