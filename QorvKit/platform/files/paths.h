// Paths are text. A byte that is no UTF-8 travels as the lone surrogate U+DC00 + byte and turns back into the same byte,
// so a file with a Latin-1 name can be staged, renamed and deleted. Only this layer converts: never hand a path to QFile,
// QDir, QFileInfo, QSaveFile, QImageReader or QUrl, which write other bytes for it.

#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

QString pathFromBytes(QByteArrayView);
QByteArray pathToBytes(QStringView);
QString shownPath(QStringView);                    // for display only: what is no text as U+FFFD, control characters visible

QString standardPath(const QString&);              // by text only: doubled slashes, "." and ".." removed, no "/" at the end
QString realPath(const QString&);                  // links followed; a missing end is appended to its nearest existing parent
QString join(const QString& root, const QString& rest);   // as text with exactly one "/" between

QString lastName(const QString&);
QString parentPath(const QString&);                // "" for a bare name, "/" for what stands in the root
QString extension(const QString&);                 // after the last dot; a name whose only dot comes first has none
QString stem(const QString&);                      // the last name without its extension
bool isInside(const QString& path, const QString& folder);               // by whole components; a folder is not inside itself
QString relativePath(const QString& path, const QString& folder);        // "../x" where it must climb; "" for the folder itself
QStringList ancestorPaths(const QString&);         // the folders above a relative path, top first: a/b/c gives a, a/b

QString expandHome(const QString&);                // a leading "~" or "~/"
QString homeFolder();                              // $HOME, which is what "~" means
QString realHomeDirectory();                       // from the password database
QString userShell();
QStringList userShells();                          // /etc/shells

// The folders of the program, each made with mode 0700 on first use.
QString configFolder();
QString dataFolder();
QString cacheFolder();
QString runtimeFolder();
QString programPath();                             // the running executable, or the newer one that took its place

}  // namespace qorv
