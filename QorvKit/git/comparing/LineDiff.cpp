#include "git/comparing/LineDiff.h"

#include "diff/EditableText.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/Scratch.h"

namespace qorv::Git {

namespace {

QByteArray asUTF8(const QByteArray& bytes) { return EditableText::decodeString(bytes).toUtf8(); }

QByteArray compareWithGit(const QByteArray& left, const QByteArray& right, bool ignoreWhitespace, Environment environment) {
    const ScratchFolder scratch{Location()};
    const Location folder = scratch.folder.url;
    scratch.folder.write("a", left);
    scratch.folder.write("b", right);
    // A home folder that is a repository itself, or the user's own attributes, would convert and filter the two files.
    environment["GIT_CEILING_DIRECTORIES"] = parentPath(folder.path());
    environment["GIT_ATTR_NOSYSTEM"] = "1";
    QStringList arguments = {"-c", "core.autocrlf=false", "-c", "core.attributesFile=/dev/null", "diff", "--no-index", "--no-color",
                             "--no-ext-diff", "--no-textconv", "--text", "-U0", "--inter-hunk-context=0", "--diff-algorithm=" + diffAlgorithm(qMax(left.size(), right.size()))};
    if (ignoreWhitespace) arguments.append("-w");
    arguments += {"a", "b"};
    return runData(arguments, folder, {.okStatuses = {0, 1}, .environment = environment});
}

// Reads "12,3" or "12" and steps over it. Counts from 0 then; an empty range names the line before it, which is the same.
struct LineRange {
    int start = 0, count = 1;
};
LineRange readRange(QByteArrayView& text) {
    auto number = [&text] {
        int value = 0;
        for (; !text.isEmpty() && text[0] >= '0' && text[0] <= '9'; text = text.sliced(1)) value = value * 10 + (text[0] - '0');
        return value;
    };
    LineRange range;
    range.start = number();
    if (text.startsWith(',')) {
        text = text.sliced(1);
        range.count = number();
    }
    if (range.count > 0) --range.start;
    return range;
}

}  // namespace

QString diffAlgorithm(qint64 size) { return size > 400'000 ? "patience" : "histogram"; }

std::optional<QList<Hunk>> diff(const std::optional<QByteArray>& left, const std::optional<QByteArray>& right, bool ignoreWhitespace,
                                const Environment& environment) {
    if (!left || !right || *left == *right) return QList<Hunk>();
    try {
        if (!isUTF16(*left) && !isUTF16(*right)) return parseHunks(compareWithGit(*left, *right, ignoreWhitespace, environment));
        QByteArray leftText = asUTF8(*left), rightText = asUTF8(*right);
        if (leftText == rightText) return QList<Hunk>();
        return parseHunks(compareWithGit(leftText, rightText, ignoreWhitespace, environment));
    } catch (const Error&) {
        return {};
    }
}

QString identityNote(bool sameBytes, bool ignoreWhitespace) {
    if (sameBytes) return say("Contents are identical", "内容完全相同");
    if (ignoreWhitespace) return say("Only whitespace differs", "仅空白字符不同");
    return say("Only line endings or encoding differ", "仅换行符或编码不同");
}

std::optional<QList<Hunk>> parseHunks(QByteArrayView output) {
    QList<Hunk> hunks;
    for (QByteArrayView line : byteLines(output)) {
        if (line.startsWith("Binary files ")) return {};
        if (!line.startsWith("@@ -")) continue;
        line = line.sliced(4);
        LineRange left = readRange(line);
        line = line.sliced(std::max<qsizetype>(0, line.indexOf('+')) + 1);
        LineRange right = readRange(line);
        hunks.append({left.start, left.count, right.start, right.count});
    }
    return hunks;
}

Conversions conversionsOf(const QString& path, const Location& repo) {
    const QByteArray output = runData({"check-attr", "-z", "working-tree-encoding", "filter", "ident", "--", path}, repo);
    const auto all = records(output);
    Conversions found;
    for (size_t i = 0; i + 2 < all.size(); i += 3) {
        if (all[i + 2] == "unspecified" || all[i + 2] == "unset") continue;
        (all[i + 1] == "filter" ? found.filters : all[i + 1] == "ident" ? found.expands : found.recodes) = true;
    }
    return found;
}

bool convertsLineEndings(const QString& path, const Location& repo) {
    // "i/lf    w/crlf  attr/text=auto eol=crlf \tname"
    const QString answer = run({literalPathspecs, "ls-files", "--eol", "--", path}, repo);
    const QString attributes = answer.section('\t', 0, 0).section("attr/", 1).trimmed();
    if (!attributes.isEmpty()) return !attributes.startsWith("-text");
    const QString setting = run({"config", "--get", "core.autocrlf"}, repo, {.okStatuses = {0, 1}}).trimmed().toLower();
    return setting == "input" || setting == "true" || setting == "yes" || setting == "on" || setting == "1";
}

QByteArray withEndingsOnDisk(const QByteArray& stored, const QByteArray& onDisk, const QString& path, const Location& repo) {
    if (!onDisk.contains("\r\n") || stored.contains("\r\n") || !convertsLineEndings(path, repo)) return stored;
    if (onDisk.count("\r\n") == onDisk.count('\n')) return QByteArray(stored).replace("\n", "\r\n");

    // A file with both endings, as after pasting a few lines: those that are the same but for the ending come from the disk.
    const auto hunks = diff(stored, QByteArray(onDisk).replace("\r\n", "\n"), false);
    if (!hunks) return stored;
    const QList<QByteArrayView> storedLines = byteLines(stored), lines = byteLines(onDisk);
    QByteArray text;
    qsizetype at = 0;
    const auto copyUntil = [&](qsizetype end) {
        for (; at < end; at++) text += lines[at];
    };
    for (const Hunk& hunk : *hunks) {
        copyUntil(hunk.rightStart);
        for (int line = hunk.leftStart; line < hunk.leftEnd(); line++) text += storedLines[line];
        at = hunk.rightEnd();
    }
    copyUntil(lines.size());
    return text;
}

}  // namespace qorv::Git
