#pragma once

#include <string_view>

#include "gdi/dc.h"
#include "gdi/pdfdocument.h"

namespace platform {

// Adds a page with the calls that were recorded on the device (calllog.h): as text, lines, areas
// and pictures, and where pixels are combined with those below them as a picture of that part of
// the page.
void AddPdfPage(PdfDocument& document, const Device& device, std::string_view calls);

}  // namespace platform
