#include "git/committing/UneditedFiles.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/files/IgnoreFile.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"
#include "remote/Scratch.h"

#include <QSet>

#include <chrono>
#include <thread>

namespace qorv::WorkingTree {

namespace {

// How Git is to compare files: as they are.
const char asTheyAre[] = " -text -filter -ident -working-tree-encoding\n";

// Or with what Git itself would write there. Where line endings were committed mixed, that is not what the index has.
const char asWritten[] = " -text -ident -working-tree-encoding filter=written\n";
const char writtenFilter[] = R"sh(stored() {
    cat >"$GIT_COMMON_DIR/file"
    if (unset GIT_COMMON_DIR && git cat-file --filters ":0:$1") | cmp -s - "$GIT_COMMON_DIR/file"; then
        git cat-file blob ":0:$1"
    else
        cat "$GIT_COMMON_DIR/file"
    fi
}; stored %f)sh";

QByteArray attributesOf(const QStringList& paths, const char* how) {
    QByteArray lines;
    for (const QString& path : paths) {
        const QByteArray pattern = pathToBytes(ignorePattern(path, false));
        lines += '"' + QByteArray(pattern).replace('\\', "\\\\").replace('"', "\\\"") + '"' + how;
    }
    return lines;
}

// The repository with other attributes. Only this place of them wins over `.gitattributes`.
class WithAttributes {
   public:
    WithAttributes(const QByteArray& attributes, const Location& repo) : scratch(repo) {
        const auto place = [&](const QStringList& question) {
            const QString path = dropLineEnd(pathFromBytes(Git::runData(QStringList("rev-parse") + question, repo)));
            return path.startsWith('/') ? path : join(repo.path(), path);
        };
        const Location& common = scratch.folder.url;
        scratch.folder.copy(Location::folder(place({"--git-path", "config"})), "config");
        for (const char* folder : {"info", "refs"}) files::makeFolders(common.child(folder).path());
        const QByteArray own = files::read(place({"--git-path", "info/attributes"}), 1 << 20).bytes;
        scratch.folder.write("info/attributes", own + '\n' + attributes);
        options.environment = {{"GIT_DIR", place({"--git-dir"})},
                               {"GIT_COMMON_DIR", common.path()},
                               {"GIT_OBJECT_DIRECTORY", place({"--git-path", "objects"})},
                               {"GIT_WORK_TREE", repo.path()}};
        options.settings = {{"filter.written.clean", writtenFilter}};
    }

    Git::RunOptions options;

   private:
    const ScratchFolder scratch;
};

// A line for each file that still looks changed.
QSet<QByteArray> refresh(const QStringList& arguments, const Location& repo, Git::RunOptions options = {}) {
    options.okStatuses = {0, 1};
    const QStringList command = QStringList{"update-index", "--ignore-submodules"} + arguments + QStringList("--refresh");
    const QByteArray output = Git::runData(command, repo, options);
    QSet<QByteArray> lines;
    for (const QByteArrayView line : Git::records(output, '\n')) lines.insert(line.toByteArray());
    return lines;
}

// Git looks into a file again and again that was written in the same second as the index.
void waitForNextSecond() {
    using namespace std::chrono;
    const auto now = system_clock::now();
    std::this_thread::sleep_until(ceil<seconds>(now) + 20ms);
}

// Answers with those that are edited by that measure.
QSet<QByteArray> acceptOthers(const QByteArray& attributes, const Location& repo) {
    const WithAttributes there(attributes, repo);
    QSet<QByteArray> edited;
    const auto areAccepted = [&] {
        edited = refresh({"--force-write-index"}, repo, there.options);
        return edited.contains(refresh({}, repo));
    };
    if (!areAccepted()) {
        waitForNextSecond();
        areAccepted();
    }
    return edited;
}

}  // namespace

bool acceptUneditedFiles(const Location& repo, const std::optional<QStringList>& only) {
    const QSet<QByteArray> before = refresh({}, repo);
    if (before.isEmpty() || repo.isRemote()) return false;
    const auto among = [&](const QSet<QByteArray>& changed) {
        QStringList paths = *only;
        paths.removeIf([&](const QString& path) { return !changed.contains(pathToBytes(path) + ": needs update"); });
        return paths;
    };
    if (only && among(before).isEmpty()) return false;
    return quietly([&] {
        QSet<QByteArray> edited = acceptOthers(only ? attributesOf(among(before), asTheyAre) : QByteArray("*") + asTheyAre, repo);
        // Takes some milliseconds for each.
        if (only && !among(edited).isEmpty()) edited = acceptOthers(attributesOf(among(edited), asWritten), repo);
        return !edited.contains(before);
    });
}

}  // namespace qorv::WorkingTree
