/*
 * Checks reading and writing of numbers: parsing takes the whole text or nothing, writing avoids
 * exponents and needless zeros, and conversions to whole numbers saturate instead of overflowing.
 */
#include "platform/text/language.h"
#include "platform/text/numbers.h"

#include <gtest/gtest.h>

#include <limits>

namespace qorv {
namespace {

TEST(Numbers, AreReadWholeOrNotAtAll) {
    EXPECT_EQ(parseInt(u"+42"), 42);
    EXPECT_EQ(parseInt(u"-9223372036854775808"), std::numeric_limits<qint64>::min());
    for (const QString& bad : {"", " 1", "1 ", "+", "+-1", "0x1", "9223372036854775808", "1.0"}) {
        EXPECT_FALSE(parseInt(bad)) << qPrintable(bad);
    }
    EXPECT_EQ(parseDouble(u"-1.5e3"), -1500);
    // A number too large for a double becomes infinity, though the word "inf" itself is refused.
    EXPECT_EQ(parseDouble(u"1e999"), std::numeric_limits<double>::infinity());
    for (const QString& bad : {"", "1,5", " 1", "inf", "nan", "0x1p3", "1.5x"}) EXPECT_FALSE(parseDouble(bad)) << qPrintable(bad);
    EXPECT_FALSE(parseInt(u"٣"));
}

TEST(Numbers, AreWrittenWithoutExponents) {
    EXPECT_EQ(shortest(0.1), "0.1");
    EXPECT_EQ(shortest(1e21), "1000000000000000000000");
    EXPECT_EQ(shortest(1e-7), "0.0000001");
    EXPECT_EQ(shortest(3, Point::Always), "3.0");
    EXPECT_EQ(fixed(0.125, 2), "0.12");                                // halves to even, as everybody's printf
    EXPECT_EQ(trimmed(1.50, 3), "1.5");
    // Rounding leaves a negative zero, which must lose its sign along with its decimals.
    EXPECT_EQ(trimmed(-0.001, 2), "0");
}

TEST(Numbers, TellSizesAsPeopleDo) {
    setUsesChinese(false);
    // Units step by 1000 and are chosen after rounding: 999'600 bytes would be 1000 KB and so
    // become 1 MB. KB has no decimals, MB up to one and GB up to two.
    const std::pair<qint64, const char*> cases[] = {
        {0, "Zero KB"},          {1, "1 byte"},         {999, "999 bytes"},         {84'200, "84 KB"},       {999'600, "1 MB"},
        {12'640'000, "12.6 MB"}, {12'000'000, "12 MB"}, {1'234'000'000, "1.23 GB"}, {999'999'999, "1 GB"},
    };
    for (const auto& [bytes, text] : cases) EXPECT_EQ(byteCountText(bytes), text);
}

TEST(Numbers, SaturateOnTheirWayToWholeOnes) {
    EXPECT_EQ(toInt(1e300), std::numeric_limits<int>::max());
    EXPECT_EQ(toInt(std::nan("")), 0);
    // Halves go away from zero.
    EXPECT_EQ(rounded(-2.5), -3);
}

}  // namespace
}  // namespace qorv
