#include "remote/SSHLocation.h"

#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

const QString scheme = "ssh://";

QString withoutScheme(const QString& text) {
    return text.startsWith(scheme, Qt::CaseInsensitive) ? text.sliced(scheme.size()) : text;
}

bool isLetter(QChar c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

// Stricter than what `ssh` accepts, so that a slip of the keyboard shows while typing.
bool isValidName(const QString& name) {
    return !name.isEmpty() && !name.startsWith('-') && std::ranges::all_of(name, [](QChar c) {
        return isLetter(c) || (c >= '0' && c <= '9') || c == '.' || c == '_' || c == '-';
    });
}

// "me@server:2222"
std::optional<SSHTarget> parseTarget(const QString& text) {
    SSHTarget target;
    const qsizetype at = text.lastIndexOf('@');
    if (at >= 0) target.user = text.first(at);
    target.host = text.sliced(at + 1);
    if (const qsizetype colon = target.host.lastIndexOf(':'); colon >= 0) {
        const auto port = parseInt(target.host.sliced(colon + 1));
        if (!port || *port < 1 || *port > 65535) return {};
        target.port = int(*port);
        target.host.truncate(colon);
    }
    if (!isValidName(target.host) || (target.user && !isValidName(*target.user))) return {};
    return target;
}

void dropEndingSlashes(QString& path, qsizetype shortest) {
    while (path.size() > shortest && path.endsWith('/')) path.chop(1);
}

}  // namespace

std::optional<SSHLocation> SSHLocation::parse(const QString& text) {
    const QString typed = trim(text).toString();
    const QString rest = withoutScheme(typed);
    const bool isAddress = rest.size() < typed.size();
    const qsizetype end = rest.indexOf(isAddress ? '/' : ':');
    if (end < 0 && !isAddress) return {};
    const auto target = parseTarget(end < 0 ? rest : rest.first(end));
    if (!target) return {};

    QString path = end < 0 ? QString() : rest.sliced(isAddress ? end : end + 1);
    if (path.contains(QChar())) return {};
    if (isAddress && (path.startsWith("/~") || hasDriveLetterPrefix(path.mid(1)))) path.remove(0, 1);

    if (hasDriveLetterPrefix(path)) {
        path = path[0].toUpper() + path.sliced(1).replace('\\', '/');
        dropEndingSlashes(path, 3);
        return SSHLocation{*target, path, false};
    }
    dropEndingSlashes(path, 1);
    if (path.startsWith('/')) return SSHLocation{*target, path, false};
    if (path == "~") path.clear();
    if (path.startsWith("~/")) path.remove(0, 2);
    if (path.startsWith('~')) return {};                                 // somebody else's home folder
    return SSHLocation{*target, path, true};
}

QString SSHLocation::displayText() const {
    const QString shown = !fromHome ? path : path.isEmpty() ? "~" : "~/" + path;
    return target.address() + ':' + shown;
}

QString SSHLocation::shellPath() const {
    const QString home = "\"$HOME\"";
    return !fromHome ? quoteShell(path) : path.isEmpty() ? home : home + '/' + quoteShell(path);
}

QString displayLocation(const Location& location) {
    const auto target = location.sshTarget();
    if (!target) return location.path();
    return target->port ? scheme + target->address() + location.path() : target->address() + ':' + hostPath(location);
}

QString hostPath(const Location& location) { return location.isRemote() ? windowsDrivePath(location.path()) : location.path(); }

bool hasDriveLetterPrefix(const QString& path) {
    return path.size() >= 3 && isLetter(path[0]) && path[1] == ':' && (path[2] == '/' || path[2] == '\\');
}

QString windowsDrivePath(const QString& path) {
    const bool isDrive = path.startsWith('/') && path.size() >= 4 && path[1] <= 'Z' && hasDriveLetterPrefix(path.sliced(1));
    return isDrive ? path.sliced(1) : path;
}

}  // namespace qorv
