// Identity, memory and turns: what lasts from build to build, and when views are built.

#include "support.h"

#include "platform/tasks/tasks.h"

#include <QMouseEvent>

namespace qorv::view {
namespace {

using Elements = ViewTest;

// The count is a State, kept with the element on screen, while name is an argument that comes anew
// with each build. Its text, such as "a 1", shows both, so the tests can tell kept memory from
// fresh.
struct Counter : Component {
    QString name;
    State<int> count = 0;

    View body() { return Text(name + ' ' + QString::number(count)).onClick([this] { count = count + 1; }); }
};

TEST_F(Elements, KeepTheirMemoryWhileTheirArgumentsChange) {
    Observed<QString> name = QString("a");
    struct Window : Component {
        Observed<QString>* name;
        View body() { return Counter{.name = *name}; }
    };
    Probe probe(Window{.name = &name}, {100, 30});
    probe.find("a 0").click();
    EXPECT_TRUE(probe.has("a 1"));
    // Window reads the name in its body, so setting it builds another Counter. The count of 1 must
    // carry over, as the new one stands in the same place.
    name.set("b");
    probe.settle();
    EXPECT_TRUE(probe.has("b 1"));
}

TEST_F(Elements, AreFoundByPlaceOrById) {
    Observed<int> step = 0;
    struct Window : Component {
        Observed<int>* step;
        View body() {
            auto row = [](const char* name) { return Counter{.name = name}; };
            // Rows without an id are known by their place, those in ForEach by their id. The
            // pointer from qPrintable lasts just to the end of its expression, which is enough,
            // because row() copies the text into a QString.
            return VStack({
                *step == 1 ? Text("new") : nothing,        // keeps its place, so it disturbs nobody
                row("plain"),
                ForEach(*step == 0 ? QStringList{"x", "y", "z"} : QStringList{"z", "x", "x"},
                        [&](auto& name) { return View(row(qPrintable(name))).id(name); }),
                *step == 2 ? Text("another type") : View(row("last")),
            });
        }
    };
    Probe probe(Window{.step = &step}, {200, 300});
    // Leaves plain, x, y and last at 1, and z at 2 after its second click.
    for (auto name : {"plain 0", "x 0", "y 0", "last 0"}) probe.find(name).click();
    probe.find("z 0").click(), probe.find("z 1").click();

    // The ids are now z, x, x. z and the first x bring their counts along, the second x finds its
    // memory taken and starts at 0, and y is dropped.
    step.set(1);
    probe.settle();
    EXPECT_EQ(probe.texts(), QStringList({"new", "plain 1", "z 2", "x 1", "x 0", "last 1"}));
    step.set(2);
    probe.settle();
    // Back to the first list: x and z have lasted throughout, while y begins at 0 because it was
    // away. So does last, whose place was held by a view of another type in step 2.
    step.set(0);
    probe.settle();
    EXPECT_EQ(probe.texts(), QStringList({"plain 1", "x 1", "y 0", "z 2", "last 0"}));
}

TEST_F(Elements, AreBuiltOnceATurnAndOnlyWhereSomethingWasRead) {
    struct Model {
        Observed<int> outer = 0, inner = 0;
        int outerBuilds = 0, innerBuilds = 0;
    } model;
    struct Inner : Component {
        Model* model;
        View body() {
            model->innerBuilds++;
            return Text(QString::number(model->inner));
        }
    };
    struct Outer : Component {
        Model* model;
        View body() {
            model->outerBuilds++;
            return VStack({Text(QString::number(model->outer)), Inner{.model = model}});
        }
    };
    // The first build counts one for each of the two. Every later number in this test is one more
    // for each turn in which the component was built.
    Probe probe(Outer{.model = &model}, {100, 100});
    model.inner.set(1);
    // Two changes before a single settle make one build, and since the outer body doesn't read
    // this value, its count stays at 1.
    model.inner.set(2);
    probe.settle();
    EXPECT_EQ(model.outerBuilds, 1);
    EXPECT_EQ(model.innerBuilds, 2);
    model.inner.set(3);
    model.outer.set(3);
    probe.settle();
    EXPECT_EQ(model.outerBuilds, 2);
    EXPECT_EQ(model.innerBuilds, 3);                // by its parent, not once more by itself
    EXPECT_EQ(probe.texts(), QStringList({"3", "3"}));
}

TEST_F(Elements, FindWhatIsProvidedAroundThem) {
    struct Store { QString name; } first{"first"}, second{"second"};
    struct Reader : Component {
        Provided<Store> store = {};
        View body() { return Text(store->name); }
    };
    struct Window : Component {
        Observed<Store*>* store;
        // One reader stands directly below and one is made by a SizeReader, whose content is built
        // from a size. Both have to find the store provided around them.
        View body() {
            return VStack({View(Reader{}), SizeReader([](QSizeF) -> View { return Reader{}; })}).provide(store->get());
        }
    };
    Observed<Store*> store = &first;
    Probe probe(Window{.store = &store}, {100, 100});
    EXPECT_EQ(probe.texts(), QStringList({"first", "first"}));
    // Neither reader reads anything observed, so it is the change of what is provided that must
    // build them again.
    store.set(&second);
    probe.settle();
    EXPECT_EQ(probe.texts(), QStringList({"second", "second"}));
}

TEST_F(Elements, MayGoWhileTheirHandlerRuns) {
    Observed<bool> open = true;
    int after = 0;
    struct Dialog : Component {
        QString text;
        std::function<void()> close;
        int* after;
        View body() {
            return Text(text).onClick([this] {
                close();
                *after = int(text.size());         // still there
            });
        }
    };
    // Declared before the closure that uses it and filled later, because close() needs the probe
    // and the probe's view needs close().
    std::unique_ptr<Probe> probe;
    struct Window : Component {
        Observed<bool>* open;
        std::function<void()> close;
        int* after;
        View body() { return *open ? View(Dialog{.text = "Close", .close = close, .after = after}) : Text("closed"); }
    };
    // Settles inside the click handler, so the dialog is taken out of the tree before the handler
    // goes on. Its next line still reads a member of the component, which must live until the
    // handler returns; the 5 is the length of "Close".
    auto close = [&] {
        open.set(false);
        probe->host().settle();                    // as a nested event loop does
    };
    probe = std::make_unique<Probe>(Window{.open = &open, .close = close, .after = &after}, QSizeF(100, 30));
    probe->find("Close").click();
    EXPECT_EQ(after, 5);
    EXPECT_TRUE(probe->has("closed"));
}

TEST_F(Elements, TellWhatChangedInOrder) {
    QStringList told;
    Observed<int> value = 1;
    struct Window : Component {
        Observed<int>* value;
        QStringList* told;
        State<double> width = 0;
        // The id is a whole-number division: 1 and 5 both give 0 and keep the view, 25 gives 2 and
        // replaces it. The gap's frame is written into width, which in turn sizes the bar beside
        // it, so one turn has to build more than once.
        View body() {
            return HStack({
                Text("x").onChange(*value, [this](int old) { *told << QString("change from %1").arg(old); })
                    .onFrame([this](QRectF) { *told << "frame"; })
                    .onAppear([this] { *told << "appear"; }).onDisappear([this] { *told << "disappear"; })
                    .id(value->get() / 10),
                Gap(*value, 10).onFrame([this](QRectF frame) { width = frame.width(); }),
                Fill(Qt::red).frame({width, 10}).label("measured"),
            }).expand(Align::Left);
        }
    };
    Probe probe(Window{.value = &value, .told = &told}, {200, 40});
    // On the first build no change is told, for there is no old value, and appearing comes before
    // the first frame.
    EXPECT_EQ(told, QStringList({"appear", "frame"}));
    EXPECT_EQ(probe.find("measured").frame().width(), 1);          // fed back in the same turn

    told.clear();
    // The same view with the same frame, so nothing but the change is told, with the old value 1.
    value.set(5);
    probe.settle();
    EXPECT_EQ(told, QStringList({"change from 1"}));
    told.clear();
    // The old view leaves before the new one appears. The new one has seen no other value, so no
    // change is told.
    value.set(25);
    probe.settle();
    EXPECT_EQ(told, QStringList({"disappear", "appear", "frame"}));        // another id is another view
}

TEST_F(Elements, ThatAreNotShownAreReadyButOutOfReach) {
    QStringList told;
    Observed<bool> second = false;
    struct Pages : Component {
        Observed<bool>* second;
        QStringList* told;
        // Both pages are built in one place, one above the other, and differ only in being hidden.
        // Each handler notes the page's name, so told shows which of them was reached.
        View page(const char* name, bool shown) {
            return Fill(Qt::gray).onFrame([this, name](QRectF f) { *told << QString("%1 %2").arg(name).arg(f.width()); })
                .onAppear([this, name] { *told << name; }).onClick([this, name] { *told << QString("click ") + name; })
                .label(name).hidden(!shown);
        }
        View body() {
            return VStack({.spacing = 0}, {
                ZStack({page("one", !*second), page("two", *second)}),
                FirstThatFits(Qt::Horizontal, {Gap(500, 10).onAppear([this] { *told << "too wide"; }), Gap(50, 10)}),
            });
        }
    };
    Probe probe(Pages{.second = &second, .told = &told}, {100, 100});
    // The hidden page tells neither its appearance nor its frame. The gap of 500 doesn't fit into
    // 100 and isn't chosen, so "too wide" must not turn up either.
    EXPECT_EQ(told, QStringList({"one", "one 100"}));
    EXPECT_FALSE(probe.has("two"));
    told.clear();
    // Both clicks go to the same point, and each must reach the page shown at that moment,
    // whichever lies on top.
    probe.click({50, 50});
    second.set(true);
    probe.settle();
    probe.click({50, 50});
    EXPECT_EQ(told, QStringList({"click one", "two", "two 100", "click two"}));
}

TEST_F(Elements, RunTheirTaskWhileTheyAreShown) {
    // Lives in the task's coroutine and is destroyed with it, so its destructor reports the end
    // also when the task is cut short in its sleep.
    struct Ended {                                 // says so when its task is over
        QStringList* told;
        QString name;
        ~Ended() { *told << "end " + name; }
    };
    struct Window : Component {
        Observed<QString>* key;
        QStringList* told;
        View body() {
            if (key->get().isEmpty()) return Text("none");
            // The key decides how long a task lasts: another key ends the running one and starts
            // the next, and a view without a task just ends it.
            return Text(*key).task(key->get(), [this, name = key->get()]() -> Task<> {
                *told << "begin " + name;
                // Holds copies of the pointer and the name, so telling the end takes nothing from
                // the lambda.
                Ended ended{told, name};
                // Far longer than the test runs, so the ends that are told can only come from
                // cancelling.
                co_await sleepFor(std::chrono::hours(1));
            });
        }
    };
    Observed<QString> key = QString("a");
    QStringList told;
    Probe probe(Window{.key = &key, .told = &told}, {100, 100});
    for (auto next : {"b", ""}) {
        // Lets the task begin before its key is changed. So a begins and ends, then b.
        QCoreApplication::processEvents();
        key.set(next);
        probe.settle();
    }
    // No events are handled between these two changes, so the task is dropped before its first
    // line and tells neither a beginning nor an end. Four entries remain.
    for (auto next : {"gone before it began", ""}) {
        key.set(next);
        probe.settle();
    }
    test::waitFor([&] { return told.size() == 4; });
    EXPECT_EQ(told, QStringList({"begin a", "end a", "begin b", "end b"}));
}

TEST_F(Elements, MayEndTheirWindow) {
    struct Window : Component {
        std::function<void()> close;
        Observed<int>* step;
        View body() {
            return Text(QString::number(*step)).onClick([this] { close(); }).onChange(step->get(), [this] {
                close();
                // Writes to the component after close() has destroyed the host, which works only
                // if the component outlives its handler.
                step = nullptr;                    // still there
            });
        }
    };
    Observed<int> step = 0;
    for (bool byClick : {true, false}) {
        // Made empty first, because the view's close() refers to this pointer and resets it.
        auto host = std::make_unique<Host>(View());
        host->setView(Window{.close = [&] { host.reset(); }, .step = &step});
        host->resize(100, 30);
        // Qt holds back resize events while a widget is hidden, and this host isn't shown, so the
        // tree is told its size directly.
        host->tree().resize(host->size());
        host->settle();
        if (byClick) {
            host->pointer().press({50, 15}, nullptr, 1);
            QMouseEvent release(QEvent::MouseButtonRelease, QPointF(50, 15), QPointF(50, 15), Qt::LeftButton, {}, {});
            // A real event, so that the host is destroyed within its own event(). The call goes
            // through QObject, where event() is public; QWidget makes it protected.
            static_cast<QObject*>(host.get())->event(&release);
        } else {
            // The second way: the window ends from within settle(), called by onChange, with no
            // pointer involved.
            step.set(1);
            host->settle();
        }
        EXPECT_FALSE(host);
    }
}

TEST_F(Elements, ThatNeverComeToRestDoNotHoldUpTheProgram) {
    struct Restless : Component {
        State<double> width = 0;
        // Each frame asks for a width one greater than itself: 1 leads to 2, 2 to 3 and so on.
        // Every build thus calls for another, and settling has to give up at some point.
        View body() { return Gap(width + 1, 10).onFrame([this](QRectF frame) { width = frame.width(); }); }
    };
    Probe probe(Restless{}, {200, 40});
    // Reaching this line already shows that building the probe came back. The tree must also count
    // as settled, or whoever waits for that would wait on.
    EXPECT_TRUE(probe.host().tree().isSettled());
}

}  // namespace
}  // namespace qorv::view
