// How the viewer shows code, differences and Markdown.
#pragma once

#include "platform/tasks/observe.h"
#include "settings/Settings.h"

#include <QString>

#include <optional>

namespace qorv {

struct ViewerSettings {
    Observed<double> fontSize = 12;                // of code
    Observed<std::optional<QString>> codeFontFamily;
    Observed<bool> unified = false;
    Observed<bool> ignoreWhitespace = false;
    Observed<bool> wrapLines = false;
    Observed<bool> scrollIntoNextFile = false;
    Observed<bool> foldUnchanged = false;
    Observed<int> foldContext = 3;                 // lines kept around a change, 0 to 20
    Observed<bool> prominentScrollbars = false;
    Observed<std::optional<double>> diffSplit;     // where the panes meet, as a fraction; none: in the middle
    Observed<QString> markdownFileView = QStringLiteral("rendered");     // "source", "split" or "rendered"
    Observed<QString> markdownDiffView = QStringLiteral("source");
    Observed<bool> markdownWebPictures = false;
};

}  // namespace qorv
