#include "volecontainer.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>

#include "events.h"
#include "hosted.h"
#include "testing.h"
#include "vform.h"
#include "voleobject.h"

namespace tp = testing_platform;

namespace {

// A form with a container, and a control of others in it.
class ContainerTest : public testing::Test {
protected:
    ContainerTest() {
        form.Create(nullptr, VRect(20, 20, 420, 260), "Form", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0);
        EXPECT_TRUE(container->InitializeContainer());
    }

    std::unique_ptr<VOleObject> Add(const VRect& place) {
        auto object = std::make_unique<VOleObject>();
        EXPECT_TRUE(object->Create(container.get(), "Test.Hosted", &place));
        return object;
    }

    COLORREF GetPixel(int x, int y) const {
        POINT place{x, y};
        ::ClientToScreen(form.GetHandle(), &place);
        return tp::GetSeenPixel(place);
    }

    HostedClass offered;
    VForm form;
    std::unique_ptr<VOleContainer> container = std::make_unique<VOleContainer>(&form);
};

TEST_F(ContainerTest, PaintsItsObjects) {
    const auto object = Add(VRect(10, 10, 190, 30));
    tp::Settle();
    EXPECT_EQ(GetPixel(10, 10), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(199, 39), RGB(0, 0, 0));
    object->Move(VPoint(100, 50));
    tp::Settle();
    EXPECT_NE(GetPixel(10, 10), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(100, 50), RGB(0, 0, 0));
    object->Destroy();
    tp::Settle();
    EXPECT_NE(GetPixel(100, 50), RGB(0, 0, 0));
}

}  // namespace
