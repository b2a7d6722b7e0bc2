#include "screen/xcb_inputmethod.h"

#include <xcb-imdkit/encoding.h>

#include <chrono>
#include <utility>

#include "kernel/text.h"
#include "screen/xcb_keyboard.h"
#include "screen/xcb_screen.h"

namespace platform {
namespace {

constexpr uint32_t kEnter = 36;  // as all displays count keys

// The library's functions take lists that end with a null pointer.
constexpr void* kEnd = nullptr;

std::string Utf8Of(xcb_xim_t* method, const char* text, size_t length) {
    if (xcb_xim_get_encoding(method) == XCB_XIM_UTF8_STRING)
        return {text, length};
    static const bool isReady = (xcb_compound_text_init(), true);
    (void)isReady;
    size_t size = 0;
    std::unique_ptr<char, XcbFree> converted(xcb_compound_text_to_utf8(text, length, &size));
    return converted ? std::string(converted.get(), size) : std::string();
}

bool IsPress(const xcb_key_press_event_t& key) {
    return (key.response_type & 0x7F) == XCB_KEY_PRESS;
}

XcbInputMethod& Self(void* data) {
    return *static_cast<XcbInputMethod*>(data);
}

}  // namespace

XcbInputMethod::~XcbInputMethod() {
    if (!fMethod)
        return;
    xcb_xim_close(fMethod);
    xcb_xim_destroy(fMethod);
}

void XcbInputMethod::Open() {
    fContext = 0;
    // Looks for another one whenever one starts.
    xcb_xim_open(
        fMethod, [](xcb_xim_t*, void* self) { Self(self).Opened(); }, true, this);
    xcb_flush(fConnection.Get());
}

void XcbInputMethod::Opened() {
    // It shows what it composes itself, at the place that it is told.
    uint32_t style = XCB_IM_PreeditPosition | XCB_IM_StatusNothing;
    xcb_point_t place{0, 0};
    xcb_xim_nested_list places =
        xcb_xim_create_nested_list(fMethod, XCB_XIM_XNSpotLocation, &place, kEnd);
    xcb_xim_create_ic(
        fMethod,
        [](xcb_xim_t* method, xcb_xic_t context, void* self) {
            Self(self).fContext = context;
            if (context && Self(self).fHasFocus)
                xcb_xim_set_ic_focus(method, context);
        },
        this, XCB_XIM_XNInputStyle, &style, XCB_XIM_XNClientWindow, &fOrigin, XCB_XIM_XNFocusWindow,
        &fOrigin, XCB_XIM_XNPreeditAttributes, &places, kEnd);
    std::free(places.data);
}

void XcbInputMethod::SetFocus(bool hasFocus) {
    std::lock_guard lock(fMutex);
    if (std::exchange(fHasFocus, hasFocus) == hasFocus)
        return;
    if (fContext) {
        (hasFocus ? xcb_xim_set_ic_focus : xcb_xim_unset_ic_focus)(fMethod, fContext);
        xcb_flush(fConnection.Get());
    }
    if (!hasFocus || fMethod)
        return;

    fOrigin = xcb_generate_id(fConnection.Get());
    xcb_create_window(fConnection.Get(), XCB_COPY_FROM_PARENT, fOrigin, fConnection.Root(), 0, 0, 1,
                      1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
    fMethod = xcb_xim_create(fConnection.Get(), 0, nullptr);
    xcb_xim_set_use_compound_text(fMethod, true);
    xcb_xim_set_use_utf8_string(fMethod, true);
    xcb_xim_im_callback callbacks = {};
    callbacks.forward_event = [](xcb_xim_t*, xcb_xic_t, xcb_key_press_event_t* key, void* self) {
        Self(self).Returned(*key);
    };
    callbacks.commit_string = [](xcb_xim_t*, xcb_xic_t, uint32_t, char* text, uint32_t length,
                                 uint32_t*, size_t,
                                 void* self) { Self(self).Composed(text, length); };
    callbacks.disconnected = [](xcb_xim_t*, void* self) {
        Self(self).fContext = 0;
        Self(self).fAnswered.notify_all();
    };
    xcb_xim_set_im_callback(fMethod, &callbacks, this);
    Open();
}

bool XcbInputMethod::IsOpen() {
    std::lock_guard lock(fMutex);
    return fContext;
}

bool XcbInputMethod::HandleEvent(xcb_generic_event_t& event) {
    std::lock_guard lock(fMutex);
    if (!fMethod || !xcb_xim_filter_event(fMethod, &event))
        return false;
    xcb_flush(fConnection.Get());
    return true;
}

// Some answer later than they are asked to, or act by themselves: when the person clicks into their
// windows, or with keys that nobody has pressed.
void XcbInputMethod::Take(const std::vector<KeyInput>& keys) {
    fHasNews = true;
    if (fIsWaiting)
        fAnswer.insert(fAnswer.end(), keys.begin(), keys.end());
    else
        fScreen.TellKeys(keys);
}

void XcbInputMethod::Returned(const xcb_key_press_event_t& event) {
    if (!fIsWaiting && fHasPressedEnter && RawOf(event) == kEnter)
        return;
    const bool isOffered = fIsWaiting && fOffered.raw == RawOf(event);
    if (IsPress(event))
        Take(isOffered ? std::vector{fOffered} : fKeyboard.Translate(event, true));
    else  // most have been told
        Take(fKeyboard.IsHeld(event) ? fKeyboard.Translate(event, false) : std::vector<KeyInput>());
}

void XcbInputMethod::Composed(const char* text, size_t length) {
    KeyInput press{.virtualKey = kTextKey, .pressed = true};
    press.text = WideFromUtf8(Utf8Of(fMethod, text, length));
    if (!press.text.empty())
        Take({press, {.virtualKey = kTextKey}});
}

void XcbInputMethod::TellPlace() {
    xcb_xim_nested_list places =
        xcb_xim_create_nested_list(fMethod, XCB_XIM_XNSpotLocation, &fPlace, kEnd);
    xcb_xim_set_ic_values(
        fMethod, fContext,
        [](xcb_xim_t*, xcb_xic_t, void* self) {
            Self(self).fIsAnswered = true;
            Self(self).fAnswered.notify_all();
        },
        this, XCB_XIM_XNPreeditAttributes, &places, kEnd);
    std::free(places.data);
    xcb_flush(fConnection.Get());
}

std::vector<KeyInput> XcbInputMethod::Offer(const KeyInput& key,
                                            std::unique_lock<std::mutex>& lock) {
    if (!fContext)
        return {key};
    xcb_key_press_event_t event = {};
    event.response_type = key.pressed ? XCB_KEY_PRESS : XCB_KEY_RELEASE;
    event.detail = key.raw & 0xFF;
    event.state = key.raw >> 8;
    event.root = fConnection.Root();
    event.event = fOrigin;
    event.same_screen = true;
    xcb_xim_forward_event(fMethod, fContext, &event);
    if (!key.pressed) {
        xcb_flush(fConnection.Get());
        return {key};
    }

    // Keys that it keeps aren't answered, but places are. News may wait for those before, which are
    // acknowledged as they arrive.
    constexpr std::chrono::seconds kPatience(1);
    fIsWaiting = true;
    fOffered = key;
    do {
        fHasNews = fIsAnswered = false;
        TellPlace();
        if (!fAnswered.wait_for(lock, kPatience, [this] { return fIsAnswered || !fContext; })) {
            xcb_xim_close(fMethod);
            Open();  // which it answers when it is well again
        }
    } while (fHasNews && fContext);
    fIsWaiting = false;
    const std::vector<KeyInput> answer = std::exchange(fAnswer, {});
    if (!fContext && answer.empty())
        return {key};
    fIsComposing |= answer.empty();
    return answer;
}

std::vector<KeyInput> XcbInputMethod::Compose(const KeyInput& key, POINT place) {
    std::unique_lock lock(fMutex);
    fPlace = {static_cast<int16_t>(place.x), static_cast<int16_t>(place.y)};
    fHasPressedEnter = false;
    return Offer(key, lock);
}

// Enter takes what is composed. Input methods that are asked to begin anew throw it away.
std::u16string XcbInputMethod::End() {
    std::unique_lock lock(fMutex);
    std::u16string text;
    if (!fIsComposing)
        return text;
    fHasPressedEnter = true;
    for (bool pressed : {true, false})
        for (const KeyInput& key : Offer({.pressed = pressed, .raw = kEnter}, lock))
            text += key.text;
    if (fContext) {
        xcb_xim_unset_ic_focus(fMethod, fContext);
        xcb_xim_set_ic_focus(fMethod, fContext);
        xcb_flush(fConnection.Get());
    }
    fIsComposing = false;
    return text;
}

}  // namespace platform
