/*
 * Builds the settings rows for the diff viewer. A choice row pairs a boolean setting with a label
 * for false and one for true, so the order of the labels is free but their values are not. The
 * fold context is a number, so it gets a stepper, and its changes go through the viewer model
 * instead of the setting itself.
 */
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"
#include "ui/controls/Stepper.h"
#include "ui/settings/Sections.h"
#include "ui/settings/SettingsRow.h"

namespace qorv {

using namespace view;

View ViewerSection::body() {
    auto& settings = store->settings;
    // The number shown is read from the settings, while a step passes its amount to
    // adjustFoldContext. This row sets no limits of its own.
    Stepper context{
        .value = QString::number(settings.viewer.foldContext),
        .less = say("Fewer", "减少"),
        .more = say("More", "增加"),
        .step = [this](int by) { store->viewer->adjustFoldContext(by); },
    };
    return settingsRows({
        choiceRow(say("Default view", "默认视图"), settings.viewer.unified,
                  {{say("Side-by-side", "并排"), false}, {say("Unified", "统一"), true}}),
        settingsRow(say("Lines kept around changes when collapsed", "折叠时变更前后保留的行数"), context),
        choiceRow(say("Scroll bars", "滚动条"), settings.viewer.prominentScrollbars,
                  {{say("Standard", "标准"), false}, {say("Prominent", "醒目"), true}}),
        choiceRow(say("Scroll into the next file", "滚到底时打开下一个文件"), settings.viewer.scrollIntoNextFile,
                  {{say("Off", "关"), false}, {say("On", "开"), true}}),
        choiceRow(say("Web pictures in Markdown", "Markdown 里的网络图片"), settings.viewer.markdownWebPictures,
                  {{say("Names only", "只显示名称"), false}, {say("Load", "加载"), true}},
                  helpText(say("Loading a picture tells the server it is on that the file was opened",
                               "加载图片时，图片所在的服务器会知道这个文件被打开了"))),
    });
}

}  // namespace qorv
