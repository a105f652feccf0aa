/*
 * Asks for a line number and moves the viewer there. The placeholder shows the range for the
 * document in the viewer; Return runs go(), which reads the text, closes the popup and gives the
 * viewer the focus.
 */
#include "ui/popups/GoToLineView.h"

#include "diff/DiffDocument.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "ui/controls/SearchBox.h"

#include <limits>

namespace qorv {

using namespace view;

View GoToLineView::body() {
    const auto& document = *store->viewer->document;
    const int lines = document && document->isText() ? document->right->lineCount() : 0;
    return View(SearchBox{
        .text = text,
        .placeholder = fill(say("Line number (1–%1)", "行号 (1–%1)"), lines),
        .symbol = "arrow.right.to.line",
        .size = 15,
        .focusToken = focusToken,
        .onMove = [](int) {},
        .onSubmit = [this] { go(); },
        .onCancel = [this] { store->closePopup(true); },
    }).padding(16, 0).frame({.height = len(48)}).onAppear([this] { focusToken = FocusToken::next(); });
}

// Of "120:5", as compilers write it, the line.
void GoToLineView::go() const {
    const QStringList parts = text.peek().split(':', Qt::SkipEmptyParts);
    // Text that is no number still closes the popup, but the viewer stays where it is.
    const auto line = parts.isEmpty() ? std::nullopt : parseInt(trimBlanks(parts.first()));
    auto& viewer = *store->viewer;
    store->closePopup(false);
    if (line) viewer.goTo({LineNumber(int(std::clamp<qint64>(*line, 1, std::numeric_limits<int>::max()))).index()});
    viewer.focus();
}

}  // namespace qorv
