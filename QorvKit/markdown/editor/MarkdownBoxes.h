// What is drawn in the place of source text: pictures, badges, formulas and diagrams. Main thread.

#pragma once

#include "markdown/MarkdownImages.h"
#include "markdown/editor/MarkdownTheme.h"
#include "platform/tasks/taskslot.h"
#include "richtext/TextLook.h"
#include "view/figure.h"

#include <QCache>

#include <memory>
#include <optional>

namespace qorv {

class MarkdownBoxes {
   public:
    using Box = std::shared_ptr<const TextBox>;

    struct Picture {
        QString address;
        QString alternative = {};
        std::optional<QString> width = {}, height = {};        // as an HTML tag asks for them: "300", "50%"
    };
    // A picture that is missing or still on its way gives a frame with its name.
    Box picture(const Picture& wanted, double room);

    // In a line of text; nothing when it cannot be read.
    Box formula(const QString& source, bool isDisplay, const Font& font);

    // On lines of their own, as wide as there is room.
    enum class FigureKind : uchar { none, formula, diagram };
    struct Drawn {
        Box box;
        bool isComing = false;                     // it shows the source, or the last drawing, until `onDrawn` is called
    };
    Drawn figure(FigureKind kind, const QString& source, double room);
    // Below its source. While that makes no sense, as happens at every other key, the last drawing stays, with the reason.
    Drawn preview(FigureKind kind, const QString& source, double room);
    bool isWrittenBeside = false;                  // the source, in another view: then a figure does the same
    std::function<void()> onDrawn;                 // ask again for what was coming

    MarkdownImages images;
    MarkdownTheme theme;
    MarkdownMetrics metrics{{}, 13};

    struct Edited {
        FigureKind kind = FigureKind::none;
        QString source = {}, drawn = {};           // as it is, and as it was when it last made sense
    };
    Edited edited;                                 // below which there was a preview last

   private:
    struct Attempt {
        Box box;
        QString problem = {};                      // without either it is coming
    };
    struct Diagram {
        Figure figure;
        QString problem = {};
    };
    Attempt draw(FigureKind kind, const QString& source, double room);
    Attempt formulaBlock(const QString& source, double room) const;
    Attempt diagram(const QString& source, double room);
    const Diagram* diagramOf(const QString& source);
    Box sourceOf(const QString& source, const QString& problem, double room) const;
    Box withReason(const Box& box, const QString& reason) const;
    Box lastDrawn(FigureKind kind, const QString& source, double room);
    Drawn instead(const QString& source, const QString& problem, const Box& last, double room) const;

    QList<Edited> drawn;                           // the latest first
    QCache<QString, Diagram> diagrams{100};        // by their size and source
    TaskSlot drawing;
    bool isDrawing = false;
    QCache<QString, Box> formulas{1000};           // in lines of text, likewise
};

}  // namespace qorv
