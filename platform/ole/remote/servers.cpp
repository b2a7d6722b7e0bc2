#include "ole/remote/servers.h"

#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "kernel/helperthreads.h"
#include "kernel/paths.h"
#include "kernel/processes.h"
#include "kernel/systemlock.h"
#include "kernel/text.h"
#include "ole/identifiers.h"
#include "ole/remote/parcel.h"
#include "ole/remote/remote.h"

namespace platform {

namespace {

// How long a program that was just started may take to register its classes.
constexpr DWORD kPatience = 30'000;

// So many programs can offer a class at once. The others that do so aren't found.
constexpr int kOffers = 8;

// The name that programs with the same registry look for; there is one for each place in the row of
// those that offer the class. Where the user's programs have a folder to meet, it is a file there.
// Elsewhere it is no file, and ends with the socket, but others can take it as well.
struct Address {
    explicit Address(REFCLSID clsid, int place = 0) {
        const std::string folder = MeetingFolder();
        const size_t settings = std::hash<std::string>()(SettingsFolder());
        std::string name = std::to_string(settings) + "-" + TextOfGuid(clsid) +
                           (place ? std::to_string(place) : "");
        // The system takes no longer paths for sockets.
        const bool isFile =
            !folder.empty() && folder.size() + 1 + name.size() < sizeof address.sun_path;
        name = isFile ? folder + "/" + name
                      : std::string(1, '\0') + "vantrel/" + std::to_string(getuid()) + "/" + name;
        name.copy(address.sun_path, sizeof address.sun_path - 1);
        length = offsetof(sockaddr_un, sun_path) + name.size() + isFile;
    }
    const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&address); }

    sockaddr_un address = {.sun_family = AF_UNIX, .sun_path = {}};
    socklen_t length;
};

// The process at the other end, when it is the user's; 0 otherwise.
DWORD GetPeer(int socket) {
    ucred peer = {};
    socklen_t size = sizeof peer;
    const bool isKnown = getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0;
    return isKnown && peer.uid == getuid() ? peer.pid : 0;
}

// -1 when nobody listens there, which isFree tells, or another user's program does.
int Connect(const Address& address, bool* isFree = nullptr) {
    // Without waiting for one that stands still.
    const int socket = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    const bool isConnected = connect(socket, address.Get(), address.length) == 0;
    if (isFree)
        *isFree = !isConnected && errno == ECONNREFUSED;
    if (isConnected && GetPeer(socket)) {
        fcntl(socket, F_SETFL, 0);
        return socket;
    }
    close(socket);
    return -1;
}

bool Bind(int socket, const Address& address) {
    return bind(socket, address.Get(), address.length) == 0 && listen(socket, SOMAXCONN) == 0;
}

// A socket that others can connect to; -1 when another program has the name.
int Listen(const Address& address) {
    const int socket = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    bool isListening = false;
    // The file of a program that has ended is still there, and only one may take it away.
    auto take = [&] {
        isListening = Bind(socket, address);
        if (isListening)
            return;
        bool isFree = false;
        if (const int other = Connect(address, &isFree); other >= 0) {
            close(other);
        } else if (isFree) {
            unlink(address.address.sun_path);
            isListening = Bind(socket, address);
        }
    };
    static std::mutex& mutex = *new std::mutex;
    std::lock_guard lock(mutex);
    SystemLock::CallWhenFree("sockets of classes", take);
    if (isListening)
        return socket;
    close(socket);
    return -1;
}

// To the first that offers the class.
int ConnectToAny(REFCLSID clsid) {
    int socket = -1;
    for (int place = 0; place < kOffers && socket < 0; ++place)
        socket = Connect(Address(clsid, place));
    return socket;
}

// The first free place for a class; -1 when one of the user's own programs is just being started
// for it. Other users may have taken places.
int ListenForServer(REFCLSID clsid) {
    int socket = -1;
    for (int place = 0; place < kOffers && socket < 0; ++place) {
        const Address address(clsid, place);
        socket = Listen(address);
        if (const int own = socket < 0 ? Connect(address) : -1; own >= 0) {
            close(own);
            break;
        }
    }
    return socket;
}

bool IsListening(int socket) {
    int answer = 0;
    socklen_t size = sizeof answer;
    return getsockopt(socket, SOL_SOCKET, SO_ACCEPTCONN, &answer, &size) == 0 && answer;
}

bool HasName(int socket, const Address& address) {
    sockaddr_un name = {};
    socklen_t length = sizeof name;
    return getsockname(socket, reinterpret_cast<sockaddr*>(&name), &length) == 0 &&
           length == address.length && std::memcmp(&name, &address.address, length) == 0;
}

// The socket on which clients wait already, when this program was started for the class. Where
// there was none in the beginning, or it has been taken, its number may be that of another offer.
int TakeGivenSocket(REFCLSID clsid) {
    static std::atomic<bool> isThere = IsListening(kGivenFile);
    bool isMeant = false;
    for (int place = 0; place < kOffers && isThere && !isMeant; ++place)
        isMeant = HasName(kGivenFile, Address(clsid, place));
    if (!isMeant || !isThere.exchange(false))
        return -1;
    const int socket = fcntl(kGivenFile, F_DUPFD_CLOEXEC, 0);
    close(kGivenFile);
    return socket;
}

void Accept(int listening, REFCLSID clsid) {
    for (;;) {
        const int socket = accept4(listening, nullptr, nullptr, SOCK_CLOEXEC);
        if (socket < 0 && (errno == EINTR || errno == ECONNABORTED))
            continue;
        if (socket < 0)
            break;
        const DWORD process = GetPeer(socket);
        if (process)
            Link::Open(socket, process, &clsid);
        else
            close(socket);
    }
    close(listening);
}

HRESULT StartServer(const std::string& command, int listening) {
    std::vector<std::string> words = SplitCommandLine(command);
    // Paths with blanks are often written without quotes.
    if (!std::filesystem::exists(HostPath(words.empty() ? "" : words[0])) &&
        std::filesystem::is_regular_file(HostPath(command)))
        words = {command};
    const std::string path = words.empty() ? "" : FindProgram(words[0]);
    if (path.empty() || !std::filesystem::exists(path))
        return CO_E_APPNOTFOUND;
    words.push_back("-Embedding");
    for (std::string& word : words)
        word = Utf8FromAnsi(word);
    if (StartProgram(path, std::move(words), "", {}, listening))
        return S_OK;
    return GetLastError() == ERROR_ACCESS_DENIED ? E_ACCESSDENIED : CO_E_ERRORINDLL;
}

// Asks the program behind a connection for a class. CO_E_APPDIDNTREG when it hasn't offered any,
// and RPC_E_DISCONNECTED when it is just going.
HRESULT AskForClass(int socket, REFCLSID clsid, Held<IClassFactory>& factory) {
    const Ref<Link> link = Link::Open(socket, 0);
    const DWORD process = link ? link->AwaitGreeting(Deadline(kPatience)) : 0;
    if (!process) {
        if (link)
            link->Close();
        return CO_E_APPDIDNTREG;
    }
    const Ref<Link> shared = link->Share(process);
    Parcel parcel(*shared);
    Put(parcel, clsid);
    Message answer;
    const HRESULT result = shared->Call(0, kGetClass, parcel, answer);
    // Not before, since it keeps the program until then.
    if (!(shared == link))
        link->Close();
    if (SUCCEEDED(result))
        factory = Held<IClassFactory>::From(Unpacker(answer).TakeObject().Get());
    return factory || FAILED(result) ? result : E_NOINTERFACE;
}

}  // namespace

// --- Offers ---

static int OpenOffer(REFCLSID clsid) {
    int socket = TakeGivenSocket(clsid);
    for (int place = 0; place < kOffers && socket < 0; ++place)
        socket = Listen(Address(clsid, place));
    return socket;
}

Offer::Offer(REFCLSID clsid) : fSocket(OpenOffer(clsid)) {
    if (fSocket >= 0 && !StartThread([socket = fSocket, clsid] { Accept(socket, clsid); }))
        close(fSocket);
}

Offer::~Offer() {
    if (fSocket >= 0)
        shutdown(fSocket, SHUT_RDWR);  // and the thread closes it
}

// --- Finding ---

HRESULT FindRemoteClass(REFCLSID clsid, const std::optional<std::string>& command,
                        Held<IClassFactory>& factory) {
    const Clock::time_point deadline = Deadline(kPatience);
    while (Clock::now() < deadline) {
        int socket = ConnectToAny(clsid);
        const int listening = socket < 0 && command ? ListenForServer(clsid) : -1;
        if (socket < 0 && !command)
            return REGDB_E_CLASSNOTREG;
        if (listening >= 0) {
            socket = ConnectToAny(clsid);
            const HRESULT result = StartServer(*command, listening);
            // From now on only the server has it, so that its end ends all that wait.
            close(listening);
            if (FAILED(result)) {
                close(socket);
                return result;
            }
        }
        if (socket >= 0) {
            const HRESULT result = AskForClass(socket, clsid, factory);
            const bool wasStarted = listening >= 0;
            if (result != RPC_E_DISCONNECTED && (result != CO_E_APPDIDNTREG || wasStarted))
                return result;
        }
        // A program is just leaving, or another client starts one.
        WaitForProgram(*Ref(new Awaited), 0, Deadline(10));
    }
    return CO_E_APPDIDNTREG;
}

}  // namespace platform
