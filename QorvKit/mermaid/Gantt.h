// Gantt charts: tasks over time, in sections.

#pragma once

#include "mermaid/DiagramText.h"
#include "mermaid/Drawing.h"
#include "mermaid/GanttTime.h"

#include <QSet>

#include <array>

namespace qorv::Mermaid::Gantt {

struct Task {
    QString name;
    int section = 0;
    double start = 0, end = 0;
    bool isDone = false, isActive = false, isCritical = false, isMilestone = false;
};

struct FreeDays {                                  // on which nobody works
    std::array<bool, 7> weekdays = {};
    QSet<qint64> excluded, included;               // single days; those included are worked on, whatever else is said

    bool isEmpty() const;
    bool contains(qint64 day) const;
};

struct Chart {
    std::optional<QString> title;
    QString axisFormat = "%Y-%m-%d";
    std::optional<Interval> tick;
    int weekStart = 0;                             // 0 is Sunday
    FreeDays freeDays;
    bool hasTopAxis = false, isCompact = false;
    QStringList sections;
    std::vector<Task> tasks;
};

Chart read(const NumberedLines&);                  // throws MermaidError
Drawing draw(const Chart&, const Fonts&);

}  // namespace qorv::Mermaid::Gantt
