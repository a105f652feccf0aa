// Where one can go from a shown Markdown text: to its headings, and to where its links lead.

#pragma once

#include <QList>
#include <QString>

#include <optional>

namespace qorv {

class ViewerModel;

struct OutlineEntry {
    int line = 0;                                  // counts from 0
    int level = 1;
    QString title, anchor;
    bool operator==(const OutlineEntry&) const = default;
};

struct Outline {
    QList<OutlineEntry> headings;
    std::optional<int> current;                    // the one that the caret or the view is in
};

Outline outlineOf(const ViewerModel& viewer);
void goToHeading(ViewerModel& viewer, const OutlineEntry& heading);
void openMarkdownLink(ViewerModel& viewer, const QString& address);

}  // namespace qorv
