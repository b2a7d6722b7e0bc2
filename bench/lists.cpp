// Lists with 100,000 items: how soon they are filled, and how soon a page further is on the
// display. The yardsticks are a vector of the same texts, and the page of a list of 100 items.
#include <benchmark/benchmark.h>
#include <string>

#include "commctrl.h"
#include "testing.h"
#include "vform.h"
#include "vlistbox.h"
#include "vlistview.h"
#include "vtreeview.h"
#include "winuser.h"

namespace {

constexpr int kMany = 100'000, kFew = 100;

std::string MakeText(int i) {
    return "Customer " + std::to_string(i);
}

void Fill(std::vector<std::string>& list, int count) {
    for (int i = 0; i < count; i++)
        list.push_back(MakeText(i));
}

void Fill(VListBox& list, int count) {
    for (int i = 0; i < count; i++)
        list.Add(MakeText(i).c_str());
}

void Fill(VListView& list, int count) {
    for (int i = 0; i < count; i++)
        list.Add(MakeText(i).c_str(), -2, 0, -1, nullptr, 2, "03/10/1998", "120.00");
}

// Items come in groups of 100: numbers 0, 100, 200 and so on go to the top level, and the 99 after
// each go below it. Since 0 starts a group, town is set before the first child needs it; 100,000
// items make 1,000 groups.
void Fill(VTreeView& tree, int count) {
    constexpr int kInEach = 99;
    VTreeViewItemHandle town = nullptr;
    for (int i = 0; i < count; i++)
        if (i % (kInEach + 1))
            tree.Add(MakeText(i).c_str(), town);
        else
            town = tree.Add(MakeText(i).c_str());
}

// A form with an empty list on it. The form is declared first because it is the list's parent;
// members are destroyed in reverse order, so the list goes before it.
template <class List>
struct Shown {
    Shown() {
        form.Create(nullptr, VRect(0, 0, 620, 640), "Lists");
        const VStyle style = std::is_same_v<List, VListView> ? LVS_REPORT : 0;
        list.Create(&form, VRect(0, 0, 600, 600), "", list.GetDefaultStyle() | style, 0);
        if constexpr (std::is_same_v<List, VListView>)
            for (const char* title : {"Customer", "Date", "Amount"})
                list.AddColumn(title, -1, 150);
        // Finishes the work that creation has left pending, so that it does not fall into a
        // measurement.
        testing_platform::Settle();
    }
    VForm form;
    List list;
};

void FillVector(benchmark::State& state) {
    for (auto _ : state) {
        // Made and destroyed within the timed part, so the time includes freeing the texts.
        std::vector<std::string> texts;
        Fill(texts, kMany);
    }
}
BENCHMARK(FillVector)->Unit(benchmark::kMillisecond);

template <class List>
void FillList(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        // Each pass needs an empty list. Creating and destroying it happens while the clock is
        // stopped, so just the adding counts.
        auto shown = std::make_unique<Shown<List>>();
        state.ResumeTiming();
        Fill(shown->list, kMany);
        state.PauseTiming();
        shown.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(FillList<VListBox>)->Unit(benchmark::kMillisecond);
BENCHMARK(FillList<VListView>)->Unit(benchmark::kMillisecond);
BENCHMARK(FillList<VTreeView>)->Unit(benchmark::kMillisecond);

template <class List>
void ShowNextPage(benchmark::State& state) {
    Shown<List> shown;
    Fill(shown.list, static_cast<int>(state.range(0)));
    // 100 items have a single one at the top level, so a closed tree would have nothing to scroll.
    if constexpr (std::is_same_v<List, VTreeView>)
        shown.list.ExpandAll();
    // Alternates between a page down and a page up. The position thus swings between two places
    // and does not run into the end of the list, however many passes there are.
    bool isBack = false;
    for (auto _ : state) {
        ::SendMessage(shown.list.GetHandle(), WM_VSCROLL, isBack ? SB_PAGEUP : SB_PAGEDOWN, 0);
        // Belongs to the time measured: handling the scroll message alone need not have brought
        // the new page to the display.
        testing_platform::Settle();
        isBack = !isBack;
    }
}
BENCHMARK(ShowNextPage<VListBox>)->Arg(kFew)->Arg(kMany)->Unit(benchmark::kMicrosecond);
BENCHMARK(ShowNextPage<VListView>)->Arg(kFew)->Arg(kMany)->Unit(benchmark::kMicrosecond);
BENCHMARK(ShowNextPage<VTreeView>)->Arg(kFew)->Arg(kMany)->Unit(benchmark::kMicrosecond);

}  // namespace
