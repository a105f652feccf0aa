/*
 * Reads dates, durations and tick intervals from text, moves times by them, lists the round times
 * of an axis and writes times out by a pattern. DateReader consumes a text and its format side by
 * side from the front: read() repeats readNext(), whose tokens fill fields, and result() checks
 * those fields together once both are used up. Calendar work goes through whole day numbers:
 * dayOf() cuts a time down to one, dateOf() and timeOf() turn it into a date and back, and the
 * remainder is the time of day. Text that does not fit gives an empty optional instead of a
 * partial value.
 */
#include "mermaid/GanttTime.h"

#include "mermaid/DiagramText.h"
#include "platform/text/numbers.h"

#include <algorithm>
#include <chrono>
#include <cmath>

namespace qorv::Mermaid::Gantt {

namespace {

using namespace std::chrono;

constexpr QStringView monthNames[] = {u"January", u"February", u"March", u"April", u"May", u"June",
                                      u"July", u"August", u"September", u"October", u"November", u"December"};
// Sunday comes first so that an index here equals what weekdayOf() answers; weekdayNamed() returns
// the index as it is.
constexpr QStringView weekdayNames[] = {u"Sunday", u"Monday", u"Tuesday", u"Wednesday", u"Thursday", u"Friday", u"Saturday"};

double timeOf(const year_month_day& date) { return double(sys_days(date).time_since_epoch().count()) * day; }
year_month_day dateOf(qint64 number) { return year_month_day(sys_days(days(number))); }

// ---- reading dates

// Reads a text along a format. Each step answers whether the text goes on as the format says.
class DateReader {
   public:
    DateReader(QStringView text, QStringView format) : text(trim(text)), format(trim(format)) {}

    // A timestamp token ends the reading at once: it takes all the remaining text and drops the
    // fields read so far. Otherwise text left over after the format is a failure, which is what
    // lets readCommonDate() tell a date from a date with a time.
    std::optional<double> read() {
        while (!format.isEmpty()) {
            if (format[0] == u'X' || format[0] == u'x') return readTimestamp(format[0] == u'X' ? 1000 : 1);
            if (!readNext()) return {};
        }
        return text.isEmpty() ? result() : std::nullopt;
    }

   private:
    bool readNext() {
        // Text in brackets is matched letter by letter, so its letters are not taken for tokens. A
        // bracket that is not closed fails the reading.
        if (const auto literal = dropPrefix(u"[", format)) {
            const auto parts = splitFirst(*literal, u']');
            if (!parts) return false;
            format = parts->second;
            return skip(parts->first);
        }
        struct Token {
            QStringView name;
            bool (DateReader::*read)();
        };
        // Longer ones stand before those that they begin with.
        static constexpr Token tokens[] = {{u"YYYY", &DateReader::readYear},
                                           {u"MMMM", &DateReader::readMonthName},
                                           {u"dddd", &DateReader::skipWeekday},
                                           {u"SSS", &DateReader::readThousandths},
                                           {u"MMM", &DateReader::readShortMonthName},
                                           {u"ddd", &DateReader::skipWeekday},
                                           {u"YY", &DateReader::readShortYear},
                                           {u"MM", &DateReader::readFullMonth},
                                           {u"Do", &DateReader::readOrdinal},
                                           {u"DD", &DateReader::readFullDay},
                                           {u"HH", &DateReader::readFullHour},
                                           {u"hh", &DateReader::readFullHour},
                                           {u"mm", &DateReader::readFullMinute},
                                           {u"ss", &DateReader::readFullSecond},
                                           {u"SS", &DateReader::readHundredths},
                                           {u"dd", &DateReader::skipWeekday},
                                           {u"ZZ", &DateReader::readZone},
                                           {u"M", &DateReader::readMonth},
                                           {u"D", &DateReader::readDay},
                                           {u"H", &DateReader::readHour},
                                           {u"h", &DateReader::readHour},
                                           {u"m", &DateReader::readMinute},
                                           {u"s", &DateReader::readSecond},
                                           {u"S", &DateReader::readTenths},
                                           {u"A", &DateReader::readHalf},
                                           {u"a", &DateReader::readHalf}};
        for (const auto& [name, read] : tokens) {
            if (!format.startsWith(name)) continue;
            format = format.sliced(name.size());
            return (this->*read)();
        }
        // What begins no token stands for itself, such as the dashes and the T in
        // YYYY-MM-DDTHH:mm.
        const QStringView same = format.first(1);
        format = format.sliced(1);
        return skip(same);
    }

    // On a mismatch the text stays where it was, so callers can try one alternative after another,
    // as readOrdinal() and readZone() do.
    bool skip(QStringView expected) {
        if (!text.startsWith(expected)) return false;
        text = text.sliced(expected.size());
        return true;
    }

    bool isDigit(qsizetype at) const { return at < text.size() && text[at] >= u'0' && text[at] <= u'9'; }

    // Takes as many digits as there are, up to the most allowed: from "123" with a most of 2 it
    // reads 12 and leaves "3". With too few digits the text stays put but the field is already
    // overwritten, which does no harm as the whole reading then fails.
    bool digits(int& field, int least, int most) {
        int count = 0;
        field = 0;
        for (; count < most && isDigit(count); count++) field = 10 * field + text[count].unicode() - '0';
        if (count < least) return false;
        text = text.sliced(count);
        return true;
    }

    bool readYear() { return digits(year, 4, 4); }
    bool readShortYear() {
        const bool isRead = digits(year, 2, 2);
        // Two digits fall between 1969 and 2068: 68 becomes 2068 and 69 becomes 1969.
        year += year < 69 ? 2000 : 1900;
        return isRead;
    }
    bool readFullMonth() { return digits(month, 2, 2); }
    bool readMonth() { return digits(month, 1, 2); }
    bool readFullDay() { return digits(dayOfMonth, 2, 2); }
    bool readDay() { return digits(dayOfMonth, 1, 2); }
    bool readFullHour() { return digits(hour, 2, 2); }
    bool readHour() { return digits(hour, 1, 2); }
    bool readFullMinute() { return digits(minute, 2, 2); }
    bool readMinute() { return digits(minute, 1, 2); }
    bool readFullSecond() { return digits(second, 2, 2); }
    bool readSecond() { return digits(second, 1, 2); }
    // The unit brings digits to milliseconds: "25" read as hundredths gives 25 * 10 = 250, and "7"
    // read as tenths gives 700.
    bool readFraction(int count, int unit) {
        const bool isRead = digits(thousandths, count, count);
        thousandths *= unit;
        return isRead;
    }
    bool readThousandths() { return readFraction(3, 1); }
    bool readHundredths() { return readFraction(2, 10); }
    bool readTenths() { return readFraction(1, 100); }
    // The ending is not compared with the number; one of the four has to follow.
    bool readOrdinal() { return digits(dayOfMonth, 1, 2) && (skip(u"st") || skip(u"nd") || skip(u"rd") || skip(u"th")); }

    bool readMonthName(qsizetype length) {
        const QString rest = asciiLowercased(text);
        for (int i = 0; i < 12; i++) {
            // The length is capped at the name's own, so 100 asks for full names and 3 for their
            // beginnings. "June" read by MMM loses only "Jun", and the "e" left over has to be
            // matched by the format.
            const QStringView name = monthNames[i].first(std::min(length, monthNames[i].size()));
            if (!rest.startsWith(asciiLowercased(name))) continue;
            month = i + 1;
            text = text.sliced(name.size());
            return true;
        }
        return false;
    }
    bool readMonthName() { return readMonthName(100); }
    bool readShortMonthName() { return readMonthName(3); }

    // The weekday is passed over, not compared with the date: a run of letters will do, but there
    // has to be at least one.
    bool skipWeekday() {
        const auto end = std::find_if(text.begin(), text.end(), [](QChar c) { return !c.isLetter(); });
        const bool isThere = end != text.begin();
        text = text.sliced(end - text.begin());
        return isThere;
    }

    bool readZone() {
        // The sign has to be looked at before skip() takes it off the text.
        const bool isWest = text.startsWith(u'-');
        int hours = 0, minutes = 0;
        if (!skip(u"+") && !skip(u"-")) return false;
        if (!digits(hours, 2, 2)) return false;
        // The answer is ignored because the colon is optional: "+05:30" and "+0530" both give 330
        // minutes, "-0330" gives -210.
        skip(u":");
        if (!digits(minutes, 2, 2)) return false;
        zone = (isWest ? -1 : 1) * (60 * hours + minutes);
        return true;
    }

    bool readHalf() {
        const QString name = asciiLowercased(text.first(std::min<qsizetype>(2, text.size())));
        if (name != u"am" && name != u"pm") return false;
        // Only noted here, since the hour may come later in the format; result() puts the two
        // together.
        half = name == u"am" ? 0 : 12;
        text = text.sliced(2);
        return true;
    }

    std::optional<double> readTimestamp(double unit) const {
        const auto value = parseDouble(text);
        // Exponents are refused, so "1e3" is no timestamp. The limit is compared after scaling
        // because it is in milliseconds.
        if (!value || text.contains(u'e') || text.contains(u'E') || std::abs(*value * unit) > furthest) return {};
        return *value * unit;
    }

    std::optional<double> result() {
        // With a half of the day the hour has to be one from a 12-hour clock. The remainder turns
        // 12 into 0 first, so 12 am becomes 0, 12 pm becomes 12 and 3 pm becomes 15. This changes
        // the field, so result() may run only once for a reader.
        if (half && (hour < 1 || hour > 12)) return {};
        if (half) hour = hour % 12 + *half;
        // The chrono types are spelled out because the fields year and month, and the constant day
        // from the header, hide their short names.
        const year_month_day date{std::chrono::year(year), std::chrono::month(unsigned(month)),
                                  std::chrono::day(unsigned(dayOfMonth))};
        // Refuses days that the month lacks, such as 30 February. Upper bounds are enough for the
        // clock, as digits() yields nothing negative.
        if (!date.ok() || hour > 23 || minute > 59 || second > 59) return {};
        // The zone is subtracted to get to offset zero: 12:00 at +05:30 is 720 - 330 = 390
        // minutes, which is 06:30.
        return timeOf(date) + ((hour * 60.0 + minute - zone) * 60 + second) * 1000 + thousandths;
    }

    QStringView text, format;                      // what is left of them
    // Parts that the format does not name keep these values, so "HH:mm" alone gives a time on 1
    // January 1970.
    int year = 1970, month = 1, dayOfMonth = 1, hour = 0, minute = 0, second = 0, thousandths = 0;
    int zone = 0;                                  // minutes
    std::optional<int> half;                       // of the day: what it adds to the hour
};

// ---- arithmetic

double monthsLater(double time, qint64 count) {
    const qint64 number = dayOf(time);
    const year_month_day date = dateOf(number), moved = date + months(count);
    // Adding months keeps the day of the month even where there is none: 31 May and one month
    // gives 31 June, which is not ok and becomes 30 June. The time of day is carried over
    // unchanged.
    const year_month_day last = moved.year() / moved.month() / std::chrono::last;
    return timeOf(moved.ok() ? moved : last) + time - double(number) * day;
}

// Months and years have no fixed length and must not be asked for: they would get that of a day.
// Both callers, later() and ticks(), deal with them beforehand.
double lengthOf(Unit unit) {
    switch (unit) {
        case Unit::millisecond: return 1;
        case Unit::second: return 1000;
        case Unit::minute: return 60'000;
        case Unit::hour: return 3'600'000;
        case Unit::week: return 7 * day;
        default: return day;
    }
}

bool isTick(qint64 number, const Interval& interval) {
    // Day 0 was a Thursday, hence the 4. With weeks from Monday, day 4 gives 4 + 4 - 1 = 7, a
    // whole week. For every second week, day 4 is week 1 and is left out, while day 11 is week 2
    // and gets a tick.
    const qint64 days = number + 4 - interval.weekStart;       // since the beginning of a week
    if (interval.unit == Unit::week) return days % 7 == 0 && days / 7 % interval.every == 0;
    // Steps of days are counted from the first of each month and start anew there: every 10 days
    // gives the 1st, 11th, 21st and 31st, then the 1st again.
    return (unsigned(dateOf(number).day()) - 1) % interval.every == 0;
}

std::vector<double> monthTicks(qint64 every, double from, double to, size_t most) {
    // Bounds the walk for intervals so long that ticks are rare and neither the end nor the number
    // of ticks stops it soon.
    constexpr int furthestMonth = 120'000;
    const year_month_day start = dateOf(dayOf(from));
    std::vector<double> result;
    for (int i = 0; i <= furthestMonth && result.size() < most; i++) {
        const year_month_day first = start.year() / start.month() / 1 + months(i);
        const double time = timeOf(first);
        if (time > to) break;
        // Months are counted through from year 0, so ticks stay at the same months wherever the
        // axis begins: every 3 gives January, April, July and October. The first month usually
        // begins before the axis does, hence the check against its start.
        const qint64 number = int(first.year()) * 12 + qint64(unsigned(first.month())) - 1;
        if (time >= from && number % every == 0) result.push_back(time);
    }
    return result;
}

}  // namespace

std::optional<double> readDate(QStringView text, QStringView format) { return DateReader(text, format).read(); }

std::optional<double> readCommonDate(QStringView text) {
    for (QStringView format : {u"YYYY-MM-DD", u"YYYY-MM-DDTHH:mm", u"YYYY-MM-DDTHH:mm:ss", u"YYYY-MM-DD HH:mm",
                               u"YYYY-MM-DD HH:mm:ss", u"YYYY/MM/DD", u"YYYY/M/D"}) {
        // The next format is tried whenever one leaves text over: "2024-03-05T14:30" fails the
        // first with "T14:30" left and fits the second.
        if (const auto date = readDate(text, format)) return date;
    }
    return {};
}

std::optional<Duration> readDuration(QStringView text) {
    constexpr std::pair<QStringView, Unit> units[] = {{u"ms", Unit::millisecond}, {u"s", Unit::second}, {u"m", Unit::minute},
                                                      {u"h", Unit::hour}, {u"d", Unit::day}, {u"w", Unit::week},
                                                      {u"M", Unit::month}, {u"y", Unit::year}};
    // The number ends at the first character that is neither digit nor point, and the rest has to
    // be a unit exactly: "3 d" fails because of the blank, and "m" is minutes while "M" is months.
    const auto end =
        std::find_if(text.begin(), text.end(), [](QChar c) { return c != u'.' && (c < u'0' || c > u'9'); }) - text.begin();
    const auto amount = parseDouble(text.first(end));
    const auto unit =
        std::find_if(std::begin(units), std::end(units), [&](const auto& one) { return one.first == text.sliced(end); });
    if (!amount || unit == std::end(units)) return {};
    return Duration{*amount, unit->second};
}

std::optional<Interval> readInterval(QStringView text) {
    constexpr std::pair<QStringView, Unit> units[] = {{u"millisecond", Unit::millisecond},
                                                      {u"second", Unit::second},
                                                      {u"minute", Unit::minute},
                                                      {u"hour", Unit::hour},
                                                      {u"day", Unit::day},
                                                      {u"week", Unit::week},
                                                      {u"month", Unit::month}};
    const auto end = std::find_if(text.begin(), text.end(), [](QChar c) { return c < u'0' || c > u'9'; }) - text.begin();
    const auto every = parseUnsigned(text.first(end));
    const auto unit =
        std::find_if(std::begin(units), std::end(units), [&](const auto& one) { return one.first == text.sliced(end); });
    // Zero would make ticks() divide by zero. The upper limit keeps products such as 12 * every
    // far within 64 bits.
    if (!every || *every == 0 || *every >= qint64(1) << 32 || unit == std::end(units)) return {};
    return Interval{*every, unit->second};
}

double later(double time, const Duration& duration) {
    if (duration.unit != Unit::month && duration.unit != Unit::year) return time + duration.amount * lengthOf(duration.unit);
    // Answers a time past furthest instead of asking the calendar for it.
    if (duration.amount > 1e5) return furthest * 2;            // beyond the calendar
    // The calendar moves by whole months only, so fractions are rounded: half a year is 6 months,
    // 1.2 months is 1.
    return monthsLater(time, qint64(std::round(duration.amount * (duration.unit == Unit::year ? 12 : 1))));
}

// Rounds down, not towards zero, so that a millisecond before 1970 belongs to day -1.
qint64 dayOf(double time) { return qint64(std::floor(time / day)); }

// Adding 7 after the first remainder keeps days before 1970 in range: day -5 gives -1, then 6, a
// Saturday.
int weekdayOf(qint64 number) { return int(((number + 4) % 7 + 7) % 7); }

std::optional<int> weekdayNamed(QStringView name) {
    const auto found = std::find_if(std::begin(weekdayNames), std::end(weekdayNames),
                                    [&](QStringView one) { return asciiLowercased(one) == asciiLowercased(name); });
    return found == std::end(weekdayNames) ? std::nullopt : std::optional(int(found - std::begin(weekdayNames)));
}

std::vector<double> ticks(const Interval& interval, double from, double to, size_t most) {
    if (interval.unit == Unit::month) return monthTicks(interval.every, from, to, most);
    if (interval.unit == Unit::year) return monthTicks(12 * interval.every, from, to, most);
    std::vector<double> result;
    if (interval.unit < Unit::day) {
        const double step = double(interval.every) * lengthOf(interval.unit);
        // Starts at a multiple of the step since 1970, not at the beginning of the axis: from 5000
        // with a step of 2000 the first tick is at 6000.
        for (double time = std::ceil(from / step) * step; time <= to && result.size() < most; time += step)
            result.push_back(time);
        return result;
    }
    constexpr int furthestDay = 400'000;
    const qint64 first = qint64(std::ceil(from / day));
    for (qint64 number = first; double(number) * day <= to && number - first < furthestDay && result.size() < most; number++) {
        if (isTick(number, interval)) result.push_back(double(number) * day);
    }
    return result;
}

QString formatDate(double time, QStringView format) {
    const qint64 number = dayOf(time);
    const year_month_day date = dateOf(number);
    const int month = int(unsigned(date.month())) - 1, weekday = weekdayOf(number);
    // Milliseconds since midnight, from which the hour, minute, second and fraction are cut.
    const qint64 thousandths = qint64(std::round(time - double(number) * day)), hour = thousandths / 3'600'000;
    const qint64 dayOfYear = number - dayOf(timeOf(date.year() / 1 / 1)) + 1;

    QString result;
    for (qsizetype i = 0; i < format.size(); i++) {
        if (format[i] != u'%') {
            result += format[i];
            continue;
        }
        if (++i == format.size()) break;
        // A flag may stand between the percent sign and the letter and changes the filling. A
        // pattern that ends before its letter loses the unfinished part.
        const QChar flag = QStringView(u"-0_").contains(format[i]) ? format[i++] : QChar();
        if (i == format.size()) break;
        const auto padded = [&](qint64 value, int width, QChar fill = u'0') {
            // A flag overrides the filling of the letter itself: the 5th is "05" with %d, " 5"
            // with %e or %_d, and "5" with %-d.
            const QChar chosen = flag == u'0' ? u'0' : flag == u'_' ? u' ' : fill;
            result += flag == u'-' ? QString::number(value) : QString::number(value).rightJustified(width, chosen);
        };
        switch (format[i].unicode()) {
            case '%': result += u'%'; break;
            case 'a': result += weekdayNames[weekday].first(3); break;
            case 'A': result += weekdayNames[weekday]; break;
            case 'b':
            case 'h': result += monthNames[month].first(3); break;
            case 'B': result += monthNames[month]; break;
            case 'd': padded(unsigned(date.day()), 2); break;
            case 'e': padded(unsigned(date.day()), 2, u' '); break;
            case 'H': padded(hour, 2); break;
            // Maps 0 to 12, 12 to 12 and 13 to 1.
            case 'I': padded((hour + 11) % 12 + 1, 2); break;
            case 'j': padded(dayOfYear, 3); break;
            case 'L': padded(thousandths % 1000, 3); break;
            case 'm': padded(month + 1, 2); break;
            case 'M': padded(thousandths / 60'000 % 60, 2); break;
            case 'p': result += hour < 12 ? u"AM" : u"PM"; break;
            case 's': result += QString::number(qint64(std::floor(time / 1000))); break;
            case 'S': padded(thousandths / 1000 % 60, 2); break;
            // Weeks begin on Sunday, and days before the first Sunday are in week 0: a 1 January
            // on a Monday gives (1 + 6 - 1) / 7 = 0, and the 7th gives 13 / 7 = 1. %W does the
            // same with Monday counted as 0.
            case 'U': padded((dayOfYear + 6 - weekday) / 7, 2); break;
            case 'u': result += QString::number(weekday == 0 ? 7 : weekday); break;
            case 'W': padded((dayOfYear + 6 - (weekday + 6) % 7) / 7, 2); break;
            case 'w': result += QString::number(weekday); break;
            case 'y': padded((int(date.year()) % 100 + 100) % 100, 2); break;
            case 'Y': result += QString::number(int(date.year())); break;
            default: result += u'%', result += format[i];
        }
    }
    return result;
}

}  // namespace qorv::Mermaid::Gantt
