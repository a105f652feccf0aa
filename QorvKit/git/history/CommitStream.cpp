#include "git/history/CommitStream.h"

#include "git/Command.h"
#include "git/Fields.h"
#include "git/history/Log.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"

#include <algorithm>
#include <thread>

namespace qorv::Git {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

CommitStream::CommitStream(const QStringList& arguments, Kind kind, const Location& repo)
    : arguments(arguments), kind(kind), repo(repo) {}

CommitStream CommitStream::ofFile(const QString& path, const QStringList& revisions, const Location& repo) {
    checkRevisions(revisions);
    return CommitStream(QStringList{"--follow", "--name-only"} + revisions + QStringList{"--", path}, Kind::ofFile, repo);
}

// Finds a text in messages or authors. Git can only search for both at once. Asking for one after the other would read the
// history twice, so all commits are read here, and looked through.
CommitStream CommitStream::matching(const QString& text, const QStringList& arguments, const Location& repo) {
    CommitStream stream(arguments, Kind::dense, repo);
    stream.text = text;
    if (!repo.isRemote()) stream.wanted.emplace(text);
    return stream;
}

CommitStream CommitStream::none() {
    CommitStream stream({}, Kind::dense, {});
    stream.ended = true;
    return stream;
}

QList<Commit> CommitStream::next(int count, std::optional<std::chrono::milliseconds> patience) {
    constexpr auto stopInterval = 50ms;            // how often the worker's stop is looked at
    const auto begin = Clock::now();
    while (ready.size() < count && !ended) {
        checkStop();
        if (repo.isRemote()) {
            text.isEmpty() ? readHost(count) : readHitsOfHost(count);
            continue;
        }
        const auto left = patience ? std::chrono::ceil<std::chrono::milliseconds>(begin + *patience - Clock::now())
                                   : stopInterval;
        if (left <= 0ms) break;
        read(std::min<std::chrono::milliseconds>(left, stopInterval));
    }
    QList<Commit> page = ready.first(qMin<qsizetype>(count, ready.size()));
    ready.remove(0, page.size());
    return page;
}

// Skipping commits costs Git little, except while it follows a file: then it notices a new name only in commits that it prints.
QStringList CommitStream::command() const {
    const QStringList format = kind == Kind::ofFile ? recordFormatWithNames()
                               : wanted             ? recordFormatWithBodies()
                                                    : recordFormat();
    QStringList all = QStringList{literalPathspecs, "log"} + format;
    if (given > 0 && kind != Kind::ofFile) all << fill("--skip=%1", given);
    return all + arguments;
}

void CommitStream::read(std::chrono::milliseconds wait) {
    if (!git) {
        RunOptions options;
        if (kind != Kind::dense) options.environment["GIT_FLUSH"] = "1";
        repeated = kind == Kind::ofFile ? given : 0;
        git = std::make_unique<process::Child>(localCommand(command(), repo.path(), options));
        git->closeInput();
        git->runAhead(1 << 20);  // reads some thousand commits ahead, so that the next page is there before it is needed
    }
    const std::optional<QByteArray> output = git->readSome(wait);
    if (!output) return;
    // Waits for more: Git writes a few commits at a time, and waking up for each takes longer than to look through them.
    if (wanted && !output->isEmpty()) std::this_thread::sleep_for(1ms);
    pending += *output;
    take(output->isEmpty());
    if (!output->isEmpty()) return;
    const process::Exit exit = git->wait();
    finish({.exit = exit, .err = git->errTail()});
    git.reset();
}

// A host answers all at once, so each page is a run of its own, longer than the last one.
void CommitStream::readHost(int count) {
    const int most = kind == Kind::ofFile ? 0 : qMax(count, given);
    QStringList page = command();
    if (most > 0) page.insert(2, fill("--max-count=%1", most));
    const int before = given;
    const process::Output output = stream(page, repo, [&](QByteArrayView chunk) {
        pending += chunk;
        return true;
    });
    take(true);
    if (most == 0 || given - before < most || output.exit != process::Exit()) finish(output);
}

// On a host Git itself has to search, since the line may be too slow for all commits.
QStringList CommitStream::hitsOfHost() {
    const auto search = [&](const QString& option) {
        return QStringList{"log", "--format=%ct %H", "-i", "--fixed-strings", option + text} + arguments;
    };
    std::vector<std::pair<qint64, QString>> found;
    for (const process::Output& output : runTogether({search("--grep="), search("--author=")}, repo)) {
        finish(output);
        for (const QByteArrayView line : records(output.out, '\n')) {
            const auto parts = fields(line, ' ', 2);
            found.emplace_back(parts[0].toLongLong(), QString::fromLatin1(parts.back()));
        }
    }
    std::ranges::stable_sort(found, std::greater(), &std::pair<qint64, QString>::first);
    QStringList hashes;
    for (const auto& [time, hash] : found) hashes.append(hash);
    hashes.removeDuplicates();
    return hashes;
}

void CommitStream::readHitsOfHost(int count) {
    if (!hits) hits = hitsOfHost();
    const QStringList page = hits->mid(given, qMax(count, given));
    if (!page.isEmpty()) {
        const QStringList listed = QStringList{"log", "--no-walk=unsorted", "--stdin"} + recordFormat();
        pending = runData(listed, repo, {.input = page.join('\n').toLatin1() + '\n'});
        const int before = given;
        take(true);
        given = before + int(page.size());         // commits that were not told are not asked for again
    }
    ended = given >= hits->size();
}

// A record ends with a NUL. The name of a file comes after that, so that only the next record ends one with a name.
void CommitStream::take(bool isEnd) {
    if (pending.isEmpty()) return;                 // Qt 6.8 would find a byte behind the end of an empty text
    const QByteArrayView whole = QByteArrayView(pending).first(pending.lastIndexOf('\0') + 1);
    std::vector<QByteArrayView> found = logRecords(whole);
    qsizetype used = whole.size();
    if (kind == Kind::ofFile && !isEnd && !found.empty()) {
        used = found.back().data() - whole.data() - 1;           // with the separator before it
        found.pop_back();
    }
    for (const QByteArrayView record : found) {
        if (wanted && !isWanted(record)) {
            given++;
            continue;
        }
        const auto parts = kind == Kind::ofFile ? fields(record, '\0') : std::vector{record};
        std::optional<Commit> commit = parseCommit(parts[0]);
        if (!commit) continue;
        if (parts.size() > 1 && parts[1].size() > 1) fileNames[commit->hash] = pathFromBytes(parts[1].sliced(1));
        if (repeated > 0) {
            repeated--;
            continue;
        }
        commit->body.clear();                      // only read to be looked through
        ready.append(std::move(*commit));
        given++;
    }
    pending.remove(0, used);
}

bool CommitStream::isWanted(QByteArrayView record) {
    const auto commit = splitRecord(record);
    if (!commit || !commit->hasMessage) return false;
    const QByteArrayView nameAndAddress(commit->author.begin(), commit->email.end());
    return wanted->isIn(nameAndAddress) || wanted->isIn(commit->message);
}

void CommitStream::finish(const process::Output& output) {
    ended = true;
    if (output.exit == process::Exit()) return;
    const Failure problem = failure(output);
    if (!meansNothingToList(problem)) failed = problem;
}

void CommitStream::rest() {
    git.reset();
    pending.clear();
}

}  // namespace qorv::Git
