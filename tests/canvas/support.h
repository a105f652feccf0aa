// Shared by the tests of the code canvas.

#pragma once

#include "canvas/CodeScrollContainer.h"
#include "git/history/LineAnnotations.h"
#include "platform/testing/fakes.h"
#include "platform/testing/robot.h"
#include "platform/windows/window.h"
#include "support/application.h"

#include <gtest/gtest.h>

namespace qorv {

// Lines as a unified diff writes them: " same", "-gone", "+new".
inline std::shared_ptr<DiffDocument> documentOf(const QStringList& diff) {
    QStringList left, right;
    QList<Hunk> hunks;
    bool isOpen = false;
    for (const QString& line : diff) {
        // Needs a sign on every line; an empty string has no first character to read.
        const QChar sign = line[0];
        // Opens a hunk at the first changed line after a common one. It must come before the line
        // is added below, since the sizes so far are the hunk's starting lines: " a", "-b", "+c"
        // gives one hunk that starts at 1 with one line on each side.
        if (sign != u' ' && !isOpen) hunks.append({int(left.size()), 0, int(right.size()), 0});
        isOpen = sign != u' ';
        if (sign != u'+') left << line.mid(1);
        if (sign != u'-') right << line.mid(1);
        // A hunk is sure to exist here, because any line with this sign has opened one or
        // continues it.
        if (sign == u'-') hunks.last().leftCount++;
        if (sign == u'+') hunks.last().rightCount++;
    }
    return std::make_shared<DiffDocument>(std::make_shared<TextBuffer>(left), std::make_shared<TextBuffer>(right), hunks,
                                          LanguageSpec::text());
}

inline QStringList numbered(const QString& sign, int count) {
    QStringList lines;
    // Counts from 0, so the number in the text is the row only when the list starts the document.
    for (int i = 0; i < count; i++) lines << sign + u"line "_qs + QString::number(i);
    return lines;
}

// Notes what the canvas asks of its owner.
struct CanvasOwner : CodeCanvasDelegate {
    QStringList told;
    template <class... A>
    void note(const char* text, const A&... values) {
        // Appends each value after a space: note("choose", 0, 2) becomes "choose 0 2".
        QString line(text);
        ((line += u' ' + QString::number(values)), ...);
        told << line;
    }

    // Notes the call first and then returns no menu, so nothing pops up during a test.
    std::optional<Menu> contextMenu() override { return note("menu"), std::nullopt; }
    // Told in whole percent, so that a share of 0.2928 reads "split 29" and tests need no
    // tolerance.
    void setSplitFraction(double fraction, bool reset) override { note(reset ? "reset" : "split", std::round(fraction * 100)); }
    void hoverAnnotation(const LineAnnotation* line, QPointF) override {
        told << u"hover "_qs + (line ? line->label : u"nothing"_qs);
    }
    void openAnnotation(const LineAnnotation& line) override { told << u"open "_qs + line.label; }
    void focusChangeForRevert(CodeCanvasView&, int hunk) override { note("revert", hunk); }
    void toggleCommitHunk(int hunk) override { note("tick", hunk); }
    void applyConflictChoice(int block, ConflictChoice choice) override { note("choose", block, int(choice)); }
    void cancelOperation() override { note("escape"); }
    void magnify(double delta) override { note("magnify", delta); }
};

class CanvasTest : public testing::Test {
   protected:
    CanvasTest() {
        test::application();
        window = std::make_unique<Window>(Window::Options{.size = {780, 400}, .leastSize = {100, 100}});
        window->setContent(container = new CodeScrollContainer);
        canvas = container->canvas;
        canvas->delegate = &owner;
        window->bringForward();
        // Keys need an active window and positions need the final layout; both may arrive only
        // after some events, so no test starts before them.
        test::waitFor([&] { return window->isActiveWindow() && canvas->height() == 400; });
    }

    void show(const QStringList& diff, CanvasMode mode) {
        container->show(documentOf(diff), mode, false);
        settle();
    }
    // Everything painted: buttons can be pressed only then.
    QImage settle(double ratio = 1) {
        // Lets pending layout and scrolling take effect before the picture is taken.
        QCoreApplication::processEvents();
        // The image has device pixels, 1.5 times as many each way at a ratio of 1.5, while
        // setDevicePixelRatio keeps the painting in points.
        QImage image(canvas->size() * ratio, QImage::Format_RGB32);
        image.setDevicePixelRatio(ratio);
        canvas->render(&image);
        return image;
    }
    double lineHeight() const { return canvas->codeFont.lineHeight; }
    // The middle of a place in the text.
    QPointF pointOf(Side pane, int row, int column) {
        // The line may come from the other side than pane says, as in a unified view, so the caret
        // is asked for with the side found here. The row must have a source line.
        const auto source = canvas->sourceLine(pane, row);
        const QPointF at = canvas->caretPoint(source->side, source->line, column);
        const auto view = canvas->viewport();
        // Turns a place in the text into one in the window: the inset and the caret are added, the
        // scrolled distance is taken off. Half a line more gives the middle, and at.y() reaches
        // the right piece of a wrapped line.
        return {canvas->textFrame(pane).left() + CodeCanvasView::textInset - view.x + at.x(),
                (canvas->screenRow(row, pane) + 0.5) * lineHeight() + at.y() - view.of(pane)};
    }
    const CanvasButton* button(CanvasButton::Kind kind, int index) const {
        for (auto& each : canvas->shownButtons()) {
            if (each.kind == kind && each.index == index) return &each;
        }
        // Null when the canvas shows no such button at present, so a test must check this where
        // scrolling can hide it.
        return nullptr;
    }

    // Declared before the window, so the fakes and the owner are there first and go last; the
    // canvas keeps a pointer to owner.
    FakesScope fakes;
    CanvasOwner owner;
    std::unique_ptr<Window> window;
    CodeScrollContainer* container = nullptr;
    CodeCanvasView* canvas = nullptr;
};

}  // namespace qorv
