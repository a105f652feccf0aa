/*
 * Fills the window with a message and buttons when Git is missing or a folder may not be read.
 * Both views hand their texts and buttons to `notice`, which lays them out alike, and their
 * buttons act through the store. The command offered for installing Git is worked out from the
 * system's own description of its distribution.
 */
#include "ui/frame/Notices.h"

#include "model/Project.h"
#include "platform/desktop/desktop.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/input/clipboard.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/FolderAccess.h"
#include "store/RemovingProjects.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"
#include "ui/regions/WindowDragArea.h"

namespace qorv {

using namespace view;

namespace {

struct NoticeText {
    QString symbol, title, detail, note;
};

// The note is the one text that can be selected, so that a command or path can be copied by hand.
View notice(const NoticeText& text, Views buttons) {
    auto& c = chrome();
    return VStack({.spacing = 16}, {
        Symbol(text.symbol, pt(40), Light).color(c.textTertiary),
        VStack({.spacing = 8}, {
            Text(text.title).font(pt(17), Semibold).color(c.textPrimary),
            Text(text.detail).font(pt(12.5)).color(c.textSecondary),
            Text(text.note).font(pt(12), Regular, Design::Mono).color(c.textSecondary).selectable()
                .padding(10, 5).background(c.chip, 6),
        }).textAlign(Align::Center).limits({.maxWidth = 440}),
        HStack({.spacing = 10}, std::move(buttons)),
    }).padding(32).expand().background(WindowDragArea{});
}

// `isPrimary` picks the ground and is also passed on as `isHome`; each notice sets it for its
// first button alone.
View noticeButton(const QString& title, const QString& symbol, bool isPrimary, Action action) {
    auto& c = chrome();
    View face = HStack({.spacing = 7}, {Symbol(symbol, pt(13), Medium), Text(title)}).font(pt(13), Medium).color(c.textPrimary)
        .padding(14, 8).background(isPrimary ? c.selection : c.chip, 9);
    return PlainButton{.label = face, .shape = 9, .action = std::move(action), .isHome = isPrimary};
}

}  // namespace

// Looks for the first family with a known package manager. ID=linuxmint with ID_LIKE="ubuntu
// debian" gives linuxmint, ubuntu, debian: the first is not in the table, so the second decides
// and the result is "sudo apt install git".
QString gitInstallCommand(const QString& osRelease) {
    QString families;                              // the distribution itself, then those that it descends from
    // Going through the keys outside and the lines inside puts the distribution before its
    // ancestors, whatever the order of the lines in the text.
    for (const char* key : {"ID=", "ID_LIKE="}) {
        for (const auto& line : osRelease.split('\n')) {
            // Matches only at the start of a line, so VERSION_ID= is not taken for ID=. Quotes go,
            // and the added space keeps the two values apart.
            if (line.startsWith(key)) families += line.mid(line.indexOf('=') + 1).remove('"').remove('\'') + ' ';
        }
    }
    constexpr std::pair<const char*, const char*> commands[] = {
        {"debian", "apt install git"},  {"ubuntu", "apt install git"},  {"fedora", "dnf install git"},
        {"rhel", "dnf install git"},    {"arch", "pacman -S git"},      {"suse", "zypper install git"},
        {"alpine", "apk add git"},      {"gentoo", "emerge dev-vcs/git"}, {"void", "xbps-install git"},
    };
    for (const auto& family : families.split(' ', Qt::SkipEmptyParts)) {
        for (auto [name, command] : commands) {
            // Names must match as a whole and in lower case, as they stand in the table.
            if (family == name) return QStringLiteral("sudo ") + command;
        }
    }
    // Also the answer for an empty text.
    return "sudo apt install git";
}

View GitMissingView::body() {
    // Being static, this is worked out when the view is first built and then kept until the
    // program ends.
    static const QString command = gitInstallCommand(QString::fromUtf8(files::readHead("/etc/os-release", 10'000)));
    auto copyAndOpen = [this] {
        copyText(command);
        // Changes the button's title. Nothing here sets it back, so the title stays while this
        // state lives.
        copied = true;
        openTerminal(homeFolder());
    };
    return notice({
        .symbol = "shippingbox",
        .title = say("Qorvel needs Git", "Qorvel 需要 Git"),
        .detail = say("Your system's package manager installs it: open a terminal and run the command below, then come back.",
                      "用系统的包管理器就能安装：打开终端运行下面的命令，装好后再回来。"),
        .note = command,
    }, {
        noticeButton(copied ? say("Copied · Paste It in the Terminal", "已复制 · 在终端里粘贴")
                            : say("Copy Command and Open Terminal", "复制命令并打开终端"), "terminal", true, copyAndOpen),
        noticeButton(say("Check Again", "重新检查"), "arrow.clockwise", false, [this] { store->checkGit(); }),
    });
}

// `project` must be set, as it is used without a check. Both buttons act on this project alone.
View AccessNeededView::body() {
    return notice({
        .symbol = "lock.fill",
        .title = fill(say("Qorvel needs access to %1", "Qorvel 需要访问 %1"), *project->name),
        .detail = say("The App Store version can open only the folders you choose. Choose this repository's folder, or a folder "
                      "above it to cover several repositories at once.",
                      "App Store 版只能打开你选择过的文件夹。请选择这个仓库所在的文件夹，或者选它的上级文件夹，一次覆盖多个仓库。"),
        .note = shownPath(project->url.path()),
    }, {
        noticeButton(say("Grant Access…", "授权访问…"), "lock.open", true,
                     [this] { FolderAccess::grantAccess(*store, *project); }),
        noticeButton(say("Remove from List", "从列表移除"), "minus.circle", false,
                     [this] { RemovingProjects::remove(*store, *project); }),
    });
}

}  // namespace qorv
