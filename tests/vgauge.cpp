#include "vgauge.h"

#include <gtest/gtest.h>

#include <memory>

#include "events.h"
#include "testing.h"
#include "vcanvas.h"
#include "vform.h"
#include "windows.h"

namespace {

// 210 pixels wide and 30 high, without a frame.
struct GaugeTest : testing::Test {
    GaugeTest() {
        form.Create(nullptr, VRect(10, 10, 400, 300), "form");
        gauge->Create(&form, VRect(10, 10, 210, 30), "", WS_CHILD | WS_VISIBLE, 0);
        gauge->SetShowPercent(false);
    }
    void Show(VGaugeType type, int position) {
        gauge->SetType(type);
        gauge->SetPosition(static_cast<unsigned short>(position));
        HandleMessages();
    }
    bool IsFilled(int x, int y) const {
        return VDisplayCanvas(gauge.get()).GetPixel({x, y}).GetRGB() ==
               gauge->GetFillColor().GetRGB();
    }

    Events events;
    VForm form;
    std::unique_ptr<VGauge> gauge = std::make_unique<VGauge>();
};

TEST_F(GaugeTest, FillsAsMuchAsItsPosition) {
    struct {
        VGaugeType type;
        int position;
        VPoint filled, empty;
    } const cases[] = {
        {VGaugeType::HorizontalBar, 42, {88, 24}, {89, 24}},
        {VGaugeType::HorizontalBar, 29, {62, 5}, {62, 4}},
        {VGaugeType::VerticalBar, 50, {5, 15}, {5, 14}},
        {VGaugeType::HalfDisc, 50, {100, 15}, {110, 15}},
        {VGaugeType::OutlinedHalfDisc, 100, {205, 28}, {1, 1}},
        {VGaugeType::FullDisc, 25, {110, 10}, {110, 20}},
        {VGaugeType::FullDisc, 100, {100, 10}, {1, 1}},
    };
    for (auto& each : cases) {
        Show(each.type, each.position);
        EXPECT_TRUE(IsFilled(each.filled.x, each.filled.y)) << &each - cases;
        EXPECT_FALSE(IsFilled(each.empty.x, each.empty.y)) << &each - cases;
    }

    // Next to nothing isn't all.
    gauge->SetMaximum(1000);
    Show(VGaugeType::FullDisc, 1);
    EXPECT_FALSE(IsFilled(100, 10));
    for (int type = 0; type < 5; type++) {
        gauge->SetMaximum(0);
        Show(static_cast<VGaugeType>(type), 0);
        EXPECT_FALSE(IsFilled(100, 10)) << "a range of one number";
    }
}

TEST_F(GaugeTest, ShowsItsPercentageOnBothColours) {
    auto countLetters = [&](bool filled) {
        int count = 0;
        for (int x = 95; x < 115; x++)
            for (int y = 8; y < 22; y++)
                count += IsFilled(x, y) != filled;
        return count;
    };
    Show(VGaugeType::Percent, 0);
    EXPECT_GT(countLetters(false), 10);
    Show(VGaugeType::HorizontalBar, 100);
    EXPECT_EQ(countLetters(true), 0);
    gauge->SetShowPercent(true);
    EXPECT_GT(countLetters(true), 10);
}

TEST_F(GaugeTest, TellsOfChanges) {
    int former = -1, next = -1, heard = 0;
    events.On<VGaugeChangeEventData>(*gauge, ChangeEvent, [&](auto& data) {
        former = data.oldPosition;
        next = data.newPosition;
        return ++heard > 0;
    });
    gauge->SetPosition(150);
    EXPECT_EQ(former, 0);
    EXPECT_EQ(next, 100);
    gauge->SetPosition(100);
    EXPECT_EQ(heard, 1);
    events.On(*gauge, ChangeEvent, [&](VEventData&) {
        gauge.reset();
        return false;
    });
    gauge->SetPosition(50);
    EXPECT_FALSE(gauge);
}

}  // namespace
