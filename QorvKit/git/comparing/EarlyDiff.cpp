/*
 * Runs `git diff` on two versions by name while their texts are still being read, and hands out
 * its hunks only if it compared the same bytes in the same way. The constructor starts find
 * alongside; between waits for it, then checks the object names and the algorithm that came with
 * the hunks. In any doubt the answer is none, and the caller has to compare the texts itself.
 */
#include "git/comparing/EarlyDiff.h"

#include "diff/TextFormat.h"
#include "git/Git.h"
#include "git/comparing/DiffAlgorithm.h"
#include "git/comparing/LineDiff.h"
#include "platform/text/hash.h"

namespace qorv::Git {

EarlyDiff::EarlyDiff(const QStringList& versions, qint64 size, bool ignoreWhitespace, const Location& repo)
    : found([=] { return find(versions, size, ignoreWhitespace, repo); }) {}

std::optional<EarlyDiff::Found> EarlyDiff::find(const QStringList& versions, qint64 size, bool ignoreWhitespace,
                                                const Location& repo) {
    const auto ask = [&](const QString& algorithm, const QStringList& command) {
        // What still lies on a server is fetched only once: when the texts are read.
        const Environment environment = diffEnvironment(algorithm, {{"GIT_NO_LAZY_FETCH", "1"}});
        return runData(QStringList{literalPathspecs} + command + diffOptions(algorithm, ignoreWhitespace) + versions, repo,
                       {.environment = environment});
    };
    const QString shortWay = diffAlgorithm(0), longWay = diffAlgorithm(mostForHistogram + 1);
    try {
        // Only what stands before "--" is a revision, so `versions` must contain it.
        checkRevisions(versions.first(versions.indexOf("--")));
        if (size <= mostForHistogram) {
            // Of stored versions Git alone knows the size: what is too large for the short way, it calls binary at once.
            const QByteArray output = ask(shortWay, {"-c", "core.bigFileThreshold=" + QString::number(mostForHistogram), "diff"});
            if (output.isEmpty()) return {};
            // For versions that were called binary this gives none, and Git is asked again with
            // --text, which takes them as lines.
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
    // The split at the two dots leaves an empty piece between the names, so three pieces are
    // right.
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
    // Git::diff would take histogram for texts of 300'000 bytes, so hunks found with patience are
    // refused for them.
    if (!all || all->algorithm != diffAlgorithm(std::max(left.size(), right.size()))) return {};
    // A repository with SHA-256 has names of 64 digits, so both texts are hashed again for it.
    if (all->left.size() == 64) names = namesOfLength(64);
    if (std::tie(all->left, all->right) != names) return {};
    return std::move(all->hunks);
}

}  // namespace qorv::Git
