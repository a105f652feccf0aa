#include "store/CommandLineTool.h"

#include "platform/desktop/edition.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/process.h"
#include "platform/tasks/tasks.h"

namespace qorv {

namespace {

QString linkPath() { return join(homeFolder(), ".local/bin/qorvel"); }

// Nothing is replaced when the program itself stands there.
bool install(const QString& source) {
    if (isCommandLineToolInstalled()) return true;
    try {
        files::makeFolders(parentPath(linkPath()));
        process::run({.program = "/bin/ln", .args = {"-sfT", source, linkPath()}});
    } catch (const Error&) {
        return false;
    }
    return isCommandLineToolInstalled();
}

}  // namespace

std::optional<QString> commandLineToolSource() { return isSandboxed() ? std::nullopt : std::optional(programPath()); }

bool isCommandLineToolInstalled() {
    auto source = commandLineToolSource();
    return source && files::exists(linkPath()) && realPath(linkPath()) == realPath(*source);
}

void installCommandLineTool(std::function<void(bool)> then) {
    spawn([then = std::move(then)]() -> Task<> {
        auto source = commandLineToolSource();
        then(source && co_await background([source] { return install(*source); }));
    });
}

}  // namespace qorv
