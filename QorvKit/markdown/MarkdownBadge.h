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

    static std::optional<MarkdownBadge> of(const QString& address);            // nothing: no badge, but some other picture

    QSizeF size() const;
    void draw(QPainter&, const QRectF&) const;
    bool operator==(const MarkdownBadge&) const = default;
};

}  // namespace qorv
