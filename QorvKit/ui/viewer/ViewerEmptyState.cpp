/*
 * Fills a viewer that shows nothing with a list of commands and their keys, below a mark for a
 * clean working tree when there is one to report. Each part comes in shrinking variants, and what
 * does not fit is left out whole instead of being cut.
 */
#include "ui/viewer/ViewerEmptyState.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "store/CommandKeys.h"
#include "themes/ChromeColors.h"
#include "ui/controls/KeyCaps.h"

namespace qorv {

using namespace view;

static View cleanMark() {
    auto& c = chrome();
    return VStack({
        Symbol("checkmark.seal.fill", pt(34)).color(faded(c.added, 0.85)),
        Text(say("Working tree clean", "工作区很干净")).font(pt(15), Medium).color(c.textSecondary),
    });
}

View ViewerEmptyState::body() {
    // An empty list of changes proves nothing before the project has loaded or after an error, so
    // neither counts as clean.
    bool isKnown = project->hasLoaded && !*project->errorMessage;
    bool isClean = isKnown && *project->tab == ProjectTab::changes && project->allChanges().isEmpty();
    auto column = [&](const View& hints) {
        return VStack({.spacing = 22}, {isClean ? cleanMark() : nothing, hints}).padding(0, 8);
    };
    // Width is settled first: all hints, then those without the long line, then none. Height comes
    // next and may drop the hints but keep the mark. Gap(0) is the last resort in both.
    const View whole = FirstThatFits(Qt::Horizontal, {hints(true), hints(false), Gap(0)});
    return FirstThatFits(Qt::Vertical, {column(whole), column(nothing), Gap(0)}).expand();
}

View ViewerEmptyState::hints(bool withLongNames) {
    Views names, keyCaps;                          // two columns, each as wide as it needs to be
    // Names and keys stand in separate columns, so the equal height of the cells is what keeps
    // each name level with its keys.
    auto line = [](const View& cell) { return cell.frame({.height = len(18)}); };
    auto add = [&](const QString& title, const QStringList& keys) {
        // One missing key drops the whole line, even if the other of the pair exists.
        if (keys.contains(QString())) return;
        Views caps;
        for (const auto& key : keys) {
            if (!caps.empty()) caps.push_back(Text("/").color(chrome().textTertiary));
            caps.push_back(KeyCaps(key, 12));
        }
        names.push_back(line(Text(title).color(chrome().textSecondary)));
        keyCaps.push_back(line(HStack({.spacing = 5}, caps)));
    };
    auto key = [this](const char* id) {            // none: there is nothing behind it
        auto command = buildCommand(id, *store);
        return command && command->action ? CommandKeys::shortcutLabel(*store, id) : QString();
    };
    add(say("Search Everywhere", "随处搜索"), {key("nav.everywhere")});
    add(say("Go to File", "查找文件"), {key("nav.file")});
    add(say("Find in Files", "在文件中查找"), {key("nav.findInPath")});
    add(say("Recent Files", "最近的文件"), {key("nav.recent")});
    if (withLongNames)
        add(say("Next / Previous Difference", "下一处 / 上一处差异"), {key("nav.nextDiff"), key("nav.prevDiff")});
    add(say("Git Log", "提交历史"), {key("view.log")});
    auto column = [](const Views& cells) { return VStack({.spacing = 9, .align = Align::Left}, cells); };
    return HStack({.spacing = 18}, {column(names), column(keyCaps)}).font(pt(13)).padding(2, 0);
}

}  // namespace qorv
