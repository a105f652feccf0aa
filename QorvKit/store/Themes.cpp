/*
 * Brings themes into the shared library from files and writes them out again. Both functions only
 * put up a panel; the work is done in its callback, which ends in a toast or, if the library
 * throws, in an error message. The callbacks refer to the store without owning it, so it must
 * still exist when they run.
 */
#include "store/Themes.h"

#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/windows/panels.h"
#include "store/AppStore.h"
#include "themes/ThemeFile.h"
#include "themes/ThemeLibrary.h"

namespace qorv::Themes {

void importTheme(AppStore& store) {
    OpenPanel panel{
        .title = say("Import Theme", "导入主题"),
        .message = say("Choose a Qorvel theme file.", "选择一个 Qorvel 主题文件。"),
        .button = say("Import", "导入"),
        .types = {"json"},
    };
    openPanel(panel, store.window, [&store](const QStringList& files) {
        // No file means that nothing was chosen, which needs no message.
        if (files.isEmpty()) return;
        try {
            auto theme = ThemeLibrary::shared().importTheme(files[0]);
            // The library reports whether a theme was replaced, and the wording follows that.
            store.showToast(fill(theme.replaced ? say("Updated the theme “%1”", "已更新主题“%1”")
                                                : say("Imported the theme “%1”", "已导入主题“%1”"),
                                 theme.name));
        } catch (const Error& error) {
            store.showError(say("Couldn't import the theme", "无法导入主题"), error);
        }
    });
}

void exportTheme(AppStore& store) {
    SavePanel panel{
        .title = say("Export Theme", "导出主题"),
        .message = say("Edit the file in any text editor, then import it to use your colors.",
                       "可以用任意文本编辑器修改这个文件，再导入就能用上你的配色。"),
        .button = say("Export", "导出"),
        .name = themeFileName(ThemeLibrary::shared().spec.peek().name) + ".json",
        .types = {"json"},
        .extension = "json",
    };
    savePanel(panel, store.window, [&store](const std::optional<QString>& file) {
        if (!file) return;
        try {
            QString written = ThemeLibrary::shared().exportTheme(*file);
            // Names the file by the path that the export returns, not by the one chosen in the
            // panel.
            store.showToast(fill(say("Exported the theme to %1", "已把主题导出到 %1"), lastName(written)));
        } catch (const Error& error) {
            store.showError(say("Couldn't export the theme", "无法导出主题"), error);
        }
    });
}

}  // namespace qorv::Themes
