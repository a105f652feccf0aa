/*
 * Turns a program's complaint about a full disk into a message naming the folder concerned.
 */
#include "remote/FullDisk.h"

#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"

#include <QRegularExpression>

namespace qorv {

QString noRoomIn(const QString& folder) {
    return fill(say("The disk is full: no room is left in %1.", "磁盘已满：%1 里没有剩余空间了。"), folder);
}

std::optional<QString> fullDiskIn(const QString& said, const Location& folder) {
    if (!said.contains("No space left on device") && !said.contains("Out of diskspace")) return {};
    // From "mktemp: … '/tmp/x.XXXXXX'" this captures "/tmp", which may lie on another disk than
    // `folder`.
    static const QRegularExpression temporary("mktemp: .*(?:'|‘)(/.*)/[^/]*XXX");
    const auto found = temporary.match(said);
    if (!found.hasMatch()) return noRoomIn(displayLocation(folder));
    const auto host = folder.sshTarget();
    // The captured path belongs to the computer that `folder` is on.
    return noRoomIn(displayLocation(host ? host->location(found.captured(1)) : Location::folder(found.captured(1))));
}

}  // namespace qorv
