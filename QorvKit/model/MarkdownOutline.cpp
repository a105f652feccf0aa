/*
 * Builds the list of headings for a shown Markdown text and carries out a click on one of its
 * links. Both parse the right side of the document afresh on each call and keep nothing between
 * calls. A link goes one of three ways: web and mail addresses leave the program, a fragment
 * scrolls the viewer to a line, and a path is resolved within the repository and handed to the
 * callback of the Markdown panes.
 */
#include "model/MarkdownOutline.h"

#include "canvas/CodeScrollContainer.h"
#include "markdown/editor/MarkdownView.h"
#include "model/MarkdownPanes.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr double nearTop = 0.08;                   // a heading that is jumped to has this part of the view above it

// Falls back to the address as written if its escapes or the UTF-8 they stand for can't be
// decoded.
QString decoded(QStringView address) {
    const auto bytes = percentDecode(address);
    const auto text = bytes ? decode(*bytes, Encoding::Utf8) : std::nullopt;
    return text.value_or(address.toString());
}

// The line of a heading, or of a tag with that name: <a name="usage">.
std::optional<int> lineOfAnchor(const DiffDocument& document, const QString& anchor) {
    if (anchor.isEmpty() || !document.isText()) return {};
    const QString text = document.right->lines.join(u'\n');
    const MarkdownDocument parsed(text);
    // Links made by hosting sites keep invisible characters, such as the one behind "⚙️".
    const auto anchors = headingAnchors(parsed, text);
    const auto heading = std::ranges::find(anchors, markdownSlug(anchor));
    // An empty slug counts as no match, so the search goes on to the tags. The key is the
    // heading's offset in the text.
    if (heading != anchors.end() && !heading->isEmpty()) return parsed.lineIndex(heading.key());
    for (const auto& span : parsed.spans) {
        const auto tag = span.style == MarkdownDocument::Span::Style::html ? htmlTag(parsed, text, span) : std::nullopt;
        // Only the tag's side is lowered here, so the caller must pass the anchor in lower case.
        if (tag && (lower(tag->attributes.value("id")) == anchor || lower(tag->attributes.value("name")) == anchor))
            return parsed.lineIndex(span.start);
    }
    return {};
}

// The line of the caret while it is in sight, else the top one.
int lineBeingRead(const ViewerModel& viewer) {
    if (auto* text = viewer.markdown->textAlone()) return text->caretLine();
    if (!viewer.container) return 0;
    CodeCanvasView& canvas = *viewer.container->canvas;
    const int top = canvas.topVisibleLine().first;
    // Without a selection this is -1, which is below any top line, so the top line is taken.
    const int caret = viewer.editor && viewer.editor->selection ? viewer.editor->selection->head.row : -1;
    return caret >= top && viewer.container->isRowVisible(canvas.rowOfLine(caret, Side::right), 0, 0) ? caret : top;
}

}  // namespace

Outline outlineOf(const ViewerModel& viewer) {
    Outline result;
    if (!viewer.markdown->mode.peek() || !*viewer.document || !viewer.document->isText()) return result;
    const QString text = viewer.document->right->lines.join(u'\n');
    const MarkdownDocument parsed(text);
    const auto anchors = headingAnchors(parsed, text);
    const int line = lineBeingRead(viewer);
    for (size_t i = 0; i < parsed.headings.size(); ++i) {
        const auto& heading = parsed.headings[i];
        if (heading.line <= line) result.current = int(i);
        result.headings.append({heading.line, heading.level, headingTitle(parsed, text, heading),
                                anchors[parsed.lines[heading.line].range.from]});
    }
    return result;
}

void goToHeading(ViewerModel& viewer, const OutlineEntry& heading) { viewer.showLine(heading.line, nearTop); }

void openMarkdownLink(ViewerModel& viewer, const QString& written) {
    const QString address = trim(written).toString();
    if (address.isEmpty() || !*viewer.shown) return;
    // For "#a:b" this gives "#a", which matches no scheme below, so the link is still treated as a
    // fragment.
    const QString scheme = address.contains(u':') ? address.section(u':', 0, 0).toLower() : QString();
    if (scheme == u"http" || scheme == u"https" || scheme == u"mailto") {
        if (!openAddress(address)) viewer.toast(address);
        return;
    }
    if (address.startsWith(u'#')) {
        QString anchor = lower(decoded(QStringView(address).sliced(1)));
        if (anchor.startsWith(u"user-content-")) anchor = anchor.sliced(13);
        if (const auto line = lineOfAnchor(**viewer.document, anchor)) viewer.showLine(*line, nearTop);
        return;
    }
    if (address.contains(u"://")) return;

    // A path in the repository, from the file's folder or from the root; never out of it.
    const qsizetype end = std::ranges::find_if(address, [](QChar c) { return c == u'#' || c == u'?'; }) - address.begin();
    // Decoded only after the cut, so an escaped "#" stays in the name: "a%23b.md#top" gives
    // "a#b.md".
    const QString path = decoded(QStringView(address).first(end));
    QStringList parts = path.startsWith(u'/') ? QStringList() : parentPath(viewer.shown->path).split(u'/', Qt::SkipEmptyParts);
    // From "docs/guide/a.md", "../img/b.md" gives "docs/img/b.md", while a third ".." in a row
    // finds no parts left and ends the call.
    for (const QString& part : path.split(u'/', Qt::SkipEmptyParts)) {
        if (part == u".") continue;
        if (part != u"..")
            parts.append(part);
        else if (parts.isEmpty())
            return;
        else
            parts.removeLast();
    }
    if (parts.isEmpty() || path.contains(QChar(0))) return;
    if (const auto& open = viewer.markdown->onOpenRepositoryFile) open(parts.join(u'/'));
}

}  // namespace qorv
