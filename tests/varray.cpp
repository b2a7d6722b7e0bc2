#include "varray.h"

#include <gtest/gtest.h>
#include <numeric>
#include <string>

namespace {

VArray<int> Numbers(int count) {
    VArray<int> numbers;
    int* elements = numbers.Lock(count);
    std::iota(elements, elements + count, 1);
    return numbers;
}

std::string Listed(const VArray<int>& array) {
    std::string list;
    for (int number : array)
        list += std::to_string(number) + ' ';
    return list;
}

TEST(VArray, CopiesItsElementsWhenASharedArrayIsWritten) {
    VArray<int> a = Numbers(3);
    VArray<int> b = a;
    const VArray<int>& read = b;
    EXPECT_EQ(&read[1], &std::as_const(a)[1]);

    b[1] = 20;
    EXPECT_EQ(Listed(a), "1 2 3 ");
    EXPECT_EQ(Listed(b), "1 20 3 ");

    b = a;
    b.SetCount(1);
    EXPECT_EQ(b.GetSize(), 1);
    EXPECT_EQ(a.GetCount(), 3);

    b = a;
    *b.Lock(-1) = 10;
    EXPECT_EQ(Listed(a), "1 2 3 ");
    EXPECT_EQ(Listed(b), "10 2 3 ");
}

TEST(VArray, KeepsElementsBeyondALowerCount) {
    VArray<int> a = Numbers(3);
    a.SetCount(1);
    EXPECT_EQ(Listed(a), "1 ");
    EXPECT_EQ(a.GetRealCount(), 3);
    a.SetCount(3);
    EXPECT_EQ(Listed(a), "1 2 3 ");

    a.SetCount(-1);  // no element is in range
    EXPECT_EQ(a.GetCount(), -1);
    EXPECT_EQ(Listed(a), "");
    EXPECT_EQ(std::as_const(a)[0], 0);
}

TEST(VArray, TakesASingleValueEvenFromItself) {
    VArray<std::string> a;
    a.SetCount(3);
    a[1] = "a text that is too long for the string itself";
    std::string copy = a[1];
    a = a[1];
    EXPECT_EQ(a.GetCount(), 1);
    EXPECT_EQ(static_cast<const std::string&>(a), copy);
    a = "short";
    EXPECT_EQ(a[0], "short");
}

TEST(VArray, AnswersFixedValuesOutsideItsRange) {
    VArray<long> a;
    const VArray<long>& read = a;
    EXPECT_EQ(a.GetCount(), 0);
    a[0] = 5;
    EXPECT_EQ(a.GetCount(), 0);
    EXPECT_EQ(read[0], 0);
    EXPECT_EQ(VArray<long>(1)[-1], 5);  // the scratch element is one for all arrays
    EXPECT_NE(a.Lock(0), nullptr);
    EXPECT_EQ(a.GetCount(), 1);
}

TEST(VArray, IsEmptyWithoutMemory) {
    struct Large {
        char bytes[1 << 30];
    };
    VArray<Large> a;
    EXPECT_TRUE(a.SetCount(1 << 30));
    EXPECT_EQ(a.GetCount(), 0);
    EXPECT_EQ(a.Lock(1 << 30), nullptr);
}

}  // namespace
