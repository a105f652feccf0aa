#include "ui/changes/BannerTexts.h"

#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv {

QString conflictStatusText(int count, bool continues) {
    if (count > 1) {
        return fill(say("%1 files in conflict · open each to pick a side", "%1 个文件有冲突 · 逐个打开选择保留哪一边"), count);
    }
    if (count == 1) return say("1 file in conflict · open it to pick a side", "1 个文件有冲突 · 打开它选择保留哪一边");
    return continues ? say("All resolved · continue", "冲突已全部解决 · 可以继续")
                     : say("All resolved · commit to finish the merge", "冲突已全部解决 · 提交即可完成合并");
}

QString pauseText() { return say("Stopped without conflicts · continue", "停在这里，没有冲突 · 可以继续"); }

QString onlyOnText(bool newer, int count, const QString& name) {
    return (newer ? "↑" : "↓") + fill(say("%1 only on %2", "%1 只在 %2 上"), count, name);
}

}  // namespace qorv
