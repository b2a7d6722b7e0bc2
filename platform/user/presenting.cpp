#include "user/presenting.h"

#include <algorithm>
#include <condition_variable>
#include <thread>

#include "user/caret.h"

namespace platform {
namespace {

class Presenter {
public:
    Presenter() {
        std::thread([this] { Run(); }).detach();
    }

    void Add(TopLevel& top) {
        std::lock_guard lock(fMutex);
        if (std::ranges::find(fChanged, Ref(&top)) == fChanged.end())
            fChanged.push_back(&top);
        fNews.notify_one();
    }

    std::vector<Ref<TopLevel>> Take() {
        std::lock_guard lock(fMutex);
        return std::exchange(fChanged, {});
    }

private:
    // The first change of a drawing is followed by others: they are shown together.
    static constexpr std::chrono::milliseconds kPatience{5};

    void Run() {
        for (;;) {
            std::optional<Clock::time_point> next = BlinkCaret();
            {
                std::unique_lock lock(fMutex);
                auto hasNews = [this] { return !fChanged.empty(); };
                if (next)
                    fNews.wait_until(lock, *next, hasNews);
                else
                    fNews.wait(lock, hasNews);
                if (fChanged.empty())
                    continue;
            }
            std::this_thread::sleep_for(kPatience);
            const Clock::time_point now = Clock::now();
            for (const Ref<TopLevel>& top : Take())
                if (top->Present(now))
                    Add(*top);
        }
    }

    std::mutex fMutex;
    std::condition_variable fNews;
    std::vector<Ref<TopLevel>> fChanged;  // under the mutex
};

Presenter& GetPresenter() {
    static Presenter& presenter = *new Presenter;
    return presenter;
}

}  // namespace

void PresentSoon(TopLevel& top) {
    GetPresenter().Add(top);
}

void PresentAll() {
    for (const Ref<TopLevel>& top : GetPresenter().Take())
        top->Present(Clock::time_point::max());
}

}  // namespace platform
