#include "modal.h"

#include <atomic>
#include <mutex>
#include <utility>

#include "kernel/error.h"
#include "screen/screen.h"
#include "winuser.h"

namespace {

struct Answerer {
    std::mutex mutex;
    std::function<int(const testing_platform::ModalDialog&)> answer;
};

Answerer& GetAnswerer() {
    static Answerer& answerer = *new Answerer;
    return answerer;
}

}  // namespace

void testing_platform::AnswerDialogs(std::function<int(const ModalDialog&)> answer) {
    std::lock_guard lock(GetAnswerer().mutex);
    GetAnswerer().answer = std::move(answer);
}

std::optional<int> platform::AnswerOfTest(const testing_platform::ModalDialog& dialog) {
    std::unique_lock lock(GetAnswerer().mutex);
    auto answer = GetAnswerer().answer;
    lock.unlock();
    return answer ? std::optional(answer(dialog)) : std::nullopt;
}

static std::atomic<bool> hasInputOfTest;

bool platform::CanAnswer() {
    const Screen* screen = Screen::Find();
    return hasInputOfTest || (screen && screen->IsSeen());
}

void platform::NoteInputOfTest() {
    hasInputOfTest = true;
}

bool platform::CanAnswerDialogs() {
    std::lock_guard lock(GetAnswerer().mutex);
    return GetAnswerer().answer || CanAnswer();
}

static HANDLE const kStation = reinterpret_cast<HANDLE>(1);

HANDLE GetProcessWindowStation() {
    return kStation;
}

BOOL GetUserObjectInformation(HANDLE object, int what, void* data, DWORD size, DWORD* needed) {
    if (object != kStation || what != UOI_FLAGS)
        return platform::Fail(ERROR_INVALID_PARAMETER);
    if (needed)
        *needed = sizeof(USEROBJECTFLAGS);
    if (size < sizeof(USEROBJECTFLAGS))
        return platform::Fail(ERROR_INSUFFICIENT_BUFFER);
    *static_cast<USEROBJECTFLAGS*>(data) = {FALSE, FALSE,
                                            platform::CanAnswerDialogs() ? WSF_VISIBLE : 0};
    return TRUE;
}
