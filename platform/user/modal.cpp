#include "user/modal.h"

#include <atomic>
#include <mutex>
#include <utility>

#include "screen/screen.h"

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
    return hasInputOfTest || Screen::Get().IsSeen();
}

void platform::NoteInputOfTest() {
    hasInputOfTest = true;
}
