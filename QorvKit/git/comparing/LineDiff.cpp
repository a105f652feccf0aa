/*
 * Finds the differing lines of two texts by running `git diff` on them in a scratch folder and
 * reading the hunk headers. diff decides whether Git is needed, turns UTF-16 into UTF-8 first, and
 * hands the output of compareWithGit to parseHunks, which EarlyDiff uses as well. An empty list
 * means no differing lines, none means that there is no answer, and callers have to tell these
 * apart.
 */
#include "git/comparing/LineDiff.h"

#include "diff/EditableText.h"
#include "git/Git.h"
#include "git/comparing/DiffAlgorithm.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/Scratch.h"

namespace qorv::Git {

namespace {

QByteArray asUTF8(const QByteArray& bytes) { return EditableText::decodeString(bytes).toUtf8(); }

QByteArray compareWithGit(const QByteArray& left, const QByteArray& right, bool ignoreWhitespace, Environment environment) {
    // Has to live until the command is done, which reads the file "new" in it.
    const ScratchFolder scratch{Location()};
    const Location folder = scratch.folder.url;
    scratch.folder.write("new", right);
    // A home folder that is a repository itself, or the user's own attributes, would convert and filter the file.
    environment["GIT_CEILING_DIRECTORIES"] = parentPath(folder.path());
    environment["GIT_ATTR_NOSYSTEM"] = "1";
    const QString algorithm = diffAlgorithm(std::max(left.size(), right.size()));
    const QStringList command = {"-c", "core.autocrlf=false", "-c", "core.attributesFile=/dev/null",
                                 "diff", "--no-index", "--text"};
    const QStringList texts = {"-", "new"};        // what it reads from a pipe is not hashed, which a file always is
    // Status 1 only says that the texts differ, which is the usual case here.
    return runData(command + diffOptions(algorithm, ignoreWhitespace) + texts, folder,
                   {.okStatuses = {0, 1}, .environment = diffEnvironment(algorithm, environment), .input = left});
}

// Reads "12,3" or "12" and steps over it. Counts from 0 then; an empty range names the line before it, which is the same.
struct LineRange {
    int start = 0, count = 1;
};
LineRange readRange(QByteArrayView& text) {
    auto number = [&text] {
        qsizetype digits = 0;
        while (digits < text.size() && text[digits] >= '0' && text[digits] <= '9') digits++;
        const int value = text.first(digits).toInt();        // 0 for what is no line
        text = text.sliced(digits);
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

std::optional<QList<Hunk>> diff(const std::optional<QByteArray>& left, const std::optional<QByteArray>& right,
                                bool ignoreWhitespace, const Environment& environment) {
    // For a missing side compareTexts makes one hunk of the whole file itself.
    if (!left || !right || *left == *right) return QList<Hunk>();
    try {
        if (!isUTF16(*left) && !isUTF16(*right)) return parseHunks(compareWithGit(*left, *right, ignoreWhitespace, environment));
        QByteArray leftText = asUTF8(*left), rightText = asUTF8(*right);
        // The same text, once in UTF-8 and once in UTF-16, ends here.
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
    int leftEnd = 0, rightEnd = 0;
    for (QByteArrayView line : byteLines(output)) {
        // EarlyDiff leaves out --text at first and learns from this line that a version is beyond
        // its threshold.
        if (line.startsWith("Binary files ")) return {};
        // Lines of the texts have a sign in front here, so one that itself begins with "@@ -" is
        // not taken for a header.
        if (!line.startsWith("@@ -")) continue;
        line = line.sliced(4);
        LineRange left = readRange(line);
        line = line.sliced(line.indexOf('+') + 1);
        LineRange right = readRange(line);
        if (left.start < leftEnd || right.start < rightEnd) return {};   // no honest answer goes back
        hunks.append({left.start, left.count, right.start, right.count});
        leftEnd = hunks.last().leftEnd();
        rightEnd = hunks.last().rightEnd();
    }
    return hunks;
}

}  // namespace qorv::Git
