// Dates as people read them. Main thread.

#pragma once

#include <QDateTime>
#include <QString>

namespace qorv {

enum class DateStyle {
    Named,                                         // "yesterday", "2 hours ago"
    Short,                                         // "3 hr. ago"
};
// "just now" below a minute; empty for 1970 and before, which stand for "no date".
QString relativeDateText(const QDateTime& date, const QDateTime& relativeTo, bool chinese, DateStyle = DateStyle::Named);
QString dateTime(const QDateTime&);                // in the user's locale: "Nov 14, 2023, 10:13 PM"
QString dateOnly(const QDateTime&);                // "Nov 14, 2023"
QString isoDay(const QDateTime&);                  // "2023-11-14" in local time, whatever the locale

}  // namespace qorv
