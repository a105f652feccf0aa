#include "git/comparing/LineDiff.h"

#include "diff/EditableText.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/Scratch.h"

namespace qorv::Git {

namespace {

QByteArray asUTF8(const QByteArray& bytes) { return EditableText::decodeString(bytes).toUtf8(); }

constexpr qint64 mostForHistogram = 400'000;       // bytes

QStringList diffOptions(const QString& algorithm, bool ignoreWhitespace) {
    QStringList options = {"--no-color", "--no-ext-diff", "--no-textconv", "--full-index", "-U0", "--inter-hunk-context=0"};
    options += {"--indent-heuristic", "--diff-algorithm=" + algorithm};
    if (ignoreWhitespace) options.append("-w");
    return options;
}

// Git looks up each line of a long text in tables of many megabytes. With large pages of memory it does so in three quarters of the time.
Environment withLargePages(const QString& algorithm, Environment environment) {
    if (algorithm != diffAlgorithm(0))
        environment["GLIBC_TUNABLES"] = "glibc.malloc.hugetlb=1:glibc.malloc.mmap_threshold=100000000:glibc.malloc.top_pad=2097152";
    return environment;
}

QByteArray compareWithGit(const QByteArray& left, const QByteArray& right, bool ignoreWhitespace, Environment environment) {
    const ScratchFolder scratch{Location()};
    const Location folder = scratch.folder.url;
    scratch.folder.write("new", right);
    // A home folder that is a repository itself, or the user's own attributes, would convert and filter the file.
    environment["GIT_CEILING_DIRECTORIES"] = parentPath(folder.path());
    environment["GIT_ATTR_NOSYSTEM"] = "1";
    const QString algorithm = diffAlgorithm(std::max(left.size(), right.size()));
    const QStringList command = {"-c", "core.autocrlf=false", "-c", "core.attributesFile=/dev/null", "diff", "--no-index", "--text"};
    const QStringList texts = {"-", "new"};        // what it reads from a pipe is not hashed, which a file always is
    return runData(command + diffOptions(algorithm, ignoreWhitespace) + texts, folder, {.okStatuses = {0, 1}, .environment = withLargePages(algorithm, environment), .input = left});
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

QString diffAlgorithm(qint64 size) { return size > mostForHistogram ? "patience" : "histogram"; }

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

// ---------------------------------------------------------------------------------------------------- Ahead of the texts

EarlyDiff::EarlyDiff(const QStringList& versions, qint64 size, bool ignoreWhitespace, const Location& repo)
    : found([=] { return find(versions, size, ignoreWhitespace, repo); }) {}

std::optional<EarlyDiff::Found> EarlyDiff::find(const QStringList& versions, qint64 size, bool ignoreWhitespace, const Location& repo) {
    const auto ask = [&](const QString& algorithm, const QStringList& command) {
        // What still lies on a server is fetched only once: by whoever reads the texts.
        const Environment environment = withLargePages(algorithm, {{"GIT_NO_LAZY_FETCH", "1"}});
        return runData(QStringList{literalPathspecs} + command + diffOptions(algorithm, ignoreWhitespace) + versions, repo, {.environment = environment});
    };
    const QString shortWay = diffAlgorithm(0), longWay = diffAlgorithm(mostForHistogram + 1);
    try {
        checkRevisions(versions.first(versions.indexOf("--")));
        if (size <= mostForHistogram) {
            // Of stored versions Git alone knows the size: what is too large for the short way, it calls binary at once.
            const QByteArray output = ask(shortWay, {"-c", "core.bigFileThreshold=" + QString::number(mostForHistogram), "diff"});
            if (output.isEmpty()) return {};
            if (auto all = read(output, shortWay)) return all;
        }
        return read(ask(longWay, {"diff", "--text"}), longWay);
    } catch (const Error&) {
        return {};
    }
}

std::optional<EarlyDiff::Found> EarlyDiff::read(const QByteArray& output, const QString& algorithm) {
    // "index 32aa4e66…..69f28a2a… 100644"
    const qsizetype start = output.indexOf("\nindex ") + 7;
    const QList<QByteArray> names = output.mid(start, output.indexOf('\n', start) - start).split(' ').first().split('.');
    auto hunks = parseHunks(output);
    if (!hunks || names.size() != 3) return {};
    return Found{QString::fromLatin1(names[0]), QString::fromLatin1(names[2]), algorithm, std::move(*hunks)};
}

std::optional<QList<Hunk>> EarlyDiff::between(const QByteArray& left, const QByteArray& right) {
    if (isUTF16(left) || isUTF16(right)) return {};        // Git sees no lines in them
    const auto namesOfLength = [&](int length) {
        return inParallel([&] { return blobName(left, length); }, [&] { return blobName(right, length); });
    };
    auto names = namesOfLength(40);                // while Git is at work
    auto all = found.take();
    if (!all || all->algorithm != diffAlgorithm(std::max(left.size(), right.size()))) return {};
    if (all->left.size() == 64) names = namesOfLength(64);
    if (std::tie(all->left, all->right) != names) return {};
    return std::move(all->hunks);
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

Conversions conversionsOf(const QString& path, const Location& repo) { return conversionsIn(runData(questionForConversions(path), repo)); }

QStringList questionForConversions(const QString& path) {
    return {"check-attr", "-z", "working-tree-encoding", "filter", "ident", "--", path};
}

Conversions conversionsIn(QByteArrayView answer) {
    const auto all = records(answer);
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
    if (!onDisk.contains('\r') || !onDisk.contains("\r\n") || stored.contains("\r\n") || !convertsLineEndings(path, repo)) return stored;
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
