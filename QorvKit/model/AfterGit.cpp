/*
 * Tells from the file on disk and Git's stashes what became of a saved text. While Git works, or
 * when the file changes during the look, the answer stays `Working`. `versions` must not be empty.
 */
#include "model/AfterGit.h"

#include "git/stashes/Stash.h"
#include "git/status/FilesAside.h"
#include "remote/HostFiles.h"

namespace qorv {

AfterGit AfterGit::look(const QString& path, const QByteArrayList& versions, const Location& root) {
    if (Git::isChangingFiles(root)) return {};
    const auto read = [&] { return HostFiles::readRegularFile(root.child(path)); };
    const auto onDisk = read();
    if (onDisk == versions.first()) return {State::Final, versions.first()};
    // The text saved last is asked for first, so it wins over what the file held before.
    for (const QByteArray& version : versions)
        if (Git::beforeStash(path, version, onDisk, root)) return {State::Stashed, version};
    // Git may have gone on while it was asked.
    return Git::isChangingFiles(root) || read() != onDisk ? AfterGit() : AfterGit{State::Final, onDisk.value_or(QByteArray())};
}

}  // namespace qorv
