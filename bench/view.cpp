// Building, laying out and painting views, beside a bare Qt widget in the same run.

#include "platform/testing/fakes.h"
#include "support/application.h"
#include "view/probe.h"

#include <QLabel>

#include <benchmark/benchmark.h>

namespace qorv::view {
namespace {

// Puts components into a `Probe` and times one cause of work at a time: a new background, another
// selection, another width, plain painting and the wheel. The components read shared values from a
// `Model`; a benchmark sets one of them and calls `settle`, after which the views are up to date.
// They hold bare pointers to these values, so the model is declared before the probe and outlives
// it. `paintOn` serves both the components and the plain labels, which makes their numbers
// comparable.
constexpr QSizeF windowSize(1360, 840);

QString nameOf(int i) { return QString("SettingsPage%1.swift").arg(i); }

// A changed file as the changes list shows it, some 27 nodes.
struct ChangeRow : Component {
    int index;
    // Not owned. All rows share it, and a click on any of them writes it.
    Observed<int>* selected;
    State<bool> hovering = false;

    View body() {
        // A new selection changes the look of two rows at most, the one that had it and the one
        // that gets it.
        bool isSelected = *selected == index;
        // The index makes neighbours differ: each seventh row has a dot, and row 95 shows +5 and
        // -4.
        return HStack({.spacing = 6}, {
            Gap(12),
            Symbol("checkmark.circle.fill", 12).color(QColor(0, 122, 255)).onClick([] {}),
            Symbol("doc.text", 12),
            Text(nameOf(index)).font(12.5).elide(Qt::ElideMiddle).priority(1),
            index % 7 ? nothing : Fill(QColor(0, 122, 255), Shape::Ellipse).frame({5, 5}),
            Text("Sources/Interface/Settings").font(11).color(QColor(0, 0, 0, 120)).elide(Qt::ElideLeft),
            Spacer(4),
            HStack({.spacing = 4}, {
                Text("+" + QString::number(index % 90)).color(QColor(0, 140, 60)),
                Text("-" + QString::number(index % 13)).color(QColor(200, 40, 40)),
            }).font(10.5, Medium).rigid(),
            Text("M").font(10.5, Bold, Design::Rounded).frame({.width = 14}),
        })
        .padding(6, 0).frame({.height = 24}).expandWidth(Align::Left)
        .background(isSelected ? QColor(0, 122, 255, 60) : hovering ? QColor(0, 0, 0, 15) : QColor(0, 0, 0, 0), 6)
        .padding(6, 0).onHover(hovering).onClick([this] { selected->set(index); });
    }
};

// Four columns of 34 rows, 136 in all. Their numbers start at 0, 100, 200 and 300, so none is
// shown twice, and a selection of 34 to 99 marks no row.
struct Window : Component {
    Observed<int>* selected;
    Observed<QColor>* ground;

    View column(int from, int count) const {
        std::vector<int> rows(count);
        std::iota(rows.begin(), rows.end(), from);
        return VStack({.spacing = 0}, {
            ForEach(rows, [this](int i) { return ChangeRow{.index = i, .selected = selected}; }),
            Spacer(),
        });
    }
    // The ground is read here and in no row, so `rebuildWindow` can change the window without
    // changing what a row shows.
    View body() {
        return HStack({.spacing = 1}, {column(0, 34), column(100, 34), column(200, 34), column(300, 34)})
            .background(ground->get());
    }
};

// Members are made before the body of the constructor runs, so the fakes are in place when the
// application is asked for. Being first, they are also the last to go.
struct Model {
    Model() { test::application(); }
    FakesScope fakes;
    Observed<int> selected = -1;
    Observed<QColor> ground = QColor(Qt::white);
};

// An element counts itself, so a leaf gives 1, and an empty child adds nothing.
int nodesIn(const Element& e) {
    int count = 1;
    for (auto& child : e.children) count += child ? nodesIn(*child) : 0;
    return count;
}

void rebuildWindow(benchmark::State& state) {
    Model model;
    Probe probe(Window{.selected = &model.selected, .ground = &model.ground}, windowSize);
    for (int i = 0; auto _ : state) {
        // Blue is 254 and 253 in turn, so each value differs from the last one, the first also
        // from the white at the start.
        model.ground.set(QColor(255, 255, 254 - i++ % 2));
        probe.settle();
    }
    state.counters["nodes"] = nodesIn(*probe.host().tree().root);
}
BENCHMARK(rebuildWindow)->Unit(benchmark::kMillisecond);

void selectRow(benchmark::State& state) {
    Model model;
    Probe probe(Window{.selected = &model.selected, .ground = &model.ground}, windowSize);
    for (int i = 0; auto _ : state) {
        // Stays between 0 and 29, thus within the first column. From -1 at the start, the first
        // step selects row 0.
        model.selected.set(i++ % 30);
        probe.settle();
    }
}
BENCHMARK(selectRow)->Unit(benchmark::kMillisecond);

// A divider is dragged: every text is shortened anew and painted.
void dragDivider(benchmark::State& state) {
    Model model;
    // Takes its width from the selection, so one value moves the divider.
    struct Panel : Component {
        Model* model;
        View body() {
            return Window{.selected = &model->selected, .ground = &model->ground}.frame({.width = 1000.0 + *model->selected});
        }
    };
    Probe probe(Panel{.model = &model}, windowSize);
    QImage image(windowSize.toSize(), QImage::Format_RGB32);
    for (int i = 0; auto _ : state) {
        // The width grows by 3 from 1000 to 1297 and then starts over. The same number also
        // selects a row wherever one has it.
        model.selected.set(i++ * 3 % 300);
        probe.settle();
        probe.host().render(&image, {}, {}, QWidget::DrawChildren);
    }
}
BENCHMARK(dragDivider)->Unit(benchmark::kMillisecond);

void paintOn(benchmark::State& state, QWidget& widget) {
    QImage image((windowSize * state.range(0)).toSize(), QImage::Format_RGB32);
    image.setDevicePixelRatio(state.range(0));
    // Once before the loop, so that what is made at the first painting does not count.
    widget.render(&image);
    for (auto _ : state) widget.render(&image, {}, {}, QWidget::DrawChildren);
}

void paintWindow(benchmark::State& state) {
    Model model;
    Probe probe(Window{.selected = &model.selected, .ground = &model.ground}, windowSize);
    paintOn(state, probe.host());
}
BENCHMARK(paintWindow)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);

// The yardstick: the same rows with nothing but a text each.
void paintLabels(benchmark::State& state) {
    Model model;
    QWidget window;
    window.resize(windowSize.toSize());
    for (int i = 0; i < 4 * 34; i++) {
        auto* label = new QLabel(nameOf(i), &window);
        // Label 40 is in the second column and seventh row, at 340, 144. The window owns the
        // labels.
        label->setGeometry(i / 34 * 340, i % 34 * 24, 340, 24);
    }
    paintOn(state, window);
}
BENCHMARK(paintLabels)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);

void wheelToPicture(benchmark::State& state) {
    Model model;
    // Rows are made through a callback by number, and their fixed height tells the place of each
    // without building the others.
    struct Rows : Component {
        Observed<int>* selected;
        View body() {
            return List({
                .count = 10'000,
                .height = 24,
                .row = [this](int i) { return View(ChangeRow{.index = i, .selected = selected}); },
            }).background(Qt::white);
        }
    };
    Probe probe(Rows{.selected = &model.selected}, windowSize);
    QImage image((windowSize * state.range(0)).toSize(), QImage::Format_RGB32);
    image.setDevicePixelRatio(state.range(0));
    int rows = int(state.range(1));
    for (int way = -1, i = 0; auto _ : state) {
        // Turns around about every 9,000 rows, which is less than the list has. In steps of 33
        // that first happens at iteration 273, where 9,009 leaves 9.
        if (++i * rows % 9'000 < rows) way = -way;
        // Rows become turns of the wheel: 2 rows of 24 give 0.8 and 33 give 13.2.
        probe.wheel({600, 400}, way * -rows * 24 / 60.0);
        probe.host().render(&image, {}, {}, QWidget::DrawChildren);
    }
}
// Two rows leave nearly all of the picture in place. 33 replace nearly all of it, since 35 fit
// into a height of 840.
BENCHMARK(wheelToPicture)->ArgNames({"ratio", "rows"})->Args({1, 2})->Args({2, 2})->Args({1, 33})->Args({2, 33})
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace qorv::view

BENCHMARK_MAIN();
