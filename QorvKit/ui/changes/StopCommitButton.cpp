/*
 * Shows a small text button once the commit of at least one of the projects is slow, and passes a
 * click on to all of them.
 */
#include "ui/changes/StopCommitButton.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

#include <algorithm>

namespace qorv {

using namespace view;

View StopCommitButton::body() {
    // An empty list shows nothing either, as `none_of` holds for it.
    if (std::ranges::none_of(projects, [](const auto& project) { return *project->work->isCommitSlow; })) return nothing;
    const bool isStopping = std::ranges::any_of(projects, [](const auto& project) { return *project->work->isStoppingCommit; });
    const View label = Text(isStopping ? say("Stopping…", "正在停止…") : say("Stop", "停止"))
        .font(pt(11.5)).color(chrome().textSecondary).padding(6, 0).frame({.height = len(24)}).rigid();
    const auto stop = [this] {
        for (const auto& project : projects) project->work->stopCommit();
    };
    // A second click ends the hooks at once, so a double click must count as one, or it would do
    // that by accident.
    return PlainButton{.label = label, .action = stop, .takesDoubleAsOne = true}
        .toolTip(isStopping ? say("The hooks are tidying up. Click again to end them at once; "
                                  "what they have put aside may then be missing",
                                  "钩子正在收尾。再次点击会立即结束它们，但它们暂时移开的改动可能会缺失")
                            : say("Stop the commit and its hooks; everything stays as it was", "停止提交和它的钩子，一切保持原样"));
}

}  // namespace qorv
