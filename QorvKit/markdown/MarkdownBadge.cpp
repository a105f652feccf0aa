/*
 * Reads a badge's label, message and colour out of the path of its address and paints them as two
 * coloured segments side by side. The function of() splits and decodes the path, and gives nothing
 * for addresses of another form. size() and draw() both take their widths from segmentWidth and
 * the same font, so a place of the measured size fits the text.
 */
#include "markdown/MarkdownBadge.h"

#include "platform/drawing/fonts.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <QPainterPath>
#include <QUrl>

namespace qorv {

namespace {

constexpr double height = 20, margin = 6;

const Font& badgeFont() {
    static const Font only = font(11, Weight::Medium);
    return only;
}

// An empty text takes no margins either, so a badge without a label is its message alone. A text
// 30.2 wide gives 31 + 12 = 43.
double segmentWidth(const QString& text) { return text.isEmpty() ? 0 : std::ceil(widthOf(text, badgeFont())) + 2 * margin; }

QColor colourOf(const QString& name) {
    static const QHash<QString, QRgb> named = {{"brightgreen", 0x44CC11},   {"green", 0x97CA00},     {"yellowgreen", 0xA4A61D},
                                               {"yellow", 0xDFB317},        {"orange", 0xFE7D37},    {"red", 0xE05D44},
                                               {"blue", 0x007EC6},          {"lightgrey", 0x9F9F9F}, {"lightgray", 0x9F9F9F},
                                               {"grey", 0x555555},          {"gray", 0x555555},      {"blueviolet", 0x8A2BE2},
                                               {"success", 0x44CC11},       {"important", 0xFE7D37}, {"critical", 0xE05D44},
                                               {"informational", 0x007EC6}, {"inactive", 0x9F9F9F},  {"black", 0x000000},
                                               {"white", 0xFFFFFF},         {"purple", 0x800080},    {"pink", 0xFFC0CB}};
    const QString lowered = lower(name);
    if (const auto found = named.constFind(lowered); found != named.constEnd()) return QColor::fromRgb(*found);
    // Only three or six hexadecimal digits count as a colour; other unknown words become the grey
    // of "inactive".
    const bool isHex = (name.size() == 3 || name.size() == 6) &&
                       std::ranges::all_of(lowered, [](QChar c) { return QStringView(u"0123456789abcdef").contains(c); });
    return isHex ? QColor('#' + lowered) : QColor::fromRgb(named["inactive"]);
}

// "my--lib_core-ok-blue": dashes separate, double ones are meant; so with "_", which is a blank.
QStringList partsOf(const QString& path) {
    // There is a part from the start, so last() is valid even for an empty path.
    QStringList parts = {""};
    for (qsizetype i = 0; i < path.size(); i++) {
        const QChar c = path[i];
        // Pairs are taken from the left: "a---b" is a meant dash, then a separating one, which
        // gives "a-" and "b".
        const bool isDouble = (c == '-' || c == '_') && i + 1 < path.size() && path[i + 1] == c;
        if (isDouble) i++;
        if (c == '-' && !isDouble) parts += "";
        else parts.last() += c == '_' && !isDouble ? QChar(' ') : c;
    }
    // Decoded after the splitting, so that a character which comes out of an escape neither
    // separates nor turns into a blank. A part that cannot be decoded stays as written.
    for (QString& part : parts)
        if (const auto bytes = percentDecode(part)) part = decode(*bytes);
    return parts;
}

}  // namespace

std::optional<MarkdownBadge> MarkdownBadge::of(const QString& address) {
    const QUrl url(address, QUrl::StrictMode);
    const QString host = url.host().toLower(), path = url.path(QUrl::FullyEncoded);
    const auto badge = path.indexOf("/badge/");
    if ((host != "img.shields.io" && host != "shields.io") || badge < 0) return {};
    QString name = path.sliced(badge + 7);
    for (const char* ending : {".svg", ".png"})
        if (name.endsWith(QLatin1String(ending))) name.chop(4);
    const QStringList parts = partsOf(name);
    // "passing-green" has a message and a colour, "build-passing-green" a label before them.
    if (parts.size() < 2 || parts.size() > 3) return {};
    return MarkdownBadge{parts.size() == 3 ? parts[0] : "", parts[parts.size() - 2], colourOf(parts.last())};
}

QSizeF MarkdownBadge::size() const { return {segmentWidth(label) + segmentWidth(message), height}; }

void MarkdownBadge::draw(QPainter& painter, const QRectF& place) const {
    const double labelWidth = segmentWidth(label);
    painter.save();
    QPainterPath shape;
    shape.addRoundedRect(place, 4, 4);
    // Intersecting keeps what the caller has clipped already; restore() then lifts the rounded
    // corners before the text is written.
    painter.setClipPath(shape, Qt::IntersectClip);
    painter.fillRect(QRectF(place.x(), place.y(), labelWidth, place.height()), QColor(0x55, 0x55, 0x55));
    painter.fillRect(place.adjusted(labelWidth, 0, 0, 0), colour);
    painter.restore();

    const FontSizes sizes = measure(badgeFont());
    const double baseline = place.y() + std::round((place.height() - std::ceil(sizes.height())) / 2) + sizes.ascent;
    // Weighted brightness from 0 to 255: "yellow" has about 174 and gets dark ink, "brightgreen"
    // about 142 and gets white.
    const bool isLight = 0.299 * colour.red() + 0.587 * colour.green() + 0.114 * colour.blue() > 170;
    const auto write = [&](const QString& text, double x, const QColor& ink) {
        TextLine(text, badgeFont()).draw(painter, {x + margin, baseline}, ink);
    };
    write(label, place.x(), Qt::white);
    write(message, place.x() + labelWidth, isLight ? QColor(0x33, 0x33, 0x33) : QColor(Qt::white));
}

}  // namespace qorv
