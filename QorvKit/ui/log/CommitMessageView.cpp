/*
 * Shows a commit message in one of two ways, chosen by its length. A short one is a plain text
 * view in a scroll area, whose height is measured; a long one goes into a read-only QPlainTextEdit
 * and reports an unbounded height instead. Both tell through the bindings how much they take, and
 * both fade out at the lower edge over the same length.
 */
#include "ui/log/CommitMessageView.h"

#include "platform/input/clipboard.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/controls/TextColors.h"

#include <QContextMenuEvent>
#include <QPlainTextEdit>

namespace qorv {

using namespace view;

namespace {

class LongText : public QPlainTextEdit {
   public:
    LongText() {
        setReadOnly(true);
        setFrameShape(NoFrame);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setTabChangesFocus(true);
        setFocusPolicy(Qt::ClickFocus);
        document()->setDocumentMargin(0);
        viewport()->setAutoFillBackground(false);
    }

    void update(const QString& text) {
        // Colours and font come before the test for the same text, since a theme or font size can
        // change while the text stays.
        colorText(*this);
        if (const QFont wanted = widgetFont(qorv::font(pt(12)), text); font() != wanted) setFont(wanted);
        // Setting the text again would lose the reader's selection and scroll position.
        if (shown == text) return;
        shown = text;
        setPlainText(text + '\n');                 // which keeps its last line out of the faded edge
    }

   protected:
    void contextMenuEvent(QContextMenuEvent* event) override {
        // Qt separates the paragraphs of a selection by U+2029, which would be pasted instead of
        // line breaks.
        const QString selected = textCursor().selectedText().replace(QChar::ParagraphSeparator, '\n');
        if (selected.isEmpty()) return;
        popUp({{.title = say("Copy", "复制"), .run = [selected] { copyText(selected); }}}, this, event->pos());
    }

   private:
    QString shown;
};

double fadedLength() { return len(14); }

}  // namespace

// Counts bytes of UTF-8, not characters: 1400 Chinese characters of three bytes are 4200 and count
// as long, 1400 Latin letters do not. The 80 line breaks catch messages of many short lines.
bool isLongMessage(const QString& text) { return text.toUtf8().size() > 4000 || text.count('\n') >= 80; }

View CommitMessageView::body() { return isLongMessage(text) ? longText() : shortText(); }

View CommitMessageView::shortText() const {
    View whole = Text(text).font(pt(12)).color(chrome().textPrimary).selectable().expandWidth(Align::Left)
        .padding({.bottom = fadedLength()})
        .onFrame([this](QRectF frame) { wholeHeight.set(frame.height()); });
    return Scroll(whole, {.hugsContent = true, .most = room}).fadeEdge(Qt::BottomEdge, fadedLength())
        .onFrame([this](QRectF frame) { shownHeight.set(frame.height()); });
}

View CommitMessageView::longText() const {
    const auto tell = [this](QRectF frame) {
        wholeHeight.set(unbounded);
        shownHeight.set(frame.height());
    };
    const QColor panel = chrome().panel;
    const Gradient fading{.from = faded(panel, 0), .to = panel, .down = true};
    // Lies over the field, so it lets clicks through to the text below.
    View fade = Floating(Fill(fading).frame({.height = fadedLength()}).clickThrough());
    return Hosted<LongText>([] { return new LongText; }, [this](LongText& field) { field.update(text); })
        .atMost({.height = room}).overlay(fade, Align::Bottom).onFrame(tell);
}

}  // namespace qorv
