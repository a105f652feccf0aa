/*
 * Puts sample dialogs and an error popup with made-up content behind named openers, functions that
 * need just a store. openers() is the one list of them: the page at the end turns each entry into
 * a button, and the picture run calls the same functions without a click. An opener only hands its
 * request to the store; GalleryView draws the popup that the store then holds. Texts are picked by
 * language inside the openers, so they follow the language in use at the moment of opening.
 */
#include "Gallery.h"

#include "platform/tasks/error.h"
#include "platform/text/language.h"
#include "ui/popups/DialogButton.h"

namespace qorv::gallery {

using namespace view;

namespace {

using Style = DialogRequest::Style;

// The header counts as one of the items, so someItems(10) gives the header and File1 to File9. A
// count of 1 or less still gives the header.
QList<DialogRequest::Item> someItems(int count) {
    QList<DialogRequest::Item> items{{.title = "Project", .detail = "~/src/project", .isHeader = true}};
    using Kind = FileChange::Kind;
    // The loop starts at 1, so File1 is added and modified first turns up at File6.
    const Kind kinds[] = {Kind::modified, Kind::added, Kind::deleted, Kind::renamed, Kind::untracked, Kind::conflicted};
    const QList<DialogRequest::ItemAction> actions{{.symbol = "eye", .help = "Show"},
                                                   {.symbol = "trash", .help = "Delete", .destructive = true}};
    for (int i = 1; i < count; i++) {
        // The values vary with i so that neighbouring rows differ. File5 is conflicted, has both
        // actions and the line counts 15 and 1; File4 is untracked, has no actions and the counts
        // 12 and 0.
        items += {.title = QString("File%1.swift").arg(i), .detail = "Sources/Interface/Settings/Pages/Appearance",
                  .path = QString("Sources/File%1.swift").arg(i), .kind = kinds[i % 6],
                  .actions = i % 2 ? actions : QList<DialogRequest::ItemAction>{},
                  .lines = DialogRequest::Lines{i * 3, i % 4}};
    }
    return items;
}

void branchName(AppStore& store) {
    // Gives the sentence to show for a name that cannot be used, or no value when the name will
    // do.
    auto problem = [](const QString& text) -> std::optional<QString> {
        if (text.isEmpty()) return say("A name is needed.", "需要一个名称。");
        if (text.contains(' ')) return say("A branch name cannot contain spaces.", "分支名不能包含空格。");
        return {};
    };
    // The name put in at the start has a space, so the check above already has something to say
    // about it. The 8 in the selection is the length of "feature/". The folder is derived from the
    // name with slashes made into dashes: "feature/name" becomes "~/src/feature-name". The name is
    // copied first because replace changes the string it is called on.
    store.presentDialog({
        .style = Style::info,
        .symbol = "arrow.triangle.branch",
        .title = say("New Worktree", "新建工作树"),
        .message = say("The branch starts at main. Its files stand in a folder of their own.", "分支从 main 开始，文件放在单独的文件夹里。"),
        .confirmTitle = say("Create", "创建"),
        .cancelTitle = say("Cancel", "取消"),
        .input = DialogRequest::Input{.placeholder = "feature/name", .text = "feature/new name", .label = say("Branch", "分支"),
                                      .selection = TextRange{8, 8}, .problem = problem},
        .secondInput = DialogRequest::Input{
            .placeholder = "~/src/name", .label = say("Folder", "文件夹"),
            .follows = [](const QString& name) { return "~/src/" + QString(name).replace('/', '-'); },
            .pickParent = say("Where to put the worktree", "工作树放在哪里")},
        .option = DialogRequest::Option{.title = say("Open it afterwards", "之后打开"), .isOn = true},
    });
}

void ways(AppStore& store) {
    // Counted from 0, choice 2 is Reset, the destructive one.
    store.presentDialog({
        .style = Style::caution,
        .symbol = "arrow.triangle.merge",
        .title = say("The branches have diverged", "分支已分叉"),
        .message = say("3 commits here and 2 on origin/main are not on the other side.", "本地有 3 个提交、origin/main 有 2 个提交互不相同。"),
        .confirmTitle = say("Pull", "拉取"),
        .cancelTitle = say("Cancel", "取消"),
        .alternateTitle = say("Fetch Only", "仅获取"),
        .choices = {
            {.title = say("Merge", "合并"), .detail = say("Makes a merge commit. Nothing is rewritten.", "生成一个合并提交，不改写历史。")},
            {.title = say("Rebase", "变基"), .detail = say("Puts your commits on top of theirs.", "把你的提交接到对方之后。")},
            {.title = say("Reset", "重置"), .detail = say("Throws your 3 commits away.", "丢弃你的 3 个提交。"), .destructive = true},
        },
        .choice = 2,
    });
}

}  // namespace

std::vector<Opener> openers() {
    // Returns an opener that holds its own copies of both numbers, since it is called long after
    // openers() has returned. The items are made at each opening.
    auto list = [](int count, int hidden) {
        return [=](AppStore& store) {
            store.presentDialog({
                .style = Style::destructive, .symbol = "arrow.uturn.backward",
                .title = say("Roll back these files?", "回滚这些文件？"),
                .message = say("Their changes are lost.", "它们的改动将会丢失。"),
                .items = someItems(count), .hiddenCount = hidden,
                .confirmTitle = say("Roll Back", "回滚"), .cancelTitle = say("Cancel", "取消"), .width = 520,
            });
        };
    };
    // An error text of as many numbered lines as asked for, to try a popup with little and with
    // much output.
    auto output = [](int lines) {
        return [=](AppStore& store) {
            QStringList text;
            const QString line = "error: %1. failed to push some refs to 'https://example.org/a/very/long/address.git'";
            // arg returns a new string and leaves the pattern with its %1, so each round can fill
            // it again.
            for (int i = 1; i <= lines; i++) text += line.arg(i);
            store.showError(say("Push failed", "推送失败"), Error{.text = text.join('\n'), .isOutput = true});
        };
    };
    // The titles are button labels and also parts of the picture file names. Two equal titles
    // would overwrite each other's pictures, and a slash in one would point to another folder.
    return {
        {"plain", [](AppStore& store) {
            store.presentDialog({.symbol = "checkmark.circle", .title = say("All commits are pushed", "所有提交都已推送"),
                                 .confirmTitle = say("OK", "确定")});
        }},
        {"names and folder", branchName},
        {"choices", ways},
        {"ten items", list(10, 0)},
        {"many items", list(40, 3)},
        {"short output", output(2)},
        {"long output", output(200)},
    };
}

namespace {

// The store is not passed in by the page but comes from the provide call around GalleryView in
// main.cpp.
struct Dialogs : Component {
    Provided<AppStore> store = {};

    View body() {
        Views buttons;
        for (auto& one : openers()) {
            // The function is copied into the action because the list from openers() is gone when
            // the loop ends, while the button is clicked later.
            buttons.push_back(DialogButton{.title = one.title, .action = [this, open = one.open] { open(*store); }});
        }
        return VStack({.align = Align::Left}, buttons);
    }
};

}  // namespace

std::vector<Page> dialogs() { return {{"dialogs", "Dialogs and Popups", [] { return Dialogs{}; }}}; }

}  // namespace qorv::gallery
