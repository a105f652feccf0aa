// Status badges ("build | passing"): their addresses spell what they show, so they are drawn here and never fetched.

#pragma once

#include <QColor>
#include <QRectF>
#include <QString>

#include <optional>

class QPainter;

namespace qorv {

struct MarkdownBadge {
    QString label;                                     // may be empty
    QString message;
    QColor colour;

    // Nothing for other addresses. The service whose badges are known is a setting of the build, `QORV_BADGE_HOST`.
    static std::optional<MarkdownBadge> of(const QString& address);
    static std::optional<MarkdownBadge> of(const QString& address, const QString& host);

    QSizeF size() const;
    void draw(QPainter&, const QRectF&) const;
    bool operator==(const MarkdownBadge&) const = default;
};

}  // namespace qorv
