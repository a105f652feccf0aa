#include "git/branches/ContainingBranches.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/branches/GitRef.h"
#include "platform/files/paths.h"
#include "platform/text/numbers.h"

// `for-each-ref --contains` looks through the history anew for each branch, a minute long with 3,000 branches and a million
// commits. Here one walk answers for all, and leaves out those that are older than the commit.

namespace qorv::Git {

namespace {

struct Tip {
    QByteArray commit;
    qint64 time;
    QString branch;
};
using Tips = std::vector<Tip>;

Tips readTips(QByteArrayView lines) {
    Tips tips;
    for (const QByteArrayView line : records(lines, '\n')) {
        const auto parts = fields(line, ' ', 3);
        if (parts.size() == 3) tips.push_back({parts[0].toByteArray(), parts[1].toLongLong(), pathFromBytes(parts[2])});
    }
    return tips;
}

// Those that stand at the commit or above it.
Tips holding(const QByteArray& commit, Tips tips, const Location& repo) {
    QByteArray question = '^' + commit + '\n';
    for (const Tip& tip : tips) question += tip.commit + '\n';
    const QByteArray answer = runData({"rev-list", "--ancestry-path", "--stdin"}, repo, {.input = question});
    const auto lines = records(answer, '\n');
    const QSet<QByteArrayView> above(lines.begin(), lines.end());
    std::erase_if(tips, [&](const Tip& tip) { return tip.commit != commit && !above.contains(tip.commit); });
    return tips;
}

// Whether one of these branches has the commit. Git finds out quickly, since the commit is newer than they are.
bool areAbove(const QByteArray& commit, const Tips& tips, const Location& repo) {
    if (tips.empty()) return false;
    QByteArray question;
    for (const Tip& tip : tips) question += tip.commit + '\n';
    const QByteArray answer = runData({"rev-list", "--max-count=10000", "--stdin"}, repo, {.input = question});
    return answer.startsWith(commit) || answer.contains('\n' + commit);
}

Tips tipsHolding(const QString& revision, const QStringList& folders, const Location& repo) {
    constexpr int day = 24 * 60 * 60;              // that clocks may differ by
    const QStringList dated = {"rev-list", "--no-walk", "--timestamp", revision, "--"};
    const QStringList listed = {"for-each-ref", "--format=%(objectname) %(committerdate:unix) %(refname)"};
    const auto answers = runTogether({dated, listed + folders}, repo);
    const auto told = fields(QByteArrayView(answers[0].out).trimmed(), ' ');
    if (told.size() != 2) return {};
    const QByteArray commit = told[1].toByteArray();
    const qint64 time = told[0].toLongLong();
    const Tips all = readTips(answers[1].out);
    Tips recent = all, older = all;
    const auto isRecent = [&](const Tip& tip) { return tip.time >= time - day; };
    std::erase_if(recent, std::not_fn(isRecent));
    std::erase_if(older, isRecent);
    // Clocks differ, and a rebase may keep the dates of what it puts on top.
    if (areAbove(commit, older, repo)) return holding(commit, all, repo);
    Tips found = holding(commit, recent, repo);
    if (!found.empty() || recent.size() == all.size()) return found;

    // The commit is on no branch at all, or was made on a computer whose clock was wrong.
    QStringList reach = {"rev-list", "--max-count=1", revision, "--not"};
    for (const QString& folder : folders) reach.append("--glob=" + folder);
    return runData(reach + QStringList("--"), repo).isEmpty() ? holding(commit, all, repo) : Tips();
}

// Git sorts by full name, so local branches come first.
QStringList namesHolding(const QString& revision, const QStringList& folders, const Location& repo) {
    if (!isRevision(revision)) return {};
    QStringList names;
    try {
        for (const Tip& tip : tipsHolding(revision, folders, repo))
            if (tip.branch.startsWith("refs/heads/") || !tip.branch.endsWith("/HEAD")) names.append(shortRefName(tip.branch));
    } catch (const Error&) {
        return {};
    }
    return names;
}

}  // namespace

QStringList refsContaining(const QString& revision, const Location& repo) {
    return namesHolding(revision, {"refs/heads", "refs/remotes"}, repo);
}

QStringList remoteBranchesContaining(const QString& commit, const Location& repo) {
    return namesHolding(commit, {"refs/remotes"}, repo);
}

}  // namespace qorv::Git
