#include "model/MarkdownPanes.h"

#include "canvas/CodeScrollContainer.h"
#include "markdown/editor/MarkdownView.h"
#include "model/Find.h"
#include "model/MarkdownOutline.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/windows/focus.h"
#include "settings/ViewerSettings.h"
#include "view/focus.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace qorv {

namespace {

using namespace std::chrono_literals;

constexpr std::pair<MarkdownMode, const char*> modeNames[] = {
    {MarkdownMode::source, "source"}, {MarkdownMode::split, "split"}, {MarkdownMode::rendered, "rendered"}};

bool isMarkdown(const QString& path) {
    static const QStringList endings{"md", "markdown", "mdown", "mkd", "mkdn"};
    return endings.contains(lastName(path).section(u'.', -1).toLower());
}

QList<MarkdownChange> changesOf(const DiffDocument& document) {
    using Kind = MarkdownChange::Kind;
    QList<MarkdownChange> changes;
    if (document.isPlainFile) return changes;
    for (const Hunk& hunk : document.hunks) {
        const Kind kind = hunk.leftCount == 0 ? Kind::added : hunk.rightCount == 0 ? Kind::deleted : Kind::modified;
        changes.append({{hunk.rightStart, hunk.rightEnd()}, kind});
    }
    return changes;
}

}  // namespace

PictureSource pictureSource(const DiffRequest& request) {
    const QString folder = parentPath(request.path);
    PictureSource source{.folder = request.root.child(folder), .root = request.root};
    if (const auto* commit = std::get_if<DiffRequest::Commit>(&request.source)) source.revision = {commit->hash, folder};
    return source;
}

MarkdownPanes::MarkdownPanes(ViewerModel& viewer) : viewer(viewer) {}

// ---------------------------------------------------------------------------------------------------- Modes

std::optional<MarkdownMode> MarkdownPanes::modeOfShown() const {
    const bool isText = *viewer.shown && *viewer.document && viewer.document->isText();
    if (!isText || !isMarkdown(viewer.shown->path)) return {};
    // While somebody works in a file, another program may change it, so that it is shown as a comparison. The mode stays then,
    // but only the source offers the sides of a conflict.
    const bool isSame = mode.peek() && shownFile == ShownFile{viewer.shown->root, viewer.shown->path};
    if (isSame && viewer.keepsKeyboard() && !viewer.showsConflicts()) return mode.peek();
    const bool isFile = viewer.document->isPlainFile;
    const auto& kept = viewer.settings.viewer;
    const QString& wanted = isFile ? kept.markdownFileView.peek() : kept.markdownDiffView.peek();
    const auto known = std::ranges::find(modeNames, wanted, [](const auto& each) { return QString(each.second); });
    if (known != std::end(modeNames)) return known->first;
    return isFile ? MarkdownMode::rendered : MarkdownMode::source;
}

void MarkdownPanes::followShown() {
    const auto next = modeOfShown();
    const bool takesKeyboardAlong = mode.peek() != next && viewer.isKeyboardInViewer();
    mode.set(next);
    if (takesKeyboardAlong) takeKeyboardAlong();
}

bool MarkdownPanes::showsSource() const { return mode.peek() != MarkdownMode::rendered; }

MarkdownTextView* MarkdownPanes::textAlone() const { return view && !showsSource() ? view->text : nullptr; }

void MarkdownPanes::setMode(MarkdownMode next) {
    const auto before = mode.peek();
    if (!before || before == next || !*viewer.document) return;
    auto& options = viewer.settings.viewer;
    auto& kept = viewer.document->isPlainFile ? options.markdownFileView : options.markdownDiffView;
    kept.set(std::ranges::find(modeNames, next, &std::pair<MarkdownMode, const char*>::first)->second);
    const bool hadKeyboard = viewer.isKeyboardInViewer();
    viewer.finishComposition();
    std::optional<std::pair<int, double>> place;
    if (auto* text = textAlone()) place = text->topVisibleLine();
    else if (viewer.container) place = viewer.container->canvas->topVisibleLine();
    mode.set(next);
    viewer.find->searchAnew();
    modeSettled = after(0ms, [this, place, hadKeyboard] {          // when the other view is there
        if (place) align(*place);
        if (hadKeyboard) viewer.focusToRead();
    });
}

// ---------------------------------------------------------------------------------------------------- The live view

void MarkdownPanes::attach(MarkdownView& next) {
    view = &next;
    shownFile.reset();
    MarkdownTextView& text = *next.text;
    const auto self = viewer.shared_from_this();
    // Once the view has its place; also if the keyboard is elsewhere by now.
    onMain(weakly(self, [this] { viewer.passKeysOn(); }));
    text.onOpenLink = [viewer = viewer.weak_from_this()](const QString& address) {
        if (const auto kept = viewer.lock()) openMarkdownLink(*kept, address);
    };
    text.onExit = weakly(self, [this] { viewer.cancelOperation(); });
    text.onOutline = weakly(self, [this] { if (onShowOutline) onShowOutline(); });
    text.onExport = weakly(self, [this](MarkdownExportFormat format) { if (onExport) onExport(format); });
    text.onProblem = weakly(self, [this](const QString& problem) { viewer.toast(problem); });
    next.onMagnify = weakly(self, [this](double delta) { viewer.magnify(delta); });
    next.onUserScroll = weakly(self, [this] { viewer.noteLookedElsewhere(); });
    next.onScrolled = weakly(self, [this] { scrolled(view); });
    if (viewer.container) viewer.container->onScrolled = weakly(self, [this] { scrolled(viewer.container); });
    followOptions();
    sync();
    if (viewer.container) align(viewer.container->canvas->topVisibleLine());
    // The view can take the keyboard only now that it stands in its window. If the user has moved it elsewhere since, it stays
    // there.
    const auto wanted = std::exchange(keyboardWantedAt, {});
    if (!wanted || keyboardMovedByUser() > *wanted) return;
    takeKeyboardAlong();
}

// Gives the keyboard to the other view as soon as that is there, and before the next key, which would go to another view.
void MarkdownPanes::takeKeyboardAlong() {
    if (!viewer.container) return;
    view::afterTurn(*viewer.container, weakly(viewer.shared_from_this(), [this] { viewer.focusAsAsked(); }));
}

void MarkdownPanes::giveKeyboardLater() {
    keyboardWantedAt = !showsSource() && !view ? std::optional(seconds()) : std::nullopt;
}

void MarkdownPanes::followOptions() {
    const auto [metrics, fetchesWeb, leadsOn, isProminent] = options.track([this] {
        const auto& kept = viewer.settings.viewer;
        return std::tuple(MarkdownMetrics(kept.codeFontFamily, kept.fontSize), kept.markdownWebPictures.get(),
                          kept.scrollIntoNextFile.get(), kept.prominentScrollbars.get());
    });
    if (!view) return;
    view->text->setMetrics(metrics);
    view->text->setFetchesWeb(fetchesWeb);
    view->text->setProminentBars(isProminent);
    viewer.setLeadsOn(*view, leadsOn);
}

void MarkdownPanes::sync() {
    if (!view || !*viewer.document || !viewer.document->isText() || !*viewer.shown || !isMarkdown(viewer.shown->path)) return;
    MarkdownTextView& text = *view->text;
    const ShownFile now{viewer.shown->root, viewer.shown->path};
    const bool isSameFile = shownFile == now;
    shownFile = now;
    text.setPictures(pictureSource(**viewer.shown));
    text.show(viewer.document->right, viewer.editor, isSameFile);
    text.setChanges(changesOf(**viewer.document));
}

// ---------------------------------------------------------------------------------------------------- One place in both

// The view that the user scrolls leads, and the other follows. If that one moves by itself, say because a picture has arrived, it
// is brought back.
void MarkdownPanes::scrolled(QWidget* pane) {
    if (isAligning || mode.peek() != MarkdownMode::split || !view || !viewer.container) return;
    const bool leads = focusInside(pane) || pane->underMouse();
    const bool isMarkdown = pane == view;
    ScrollPane *leader = viewer.container, *follower = view;
    if (leads == isMarkdown) std::swap(leader, follower);
    const double endShare = leader->endShare();
    align(leader == view ? view->text->topVisibleLine() : viewer.container->canvas->topVisibleLine());
    // Towards the end the other view has to reach its own end as well, or its last lines would never be seen.
    QScopedValueRollback aligning(isAligning, true);
    follower->goTowardsEnd(endShare);
}

// What is typed in one view should be seen in the other, too, however tall the pictures between are.
void MarkdownPanes::showCaretInBoth() {
    if (mode.peek() != MarkdownMode::split || !view || !viewer.container) return;
    QScopedValueRollback aligning(isAligning, true);
    if (focusInside(view)) viewer.container->canvas->revealCaret();
    else view->text->revealCaret();
}

void MarkdownPanes::align(std::pair<int, double> place) {
    QScopedValueRollback aligning(isAligning, true);
    if (viewer.container) viewer.container->scrollToLine(place.first, place.second);
    if (view) view->text->scrollToLine(place.first, place.second);
}

}  // namespace qorv
