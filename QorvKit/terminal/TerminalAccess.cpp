/*
 * Lets screen readers and their like read a terminal through Qt's accessibility. A factory makes
 * an interface for each terminal view it is asked about, and that interface answers from the text
 * now in sight, so offsets hold only until that text changes. Changes are told separately, by
 * comparing the text with what the caller kept from the last call.
 */
#include "terminal/TerminalAccess.h"

#include "diff/commonends.h"
#include "terminal/TerminalView.h"

#include <QAccessible>
#include <QAccessibleWidget>

#include <algorithm>

namespace qorv {

namespace {

class TerminalInterface : public QAccessibleWidget, public QAccessibleTextInterface {
   public:
    explicit TerminalInterface(TerminalView& view) : QAccessibleWidget(&view, QAccessible::Terminal), view(view) {}

    void* interface_cast(QAccessible::InterfaceType type) override {
        // With two base classes, the text part lies at another address than the object. The cast
        // has to come before the pointer loses its type as void*, or the caller would use the
        // wrong part.
        return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface*>(this)
                                                  : QAccessibleWidget::interface_cast(type);
    }
    QString text(QAccessible::Text kind) const override {
        if (kind == QAccessible::Name) return view.session->processName.peek();
        return kind == QAccessible::Value ? view.visibleText() : QString();
    }

    QString text(int from, int to) const override { return view.visibleText().mid(from, to - from); }
    int characterCount() const override { return int(view.visibleText().size()); }
    int cursorPosition() const override { return view.cursorInText(); }
    QRect characterRect(int offset) const override {
        const QRect frame = view.frameInText(offset).toRect();
        return {view.mapToGlobal(frame.topLeft()), frame.size()};
    }
    int offsetAtPoint(const QPoint&) const override { return -1; }
    QString attributes(int, int* from, int* to) const override {
        *from = 0;
        *to = characterCount();
        return {};
    }

    // What is selected is told by copying it.
    void selection(int, int* from, int* to) const override { *from = *to = 0; }
    int selectionCount() const override { return 0; }
    void addSelection(int, int) override {}
    void removeSelection(int) override {}
    void setSelection(int, int, int) override {}
    void setCursorPosition(int) override {}
    void scrollToSubstring(int, int) override {}

   private:
    TerminalView& view;
};

}  // namespace

void offerTerminalsToAssistiveTools() {
    static const bool once = [] {
        QAccessible::installFactory([](const QString&, QObject* object) -> QAccessibleInterface* {
            auto* view = dynamic_cast<TerminalView*>(object);
            // Null leaves any other object to the factories that remain.
            return view ? new TerminalInterface(*view) : nullptr;
        });
        return true;
    }();
    (void)once;
}

QString tellAssistiveTools(TerminalView& view, const QString& before) {
    // The empty answer becomes the next `before`, so once a tool is active the whole visible text
    // is told as new.
    if (!QAccessible::isActive()) return {};
    const QString now = view.visibleText();
    if (now != before) {
        const auto [start, end] = commonEnds(before, now);
        // Only the middle that differs is told, as removed and inserted text at `start`: from "ls"
        // to "ls -l" nothing is removed and " -l" comes in at 2.
        QAccessibleTextUpdateEvent change(&view, start, before.sliced(start).chopped(end), now.sliced(start).chopped(end));
        QAccessible::updateAccessibility(&change);
    }
    // Sent even if the text is the same, and after its change, so that the position fits the new
    // text.
    QAccessibleTextCursorEvent cursor(&view, view.cursorInText());
    QAccessible::updateAccessibility(&cursor);
    return now;
}

}  // namespace qorv
