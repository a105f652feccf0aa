/*
 * Carries the difference between two trees over to the disk or an index, one path at a time. Each
 * path gets a patch of its own, so that one that does not fit goes into the answer while the
 * others are still applied.
 */
#include "git/rewriting/Patches.h"

#include "git/Git.h"

namespace qorv::Git {

namespace {

void apply(const QByteArray& difference, PatchPlace place, const Location& repo, const Environment& environment) {
    const auto run = [&](const QStringList& options) {
        runData(QStringList{"apply", "--whitespace=nowarn"} + options + QStringList("-"), repo,
                {.environment = environment, .input = difference});
    };
    if (place == PatchPlace::disk) return run({});
    try {
        // A three-way merge needs the blobs that the patch starts from, and looks them up by the
        // names in it; that is why patch asks for `--full-index`.
        run({"--cached", "--3way"});
    } catch (const Failure& failure) {
        if (!failure.text.contains("cannot be used together")) throw;    // before Git 2.32
        run({"--cached"});
    }
}

}  // namespace

QStringList patch(const QStringList& paths, const QString& from, const QString& to, PatchPlace place, const Location& repo,
                  const Environment& environment) {
    QStringList clashing;
    for (const QString& path : paths) {
        const QStringList difference = {literalPathspecs, "diff-tree", "--patch", "--binary", "--full-index", "--no-renames",
                                        from, to, "--", path};
        try {
            apply(runData(difference, repo), place, repo, environment);
        } catch (const Error&) {
            clashing.append(path);
        }
    }
    return clashing;
}

}  // namespace qorv::Git
