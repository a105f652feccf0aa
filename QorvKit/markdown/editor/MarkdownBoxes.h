// What is drawn in the place of source text: pictures, badges, formulas and diagrams.

#pragma once

#include "markdown/editor/MarkdownTheme.h"
#include "richtext/TextLook.h"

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
    Box formula(const QString& source, bool isDisplay, const Font& font);
    Box formulaBlock(const QString& source, double room);
    Box diagram(const QString& source, double room);

    MarkdownTheme theme;
    MarkdownMetrics metrics{{}, 13};
};

}  // namespace qorv
