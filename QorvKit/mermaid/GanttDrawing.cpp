/*
 * Turns a chart whose tasks already have their times into boxes, lines and texts. Painter's
 * constructor settles the geometry in a fixed order: the span of time, the column for section
 * names, then bands, rows and task names, as each step needs numbers from the one before. Its
 * draw() then adds shapes at those places, backgrounds before the axis and the bars. Lengths are
 * multiples of the font size, and times are in milliseconds.
 */
#include "mermaid/Gantt.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace qorv::Mermaid::Gantt {

namespace {

// Taken by section number modulo nine, so the tenth section (number 9) gets 4 again, like the
// first.
constexpr int sectionColors[] = {4, 2, 1, 6, 5, 8, 9, 0, 11};  // of the series
constexpr double longestShaded = 400;              // days: free days of a longer chart would be hairlines
constexpr size_t mostOwnTicks = 400, mostTicks = 1000;

// The length serves only to rank the choices, with a month taken as 30 days; the ticks themselves
// come from the interval.
struct Choice {
    Interval interval;
    double length;                                 // about so many milliseconds
};
// Must stay sorted from short to long, as chosenTicks() walks forward to find wider spacing. The
// last entry must stay one year, because the fallback there counts yearly ticks.
constexpr Choice choices[] = {
    {{1, Unit::second}, 1e3}, {{5, Unit::second}, 5e3}, {{15, Unit::second}, 15e3}, {{30, Unit::second}, 30e3},
    {{1, Unit::minute}, 60e3}, {{5, Unit::minute}, 300e3}, {{15, Unit::minute}, 900e3}, {{30, Unit::minute}, 1800e3},
    {{1, Unit::hour}, 3600e3}, {{3, Unit::hour}, 10'800e3}, {{6, Unit::hour}, 21'600e3}, {{12, Unit::hour}, 43'200e3},
    {{1, Unit::day}, day}, {{2, Unit::day}, 2 * day}, {{1, Unit::week}, 7 * day}, {{1, Unit::month}, 30 * day},
    {{3, Unit::month}, 91 * day}, {{1, Unit::year}, 365 * day}};

// Good for one drawing, since draw() moves the result out. The chart and the fonts are held by
// reference and must outlive it.
class Painter {
   public:
    Painter(const Chart& chart, const Fonts& fonts) : chart(chart), fonts(fonts), unit(fonts.size) {
        const auto byStart = [](const Task& a, const Task& b) { return a.start < b.start; };
        const auto byEnd = [](const Task& a, const Task& b) { return a.end < b.end; };
        // Dereferencing the result needs at least one task; the free function draw() makes no
        // Painter for a chart without any.
        start = std::min_element(chart.tasks.begin(), chart.tasks.end(), byStart)->start;
        end = std::max_element(chart.tasks.begin(), chart.tasks.end(), byEnd)->end;
        // Without a span x() would divide by zero, for example when the only task has no length.
        if (end <= start) end = start + day;
        placeRows();
    }

    Drawing draw() {
        for (size_t i = 0; i < bands.size(); i += 2) {
            drawing.add(MermaidBox{{0, bands[i].top, width + names, bands[i].height}}, MermaidRole::stripe);
        }
        if (!chart.freeDays.isEmpty() && end - start <= longestShaded * day) shadeFreeDays();
        drawAxis();
        for (size_t i = 0; i < chart.tasks.size(); i++) drawTask(i);
        for (const Band& band : bands) {
            drawing.text(band.name, 0, band.top + (band.height - band.name.height) / 2, MermaidAlign::start, MermaidRole::text);
        }
        return std::move(drawing);
    }

   private:
    // With unit 10 the width is 400; if names is 60, the middle of the chart lies at 0.5 * 400 +
    // 60 = 260. The result holds only once names is final.
    double x(double time) const { return (time - start) / (end - start) * width + names; }

    // ---- places

    struct Band {                                  // of a section
        Block name;
        double top = 0, height = 0;
    };

    // Goes over the sections twice, because the name column must have its final width before x()
    // can place any bar. The map is ordered by section number and leaves out sections without
    // tasks, so bands and map entries run in step.
    void placeRows() {
        std::map<int, std::vector<size_t>> sections;           // those that have tasks
        for (size_t i = 0; i < chart.tasks.size(); i++) sections[chart.tasks[i].section].push_back(i);
        for (const auto& [section, tasks] : sections) {
            bands.push_back({fonts.block(parseLabel(chart.sections[section]), 0.9 * unit, 10 * unit)});
            names = std::max(names, bands.back().name.width);
        }
        // When no section name has any width, there is no column and no gap either.
        if (names > 0) names += 1.2 * unit;
        rows.resize(chart.tasks.size());
        taskNames.resize(chart.tasks.size());
        bottom = top;
        auto band = bands.begin();
        for (const auto& [section, tasks] : sections) {
            band->top = bottom;
            // The inner placeRows() reads bottom as the top of this band, so bottom may move on
            // only after the call.
            band->height = std::max(double(placeRows(tasks)) * rowHeight, band->name.height);
            bottom += band->height;
            ++band;
        }
    }

    // In a compact chart tasks share a row as long as neither their bars nor their names overlap. Answers the number of rows.
    size_t placeRows(const std::vector<size_t>& tasks) {
        std::vector<double> ends;                  // of what stands in each row
        for (size_t i : tasks) {
            const Name& name = taskNames[i] = nameOf(chart.tasks[i]);
            const auto [barLeft, barRight] = barOf(chart.tasks[i]);
            const double left = std::min(barLeft, name.left), right = std::max(barRight, name.left + name.text.width);
            // Takes the first row whose content ends before this task begins, with half a unit of
            // length as tolerance for rounding. Only the right end of a row is known, so a task
            // written later but starting earlier does not go into a gap further left; it opens a
            // new row.
            auto row = chart.isCompact ? std::find_if(ends.begin(), ends.end(), [&](double end) { return end <= left + 0.5; })
                                       : ends.end();
            if (row == ends.end()) row = ends.insert(row, right);
            *row = right;
            rows[i] = bottom + double(row - ends.begin()) * rowHeight;
        }
        return ends.size();
    }

    // A milestone is a diamond of fixed size around the middle of its time, however long it lasts.
    std::pair<double, double> barOf(const Task& task) const {
        const double left = x(task.start), right = x(task.end), center = (left + right) / 2;
        return task.isMilestone ? std::pair(center - diamond, center + diamond) : std::pair(left, right);
    }

    struct Name {                                  // of a task
        Block text;
        double left = 0;
    };

    // In its bar, else beside it.
    Name nameOf(const Task& task) const {
        const Block text = fonts.block(parseLabel(task.name), 0.9 * unit);
        const auto [left, right] = barOf(task);
        const double gap = 0.4 * unit;
        // With unit 10 the gap is 4 on each side: a bar 100 wide holds a name of 92, but not one
        // of 93.
        const bool fitsInside = !task.isMilestone && right - left >= text.width + 2 * gap;
        // A name may run up to 8 units past the right edge of the time area.
        const bool fitsRight = right + gap + text.width <= width + names + 8 * unit;
        const bool fitsLeft = gap + text.width <= left - names;
        if (fitsInside) return {text, (left + right - text.width) / 2};
        // The left side is used only when the right has no room and the left has. Milestones keep
        // their names on the right regardless.
        return {text, task.isMilestone || fitsRight || !fitsLeft ? right + gap : left - gap - text.width};
    }

    // ---- days and dates

    void shadeFreeDays() {
        for (qint64 number = dayOf(start); double(number) * day < end; number++) {
            if (!chart.freeDays.contains(number)) continue;
            // The first and the last day are cut to the chart's span, so that no shade spills into
            // the name column.
            const double left = x(std::max(double(number) * day, start)), right = x(std::min(double(number + 1) * day, end));
            drawing.add(MermaidBox{{left, top, right - left, bottom - top}}, MermaidRole::stripe);
        }
    }

    Interval ofItsWeeks(Interval interval) const {
        interval.weekStart = chart.weekStart;
        return interval;
    }

    // The chart's own interval unless it gives a thicket, else the first about a tenth of the chart long whose dates fit.
    std::vector<double> chosenTicks() const {
        if (chart.tick) {
            // Asks for one tick more than allowed, so that 401 results tell an overfull axis from
            // one with exactly 400.
            std::vector<double> own = ticks(ofItsWeeks(*chart.tick), start, end, mostOwnTicks + 1);
            if (own.size() <= mostOwnTicks) return own;
        }
        const double label = fonts.width(formatDate(end, chart.axisFormat), 0.8 * unit) + unit, target = (end - start) / 10;
        // Logarithms compare ratios rather than differences. A chart of 100 days has a target of
        // 10: a week is off by a factor of 1.4 and a month by 3, so the week is nearest.
        const auto nearest = std::min_element(std::begin(choices), std::end(choices), [&](const Choice& a, const Choice& b) {
            return std::abs(std::log(a.length / target)) < std::abs(std::log(b.length / target));
        });
        std::vector<double> result;
        for (auto choice = nearest; choice != std::end(choices); ++choice) {
            result = ticks(ofItsWeeks(choice->interval), start, end, mostTicks);
            // Dates are centered on their ticks, so n of them need only n - 1 spacings, hence the
            // extra label. With width 400 and label 50, up to 9 dates fit.
            if (double(result.size()) * label <= width + label) return result;
        }
        // Here result holds the yearly ticks, which were still too many. 100 of them at 50 each on
        // a width of 400 give 12.5, so a tick every 13 years.
        const double years = std::ceil(double(result.size()) * label / width);
        return ticks({std::max(qint64(years), qint64(1)), Unit::year}, start, end, mostTicks);
    }

    // An interval of the chart's own may be too narrow for its dates: those without room are left out.
    void drawAxis() {
        double free = -1e300;                      // where the next date may begin
        for (double tick : chosenTicks()) {
            const Block label = fonts.block(plainLabel(formatDate(tick, chart.axisFormat)), 0.8 * unit);
            // The grid line comes before the test for room, so a tick whose date is left out still
            // shows.
            drawing.stroke({{x(tick), top}, {x(tick), bottom}}, {MermaidRole::grid, 1});
            if (x(tick) - label.width / 2 < free) continue;
            free = x(tick) + label.width / 2 + 0.5 * unit;
            drawing.text(label, x(tick), bottom + 0.3 * unit, MermaidAlign::middle, MermaidRole::secondaryText);
            if (!chart.hasTopAxis) continue;
            drawing.text(label, x(tick), top - 0.3 * unit - label.height, MermaidAlign::middle, MermaidRole::secondaryText);
        }
    }

    // ---- tasks

    static MermaidPaint fillOf(const Task& task) {
        // Done wins over active, and active over critical; drawTask() gives a critical task that
        // loses its color here a critical outline instead.
        if (task.isDone) return MermaidRole::done;
        if (task.isActive) return MermaidRole::active;
        if (task.isCritical) return MermaidRole::critical;
        return {MermaidRole::series, sectionColors[size_t(task.section) % std::size(sectionColors)]};
    }

    void drawTask(size_t i) {
        const Task& task = chart.tasks[i];
        const auto [left, right] = barOf(task);
        const double middle = rows[i] + rowHeight / 2;
        const Line outline{MermaidRole::critical, task.isCritical && (task.isDone || task.isActive) ? 2.0 : 0.0};
        if (task.isMilestone) {
            const QPointF center((left + right) / 2, middle), aside(diamond, 0), below(0, diamond);
            drawing.add(MermaidPolygon{{center - below, center + aside, center + below, center - aside}}, fillOf(task), outline);
        } else {
            // A task without length still gets a bar one unit of length wide, so that it can be
            // seen.
            const QRectF bar(left, middle - barHeight / 2, std::max(1.0, right - left), barHeight);
            drawing.add(MermaidBox{bar, 3}, fillOf(task), outline);
        }
        const auto& [text, at] = taskNames[i];
        drawing.text(text, at, middle - text.height / 2, MermaidAlign::start, MermaidRole::text);
    }

    const Chart& chart;
    const Fonts& fonts;
    // Members are initialized in the order of declaration: chart and unit must stay above the
    // lengths computed from them, and barHeight before diamond.
    const double unit;
    const double width = 40 * unit;                // of the time, without the names of the sections
    const double rowHeight = 1.9 * unit, barHeight = 1.35 * unit, diamond = 0.55 * barHeight;
    const double top = chart.hasTopAxis ? 1.6 * unit : 0;
    double start = 0, end = 0;                     // of the whole chart
    double names = 0, bottom = 0;                  // the names' column; the bands' end
    std::vector<Band> bands;
    std::vector<double> rows;                      // of the tasks: their tops
    std::vector<Name> taskNames;
    Drawing drawing;
};

}  // namespace

Drawing draw(const Chart& chart, const Fonts& fonts) {
    // A chart without tasks gives an empty drawing that still carries its title.
    Drawing drawing = chart.tasks.empty() ? Drawing() : Painter(chart, fonts).draw();
    drawing.ownTitle = chart.title;
    return drawing;
}

}  // namespace qorv::Mermaid::Gantt
