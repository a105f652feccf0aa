/*
 * Builds the bar for a file with merge conflicts out of the viewer's conflict count and the
 * conflict's problem text. Three states follow from these: conflicts are left, none is counted but
 * there is a problem, or the file is settled. body() makes the parts once and offers them in
 * several arrangements, of which the first that fits is shown. The picker changes what the left
 * side compares with, while the other buttons hand over to ResolvingConflicts.
 */
#include "ui/viewer/ConflictBar.h"

#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/ResolvingConflicts.h"
#include "store/Viewing.h"
#include "themes/ChromeColors.h"
#include "ui/controls/Modest.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/SegmentedPicker.h"

namespace qorv {

using namespace view;

View ConflictBar::body() {
    auto& c = chrome();
    const int count = store->viewer->conflictCount;
    // A problem is looked at only when no conflict is counted; as long as some are, the title
    // tells their number.
    const auto problem = count == 0 ? store->viewer->conflict->problem : std::nullopt;
    const bool isSettled = count == 0 && !problem;
    QColor tint = isSettled ? c.added : c.warning;
    const View left = Text(say("Left:", "左侧：")).font(pt(11.5)).color(c.textTertiary).rigid();
    const View bothSides = HStack({.spacing = 10}, {sideButton(ConflictSide::ours, say("Keep HEAD’s", "保留 HEAD 的")),
                                                    sideButton(ConflictSide::theirs, say("Take Incoming", "采用传入的"))});
    const QString whose = sides();
    const View names = whose.isEmpty() ? nothing
        : Modest(Text(whose).font(pt(11.5)).color(c.textSecondary).lines(1), unbounded, len(80)).toolTip(whose);
    const View sign = Symbol(isSettled ? "checkmark.circle.fill" : "exclamationmark.triangle.fill", pt(12), Semibold).color(tint);
    const View title = Text(problem.value_or(Git::conflictsText(count))).font(pt(12), Semibold).color(c.textPrimary);
    auto row = [](const Views& parts) { return HStack({.spacing = 10}, parts).frame({.height = len(36)}); };
    // With a problem, the label and the picker give way to the two buttons that take a whole side.
    auto inOneRow = [&](const View& label, const View& picker) {
        return row({
            sign,
            title.rigid(),
            names,
            problem ? nothing : label,
            problem ? nothing : picker,
            Spacer(8),
            problem ? bothSides : nothing,
            resolveButton(isSettled),
        });
    };
    // From wide to narrow: first the label goes, then the picker. With a problem both are left out
    // already, so these three come out alike and only the variant in two rows, added below, is
    // narrower. The resolve button stays in each of them.
    Views variants{inOneRow(left, basePicker()), inOneRow(nothing, basePicker()), inOneRow(nothing, nothing)};
    // A sentence and three buttons would push each other out of a narrow viewer.
    if (problem)
        variants.push_back(VStack({.spacing = 0}, {row({sign, title, Spacer(8), resolveButton(isSettled)}),
                                                   row({Spacer(0), bothSides})}));
    else variants.push_back(row({title, Spacer(0), resolveButton(isSettled)}));
    return FirstThatFits(Qt::Horizontal, variants)
        .padding(12, 0).background(faded(tint, 0.1))
        .overlay(Fill(c.hairline).frame({.height = 1}), Align::Bottom);
}

// "Incoming" is what Git calls so. After a pull with a rebase, or when a stash comes back, these are the user's own lines.
QString ConflictBar::sides() const {
    const auto& document = *store->viewer->document;
    if (*store->viewer->conflictCount == 0 || !document || !document->isText()) return {};
    const QStringList& lines = document->right->lines;
    // The first block speaks for the whole file; its names are looked up in the lines of the right
    // side.
    const auto blocks = ConflictBlock::parse(lines, store->viewer->conflict->texts);
    if (blocks.isEmpty()) return {};
    const QString ours = blocks.first().nameOf(ConflictChoice::ours, lines),
                  theirs = blocks.first().nameOf(ConflictChoice::theirs, lines);
    if (theirs.isEmpty()) return {};
    const QString incoming = fill(say("Incoming: %1", "传入：%1"), theirs);
    // A side called just "HEAD" would add nothing to the label. With "main" and "feature" the text
    // is "HEAD: main · Incoming: feature"; with "HEAD" and "feature" it is "Incoming: feature".
    return ours.isEmpty() || ours == "HEAD" ? incoming : fill(say("HEAD: %1 · %2", "HEAD：%1 · %2"), ours, incoming);
}

View ConflictBar::basePicker() {
    // The index is cast straight to ConflictBase and back, so the titles must keep the order of
    // that enum's values. The base is set before the viewer is updated, so that the update finds
    // the new one.
    auto pick = [this](int index) {
        project->conflictBase.set(ConflictBase(index));
        Viewing::updateViewer(*store);
    };
    return SegmentedPicker{
        .titles = {"HEAD", say("Base", "共同祖先"), say("Incoming", "传入")},
        .selected = int(*project->conflictBase),
        .onPick = pick,
    }.rigid().toolTip(say("What the left side shows: HEAD’s version, the common ancestor, or the incoming one",
                          "左侧显示的版本：HEAD 的、共同祖先的，或传入的"));
}

View ConflictBar::button(const QString& title, bool isProminent, Action action) const {
    auto& c = chrome();
    View face = Text(title).font(pt(11.5), Semibold).color(isProminent ? c.onAccent : c.textPrimary)
        .padding(10, 0).frame({.height = len(24)}).background(isProminent ? c.accent : faded(c.textPrimary, 0.1), 6);
    return PlainButton{.label = face, .action = std::move(action)}.rigid();
}

View ConflictBar::sideButton(ConflictSide side, const QString& title) const {
    // Path and project are read when the button is pressed, not when it is built.
    return button(title, false, [this, side] { ResolvingConflicts::takeSide(*store, side, path, *project); });
}

// Being settled only changes the look here, to the accent colour; the action is the same in either
// state.
View ConflictBar::resolveButton(bool isSettled) const {
    return button(say("Mark as Resolved", "标记为已解决"), isSettled,
                  [this] { ResolvingConflicts::markResolved(*store, path, *project); });
}

}  // namespace qorv
