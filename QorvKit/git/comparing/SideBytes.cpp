/*
 * Reads one or both sides of a comparison, from Git's objects or from the working tree, and
 * reports every outcome as a SideBytes: read, too large, absent or failed. Over SSH, scripts are
 * built here and run on the host, and blobIn and fileIn turn their replies into the same states.
 * Locally, a blob is streamed and cut off at the limit. The functions for pairs try to get
 * everything in one run and fall back to readBlob for each side when a name or the size does not
 * allow it.
 */
#include "git/comparing/SideBytes.h"

#include "git/AwayServer.h"
#include "git/Command.h"
#include "git/Fields.h"
#include "git/Files.h"
#include "git/Git.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv {

namespace {

// Enough to tell text from other data. Over SSH the whole blob would travel.
QByteArray blobHead(const QString& name, const Location& repo) {
    if (repo.isRemote()) return {};
    QByteArray head;
    Git::stream({"cat-file", "blob", name}, repo, [&head](QByteArrayView chunk) {
        // Takes no more of a chunk than is still missing. Returning false below then ends the run,
        // so a huge blob is not read to its end.
        head += chunk.first(std::min(chunk.size(), probedBytes - head.size()));
        return head.size() < probedBytes;
    });
    return head;
}

// None: it is larger, or there is none.
std::optional<QByteArray> blobUpTo(qint64 limit, const QString& name, const Location& repo) {
    QByteArray bytes;
    const process::Output ended = Git::stream({"cat-file", "blob", name}, repo, [&](QByteArrayView chunk) {
        bytes += chunk;
        return bytes.size() <= limit;
    });
    // A run that was stopped at the limit has gathered more than `limit` bytes, while a missing
    // blob ends with another exit. Exactly `limit` bytes still count as read.
    return ended.exit == process::Exit() && bytes.size() <= limit ? std::optional(bytes) : std::nullopt;
}

// The next one in an answer of `cat-file --batch`. None: there is no such blob, or not all of it.
std::optional<QByteArray> takeBlob(QByteArrayView& answer) {
    const qsizetype head = answer.indexOf('\n') + 1;
    // A header reads "422c2b7… blob 3". For a missing object Git answers with the name and
    // "missing", which does not pass as three fields with "blob" in the middle.
    const auto parts = Git::fields(answer.first(head).chopped(head > 0), ' ');
    if (parts.size() != 3 || parts[1] != "blob") return {};
    const qsizetype size = parts[2].toLongLong();
    // Git puts a line feed after the contents, and it has to be there too. With a header of 9
    // bytes and a blob of 3, a whole answer has 13 bytes: 3 is less than 13 - 9, and the next
    // header starts at 9 + 3 + 1 = 13. With 12 bytes the blob counts as cut off.
    if (size < 0 || size >= answer.size() - head) return {};
    const QByteArray blob = answer.sliced(head, size).toByteArray();
    answer = answer.sliced(head + size + 1);
    return blob;
}

// All in one exchange with the host.
const QString readScript = R"sh(f=%1 l=0 w=0
if [ -L "$f" ]; then
  l=1
  case %2 in path) readlink "$f"; exit 7 ;; none) exit 3 ;; esac
fi
[ -f "$f" ] || exit 3
s=$(wc -c <"$f" | tr -d ' ')
[ "$s" -le %3 ] || { printf %s "$s"; exit 9; }
[ -w "$f" ] && w=1
printf '%s%s\n' $l $w
cat <"$f")sh";

// Name, size limit, and the two commands. The kind and size come first, then the contents, all in one exchange.
const QString blobScript = R"sh(r=$(printf '%s\n' %1 | ( %2 )) || exit 4
printf '%s\0' "$r"
case $r in
  'blob '*) [ "${r#blob }" -gt %3 ] || ( %4 ) ;;
esac)sh";

// The name must not hold a line feed: the script hands it to `--batch-check` as one line, and two
// lines would be two questions. The callers see to that.
QString scriptForBlob(const QString& name, const Location& repo, qint64 limit) {
    const QString question = Git::hostCommand({"cat-file", "--batch-check=%(objecttype) %(objectsize)"}, repo);
    return fill(blobScript, quoteShell(name), question, limit, Git::hostCommand({"cat-file", "blob", name}, repo));
}

SideBytes blobIn(const SSHReply& reply, qint64 limit) {
    using State = SideBytes::State;
    // The first zero byte parts "blob 12" from the contents, which may hold zero bytes of their
    // own.
    const qsizetype end = reply.output.indexOf('\0');
    if (reply.status != 0 || end < 0) return {.state = State::failed, .problem = reply.errorText()};
    const QByteArray kind = reply.output.first(end);
    const auto size = kind.startsWith("blob ") ? parseInt(decode(kind).sliced(5)) : std::nullopt;
    // Git answered, but not with a blob: the name is missing or stands for something else, such as
    // a folder. That is an absent side, not a failed one.
    if (!size) return {};
    if (*size > limit) return {State::tooLarge, {}, *size};
    return {State::read, reply.output.sliced(end + 1), *size};
}

QString scriptForFile(const Location& file, LinkContents links, qint64 limit) {
    const char* rule = links == LinkContents::Path ? "path" : links == LinkContents::None ? "none" : "target";
    return fill(readScript, quoteShell(hostPath(file)), rule, limit);
}

// The exit status of readScript chooses the state: 0 for contents, 3 for absent, 7 for the path in
// a link, 9 for a size above the limit. Replies that do not fit their status fall through to
// failed, without a problem text.
SideBytes fileIn(const SSHReply& reply) {
    using State = SideBytes::State;
    switch (reply.status) {
        case 0:
            // Two digits and a line feed stand before the contents, so even an empty file gives
            // three bytes. "01\nabc" is no link, is writable, and holds the 3 bytes "abc".
            if (reply.output.size() < 3) break;
            return {.state = State::read,
                    .bytes = reply.output.sliced(3),
                    .size = reply.output.size() - 3,
                    .access = SideBytes::Access{.isLink = reply.output[0] == '1', .isWritable = reply.output[1] == '1'}};
        case 3: return {};
        case 7:
            if (reply.output.isEmpty()) break;
            // `readlink` ends its output with a line feed, which is not part of the path. Left in,
            // it would make every link differ from the version that Git keeps.
            return {State::read, reply.output.chopped(1), reply.output.size() - 1};
        case 9:
            if (const auto size = parseInt(decode(reply.output))) return {State::tooLarge, {}, *size};
            break;
        default: break;
    }
    return {State::failed};
}

SideBytes failed(const Error& error) { return {.state = SideBytes::State::failed, .problem = error.text}; }

}  // namespace

SideBytes readBlob(const QString& revision, const QString& path, const Location& repo, qint64 limit) {
    using State = SideBytes::State;
    try {
        Git::checkRevisions({revision});
        const QString name = revision + ':' + path;
        // Has to be asked before any command that reads the blob, because in a partial clone Git
        // fetches a missing object from the server at that moment.
        if (Git::isServerAway(repo) && Git::isOnServerOnly(name, repo)) {
            return {.state = State::failed,
                    .problem = say("Its contents lie on the server of this partial clone, which cannot be reached.",
                                   "文件内容只在这个部分克隆的服务器上，现在无法连接到它。")};
        }
        if (repo.isRemote() && !name.contains('\n'))
            return blobIn(SSHSession::runGitScript(scriptForBlob(name, repo, limit), *repo.sshTarget()), limit);
        // One run does for nearly every file, and opening a change waits for it.
        if (!repo.isRemote()) {
            // None does not say whether the blob is missing or too large, so the size is asked
            // below. That costs further runs only in these rare cases.
            if (const auto bytes = blobUpTo(limit, name, repo)) return {State::read, *bytes, bytes->size()};
        }
        // Names with a line feed on a host also arrive here, since their script cannot be used.
        auto size = Git::blobSize(revision, path, repo);
        if (!size) return {};
        if (*size > limit) return {State::tooLarge, blobHead(name, repo), *size};
        return {State::read, Git::blob(revision, path, repo), *size};
    } catch (const Error& error) {
        return failed(error);
    }
}

std::pair<SideBytes, SideBytes> readBlobs(const BlobPlace& left, const BlobPlace& right, const Location& repo, qint64 limit) {
    const QString names = left.name() + '\n' + right.name() + '\n';
    // Each name ends with one line feed, so exactly two mean that neither name holds one. When the
    // server is away, readBlob has to check each side by itself.
    const bool isAskedInLines = names.count('\n') == 2 && !Git::isServerAway(repo);
    if (repo.isRemote() && isAskedInLines) {
        try {
            Git::checkRevisions({left.revision, right.revision});
            const QStringList scripts = {scriptForBlob(left.name(), repo, limit), scriptForBlob(right.name(), repo, limit)};
            const auto replies = SSHSession::runTogether(scripts, *repo.sshTarget());
            return {blobIn(replies[0], limit), blobIn(replies[1], limit)};
        } catch (const Error& error) {
            // The exchange is shared, so its failure is told on both sides.
            return {failed(error), failed(error)};
        }
    }
    if (!repo.isRemote() && isAskedInLines) {
        QByteArray answer;
        const auto command = Git::localCommand({"cat-file", "--batch"}, repo.path(), {.input = pathToBytes(names)});
        process::stream(command, [&](QByteArrayView chunk) {
            answer += chunk;
            // The limit holds here for the whole answer, both blobs and their headers. With a
            // limit of 4 MB, two blobs of 3 MB are cut off, takeBlob gives none for the second,
            // and both are read one by one below.
            return answer.size() <= limit;
        });
        QByteArrayView rest = answer;
        // The order counts: each call moves `rest` past the blob it took, so the second starts at
        // the next header. Initializers of one declaration run from left to right.
        const auto first = takeBlob(rest), second = takeBlob(rest);
        using State = SideBytes::State;
        if (first && second) return {{State::read, *first, first->size()}, {State::read, *second, second->size()}};
    }
    const auto [first, second] = inParallel([&] { return readBlob(left.revision, left.path, repo, limit); },
                                            [&] { return readBlob(right.revision, right.path, repo, limit); });
    return {first, second};
}

std::optional<SideBytes> readBlobForDisk(const QString& revision, const QString& path, const QString& place, const Location& repo,
                                         qint64 limit) {
    using State = SideBytes::State;
    try {
        const Git::Conversions conversions = Git::conversionsOf(place, repo);
        // Without a conversion the file on disk would hold the same bytes as the blob, so nothing
        // is read a second time.
        if (!conversions.recodes && !conversions.filters) return {};
        // What lies on a server only is not fetched for a look.
        const QByteArray bytes = Git::runData({"cat-file", "--filters", "--path=" + place, revision + ':' + path}, repo,
                                              {.environment = {{"GIT_LFS_SKIP_SMUDGE", "1"}}});
        // The size after conversion is known only once all of it has been produced. The beginning
        // is kept, enough to tell text from other data.
        if (bytes.size() > limit) return SideBytes{State::tooLarge, bytes.first(probedBytes), bytes.size()};
        return SideBytes{State::read, bytes, bytes.size()};
    } catch (const Error&) {
        return {};
    }
}

WorkingSides readFromHost(const BlobPlace& kept, const QString& path, const Location& repo, qint64 limit) {
    const Location file = repo.child(path);
    // Such a name does not fit into one line of the question, so the three parts are fetched
    // separately.
    if (kept.name().contains('\n')) {
        return {readBlob(kept.revision, kept.path, repo, limit), readWorkingFile(file, LinkContents::Path, limit),
                quietly([&] { return Git::conversionsOf(path, repo); })};
    }
    try {
        Git::checkRevisions({kept.revision});
        const QStringList scripts = {scriptForBlob(kept.name(), repo, limit), scriptForFile(file, LinkContents::Path, limit),
                                     Git::hostCommand(Git::questionForConversions(path), repo)};
        const auto replies = SSHSession::runTogether(scripts, *repo.sshTarget());
        // The replies stand in the order of the scripts, and each is judged by itself: a blob that
        // is absent or failed does not keep the file on disk from being shown.
        return {blobIn(replies[0], limit), fileIn(replies[1]), Git::conversionsIn(replies[2].output)};
    } catch (const Error& error) {
        return {failed(error), failed(error), {}};
    }
}

SideBytes readWorkingFile(const Location& file, LinkContents links, qint64 limit) {
    using State = SideBytes::State;
    if (file.isRemote()) {
        try {
            return fileIn(SSHSession::run(scriptForFile(file, links, limit), *file.sshTarget()));
        } catch (const SSHError& error) {
            return failed(error);
        }
    }
    if (links == LinkContents::Path) {
        // Gives none for anything but a link, and the read below then takes it as an ordinary
        // file.
        if (auto target = files::linkTarget(file.path())) {
            QByteArray bytes = pathToBytes(*target);
            return {State::read, bytes, bytes.size()};
        }
    }
    const files::Links followed = links == LinkContents::None ? files::Links::Refuse : files::Links::Follow;
    files::Contents contents = files::read(file.path(), limit, followed);
    switch (contents.state) {
        case files::ReadState::Read: return {State::read, contents.bytes, contents.bytes.size()};
        case files::ReadState::TooLarge: return {State::tooLarge, files::readHead(file.path(), probedBytes), contents.info.size};
        case files::ReadState::Absent:
        case files::ReadState::NotRegular: return {};
        case files::ReadState::Failed: break;
    }
    return {.state = State::failed, .problem = contents.problem};
}

}  // namespace qorv
