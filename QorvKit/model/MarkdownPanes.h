// Markdown files in the viewer: as source, as they read, or both side by side. Both views edit one text and keep the same line at
// the top.
//
// It belongs to the viewer, whose canvas shows the source. Main thread only.

#pragma once

#include "markdown/MarkdownMode.h"
#include "markdown/PictureAddress.h"
#include "platform/files/location.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/timers.h"

#include <QPointer>

#include <functional>
#include <optional>
#include <utility>

namespace qorv {

class MarkdownTextView;
class MarkdownView;
class ViewerModel;
struct DiffRequest;

PictureSource pictureSource(const DiffRequest& request);               // where the pictures of a shown text lie

class MarkdownPanes final {
   public:
    explicit MarkdownPanes(ViewerModel& viewer);

    Observed<std::optional<MarkdownMode>> mode;    // none: the shown text is no Markdown
    QPointer<MarkdownView> view;                   // that was attached last; there is one unless only the source is shown

    void setMode(MarkdownMode mode);               // kept in the preferences, for files and for comparisons
    void attach(MarkdownView& view);

    // Set by the store; all may be missing
    std::function<void(const QString& path)> onOpenRepositoryFile;       // a link leads there
    std::function<void()> onShowOutline;
    std::function<void(MarkdownExportFormat)> onExport;

    // For the viewer

    bool showsSource() const;                      // the code view is in sight
    MarkdownTextView* textAlone() const;           // the live one; none: the source is in sight too
    std::optional<MarkdownMode> modeOfShown() const;           // the one that the shown text begins in
    void followShown();                            // to that mode
    void sync();                                   // the live view shows what is shown
    void align(std::pair<int, double> place);      // to a line, and which part of it has gone
    void showCaretInBoth();
    void giveKeyboardLater();                      // to the live view, if there is none yet and it is wanted

   private:
    void followOptions();
    void scrolled(QWidget* pane);

    ViewerModel& viewer;
    struct ShownFile {
        Location root;
        QString path;
        bool operator==(const ShownFile&) const = default;
    };
    std::optional<ShownFile> shownFile;            // by the live view
    void takeKeyboardAlong();
    bool isAligning = false;
    Timer modeSettled;
    std::optional<double> keyboardWantedAt;        // by who gets it as soon as there is a live view
    Reader options{[this] { followOptions(); }};
};

}  // namespace qorv
