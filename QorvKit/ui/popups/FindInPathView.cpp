/*
 * Builds the search popup out of the finder that the store holds: the query and its switches, the
 * mask and scope, the hits, and a preview of the selected one. The parts keep no search state of
 * their own. They read the finder's fields while drawing and hand input back to it, so that the
 * hits, the summary and the preview all follow from one place. When the popup disappears, the
 * finder is closed.
 */
#include "ui/popups/FindInPathView.h"

#include "canvas/CodeScrollContainer.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/ProjectNames.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"
#include "ui/controls/FileIcon.h"
#include "ui/controls/PickList.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/SearchBox.h"
#include "ui/controls/Spinner.h"
#include "ui/controls/TextField.h"
#include "ui/popups/Hint.h"
#include "ui/popups/ScopeTab.h"
#include "view/access.h"

namespace qorv {

using namespace view;

// The help text serves twice: as the tooltip and as the name of the button, whose label alone
// ("W", ".*") would say little.
static View optionToggle(const QString& label, const QString& help, bool isOn, Action action) {
    auto& c = chrome();
    View face = Text(label).font(codeTextFont(12, Semibold)).color(isOn ? c.accent : c.textSecondary)
        .frame({len(28), len(24)}).background(isOn ? c.selection : c.chip, 6);
    return PlainButton{.label = face, .name = help, .isOn = isOn, .action = std::move(action)}.toolTip(help);
}

// An error takes the place of the counts. Without hits the result is empty, which options() relies
// on to announce "No matches" instead.
static QString summary(const FindInPathModel& finder) {
    if (*finder.errorText) return **finder.errorText;
    if (finder.hits->isEmpty()) return {};
    const int files = finder.fileCount;
    const QString count = QString::number(finder.hits->size()) + (finder.isTruncated ? "+" : "");
    // The singular is chosen by the text of the count, not by the number: a truncated search with
    // one hit gives "1+", which is not "1", and so reads "1+ matches in 1 file". The Chinese text
    // names the files first, hence %2 before %1.
    const QString matches = fill(count == "1" ? say("1 match in 1 file", "%2 个文件中有 %1 处匹配")
                : files == 1 ? say("%1 matches in 1 file", "%2 个文件中有 %1 处匹配")
                             : say("%1 matches in %2 files", "%2 个文件中有 %1 处匹配"), count, files);
    const QStringList& missing = *finder.unsearched;
    if (missing.isEmpty()) return matches;
    return matches + fill(say(" · %1 could not be searched", " · 无法搜索 %1"), missing.join(say(", ", "、")));
}

View FindInPathView::body() {
    const auto line = [] { return Fill(chrome().hairline).frame({.height = 1}); };
    return VStack({.spacing = 0}, {
        head(),
        options(),
        line(),
        hits().expandHeight(Align::Top).atMost({.height = 236}),
        line(),
        previewHead(),
        preview(),
        hintsFoot({
            Hint("↑↓", say("Navigate", "选择")),
            Hint("↩", say("Open in viewer", "在查看器中打开")),
            Hint("⎋", say("Close", "关闭")),
        }),
    }).onDisappear([finder = store->finder] { finder->close(); });
}

View FindInPathView::head() const {
    auto* finder = store->finder.get();
    const GrepOptions& now = finder->options;
    // One lambda serves the three switches, with a member pointer telling which option is meant.
    // The look comes from the options at drawing time, but a click copies them afresh and flips
    // one flag, so a file mask typed in the meantime is kept.
    const auto toggle = [&](const char* label, const QString& help, bool GrepOptions::*option) {
        return optionToggle(label, help, now.*option, [finder, option] {
            GrepOptions next = finder->options.peek();
            next.*option = !(next.*option);
            finder->setOptions(next);
        });
    };
    // The field has no text of its own: it shows the finder's query, and typing goes through
    // setQuery().
    return View(SearchBox{
        .text = Binding<QString>([finder] { return finder->query.get(); },
                                 [finder](const QString& text) { finder->setQuery(text); }),
        .placeholder = say("Find in files", "在文件中查找"),
        .symbol = "text.magnifyingglass",
        .size = 16,
        .focusToken = finder->focusToken,
        .onMove = [finder](int step) { finder->moveSelection(step); },
        .onSubmit = [finder] { finder->openSelected(); },
        .onCancel = [this] { store->closePopup(true); },
        .beside = {
            toggle("Aa", say("Match case", "区分大小写"), &GrepOptions::caseSensitive),
            toggle("W", say("Whole words", "全词匹配"), &GrepOptions::wholeWord),
            toggle(".*", say("Regular expression", "正则表达式"), &GrepOptions::regex),
        },
    }).padding(16, 0).frame({.height = len(52)});
}

View FindInPathView::options() const {
    auto& c = chrome();
    auto* finder = store->finder.get();
    // Typing writes the mask straight into the options. Return calls search().
    TextField mask{
        .text = Binding<QString>([finder] { return finder->options->fileMask; }, [finder](const QString& text) {
            finder->options.modify([&](auto& options) { options.fileMask = text; });
        }),
        .placeholder = say("File mask, e.g. *.kt", "文件过滤，例如 *.kt"),
        .font = qorv::font(pt(12)),
        .onSubmit = [finder] { finder->search(); },
    };
    // Each tab stands for one value of allProjects, so exactly one of the two is shown as chosen.
    const auto scope = [finder](const QString& title, bool all) {
        return ScopeTab(title, *finder->allProjects == all, [finder, all] { finder->setAllProjects(all); });
    };
    View scopes = HStack({.spacing = 2}, {scope(say("This Project", "当前项目"), false), scope(say("All Projects", "所有项目"), true)});
    const QString found = summary(*finder);
    // Runs whenever isSearching changes, thus at the start of a search too. The check lets only
    // the end through, and a query too short to search is not announced as having no matches.
    const auto tell = [this, finder, found] {
        const bool isOver = !finder->isSearching.peek() && finder->canSearch();
        if (isOver) announce(store->window, found.isEmpty() ? say("No matches", "没有匹配项") : found);
    };
    // With a single project both scopes would mean the same, so the tabs are left out.
    return HStack({.spacing = 10}, {
        HStack({.spacing = 5}, {
            Symbol("doc", pt(10.5)).color(c.textTertiary),
            View(mask).frame({len(170), len(20)}),
        }).padding(8, 0).frame({.height = len(24)}).background(c.chip, 6),
        store->projects->size() > 1 ? scopes : nothing,
        Spacer(),
        Busy{.isBusy = finder->isSearching, .size = 13},
        Text(found).font(pt(11.5)).color(*finder->errorText ? c.removed : c.textTertiary).lines(1),
    }).onChange(finder->isSearching.get(), tell).padding({.left = 16, .right = 16, .bottom = 10});
}

View FindInPathView::hits() const {
    auto* finder = store->finder.get();
    const bool namesProjects = finder->allProjects;
    // The limit of 236 is the same as the one body() puts on the height of this part; change both
    // together.
    return PickList{
        .count = int(finder->hits->size()),
        .rowHeight = 24,
        .selected = finder->selected,
        .of = finder->generation.get(),
        .content = [this, finder, namesProjects](int row, bool) {
            const auto& hit = finder->hits.peek()[row];
            // The project is looked up only when all projects are searched. If the store does not
            // find it, the row is drawn without a project name.
            const auto* project = namesProjects ? store->project(hit.projectID) : nullptr;
            return FindHitRow(hit, project ? std::optional(shownName(*project, *store)) : std::nullopt);
        },
        .onClick = [finder](int row, Click click) {
            // Selecting comes first, because openSelected() takes no row: a double click must open
            // the row under the pointer, not the one selected before.
            finder->select(row);
            if (click.count == 2) finder->openSelected();
        },
        .margin = 4,
        .most = 236,
    };
}

View FindInPathView::previewHead() const {
    auto& c = chrome();
    const QString& path = store->finder->previewPath;
    return HStack({.spacing = 6}, {
        path.isEmpty() ? nothing : FileIcon(path, 11),
        Text(shownPath(path)).font(pt(11.5)).color(c.textSecondary).lines(1).elide(Qt::ElideLeft),
        Spacer(),
    }).padding(12, 0).frame({.height = len(26)}).background(faded(c.panel, 0.6));
}

View FindInPathView::preview() const {
    auto& c = chrome();
    auto& finder = *store->finder;
    // With hits but no preview yet, the file is still being read.
    const bool isUnknown = finder.isSearching || finder.errorText.get() || !finder.hits->isEmpty();
    // The order decides: a query too short comes first, then silence while the answer is open, the
    // error is already told in the summary, or there are hits. What remains is a finished search
    // without any.
    const QString message = !finder.canSearch() ? say("Type at least two characters", "至少输入两个字符")
                            : isUnknown         ? QString()
                                                : say("No matches", "没有匹配项");
    View code = Hosted<CodeScrollContainer>([finder = store->finder] {
        auto* container = new CodeScrollContainer;
        Reader::apart([&] { finder->attachPreview(*container); });
        return container;
    }).expand();
    View cover = Text(message).font(pt(12.5)).color(c.textTertiary).expand().background(c.window);
    // The code view stays in the stack in every case, and the message is laid over it as long as
    // there is no document. Hiding the code view instead would tie its container to the state of
    // the search.
    return ZStack({code, *finder.previewDocument ? nothing : Floating(cover)}).limits({.minHeight = 90, .maxHeight = unbounded});
}

}  // namespace qorv
