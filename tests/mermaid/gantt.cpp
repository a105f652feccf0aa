/*
 * Checks the schedule read from a Gantt chart, and the dates and ticks of its axis, against tables
 * of expected text. Times are doubles, which one helper writes as text to the minute. Another puts
 * the header before a body, runs it through prepared and read, and reports the last task, so in
 * each row the task in question stands last.
 */
#include "mermaid/Gantt.h"

#include <gmock/gmock.h>

namespace qorv::Mermaid::Gantt {

namespace {

QString shown(double time) { return formatDate(time, u"%Y-%m-%d %H:%M"); }

// "start end" of the last task
QString lastTask(const QString& body) {
    const Chart chart = read(prepared("gantt\n" + body).lines);
    return shown(chart.tasks.back().start) + " " + shown(chart.tasks.back().end);
}

TEST(GanttSchedule, EndsOnTheDayThatACalendarSays) {
    // A month or year later without the same day ends on the last one there: 31 January plus 1M
    // gives 29 February. With weekends excluded, 2d from Friday the 5th uses Friday and Monday and
    // ends when Tuesday the 9th begins. inclusiveEndDates moves a written end date on by a day but
    // leaves a duration alone, and an end before the start becomes the start.
    const std::pair<QString, QString> cases[] = {
        {"A : 2024-01-31, 1M", "2024-01-31 00:00 2024-02-29 00:00"},
        {"A : 2024-02-29, 1y", "2024-02-29 00:00 2025-02-28 00:00"},
        {"A : 2024-01-01, 36h", "2024-01-01 00:00 2024-01-02 12:00"},
        {"A : 2024-01-01, 3d\nB : 5d", "2024-01-04 00:00 2024-01-09 00:00"},
        {"A : a, 2024-01-01, 3d\nB : b, 2024-01-01, 5d\nC : after a b, 1d", "2024-01-06 00:00 2024-01-07 00:00"},
        {"M : milestone, m, after B, 0d\nB : B, 2024-01-05, 1d\nC : 2024-01-01, until m", "2024-01-01 00:00 2024-01-06 00:00"},
        {"inclusiveEndDates\nA : 2024-01-01, 2024-01-03", "2024-01-01 00:00 2024-01-04 00:00"},
        {"inclusiveEndDates\nA : 2024-01-01, 2d", "2024-01-01 00:00 2024-01-03 00:00"},
        // Friday, and a weekend that does not count
        {"excludes weekends\nA : 2024-01-05, 1d", "2024-01-05 00:00 2024-01-08 00:00"},
        {"excludes weekends\nA : 2024-01-05, 2d", "2024-01-05 00:00 2024-01-09 00:00"},
        {"excludes weekends\nincludes 2024-01-06\nA : 2024-01-05, 2d", "2024-01-05 00:00 2024-01-08 00:00"},
        {"excludes weekends\nweekend friday\nA : 2024-01-04, 1d", "2024-01-04 00:00 2024-01-07 00:00"},
        {"excludes Monday, 2024-01-02\nA : 2023-12-31, 1d", "2023-12-31 00:00 2024-01-03 00:00"},
        {"dateFormat DD.MM.YYYY\nA : 2024/3/7, 1d", "2024-03-07 00:00 2024-03-08 00:00"},
        {"A : 2024-01-05, 2024-01-01", "2024-01-05 00:00 2024-01-05 00:00"},
    };
    for (const auto& [text, times] : cases) {
        SCOPED_TRACE(text.toStdString());
        EXPECT_EQ(lastTask(text), times);
    }
}

TEST(GanttTime, ReadsDatesAsTheirFormatSays) {
    // An empty third text means that the date is refused. MM wants two digits while M takes one,
    // parts absent from the format come from 1 January 1970, and 10:00+02:00 becomes 08:00.
    const std::tuple<QString, QString, QString> cases[] = {
        {"YYYY-MM-DD", " 2024-02-29 ", "2024-02-29 00:00"}, {"YYYY-MM-DD", "2023-02-29", ""},
        {"YYYY-MM-DD", "2024-2-5", ""},                     {"YYYY-M-D", "2024-2-5", "2024-02-05 00:00"},
        {"YYYY-MM-DD", "2024-02-29 10:00", ""},             {"DD MMM YYYY", "05 FEB 2024", "2024-02-05 00:00"},
        {"Do MMMM YY", "1st march 24", "2024-03-01 00:00"}, {"MMMM D", "May 3", "1970-05-03 00:00"},
        {"hh:mm A", "12:30 am", "1970-01-01 00:30"},        {"hh:mm A", "13:00 PM", ""},
        {"YYYY-MM-DDTHH:mmZZ", "2024-01-01T10:00+02:00", "2024-01-01 08:00"},
        {"X", "1700000000", "2023-11-14 22:13"},            {"X", "17e8", ""},
        {"[on] dddd DD.MM.YYYY", "on Friday 01.03.2024", "2024-03-01 00:00"}, {"", "2024", ""},
    };
    for (const auto& [format, text, time] : cases) {
        SCOPED_TRACE((format + " " + text).toStdString());
        const auto read = readDate(text, format);
        EXPECT_EQ(read ? shown(*read) : QString(), time);
    }
}

TEST(GanttTime, WritesDatesOnTheAxis) {
    const double time = *readDate(u"2024-03-05 09:07", u"YYYY-MM-DD HH:mm");
    // 5 March 2024 is day 65. Weeks of %W begin on Monday, the first on 1 January, so it lies in
    // week 10; those of %U begin on Sunday, the first on the 7th, which gives 09. An unknown
    // letter, or a % at the end, is written as it stands.
    const std::pair<QString, QString> cases[] = {{"%Y-%m-%d", "2024-03-05"},
                                                 {"%-m/%-d", "3/5"},
                                                 {"%e", " 5"},
                                                 {"%_H:%M", " 9:07"},
                                                 {"%I %p", "09 AM"},
                                                 {"%a %b %d", "Tue Mar 05"},
                                                 {"%j", "065"},
                                                 {"%s", "1709629620"},
                                                 {"%Q%", "%Q"},
                                                 {"%W %U %u %y", "10 09 2 24"},
                                                 {"%B %A %S.%L", "March Tuesday 00.000"}};
    for (const auto& [format, text] : cases) EXPECT_EQ(formatDate(time, format), text);
}

TEST(GanttTime, TicksAtRoundTimes) {
    const auto days = [](const Interval& interval, QStringView from, QStringView to) {
        QStringList result;
        for (double time : ticks(interval, *readCommonDate(from), *readCommonDate(to), 100))
            result.append(formatDate(time, u"%m-%d"));
        return result.join(' ');
    };
    EXPECT_EQ(days({1, Unit::day}, u"2024-01-01 12:00", u"2024-01-04"), "01-02 01-03 01-04");
    // Steps of days start anew with each month: the 31st is followed by the 1st, not by the 10th.
    EXPECT_EQ(days({10, Unit::day}, u"2024-01-01", u"2024-02-12"), "01-01 01-11 01-21 01-31 02-01 02-11");
    EXPECT_EQ(days({1, Unit::week}, u"2024-01-01", u"2024-01-31"), "01-07 01-14 01-21 01-28");
    EXPECT_EQ(days({1, Unit::week, 1}, u"2024-01-01", u"2024-01-21"), "01-01 01-08 01-15");
    EXPECT_EQ(days({3, Unit::month}, u"2024-01-15", u"2024-12-31"), "04-01 07-01 10-01");
    EXPECT_EQ(days({1, Unit::year}, u"2024-01-01", u"2025-12-31"), "01-01 01-01");
    // There is room for vastly more ticks of a millisecond; the last argument ends the list at
    // 1000.
    EXPECT_EQ(ticks({1, Unit::millisecond}, 0, 1e12, 1000).size(), 1000u);
}

// A thousand excluded days and a task of a hundred years must not take a second each.
TEST(GanttSchedule, IsQuickWithManyFreeDays) {
    QString text = "excludes weekends";
    // Every 37th day up to 999 * 37 = 36,963 days, about 101 years, so the excluded dates reach
    // past the 90 years of A.
    for (int i = 0; i < 1000; i++) text += ", " + formatDate((i * 37.0) * day, u"%Y-%m-%d");
    text += "\nA : 1970-01-01, 90y\n";
    // Each task waits for the next one, so the first can't be placed before the last, t500, is
    // known. With A and T that makes 502.
    for (int i = 0; i < 500; i++) text += QString("T%1 : t%1, after t%2, 1d\n").arg(i).arg(i + 1);
    text += "T : t500, 1970-01-01, 1d";
    EXPECT_EQ(read(prepared("gantt\n" + text).lines).tasks.size(), 502u);
}

}  // namespace
}  // namespace qorv::Mermaid::Gantt
