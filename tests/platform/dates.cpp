/*
 * Checks the wording of dates against one fixed moment, so no result depends on when the tests
 * run. relativeDateText takes that moment as an argument and is asked in English, in Chinese and
 * in the short style, while isoDay and dateTime write the moment out by itself.
 */
#include "platform/text/dates.h"

#include "support/print.h"

#include <gtest/gtest.h>

using namespace qorv;

namespace {

const QDateTime now(QDate(2024, 3, 15), QTime(12, 0));

TEST(Dates, RelativeTextsCountTheLargestUnit) {
    // Remainders are dropped, so 3 hours and 59 seconds are 3 hours. Months follow the calendar:
    // February 15 to March 15, 2024 is a month, but one second less is 28 full days, hence 4
    // weeks. The epoch and an invalid date give no text.
    const struct {
        QDateTime date;
        const char *english, *chinese, *brief;
    } cases[] = {
        {now, "just now", "刚刚", "just now"},
        {now.addSecs(-59), "just now", "刚刚", "just now"},
        {now.addSecs(59), "just now", "刚刚", "just now"},
        {now.addSecs(-60), "1 minute ago", "1分钟前", "1 min. ago"},
        {now.addSecs(-3 * 3600 - 59), "3 hours ago", "3小时前", "3 hr. ago"},
        {now.addSecs(2 * 3600), "in 2 hours", "2小时后", "in 2 hr."},
        {now.addSecs(-23 * 3600), "23 hours ago", "23小时前", "23 hr. ago"},
        {now.addDays(-1), "yesterday", "昨天", "1 day ago"},
        {now.addDays(-6), "6 days ago", "6天前", "6 days ago"},
        {now.addDays(-7), "last week", "上周", "1 wk. ago"},
        {now.addMonths(-1), "last month", "上个月", "1 mo. ago"},
        {now.addMonths(-1).addSecs(1), "4 weeks ago", "4周前", "4 wk. ago"},
        {now.addMonths(-11), "11 months ago", "11个月前", "11 mo. ago"},
        {now.addYears(-1), "last year", "去年", "1 yr. ago"},
        {now.addYears(-3).addDays(-40), "3 years ago", "3年前", "3 yr. ago"},
        {QDateTime::fromSecsSinceEpoch(0), "", "", ""},
        {QDateTime(), "", "", ""},
    };
    for (const auto& [date, english, chinese, brief] : cases) {
        EXPECT_EQ(relativeDateText(date, now, false), QString(english));
        EXPECT_EQ(relativeDateText(date, now, true), QString(chinese));
        EXPECT_EQ(relativeDateText(date, now, false, DateStyle::Short), QString(brief));
    }
}

TEST(Dates, AbsoluteTextsAreWrittenAsInTheUsersLocale) {
    EXPECT_EQ(isoDay(now), "2024-03-15");
    // simplified() turns whatever white space the locale puts before PM into a plain space.
    EXPECT_EQ(dateTime(now).simplified(), "Mar 15, 2024, 12:00 PM");
}

}  // namespace
