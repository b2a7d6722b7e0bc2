#include "presenting.h"

#include <algorithm>
#include <condition_variable>
#include <thread>

#include "user/input/caret.h"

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

    void AddOverlays() {
        std::lock_guard lock(fMutex);
        fHaveOverlaysChanged = true;
        fNews.notify_one();
    }

    // Shows what has changed until then; what still waits to be painted comes later.
    void Present(Clock::time_point now) {
        std::lock_guard round(fRound);
        if (HaveOverlaysChanged())
            PresentOverlays();
        for (const Ref<TopLevel>& top : Take())
            if (top->Present(now))
                Add(*top);
    }

private:
    // The first change of a drawing is followed by others: they are shown together.
    static constexpr std::chrono::milliseconds kPatience{5};

    void Run() {
        for (;;) {
            std::optional<Clock::time_point> next = BlinkCaret();
            {
                std::unique_lock lock(fMutex);
                auto hasNews = [this] { return fHaveOverlaysChanged || !fChanged.empty(); };
                if (next)
                    fNews.wait_until(lock, *next, hasNews);
                else
                    fNews.wait(lock, hasNews);
                if (!hasNews())
                    continue;
            }
            std::this_thread::sleep_for(kPatience);
            Present(Clock::now());
        }
    }

    std::vector<Ref<TopLevel>> Take() {
        std::lock_guard lock(fMutex);
        return std::exchange(fChanged, {});
    }

    bool HaveOverlaysChanged() {
        std::lock_guard lock(fMutex);
        return std::exchange(fHaveOverlaysChanged, false);
    }

    std::mutex fRound;  // held while anything is presented
    std::mutex fMutex;  // guards the fields below
    std::condition_variable fNews;
    std::vector<Ref<TopLevel>> fChanged;
    bool fHaveOverlaysChanged = false;
};

Presenter& GetPresenter() {
    static Presenter& presenter = *new Presenter;
    return presenter;
}

}  // namespace

void PresentSoon(TopLevel& top) {
    GetPresenter().Add(top);
}

Picture PictureOf(const Icon::Description& icon) {
    constexpr uint32_t kOpaque = 0xFF000000;
    Picture picture(icon.mask.GetWidth(), icon.mask.GetHeight());
    for (int y = 0; y < picture.height; y++)
        for (int x = 0; x < picture.width; x++)
            if ((icon.mask.GetRow(y)[x] & kColorMask) == kBlack)
                picture.At(x, y) = kOpaque | icon.picture.GetRow(y)[x];
    return picture;
}

void PresentOverlaysSoon() {
    GetPresenter().AddOverlays();
}

void PresentAll() {
    GetPresenter().Present(Clock::time_point::max());
}

}  // namespace platform
