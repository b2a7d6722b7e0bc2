#include "voleobject.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>

#include "events.h"
#include "hosted.h"
#include "testing.h"
#include "vform.h"
#include "volecontainer.h"

namespace tp = testing_platform;

namespace {

class ObjectTest : public testing::Test {
protected:
    ObjectTest() {
        form.Create(nullptr, VRect(20, 20, 420, 260), "Form", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0);
        EXPECT_TRUE(container.InitializeContainer());
    }

    HostedClass offered;
    VForm form;
    VOleContainer container{&form};
    VOleObject object;
};

TEST_F(ObjectTest, KeepsToTheOrderThatControlsRelyOn) {
    const VRect place(10, 10, 190, 30);
    ASSERT_TRUE(object.Create(&container, "Test.Hosted", &place));
    EXPECT_EQ(Hosted::TakeCalls(), "GetMiscStatus InitNew SetClientSite GetControlInfo SetAdvise "
                                   "GetMiscStatus SetClientSite Advise SetHostNames SetExtent");
    EXPECT_EQ(object.GetClass(), "Test.Hosted");
    EXPECT_EQ(object.GetObjectID(), 1);
    EXPECT_FALSE(object.Create(&container, "Test.Hosted"));
    Hosted::TakeCalls();
    EXPECT_TRUE(object.Destroy());
    EXPECT_EQ(Hosted::TakeCalls(),
              "Save SaveCompleted Close InPlaceDeactivate site.OnShowWindow "
              "sink.OnClose Unadvise SetClientSite(null) SetAdvise(null)");
    EXPECT_TRUE(Hosted::all.empty());
}

}  // namespace
