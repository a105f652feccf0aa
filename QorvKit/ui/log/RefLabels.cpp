/*
 * Draws the branches and tags of a commit as coloured chips and fits them into one row with its
 * subject. RefLabels offers versions with fewer and fewer chips, and LabelsAndSubject decides how
 * much width they get. Each chip is marked with the labels it stands for, and refLabelsAt finds
 * them again from a point and the marked frames.
 */
#include "ui/log/RefLabels.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

static const QColor remoteViolet(154, 127, 224), tagGold(217, 165, 32);

static QColor colorOf(RefLabel::Kind kind) {
    switch (kind) {
        case RefLabel::Kind::head: return chrome().added;
        case RefLabel::Kind::remote: return remoteViolet;
        case RefLabel::Kind::tag: return tagGold;
        case RefLabel::Kind::local:
        case RefLabel::Kind::other: break;
    }
    return chrome().accent;
}

static View refChip(const RefLabel& label) {
    const QColor color = colorOf(label.kind);
    View remotes = ForEach(label.remotes, [&](const QString& remote) {
        return Group({Fill(faded(color, 0.35)).frame({1, len(10)}), Text(remote).color(remoteViolet).rigid()});
    });
    return HStack({.spacing = 4}, {Text(label.name).color(color).elide(Qt::ElideMiddle), remotes}).font(pt(10), Semibold).lines(1)
        .padding(5, 1).background(faded(color, 0.16), 4).mark(QList{label}).id(label.ref);
}

// The first `count` of them.
static View refChips(const QList<RefLabel>& labels, qsizetype count, double spacing) {
    // These become the mark of the "+N" chip, so a point on it gives all the hidden labels at
    // once.
    const QList<RefLabel> hidden = labels.sliced(count);
    View more = Text(QStringLiteral("+%1").arg(hidden.size()))
        .font(pt(10), Semibold).color(chrome().textTertiary).lines(1).rigid();
    return HStack({.spacing = spacing}, {
        ForEach(labels.first(count), refChip),
        hidden.isEmpty() ? nothing : std::move(more).mark(hidden),
    });
}

View RefLabels(const QList<RefLabel>& labels, double spacing) {
    // Seven labels give three chips and "+4", then two and "+5", then one and "+6". The fullest
    // comes first, as the first that fits is taken.
    Views variants;
    for (qsizetype count = qMin<qsizetype>(labels.size(), 3); count > 0; count--) {
        variants.push_back(refChips(labels, count, spacing));
    }
    return FirstThatFits(Qt::Horizontal, variants);
}

View LabelsAndSubject(View labels, View subject, double spacing) {
    if (!labels) return subject;
    const auto size = [=](Children& parts, Proposal offer) {
        const QSizeF first = parts.size(0), second = parts.size(1);
        const double width = offer.w == natural ? first.width() + spacing + second.width() : offer.w;
        return QSizeF(width, std::max(first.height(), second.height()));
    };
    const auto place = [=](Children& parts, QSizeF box) {
        const QSizeF wanted = parts.size(1);
        // The subject is sure of its wish or half the row, whichever is smaller. In a row of 300
        // with spacing 6, a subject that wants 400 leaves the chips 144, and one that wants 80
        // leaves them 214.
        const double room = std::max(0.0, box.width() - std::min(box.width() / 2, wanted.width()) - spacing);
        const auto middle = [&](QSizeF part) { return (box.height() - part.height()) / 2; };
        const QSizeF taken = parts.size(0, {room, box.height()});
        // Counted from what the chips took, not from their room, so the width they leave goes to
        // the subject.
        const double x = taken.width() + spacing;
        parts.place(0, {0, middle(taken)}, {room, box.height()});
        parts.place(1, {x, middle(wanted)}, {std::max(0.0, box.width() - x), box.height()});
    };
    return Layout(size, place, {labels, subject});
}

std::optional<QList<RefLabel>> refLabelsAt(QPointF place, const RefChipFrames& chips) {
    for (const auto& chip : chips) {
        if (chip.frame.adjusted(-2, -3, 2, 3).contains(place)) return chip.value;
    }
    return {};
}

}  // namespace qorv
