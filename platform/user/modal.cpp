#include "user/modal.h"

#include <mutex>
#include <utility>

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
