/*
 * Compares columnsOf with wcwidth for each code point from the space up to 10FFFF, leaving out
 * those for which the C library has no width.
 */
#include "platform/text/widths.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cwchar>

// Shells place their cursor by the C library's count.
TEST(Widths, EqualThoseOfTheCLibrary) {
    locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    ASSERT_TRUE(locale);
    locale_t before = uselocale(locale);
    int known = 0, different = 0;
    for (char32_t c = 0x20; c < 0x110000; c++) {
        int width = c == 0x7F ? -1 : wcwidth(wchar_t(c));
        if (width < 0) continue;
        known++;
        // Counts each difference, but prints just the first ten.
        if (qorv::columnsOf(c) != width && different++ < 10) ADD_FAILURE() << std::hex << uint32_t(c) << " is " << width;
    }
    uselocale(before);
    freelocale(locale);
    // Without this, a locale that knows few characters would pass unnoticed.
    EXPECT_GT(known, 200'000);
    EXPECT_EQ(different, 0);
}
