#include "platform/windows/panels.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/tasks.h"
#include "platform/testing/fakes.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QFileDialog>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QMimeDatabase>
#include <QTreeView>

#include <algorithm>

namespace qorv {

namespace {

// "md" or "text/plain" as patterns of names.
QStringList patternsOf(const QStringList& types) {
    QStringList patterns;
    for (auto& type : types) {
        if (type.contains(u'/')) {
            patterns += QMimeDatabase().mimeTypeForName(type).globPatterns();
        } else {
            patterns += QStringLiteral("*.") + type;
        }
    }
    return patterns;
}

QString titleOf(const QString& title, const QString& message) {
    if (title.isEmpty() || message.isEmpty()) return title + message;
    return title + QStringLiteral(" – ") + message;
}

// Suggestions for a typed path may open as late as the panel closes. Qt then takes no notice of the window that becomes active
// again, and nobody sees or hears where the keyboard is.
void endSuggestions(const QFileDialog& panel) {
    for (auto* field : panel.findChildren<QLineEdit*>()) {
        auto* suggestions = field->completer();
        if (!suggestions) continue;
        suggestions->popup()->hide();
        field->setCompleter(nullptr);
    }
}

// The menu over its files runs inside the panel, which has to stay until that has returned.
void endPanel(QFileDialog& panel) {
    const auto menus = panel.findChildren<QMenu*>();
    const auto open = std::ranges::find_if(menus, &QMenu::isVisible);
    if (open == menus.end()) return panel.deleteLater();
    QObject::connect(*open, &QObject::destroyed, &panel, &QObject::deleteLater);
    (*open)->close();
}

QFileDialog* makePanel(Window* window, const QString& title, const QString& button, const QStringList& types) {
    auto* panel = new QFileDialog(window, title);
    panel->setOption(QFileDialog::DontUseNativeDialog);        // only Qt's own can take several folders, and it looks like us
    panel->resize(820, 520);
    auto* columns = panel->findChild<QTreeView*>(QStringLiteral("treeView"))->header();
    columns->setSectionResizeMode(QHeaderView::ResizeToContents);
    columns->setSectionResizeMode(0, QHeaderView::Stretch);
    panel->setWindowModality(window ? Qt::WindowModal : Qt::ApplicationModal);
    QObject::connect(panel, &QDialog::finished, panel, [panel] {
        endSuggestions(*panel);
        endPanel(*panel);
    });
    if (!button.isEmpty()) panel->setLabelText(QFileDialog::Accept, button);
    if (!types.isEmpty()) {
        // Many files here have no extension at all, so there is always a way to see everything.
        panel->setNameFilters({patternsOf(types).join(u' '), say("All files", "所有文件") + QStringLiteral(" (*)")});
    }
    return panel;
}

void sayUnusable(QWidget* over, const QString& path) {
    auto* box = new QMessageBox(QMessageBox::Warning, {}, {}, QMessageBox::Ok, over);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->setTextFormat(Qt::PlainText);
    box->setText(fill(say("“%1” cannot be opened from here. "
                          "If its name holds characters that are not UTF-8, drag it into the window.",
                          "无法从这里打开“%1”。如果名称含有非 UTF-8 字符，请把它拖到窗口中。"),
                      shownPath(lastName(path))));
    box->open();
}

// The user may have closed the window while a panel's answer was on its way.
template <class Answer>
std::function<void(Answer)> whileOpen(Window* window, std::function<void(Answer)> done) {
    if (!window) return done;
    return [window = QPointer(window), done = std::move(done)](const Answer& answer) {
        if (window) done(answer);
    };
}

// Qt writes other bytes for names that are no UTF-8, so what it gives may not exist.
void giveExisting(const QStringList& chosen, QPointer<Window> window, std::function<void(QStringList)> done) {
    spawn([=]() -> Task<> {
        auto exist = co_await background([=] {
            QStringList exist;
            std::ranges::copy_if(chosen, std::back_inserter(exist), files::exists);
            return exist;
        });
        for (auto& path : chosen) {
            if (!exist.contains(path)) {
                sayUnusable(window, path);
                break;
            }
        }
        done(exist);
    });
}

}  // namespace

void openPanel(const OpenPanel& asked, Window* window, std::function<void(QStringList)> tell) {
    const auto done = whileOpen(window, std::move(tell));
    if (auto& fake = fakes().openPanel) return onMain([answer = fake(asked), done] { done(answer); });
    auto* panel = makePanel(window, titleOf(asked.title, asked.message), asked.button, asked.types);
    const auto forFiles = asked.many ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile;
    panel->setFileMode(asked.folders ? QFileDialog::Directory : forFiles);
    panel->setOption(QFileDialog::ShowDirsOnly, asked.folders);
    if (!asked.start.isEmpty()) panel->setDirectory(asked.start);
    if (asked.folders && asked.many) {
        // Qt's folder mode allows one; its views can do more.
        for (auto* name : {"listView", "treeView"}) {
            auto* view = panel->findChild<QAbstractItemView*>(QString::fromLatin1(name));
            view->setSelectionMode(QAbstractItemView::ExtendedSelection);
        }
    }
    QObject::connect(panel, &QDialog::finished, panel, [panel, window = QPointer(window), done](int result) {
        if (result != QDialog::Accepted) return onMain([done] { done({}); });
        giveExisting(panel->selectedFiles(), window, done);
    });
    panel->open();
}

void savePanel(const SavePanel& asked, Window* window, std::function<void(std::optional<QString>)> tell) {
    const auto done = whileOpen(window, std::move(tell));
    if (auto& fake = fakes().savePanel) return onMain([answer = fake(asked), done] { done(answer); });
    auto* panel = makePanel(window, titleOf(asked.title, asked.message), asked.button, asked.types);
    panel->setAcceptMode(QFileDialog::AcceptSave);
    panel->setFileMode(QFileDialog::AnyFile);
    // Added before Qt asks about overwriting; added later, an existing file would be replaced unasked.
    panel->setDefaultSuffix(asked.extension);
    if (QString folder = parentPath(asked.name); !folder.isEmpty()) panel->setDirectory(folder);
    panel->selectFile(lastName(asked.name));
    QObject::connect(panel, &QDialog::finished, panel, [panel, done](int result) {
        auto chosen = panel->selectedFiles();
        bool saves = result == QDialog::Accepted && !chosen.isEmpty();
        onMain([done, path = saves ? std::optional(chosen[0]) : std::nullopt] { done(path); });
    });
    panel->open();
}

}  // namespace qorv
