// Calls of objects, in this program and in another one. The yardstick is a bare round trip between
// two programs over a pair of sockets.
#include <benchmark/benchmark.h>

#include <csignal>
#include <string_view>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "ole2.h"
#include "oleobject.h"
#include "voledispatch.h"
#include "windows.h"

using namespace platform;

namespace {

// Client and server are the same program started twice, so both find the object by this one
// constant.
constexpr CLSID kAdder = {0x5A0B6C30, 0x1111, 0x4222, {0x83, 0x33, 1, 2, 3, 4, 5, 6}};

// Its factory is the object itself, which is all that is needed here.
class Adder final : public Implements<IDispatch, IClassFactory> {
public:
    HRESULT CreateInstance(IUnknown*, REFIID iid, void** object) override {
        // Makes nothing new: every client gets this same object, with a reference of its own from
        // QueryInterface.
        return QueryInterface(iid, object);
    }
    HRESULT LockServer(BOOL) override { return S_OK; }

    HRESULT GetTypeInfoCount(UINT* count) override { return *count = 0, S_OK; }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo** info) override {
        return *info = nullptr, E_NOTIMPL;
    }
    HRESULT GetIDsOfNames(REFIID, OLECHAR**, UINT, LCID, DISPID*) override {
        return DISP_E_UNKNOWNNAME;
    }
    HRESULT Invoke(DISPID, REFIID, LCID, WORD, DISPPARAMS* arguments, VARIANT* result, EXCEPINFO*,
                   UINT*) override {
        // Any member id leads here, as neither it nor the flags are looked at. The caller must
        // pass an argument of type VT_I4 and a place for the result; 4 gives 5.
        result->vt = VT_I4;
        result->lVal = arguments->rgvarg[0].lVal + 1;
        return S_OK;
    }
};

void Call(benchmark::State& state, IDispatch* adder) {
    // Hides from the compiler which object this is, so that Invoke stays a real call through the
    // interface.
    benchmark::DoNotOptimize(adder);
    VARIANT number = {};
    number.vt = VT_I4;
    DISPPARAMS arguments = {&number, nullptr, 1, 0};
    for (auto _ : state) {
        VARIANT result = {};
        if (FAILED(adder->Invoke(1, IID_NULL, 0, DISPATCH_METHOD, &arguments, &result, nullptr,
                                 nullptr)))
            state.SkipWithError("The call has failed");
        // Each result is the next argument, 0, 1, 2 and so on, so a call cannot start before the
        // one before it has answered.
        number.lVal = result.lVal;
    }
    state.SetItemsProcessed(state.iterations());
}

void CallsInTheProgram(benchmark::State& state) {
    // The temporary lives to the end of the statement and so holds the object for the whole
    // measurement.
    Call(state, Held<Adder>(new Adder).Get());
}

void CallsWithOpenArguments(benchmark::State& state) {
    VOleDispatchHelper adder(Held<Adder>(new Adder).Get(), false);
    const unsigned short types[] = {VT_I4};
    int number = 0;
    // The same variable supplies the argument and receives the result, so each call adds 1 to the
    // last result.
    for (auto _ : state)
        if (!adder.Method(1, 1, types, VT_I4, &number, number))
            state.SkipWithError("The call has failed");
    state.SetItemsProcessed(state.iterations());
}

void CallsInAnotherProgram(benchmark::State& state) {
    const pid_t server = fork();
    if (server == 0) {
        // Starts this program afresh, so that the server does not go on with the state copied by
        // fork; main sees the option and calls Serve.
        execl("/proc/self/exe", "bench-objects", "--serve", nullptr);
        // Reached just when execl fails. Unlike exit, it does not run the exit handlers that the
        // child has copied from its parent.
        _exit(1);
    }
    Held<IDispatch> adder;
    // The server needs a while to register its class. Failed lookups are repeated up to 1,000
    // times, 10 ms apart, so a server that never comes costs some ten seconds and not an endless
    // wait.
    for (int i = 0; i < 1000 && !adder; ++i) {
        Held<IClassFactory> factory;
        if (SUCCEEDED(CoGetClassObject(kAdder, CLSCTX_LOCAL_SERVER, nullptr, IID_IClassFactory,
                                       factory.ReceiveAny())))
            factory->CreateInstance(nullptr, IID_IDispatch, adder.ReceiveAny());
        else
            Sleep(10);
    }
    if (adder)
        Call(state, adder.Get());
    else
        state.SkipWithError("There is no server");
    // The server's loop would wait for messages without end, so it is stopped by a signal; waitpid
    // then clears away the dead process.
    kill(server, SIGKILL);
    waitpid(server, nullptr, 0);
}

void RoundTripsOfSockets(benchmark::State& state) {
    int sockets[2];
    char message[64] = {};
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, sockets) != 0)
        return state.SkipWithError("There are no sockets");
    const pid_t other = fork();
    if (other == 0) {
        // Each side closes the end it does not use. Were this one left open in the child, recv
        // would not report the end when the parent closes its own.
        close(sockets[0]);
        // Sends back whatever arrives, until the parent's close makes recv return 0. MSG_NOSIGNAL
        // turns a lost partner into an error instead of a SIGPIPE.
        while (recv(sockets[1], message, sizeof message, 0) > 0 &&
               send(sockets[1], message, sizeof message, MSG_NOSIGNAL) > 0)
            ;
        _exit(0);
    }
    close(sockets[1]);
    for (auto _ : state)
        if (send(sockets[0], message, sizeof message, MSG_NOSIGNAL) < 0 ||
            recv(sockets[0], message, sizeof message, 0) <= 0)
            state.SkipWithError("The other program has ended");
    state.SetItemsProcessed(state.iterations());
    // Has to come before waitpid, since it is what ends the child's loop; the other way round both
    // would wait for ever.
    close(sockets[0]);
    waitpid(other, nullptr, 0);
}

BENCHMARK(CallsInTheProgram);
BENCHMARK(CallsWithOpenArguments);
// By elapsed time, because the caller sleeps while the other process works.
BENCHMARK(RoundTripsOfSockets)->UseRealTime();
BENCHMARK(CallsInAnotherProgram)->UseRealTime();

int Serve() {
    DWORD cookie;
    // The cast chooses the interface whose IUnknown is registered. REGCLS_MULTIPLEUSE lets one
    // registration serve any number of requests.
    CoRegisterClassObject(kAdder, Held<IUnknown>(static_cast<IDispatch*>(new Adder)).Get(),
                          CLSCTX_LOCAL_SERVER, REGCLS_MULTIPLEUSE, &cookie);
    MSG message;
    // GetMessage returns 0 at WM_QUIT and -1 on an error; both end the loop.
    while (GetMessage(&message, nullptr, 0, 0) > 0)
        DispatchMessage(&message);
    return 0;
}

}  // namespace

int main(int count, char** arguments) {
    // Has to precede the benchmark library, or the child would run the benchmarks itself and start
    // further servers.
    if (count > 1 && std::string_view(arguments[1]) == "--serve")
        return Serve();
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
