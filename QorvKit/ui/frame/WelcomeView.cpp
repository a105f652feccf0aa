#include "ui/frame/WelcomeView.h"

#include "platform/desktop/edition.h"
#include "platform/drawing/symbols.h"
#include "platform/text/language.h"
#include "store/AddingProjects.h"
#include "store/CommandKeys.h"
#include "themes/ChromeColors.h"
#include "ui/controls/KeyCaps.h"
#include "ui/controls/PlainButton.h"
#include "ui/regions/WindowDragArea.h"

namespace qorv {

using namespace view;

View WelcomeView::body() {
    auto& c = chrome();
    View add = HStack({
        Symbol("plus", pt(13), Medium),
        Text(say("Add a Git Repository", "添加 Git 仓库")),
        KeyCaps(CommandKeys::shortcutLabel(*store, "project.add"), 11),
    }).font(pt(13), Medium).color(c.textPrimary).padding(16, 9).background(c.selection, 9);

    auto overSSH = buildCommand("project.addSSH", *store);
    View another = Text(say("Add a repository on another computer, over SSH…", "添加另一台电脑上的仓库（通过 SSH）…"))
        .font(pt(12)).color(c.accent).cursor(Cursor::Hand);

    return VStack({.spacing = 18}, {
        Picture(applicationIcon(256)).frame({len(68), len(68)}),
        VStack({.spacing = 6}, {
            Text(say("Welcome to Qorvel", "欢迎使用 Qorvel")).font(pt(22), Semibold).color(c.textPrimary),
            Text(say("A light window on your Git repositories.", "轻便地查看和管理 Git 仓库。")).font(pt(13)).color(c.textSecondary),
        }),
        PlainButton{.label = add, .shape = 9, .action = [this] { AddingProjects::chooseProjectsToAdd(*store); }, .isHome = true},
        Text(say("…or drop folders anywhere in this window", "…或者把文件夹拖进这个窗口")).font(pt(12)).color(c.textTertiary),
        overSSH && overSSH->action ? View(PlainButton{.label = another, .action = overSSH->action}) : nothing,
        isSandboxed() ? Text(say("Tip: choose the folder that holds all your repositories. Qorvel finds every one in it, and you "
                                 "grant access only once.",
                                 "提示：直接选存放所有仓库的文件夹，Qorvel 会找出其中的每个仓库，只需授权一次。"))
                            .font(pt(12)).color(c.textTertiary).textAlign(Align::Center).limits({.maxWidth = 380})
                      : nothing,
    }).expand().background(WindowDragArea{});
}

}  // namespace qorv
