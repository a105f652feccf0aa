/*
 * Checks the measures of the code font, and that a tracked view is told when a setting behind
 * codeTextFont() changes.
 */
#include "settings/LookSettings.h"
#include "settings/ViewerSettings.h"
#include "themes/CodeFont.h"

#include "support/application.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(CodeFont, HasLinesOfWholePixels) {
    test::application();
    for (auto& [size, height] : {std::pair(11.0, 17.0), {12, 18}, {13, 20}}) {
        const CodeFont code({}, size);
        EXPECT_EQ(code.lineHeight, height);
        EXPECT_EQ(code.baseline, std::round(code.baseline));
        EXPECT_GT(code.baseline, height / 2);
        EXPECT_LT(code.baseline, height);
        EXPECT_NEAR(code.charWidth, 0.6 * size, 0.1);
    }
    // A family that isn't installed gives the same font as none at all, while half a point of size
    // makes a different one.
    EXPECT_EQ(CodeFont({}, 12), CodeFont(u"A family that nobody has"_qs, 12));
    EXPECT_NE(CodeFont({}, 12), CodeFont({}, 12.5));
    EXPECT_NE(CodeFont({}, 12), CodeFont(u"Inter"_qs, 12));
}

TEST(CodeFont, OfPanelsFollowsTheInterface) {
    test::application();
    auto& settings = Settings::shared();
    int rebuilt = 0;
    Reader view([&] { rebuilt++; });
    const auto build = [&] { return view.track([] { return codeTextFont(11, Weight::Bold); }); };
    EXPECT_EQ(build().size, 11);
    settings.look.uiFontSize.set(15);
    EXPECT_EQ(rebuilt, 1);
    // The size asked for is scaled by the interface font against its usual 13: 11 × 15 / 13 is
    // about 12.7.
    EXPECT_DOUBLE_EQ(build().size, 11 * 15 / 13.0);
    settings.viewer.codeFontFamily.set(u"Inter"_qs);
    EXPECT_EQ(rebuilt, 2);
    EXPECT_EQ(build(), (Font{.family = "Inter", .size = 11 * 15 / 13.0, .weight = Weight::Bold}));
    // The settings are shared with the tests that follow, so both go back to their defaults.
    settings.viewer.codeFontFamily.set({});
    settings.look.uiFontSize.set(13);
}

}  // namespace
}  // namespace qorv
