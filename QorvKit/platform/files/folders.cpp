// The user, and the folders of the program.

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <cstdlib>
#include <pwd.h>
#include <unistd.h>

namespace qorv {

namespace {

// Holds strings decoded out of the buffer that getpwuid_r fills, so they outlive it.
struct Account {
    QString home, shell;
};

// The password database is asked once, on the first call, and the answer is kept for the life of
// the process.
const Account& account() {
    static const Account found = [] {
        std::vector<char> buffer(16 * 1024);
        passwd entry = {};
        passwd* result = nullptr;
        getpwuid_r(getuid(), &entry, buffer.data(), buffer.size(), &result);
        // A user without an entry leaves `result` null even when the call reports success, hence
        // the test of the pointer.
        if (!result) return Account{u"/"_qs, u"/bin/sh"_qs};
        return Account{pathFromBytes(entry.pw_dir), pathFromBytes(entry.pw_shell)};
    }();
    return found;
}

// A folder named by the environment; only absolute ones count.
QString folderFrom(const char* variable) {
    // An unset variable reads as empty, so it fails the test for "/" just as a relative one does.
    const QString folder = pathFromBytes(qgetenv(variable));
    return folder.startsWith(u'/') ? standardPath(folder) : QString();
}

// Gives back the name even when the folder could not be made, so callers get no error here.
QString made(const QString& folder) {
    try {
        files::makeFolders(folder, 0700);
    } catch (const Error&) {
        // The next write into it gets the error, with the name of the file that could not be written.
    }
    return folder;
}

// With XDG_CONFIG_HOME=/x the config folder is /x/qorvel; unset, with the home /home/me, it is
// /home/me/.config/qorvel.
QString programFolder(const char* variable, const QString& belowHome, const QString& name) {
    const QString base = folderFrom(variable);
    return made(join(base.isEmpty() ? join(homeFolder(), belowHome) : base, name));
}

}  // namespace

QString homeFolder() {
    const QString home = folderFrom("HOME");
    return home.isEmpty() ? realHomeDirectory() : home;
}
QString realHomeDirectory() { return account().home; }
QString userShell() { return account().shell.isEmpty() ? u"/bin/sh"_qs : account().shell; }

QStringList userShells() {
    QStringList shells;
    const QString listed = decode(files::read(u"/etc/shells"_qs, 1 << 20).bytes);
    for (const QStringView line : lines(listed, Breaks::Lf)) {
        // Comment lines in the file start with "#" and fall out by the test for "/". The order of
        // the file is kept and repeated shells are dropped.
        const QString shell = trim(line).toString();
        if (shell.startsWith(u'/') && !shells.contains(shell)) shells += shell;
    }
    return shells;
}

QString configFolder() { return programFolder("XDG_CONFIG_HOME", u".config"_qs, u"qorvel"_qs); }
QString dataFolder() { return programFolder("XDG_DATA_HOME", u".local/share"_qs, u"Qorvel"_qs); }
QString cacheFolder() { return programFolder("XDG_CACHE_HOME", u".cache"_qs, u"qorvel"_qs); }
QString runtimeFolder() {
    const QString base = folderFrom("XDG_RUNTIME_DIR");
    return made(base.isEmpty() ? join(cacheFolder(), u"run"_qs) : join(base, u"qorvel"_qs));
}


QString programPath() {
    QString path = files::linkTarget(u"/proc/self/exe"_qs).value_or(QString());
    // The suffix is 10 characters long with its leading space.
    if (path.endsWith(u" (deleted)")) path.chop(10);                         // said of a file that an update replaced
    return path;
}

}  // namespace qorv
