#include "platform/files/location.h"

#include "platform/files/paths.h"
#include "platform/text/text.h"

namespace qorv {

namespace {

constexpr QStringView scheme = u"ssh://";

// Anything else would reach `ssh` as an option or as several words.
bool isSafeName(QStringView name) {
    if (name.isEmpty() || name.startsWith(u'-')) return false;
    return std::none_of(name.begin(), name.end(), [](QChar c) { return isWhite(c.unicode()) || isControl(c.unicode()); });
}

// "me@server:2222"
std::optional<SSHTarget> parseAddress(QStringView address) {
    SSHTarget target;
    // The last "@" separates, so a user name may itself contain one.
    if (const qsizetype at = address.lastIndexOf(u'@'); at >= 0) {
        target.user = address.first(at).toString();
        address = address.sliced(at + 1);
    }
    const qsizetype colon = address.lastIndexOf(u':');
    if (colon > address.lastIndexOf(u']')) {                           // the colons of "[::1]" are no port
        const QStringView digits = address.sliced(colon + 1);
        // toInt would also take a sign, as in "+22", so the digits are checked apart. "server:"
        // passes this check but gives port 0 and is refused below.
        const bool plain = std::all_of(digits.begin(), digits.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
        const int port = digits.toInt();
        if (!plain || port < 1 || port > 65535) return {};
        target.port = port;
        address = address.first(colon);
    }
    target.host = address.toString();
    // "@server" has a user that is present but empty, and is refused as well.
    if (!isSafeName(target.host) || (target.user && !isSafeName(*target.user))) return {};
    return target;
}

}  // namespace

QString SSHTarget::address() const {
    const QString account = user ? *user + u'@' + host : host;
    return port ? account + u':' + QString::number(*port) : account;
}

QStringList SSHTarget::sshArguments() const {
    const QString account = user ? *user + u'@' + host : host;
    return port ? QStringList{u"-p"_qs, QString::number(*port), account} : QStringList{account};
}

Location SSHTarget::location(const QString& absolutePath) const {
    Location result;
    result.target = *this;
    // projectKey() puts the path directly behind the address, so it needs the slash: "srv" becomes
    // "/srv".
    result.place = absolutePath.startsWith(u'/') ? absolutePath : u'/' + absolutePath;
    return result;
}

Location Location::folder(QString path) {
    Location result;
    result.place = std::move(path);
    return result;
}

Location Location::fromProjectKey(const QString& key) {
    if (!key.startsWith(scheme)) return folder(key);
    const QStringView rest = QStringView(key).sliced(scheme.size());
    const qsizetype slash = rest.indexOf(u'/');
    const std::optional<SSHTarget> target = parseAddress(slash < 0 ? rest : rest.first(slash));
    const std::optional<QByteArray> path = percentDecode(slash < 0 ? QStringView(u"/") : rest.sliced(slash));
    return target && path ? target->location(pathFromBytes(*path)) : folder(key);
}

std::optional<SSHTarget> Location::sshTarget() const { return target; }

QString Location::projectKey() const {
    if (!target) return standardPath(place);
    // Of a remote path only the slashes at the end go; "." and ".." stay, unlike in a local one.
    QString path = place;
    while (path.size() > 1 && path.endsWith(u'/')) path.chop(1);
    return scheme.toString() + target->address() + percentEncode(pathToBytes(path), "/-._~!$&'()*+,;=:@");
}

Location Location::child(const QString& path) const {
    // The copy carries the target along, so a child stays on the same host.
    Location result = *this;
    result.place = join(place, path);
    return result;
}

QString Location::name() const { return lastName(place); }

size_t qHash(const Location& location, size_t seed) {
    const std::optional<SSHTarget> target = location.sshTarget();
    // Built only from what operator== compares, so equal locations have equal hashes. The address
    // keeps equal paths on different hosts apart.
    return qHashMulti(seed, location.path(), target ? target->address() : QString());
}

}  // namespace qorv
