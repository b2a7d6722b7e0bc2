// A key on its way to the pixels of a text box. The yardstick is a box with a short text: how long
// a text is, and in how many lines, should make no difference.
#include <benchmark/benchmark.h>
#include <string>

#include "testing.h"
#include "vform.h"
#include "vrichtextbox.h"
#include "winuser.h"

namespace {

std::string MakeText(size_t size, const char* end) {
    std::string text;
    while (text.size() < size)
        text += std::string("Deliver before noon, ask for Anna at the back door, please.") + end;
    return text;
}

template <class Box>
void Type(benchmark::State& state, size_t size, const char* end, VStyle style) {
    VForm form;
    form.Create(nullptr, VRect(0, 0, 900, 700), "Notes");
    Box box;
    box.Create(&form, VRect(10, 10, 800, 600), "",
               WS_CHILD | WS_VISIBLE | WS_VSCROLL | ES_MULTILINE | style, 0);
    const std::string text = MakeText(size, end);
    box.SetText(text.c_str());
    box.SetFocus();
    box.SetCaretPosition(static_cast<int>(text.size() / 2));
    testing_platform::Settle();
    for (auto _ : state) {
        ::PostMessage(box.GetHandle(), WM_CHAR, 'a', 0);
        testing_platform::Settle();
    }
}

constexpr auto TypePlain = Type<VTextBox>;
constexpr auto TypeFormatted = Type<VRichTextBox>;
constexpr size_t kShort = 2'000, kLong = 1'000'000;

BENCHMARK_CAPTURE(TypePlain, short, kShort, "\r\n", 0);
BENCHMARK_CAPTURE(TypePlain, long, kLong, "\r\n", 0);
BENCHMARK_CAPTURE(TypePlain, oneParagraph, kLong, " ", 0);
BENCHMARK_CAPTURE(TypePlain, oneLine, kLong, " ", ES_AUTOHSCROLL);
BENCHMARK_CAPTURE(TypeFormatted, long, kLong, "\r\n", 0);

}  // namespace
