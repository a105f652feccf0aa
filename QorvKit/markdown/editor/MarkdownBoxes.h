// What is drawn in the place of source text: pictures, badges, formulas and diagrams. Main thread.

#pragma once

#include "markdown/MarkdownImages.h"
#include "markdown/editor/MarkdownTheme.h"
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
    // On lines of their own, as wide as there is room. What cannot be drawn is shown with the reason.
    Box formulaBlock(const QString& source, double room);
    Box diagram(const QString& source, double room);

    MarkdownImages images;
    MarkdownTheme theme;
    MarkdownMetrics metrics{{}, 13};

   private:
    struct Drawing {
        Figure figure;
        QString error = {};                        // why there is none
    };
    const Drawing& diagramOf(const QString& source);
    Box problem(const QString& message, const QString& source, double room) const;

    QCache<QString, Drawing> diagrams{100};        // by their size and source
    QCache<QString, Box> formulas{1000};           // in lines of text, likewise
};

}  // namespace qorv
