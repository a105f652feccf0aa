/*
 * Resolves a folder to the repository that contains it or, failing that, to those found below it
 * down to a given depth.
 */
#include "store/SingleRepository.h"

#include "git/Repositories.h"
#include "platform/files/paths.h"

namespace qorv {

std::optional<SingleRepository> SingleRepository::find(const Location& folder, int scanDepth) {
    if (auto top = Git::topLevel(folder)) return SingleRepository{.folder = folder, .roots = {*top}, .inRepository = true};
    if (Git::repositoryProblem(folder)) return {};           // it is what was meant, not a submodule below it
    auto below = Git::repositoriesBelow(folder, scanDepth);
    if (below.isEmpty()) return {};
    return SingleRepository{.folder = folder, .roots = std::move(below)};
}

// Taking the first root relies on find, which sets inRepository only together with exactly one.
QString SingleRepository::path() const { return standardPath(inRepository ? roots.first().path() : folder.path()); }

}  // namespace qorv
