// Prints what the viewer would show for a file, as text: titles, notes, hunks, rows with their line numbers, the words that
// differ (in ⟦ ⟧) and, when asked, the coloured spans. Without a version it shows the file of the working tree alone.

#include "git/comparing/DiffRequest.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <cstdio>

using namespace qorv;

namespace {

// Options stand before the two positional words, since readArguments stops looking for them at the
// first word without a dash.
const char usage[] =
    "diff-dump [-w] [--spans] [--kind KIND] [--old PATH] [VERSION] REPOSITORY PATH\n"
    "  VERSION  --worktree BASE | --staged BASE | --commit HASH [--parent HASH]\n"
    "  KIND     modified | added | deleted | renamed | untracked | conflicted\n";

struct Arguments {
    DiffRequest request;
    bool spans = false;
};

// The place in the list is cast to the enumerator, so the list has to keep the order of
// FileChange::Kind: "renamed" becomes Kind(3). An unknown name gives nothing, which readArguments
// refuses.
std::optional<FileChange::Kind> kindNamed(const QString& name) {
    static const QStringList names = {"modified", "added", "deleted", "renamed", "untracked", "conflicted"};
    qsizetype index = names.indexOf(name);
    if (index < 0) return {};
    return FileChange::Kind(index);
}

// Takes options off the front until a word has no dash, then wants exactly a repository and a
// path. The source starts as File, so that a call without a version shows the file alone. An empty
// result makes main print the usage.
std::optional<Arguments> readArguments(QStringList words) {
    Arguments result{.request = {.source = DiffRequest::File{}}};
    DiffRequest& request = result.request;
    while (!words.isEmpty() && words.first().startsWith('-')) {
        const QString option = words.takeFirst();
        if (option == "-w") {
            request.ignoreWhitespace = true;
            continue;
        }
        if (option == "--spans") {
            result.spans = true;
            continue;
        }
        // From here on an option needs a value, so a last `--old` with nothing after it is refused
        // before takeFirst could meet an empty list.
        if (words.isEmpty()) return {};
        const QString value = words.takeFirst();
        // Null unless an earlier word was `--commit`, so `--parent` has to come after it. A later
        // version option replaces the whole source, with any parent already set.
        auto commit = std::get_if<DiffRequest::Commit>(&request.source);
        if (option == "--worktree") request.source = DiffRequest::Worktree{value};
        else if (option == "--staged") request.source = DiffRequest::Staged{value};
        else if (option == "--commit") request.source = DiffRequest::Commit{value, {}};
        else if (option == "--parent" && commit) commit->parent = value;
        else if (option == "--old") request.oldPath = value;
        else if (option == "--kind" && (request.kind = kindNamed(value))) continue;
        else return {};
    }
    if (words.size() != 2) return {};
    request.root = Location::folder(realPath(words[0]));
    request.path = words[1];
    return result;
}

void print(const QString& line) { std::puts(line.toUtf8().constData()); }

// Lines count from 0 inside and from 1 in print: 11 becomes "    12". A negative line has no
// counterpart on that side and leaves six blanks, which keeps the columns aligned.
QString number(int line) { return line < 0 ? QString(6, ' ') : QString::number(line + 1).rightJustified(6); }

QString withMarks(const QString& text, const QList<Range>& words) {
    QString result = text;
    // From the last range to the first, and the end before the start, so that no insertion shifts
    // an offset still to be used. "ab cd" with 0–2 and 3–5 becomes "ab ⟦cd⟧", then "⟦ab⟧ ⟦cd⟧".
    // This needs ranges in ascending order.
    for (auto word = words.crbegin(); word != words.crend(); ++word) result.insert(word->to, u'⟧').insert(word->from, u'⟦');
    return result;
}

void printSpans(const TextBuffer& text, int line) {
    // Indexed by the kind of the span, so the order has to follow that enum.
    static const QStringList names = {"plain",    "keyword",  "string",   "comment", "number",
                                      "annotation", "function", "constant", "tag",     "attribute"};
    // The spans may cover fewer lines than the text; such a line prints nothing.
    if (line >= text.spans.size() || text.spans[line].isEmpty()) return;
    QStringList found;
    for (const SyntaxSpan& span : text.spans[line])
        found.append(fill("%1 “%2”", names[int(span.kind)], text.lines[line].mid(span.start, span.length)));
    print(QString(16, ' ') + found.join(", "));
}

void printRow(const DiffDocument& document, const UnifiedRow& row, bool spans) {
    // A row without a right line takes its text and marks from the left side; others, unchanged
    // ones included, from the right.
    const bool isLeft = row.right < 0;
    const int line = isLeft ? row.left : row.right;
    const TextBuffer& text = isLeft ? *document.left : *document.right;
    QList<Range> words;
    if (row.hunk >= 0) {
        const Hunk& hunk = document.hunks[row.hunk];
        const auto& marked = isLeft ? hunk.leftInline : hunk.rightInline;
        words = marked.value(line - (isLeft ? hunk.leftStart : hunk.rightStart));
    }
    const char* sign = row.kind == UnifiedRow::Kind::removed ? "-" : row.kind == UnifiedRow::Kind::added ? "+" : " ";
    print(number(row.left) + number(row.right) + ' ' + sign + ' ' + withMarks(text.lines[line], words));
    if (spans) printSpans(text, line);
}

QString describe(const EditInfo& info) {
    // A reason for being read-only takes the place of all details of the format.
    if (info.readOnlyReason) return *info.readOnlyReason;
    static const QStringList encodings = {"UTF-8", "UTF-16 little-endian", "UTF-16 big-endian", "GB 18030"};
    QStringList parts = {encodings[int(info.format.encoding)]};
    if (info.format.bom) parts.append("byte-order mark");
    parts.append(info.crlf ? "mixed line endings" : info.format.newline == "\n" ? "LF" : "CR LF");
    if (!info.format.finalNewline) parts.append("no final newline");
    return parts.join(", ");
}

void printDocument(const DiffDocument& document, bool spans) {
    if (!document.leftTitle.isEmpty()) print(document.leftTitle + " → " + document.rightTitle);
    if (document.note) print("note: " + *document.note);
    // A message or a pair of pictures ends the output here, before document.language is
    // dereferenced.
    if (auto message = std::get_if<DiffDocument::Message>(&document.content))
        return print(message->title + ": " + message->detail);
    if (auto image = std::get_if<DiffDocument::Image>(&document.content)) {
        auto size = [](const std::optional<QByteArray>& bytes) {
            return bytes ? QString::number(bytes->size()) : QString("none");
        };
        return print(fill("pictures of %1 and %2 bytes", size(image->oldImage), size(image->newImage)));
    }

    print("language: " + document.language->name);
    if (document.editing) print("editing: " + describe(*document.editing));
    // The starts are printed as stored, counting from 0, while the rows below go through number()
    // and count from 1.
    for (const Hunk& hunk : document.hunks)
        print(fill("hunk: %1,%2 → %3,%4", hunk.leftStart, hunk.leftCount, hunk.rightStart, hunk.rightCount));
    for (const UnifiedRow& row : document.unifiedRows()) printRow(document, row, spans);
}

}  // namespace

int main(int count, char** words) {
    QStringList given;
    for (int i = 1; i < count; ++i) given.append(pathFromBytes(words[i]));
    const auto arguments = readArguments(given);
    if (!arguments) {
        std::fputs(usage, stderr);
        return 2;
    }
    printDocument(*arguments->request.load(), arguments->spans);
    removeProcessTemporaryFolder();
}
