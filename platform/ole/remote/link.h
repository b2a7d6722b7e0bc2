// Messages to and from one other program.
#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <unordered_map>
#include <vector>

#include "kernel/waits.h"
#include "oleobject.h"

namespace platform {

class Link;
class Queue;
class RemoteObject;
struct LocalInterfaces;

// An object of this program that the other one refers to. It is released on its own thread,
// whichever drops the last reference.
class LocalObject final : public Object {
public:
    // For an object of the calling thread.
    LocalObject(DWORD id, IUnknown* identity);
    ~LocalObject() override;

    const DWORD id;
    const Ref<Queue> queue;
    std::shared_ptr<LocalInterfaces> interfaces;
    DWORD given = 0;  // how often the other program got it; the link's lock guards it

private:
    const std::thread::id fThread;
};

// An object on its way, as its receiver sees it.
struct Passenger {
    Ref<LocalObject> own;   // it has come home
    Held<IUnknown> remote;  // the stand-in for one of the other program
};

struct Message {
    enum Kind : BYTE { Hello, Call, Answer, Release };
    enum Outcome : BYTE { Done, Disconnected, Rejected, RetryLater };

    struct Header {
        DWORD size = 0;  // of all that follows
        Kind kind = Call;
        Outcome outcome = Done;
        WORD method = 0;
        DWORD number = 0;  // of the call; a process in greetings
        DWORD object = 0;  // 0 for the program itself
        HRESULT result = S_OK;
        DWORD passengers = 0;
    };

    Header header;
    std::vector<Passenger> passengers;
    std::string body;
};

// What a message to the other program holds, and which objects go with it.
struct Parcel {
    explicit Parcel(Link& link) : link(link) {}

    struct Ticket {
        DWORD object;
        BYTE isReceivers;
        BYTE interfaces;
    };

    Link& link;
    std::string body;
    std::vector<Ticket> tickets;
};

// A thing to wait for: a message that comes once.
class Awaited final : public Waitable {
public:
    Awaited();
    ~Awaited() override;

    void Give(Message&& message);
    bool HasCome();
    bool Admits(const Thread&) override { return fHasCome; }

    // The thread's message filter may show a dialog about the wait, which ends with it.
    DWORD AskFilter(IMessageFilter& filter, DWORD process, DWORD start);
    void SetDialog(HWND dialog);

    Message message;  // after the wait

private:
    bool fHasCome = false;  // under waitLock, as is the next
    Ref<Queue> fQuestioned;
    HWND fDialog = nullptr;  // the thread's
};

enum class WaitResult { Come, TimedOut, Cancelled };

// Waits for another program. Meanwhile the thread's windows are painted, and calls from other
// programs and threads are served; input stays in the queue, and the thread's message filter hears
// of it.
WaitResult WaitForProgram(Awaited& awaited, DWORD process, Clock::time_point deadline);

class Link final : public Object {
public:
    // Takes the socket over. A server greets its client, and keeps running until that has asked for
    // the class that it has come for, or has gone.
    static Ref<Link> Open(int socket, DWORD process, const CLSID* offered = nullptr);

    // The process at the other end, once its greeting has come; 0 when there is none in time.
    DWORD AwaitGreeting(Clock::time_point deadline);

    // The link to that process which all of this program's threads use: the first one.
    Ref<Link> Share(DWORD process);

    // Calls a method and waits for the answer. RPC_E_DISCONNECTED when the other program or the
    // object's thread has gone.
    HRESULT Call(DWORD object, WORD method, const Parcel& parcel, Message& answer);

    bool IsClosed();
    void Close();

    // Enters an object into a parcel for the other program.
    void Pack(IUnknown* object, Parcel& parcel);

    // The stand-in's last reference may have gone; the number of those that are left.
    ULONG ReleaseLast(RemoteObject& object);

private:
    Link(int socket, DWORD process);
    ~Link() override;

    // One try of a call. S_OK when there is an answer, whatever that says.
    HRESULT Ask(DWORD object, WORD method, const Parcel& parcel, Message& answer);

    void AwaitQuestion(REFCLSID clsid);
    void Read();
    void Handle(Message&& message);
    void HandleCall(Message&& message);
    void ServeClass(REFCLSID clsid, DWORD number);
    void ServeCall(const LocalObject& object, const Message& message);
    void HandleRelease(DWORD object, DWORD count);
    Passenger Unpack(const Parcel::Ticket& ticket);
    bool Send(const Message::Header& header, const Parcel* parcel = nullptr);
    void SendRest();
    void Answer(DWORD number, Message::Outcome outcome, HRESULT result = S_OK,
                const Parcel* parcel = nullptr);
    void End();

    const int fSocket;
    std::mutex fSending;  // guards what the socket had no room for; a thread writes it
    std::deque<std::string> fUnsent;
    Ref<Awaited> fGreeting;

    std::atomic<DWORD> fProcess;

    std::mutex fMutex;  // guards what follows
    bool fIsClosed = false;
    Ref<LocalObject> fExpected;  // the factory that the client has yet to ask for
    DWORD fLastNumber = 0;
    std::unordered_map<DWORD, Ref<Awaited>> fCalls;
    std::unordered_map<DWORD, Ref<LocalObject>> fLocals;
    std::unordered_map<IUnknown*, DWORD> fLocalNumbers;
    std::unordered_map<DWORD, RemoteObject*> fRemotes;
    std::unordered_map<IUnknown*, DWORD> fRemoteNumbers;
};

}  // namespace platform
