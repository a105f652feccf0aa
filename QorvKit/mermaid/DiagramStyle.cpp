/*
 * Reads styles written in a diagram into a `Style` of optional fields and lays them over one
 * another. `parseStyle` cuts the text into declarations and sends colours through `parsePaint`,
 * lengths, dashes and font values through readers of their own. A colour or length that cannot be
 * read leaves its field empty, and `merge` then keeps what was there before, so the order in
 * `resolvedStyle` decides which value wins. Colours are numbers of the form 0xRRGGBBAA.
 */
#include "mermaid/DiagramStyle.h"

#include "mermaid/DiagramText.h"
#include "platform/text/numbers.h"

#include <QColor>

#include <algorithm>
#include <cmath>

namespace qorv::Mermaid {

namespace {

constexpr double widestStroke = 1000;              // a wider one only makes the picture too large to paint

std::optional<quint32> namedColor(const QString& name) {
    if (name == "rebeccapurple") return 0x663399ff;
    const bool isWord = std::all_of(name.begin(), name.end(), [](QChar c) { return c.isLetter(); });
    const QColor color = isWord ? QColor::fromString(name) : QColor();
    // `rgb()` is 0xAARRGGBB; the shift pushes its alpha out and makes room for an opaque one at
    // the end: red goes from 0xffff0000 to 0xff0000ff.
    return color.isValid() ? std::optional(color.rgb() << 8 | 0xff) : std::nullopt;
}

// The unit is cut off, not converted: "2px" and "2em" are both 2.
QStringView withoutUnit(QStringView text) {
    text = trim(text);
    while (!text.isEmpty() && (text.back() == u'%' || (text.back().unicode() < 0x80 && text.back().isLetter()))) text.chop(1);
    return text;
}

std::optional<double> parseLength(QStringView text) {
    const auto length = parseDouble(withoutUnit(text));
    if (!length || !(*length >= 0) || std::isinf(*length)) return {};
    return std::min(*length, widestStroke);
}

std::vector<double> parseDash(QStringView text) {
    std::vector<double> dash;
    for (QStringView piece : words(text)) {
        if (const auto length = parseLength(piece)) dash.push_back(*length);
    }
    // A pattern of zeros becomes an empty one, which still counts as given and replaces an earlier
    // dash in `merge`.
    const bool isDashed = std::any_of(dash.begin(), dash.end(), [](double length) { return length > 0; });
    return isDashed ? dash : std::vector<double>();
}

bool isBold(QStringView text) { return text == u"bold" || text == u"bolder" || parseUnsigned(text).value_or(0) >= 600; }
bool isItalic(QStringView text) { return text == u"italic" || text == u"oblique"; }

// Cut outside parentheses: "rgb(1,2,3)" is one value.
QList<QStringView> declarations(QStringView text) {
    QList<QStringView> result;
    qsizetype start = 0;
    int depth = 0;
    for (qsizetype i = 0; i <= text.size(); i++) {
        const QChar c = i < text.size() ? text[i] : u';';
        if (c == u'(') depth++;
        // Kept at 0 or more: after a stray ")" the separators would otherwise no longer cut.
        if (c == u')') depth = std::max(0, depth - 1);
        const bool ends = i == text.size() || (depth == 0 && (c == u',' || c == u';'));
        if (!ends) continue;
        result.append(text.sliced(start, i - start));
        start = i + 1;
    }
    return result;
}

// NaN has to be caught and the range set before the cast, since converting a value that the target
// type cannot hold is undefined.
quint32 colorByte(double value) { return std::isnan(value) ? 0 : quint32(std::clamp(std::round(value), 0.0, 255.0)); }

std::optional<double> component(QStringView text, double scale) {
    const auto percent = dropSuffix(u"%", text);
    const auto value = parseDouble(percent ? *percent : text);
    // "50%" with a scale of 255 is 127.5; a plain number is taken as it is.
    return value && percent ? std::optional(scale * *value / 100) : value;
}

quint32 rgbaOfHsl(double degrees, double saturation, double lightness, quint32 alpha) {
    // The second turn brings negative angles into range: -120 becomes 240.
    const double hue = std::fmod(std::fmod(degrees, 360) + 360, 360);
    const auto channel = [&](double shift) {
        const double k = std::fmod(shift + hue / 30, 12);
        const double strength = saturation * std::min(lightness, 1 - lightness);
        // For 120 degrees, full saturation and lightness 0.5, `strength` is 0.5 and `k` is 4, 0
        // and 8 for red, green and blue; the limited term is 1, -1 and 1, which makes the channels
        // 0, 255 and 0.
        return colorByte(255 * (lightness - strength * std::max(-1.0, std::min({k - 3, 9 - k, 1.0}))));
    };
    return channel(0) << 24 | channel(8) << 16 | channel(4) << 8 | alpha;
}

std::optional<quint32> hexColor(QStringView digits) {
    const bool isHex =
        std::all_of(digits.begin(), digits.end(), [](QChar c) { return QStringView(u"0123456789abcdef").contains(c); });
    if (!isHex) return {};
    QString full;
    if (digits.size() == 3 || digits.size() == 4) {
        // The short notation doubles its digits: "f80" becomes "ff8800", then "ff8800ff" with an
        // opaque alpha. Lengths other than 3, 4, 6 and 8 fail.
        for (QChar c : digits) full += QString(2, c);
    } else {
        full = digits.toString();
    }
    if (full.size() == 6) full += "ff";
    return full.size() == 8 ? std::optional(full.toUInt(nullptr, 16)) : std::nullopt;
}

std::optional<quint32> colorFunction(QStringView name, QStringView arguments) {
    while (arguments.endsWith(u')')) arguments.chop(1);
    // Commas and the slash before an opacity turn into spaces, so that both notations read alike.
    // The string has to outlive `values`, which point into it.
    const QString spaced = arguments.toString().replace(u',', u' ').replace(u'/', u' ');
    const QList<QStringView> values = words(spaced);
    if (values.size() < 3) return {};
    const auto opacity = values.size() > 3 ? component(values[3], 1) : 1;
    if (!opacity) return {};
    const quint32 alpha = colorByte(*opacity * 255);

    if (name == u"rgb" || name == u"rgba") {
        const auto red = component(values[0], 255), green = component(values[1], 255), blue = component(values[2], 255);
        if (!red || !green || !blue) return {};
        return colorByte(*red) << 24 | colorByte(*green) << 16 | colorByte(*blue) << 8 | alpha;
    }
    if (name == u"hsl" || name == u"hsla") {
        const auto hue = parseDouble(dropSuffix(u"deg", values[0]).value_or(values[0]));
        const auto saturation = component(values[1], 1), lightness = component(values[2], 1);
        if (!hue || !saturation || !lightness) return {};
        return rgbaOfHsl(*hue, std::clamp(*saturation, 0.0, 1.0), std::clamp(*lightness, 0.0, 1.0), alpha);
    }
    return {};
}

std::optional<quint32> parseColor(const QString& text) {
    if (const auto digits = dropPrefix(u"#", text)) return hexColor(*digits);
    if (const auto call = splitFirst(text, u'(')) return colorFunction(trim(call->first), call->second);
    return namedColor(text);
}

}  // namespace

void Style::merge(const Style& later) {
    const auto take = [](auto& mine, const auto& other) {
        if (other) mine = other;
    };
    take(fill, later.fill);
    take(stroke, later.stroke);
    take(color, later.color);
    take(strokeWidth, later.strokeWidth);
    take(dash, later.dash);
    take(bold, later.bold);
    take(italic, later.italic);
}

std::optional<MermaidPaint> parsePaint(QStringView text) {
    const QString name = asciiLowercased(trim(text));
    // "none" is a value of its own and replaces an earlier paint, while an unreadable colour
    // returns nothing and leaves it. The test has to come before `namedColor`, which would make
    // "transparent" an opaque black.
    if (name == u"none" || name == u"transparent") return MermaidPaint();
    const auto color = parseColor(name);
    return color ? std::optional(MermaidPaint::rgba(*color)) : std::nullopt;
}

Style parseStyle(QStringView text) {
    Style style;
    for (QStringView declaration : declarations(text)) {
        const auto parts = splitFirst(declaration, u':');
        if (!parts) continue;
        const QString key = asciiLowercased(trim(parts->first));
        // The mark is dropped and gives no precedence; order alone decides.
        QStringView value = trim(parts->second);
        while (const auto plain = dropSuffix(u"!important", value)) value = trim(*plain);

        if (key == u"fill" || key == u"background" || key == u"background-color") style.fill = parsePaint(value);
        if (key == u"stroke" || key == u"border-color") style.stroke = parsePaint(value);
        if (key == u"stroke-width" || key == u"border-width") style.strokeWidth = parseLength(value);
        if (key == u"stroke-dasharray") style.dash = parseDash(value);
        if (key == u"color") style.color = parsePaint(value);
        if (key == u"font-weight") style.bold = isBold(value);
        if (key == u"font-style") style.italic = isItalic(value);
    }
    return style;
}

Style resolvedStyle(const QStringList& classes, const Style& own, const ClassDefinitions& definitions) {
    // The default comes first, then the classes in their order, then the own style: a fill from a
    // class stays if the own style sets just a stroke.
    Style style = definitions.value("default");
    for (const QString& name : classes) style.merge(definitions.value(name));
    style.merge(own);
    return style;
}

}  // namespace qorv::Mermaid
