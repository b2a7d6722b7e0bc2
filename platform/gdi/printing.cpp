// Printers: devices that write each document as a PDF file. That of the device "PDF" stays, the
// others go to a printer of the system.
#include "gdi/printing.h"

#include <algorithm>
#include <filesystem>
#include <list>
#include <mutex>
#include <strings.h>
#include <unistd.h>

#include "gdi/calllog.h"
#include "gdi/pdfpage.h"
#include "gdi/systemprinters.h"
#include "kernel/paths.h"
#include "kernel/replacement.h"
#include "kernel/text.h"
#include "winbase.h"
#include "winnls.h"

namespace platform {
namespace {

constexpr int kPixelsPerInch = 600;

constexpr Paper kPapers[] = {
    {DMPAPER_A4, "A4", {2100, 2970}},       {DMPAPER_LETTER, "Letter", {2159, 2794}},
    {DMPAPER_LEGAL, "Legal", {2159, 3556}}, {DMPAPER_A3, "A3", {2970, 4200}},
    {DMPAPER_A5, "A5", {1480, 2100}},
};

// Contexts refer to their device, so all that were ever asked for stay.
const Device& GetPrinter(SIZE paper) {
    const SIZE pixels = {::MulDiv(paper.cx, kPixelsPerInch, 254),
                         ::MulDiv(paper.cy, kPixelsPerInch, 254)};
    static std::mutex& mutex = *new std::mutex;
    static auto& devices = *new std::list<Device>;
    std::lock_guard lock(mutex);
    for (const Device& device : devices)
        if (device.paper.cx == pixels.cx && device.paper.cy == pixels.cy)
            return device;
    return devices.emplace_back(
        Device{DT_RASPRINTER, pixels, {kPixelsPerInch, kPixelsPerInch}, pixels, {}});
}

// A new name in the folder of printed documents.
std::string GetSpoolPath(std::string title) {
    namespace fs = std::filesystem;
    for (char& c : title)
        if (static_cast<unsigned char>(c) < ' ' || c == '/' || c == '\\')
            c = '_';
    if (title.empty() || title[0] == '.')
        title.insert(title.begin(), '_');
    // Names have 255 bytes at most, with a number and ".pdf".
    size_t length = std::min<size_t>(title.size(), 240);
    while (length < title.size() && (title[length] & 0xC0) == 0x80)
        --length;
    title.resize(length);
    const fs::path folder = fs::path(HomeFolder()) / "PDF";
    std::error_code ignored;
    fs::create_directories(folder, ignored);
    fs::path path = folder / (title + ".pdf");
    for (int number = 2; fs::exists(path, ignored); ++number)
        path = folder / (title + " " + std::to_string(number) + ".pdf");
    return path;
}

// A new file that only this user can read, for what is on its way to a printer; empty without one.
std::string MakeTemporaryFile() {
    std::error_code error;
    std::string path = std::filesystem::temp_directory_path(error) / "vantrel-XXXXXX";
    const int file = mkstemp(path.data());
    if (file < 0)
        return "";
    close(file);
    return path;
}

class PrinterContext : public DeviceContext {
public:
    PrinterContext(const Device& device, std::string output, PrintJob job)
        : DeviceContext(device), fOutput(std::move(output)), fJob(std::move(job)) {}
    ~PrinterContext() override { Abort(); }

    // These tell whether they did it. There is one document at a time, and one page.
    bool StartDocument(const DOCINFO& document);
    bool EndDocument();
    bool StartPage();
    bool EndPage();
    bool Abort();

private:
    const std::string fOutput;           // where documents go that don't tell
    PrintJob fJob;                       // without a printer for documents that stay files
    std::string fSpooled;                // one that goes to a printer,
    std::unique_ptr<Replacement> fFile;  // or one that stays a file
    std::unique_ptr<PdfDocument> fDocument;
};

bool PrinterContext::StartDocument(const DOCINFO& document) {
    if (fDocument)
        return Fail<bool>(ERROR_INVALID_FUNCTION);
    const std::string title = document.lpszDocName ? document.lpszDocName : "Document";
    const std::string output = document.lpszOutput ? document.lpszOutput : fOutput;
    // Ports such as "FILE:" are no files.
    const bool isSpooled = output.empty() || output.back() == ':';
    fJob.title = Utf8FromAnsi(title);
    if (isSpooled && !fJob.printer.empty()) {
        fSpooled = MakeTemporaryFile();
    } else {
        fFile =
            std::make_unique<Replacement>(isSpooled ? GetSpoolPath(fJob.title) : HostPath(output));
        if (!fFile->IsOpen()) {
            fFile.reset();
            return Fail<bool>(ERROR_PATH_NOT_FOUND);
        }
    }
    fDocument = std::make_unique<PdfDocument>(fFile ? fFile->GetPath() : fSpooled);
    if (!fDocument->HasFailed())
        return true;
    Abort();
    return Fail<bool>(ERROR_PATH_NOT_FOUND);
}

bool PrinterContext::StartPage() {
    if (!fDocument || GetRecording())
        return Fail<bool>(ERROR_INVALID_FUNCTION);
    state = DeviceContext(GetDevice()).state;
    // States that were saved before can still be restored on the page.
    auto log = std::make_unique<CallLog>();
    for (const ContextState& earlier : saved) {
        log->Add(earlier);
        log->Add(call::Save{});
    }
    log->Add(state);
    SetRecording(std::move(log));
    return true;
}

bool PrinterContext::EndPage() {
    std::unique_ptr<Recording> page = SetRecording(nullptr);
    if (!page)
        return Fail<bool>(ERROR_INVALID_FUNCTION);
    AddPdfPage(*fDocument, GetDevice(), static_cast<CallLog&>(*page).GetBytes());
    return !fDocument->HasFailed() || Fail<bool>(ERROR_WRITE_FAULT);
}

bool PrinterContext::EndDocument() {
    if (!fDocument)
        return Fail<bool>(ERROR_INVALID_FUNCTION);
    if (GetRecording())
        EndPage();
    if (!fDocument->HasPages()) {
        Abort();
        return Fail<bool>(ERROR_INVALID_FUNCTION);
    }
    const bool isDone = fDocument->Finish(WideFromUtf8(fJob.title)) &&
                        (fFile ? fFile->Finish() : SendToPrinter(fJob, fSpooled));
    Abort();
    return isDone || Fail<bool>(ERROR_WRITE_FAULT);
}

bool PrinterContext::Abort() {
    if (!fDocument)
        return Fail<bool>(ERROR_INVALID_FUNCTION);
    SetRecording(nullptr);
    fDocument.reset();
    fFile.reset();
    if (!fSpooled.empty())
        unlink(std::exchange(fSpooled, {}).c_str());
    return true;
}

}  // namespace

std::vector<Paper> ListPapers() {
    std::vector<Paper> papers(std::begin(kPapers), std::end(kPapers));
    char usual[4] = "";
    GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_IPAPERSIZE, usual, sizeof usual);
    std::stable_partition(papers.begin(), papers.end(), [&](const Paper& paper) {
        return std::to_string(paper.number) == usual;
    });
    return papers;
}

SIZE GetPaperSize(const DEVMODE* mode) {
    const std::vector<Paper> papers = ListPapers();
    SIZE size = papers[0].size;
    if (!mode)
        return size;
    for (const Paper& known : papers)
        if (mode->dmFields & DM_PAPERSIZE && mode->dmPaperSize == known.number)
            size = known.size;
    if (mode->dmFields & DM_PAPERWIDTH && mode->dmPaperWidth > 0)
        size.cx = mode->dmPaperWidth;
    if (mode->dmFields & DM_PAPERLENGTH && mode->dmPaperLength > 0)
        size.cy = mode->dmPaperLength;
    if (mode->dmFields & DM_ORIENTATION && mode->dmOrientation == DMORIENT_LANDSCAPE)
        std::swap(size.cx, size.cy);
    return size;
}

std::vector<std::string> ListPrinters() {
    std::vector<std::string> printers{kFilePrinter};
    const SystemPrinters system = ListSystemPrinters();
    for (const std::string& name : system.names)
        if (strcasecmp(name.c_str(), kFilePrinter) != 0)
            printers.insert(name == system.usual ? printers.begin() : printers.end(),
                            AnsiFromUtf8(name));
    return printers;
}

HDC OpenPrinter(const char* driver, const char* device, const char* output, const DEVMODE* mode) {
    if (!driver || strcasecmp(driver, "WINSPOOL") != 0)
        return Fail<HDC>(ERROR_INVALID_PARAMETER);
    PrintJob job;
    if (device && strcasecmp(device, kFilePrinter) != 0) {
        job.printer = Utf8FromAnsi(device);
        if (std::ranges::count(ListSystemPrinters().names, job.printer) == 0)
            return Fail<HDC>(ERROR_INVALID_PARAMETER);
    }
    if (mode && mode->dmFields & DM_COPIES)
        job.copies = std::max<int>(mode->dmCopies, 1);
    job.isCollated = mode && mode->dmFields & DM_COLLATE && mode->dmCollate;
    for (const Paper& paper : kPapers)
        if (mode && mode->dmFields & DM_PAPERSIZE && mode->dmPaperSize == paper.number)
            job.paper = paper.name;
    return static_cast<HDC>(MakeHandle(
        new PrinterContext(GetPrinter(GetPaperSize(mode)), output ? output : "", std::move(job))));
}

}  // namespace platform

using namespace platform;

// Lets the printer behind a context do something.
static int Print(HDC dc, bool (PrinterContext::*action)()) {
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    auto* printer = dynamic_cast<PrinterContext*>(context.Get());
    return printer ? (printer->*action)() : Fail<int>(ERROR_INVALID_HANDLE);
}

int StartDoc(HDC dc, const DOCINFO* document) {
    static std::atomic<int> jobs;
    Ref<DeviceContext> context = FromHandle<DeviceContext>(dc);
    auto* printer = dynamic_cast<PrinterContext*>(context.Get());
    if (!printer || !document)
        return Fail<int>(printer ? ERROR_INVALID_PARAMETER : ERROR_INVALID_HANDLE);
    return printer->StartDocument(*document) ? ++jobs : 0;
}

int StartPage(HDC dc) {
    return Print(dc, &PrinterContext::StartPage);
}

int EndPage(HDC dc) {
    return Print(dc, &PrinterContext::EndPage);
}

int EndDoc(HDC dc) {
    return Print(dc, &PrinterContext::EndDocument);
}

int AbortDoc(HDC dc) {
    return Print(dc, &PrinterContext::Abort);
}
