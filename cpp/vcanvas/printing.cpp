#include <algorithm>

#include "vcanvas.h"
#include "vcanvas/reference.h"
#include "vmodule.h"
#include "vprinterdata.h"
#include "vstring.h"
#include "winbase.h"
#include "winerror.h"

bool VCanvasReference::StartDocument(const char* name, const char* output) {
    if (fJob.id)
        EndDocument();
    const DOCINFO document{
        .cbSize = sizeof document, .lpszDocName = name ? name : "Document", .lpszOutput = output};
    fJob.id = std::max(::StartDoc(dc, &document), 0);
    return fJob.id;
}

bool VCanvasReference::StartPage(bool keepState) {
    if (!fJob.id)
        return false;
    if (fJob.isPageOpen)
        EndPage();
    // A new page begins with the first objects and modes.
    const int level = keepState ? Save() : 0;
    fJob.isPageOpen = ::StartPage(dc) > 0;
    if (level)
        Restore(level);
    fJob.page += fJob.isPageOpen;
    return fJob.isPageOpen;
}

bool VCanvasReference::EndPage() {
    fJob.isPageOpen = false;
    return dc && ::EndPage(dc) > 0;
}

bool VCanvasReference::EndDocument() {
    if (fJob.isPageOpen)
        EndPage();
    fJob = {};
    return dc && ::EndDoc(dc) > 0;
}

bool VCanvasReference::AbortDocument() {
    fJob = {};
    return dc && ::AbortDoc(dc) > 0;
}

VPrinterCanvas::VPrinterCanvas(const VPrinterCanvas& other) : VCanvas() {
    VPrinterCanvas::Create(other);
}

VPrinterCanvas::VPrinterCanvas(HDC dc, bool owns) : VCanvas(dc, owns) {}

VPrinterCanvas::VPrinterCanvas(const char* driver, const char* device, const void* data)
    : VCanvas(driver, device, data) {}

VPrinterCanvas::VPrinterCanvas(const VPrinterData& data) {
    VPrinterCanvas::Create(data);
}

bool VPrinterCanvas::Create(const VPrinterCanvas& other) {
    return VCanvas::Create(other, false);
}

bool VPrinterCanvas::Create(const VPrinterData& data) {
    VGlobalMemory* const mode = data.GetRawDeviceData();
    const bool isLocked = mode && mode->GetSize() >= sizeof(DEVMODE) && mode->Lock();
    const bool isCreated =
        Create(data.GetDriverName().GetAnsiText(), data.GetDeviceName().GetAnsiText(),
               isLocked ? mode->GetData() : nullptr);
    if (isLocked)
        mode->Unlock();
    return isCreated;
}

bool VPrinterCanvas::StartDocument(const char* name, const char* output) {
    if (!fReference)
        ::SetLastError(ERROR_INVALID_HANDLE);
    return fReference && fReference->StartDocument(name, output);
}

bool VPrinterCanvas::StartPage(bool keepState) {
    return fReference && fReference->StartPage(keepState);
}

bool VPrinterCanvas::EndPage() {
    return fReference && fReference->EndPage();
}

bool VPrinterCanvas::EndDocument() {
    return fReference && fReference->EndDocument();
}

bool VPrinterCanvas::AbortDocument() {
    return fReference && fReference->AbortDocument();
}

int VPrinterCanvas::GetJobID() const {
    return fReference ? fReference->GetJobID() : 0;
}

int VPrinterCanvas::GetPageNumber() const {
    return fReference ? fReference->GetPageNumber() : 0;
}
