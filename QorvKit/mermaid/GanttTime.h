// Dates and durations as Gantt charts write them. A time is a number of milliseconds since 1970 on the wall clock: no time
// zone plays a part, and each day has 24 hours.

#pragma once

#include <QString>

#include <optional>
#include <vector>

namespace qorv::Mermaid::Gantt {

constexpr double day = 86'400'000;
constexpr double furthest = 8.64e15;               // times beyond are not worked with

enum class Unit { millisecond, second, minute, hour, day, week, month, year };

struct Duration {
    double amount = 0;
    Unit unit = Unit::day;
};

struct Interval {                                  // between the ticks of an axis
    qint64 every = 1;
    Unit unit = Unit::day;
    int weekStart = 0;                             // where ticks of whole weeks stand; 0 is Sunday
    bool operator==(const Interval&) const = default;
};

std::optional<double> readDate(QStringView text, QStringView format);          // "YYYY-MM-DD", "D MMM", …
std::optional<double> readCommonDate(QStringView text);                        // in one of the usual formats
std::optional<Duration> readDuration(QStringView);                             // "3d", "1.5h", "2M"
std::optional<Interval> readInterval(QStringView);                             // "2week"

double later(double time, const Duration&);        // a month ends on its last day: 31 January and a month is 29 February
qint64 dayOf(double time);                         // since 1970
int weekdayOf(qint64 day);                         // 0 is Sunday
std::optional<int> weekdayNamed(QStringView);

std::vector<double> ticks(const Interval&, double from, double to, size_t most);       // at round times
QString formatDate(double time, QStringView format);           // "%Y-%m-%d"

}  // namespace qorv::Mermaid::Gantt
