// Markdown files: as source, as they read, or both side by side. Both views edit one text and keep the same line at the top.

#include "canvas/CodeScrollContainer.h"
#include "markdown/editor/MarkdownView.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "platform/windows/focus.h"
#include "settings/ViewerSettings.h"

#include <QScopedValueRollback>
#include <QUrl>

#include <algorithm>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// Chooses how a Markdown file is shown, feeds the rendered view, and keeps it level with the
// source canvas. updateMarkdownMode takes the mode from the settings, and setMarkdownMode stores a
// new choice there; both go through showMode, which renews an open search. Once a MarkdownView is
// attached, syncMarkdown hands it text, pictures and changes. When one pane scrolls in split mode,
// alignPanes moves both while isAligning keeps their reports from starting another round. The
// outline also serves links that lead to headings.
constexpr std::pair<MarkdownMode, const char*> modeNames[] = {
    {MarkdownMode::source, "source"}, {MarkdownMode::split, "split"}, {MarkdownMode::rendered, "rendered"}};

bool isMarkdown(const QString& path) {
    static const QStringList endings{"md", "markdown", "mdown", "mkd", "mkdn"};
    // Only the file name is looked at, so dots in folder names do not matter, and "NOTES.MD"
    // counts as well.
    return endings.contains(lastName(path).section(u'.', -1).toLower());
}

QString decoded(QStringView address) {
    const auto bytes = percentDecode(address);
    // If the escapes or the UTF-8 they yield are malformed, the address is used as written.
    const auto text = bytes ? decode(*bytes, Encoding::Utf8) : std::nullopt;
    return text.value_or(address.toString());
}

// Where a tag has that name: <a name="usage">.
std::optional<int> lineOfAnchor(const DiffDocument& document, const QString& anchor) {
    if (anchor.isEmpty() || !document.isText()) return {};
    const QString text = document.right->lines.join(u'\n');
    const MarkdownDocument parsed(text);
    for (const auto& span : parsed.spans) {
        const auto tag = span.style == MarkdownDocument::Span::Style::html ? htmlTag(parsed, text, span) : std::nullopt;
        // The names in the text are lowered but the anchor is not, so the caller must pass it in
        // lower case. The first matching tag wins.
        if (tag && (lower(tag->attributes.value("id")) == anchor || lower(tag->attributes.value("name")) == anchor))
            return parsed.lineIndex(span.start);
    }
    return {};
}

QList<MarkdownChange> changesOf(const DiffDocument& document) {
    using Kind = MarkdownChange::Kind;
    QList<MarkdownChange> changes;
    if (document.isPlainFile) return changes;
    for (const Hunk& hunk : document.hunks) {
        // Without old lines it is an addition, without new ones a deletion: 0 old and 3 new lines
        // give added, 2 old and 3 new give modified.
        const Kind kind = hunk.leftCount == 0 ? Kind::added : hunk.rightCount == 0 ? Kind::deleted : Kind::modified;
        changes.append({{hunk.rightStart, hunk.rightEnd()}, kind});
    }
    return changes;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Modes

void ViewerModel::updateMarkdownMode() {
    // Another program may turn a file into a change while somebody works in it.
    if (markdownMode.peek() && *shown && *document && document->isText() &&
        shownMarkdown == ShownMarkdown{shown->root, shown->path} && isKeyboardInViewer())
        return;
    // Stays without a value for everything that is not Markdown text, which hides the choice of
    // modes and counts as source in showsSource.
    std::optional<MarkdownMode> mode;
    if (*shown && *document && document->isText() && isMarkdown(shown->path)) {
        const QString& wanted = document->isPlainFile ? settings.viewer.markdownFileView.peek()
                                                      : settings.viewer.markdownDiffView.peek();
        // An unknown name in the settings falls back to the usual mode: rendered for a plain file,
        // source for a comparison.
        const auto known = std::ranges::find(modeNames, wanted, [](const auto& each) { return QString(each.second); });
        const auto usual = document->isPlainFile ? MarkdownMode::rendered : MarkdownMode::source;
        mode = known != std::end(modeNames) ? known->first : usual;
    }
    // Asked before showMode, because the view that has the keyboard may go away with the change.
    const bool takesKeyboardAlong = markdownMode.peek() != mode && isKeyboardInViewer();
    showMode(mode);
    if (takesKeyboardAlong) modeSettled = after(0ms, [this] { focusToRead(); });      // when the other view is there
}

// Source and rendered text read differently, so each has hits of its own.
void ViewerModel::showMode(std::optional<MarkdownMode> mode) {
    if (markdownMode.peek() == mode) return;
    markdownMode.set(mode);
    if (!findVisible.peek()) return;
    // Cleared at once, because the new search may run in the background and the old hits would
    // stay until it ends.
    showMatches({}, {}, -1);
    updateSearch(false);
}

bool ViewerModel::showsSource() const { return markdownMode.peek() != MarkdownMode::rendered; }

void ViewerModel::setMarkdownMode(MarkdownMode mode) {
    const auto before = markdownMode.peek();
    // Without a mode the file is not shown as Markdown, so there is nothing to switch and no
    // setting to change.
    if (!before || before == mode || !*document) return;
    // A reference, so that the choice is stored in the setting for plain files or in the one for
    // comparisons, each remembered by itself.
    auto& kept = document->isPlainFile ? settings.viewer.markdownFileView : settings.viewer.markdownDiffView;
    kept.set(std::ranges::find(modeNames, mode, &std::pair<MarkdownMode, const char*>::first)->second);
    const bool hadKeyboard = isKeyboardInViewer();
    // Settled while the view that it is typed in is still there.
    finishComposition();
    std::optional<std::pair<int, double>> place;
    // The place is read before the switch. In split mode both panes are level, so the canvas can
    // answer for them.
    if (before == MarkdownMode::rendered && markdownView)
        place = markdownView->text->topVisibleLine();
    else if (container)
        place = container->canvas->topVisibleLine();
    showMode(mode);
    modeSettled = after(0ms, [this, place, hadKeyboard] {          // when the other view is there
        if (place) alignPanes(*place);
        if (hadKeyboard) focusToRead();
    });
}

// ---------------------------------------------------------------------------------------------------- The live view

void ViewerModel::attach(MarkdownView& view) {
    markdownView = &view;
    // Forgetting the file makes syncMarkdown treat it as new, since this view has not shown it
    // yet.
    shownMarkdown.reset();
    MarkdownTextView& text = *view.text;
    const auto self = shared_from_this();
    // The viewer is held while the link is handled, so it lives to the end of the call even if
    // opening the link makes others let go of it.
    text.onOpenLink = [viewer = weak_from_this()](const QString& address) {
        if (const auto kept = viewer.lock()) kept->openMarkdownLink(address);
    };
    text.onExit = weakly(self, [this] { cancelOperation(); });
    text.onOutline = weakly(self, [this] { if (onShowOutline) onShowOutline(); });
    text.onExport = weakly(self, [this](MarkdownExportFormat format) { if (onExportMarkdown) onExportMarkdown(format); });
    view.onMagnify = weakly(self, [this](double delta) { magnify(delta); });
    view.onUserScroll = weakly(self, [this] { detachedFromFocus = true; });
    view.onScrolled = weakly(self, [this] { paneScrolled(markdownView); });
    if (container) container->onScrolled = weakly(self, [this] { paneScrolled(container); });
    followMarkdownOptions();
    // The text has to be in the view before alignPanes can scroll it to a line.
    syncMarkdown();
    if (container) alignPanes(container->canvas->topVisibleLine());
    // The view can take the keyboard only once it stands in its window.
    if (std::exchange(liveViewTakesKeyboard, false)) modeSettled = after(0ms, [this] { focusToRead(); });
}

void ViewerModel::followMarkdownOptions() {
    // The settings are read even without a view, so they are tracked from the first call on.
    const auto [metrics, fetchesWeb, leadsOn, isProminent] = markdownOptions.track([this] {
        return std::tuple(MarkdownMetrics(settings.viewer.codeFontFamily, settings.viewer.fontSize),
                          settings.viewer.markdownWebPictures.get(), settings.viewer.scrollIntoNextFile.get(),
                          settings.viewer.prominentScrollbars.get());
    });
    if (!markdownView) return;
    markdownView->text->setMetrics(metrics);
    markdownView->text->setFetchesWeb(fetchesWeb);
    markdownView->text->setProminentBars(isProminent);
    setLeadsOn(*markdownView, leadsOn);
}

void ViewerModel::syncMarkdown() {
    if (!markdownView || !*document || !document->isText() || !*shown || !isMarkdown(shown->path)) return;
    MarkdownTextView& text = *markdownView->text;
    const ShownMarkdown now{shown->root, shown->path};
    // The root is compared along with the path, since two repositories can hold the same path. The
    // answer tells the view whether this is new text for the same file.
    const bool isSameFile = shownMarkdown == now;
    shownMarkdown = now;
    text.setPictures(pictureSource(**shown));
    text.show(document->right, editor, isSameFile);
    // After show, because the ranges refer to lines of the text just given.
    text.setChanges(changesOf(**document));
}

PictureSource ViewerModel::pictureSource(const DiffRequest& request) {
    PictureSource source;
    // A remote root has no folder on this machine, so the local paths stay empty.
    if (!request.root.isRemote())
        source = {.folder = parentPath(join(request.root.path(), request.path)), .root = request.root.path()};
    // For a commit, pictures are to come from that revision, not from whatever the work tree holds
    // now.
    if (const auto* commit = std::get_if<DiffRequest::Commit>(&request.source))
        source.revision = {commit->hash, parentPath(request.path), request.root};
    return source;
}

// ---------------------------------------------------------------------------------------------------- One place in both

// The one that somebody moves leads. What moves by itself, because a picture has arrived, is brought back.
void ViewerModel::paneScrolled(QWidget* pane) {
    // Aligning scrolls the panes, which reports back here; without this check each would go on
    // moving the other.
    if (isAligning || markdownMode.peek() != MarkdownMode::split || !markdownView || !container) return;
    const bool leads = focusInside(pane) || pane->underMouse();
    const bool isMarkdown = pane == markdownView;
    ScrollPane *leader = container, *follower = markdownView;
    // The Markdown pane leads if it was moved by hand, or if the canvas moved by itself. When a
    // picture loads there with neither focus nor mouse inside, leads is false and isMarkdown true,
    // so the canvas leads and the Markdown pane is brought back.
    if (leads == isMarkdown) std::swap(leader, follower);
    // Read before alignPanes, which scrolls the leader as well.
    const double endShare = leader->endShare();
    alignPanes(leader == markdownView ? markdownView->text->topVisibleLine() : container->canvas->topVisibleLine());
    // Both reach their ends together, or the last lines would never stand beside each other.
    QScopedValueRollback aligning(isAligning, true);
    follower->goTowardsEnd(endShare);
}

// Whoever writes in one view wants to see it in the other, however tall the pictures between are.
void ViewerModel::showCaretInBothPanes() {
    if (markdownMode.peek() != MarkdownMode::split || !markdownView || !container) return;
    // Revealing the caret scrolls the other pane, which must not pull back the one being written
    // in.
    QScopedValueRollback aligning(isAligning, true);
    if (focusInside(markdownView)) container->canvas->revealCaret();
    else markdownView->text->revealCaret();
}

void ViewerModel::alignPanes(std::pair<int, double> place) {
    QScopedValueRollback aligning(isAligning, true);
    if (container) container->scrollToLine(place.first, place.second);
    if (markdownView) markdownView->text->scrollToLine(place.first, place.second);
}

// ---------------------------------------------------------------------------------------------------- Outline and links

ViewerModel::Outline ViewerModel::outline() const {
    Outline result;
    if (!markdownMode.peek() || !*document || !document->isText()) return result;
    const QString text = document->right->lines.join(u'\n');
    const MarkdownDocument parsed(text);
    const QStringList anchors = headingAnchors(parsed, text);
    const int line = lineBeingRead();
    for (size_t i = 0; i < parsed.headings.size(); ++i) {
        const auto& heading = parsed.headings[i];
        if (heading.line <= line) result.current = int(i);
        result.headings.append({heading.line, heading.level, plainText(parsed, text, heading.text), anchors[qsizetype(i)]});
    }
    return result;
}

// That of the caret while it is in sight, else the top one.
int ViewerModel::lineBeingRead() const {
    if (!showsSource() && markdownView) return markdownView->text->caretLine();
    if (!container) return 0;
    const int top = container->canvas->topVisibleLine().first;
    // Without a caret this is -1, which is less than any top line, so the test below ends before a
    // row is asked for.
    const int caret = editor && editor->selection ? editor->selection->head.row : -1;
    return caret >= top && container->isRowVisible(container->canvas->rowOfLine(caret, Side::right), 0, 0) ? caret : top;
}

void ViewerModel::openMarkdownLink(const QString& written) {
    const QString address = trim(written).toString();
    if (address.isEmpty() || !*shown) return;
    // Only what stands before the first colon. A path with a colon in it gives an unknown scheme
    // and goes on to the steps below.
    const QString scheme = address.contains(u':') ? address.section(u':', 0, 0).toLower() : QString();
    if (scheme == u"http" || scheme == u"https" || scheme == u"mailto") {
        if (!openAddress(address)) toast(address);
        return;
    }
    if (address.startsWith(u'#')) {
        // The sign is dropped and the rest lowered, as lineOfAnchor expects.
        QString anchor = lower(decoded(QStringView(address).sliced(1)));
        if (anchor.startsWith(u"user-content-")) anchor = anchor.sliced(13);
        const QString slug = markdownSlug(anchor);     // hosts keep signs that nobody sees, such as those behind "⚙️"
        // Headings are tried first, then tags with an id or name. If neither fits, nothing moves.
        for (const OutlineEntry& heading : outline().headings) {
            if (heading.anchor == slug) return goToHeading(heading);
        }
        if (const auto line = lineOfAnchor(**document, anchor)) showLine(*line, 0.08);
        return;
    }
    // Addresses of other schemes are ignored, so they are not taken for paths.
    if (address.contains(u"://")) return;

    // A path in the repository, from the file's folder or from the root; never out of it.
    const qsizetype end = std::ranges::find_if(address, [](QChar c) { return c == u'#' || c == u'?'; }) - address.begin();
    // Cut before decoding, so that an escaped "%23" stays part of the file name and does not start
    // an anchor.
    const QString path = decoded(QStringView(address).first(end));
    QStringList parts = path.startsWith(u'/') ? QStringList() : parentPath(shown->path).split(u'/', Qt::SkipEmptyParts);
    // From docs/guide/intro.md, "../img/a%20b.png" starts with docs and guide, drops guide and
    // ends as "docs/img/a b.png". A ".." with no folder left to drop ends the whole call.
    for (const QString& part : path.split(u'/', Qt::SkipEmptyParts)) {
        if (part == u".") continue;
        if (part != u"..")
            parts.append(part);
        else if (parts.isEmpty())
            return;
        else
            parts.removeLast();
    }
    // A link to the root itself leaves no parts and opens nothing. What is passed on is relative
    // to the repository's root, without the anchor.
    if (!parts.isEmpty() && !path.contains(QChar(0)) && onOpenRepositoryFile) onOpenRepositoryFile(parts.join(u'/'));
}

}  // namespace qorv
