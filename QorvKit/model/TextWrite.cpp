#include "model/TextWrite.h"

#include "git/comparing/SideText.h"
#include "platform/files/paths.h"
#include "platform/tasks/mainthread.h"
#include "platform/tasks/stop.h"

namespace qorv {

TextWrite::TextWrite(const EditorSession& session)
    : version(session.version), limit(std::max(mostEditedBytes, qint64(session.disk.bytes.size()))), isOnHost(session.root.isRemote()),
      path(isOnHost ? QString() : join(session.root.path(), session.path)), fingerprint(session.disk.fingerprint),
      format(session.format), crlf(session.crlf), lines(session.lines()) {}

const TextWrite::Outcome& TextWrite::outcome() {
    std::call_once(once, [this] { carryOut(); });
    return result;
}

void TextWrite::carryOut() {
    const Shield shield;
    const auto bytes = encode();
    result.canBeEncoded = bytes.has_value();
    if (!bytes) return;
    result.digest = FileDigest::of(*bytes, isOnHost);
    if (!isOnHost && result.digest.fingerprint != fingerprint)         // else typed and taken back
        result.file = files::writeInPlace(path, *bytes, QString::fromLatin1(fingerprint.toHex()), limit, files::Links::Refuse);
}

// Lets go of the lines: the next key would have to copy a hundred thousand of them.
std::optional<QByteArray> TextWrite::encode() {
    if (!isMainThread()) lines.detach();
    const auto bytes = EditableText::encode(lines, format, crlf);
    lines = {};                                    // `clear` would keep the room
    return bytes;
}

}  // namespace qorv
