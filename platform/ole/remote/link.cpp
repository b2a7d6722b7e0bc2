#include "ole/remote/link.h"

#include <cerrno>
#include <cstring>
#include <sys/socket.h>
#include <unistd.h>

#include "kernel/helperthreads.h"
#include "ole/classes.h"
#include "ole/remote/apartment.h"
#include "ole/remote/parcel.h"
#include "ole/remote/remote.h"
#include "oledlg.h"
#include "user/messages/queue.h"

namespace platform {

namespace {

constexpr DWORD kLongestMessage = 1 << 30;

// How long input that waits is left alone before the message filter hears of it again.
constexpr DWORD kBetweenQuestions = 250;

// The links that are shared, by their process.
struct Links {
    std::mutex mutex;
    std::unordered_map<DWORD, Ref<Link>> shared;
};
Links& GetLinks() {
    static Links& links = *new Links;
    return links;
}

HTASK TaskOf(DWORD process) {
    return reinterpret_cast<HTASK>(uintptr_t{process});
}

// How much the socket has taken; less than all for one that has ended, or has no room and isn't to
// be waited for.
size_t Write(int socket, const std::string& bytes, bool wait) {
    size_t done = 0;
    while (done < bytes.size()) {
        const ssize_t written = send(socket, bytes.data() + done, bytes.size() - done,
                                     MSG_NOSIGNAL | (wait ? 0 : MSG_DONTWAIT));
        if (written < 0 && errno != EINTR)
            break;
        done += std::max<ssize_t>(written, 0);
    }
    return done;
}

// Most messages come in one piece, although their length stands in them.
class SocketReader {
public:
    explicit SocketReader(int socket) : fSocket(socket) {}

    // False at the end.
    bool Read(void* target, size_t size) {
        for (auto* place = static_cast<char*>(target); size;) {
            if (fPlace == fEnd && !Fill())
                return false;
            const size_t part = std::min(size, fEnd - fPlace);
            std::memcpy(place, fBuffer + fPlace, part);
            place += part;
            size -= part;
            fPlace += part;
        }
        return true;
    }

private:
    bool Fill() {
        ssize_t got;
        do
            got = recv(fSocket, fBuffer, sizeof fBuffer, 0);
        while (got < 0 && errno == EINTR);
        fPlace = 0;
        fEnd = std::max<ssize_t>(got, 0);
        return fEnd;
    }

    const int fSocket;
    size_t fPlace = 0;
    size_t fEnd = 0;
    char fBuffer[0x4000];
};

}  // namespace

// --- Local objects ---

LocalObject::LocalObject(DWORD id, IUnknown* identity)
    : Object(Kind::Queue), id(id), queue(&CurrentQueue()),
      interfaces(std::make_shared<LocalInterfaces>(identity)), fThread(std::this_thread::get_id()) {
}

LocalObject::~LocalObject() {
    if (fThread == std::this_thread::get_id())
        return;
    // The function itself may end on any thread.
    const auto last = std::make_shared<std::shared_ptr<LocalInterfaces>>(std::move(interfaces));
    queue->Call([last] { last->reset(); });
}

// --- Waiting ---

Awaited::Awaited() : Waitable(Kind::SentMessage) {}

Awaited::~Awaited() = default;

void Awaited::Give(Message&& come) {
    Ref<Queue> questioned;
    {
        std::lock_guard lock(waitLock);
        if (fHasCome)
            return;
        message = std::move(come);
        fHasCome = true;
        Admit();
        questioned = fQuestioned;
    }
    if (questioned)
        questioned->Call([self = Ref(this)] { self->SetDialog(self->fDialog); });
}

bool Awaited::HasCome() {
    std::lock_guard lock(waitLock);
    return fHasCome;
}

DWORD Awaited::AskFilter(IMessageFilter& filter, DWORD process, DWORD start) {
    Ref queue(&CurrentQueue());
    const auto swapQueue = [&] {
        std::lock_guard lock(waitLock);
        std::swap(fQuestioned, queue);
    };
    swapQueue();
    Awaited* const outer = std::exchange(CurrentApartment().questioned, this);
    const DWORD answer =
        filter.MessagePending(TaskOf(process), GetTickCount() - start, PENDINGTYPE_TOPLEVEL);
    CurrentApartment().questioned = outer;
    swapQueue();
    return answer;
}

void Awaited::SetDialog(HWND dialog) {
    fDialog = dialog;
    if (dialog && HasCome())
        EndDialog(dialog, OLEUI_BZ_CALLUNBLOCKED);
}

// Serves what others send, and paints the thread's windows, as long as the wait goes on. False when
// the program is to end, and nothing more is painted.
static bool ServeAndPaint(Awaited& awaited, Queue& queue) {
    // Painting may make calls as well, which would paint again within that, without end.
    bool& isPainting = CurrentApartment().isPainting;
    const bool wasPainting = isPainting;
    const MessageFilter paint = {nullptr, WM_PAINT, wasPainting ? 0 : WM_PAINT};
    MSG message;
    while (!awaited.HasCome() && queue.Fetch(paint, true, message)) {
        if (message.message == WM_QUIT) {
            // The message stays for the loops around, and hides what is still to be painted.
            queue.Quit(static_cast<int>(message.wParam));
            return false;
        }
        isPainting = true;
        DispatchMessage(&message);
        isPainting = wasPainting;
    }
    return true;
}

WaitResult WaitForProgram(Awaited& awaited, DWORD process, Clock::time_point deadline) {
    Queue& queue = CurrentQueue();
    Waitable* const objects[] = {&awaited};
    const DWORD start = GetTickCount();
    const Held<IMessageFilter> filter = CurrentApartment().filter;
    Clock::time_point nextQuestion = Clock::time_point::min();
    bool canPaint = !CurrentApartment().isPainting;
    for (;;) {
        const bool mayAsk = filter && Clock::now() >= nextQuestion;
        const DWORD news = queue.Wait(
            objects, QS_SENDMESSAGE | (canPaint ? QS_PAINT : 0) | (mayAsk ? QS_INPUT : 0),
            filter && !mayAsk ? std::min(deadline, nextQuestion) : deadline);
        if (news == WAIT_OBJECT_0)
            return WaitResult::Come;
        if (Clock::now() >= deadline)
            return WaitResult::TimedOut;
        canPaint = ServeAndPaint(awaited, queue) && canPaint;
        // Also without news: the input may have come before the filter lost its patience.
        if (!mayAsk && news != WAIT_TIMEOUT)
            continue;
        if (awaited.AskFilter(*filter.Get(), process, start) == PENDINGMSG_CANCELCALL)
            return WaitResult::Cancelled;
        nextQuestion = Deadline(kBetweenQuestions);
    }
}

// --- Links ---

Link::Link(int socket, DWORD process)
    : Object(Kind::Queue), fSocket(socket), fGreeting(new Awaited), fProcess(process) {}

Link::~Link() {
    close(fSocket);
}

Ref<Link> Link::Open(int socket, DWORD process, const CLSID* offered) {
    Ref<Link> link(new Link(socket, process));
    if (offered) {
        link->AwaitQuestion(*offered);
        link->Send({.kind = Message::Hello, .number = static_cast<DWORD>(getpid())});
    }
    const bool isRead = StartThread([link] {
        link->Read();
        link->End();
    });
    return isRead ? link : Ref<Link>();
}

void Link::AwaitQuestion(REFCLSID clsid) {
    const Ref<Queue> queue = FindThreadOfClass(clsid);
    if (!queue)
        return;
    queue->Call([self = Ref(this), clsid] {
        const Held<IClassFactory> factory = FindOwnClass(clsid);
        if (!factory)
            return;
        Ref<LocalObject> expected(new LocalObject(0, factory.Get()));  // ends without the lock
        std::lock_guard lock(self->fMutex);
        if (!self->fIsClosed)
            self->fExpected = std::move(expected);
    });
}

Ref<Link> Link::Share(DWORD process) {
    std::lock_guard lock(GetLinks().mutex);
    return IsClosed() ? Ref(this) : GetLinks().shared.try_emplace(process, this).first->second;
}

DWORD Link::AwaitGreeting(Clock::time_point deadline) {
    if (WaitForProgram(*fGreeting, 0, deadline) != WaitResult::Come)
        return 0;
    fProcess = fGreeting->message.header.number;
    return fProcess;
}

bool Link::IsClosed() {
    std::lock_guard lock(fMutex);
    return fIsClosed;
}

void Link::Close() {
    shutdown(fSocket, SHUT_RDWR);
}

bool Link::Send(const Message::Header& header, const Parcel* parcel) {
    static_assert(std::is_trivially_copyable_v<Message::Header>);
    if (parcel && parcel->body.size() > kLongestMessage)
        return false;
    std::string bytes(reinterpret_cast<const char*>(&header), sizeof header);
    if (parcel) {
        bytes.append(reinterpret_cast<const char*>(parcel->tickets.data()),
                     parcel->tickets.size() * sizeof(Parcel::Ticket));
        bytes += parcel->body;
    }
    auto* written = reinterpret_cast<Message::Header*>(bytes.data());
    written->size = bytes.size() - sizeof header;
    written->passengers = parcel ? parcel->tickets.size() : 0;

    // Sending never waits: the other program may stand still, or its reader wait for this one.
    std::lock_guard lock(fSending);
    const bool isWriting = !fUnsent.empty();
    bytes.erase(0, isWriting ? 0 : Write(fSocket, bytes, false));
    if (bytes.empty())
        return true;
    fUnsent.push_back(std::move(bytes));
    if (isWriting || StartThread([self = Ref(this)] { self->SendRest(); }))
        return true;
    Close();  // after half a message nothing else can follow
    return false;
}

void Link::SendRest() {
    std::unique_lock lock(fSending);
    while (!fUnsent.empty()) {
        const std::string& next = fUnsent.front();  // which stays in its place
        lock.unlock();
        const bool isWritten = Write(fSocket, next, true) == next.size();
        lock.lock();
        if (!isWritten)
            return Close();
        fUnsent.pop_front();
    }
}

HRESULT Link::Ask(DWORD object, WORD method, const Parcel& parcel, Message& answer) {
    const Ref<Awaited> awaited(new Awaited);
    Message::Header header = {.kind = Message::Call, .method = method, .object = object};
    {
        std::lock_guard lock(fMutex);
        if (fIsClosed)
            return RPC_E_DISCONNECTED;
        header.number = ++fLastNumber;
        fCalls[header.number] = awaited;
    }
    const auto giveUp = [&](HRESULT result) {
        std::lock_guard lock(fMutex);
        fCalls.erase(header.number);
        return result;
    };
    if (!Send(header, &parcel))
        return giveUp(parcel.body.size() > kLongestMessage ? E_OUTOFMEMORY : RPC_E_DISCONNECTED);
    const Link* outer = std::exchange(CurrentApartment().awaited, this);
    const WaitResult result = WaitForProgram(*awaited, fProcess, Clock::time_point::max());
    CurrentApartment().awaited = outer;
    if (result != WaitResult::Come)
        return giveUp(RPC_E_CALL_CANCELED);
    answer = std::move(awaited->message);
    return S_OK;
}

// Waits as long as the thread's message filter wants to before a refused call is made again. The
// call's failure when it doesn't.
static HRESULT AwaitRetry(DWORD process, DWORD start, Message::Outcome outcome) {
    const DWORD reason = outcome == Message::Rejected ? SERVERCALL_REJECTED : SERVERCALL_RETRYLATER;
    const Held<IMessageFilter> filter = CurrentApartment().filter;
    const DWORD pause =
        filter ? filter->RetryRejectedCall(TaskOf(process), GetTickCount() - start, reason)
               : UINT32_MAX;
    if (pause == UINT32_MAX)
        return RPC_E_CALL_REJECTED;
    const bool isCancelled =
        pause >= 100 &&
        WaitForProgram(*Ref(new Awaited), process, Deadline(pause)) == WaitResult::Cancelled;
    return isCancelled ? RPC_E_CALL_CANCELED : S_OK;
}

HRESULT Link::Call(DWORD object, WORD method, const Parcel& parcel, Message& answer) {
    const DWORD start = GetTickCount();
    for (;;) {
        if (const HRESULT result = Ask(object, method, parcel, answer); FAILED(result))
            return result;
        const Message::Outcome outcome = answer.header.outcome;
        if (outcome == Message::Done)
            return answer.header.result;
        if (outcome == Message::Disconnected)
            return RPC_E_DISCONNECTED;
        if (const HRESULT result = AwaitRetry(fProcess, start, outcome); FAILED(result))
            return result;
    }
}

// --- What comes ---

// Takes as much memory as has come, whatever the message's header promises.
template <class Container>
static bool ReadAll(SocketReader& reader, Container& target, size_t count) {
    constexpr size_t kFirst = 0x10000;
    for (size_t done = 0; done < count; done = target.size()) {
        target.resize(std::min(count, std::max(2 * done, kFirst)));
        if (!reader.Read(&target[done], (target.size() - done) * sizeof target[0]))
            return false;
    }
    return true;
}

void Link::Read() {
    SocketReader reader(fSocket);
    Message::Header header;
    while (reader.Read(&header, sizeof header)) {
        const size_t tickets = size_t{header.passengers} * sizeof(Parcel::Ticket);
        if (tickets > header.size || header.size - tickets > kLongestMessage)
            return;
        std::vector<Parcel::Ticket> list;
        Message message{.header = header, .passengers = {}, .body = {}};
        if (!ReadAll(reader, list, header.passengers) ||
            !ReadAll(reader, message.body, header.size - tickets))
            return;
        // Before the next message: that may tell that the other program has let an object go.
        for (const Parcel::Ticket& ticket : list)
            message.passengers.push_back(Unpack(ticket));
        Handle(std::move(message));
    }
}

void Link::Handle(Message&& message) {
    switch (message.header.kind) {
    case Message::Hello: fGreeting->Give(std::move(message)); break;
    case Message::Call: HandleCall(std::move(message)); break;
    case Message::Release: HandleRelease(message.header.object, message.header.number); break;
    case Message::Answer: {
        Ref<Awaited> awaited;
        {
            std::lock_guard lock(fMutex);
            const auto found = fCalls.find(message.header.number);
            if (found == fCalls.end())
                return;
            awaited = std::move(found->second);
            fCalls.erase(found);
        }
        awaited->Give(std::move(message));
        break;
    }
    }
}

// Whether the thread's message filter takes the call.
static Message::Outcome Admit(const Link& from, DWORD process, IUnknown* object, WORD method) {
    const Apartment& apartment = CurrentApartment();
    const Held<IMessageFilter> filter = apartment.filter;
    if (!filter)
        return Message::Done;
    INTERFACEINFO info = {object, IID_IUnknown, method};
    const DWORD type = !apartment.awaited           ? CALLTYPE_TOPLEVEL
                       : apartment.awaited == &from ? CALLTYPE_NESTED
                                                    : CALLTYPE_TOPLEVEL_CALLPENDING;
    switch (filter->HandleInComingCall(type, TaskOf(process), 0, &info)) {
    case SERVERCALL_ISHANDLED: return Message::Done;
    case SERVERCALL_RETRYLATER: return Message::RetryLater;
    default: return Message::Rejected;
    }
}

void Link::HandleCall(Message&& come) {
    const DWORD number = come.header.number;
    Ref<LocalObject> object;
    CLSID clsid = CLSID_NULL;
    if (!come.header.object) {
        clsid = Unpacker(come).Take<CLSID>();
    } else {
        std::lock_guard lock(fMutex);
        if (const auto found = fLocals.find(come.header.object); found != fLocals.end())
            object = found->second;
    }
    const Ref<Queue> queue = object ? object->queue : FindThreadOfClass(clsid);
    const auto message = std::make_shared<Message>(std::move(come));
    const auto lost = [self = Ref(this), number] { self->Answer(number, Message::Disconnected); };
    const auto serve = [self = Ref(this), number, object, clsid, message] {
        if (object)
            self->ServeCall(*object, *message);
        else
            self->ServeClass(clsid, number);
    };
    if (!queue || !queue->Call(serve, lost))
        lost();
}

void Link::ServeClass(REFCLSID clsid, DWORD number) {
    const Held<IClassFactory> factory = FindOwnClass(clsid);
    Parcel parcel(*this);
    PutObject(parcel, factory.Get());
    Answer(number, factory ? Message::Done : Message::Disconnected, S_OK, &parcel);
    Ref<LocalObject> expected;  // ends without the lock
    std::lock_guard lock(fMutex);
    expected = std::exchange(fExpected, {});
}

void Link::ServeCall(const LocalObject& object, const Message& message) {
    const DWORD number = message.header.number;
    const Message::Outcome outcome =
        Admit(*this, fProcess, object.interfaces->identity.Get(), message.header.method);
    if (outcome != Message::Done)
        return Answer(number, outcome);
    Parcel parcel(*this);
    const HRESULT result = CallLocal(*object.interfaces, message, parcel);
    Answer(number, Message::Done, result, &parcel);
}

void Link::Answer(DWORD number, Message::Outcome outcome, HRESULT result, const Parcel* parcel) {
    Message::Header header = {
        .kind = Message::Answer, .outcome = outcome, .number = number, .result = result};
    if (Send(header, parcel))
        return;
    header.result = E_OUTOFMEMORY;  // the answer may be too long
    Send(header);
}

void Link::End() {
    decltype(fCalls) calls;
    decltype(fLocals) locals;
    Ref<LocalObject> expected;
    {
        std::lock_guard lock(fMutex);
        fIsClosed = true;
        calls.swap(fCalls);
        locals.swap(fLocals);
        fLocalNumbers.clear();
        expected = std::exchange(fExpected, {});
    }
    {
        std::lock_guard lock(GetLinks().mutex);
        std::erase_if(GetLinks().shared,
                      [&](const auto& each) { return each.second == Ref(this); });
    }
    const Message lost = {
        .header = {.outcome = Message::Disconnected}, .passengers = {}, .body = {}};
    for (const auto& [number, awaited] : calls)
        awaited->Give(Message(lost));
    fGreeting->Give(Message(lost));
}

// --- Objects on their way ---

void Link::Pack(IUnknown* object, Parcel& parcel) {
    const Held<IUnknown> identity = Held<IUnknown>::From(object);
    Ref<LocalObject> made;
    for (;;) {
        {
            std::lock_guard lock(fMutex);
            if (const auto found = fRemoteNumbers.find(identity.Get());
                found != fRemoteNumbers.end()) {
                parcel.tickets.push_back({found->second, true, 0});
                return;
            }
            const auto found = fLocalNumbers.find(identity.Get());
            if (found == fLocalNumbers.end() && made && !fIsClosed) {
                fLocals[made->id] = made;
                fLocalNumbers[identity.Get()] = made->id;
            }
            if (found != fLocalNumbers.end() || made) {
                LocalObject& local = found != fLocalNumbers.end() ? *fLocals[found->second] : *made;
                ++local.given;
                parcel.tickets.push_back({local.id, false, local.interfaces->GetMask()});
                return;
            }
        }
        // Without the lock, since the object is asked for its interfaces.
        DWORD id;
        {
            std::lock_guard lock(fMutex);
            id = ++fLastNumber;
        }
        made = new LocalObject(id, identity.Get());
    }
}

Passenger Link::Unpack(const Parcel::Ticket& ticket) {
    std::lock_guard lock(fMutex);
    if (ticket.isReceivers) {
        const auto found = fLocals.find(ticket.object);
        return {found == fLocals.end() ? nullptr : found->second, {}};
    }
    RemoteObject*& remote = fRemotes[ticket.object];
    if (!remote) {
        remote = new RemoteObject(this, ticket.object, ticket.interfaces);
        fRemoteNumbers[remote->GetIdentity()] = ticket.object;
    }
    ++remote->received;
    return {{}, remote->GetIdentity()};
}

ULONG Link::ReleaseLast(RemoteObject& object) {
    {
        std::lock_guard lock(fMutex);
        if (const ULONG left = --object.references)
            return left;
        fRemotes.erase(object.number);
        fRemoteNumbers.erase(object.GetIdentity());
    }
    Send({.kind = Message::Release, .number = object.received, .object = object.number});
    delete &object;
    return 0;
}

void Link::HandleRelease(DWORD number, DWORD count) {
    Ref<LocalObject> last;  // ends without the lock
    std::lock_guard lock(fMutex);
    const auto found = fLocals.find(number);
    if (found == fLocals.end() || (found->second->given -= count))
        return;
    last = std::move(found->second);
    fLocals.erase(found);
    fLocalNumbers.erase(last->interfaces->identity.Get());
}

}  // namespace platform
