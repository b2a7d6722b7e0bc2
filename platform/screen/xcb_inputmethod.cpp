#include "screen/xcb_inputmethod.h"

#include <xcb-imdkit/encoding.h>

#include <utility>

#include "kernel/text.h"
#include "screen/xcb_screen.h"
#include "winbase.h"

namespace platform {
namespace {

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

}  // namespace

XcbInputMethod::~XcbInputMethod() {
    if (!fMethod)
        return;
    xcb_xim_close(fMethod);
    xcb_xim_destroy(fMethod);
}

void XcbInputMethod::Open() {
    fContext = 0;
    fOffered.clear();
    // Looks for another one whenever one starts.
    xcb_xim_open(
        fMethod, [](xcb_xim_t*, void* self) { static_cast<XcbInputMethod*>(self)->Opened(); }, true,
        this);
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
        [](xcb_xim_t*, xcb_xic_t context, void* data) {
            auto& self = *static_cast<XcbInputMethod*>(data);
            self.fContext = context;
            if (context && self.fHasFocus)
                xcb_xim_set_ic_focus(self.fMethod, context);
        },
        this, XCB_XIM_XNInputStyle, &style, XCB_XIM_XNClientWindow, &fOrigin, XCB_XIM_XNFocusWindow,
        &fOrigin, XCB_XIM_XNPreeditAttributes, &places, kEnd);
    std::free(places.data);
}

void XcbInputMethod::SetFocus(bool hasFocus) {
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
        static_cast<XcbInputMethod*>(self)->fScreen.HandleKey(*key);
    };
    callbacks.commit_string = [](xcb_xim_t* method, xcb_xic_t, uint32_t, char* text,
                                 uint32_t length, uint32_t*, size_t, void* self) {
        static_cast<XcbInputMethod*>(self)->fScreen.HandleText(
            WideFromUtf8(Utf8Of(method, text, length)));
    };
    callbacks.disconnected = [](xcb_xim_t*, void* self) {
        static_cast<XcbInputMethod*>(self)->fContext = 0;
    };
    xcb_xim_set_im_callback(fMethod, &callbacks, this);
    Open();
}

bool XcbInputMethod::HandleEvent(xcb_generic_event_t& event) {
    if (!fMethod || !xcb_xim_filter_event(fMethod, &event))
        return false;
    xcb_flush(fConnection.Get());
    return true;
}

// An input method that doesn't answer any more would keep all keys to itself.
void XcbInputMethod::LookForHang() {
    constexpr uint32_t kPatience = 3000;
    if (fOffered.empty() || ::GetTickCount() - fOfferTime < kPatience)
        return;
    const auto keys = std::exchange(fOffered, {});
    xcb_xim_close(fMethod);
    Open();  // which it answers when it is well again
    for (const xcb_key_press_event_t& key : keys)
        fScreen.HandleKey(key);
}

// Keys that it uses aren't answered, but places are: so each key has one before it.
void XcbInputMethod::TellPlace(POINT place) {
    xcb_point_t point{static_cast<int16_t>(place.x), static_cast<int16_t>(place.y)};
    xcb_xim_nested_list places =
        xcb_xim_create_nested_list(fMethod, XCB_XIM_XNSpotLocation, &point, kEnd);
    xcb_xim_set_ic_values(
        fMethod, fContext,
        [](xcb_xim_t*, xcb_xic_t, void* self) {
            static_cast<XcbInputMethod*>(self)->fOffered.clear();
        },
        this, XCB_XIM_XNPreeditAttributes, &places, kEnd);
    std::free(places.data);
}

bool XcbInputMethod::Offer(const xcb_key_press_event_t& key, POINT place) {
    LookForHang();
    if (!fContext)
        return false;
    if ((key.response_type & 0x7F) == XCB_KEY_PRESS) {
        if (fOffered.empty())
            fOfferTime = ::GetTickCount();
        fOffered.push_back(key);
        TellPlace(place);
    }
    xcb_key_press_event_t copy = key;
    const bool isOffered = xcb_xim_forward_event(fMethod, fContext, &copy);
    xcb_flush(fConnection.Get());
    return isOffered;
}

}  // namespace platform
