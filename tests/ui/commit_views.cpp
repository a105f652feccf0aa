/*
 * Tests the views that show commits: labels and subjects, the graph, the message editor, author
 * pictures, the hover card and the line of branches. Most are built alone in a probe from made-up
 * values, without a repository, and judged by their texts, frames or callbacks. What would reach
 * outside, such as fetching a picture, goes through the fakes. Two tests depend on the order of
 * their steps: the pictures share a cache on disk from one request to the next, and the hover card
 * is a single shared object that hears from several rows.
 */
#include "support.h"

#include "platform/drawing/images.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/hash.h"
#include "support/effort.h"
#include "ui/changes/CommitMessageEditor.h"
#include "ui/log/AuthorPictures.h"
#include "ui/log/CommitBranchesLine.h"
#include "ui/log/CommitHoverCard.h"
#include "ui/log/CommitMessageView.h"
#include "ui/log/CommitSubject.h"
#include "ui/log/GraphLanes.h"
#include "ui/log/RefLabels.h"

#include <QClipboard>
#include <QMimeData>
#include <QPlainTextEdit>

namespace qorv {
namespace {

using namespace view;
using test::waitFor;

struct CommitViews : UiTest {};

QList<RefLabel> labels(int count) {
    QList<RefLabel> all;
    for (int i = 0; i < count; i++)
        all << RefLabel{.ref = QString("refs/heads/branch%1").arg(i), .name = QString("branch%1").arg(i)};
    return all;
}

TEST_F(CommitViews, LabelsGiveWayToACountAndToTheSubject) {
    const QString subject = QString("A long subject").repeated(20);
    // The count stands for the labels that found no room: five at 300 show two and +3. A single
    // label stays even at 40, where a count would save nothing.
    const struct {
        int labels;
        QString subject;
        double width;
        QStringList expected;
    } cases[] = {
        {5, "Short", 400, {"branch0", "branch1", "branch2", "+2"}}, {5, subject, 300, {"branch0", "branch1", "+3"}},
        {5, subject, 200, {"branch0", "+4"}},                       {2, subject, 120, {"branch0", "+1"}},
        {1, subject, 40, {"branch0"}},
    };
    for (const auto& [count, text, width, expected] : cases) {
        Probe probe(LabelsAndSubject(RefLabels(labels(count), 5), Text(text).lines(1), 5), {width, 20});
        EXPECT_EQ(probe.texts(), expected + QStringList(text)) << count << ' ' << width;
        const QRectF frame = probe.find(text).frame();
        // A long subject may not be squeezed below half the width: at 300 it gets at least 149,
        // the 1 being left for rounding.
        if (text == subject) EXPECT_GE(frame.width(), width / 2 - 1);
        EXPECT_LE(frame.right(), width + 1);
    }
}

TEST_F(CommitViews, ACommitWithoutAMessageHasALineAllTheSame) {
    for (const auto& [subject, shown] : {std::pair("", "No message"), {":bug: Mend", "🐛 Mend"}})
        EXPECT_EQ(Probe(CommitSubject({.subject = subject}), {200, 20}).texts(), QStringList(shown));
}

TEST_F(CommitViews, TheGraphOpensTheMenuOfAChipOrOfItsCommit) {
    QStringList asked;
    // The menu is asked with the labels of the chip that was hit, or with nothing for the commit
    // itself.
    GraphLanes lanes{.row = {.commit = {.hash = "a"}}, .lanes = 1, .menu = [&](const std::optional<QList<RefLabel>>& chip) {
        asked << (chip ? chip->first().name : "commit");
        return Menu();
    }, .chips = {{labels(1), {60, 10, 40, 14}}}};
    Probe probe(lanes, {200, 44});
    // The chip covers x 60 to 100 and y 10 to 24, but can be hit slightly outside: (59, 8) still
    // counts as the chip, while (57, 8), 3 to its left, belongs to the commit.
    for (QPointF place : {QPointF(59, 8), QPointF(80, 20), QPointF(57, 8), QPointF(10, 20)})
        probe.host().pointer().contextMenu(place, nullptr);
    EXPECT_EQ(asked, (QStringList{"branch0", "branch0", "commit", "commit"}));
}

// Between words this takes a minute: Qt looks for the end of the word from each of its letters.
TEST_F(CommitViews, AnEndlessWordCanBeAmended) {
    Observed<QString> text(QString(600'000, 'x'));
    const test::Effort effort;
    Probe probe(CommitMessageEditor{.text = text, .placeholder = "Message", .focusToken = {}, .onSubmit = {}, .onCancel = {}},
                {300, 200});
    // Laying out and painting is where a long word costs time, so it has to happen before the
    // effort is read.
    probe.picture();
    EXPECT_LT(effort.seconds(), 20);
    EXPECT_EQ(text.peek().size(), 600'000);
}

// As on a desktop where nobody has copied anything yet, or whose last copy went with its program.
TEST_F(CommitViews, AMessageTakesNothingFromAnEmptyClipboard) {
    Observed<QString> text = QString("Mend it");
    Probe probe(CommitMessageEditor{.text = text, .placeholder = "Message", .focusToken = {}, .onSubmit = {}, .onCancel = {}},
                {300, 200});
    // Holds no format at all, not even an empty text. The clipboard takes ownership of it.
    QGuiApplication::clipboard()->setMimeData(new QMimeData);
    probe.host().findChild<QPlainTextEdit*>()->paste();
    EXPECT_EQ(text.peek(), "Mend it");
}

TEST_F(CommitViews, AuthorPicturesAreFetchedOnceAWeek) {
    // The sizes differ just to give the two pictures different bytes.
    const QByteArray picture = pngBytes(QImage(2, 2, QImage::Format_RGB32)),
                     placeholder = pngBytes(QImage(3, 3, QImage::Format_RGB32));
    QStringList asked;
    qorv::fakes().fetch = [&](QString address, Fetch) -> Task<QByteArray> {
        asked << address.section("email=", 1);
        // Gives up control once, so that the answer comes later, as from a network, and not within
        // the request.
        co_await sleepFor(std::chrono::milliseconds(0));
        co_return address.contains("known") ? picture : placeholder;
    };
    const auto request = [&](const char* email, const char* host = "pictures.test") {
        // A new object for each request: nothing is remembered in memory, and what is known from
        // before comes from the cache on disk.
        AuthorPictures pictures(host);
        pictures.request(email);
        // The same address but for a space at its end, which must not lead to another fetch.
        pictures.request(QString(email) + ' ');
        // Nothing may begin at all if the cache has the answer, so running out of time here is no
        // failure. The same holds for the last wait, where a picture may not exist.
        waitFor([] { return backgroundCalls() > 0; }, std::chrono::milliseconds(200));
        waitFor([&] { return backgroundCalls() == 0; });
        waitFor([&] { return pictures.image(email).has_value(); }, std::chrono::milliseconds(300));
        return pictures.image(email).has_value();
    };
    EXPECT_FALSE(request("known+me@x", ""));
    EXPECT_EQ(asked, QStringList());               // without a host no address leaves the machine
    EXPECT_TRUE(request("Known+me@x"));
    // The address is put in lower case and its plus sign encoded. The second fetch brings the
    // placeholder, and an answer with the same bytes counts as no picture, as for stranger@x
    // below.
    EXPECT_EQ(asked, (QStringList{"known%2Bme@x&s=64", "nobody@invalid&s=64"}));
    EXPECT_FALSE(request("stranger@x"));
    asked.clear();
    // Now the cache answers, whatever the case of the letters. That a stranger has no picture is
    // remembered too, and a text that is no address is not asked for.
    EXPECT_TRUE(request("known+ME@x"));            // as after a new start
    EXPECT_FALSE(request("stranger@x"));
    EXPECT_FALSE(request("no address"));
    EXPECT_EQ(asked, QStringList());

    const QString file = join(cacheFolder(), "avatars/" + sha256("known+me@x"));
    // Times are in nanoseconds: 86'400'000'000'000 make a day, so the file becomes a week old and
    // is fetched anew.
    files::setTime(file, files::info(file)->mtime - 7 * 86'400'000'000'000);
    EXPECT_TRUE(request("known+me@x"));
    EXPECT_EQ(asked.size(), 2);
}

// The widgets that float above the windows.
int cards() {
    return int(std::ranges::count_if(QApplication::topLevelWidgets(), [](QWidget* widget) {
        return widget->isVisible() && widget->windowType() == Qt::ToolTip;
    }));
}

TEST_F(CommitViews, TheHoverCardBelongsToTheLastRow) {
    show(Text("Rows"));
    robot::move(window.get(), {50, 50});
    qorv::fakes().appActive = true;
    auto& card = CommitHoverCard::shared();
    const Commit first{.hash = "a1", .subject = "First"}, second{.hash = "b2", .subject = "Second"};
    const auto hover = [&](const Commit& commit, bool on) {
        card.hover(commit, {}, on, Settings::AuthorAvatars::letters, false);
    };
    hover(first, true);
    hover(second, true);
    // Rows may report in this order. The card must ignore a row that is left if it belongs to
    // another one by now.
    hover(first, false);                           // told after the pointer has come to the second
    EXPECT_TRUE(waitFor([] { return cards() == 1; }));
    press("↓");
    EXPECT_EQ(cards(), 0);

    hover(second, true);                           // brought there by the key
    // After a key the card stays away, because the row moved under a resting pointer. The long
    // wait makes sure that it is not just late. One pixel of real movement then brings it without
    // another hover().
    EXPECT_FALSE(waitFor([] { return cards() == 1; }, std::chrono::milliseconds(700)));
    robot::move(window.get(), {51, 50});
    EXPECT_TRUE(waitFor([] { return cards() == 1; }));
    hover(second, false);
    EXPECT_EQ(cards(), 0);
}

TEST_F(CommitViews, TellsTheBodyOfAMessage) {
    EXPECT_EQ(messageBody("Subject\r\n\r\nBody\r\n"), "Body");
    // The subject runs on to the first empty line, so still belongs to it. Empty lines around the
    // body go, but the space before one and the gap before two stay.
    EXPECT_EQ(messageBody("\nSubject\nstill\n\n\n one\n\ntwo\n"), "one\n\ntwo");
    EXPECT_EQ(messageBody("Subject\n"), "");
}

TEST_F(CommitViews, ListsTheBranchesOfACommit) {
    const auto text = [](const std::optional<QStringList>& branches) {
        return Probe(CommitBranchesLine("c", branches, false), {600, 40}).texts().value(0);
    };
    // No list means that the branches are not known yet, unlike an empty list. The note about
    // reading is held back for a moment.
    Probe reading(CommitBranchesLine("c", {}, false), {600, 40});
    EXPECT_NE(reading.texts().value(0), "Reading branches…");
    EXPECT_TRUE(waitFor([&] { return reading.texts().value(0) == "Reading branches…"; }));
    EXPECT_EQ(text(QStringList()), "On no branch");
    EXPECT_EQ(text(QStringList{"a", "b"}), "a, b");
    // Six names are written out and the seventh is counted.
    EXPECT_EQ(text(QStringList{"a", "b", "c", "d", "e", "f", "g"}), "a, b, c, d, e, f and 1 more");
}

TEST_F(CommitViews, KnowsALongMessage) {
    // Either measure is enough: 80 lines are long with just 160 characters, and so is one line of
    // 4001.
    EXPECT_FALSE(isLongMessage(QString("x\n").repeated(79)));
    EXPECT_TRUE(isLongMessage(QString("x\n").repeated(80)));
    EXPECT_TRUE(isLongMessage(QString(4001, 'x')));
}

}  // namespace
}  // namespace qorv
