#include "markdown/MarkdownBadge.h"
#include "markdown/MarkdownDocument.h"
#include "markdown/MarkdownImages.h"
#include "markdown/PastedPictures.h"
#include "platform/drawing/images.h"
#include "platform/files/files.h"
#include "platform/testing/fakes.h"
#include "support/application.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using Kind = PictureAddress::Kind;

QByteArray png(int width, int dotsPerInch = 72) {
    QImage image(width, 10, QImage::Format_RGB32);
    image.fill(Qt::red);
    image.setDotsPerMeterX(int(dotsPerInch / 0.0254));
    return pngBytes(image);
}

TEST(MarkdownPictures, AddressesBeginWhereTheDocumentLies) {
    const PictureSource here{.folder = Location::folder("/r/docs"), .root = Location::folder("/r")};
    PictureSource then = here;
    then.revision = {"abc", "docs"};
    const struct { QString written; const PictureSource& source; PictureAddress means; } cases[] = {
        {"a.png?raw=1", here, {Kind::file, "/r/docs/a.png"}},
        {" ../my%20logo.png#x", here, {Kind::file, "/r/my logo.png"}},
        {"/logo.png", here, {Kind::file, "/r/logo.png"}},
        {"../../a.png", here, {Kind::file, "/a.png"}},
        {"file:///x/a.png", here, {Kind::file, "/x/a.png"}},
        {"50%.png", here, {Kind::file, "/r/docs/50%.png"}},
        {"a.png", {}, {}},
        {"", here, {}},
        {"//a.org/b", here, {Kind::web, "https://a.org/b"}},
        {"HTTP://a.org/b", here, {Kind::web, "HTTP://a.org/b"}},
        {" data:,x", here, {Kind::data, "data:,x"}},
        {"./img/../a.png", then, {Kind::revision, "docs/a.png"}},
        {"../a.png", then, {Kind::revision, "a.png"}},
        {"../../a.png", then, {}},
        {"/logo.png", then, {Kind::revision, "logo.png"}},
    };
    for (const auto& one : cases) EXPECT_EQ(pictureAddress(one.written, one.source), one.means) << one.written.toStdString();
    EXPECT_EQ(dataOf("data:image/png;base64,YW\nJj"), QByteArray("abc"));
    EXPECT_EQ(dataOf("data:image/svg+xml,%3Csvg%3E"), QByteArray("<svg>"));
    EXPECT_EQ(dataOf("data:nothing"), std::nullopt);
}

TEST(MarkdownPictures, BadgesAreSpelledByTheirAddress) {
    const auto badge = [](const char* name) { return MarkdownBadge::of(QString("https://img.shields.io/badge/") + name); };
    EXPECT_EQ(badge("build-passing-brightgreen.svg?style=flat"), (MarkdownBadge{"build", "passing", QColor(0x44, 0xCC, 0x11)}));
    EXPECT_EQ(badge("coverage-95%25-f00"), (MarkdownBadge{"coverage", "95%", QColor(255, 0, 0)}));
    EXPECT_EQ(badge("my--lib_core-ok-blue"), (MarkdownBadge{"my-lib core", "ok", QColor(0, 0x7E, 0xC6)}));
    EXPECT_EQ(badge("a__b-c"), (MarkdownBadge{"", "a_b", QColor(0x9F, 0x9F, 0x9F)}));
    EXPECT_EQ(badge("a-b-c-d"), std::nullopt);
    EXPECT_FALSE(MarkdownBadge::of("https://example.org/badge/a-b"));
}

// Asks until the picture is as wide as expected; 0: until all searches are over and there is none.
bool comes(MarkdownImages& images, const QString& address, double width) {
    return test::waitFor([&] {
        const auto found = images.find(address);
        return found ? found->size.width() == width : width == 0;
    });
}

TEST(MarkdownPictures, AreFoundWhereverTheyAre) {
    test::application();
    test::Repository repository;
    repository.commit("Add a picture", "old.png", png(30));
    repository.write("old.png", png(40, 144));

    int arrivals = 0;
    MarkdownImages images;
    images.onArrival = [&] { arrivals++; };
    images.source = {.folder = repository.location(), .root = repository.location()};
    EXPECT_FALSE(images.find("old.png"));                                      // nobody waits for a file
    EXPECT_TRUE(comes(images, "old.png", 20));                                 // drawn for ratio 2
    EXPECT_TRUE(test::waitFor([&] { return arrivals == 1; }));
    EXPECT_TRUE(comes(images, "data:image/png;base64," + png(50).toBase64(), 50));

    repository.write("old.png", png(60));
    EXPECT_TRUE(comes(images, "old.png", 60));                                 // the new one, by itself
    EXPECT_TRUE(test::waitFor([&] { return images.image(*images.find("old.png"), {60, 10}).size() == QSize(60, 10); }));

    arrivals = 0;
    repository.write("old.png", png(70));
    EXPECT_TRUE(test::waitFor([&] { return images.lookAgain(), arrivals > 0; }));                // though nothing is styled anew
    EXPECT_EQ(images.find("old.png")->size.width(), 70);

    images.source.revision = {"HEAD", ""};
    EXPECT_TRUE(comes(images, "/old.png", 30));
    images.fetchesWeb = false;
    EXPECT_FALSE(images.find("https://localhost/a.png"));
}

TEST(MarkdownPictures, ComeFromHostsAsFromHere) {
    test::application();
    const test::Host host;
    const test::Folder place;
    place.write("repo/docs/a.png", png(20));
    place.write("outside.png", png(25));
    MarkdownImages images;
    images.source = {.folder = host.location(place.path("repo/docs")), .root = host.location(place.path("repo"))};
    EXPECT_TRUE(comes(images, "a.png", 20));
    EXPECT_TRUE(comes(images, "../../outside.png", 25));
    EXPECT_TRUE(comes(images, "file://" + place.path("outside.png"), 25));
    FakesScope fakes;
    FakeClock clock;
    place.write("repo/docs/a.png", png(30));
    clock.advance(61s);
    images.lookAgain();
    EXPECT_TRUE(comes(images, "a.png", 30));
}

TEST(MarkdownPictures, AreForgottenSomeTimeAfterTheLastText) {
    test::application();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);        // the views of other tests
    const test::Folder folder;
    folder.write("a.png", png(20));
    const auto shown = [&] {
        auto text = std::make_unique<MarkdownImages>();
        text->source = {.folder = folder.location(), .root = folder.location()};
        return text;
    };
    auto text = shown();
    ASSERT_TRUE(comes(*text, "a.png", 20));
    const MarkdownPicture picture = *text->find("a.png");
    ASSERT_TRUE(test::waitFor([&] { return !text->image(picture, {20, 10}).isNull(); }));
    FakesScope fakes;
    FakeClock clock;
    for (const auto& [wait, isKept] : {std::pair(20s, true), std::pair(120s, false)}) {
        text.reset();
        clock.advance(wait);
        text = shown();
        EXPECT_EQ(!text->image(picture, {20, 10}).isNull(), isKept);
    }
}

TEST(MarkdownPictures, PastedOnesLieBesideTheDocument) {
    const test::Folder place;
    const QString docs = place.path() + "/repo/docs", outside = place.path() + "/my [logo] (1)#?.PNG",
                  inside = place.path() + "/repo/in.svg";
    files::makeFolders(docs);
    for (const auto& file : {outside, inside, place.path() + "/notes.txt"}) files::writeAtomic(file, "x");
    const QDateTime date({2024, 3, 4}, {5, 6, 7});
    const Location root = place.location().child("repo"), folder = root.child("docs");
    const auto links = [&](const QStringList& files, std::optional<QByteArray> data = {}) {
        return markdownImageLinks(files, data, folder, root, date).text;
    };

    const auto link = links({outside, place.path() + "/notes.txt"});
    EXPECT_EQ(link, QString("![my \\[logo\\] (1)#?](assets/my%20[logo]%20%281%29%23%3F.PNG)"));
    const MarkdownDocument document(link);
    EXPECT_EQ(pictureAddress(document.url(document.spans.at(0)).toString(), {.folder = folder}).target,
              docs + "/assets/my [logo] (1)#?.PNG");
    EXPECT_EQ(links({outside, inside}),
              QString("![my \\[logo\\] (1)#?-2](assets/my%20[logo]%20%281%29%23%3F-2.PNG)\n\n![in](../in.svg)"));
    EXPECT_EQ(links({}, "data"), QString("![image-20240304-050607](assets/image-20240304-050607.png)"));
    EXPECT_EQ(files::read(docs + "/assets/image-20240304-050607.png", 100).bytes, "data");
    EXPECT_EQ(links({place.path() + "/notes.txt"}), "");

    files::removeItem(docs + "/assets");
    files::writeAtomic(docs + "/assets", "in the way");
    const auto some = markdownImageLinks({outside, inside}, {}, folder, root, date);
    EXPECT_EQ(some.text, "![in](../in.svg)");
    EXPECT_TRUE(some.problem.contains("assets")) << some.problem.toStdString();
}

// A folder of the same name may be on this computer, but it is another one.
TEST(MarkdownPictures, PastedOnesTravelToTheHostOfTheDocument) {
    const test::Host host;
    const test::Folder place;
    place.write("repo/logo.png", "here");
    place.write("repo/docs/assets/logo.png", "another");
    const Location root = host.location(place.path("repo"));
    const auto links = markdownImageLinks({place.path("repo/logo.png")}, "pasted", root.child("docs"), root,
                                          QDateTime({2024, 3, 4}, {5, 6, 7}));
    EXPECT_EQ(links.text, "![logo-2](assets/logo-2.png)\n\n![image-20240304-050607](assets/image-20240304-050607.png)");
    EXPECT_EQ(place.read("repo/docs/assets/logo-2.png"), "here");
    EXPECT_EQ(place.read("repo/docs/assets/image-20240304-050607.png"), "pasted");
    host.refuseLogins();
    host.cutConnections();
    const auto none = markdownImageLinks({}, "lost", root, root, QDateTime::currentDateTime());
    EXPECT_EQ(none.text, "");
    EXPECT_FALSE(none.problem.isEmpty());
}

}  // namespace
}  // namespace qorv
