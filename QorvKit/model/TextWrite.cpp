#include "model/TextWrite.h"

#include "git/comparing/SideText.h"
#include "git/stashes/Stash.h"
#include "git/status/FilesAside.h"
#include "model/HalfWritten.h"
#include "model/KnownSince.h"
#include "model/SpareCopy.h"
#include "platform/files/paths.h"
#include "platform/files/writers.h"
#include "platform/tasks/background.h"
#include "platform/tasks/stop.h"
#include "remote/HostFiles.h"

#include <thread>

namespace qorv {

// What Git has stashed for this program stays so: that needn't be looked for.
static qint64 knownSinceOf(const EditorSession& session) {
    return session.hasGitWorked ? KnownSince::never : KnownSince::of(session.root.child(session.path));
}

TextWrite::TextWrite(const EditorSession& session, std::shared_ptr<SpareCopy> copy, Writers writers)
    : version(session.version), limit(std::max(mostEditedBytes, qint64(session.disk.bytes.size()))), copy(std::move(copy)),
      isOnHost(session.root.isRemote()), root(session.root), path(session.path), writers(writers), known(session.disk.bytes),
      fingerprint(session.disk.fingerprint), knownSince(knownSinceOf(session)), versions(session.knownVersions()),
      format(session.format), crlf(session.crlf), lines(session.lines()) {}

const TextWrite::Outcome& TextWrite::outcome() {
    std::call_once(once, [this] {
        carryOut();
        ending.set_value();
    });
    return result;
}

bool TextWrite::endsWithin(std::chrono::milliseconds most) {
    if (!std::exchange(isBegun, true)) runOnWorker(Lane::Work, nullptr, [self = shared_from_this()] { self->outcome(); });
    return end.wait_for(most) == std::future_status::ready;
}

bool TextWrite::hasMetHalfAText() {
    outcome();
    return isHalfAText;
}

bool TextWrite::isBesideGit() {
    outcome();
    return isGitAtWork;
}

void TextWrite::carryOut() {
    const Shield shield;
    const auto bytes = encode();
    result.canBeEncoded = bytes.has_value();
    if (!bytes) return;
    result.digest = FileDigest::of(*bytes, isOnHost);
    if (copy) copy->expect(result.digest.fingerprint);
    if (!isOnHost && result.digest.fingerprint != fingerprint) writeFile(*bytes);      // else typed and taken back
}

// Other programs need a moment between emptying a file and writing it. The main thread may be waiting, so it is a short one.
void TextWrite::writeFile(const QByteArray& bytes) {
    using namespace std::chrono_literals;
    const QString file = join(root.path(), path);
    isGitAtWork = Git::isChangingFiles(root);
    for (int looks = 0; looks < 10; ++looks) {
        if (looks > 0) std::this_thread::sleep_for(4ms);
        result.file = files::InPlaceResult{.state = files::InPlace::Changed, .onDisk = known};
        isHalfAText = writers == Writers::Awaited && files::isBeingWritten(file);
        if (isHalfAText) continue;
        // Changes that were never seen here have gone into a stash, which could not come back over what is written now.
        if (Git::isStashedSince(knownSince, path, root) && HostFiles::readRegularFile(root.child(path)) == known) {
            result.beforeStash = known;
            return;
        }
        const QString before = files::stamp(file);
        result.file = files::writeInPlace(file, bytes, QString::fromLatin1(fingerprint.toHex()), limit, files::Links::Refuse);
        const auto& [state, onDisk, info, problem] = *result.file;
        const bool isGone = state == files::InPlace::Gone;
        if (state != files::InPlace::Changed && !isGone) {
            isGitAtWork = isGitAtWork || Git::isChangingFiles(root);     // it may have begun meanwhile, and read the old text
            return;
        }
        const bool isWhole = writers == Writers::Ignored || files::isReadWhole(file, before);
        isHalfAText = !isGone && info.size <= limit && (!isWhole || isHalfWritten(onDisk, known, info));
        if (isHalfAText) continue;
        isHalfAText = !isGone && Git::filesAside(root) == Git::FilesAside::Yes;
        if (isHalfAText || info.size > limit) return;
        const auto now = isGone ? std::nullopt : std::optional(onDisk);
        isAskingGit = true;
        result.beforeStash = Git::beforeStash(path, versions, now, root);
        isAskingGit = false;
        if (result.beforeStash || HostFiles::readRegularFile(root.child(path)) == now) return;       // else it has just come back
    }
}

// Lets go of the lines: the next key would have to copy a hundred thousand of them.
std::optional<QByteArray> TextWrite::encode() {
    lines.detach();
    const auto bytes = EditableText::encode(lines, format, crlf);
    lines = {};                                    // `clear` would keep the room
    return bytes;
}

}  // namespace qorv
