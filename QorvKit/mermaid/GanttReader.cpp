/*
 * Reads the lines of a Gantt chart into a Chart and works out when each task begins and ends.
 * Reader goes through the statements once, keeping starts, ends and free days as text, because
 * settings such as the date format may come after the lines they affect. Only then does it decode
 * the free days and hand the tasks to Schedule, which settles them in order of dependency and
 * writes the times back into the same list. Input that cannot be understood or scheduled ends the
 * reading through fail().
 */
#include "mermaid/Gantt.h"

#include <QHash>

#include <algorithm>
#include <cmath>

namespace qorv::Mermaid::Gantt {

namespace {

// Holds the start and end as written until Schedule can resolve them; the times in the task stay 0
// before that. The line number is for error messages.
struct TaskLine {
    Task task;
    std::optional<QString> start;                  // none: after the task before
    QString end;
    int line = 1;
};

// Works out when tasks begin and end. Each waits for those that it names; one that is known sets free those that wait for it.
class Schedule {
   public:
    // Keeps references to the reader's data and changes the task lines in place. The ids run
    // parallel to the lines: ids[i] names lines[i].
    Schedule(std::vector<TaskLine>& lines, const QStringList& ids, const QString& dateFormat, const FreeDays& freeDays,
             bool endsInclude)
        : lines(lines),
          dateFormat(dateFormat),
          freeDays(freeDays),
          endsInclude(endsInclude),
          waiting(lines.size(), 0),
          followers(lines.size()) {
        // Goes backwards so that an earlier task overwrites a later one of the same name.
        for (qsizetype i = ids.size() - 1; i >= 0; i--) index[ids[i]] = int(i);  // the first task of a name counts
    }

    void run() {
        std::vector<int> ready;
        // The index is already complete, so a task may name others that are written further down.
        for (int i = 0; i < int(lines.size()); i++) {
            plans.push_back(plan(i));
            for (const std::vector<int>* others : {&plans.back().after, &plans.back().until}) {
                for (int other : *others) followers[size_t(other)].push_back(i);
                // A name given twice is counted twice here and also stands twice among the
                // followers, so the count still comes down to zero.
                waiting[size_t(i)] += int(others->size());
            }
        }
        for (int i = 0; i < int(lines.size()); i++) {
            if (waiting[size_t(i)] == 0) ready.push_back(i);
        }
        // The list grows while it is walked, hence an index instead of iterators. A task enters it
        // when its last dependency is settled, so settle() finds the times it needs.
        for (size_t k = 0; k < ready.size(); k++) {
            settle(size_t(ready[k]));
            for (int follower : followers[size_t(ready[k])]) {
                if (--waiting[size_t(follower)] == 0) ready.push_back(follower);
            }
        }
        // A count above zero means a ring, or a task behind one: if a follows b and b follows a,
        // both keep a count of 1. A task that names itself is caught the same way.
        const auto stuck = std::find_if(waiting.begin(), waiting.end(), [](int count) { return count > 0; });
        if (stuck != waiting.end()) fail("this task waits on tasks that wait on it", lines[size_t(stuck - waiting.begin())].line);
    }

   private:
    // Dependencies are indices into the task lines. The start is used only when after is empty.
    struct Plan {
        std::vector<int> after, until;             // other tasks
        double start = 0;                          // when it does not follow others
    };

    Plan plan(int i) const {
        const auto& [task, start, end, line] = lines[size_t(i)];
        Plan plan;
        if (!start) {
            if (i == 0) fail("the first task needs a start", line);
            // A task without a start depends on the one written before it, which need not be in
            // the same section.
            plan.after = {i - 1};
        } else if (const auto names = dropPrefix(u"after ", *start)) {
            plan.after = named(*names, line);
        } else {
            const auto date = readDate(*start, dateFormat);
            // The chart's own format is tried first, the common ones only when it does not match.
            const auto known = date ? date : readCommonDate(*start);
            if (!known) fail("`" + *start + "` is not a date", line);
            plan.start = *known;
        }
        if (const auto names = dropPrefix(u"until ", end)) plan.until = named(*names, line);
        return plan;
    }

    // Unknown names are passed over as long as one is known: `after a x` without a task x waits
    // for a alone. It fails only when none is found.
    std::vector<int> named(QStringView names, int line) const {
        std::vector<int> result;
        for (QStringView name : words(names)) {
            const auto found = index.constFind(name.toString());
            if (found != index.cend()) result.push_back(*found);
        }
        if (result.empty()) fail("no task called `" + trim(names).toString() + "`", line);
        return result;
    }

    // May run only when all tasks named in the plan are settled, as it reads their times.
    void settle(size_t i) {
        const Plan& plan = plans[i];
        Task& task = lines[i].task;
        task.start = plan.start;
        for (int other : plan.after) task.start = other == plan.after[0] ? endOf(other) : std::max(task.start, endOf(other));
        task.end = task.start;
        if (!plan.until.empty()) {
            task.end = furthest;
            // The earliest start counts: until two tasks that begin on the 10th and the 12th means
            // until the 10th.
            for (int other : plan.until) task.end = std::min(task.end, lines[size_t(other)].task.start);
        } else if (const auto date = readDate(lines[i].end, dateFormat)) {
            // With inclusive ends, a task that ends on the 5th lasts until the 6th begins. Free
            // days do not lengthen a task with an end date.
            task.end = *date + (endsInclude ? day : 0);
        } else if (const auto duration = readDuration(lines[i].end)) {
            // Text that is neither a date nor a duration leaves the end at the start, so the task
            // has no length.
            task.end = later(task.start, *duration);
            if (std::abs(task.end) <= furthest) stretch(task, lines[i].line);
        }
        // Written as a negation so that NaN fails too. It comes after stretch(), which may have
        // moved the end further out.
        if (!(std::abs(task.end) <= furthest)) fail("this task ends too far away", lines[i].line);
        // A date or an until that lies before the start gives a task of no length, never a
        // negative one.
        task.end = std::max(task.end, task.start);
    }

    double endOf(int i) const { return lines[size_t(i)].task.end; }

    // A free day inside makes a task longer by a day. Only the first hundred years are looked at.
    void stretch(Task& task, int line) {
        constexpr int mostDays = 36'525, mostInAll = 5'000'000;
        if (freeDays.isEmpty()) return;
        // Looks one day past the start first, and the end moves while the loop runs. A one-day
        // task from Friday midnight with free weekends would end on Saturday: Saturday is free and
        // moves the end to Sunday, Sunday moves it to Monday, and Monday is worked, so it stays
        // there.
        double time = task.start + day;
        for (int i = 1; i <= mostDays && time <= task.end; i++, time += day, examined++) {
            if (freeDays.contains(dayOf(time))) task.end += day;
        }
        // The count runs on over all tasks, so that many long ones together are limited as well as
        // a single one.
        checkSize(examined, mostInAll, line);
    }

    std::vector<TaskLine>& lines;
    const QString& dateFormat;
    const FreeDays& freeDays;
    const bool endsInclude;
    QHash<QString, int> index;
    std::vector<Plan> plans;
    std::vector<int> waiting;                      // for how many others
    std::vector<std::vector<int>> followers;
    int examined = 0;
};

// Meant for one chart: read() moves the chart out, and the settings and lists gathered for it are
// not reset.
class Reader {
   public:
    Chart read(const NumberedLines& numbered) {
        for (const auto& [number, text] : numbered.mid(1)) {   // what follows the keyword on its line says nothing
            line = number;
            const QStringView statement = trim(text);
            if (!statement.isEmpty()) readStatement(statement);
        }
        // Must come before the schedule, which lengthens tasks by these days.
        findFreeDays();
        Schedule(lines, ids, dateFormat, chart.freeDays, endsInclude).run();
        for (TaskLine& one : lines) chart.tasks.push_back(std::move(one.task));
        return std::move(chart);
    }

   private:
    // Keywords are looked for first and are case-sensitive, so a line such as `title page : 3d`
    // sets the title and makes no task. What matches no keyword is taken for a task.
    void readStatement(QStringView text) {
        const auto [keyword, value] = splitWord(text);
        if (keyword == u"title") {
            chart.title = value.isEmpty() ? std::nullopt : std::optional(value.toString());
        } else if (keyword == u"dateFormat") {
            dateFormat = value.toString();
        } else if (keyword == u"axisFormat") {
            chart.axisFormat = value.toString();
        } else if (keyword == u"tickInterval") {
            chart.tick = readInterval(value);
            if (!chart.tick) fail("unknown tick interval `" + value.toString() + "`", line);
        } else if (keyword == u"excludes") {
            excludes += entries(value);
        } else if (keyword == u"includes") {
            includes += entries(value);
        } else if (keyword == u"inclusiveEndDates") {
            endsInclude = true;
        } else if (keyword == u"topAxis") {
            chart.hasTopAxis = true;
        } else if (keyword == u"displayMode") {
            chart.isCompact = value == u"compact";
        } else if (keyword == u"section") {
            // A name that comes again opens a new section; tasks go by number, not by name.
            chart.sections.append(value.toString());
        } else if (keyword == u"weekday") {
            // An unknown day leaves the earlier setting as it was.
            chart.weekStart = weekdayNamed(value).value_or(chart.weekStart);
        } else if (keyword == u"weekend") {
            weekendStart = weekdayNamed(value).value_or(weekendStart);
        } else if (keyword != u"todayMarker" && keyword != u"click") {
            readTask(text);
        }
    }

    static QStringList entries(QStringView value) {
        QStringList result;
        for (const QString& part : listed(value)) {
            for (QStringView word : words(part)) result.append(word.toString());
        }
        return result;
    }

    // name : [tags,] [id,] [start,] end
    void readTask(QStringView text) {
        const auto parts = splitFirst(text, u':');
        if (!parts) fail("unknown statement `" + text.toString() + "`", line);
        TaskLine one{.start = {}, .end = {}, .line = line};
        Task& task = one.task;
        task.name = trim(parts->first).toString();
        // Tasks before the first section line get a nameless section, so the number below is never
        // negative.
        if (chart.sections.isEmpty()) chart.sections.append(QString());
        task.section = int(chart.sections.size()) - 1;

        QStringList data;
        for (QStringView piece : parts->second.split(u',')) data.append(trim(piece).toString());
        const std::pair<QStringView, bool*> tags[] = {
            {u"done", &task.isDone}, {u"active", &task.isActive}, {u"crit", &task.isCritical}, {u"milestone", &task.isMilestone}};
        // Tags count only at the front and in any order; the first piece that is no tag ends them.
        while (!data.isEmpty()) {
            const auto tag =
                std::find_if(std::begin(tags), std::end(tags), [&](const auto& one) { return one.first == data[0]; });
            if (tag == std::end(tags)) break;
            *tag->second = true;
            data.removeFirst();
        }
        if (data.isEmpty() || data.size() > 3) fail("a task is `name : [tags,] [id,] [start,] end`", line);
        // One piece is the end, two are start and end, three are id, start and end. After the tag,
        // `crit, a, after b, 3d` leaves three. Tasks without an id become task1, task2 and so on,
        // counting only such tasks, and others can refer to them by that name.
        ids.append(data.size() == 3 ? data.takeFirst() : "task" + QString::number(++unnamed));
        if (data.size() == 2) one.start = data.takeFirst();
        one.end = data[0];
        lines.push_back(one);
        checkSize(qsizetype(lines.size()), mostNodes, line);
    }

    void findFreeDays() {
        FreeDays& free = chart.freeDays;
        for (const QString& entry : excludes) {
            if (asciiLowercased(entry) == u"weekends")
                free.weekdays[size_t(weekendStart)] = free.weekdays[size_t(weekendStart + 1) % 7] = true;
            else if (const auto weekday = weekdayNamed(entry)) free.weekdays[size_t(*weekday)] = true;
            else if (const auto date = readDate(entry, dateFormat)) free.excluded.insert(dayOf(*date));
        }
        // Only dates are understood here; entries that cannot be read are skipped, as among the
        // excludes.
        for (const QString& entry : includes) {
            if (const auto date = readDate(entry, dateFormat)) free.included.insert(dayOf(*date));
        }
    }

    Chart chart;
    QString dateFormat = "YYYY-MM-DD";
    QStringList excludes, includes;
    int weekendStart = 6;                          // a Saturday, or in some countries a Friday
    bool endsInclude = false;                      // an end date is the last day, not the one after it
    std::vector<TaskLine> lines;
    QStringList ids;                               // of the tasks
    int unnamed = 0;
    int line = 1;
};

}  // namespace

bool FreeDays::isEmpty() const {
    // Included days do not matter here, since they can only take free days away.
    return excluded.isEmpty() && std::none_of(weekdays.begin(), weekdays.end(), [](bool free) { return free; });
}

bool FreeDays::contains(qint64 day) const {
    // Inclusion wins: with free weekends, a Saturday listed under includes is worked on.
    return (weekdays[size_t(weekdayOf(day))] || excluded.contains(day)) && !included.contains(day);
}

Chart read(const NumberedLines& lines) { return Reader().read(lines); }

}  // namespace qorv::Mermaid::Gantt
