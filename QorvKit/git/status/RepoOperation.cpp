#include "git/status/RepoOperation.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Repositories.h"
#include "git/branches/HalfCheckout.h"
#include "git/branches/UnknownFiles.h"
#include "git/committing/IndexEntries.h"
#include "git/history/Log.h"
#include "git/rewriting/OwnWork.h"
#include "git/rewriting/StoppedMove.h"
#include "git/stashes/StagedAgain.h"
#include "git/status/RebaseStop.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv {

QString gitCommand(RepoOperation operation) {
    switch (operation) {
        case RepoOperation::merge: return "merge";
        case RepoOperation::rebase: return "rebase";
        case RepoOperation::cherryPick: return "cherry-pick";
        case RepoOperation::revert: break;
    }
    return "revert";
}

QString operationName(RepoOperation operation) {
    switch (operation) {
        case RepoOperation::merge: return say("merge", "合并");
        case RepoOperation::rebase: return say("rebase", "变基");
        case RepoOperation::cherryPick: return say("cherry-pick", "拣选");
        case RepoOperation::revert: break;
    }
    return say("revert", "还原");
}

QString progressTitle(RepoOperation operation) {
    switch (operation) {
        case RepoOperation::merge: return say("Merging", "正在合并");
        case RepoOperation::rebase: return say("Rebasing", "正在变基");
        case RepoOperation::cherryPick: return say("Cherry-picking", "正在拣选");
        case RepoOperation::revert: break;
    }
    return say("Reverting", "正在还原");
}

namespace Git {

namespace {

// A rebase comes first: while it stops at a commit, the entries of the others may exist too. "rebase-apply" alone may also belong
// to `git am`, which `git rebase` can neither continue nor abort.
const std::pair<const char*, RepoOperation> traces[] = {
    {"rebase-merge", RepoOperation::rebase}, {"rebase-apply/rebasing", RepoOperation::rebase},
    {"MERGE_HEAD", RepoOperation::merge},    {"CHERRY_PICK_HEAD", RepoOperation::cherryPick},
    {"REVERT_HEAD", RepoOperation::revert},
};

// Commits still to be picked or reverted. It is the only trace when the user has committed the one that stopped by hand, and when
// the next could not be applied.
constexpr char todo[] = "sequencer/todo";

// They tell where a rebase has stopped.
const char* const tracesOfRebase[] = {"REBASE_HEAD", "rebase-apply", "rebase-merge/amend", "rebase-merge/current-fixups"};

// "amend" is there at an "edit", but also while a "fixup" is in conflict.
bool isPaused(const auto& has) {
    if (has("rebase-apply") || has("rebase-merge/current-fixups")) return false;
    return has("rebase-merge/amend") || !has("REBASE_HEAD");
}

// `has` looks into the Git directory, `next` reads what is still to be done.
Underway underwayOf(const auto& has, const auto& next) {
    for (const auto& [name, operation] : traces)
        if (has(name)) return {operation, operation == RepoOperation::rebase && isPaused(has)};
    const std::optional<QByteArray> commits = next();
    if (!commits) return {};
    // Between two commits, like a rebase at a "break".
    return {commits->startsWith("revert") ? RepoOperation::revert : RepoOperation::cherryPick, true};
}

}  // namespace

Underway underway(const Location& gitDirectory) {
    if (const std::optional<SSHTarget> host = gitDirectory.sshTarget()) {
        const QString script = "cd -- " + quoteShell(hostPath(gitDirectory)) + " && " + scriptForUnderway();
        return underwayOfScript(quietly([&] { return SSHSession::run(script, *host); }).output);
    }
    const auto has = [&](const char* name) { return files::exists(gitDirectory.child(name).path()); };
    return underwayOf(has, [&] { return HostFiles::readRegularFile(gitDirectory.child(todo)); });
}

std::optional<RepoOperation> currentOperation(const Location& gitDirectory) { return underway(gitDirectory).operation; }

QString scriptForUnderway() {
    QStringList names(std::begin(tracesOfRebase), std::end(tracesOfRebase));
    for (const auto& [name, operation] : traces) names += name;
    return fill("for name in %1; do [ -e \"$name\" ] && echo \"$name\"; done; [ -f %2 ] && echo \"next $(head -n 1 %2)\"",
                names.join(' '), todo);
}

Underway underwayOfScript(QByteArrayView output) {
    const QList<QByteArray> lines = output.toByteArray().split('\n');
    const auto next = [&]() -> std::optional<QByteArray> {
        for (const QByteArray& line : lines)
            if (line.startsWith("next ")) return line.sliced(5);
        return {};
    };
    return underwayOf([&](const char* name) { return lines.contains(name); }, next);
}

// "# Conflicts:" and "#\tfile.txt" below it, with whatever sign the user has chosen for comments.
static bool isListOfConflicts(QByteArrayView title, QByteArrayView next) {
    constexpr char words[] = " Conflicts:";
    return title.endsWith(words) && next.startsWith(title.chopped(qstrlen(words)).toByteArray() + '\t');
}

// Without what Git adds below for the editor.
static std::optional<QByteArray> preparedMessage(const Location& gitDirectory) {
    const auto bytes = HostFiles::readRegularFile(gitDirectory.child("MERGE_MSG"));
    if (!bytes) return {};
    const auto lines = fields(*bytes, '\n');
    QByteArray message;
    for (size_t i = 0; i < lines.size(); i++) {
        const bool isEnd = lines[i].endsWith(" ------------------------ >8 ------------------------");
        if (isEnd || (i + 1 < lines.size() && isListOfConflicts(lines[i], lines[i + 1]))) break;
        message += lines[i];
        message += '\n';
    }
    return message;
}

// "#12 Fix the totals" is a subject.
std::optional<QString> mergeMessage(const Location& gitDirectory) {
    const auto prepared = preparedMessage(gitDirectory);
    if (!prepared) return {};
    const QStringList lines = decode(*prepared).split('\n');
    QStringList kept = lines.mid(1);
    kept.removeIf([](const QString& line) { return line.startsWith('#'); });
    const QString message = trim((lines.first(1) + kept).join('\n')).toString();
    return message.isEmpty() ? std::nullopt : std::optional(message);
}

QStringList unmergedFiles(const Location& repo) {
    const QByteArray output = runData({"ls-files", "--unmerged", "-z"}, repo);       // looks at no file, other than `diff`
    QStringList paths;
    for (const QByteArrayView version : records(output)) {
        const QString path = pathFromBytes(version.sliced(version.indexOf('\t') + 1));
        if (!paths.endsWith(path)) paths.append(path);         // up to three versions of each
    }
    return paths;
}

bool bringsNothingNew(const Location& repo) {
    return runData({"diff", "--cached", "--name-only"}, repo).isEmpty();
}

// Going on, Git takes each line that begins with "#" for a comment. The commit at which it has stopped is made here then.
struct StoppedCommit {
    QByteArray message;
    QStringList options = {"--file=-"};
    Environment author = {};
};

static bool looksCommented(const QByteArray& message) { return ('\n' + message).contains("\n#"); }

// For a commit of the same author. Empty: there is no such commit, as where a rebase makes a merge of its own.
static Environment authorOf(const QString& commit, const Location& repo) {
    const QStringList author =
        quietly([&] { return run({"log", "-1", "--format=%an%n%ae%n%ad", "--date=raw", commit, "--"}, repo); }).split('\n');
    if (author.size() < 3) return {};
    return {{"GIT_AUTHOR_NAME", author[0]}, {"GIT_AUTHOR_EMAIL", author[1]}, {"GIT_AUTHOR_DATE", author[2]}};
}

// None: a rebase has nothing to commit, or joins messages, and the comments between them are its own.
static std::optional<StoppedCommit> stoppedInRebase(const Location& gitDirectory, const Location& repo) {
    const auto read = [&gitDirectory](const char* name) { return HostFiles::readRegularFile(gitDirectory.child(name)); };
    // Like a rebase it asks no hook.
    if (!read("rebase-merge/amend")) {
        const auto message = preparedMessage(gitDirectory);
        if (!message || !looksCommented(*message) || bringsNothingNew(repo)) return {};
        return StoppedCommit{*message, {"--no-verify", "--file=-"}, authorOf("REBASE_HEAD", repo)};
    }
    if (const auto message = read("rebase-merge/message-fixup"))
        return StoppedCommit{*message, {"--no-verify", "--amend", "--file=-"}};
    if (read("rebase-merge/current-fixups") || bringsNothingNew(repo)) return {};
    return StoppedCommit{pathToBytes(message("HEAD", repo)), {"--no-verify", "--amend", "--no-edit"}};
}

static std::optional<StoppedCommit> stoppedCommit(RepoOperation operation, const Location& gitDirectory, const Location& repo) {
    if (operation == RepoOperation::rebase) return stoppedInRebase(gitDirectory, repo);
    const auto message = operation == RepoOperation::merge ? std::nullopt : preparedMessage(gitDirectory);
    return message ? std::optional(StoppedCommit{*message}) : std::nullopt;
}

static void goOn(RepoOperation operation, const Location& repo) {
    const auto directory = gitDirectory(repo);
    const auto commit = directory ? stoppedCommit(operation, *directory, repo) : std::nullopt;
    if (commit && looksCommented(commit->message)) {
        const QStringList command = {"commit", "--quiet", "--cleanup=whitespace"};
        runData(command + commit->options, repo, {.environment = commit->author, .input = commit->message});
        if (!currentOperation(*directory)) return;
    }
    runData({gitCommand(operation), "--continue"}, repo);
}

void continueOperation(RepoOperation operation, const Location& repo) {
    const Shield shield;
    const auto stop = rebaseStop(repo);
    const auto step = [&] {
        if (stop) applyOnceMore(*stop, repo);
        goOn(operation, repo);
    };
    if (operation != RepoOperation::rebase) return pickWhole(operation, {}, step, repo);
    try {
        step();
    } catch (const Error&) {
        quietly([&] { clearHalfApplied(repo); });
        throw;
    }
}

// Throws where new files lie in the place of those that come back with the commit.
static void checkWayBack(const QString& to, const Location& repo) {
    const Shield shield;
    clearHalfApplied(repo);
    refuseLossByGoingBack(to, repo);
}

// Drops what the operation has brought so far. Git would take along what was edited in submodules.
static void turnBack(RepoOperation operation, const char* step, const Location& repo) {
    const Shield shield;
    const StagedAgain staged = StagedAgain::ofStopped(repo);
    WorkingTree::refreshIndex(repo);
    const QStringList command = {"-c", "submodule.recurse=false", gitCommand(operation), step};
    keepingOwnWork(operation, [&] { runData(command, repo); }, repo);
}

void checkSkip(const Location& repo) { checkWayBack("HEAD", repo); }

void skip(RepoOperation operation, const Location& repo) {
    const auto stop = rebaseStop(repo);
    checkSkip(repo);
    if (stop) leaveOut(*stop, repo);
    turnBack(operation, "--skip", repo);
}

void abortOperation(RepoOperation operation, const Location& repo) {
    checkWayBack(stoppedMove(operation, repo).before, repo);
    turnBack(operation, "--abort", repo);
}

}  // namespace Git
}  // namespace qorv
