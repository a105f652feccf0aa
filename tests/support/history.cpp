/*
 * Builds large repositories by composing a `git fast-import` stream in memory and feeding it to
 * Git. Everything in the stream follows from the commit number, so the same arguments give the
 * same history. A repository is built beside its final place in the cache folder and moved there
 * when complete, and later calls find it there.
 */
#include "support/history.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/process.h"

#include <functional>

namespace qorv::test {

namespace {

constexpr int usualCount = 100'000, fileCount = 50'000;

// A hundred files to a folder, in ten parts of ten: 12345 becomes folder123/part4/file12345.txt.
QByteArray fileName(int number) {
    return "folder" + QByteArray::number(number / 100) + "/part" + QByteArray::number(number / 10 % 10) + "/file" +
           QByteArray::number(number) + ".txt";
}

QByteArray fileText(int number, int version) {
    QByteArray text;
    for (int line = 0; line < 20; line++)
        text += "line " + QByteArray::number(line) + " of " + QByteArray::number(number) +
                (line == version % 20 ? " as changed in " + QByteArray::number(version) : QByteArray()) + '\n';
    return text;
}

// fast-import takes exactly as many bytes as announced, so the bytes may hold line feeds; the last
// line feed is not counted.
QByteArray data(const QByteArray& bytes) { return "data " + QByteArray::number(bytes.size()) + '\n' + bytes + '\n'; }

// In every ten commits the sixth leaves the main line after the second, and the eighth joins it again.
QByteArray parentsOf(int number, bool isStraight) {
    // Marks are one higher than commit numbers, because fast-import reserves mark 0.
    const auto mark = [](int commit) { return ':' + QByteArray::number(commit + 1) + '\n'; };
    if (number == 0) return {};
    // For example, 15 follows 11, 16 follows 14, and 17 follows 16 and merges 15. A straight
    // history takes the default each time.
    switch (isStraight ? 0 : number % 10) {
        case 5: return "from " + mark(number - 4);
        case 6: return "from " + mark(number - 2);
        case 7: return "from " + mark(number - 1) + "merge " + mark(number - 2);
        default: return "from " + mark(number - 1);
    }
}

QByteArray importStream(int commitCount, int fileCount, bool isStraight = false) {
    QByteArray stream;
    stream.reserve(commitCount * 400LL);
    for (int i = 0; i < commitCount; i++) {
        const QByteArray number = QByteArray::number(i), author = QByteArray::number(i % 97);
        // Spreads the dates evenly over 300,000,000 seconds: with 100,000 commits they are 3,000
        // seconds apart. The product needs 64 bits.
        const QByteArray who = " Author " + author + " <author" + author + "@example.org> " +
                               QByteArray::number(1'400'000'000 + 300'000'000LL * i / commitCount) + " +0000\n";
        stream += "commit refs/heads/main\nmark :" + QByteArray::number(i + 1) + "\nauthor" + who + "committer" + who +
                  data("Change number " + number + "\n\nIt explains itself in some more words, as people do.\n") +
                  parentsOf(i, isStraight);
        // The first commit brings all files; each later one changes a single file.
        if (i == 0)
            for (int file = 0; file < fileCount; file++)
                stream += "M 100644 inline " + fileName(file) + '\n' + data(fileText(file, 0));
        if (fileCount > 0) {
            // 7919 shares no factor with 50,000, so each file has its turn before one comes again:
            // commits 0, 1 and 2 take files 0, 7919 and 15838, and commit 7 wraps round to 5433.
            const int file = int(i * 7919LL % fileCount);
            stream += "M 100644 inline " + fileName(file) + '\n' + data(fileText(file, i));
        }
        // With 100,000 commits this gives 100 tags, the first being v999, and the next line gives
        // 300 branches.
        if (i % 1000 == 999) stream += "reset refs/tags/v" + number + "\nfrom :" + QByteArray::number(i + 1) + "\n\n";
        if (i % 333 == 332) stream += "reset refs/heads/topic/" + number + "\nfrom :" + QByteArray::number(i + 1) + "\n\n";
    }
    return stream;
}

void git(const QString& folder, const QStringList& arguments, const QByteArray& input = {}) {
    const Environment environment = processEnvironment();
    const process::Output output = process::run({.program = findExecutable("git", environment).value(),
                                                 .args = arguments,
                                                 .folder = folder,
                                                 .environment = environment,
                                                 .input = input});
    if (output.exit != process::Exit()) throw Error{QString::fromUtf8(output.err)};
}

Location made(const QString& name, const std::function<QByteArray()>& history,
              const std::function<void(const QString& folder)>& finish = {}) {
    const QString folder = join(cacheFolder(), name);
    // A finished repository is used as it is, so a change to the stream or to `finish` shows only
    // under a new name.
    if (files::exists(folder)) return Location::folder(folder);

    // A run that is cut short leaves only this folder, which the next one removes before it starts
    // again.
    const QString unfinished = folder + ".new";
    files::removeItem(unfinished);
    files::makeFolders(unfinished);
    git(unfinished, {"init", "--quiet", "--initial-branch=main"});
    git(unfinished, {"fast-import", "--quiet"}, history());
    // fast-import writes objects and refs only; this fills the index and the working tree.
    git(unfinished, {"reset", "--quiet", "--hard"});
    if (finish) finish(unfinished);
    files::moveItem(unfinished, folder);
    return Location::folder(folder);
}

}  // namespace

Location largeHistory() {
    return made("large-history-1", [] { return importStream(usualCount, fileCount); }, [](const QString& folder) {
        git(folder, {"commit-graph", "write", "--reachable"});
        files::makeFolders(join(folder, "new"));
        for (int i = 0; i < 500; i++) {
            // The highest number is 499 * 97 = 48,403, below the 50,000 files, so each write
            // changes a tracked file.
            files::writeAtomic(join(folder, pathFromBytes(fileName(i * 97))), "changed\n");
            files::writeAtomic(join(folder, QString("new/file%1").arg(i)), "new\n");
        }
    });
}

Location freshHistory(int commits, bool isStraight) {
    const QString name = QString("fresh-history-%1%2").arg(commits).arg(isStraight ? "-straight" : "");
    return made(name, [=] { return importStream(commits, 0, isStraight); });
}

}  // namespace qorv::test
