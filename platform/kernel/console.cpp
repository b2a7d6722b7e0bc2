#include "kernel/console.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <mutex>
#include <string>
#include <string_view>
#include <sys/mman.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>
#include <utility>
#include <vector>

#include "kernel/handles.h"
#include "kernel/text.h"
#include "testing.h"
#include "wincon.h"
#include "winnls.h"

using namespace platform;

namespace {

constexpr WORD kGreyOnBlack = FOREGROUND_RED | FOREGROUND_GREEN | FOREGROUND_BLUE;
constexpr COORD kLargestWindow = {200, 100};
constexpr int kTabWidth = 8;

struct Cell {
    std::string character = " ";
    WORD attributes = kGreyOnBlack;
};

// The cells of a console and the place in them where text is written.
class Grid {
public:
    COORD GetSize() const { return fSize; }
    void SetSize(COORD size) {
        std::vector<Cell> cells(size.X * size.Y);
        for (int row = 0; row < std::min(size.Y, fSize.Y); ++row)
            std::copy_n(&At(0, row), std::min(size.X, fSize.X), &cells[row * size.X]);
        fCells = std::move(cells);
        fSize = size;
        cursor.X = std::min<SHORT>(cursor.X, size.X - 1);
        cursor.Y = std::min<SHORT>(cursor.Y, size.Y - 1);
    }

    Cell& At(int column, int row) { return fCells[row * fSize.X + column]; }
    bool Has(COORD place) const {
        return place.X >= 0 && place.Y >= 0 && place.X < fSize.X && place.Y < fSize.Y;
    }

    // Characters may come in pieces.
    void Write(std::string_view text) {
        for (char byte : text)
            if (const std::string character = fWritten.Add(byte); !character.empty())
                Put(character);
    }

    // Changes cells from a place on, as far as there are any, and returns their number.
    DWORD Fill(COORD place, DWORD count, const auto& change) {
        auto first = fCells.begin() + place.Y * fSize.X + place.X;
        auto last = first + std::min<size_t>(count, fCells.end() - first);
        std::for_each(first, last, change);
        return last - first;
    }

    COORD cursor = {0, 0};
    WORD attributes = kGreyOnBlack;

private:
    void Put(const std::string& character) {
        switch (character[0]) {
        case '\r': cursor.X = 0; return;
        case '\n': StartLine(); return;
        case '\b': cursor.X = std::max(cursor.X - 1, 0); return;
        case '\t':
            do
                Put(" ");
            while (cursor.X % kTabWidth);
            return;
        case '\a': return;
        }
        At(cursor.X, cursor.Y) = {character, attributes};
        if (++cursor.X == fSize.X)
            StartLine();
    }

    void StartLine() {
        cursor.X = 0;
        if (++cursor.Y < fSize.Y)
            return;
        --cursor.Y;
        std::rotate(fCells.begin(), fCells.begin() + fSize.X, fCells.end());
        std::fill_n(&At(0, cursor.Y), fSize.X, Cell{" ", attributes});
    }

    CharacterBytes fWritten;
    COORD fSize = {80, 25};
    std::vector<Cell> fCells = std::vector<Cell>(fSize.X * fSize.Y);
};

// Escape sequences for the terminal, which counts rows and columns from 1.
std::string CursorSequence(int column, int row) {
    return "\033[" + std::to_string(row + 1) + ';' + std::to_string(column + 1) + 'H';
}

std::string ColorSequence(WORD attributes) {
    if (attributes == kGreyOnBlack)
        return "\033[0m";
    auto digit = [](int color) { return (color & 1) << 2 | (color & 2) | (color & 4) >> 2; };
    int foreground = (attributes & FOREGROUND_INTENSITY ? 90 : 30) + digit(attributes);
    int background = (attributes & BACKGROUND_INTENSITY ? 100 : 40) + digit(attributes >> 4);
    return "\033[" + std::to_string(foreground) + ';' + std::to_string(background) + 'm';
}

// Where a console's text comes from and goes to in tests.
int MakeMemoryFile() {
    return memfd_create("console", MFD_CLOEXEC);
}

// Guarded by its lock, like the console itself.
struct State {
    std::mutex mutex;
    HANDLE console = nullptr;
    const int typed = MakeMemoryFile();
    bool terminalAllowed = true;
};

State& GetState() {
    static State& state = *new State;
    return state;
}

class Console final : public Object {
public:
    static constexpr Kind kKind = Kind::Console;

    explicit Console(const State& state)
        : Object(kKind), isInMemory(!state.terminalAllowed),
          input(Duplicate(isInMemory ? state.typed : STDIN_FILENO)),
          output(isInMemory ? MakeMemoryFile() : Duplicate(STDOUT_FILENO)),
          isInputShown(isInMemory || isatty(input)), fIsTerminal(isatty(output)) {}
    ~Console() override {
        close(input);
        close(output);
    }

    // Writes a text to the terminal, or wherever the program's output goes. False when it can't.
    bool Show(std::string_view text) {
        while (!isInMemory && !text.empty()) {
            ssize_t count = write(output, text.data(), text.size());
            if (count < 0 && errno == EINTR)
                continue;
            if (count <= 0)
                return Fail(ErrorFromErrno(errno));
            text.remove_prefix(count);
        }
        return true;
    }

    // Escape sequences are for terminals alone.
    void Steer(std::string_view sequence) {
        if (fIsTerminal)
            Show(sequence);
    }

    // Shows all cells anew and leaves the cursor where it is.
    void ShowGrid() {
        std::string sequence = "\0337\033[0m";
        WORD attributes = kGreyOnBlack;
        for (int row = 0; row < grid.GetSize().Y; ++row) {
            sequence += CursorSequence(0, row);
            for (int column = 0; column < grid.GetSize().X; ++column) {
                const Cell& cell = grid.At(column, row);
                if (cell.attributes != attributes)
                    sequence += ColorSequence(attributes = cell.attributes);
                sequence += cell.character;
            }
        }
        Steer(Utf8FromAnsi(sequence + "\0338"));
    }

    // Takes in what was written to the output as a file.
    void CatchUp() {
        char text[1000];
        while (isInMemory) {
            ssize_t count = pread(output, text, sizeof text, fSeen);
            if (count <= 0)
                return;
            fSeen += count;
            grid.Write({text, static_cast<size_t>(count)});
        }
    }

    const bool isInMemory;
    const int input;
    const int output;
    const bool isInputShown;  // where it is typed
    Grid grid;
    SMALL_RECT window = {0, 0, 79, 24};
    CONSOLE_CURSOR_INFO cursor = {25, TRUE};
    DWORD mode = ENABLE_PROCESSED_INPUT | ENABLE_LINE_INPUT | ENABLE_ECHO_INPUT;
    std::string title;

private:
    static int Duplicate(int file) { return fcntl(file, F_DUPFD_CLOEXEC, 0); }

    const bool fIsTerminal;
    off_t fSeen = 0;
};

// The console behind a handle, null with an error when there is none, and the lock with it.
class Access {
public:
    explicit Access(HANDLE handle)
        : fLock(GetState().mutex), fConsole(FromHandle<Console>(handle)) {
        if (fConsole)
            fConsole->CatchUp();
    }
    explicit operator bool() const { return static_cast<bool>(fConsole); }
    Console* operator->() const { return fConsole.Get(); }

private:
    std::lock_guard<std::mutex> fLock;
    Ref<Console> fConsole;
};

// Lets a terminal take lines or single characters, and show them or not, for as long as it exists.
class InputMode {
public:
    InputMode(int terminal, DWORD mode) : fTerminal(terminal) {
        fIsTerminal = tcgetattr(terminal, &fSaved) == 0;
        termios wanted = fSaved;
        wanted.c_lflag &= ~(ICANON | ECHO);
        wanted.c_lflag |= mode & ENABLE_LINE_INPUT ? ICANON : 0;
        wanted.c_lflag |= mode & ENABLE_ECHO_INPUT ? ECHO : 0;
        if (fIsTerminal)
            tcsetattr(terminal, TCSANOW, &wanted);
    }
    InputMode(const InputMode&) = delete;
    ~InputMode() {
        if (fIsTerminal)
            tcsetattr(fTerminal, TCSANOW, &fSaved);
    }

private:
    const int fTerminal;
    bool fIsTerminal;
    termios fSaved = {};
};

// Both return an empty text at the end of the input.
std::string ReadLine(int input, size_t size) {
    std::string line;
    for (char c; line.size() + 2 <= size && read(input, &c, 1) == 1;) {
        if (c == '\n')
            return line + "\r\n";
        line += c;
    }
    return line;
}

std::string ReadTyped(int input, size_t size) {
    std::string text(size, '\0');
    text.resize(std::max<ssize_t>(read(input, text.data(), size), 0));
    return text;
}

BOOL Give(DWORD count, DWORD* place) {
    if (place)
        *place = count;
    return TRUE;
}

}  // namespace

int platform::OpenConsole(bool input) {
    Access console(GetStdHandle(STD_OUTPUT_HANDLE));
    return console ? dup(input ? console->input : console->output) : -1;
}

void testing_platform::TypeOnConsole(const std::string& text) {
    State& state = GetState();
    std::lock_guard lock(state.mutex);
    state.terminalAllowed = false;
    const std::string utf8 = Utf8FromAnsi(text);
    struct stat status;
    if (fstat(state.typed, &status) != 0 ||
        pwrite(state.typed, utf8.data(), utf8.size(), status.st_size) < 0)
        std::abort();
}

std::string testing_platform::GetConsoleText() {
    std::string text;
    Access console(GetStdHandle(STD_OUTPUT_HANDLE));
    for (int row = 0; console && row < console->grid.GetSize().Y; ++row) {
        for (int column = 0; column < console->grid.GetSize().X; ++column)
            text += console->grid.At(column, row).character;
        text.erase(text.find_last_not_of(' ') + 1);
        text += '\n';
    }
    text.erase(text.find_last_not_of('\n') + 1);
    return text.empty() ? text : text + '\n';
}

WORD testing_platform::GetConsoleAttributes(int column, int row) {
    Access console(GetStdHandle(STD_OUTPUT_HANDLE));
    return console ? console->grid.At(column, row).attributes : 0;
}

BOOL AllocConsole() {
    State& state = GetState();
    std::lock_guard lock(state.mutex);
    if (state.console)
        return Fail(ERROR_ACCESS_DENIED);
    state.console = MakeHandle(new Console(state));
    return state.console != nullptr;
}

BOOL FreeConsole() {
    Access console(GetStdHandle(STD_OUTPUT_HANDLE));
    if (!console)
        return FALSE;
    console->Steer(ColorSequence(kGreyOnBlack));
    TakeHandle(std::exchange(GetState().console, nullptr));
    return TRUE;
}

HANDLE GetStdHandle(DWORD) {
    State& state = GetState();
    std::lock_guard lock(state.mutex);
    return state.console;
}

BOOL ReadConsole(HANDLE handle, void* buffer, DWORD size, DWORD* bytesRead, void*) {
    Give(0, bytesRead);
    const Ref<Console> console = FromHandle<Console>(handle);
    if (!console)
        return FALSE;
    DWORD mode = 0;
    GetConsoleMode(handle, &mode);
    std::string text;
    {
        InputMode terminal(console->input, mode);
        text = mode & ENABLE_LINE_INPUT ? ReadLine(console->input, size)
                                        : ReadTyped(console->input, size);
    }
    if (text.empty() && size)
        return Fail(ERROR_HANDLE_EOF);
    text = AnsiFromUtf8(text);
    if (Access shown(handle); shown && shown->isInputShown && mode & ENABLE_ECHO_INPUT)
        shown->grid.Write(text);
    return Give(text.copy(static_cast<char*>(buffer), size), bytesRead);
}

BOOL FlushConsoleInputBuffer(HANDLE handle) {
    Access console(handle);
    if (!console)
        return FALSE;
    // What comes from a file or another program isn't typed too early, but meant to be read.
    if (console->isInMemory)
        lseek(console->input, 0, SEEK_END);
    else
        tcflush(console->input, TCIFLUSH);
    return TRUE;
}

BOOL WriteConsole(HANDLE handle, const void* text, DWORD size, DWORD* written, void*) {
    Give(0, written);
    Access console(handle);
    if (!console)
        return FALSE;
    std::string_view bytes(static_cast<const char*>(text), size);
    console->grid.Write(bytes);
    return console->Show(Utf8FromAnsi(bytes)) && Give(size, written);
}

static BOOL Fill(HANDLE handle, DWORD count, COORD place, DWORD* written, const auto& change) {
    Give(0, written);
    Access console(handle);
    if (!console)
        return FALSE;
    if (!console->grid.Has(place))
        return Fail(ERROR_INVALID_PARAMETER);
    count = console->grid.Fill(place, count, change);
    console->ShowGrid();
    return Give(count, written);
}

BOOL FillConsoleOutputCharacter(HANDLE console, char character, DWORD count, COORD place,
                                DWORD* written) {
    return Fill(console, count, place, written, [&](Cell& cell) { cell.character = character; });
}

BOOL FillConsoleOutputAttribute(HANDLE console, WORD attributes, DWORD count, COORD place,
                                DWORD* written) {
    return Fill(console, count, place, written, [&](Cell& cell) { cell.attributes = attributes; });
}

BOOL GetConsoleScreenBufferInfo(HANDLE handle, CONSOLE_SCREEN_BUFFER_INFO* info) {
    Access console(handle);
    if (!console)
        return FALSE;
    const COORD size = console->grid.GetSize();
    *info = {.dwSize = size,
             .dwCursorPosition = console->grid.cursor,
             .wAttributes = console->grid.attributes,
             .srWindow = console->window,
             .dwMaximumWindowSize = {std::min(size.X, kLargestWindow.X),
                                     std::min(size.Y, kLargestWindow.Y)}};
    return TRUE;
}

BOOL SetConsoleCursorPosition(HANDLE handle, COORD place) {
    Access console(handle);
    if (!console)
        return FALSE;
    if (!console->grid.Has(place))
        return Fail(ERROR_INVALID_PARAMETER);
    console->grid.cursor = place;
    console->Steer(CursorSequence(place.X, place.Y));
    return TRUE;
}

BOOL SetConsoleTextAttribute(HANDLE handle, WORD attributes) {
    Access console(handle);
    if (!console)
        return FALSE;
    console->grid.attributes = attributes;
    console->Steer(ColorSequence(attributes));
    return TRUE;
}

BOOL GetConsoleCursorInfo(HANDLE handle, CONSOLE_CURSOR_INFO* info) {
    Access console(handle);
    if (!console)
        return FALSE;
    *info = console->cursor;
    return TRUE;
}

BOOL SetConsoleCursorInfo(HANDLE handle, const CONSOLE_CURSOR_INFO* info) {
    Access console(handle);
    if (!console)
        return FALSE;
    if (info->dwSize < 1 || info->dwSize > 100)
        return Fail(ERROR_INVALID_PARAMETER);
    console->cursor = *info;
    return TRUE;
}

BOOL SetConsoleScreenBufferSize(HANDLE handle, COORD size) {
    Access console(handle);
    if (!console)
        return FALSE;
    if (size.X <= console->window.Right || size.Y <= console->window.Bottom)
        return Fail(ERROR_INVALID_PARAMETER);
    console->grid.SetSize(size);
    return TRUE;
}

BOOL SetConsoleWindowInfo(HANDLE handle, BOOL absolute, const SMALL_RECT* window) {
    Access console(handle);
    if (!console)
        return FALSE;
    SMALL_RECT wanted = *window;
    if (!absolute) {
        wanted.Left += console->window.Left;
        wanted.Top += console->window.Top;
        wanted.Right += console->window.Right;
        wanted.Bottom += console->window.Bottom;
    }
    const bool fits = console->grid.Has({wanted.Left, wanted.Top}) &&
                      console->grid.Has({wanted.Right, wanted.Bottom}) &&
                      wanted.Left <= wanted.Right && wanted.Top <= wanted.Bottom &&
                      wanted.Right - wanted.Left < kLargestWindow.X &&
                      wanted.Bottom - wanted.Top < kLargestWindow.Y;
    if (!fits)
        return Fail(ERROR_INVALID_PARAMETER);
    console->window = wanted;
    return TRUE;
}

COORD GetLargestConsoleWindowSize(HANDLE handle) {
    return Access(handle) ? kLargestWindow : COORD{0, 0};
}

BOOL GetConsoleMode(HANDLE handle, DWORD* mode) {
    Access console(handle);
    if (!console)
        return FALSE;
    *mode = console->mode;
    return TRUE;
}

BOOL SetConsoleMode(HANDLE handle, DWORD mode) {
    Access console(handle);
    if (!console)
        return FALSE;
    console->mode = mode;
    return TRUE;
}

DWORD GetConsoleTitle(char* title, DWORD size) {
    Access console(GetStdHandle(STD_OUTPUT_HANDLE));
    return console ? static_cast<DWORD>(CopyWhatFits(console->title, title, size)) : 0;
}

BOOL SetConsoleTitle(const char* title) {
    Access console(GetStdHandle(STD_OUTPUT_HANDLE));
    if (!console)
        return FALSE;
    console->title = title;
    return TRUE;
}

UINT GetConsoleCP() {
    return Access(GetStdHandle(STD_INPUT_HANDLE)) ? GetACP() : 0;
}

BOOL SetConsoleCP(UINT codePage) {
    if (!GetConsoleCP())
        return FALSE;
    return codePage == GetACP() ? TRUE : Fail(ERROR_INVALID_PARAMETER);
}
