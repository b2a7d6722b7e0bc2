#include "vobject.h"

#include <gtest/gtest.h>

#include "vhandler.h"
#include "vmemory.h"

namespace {

class Account : public VObject {
    VCLASS(Account, VObject)
public:
    bool Add(VObject*, Account* other) {
        balance += other->balance;
        return balance > 0;
    }

    int balance = 0;
};

class Savings : public Account {
    VCLASS(Savings, Account)
};

// Names itself as its base class does.
class Detail : public Account {};

TEST(VObject, KnowsItsClassAndItsAncestors) {
    Savings savings;
    const VObject& object = savings;
    EXPECT_STREQ(object.GetClassName(), "Savings");
    EXPECT_EQ(object.GetClassID(), Savings::ClassID());

    struct {
        const char* name;
        bool isInstance, isDerived;
    } cases[] = {
        {"Savings", true, true},  {"savings", true, true},   {"Account", false, true},
        {"VObject", false, true}, {"Unknown", false, false}, {"", false, false},
    };
    for (auto& c : cases) {
        EXPECT_EQ(object.IsInstanceOf(c.name), c.isInstance) << c.name;
        EXPECT_EQ(object.IsDerivedFrom(c.name), c.isDerived) << c.name;
    }
    EXPECT_STREQ(Detail().GetClassName(), "Account");
}

TEST(VObject, ShowsWhetherItIsAlive) {
    alignas(VObject) char storage[sizeof(VObject)];
    auto* object = new (storage) VObject;
    EXPECT_EQ(object->GetVerificationFlag(), 0xC0DEAB1E);
    object->~VObject();
    unsigned int word;
    memcpy(&word, storage + sizeof(void*), sizeof word);
    EXPECT_EQ(word, 0xDEADBEEF);
}

TEST(VObject, ComparesByIdentity) {
    VObject objects[2];
    EXPECT_EQ(objects[0].CompareToSelf(objects[0]), 0);
    EXPECT_LT(objects[0].CompareToSelf(objects[1]), 0);
    EXPECT_GT(objects[1].CompareToSelf(objects[0]), 0);
}

TEST(VObject, IsAlignedAsItsMembersAsk) {
    struct Vectors : VObject {
        ~Vectors() override { values[7] = 0; }
        alignas(256) float values[8] = {};
    };
    for (int i = 0; i < 10; ++i) {
        VObject* const object = new Vectors;
        auto* const silent = new (std::nothrow) Vectors;
        auto* const several = new Vectors[3];
        for (const VObject* made :
             {object, static_cast<VObject*>(silent), static_cast<VObject*>(several)})
            EXPECT_EQ(reinterpret_cast<uintptr_t>(made) % 256, 0);
        delete object;
        delete silent;
        delete[] several;
    }
    delete new (std::nothrow) Savings;
    delete[] new (std::nothrow) Savings[2];
}

TEST(VReferenceObject, DeletesItselfWithTheLastReference) {
    struct Shared : VReferenceObject {
        explicit Shared(bool& gone) : gone(gone) {}
        ~Shared() override { gone = true; }
        bool& gone;
    };
    bool gone = false;
    auto* shared = new Shared(gone);
    EXPECT_EQ(shared->GetReferenceCount(), 0);
    EXPECT_EQ(shared->Reference(), 1);
    EXPECT_EQ(shared->Reference(), 2);
    EXPECT_EQ(shared->Unreference(), 1);
    EXPECT_FALSE(gone);
    EXPECT_EQ(shared->Unreference(), 0);
    EXPECT_TRUE(gone);
}

TEST(VMemberFunction, CallsFunctionsThatTakeDerivedArguments) {
    Savings target;
    Account other;
    other.balance = 5;
    VMemberFunction<bool(VObject*, VObject*)> add = &Account::Add;
    EXPECT_TRUE(add(&target, nullptr, &other));
    EXPECT_EQ(target.balance, 5);
    EXPECT_TRUE(add == &Account::Add);
    EXPECT_FALSE(VMemberFunction<bool(VObject*)>());
}

}  // namespace
