/*
 * Draws one button with two roles: it starts the AI command that writes the message, and stops it
 * while it runs. Whether it runs is asked for this target, and the mark and the help both follow
 * from the answer.
 */
#include "ui/changes/GenerateMessageButton.h"

#include "platform/text/language.h"
#include "platform/text/text.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/assistant/AICommand.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/Spinner.h"

namespace qorv {

using namespace view;

QString GenerateMessageButton::help(bool isRunning) const {
    const auto& command = *store->settings.tools.aiCommand;
    const QString name = command ? AICommand::displayName(*command) : QStringLiteral("AI");
    if (isRunning) return fill(say("Stop %1", "停止 %1"), name);
    // Without a command the help tells to set one up, instead of naming a tool that is not there.
    return command ? fill(say("Generate the commit message with %1", "用 %1 生成提交说明"), name)
                   : say("Generate the commit message with AI: set up the command first", "用 AI 生成提交说明：先设置命令");
}

View GenerateMessageButton::body() {
    auto& c = chrome();
    const bool isRunning = MessageGeneration::isRunning(*store, target);
    // While the command runs, the spinner gives way to a stop mark under the pointer, to show what
    // a click would do.
    const View mark = !isRunning ? Symbol("sparkles", pt(12.5), Medium).color(c.accent)
                      : hovering ? Symbol("stop.fill", pt(10), Medium).color(c.textSecondary)
                                 : View(Spinner{.size = 11});
    View face = mark.frame({len(26), len(24)}).background(hovering ? c.hover : QColor(Qt::transparent), 6);
    // The label is just a picture, so the help serves as the name too. A double click counts as
    // one, or its second half would stop what the first had started.
    return PlainButton{.label = face, .name = help(isRunning), .action = [this] { MessageGeneration::toggle(*store); },
                       .takesDoubleAsOne = true}
        .onHover(hovering).toolTip(help(isRunning));
}

}  // namespace qorv
