/*
 * Lists the commands with their keys, in two columns by group, and lets the user change them. A
 * click on a row starts the store's recorder for that command; the row and the footer then read
 * the recorder's commandID to show that keys are awaited. Changed shortcuts are found in the tool
 * settings, and resetting, importing and exporting go through CommandKeys. Keys that cannot be
 * changed here use the same row without an action.
 */
#include "ui/popups/KeymapView.h"

#include "platform/desktop/edition.h"
#include "platform/text/language.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/ShortcutRecorder.h"
#include "themes/ChromeColors.h"
#include "ui/controls/BannerButton.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/KeyCaps.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/SectionLabel.h"
#include "ui/popups/PopupHead.h"

namespace qorv {

using namespace view;

namespace {

// One line of the keymap. Whether it is changed or recording is handed in by section(); its own
// state is just the hover.
struct KeymapRow : Component {
    QString title, keys;
    bool isChanged = false, isRecording = false;
    Action record = {};                            // none: its keys are fixed
    Action reset = {};
    State<bool> hovering = false;

    View body();
    View shownKeys() const;
};

View KeymapRow::body() {
    auto& c = chrome();
    // A row with fixed keys must not light up under the pointer, since a click on it does nothing.
    const bool isHeld = hovering && record;
    View face = HStack({.spacing = 6}, {
        Text(title).font(pt(12.5), isChanged ? Medium : Regular).color(isChanged ? c.textPrimary : c.textSecondary).lines(1),
        Spacer(12),
        isChanged && !isRecording
            ? IconButton{.symbol = "arrow.uturn.backward", .help = say("Back to the default", "恢复默认"),
                         .size = 10.5, .action = reset}
            : nothing,
        shownKeys(),
    }).padding(6, 0).frame({.height = len(24)})
        .background(isRecording ? c.selection : isHeld ? faded(c.textPrimary, 0.07) : QColor(Qt::transparent), 5);
    // The outer padding of -6 cancels the inner 6: the text lines up with the section label, while
    // the background reaches 6 beyond it on both sides.
    if (!record) return face.padding(-6, 0);
    return PlainButton{.label = face, .shape = 5, .action = record}.onHover(hovering).padding(-6, 0);
}

View KeymapRow::shownKeys() const {
    auto& c = chrome();
    if (isRecording) {
        return Text(say("Press keys…", "按下快捷键…")).font(pt(11), Medium).color(c.accent).lines(1)
            .padding(6, 1.5).border(c.accent, 1, 4).rigid();
    }
    // While recording, the prompt above replaces the old keys. A command without keys shows
    // nothing until the pointer is over its row.
    if (!keys.isEmpty()) return KeyCaps(keys, 11).rigid();
    return hovering && record ? Text(say("Click to set", "点击设置")).font(pt(11.5)).color(c.textTertiary).lines(1) : nothing;
}

// Both calls go to the free function shownKeys, not to the member of KeymapRow with the same name.
QString either(const char* keys, const char* others) { return shownKeys(keys) + " / " + shownKeys(others); }

// What the viewer and the terminal hear by themselves.
View fixedSection() {
    // These keys are written out by hand and not read from CommandKeys. If the viewer or the
    // terminal handles other keys, the rows here have to be changed too.
    Views rows{
        SectionLabel(say("In the viewer", "查看器内")).padding({.bottom = 6}),
        KeymapRow{.title = say("Next / Previous Change", "下一处 / 上一处变更"), .keys = either("⌃⌥⇧↓", "↑")},
        KeymapRow{.title = say("Find in File", "在文件中查找"), .keys = "⌘F"},
        KeymapRow{.title = say("Next / Previous Occurrence", "下一个 / 上一个匹配"), .keys = either("⌘G", "⇧⌘G")},
        KeymapRow{.title = say("Top / Bottom of File", "文件开头 / 末尾"), .keys = either("⌘↖", "⌘↘")},
        KeymapRow{.title = say("Back to the File List", "回到文件列表"), .keys = "⎋"},
        KeymapRow{.title = say("Zoom Text", "缩放文字"), .keys = say("Ctrl+Scroll / Pinch", "Ctrl+滚轮 / 双指捏合")},
    };
    if (edition() == Edition::direct) {
        rows.push_back(KeymapRow{.title = say("Close Terminal (when focused)", "关闭终端（聚焦时）"), .keys = "⇧⌘W"});
        rows.push_back(KeymapRow{.title = say("Next / Previous Terminal (when focused)", "下一个 / 上一个终端（聚焦时）"),
                                 .keys = either("⇧⌘]", "[")});
    }
    return VStack({.spacing = 1, .align = Align::Left}, std::move(rows));
}

}  // namespace

View KeymapView::body() {
    using enum AppCommand::Group;
    // Fetched once and shared by the sections, each of which picks out its group. A command
    // appears only if its group is named in one of the two columns below.
    const auto commands = CommandKeys::commands(*store);
    const auto column = [&](Views sections) {
        return VStack({.spacing = 18, .align = Align::Left}, std::move(sections)).expandWidth(Align::Left);
    };
    View columns = HStack({.spacing = 28, .align = Align::Top}, {
        column({section(navigate, commands), section(terminal, commands), fixedSection()}),
        column({section(view, commands), section(git, commands), section(file, commands)}),
    });
    // Closing the popup stops the recorder, so that it does not go on waiting for keys with no row
    // to show it.
    return VStack({.spacing = 0}, {
        PopupHead(say("Keymap", "快捷键"), say("Click a line to change its keys", "点一行修改它的快捷键")),
        Scroll(columns.padding(20), {.hugsContent = true, .most = 560, .bars = Bars::Always}),
        Fill(chrome().hairline).frame({.height = 1}),
        footer(),
    }).onDisappear([recorder = store->shortcutRecorder] { recorder->stop(); });
}

View KeymapView::section(AppCommand::Group group, const QList<AppCommand>& commands) {
    const auto recorder = store->shortcutRecorder;
    Views rows;
    for (const auto& command : commands) {
        if (command.group != group) continue;
        const QString id = command.id;
        // The recorder is asked at the click: a click on the row being recorded stops it, a click
        // on another starts it for that command. As there is a single commandID, two rows are
        // never recording at once.
        const auto record = [this, recorder, id] {
            recorder->commandID.peek() == id ? recorder->stop() : recorder->start(id, *store);
        };
        // The "…" of a menu title is dropped, as the row opens nothing. A command that brings its
        // own shortcutLabel gets an empty action, which makes its row a fixed one.
        rows.push_back(KeymapRow{
            .title = QString(command.title).remove(u'…'),
            .keys = CommandKeys::shortcutLabel(*store, id),
            .isChanged = store->settings.tools.shortcuts->contains(id),
            .isRecording = *recorder->commandID == id,
            .record = command.shortcutLabel ? Action() : record,
            .reset = [this, id] { CommandKeys::resetShortcut(*store, id); },
        }.id(id));
    }
    // A group without commands shows no label either.
    if (rows.empty()) return nothing;
    return VStack({.spacing = 1, .align = Align::Left}, {
        SectionLabel(AppCommand::groupTitle(group)).padding({.bottom = 6}),
        Group(std::move(rows)),
    });
}

View KeymapView::footer() {
    auto& c = chrome();
    // Counts the entries of the same map that marks a row as changed. At 0 there is nothing to
    // export or reset, so those two buttons are disabled.
    const auto changed = store->settings.tools.shortcuts->size();
    const bool isRecording = store->shortcutRecorder->commandID.get().has_value();
    const QString summary = isRecording ? say("Press the new keys · Esc keeps the old ones · ⌫ removes them",
                                              "按下新的快捷键 · Esc 取消 · ⌫ 移除")
        : changed == 0 ? say("All keys are the defaults", "全部为默认键位")
                       : fill(say("%1 changed · the rest are the defaults", "已改 %1 个 · 其余为默认键位"), changed);
    // The opacity is set here along with isEnabled, so that a disabled button also looks it.
    const auto button = [](const QString& title, bool isEnabled, Action action) {
        return BannerButton{.title = title, .isEnabled = isEnabled, .action = std::move(action)}.opacity(isEnabled ? 1 : 0.5);
    };
    return HStack({
        Text(summary).font(pt(11.5)).color(isRecording ? c.accent : c.textTertiary).lines(1),
        Spacer(),
        button(say("Import…", "导入…"), true, [this] { CommandKeys::askImportKeymap(*store); }),
        button(say("Export…", "导出…"), changed > 0, [this] { CommandKeys::askExportKeymap(*store); }),
        button(say("Reset All", "全部恢复默认"), changed > 0, [this] { CommandKeys::resetAllShortcuts(*store); }),
    }).padding(20, 0).frame({.height = len(44)});
}

}  // namespace qorv
