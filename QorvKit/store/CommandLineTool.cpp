/*
 * Puts a link to the running program into the user's own folder for programs and tells whether
 * such a command exists already. Both the check and the installation compare or link real paths,
 * so links on the way don't matter. The file work runs on workers, and the messages are shown
 * after it.
 */
#include "store/CommandLineTool.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/environment.h"
#include "platform/processes/process.h"
#include "platform/text/language.h"
#include "store/AppStore.h"

namespace qorv {

static QString linkPath() { return join(homeFolder(), ".local/bin/qorvel"); }

// Throws an `Error`. Another link of this name is replaced; a file that somebody has put there is not.
static void install() {
    const auto there = files::info(linkPath());
    if (there && there->kind != files::Kind::Link)
        throw Error{fill(say("%1 is in the way", "%1 已被占用"), shownPath(linkPath()))};
    files::makeFolders(parentPath(linkPath()));
    // With -T the link's path is always taken as the name to replace. Without it, an old link to a
    // folder would be followed and the new one made inside that folder.
    const auto made = process::run({.program = "/bin/ln", .args = {"-sfT", realPath(programPath()), linkPath()}});
    if (made.exit != process::Exit()) throw Error{trimmedText(made.err)};
}

static bool isOnSearchPath(const QString& folder) {
    const auto environment = processEnvironment(2);
    const auto path = environment.find("PATH");
    return path != environment.end() && path->second.split(':').contains(folder);
}

bool isCommandLineToolInstalled() {
    const QString program = realPath(programPath());
    // The link counts even if its folder is not on the search path. Otherwise the first qorvel
    // found there must be this very program, not another of the same name.
    if (realPath(linkPath()) == program) return true;
    const auto found = findExecutable("qorvel", processEnvironment(2));
    return found && realPath(*found) == program;
}

void installCommandLineTool(AppStore& store, std::function<void(bool)> then) {
    spawn(store.weak_from_this(), [&store, then = std::move(then)]() -> Task<> {
        try {
            co_await background(install);
        } catch (const Error& error) {
            store.showToast(fill(say("Couldn't install the command: %1", "无法安装命令：%1"), error.text));
            co_return;
        }
        then(true);
        // The search path decides only the wording of the message, as the link has been made by
        // now.
        const bool isFound = co_await background([] { return isOnSearchPath(parentPath(linkPath())); });
        store.showToast(isFound ? say("Installed: type qorvel in a terminal", "已安装：在终端中输入 qorvel")
                                : say("Installed in ~/.local/bin; add that folder to your PATH to type qorvel in a terminal",
                                      "已安装到 ~/.local/bin；把该文件夹加入 PATH 后即可在终端中输入 qorvel"));
    });
}

}  // namespace qorv
