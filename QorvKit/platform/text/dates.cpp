/*
 * Writes moments for people, either as a distance from another moment or as a calendar date, with
 * ICU supplying the wording for all but isoDay. For a distance, relativeDateText first rules out
 * missing dates and anything below a minute; then distance picks one unit with a signed count, and
 * a formatter for the language and style puts them into words. Calendar dates go through formats
 * that are built at first use from the system's locale and the interface language, and kept from
 * then on.
 */
#include "platform/text/dates.h"

#include "platform/text/language.h"

#include <unicode/datefmt.h>
#include <unicode/reldatefmt.h>

#include <array>
#include <clocale>
#include <memory>

namespace qorv {

namespace {

QString fromIcu(const icu::UnicodeString& text) {
    // ICU and Qt both hold UTF-16, so the units are copied as they are.
    return QString(reinterpret_cast<const QChar*>(text.getBuffer()), text.length());
}

const icu::RelativeDateTimeFormatter& formatter(bool chinese, DateStyle style) {
    static const auto make = [](const char* locale, UDateRelativeDateTimeFormatterStyle style) {
        UErrorCode status = U_ZERO_ERROR;
        return icu::RelativeDateTimeFormatter(icu::Locale(locale), nullptr, style, UDISPCTX_CAPITALIZATION_NONE, status);
    };
    static const std::array formatters{make("en_US", UDAT_STYLE_LONG), make("en_US", UDAT_STYLE_SHORT),
                                       make("zh_Hans", UDAT_STYLE_LONG), make("zh_Hans", UDAT_STYLE_SHORT)};
    // English comes first, and long before short in each pair: short Chinese is 2 + 1 = 3.
    return formatters[(chinese ? 2 : 0) + (style == DateStyle::Short ? 1 : 0)];
}

struct Distance {
    double count;                                  // below zero: in the past
    URelativeDateTimeUnit unit;
};

// What calendar and clocks on the wall show, as a date that counts without a time zone: Qt asks the system for it at each step.
QDateTime onTheWall(const QDateTime& moment) {
    const QDateTime local = moment.toLocalTime();
    return QDateTime(local.date(), local.time(), Qt::UTC);
}

// The largest unit of which at least one lies between the two.
Distance distance(const QDateTime& from, const QDateTime& to) {
    const int sign = from < to ? -1 : 1;
    const QDateTime date = onTheWall(from), now = onTheWall(to);
    // True if counting that far from now overshoots the date, which means that the last unit is
    // not complete.
    const auto passes = [&](const QDateTime& moment) { return sign < 0 ? moment < date : moment > date; };
    const QDate day = date.date(), today = now.date();

    // Seen from March 1, January 31 is 2 calendar months away, but two months back is January 1,
    // beyond the date, so 1 remains.
    int months = std::abs((day.year() - today.year()) * 12 + day.month() - today.month());
    if (months > 0 && passes(now.addMonths(sign * months))) months--;
    if (months >= 12) return {double(sign * (months / 12)), UDAT_REL_UNIT_YEAR};
    if (months > 0) return {double(sign * months), UDAT_REL_UNIT_MONTH};

    // Yesterday at 23:00, seen from 01:00, is one calendar day away, yet a full day back is
    // yesterday at 01:00. The days drop to 0, and the answer becomes 2 hours.
    qint64 days = std::abs(today.daysTo(day));
    if (days > 0 && passes(now.addDays(sign * days))) days--;
    if (days >= 7) return {double(sign * (days / 7)), UDAT_REL_UNIT_WEEK};
    if (days > 0) return {double(sign * days), UDAT_REL_UNIT_DAY};

    // Taken from the real moments and not from the wall, so that a clock change in between does
    // not distort it. 90 minutes give 1 hour.
    const qint64 minutes = std::abs(to.secsTo(from)) / 60;
    if (minutes >= 60) return {double(sign * (minutes / 60)), UDAT_REL_UNIT_HOUR};
    return {double(sign * minutes), UDAT_REL_UNIT_MINUTE};
}

bool isDate(const QDateTime& date) { return date.isValid() && date.toMSecsSinceEpoch() > 0; }

// Chinese is written in a Chinese interface, and only there.
icu::Locale userLocale() {
    // With nullptr this only asks for the locale and sets nothing.
    const std::string chosen = std::setlocale(LC_TIME, nullptr);
    const bool isPlain = chosen == "C" || chosen == "POSIX" || chosen.starts_with("C.");
    // With an English interface de_DE.UTF-8 is used as it stands; with a Chinese one it gives way
    // to China's locale.
    if (isPlain || chosen.starts_with("zh") != usesChinese())
        return usesChinese() ? icu::Locale::getChina() : icu::Locale::getUS();
    return icu::Locale::createCanonical(chosen.c_str());
}

QString written(const QDateTime& date, const icu::DateFormat& format) {
    icu::UnicodeString result;
    return fromIcu(format.format(UDate(date.toMSecsSinceEpoch()), result));
}

}  // namespace

QString relativeDateText(const QDateTime& date, const QDateTime& relativeTo, bool chinese, DateStyle style) {
    if (!isDate(date)) return {};
    // Counts in both directions, so a moment slightly in the future is "just now" as well.
    if (std::abs(date.msecsTo(relativeTo)) < 60'000) return chinese ? "刚刚" : "just now";
    const Distance away = distance(date, relativeTo);
    const auto& texts = formatter(chinese, style);
    icu::UnicodeString result;
    UErrorCode status = U_ZERO_ERROR;
    // format may choose a word such as "yesterday" for -1 day, while formatNumeric keeps the
    // number.
    if (style == DateStyle::Named) {
        texts.format(away.count, away.unit, result, status);
    } else {
        texts.formatNumeric(away.count, away.unit, result, status);
    }
    return fromIcu(result);
}

QString dateTime(const QDateTime& date) {
    static const std::unique_ptr<icu::DateFormat> format(
        icu::DateFormat::createDateTimeInstance(icu::DateFormat::kMedium, icu::DateFormat::kShort, userLocale()));
    return written(date, *format);
}

QString dateOnly(const QDateTime& date) {
    static const std::unique_ptr<icu::DateFormat> format(
        icu::DateFormat::createDateInstance(icu::DateFormat::kMedium, userLocale()));
    return written(date, *format);
}

QString isoDay(const QDateTime& date) { return date.toLocalTime().date().toString(Qt::ISODate); }

}  // namespace qorv
