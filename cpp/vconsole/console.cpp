#include "vconsole.h"

#include <cstdio>

#include "io.h"
#include "wincon.h"

namespace {

HANDLE Input() {
    return ::GetStdHandle(STD_INPUT_HANDLE);
}

HANDLE Output() {
    return ::GetStdHandle(STD_OUTPUT_HANDLE);
}

// All zeros when there is no console.
CONSOLE_SCREEN_BUFFER_INFO GetScreen() {
    CONSOLE_SCREEN_BUFFER_INFO screen = {};
    ::GetConsoleScreenBufferInfo(Output(), &screen);
    return screen;
}

CONSOLE_CURSOR_INFO GetCursor() {
    CONSOLE_CURSOR_INFO cursor = {};
    ::GetConsoleCursorInfo(Output(), &cursor);
    return cursor;
}

// The attributes of a character have four bits for its colour, and four for what is behind it.
constexpr int kBackShift = 4;
constexpr WORD kColorBits = 0xF;

VColor ColorFromBits(int bits) {
    const unsigned char full = bits & FOREGROUND_INTENSITY ? 255 : 128;
    auto component = [&](int bit) { return static_cast<unsigned char>(bits & bit ? full : 0); };
    return VColor(component(FOREGROUND_RED), component(FOREGROUND_GREEN),
                  component(FOREGROUND_BLUE));
}

// -1 for a colour that the console hasn't got.
int BitsFromColor(const VColor& color) {
    const struct {
        unsigned char value;
        int bit;
    } components[] = {
        {color.GetRed(), FOREGROUND_RED},
        {color.GetGreen(), FOREGROUND_GREEN},
        {color.GetBlue(), FOREGROUND_BLUE},
    };
    int bits = 0;
    for (auto [value, bit] : components) {
        if (value != 0 && value != 128 && value != 255)
            return -1;
        bits |= value ? bit : 0;
        bits |= value == 255 ? FOREGROUND_INTENSITY : 0;
    }
    return bits;
}

}  // namespace

VConsole::~VConsole() {
    RedirectSTDIO(false);
    Destroy();
}

bool VConsole::Create() {
    ::AllocConsole();
    const WORD attributes = GetScreen().wAttributes;
    fForeColor = ColorFromBits(attributes & kColorBits);
    fBackColor = ColorFromBits(attributes >> kBackShift & kColorBits);
    return true;
}

bool VConsole::Destroy() {
    return ::FreeConsole();
}

bool VConsole::Read(VString& text) {
    constexpr DWORD kMost = 512;
    char buffer[kMost + 1];
    DWORD size = 0;
    text = "";
    if (!::ReadConsole(Input(), buffer, kMost, &size, nullptr))
        return false;
    buffer[size] = '\0';
    return text.CreateAnsi(buffer);
}

bool VConsole::Write(const VString& text) {
    DWORD written;
    return !text.GetNull() &&
           ::WriteConsole(Output(), text.GetAnsiText(), text.GetAnsiSize(), &written, nullptr);
}

bool VConsole::Flush() {
    return ::FlushConsoleInputBuffer(Input());
}

bool VConsole::Clear() {
    const CONSOLE_SCREEN_BUFFER_INFO screen = GetScreen();
    const DWORD cells = screen.dwSize.X * screen.dwSize.Y;
    DWORD filled;
    return ::FillConsoleOutputCharacter(Output(), ' ', cells, {0, 0}, &filled) &&
           ::FillConsoleOutputAttribute(Output(), screen.wAttributes, cells, {0, 0}, &filled);
}

VPoint VConsole::GetCursorPosition() const {
    CONSOLE_SCREEN_BUFFER_INFO screen;
    if (!::GetConsoleScreenBufferInfo(Output(), &screen))
        return VPoint(-1, -1);
    return VPoint(screen.dwCursorPosition.X, screen.dwCursorPosition.Y);
}

bool VConsole::SetCursorPosition(const VPoint& position) {
    return ::SetConsoleCursorPosition(
        Output(), {static_cast<SHORT>(position.x), static_cast<SHORT>(position.y)});
}

bool VConsole::GetCursorVisible() const {
    return GetCursor().bVisible;
}

bool VConsole::SetCursorVisible(bool visible) {
    CONSOLE_CURSOR_INFO cursor = GetCursor();
    cursor.bVisible = visible;
    return ::SetConsoleCursorInfo(Output(), &cursor);
}

unsigned short VConsole::GetCursorSize() const {
    return static_cast<unsigned short>(GetCursor().dwSize);
}

bool VConsole::SetCursorSize(unsigned short size) {
    CONSOLE_CURSOR_INFO cursor = GetCursor();
    cursor.dwSize = size;
    return ::SetConsoleCursorInfo(Output(), &cursor);
}

unsigned short VConsole::GetColumnCount() const {
    return GetScreen().dwSize.X;
}

unsigned short VConsole::GetRowCount() const {
    return GetScreen().dwSize.Y;
}

// The window must always fit into the buffer, so the one that is in the way moves first.
static bool Resize(COORD size, const SMALL_RECT& window, bool shrinks) {
    if (shrinks)
        return ::SetConsoleWindowInfo(Output(), TRUE, &window) &&
               ::SetConsoleScreenBufferSize(Output(), size);
    return ::SetConsoleScreenBufferSize(Output(), size) &&
           ::SetConsoleWindowInfo(Output(), TRUE, &window);
}

bool VConsole::SetColumnCount(unsigned short columns) {
    CONSOLE_SCREEN_BUFFER_INFO screen = GetScreen();
    const bool shrinks = columns <= screen.dwSize.X;
    screen.dwSize.X = static_cast<SHORT>(columns);
    screen.srWindow.Right = static_cast<SHORT>(columns - 1);
    return Resize(screen.dwSize, screen.srWindow, shrinks);
}

bool VConsole::SetRowCount(unsigned short rows) {
    CONSOLE_SCREEN_BUFFER_INFO screen = GetScreen();
    const bool shrinks = rows <= screen.dwSize.Y;
    screen.dwSize.Y = static_cast<SHORT>(rows);
    screen.srWindow.Bottom = static_cast<SHORT>(rows - 1);
    return Resize(screen.dwSize, screen.srWindow, shrinks);
}

unsigned short VConsole::GetMaximumColumns() const {
    return ::GetLargestConsoleWindowSize(Output()).X;
}

unsigned short VConsole::GetMaximumRows() const {
    return ::GetLargestConsoleWindowSize(Output()).Y;
}

// Changes the colour bits of what will be written, those of a character or those behind it.
static bool SetColorBits(int bits, int shift) {
    CONSOLE_SCREEN_BUFFER_INFO screen;
    if (!::GetConsoleScreenBufferInfo(Output(), &screen))
        return false;
    const int others = screen.wAttributes & ~(kColorBits << shift);
    return ::SetConsoleTextAttribute(Output(), static_cast<WORD>(others | bits << shift));
}

bool VConsole::SetForeColor(const VColor& color) {
    const int bits = BitsFromColor(color);
    if (bits < 0)
        return false;
    fForeColor = color;
    return SetColorBits(bits, 0);
}

bool VConsole::SetBackColor(const VColor& color) {
    const int bits = BitsFromColor(color);
    if (bits < 0)
        return false;
    fBackColor = color;
    return SetColorBits(bits, kBackShift);
}

VString VConsole::GetText() const {
    char title[256] = "";
    ::GetConsoleTitle(title, sizeof title);
    return title;
}

bool VConsole::SetText(const VString& title) {
    ::SetConsoleTitle(title.GetAnsiText());
    return true;
}

unsigned int VConsole::GetCodePage() const {
    return ::GetConsoleCP();
}

bool VConsole::SetCodePage(unsigned int codePage) {
    return ::SetConsoleCP(codePage);
}

static bool HasMode(DWORD flag) {
    DWORD mode = 0;
    return ::GetConsoleMode(Input(), &mode) && mode & flag;
}

static bool SetMode(DWORD flag, bool on) {
    DWORD mode;
    return ::GetConsoleMode(Input(), &mode) &&
           ::SetConsoleMode(Input(), on ? mode | flag : mode & ~flag);
}

bool VConsole::GetLineInput() const {
    return HasMode(ENABLE_LINE_INPUT);
}

bool VConsole::SetLineInput(bool on) {
    return SetMode(ENABLE_LINE_INPUT, on);
}

bool VConsole::GetEchoInput() const {
    return HasMode(ENABLE_ECHO_INPUT);
}

bool VConsole::SetEchoInput(bool on) {
    return SetMode(ENABLE_ECHO_INPUT, on);
}

static void UseFile(int stream, int file) {
    if (file < 0)
        return;
    ::_dup2(file, stream);
    ::_close(file);
}

bool VConsole::RedirectSTDIO(bool attach) {
    if (attach == fRedirected)
        return true;
    fRedirected = attach;
    std::fflush(nullptr);
    for (int stream = 0; stream < 3; ++stream) {
        if (attach) {
            fSavedStreams[stream] = ::_dup(stream);
            UseFile(stream,
                    stream == 0 ? ::_open("CONIN$", _O_RDONLY) : ::_open("CONOUT$", _O_WRONLY));
        } else {
            UseFile(stream, fSavedStreams[stream]);
        }
    }
    std::clearerr(stdin);
    return true;
}
