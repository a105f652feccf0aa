// Paints what is in sight of a laid-out Markdown text.

#pragma once

#include "markdown/editor/MarkdownLayout.h"

#include <QPainter>

#include <optional>

namespace qorv {

// A line that differs from the other side of a comparison. No lines: some were taken away in front of `lines.from`.
struct MarkdownChange {
    enum class Kind { added, modified, deleted };
    Range lines;
    Kind kind = Kind::modified;
    bool operator==(const MarkdownChange&) const = default;
};

class MarkdownPainter {
   public:
    struct Stretch {
        LinePosition from, to;
        bool operator==(const Stretch&) const = default;
    };
    struct Scene {
        QPointF corner;                            // of the text column, in the painter's units
        double top = 0, bottom = 0;                // what is in sight, in the column
        std::optional<Stretch> selection = {};
        std::vector<Stretch> matches = {};
        int currentMatch = -1;
        QList<MarkdownChange> changes = {};
    };
    MarkdownPainter(QPainter& painter, const MarkdownLayout& layout, const Scene& scene);
    void paint();

    static QRectF taskBox(const MarkdownLayout& layout, int line);         // in the column; empty where there is none

   private:
    void paintChanges();
    void paintPanels();
    void paintBars(int line);
    void paintRules(int line);
    void paintSelection();
    void paintFound();
    void paintTint();
    void paintText(int line);
    void drawWords(QPainter& ink, QPointF origin, int line, double from, double to) const;     // what lies between two heights
    void paintMarker(int line);
    void paintLabel(int line);
    QRectF panelRect(const Range& lines) const;

    template <class Paint>
    void eachBlock(Paint paint) {
        for (int line = seen.from; line < seen.to; line = layout.stack().endLine(line)) paint(line);
    }
    QRectF placed(const QRectF& rect) const { return rect.translated(scene.corner); }

    QPainter& painter;
    const MarkdownLayout& layout;
    const Scene& scene;
    const MarkdownTheme& theme;
    const MarkdownMetrics& metrics;
    Range seen;                                    // lines
};

}  // namespace qorv
