/*
 * Reads numbers from text and writes them without regard to the locale of the process. The parsers
 * take the whole text or give nothing. The writers build on each other: `byteCountText` uses
 * `trimmed`, which strips what `fixed` has written, and reads its own result back to choose the
 * unit.
 */
#include "platform/text/numbers.h"

#include "platform/text/language.h"
#include "platform/text/text.h"

#include <QLocale>

#include <charconv>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace qorv {

namespace {

bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }

QString withoutZeros(QString number) {
    // Without a point the zeros at the end count: "100" must not become "1".
    if (!number.contains(u'.')) return number;
    while (number.endsWith(u'0')) number.chop(1);
    if (number.endsWith(u'.')) number.chop(1);
    // A small negative value such as -0.001 with two digits goes from "-0.00" to "-0", and the
    // sign is dropped.
    return number == u"-0" ? u"0"_qs : number;
}

}  // namespace

std::optional<qint64> parseInt(QStringView text) {
    const bool plus = text.startsWith(u'+');
    const QByteArray digits = text.sliced(plus).toLatin1();
    // std::from_chars knows "-" but not "+", so the plus is skipped beforehand, and "+-5" has to
    // be refused here.
    if (digits.isEmpty() || (plus && digits.startsWith('-'))) return {};
    qint64 value = 0;
    const auto [end, problem] = std::from_chars(digits.begin(), digits.end(), value);
    // "12a" stops before its end and a number beyond 64 bits reports a problem; neither gives a
    // value.
    if (problem != std::errc() || end != digits.end()) return {};
    return value;
}

std::optional<double> parseDouble(QStringView text) {
    // strtod also takes leading blanks, "inf", "nan" and hexadecimal numbers; std::from_chars gives nothing beyond the range.
    const bool plain = std::all_of(text.begin(), text.end(), [](QChar c) {
        return isDigit(c) || c == u'.' || c == u'-' || c == u'+' || c == u'e' || c == u'E';
    });
    if (text.isEmpty() || !plain) return {};
    // Made once and kept for the life of the process. In this locale the decimal point is ".",
    // whatever setlocale has chosen.
    static const locale_t neutral = newlocale(LC_ALL_MASK, "C", nullptr);
    const QByteArray digits = text.toLatin1();
    char* end = nullptr;
    const double value = strtod_l(digits.constData(), &end, neutral);
    // The signs allowed above may still stand in the wrong order: "1-2" is read as far as "1" and
    // refused.
    if (end != digits.constData() + digits.size()) return {};
    return value;
}

QString shortest(double value, Point point) {
    const QString number = QString::number(value, 'f', QLocale::FloatingPointShortest);
    // Infinity and NaN stay as they are, since ".0" behind them would make no number.
    return point == Point::Always && std::isfinite(value) && !number.contains(u'.') ? number + u".0"_qs : number;
}

QString fixed(double value, int digits) {
    // The largest double has 309 digits before the point; with a sign, the point and 100 decimals
    // that makes 411 characters, so the conversion always fits.
    char buffer[512];
    const auto [end, problem] = std::to_chars(std::begin(buffer), std::end(buffer), value, std::chars_format::fixed,
                                              std::clamp(digits, 0, 100));
    return QString::fromLatin1(buffer, end - buffer);
}

QString trimmed(double value, int digits) { return withoutZeros(fixed(value, digits)); }

QString byteCountText(qint64 bytes) {
    if (bytes == 0) return say("Zero KB", "0 KB");
    if (bytes == 1) return say("1 byte", "1 字节");
    if (bytes < 1000) return fill(say("%1 bytes", "%1 字节"), bytes);
    struct Unit {
        const char* name;
        double size;
        int digits;
    };
    // Powers of 1000, each with its number of decimals. 12,600,000 bytes would be 12600 in KB, so
    // the loop moves on and shows 12.6 MB.
    constexpr Unit units[] = {{"KB", 1e3, 0}, {"MB", 1e6, 1}, {"GB", 1e9, 2}, {"TB", 1e12, 2}, {"PB", 1e15, 2}, {"EB", 1e18, 2}};
    const Unit* unit = units;
    // 999,600 bytes are 1 MB, not 1000 KB.
    const auto shown = [&] { return trimmed(double(bytes) / unit->size, unit->digits); };
    while (unit + 1 < std::end(units) && parseDouble(shown()) >= 1000) unit++;
    return shown() + u' ' + QLatin1String(unit->name);
}

double rounded(double value) { return std::round(value); }

int toInt(double value) {
    // Converting NaN or a value out of range to int is undefined in C++, so these cases must be
    // settled before the cast.
    if (std::isnan(value)) return 0;
    if (value <= std::numeric_limits<int>::min()) return std::numeric_limits<int>::min();
    if (value >= std::numeric_limits<int>::max()) return std::numeric_limits<int>::max();
    return int(value);
}

}  // namespace qorv
