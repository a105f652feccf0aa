/*
 * Puts a text view into its scroll pane, which hands it the focus.
 */
#include "markdown/editor/MarkdownView.h"

namespace qorv {

MarkdownView::MarkdownView(QWidget* parent) : ScrollPane(parent), text(new MarkdownTextView(*this)) { setFocusProxy(text); }

}  // namespace qorv
