// Scrolls a live Markdown view.

#pragma once

#include "editing/ScrollPane.h"
#include "markdown/editor/MarkdownTextView.h"

namespace qorv {

class MarkdownView : public ScrollPane {
   public:
    explicit MarkdownView(QWidget* parent = nullptr);

    MarkdownTextView* const text;
    std::function<void(double)> onMagnify;         // a pinch, or the wheel with Command: 0.1 is a tenth larger

    void restart() { ScrollPane::restart(false); } // another file

   protected:
    QWidget* view() const override { return text; }
    TextEditor& editor() const override { return *text; }
    QPointF origin() const override { return text->scrollOrigin; }
    void setOrigin(QPointF origin) override { text->setScrollOrigin(origin); }
    QSizeF contentSize(QSizeF visible) override { return text->contentSize(visible); }
    void magnify(double delta) override {
        if (onMagnify) onMagnify(delta);
    }
};

}  // namespace qorv
