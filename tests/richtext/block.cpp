#include "platform/text/text.h"
#include "richtext/TextBlock.h"
#include "support/application.h"
#include "support/random_text.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

using Show = TextLook::Show;
using test::Random;
using test::upTo;

class Blocks : public testing::Test {
   protected:
    void SetUp() override { test::application(); }
};

std::shared_ptr<const TextLook> plain(Show show = Show::Text) {
    TextLook look{.show = show, .font = font(15), .colour = Qt::black};
    if (show == Show::Box) look.box = std::make_shared<TextBox>(QSizeF(30, 40), 5);
    return std::make_shared<TextLook>(look);
}

constexpr TextFrame frame{.width = 300, .indent = 20, .height = 24, .baseline = 17, .before = 6, .after = 3};

// A text of several kinds, with the places at which shown characters begin.
struct Mixture {
    QString text;
    TextLooks looks{0, plain()};
    std::vector<Range> characters;                 // of the text; boxes and blanks are one each

    void add(const QString& part, TextLook look) {
        const int from = int(text.size());
        text += part;
        looks.append(TextLooks(int(part.size()), std::make_shared<TextLook>(look)));
        if (look.show == Show::Text) {
            for (const auto& each : qorv::characters(part)) characters.push_back({from + int(each.at), from + int(each.end())});
        } else if (look.show != Show::Nothing) {
            characters.push_back({from, int(text.size())});
        }
    }
};

Mixture randomMixture(Random& random) {
    static const QStringList words = {"word ", "a", "**", "don't ", "Été ", "שלום ", "עולם", "مرحبا ",
                                      "你好，世界。", "👩‍👩‍👧 ", "🇫🇷", "e\u0301", "x != y ", "(12) ", ", "};
    Mixture mixture;
    for (int count = 1 + upTo(25, random); count > 0; --count) {
        TextLook look = *plain();
        switch (upTo(9, random)) {
            case 0: look = *plain(Show::Nothing); break;
            case 1: look = *plain(Show::Box); break;
            case 2: look = *plain(Show::Sign); break;
            case 3:
                look.isCode = look.hasChip = true;
                look.background = Qt::yellow;
                look.font = font(13, Weight::Regular, Design::Mono);
                break;
            case 4: look.font.weight = Weight::Bold; break;
            case 5: look.font.italic = true; look.font.size = 12; look.rise = 4; break;
            case 6: look = *plain(Show::Break); break;
            default: break;
        }
        mixture.add(words[upTo(int(words.size()) - 1, random)], look);
    }
    return mixture;
}

// Where the place behind a character lies: in front of the next that is shown.
int placeBehind(const Mixture& mixture, size_t character) {
    return character + 1 < mixture.characters.size() ? mixture.characters[character + 1].from : int(mixture.text.size());
}

TEST_F(Blocks, APointInEachHalfOfACharacterGivesItsTwoEdges) {
    Random random(7);
    int tried = 0;
    for (int round = 0; round < 700; ++round) {
        const Mixture mixture = randomMixture(random);
        const TextBlock block(mixture.text, mixture.looks, frame);
        for (size_t i = 0; i < mixture.characters.size(); ++i) {
            const Range character = mixture.characters[i];
            const auto rects = block.rects(character);
            if (rects.size() != 1 || rects[0].width() < 1) continue;       // a blank that has no room at a row's end
            const double y = rects[0].center().y(), quarter = rects[0].width() / 4;
            const int left = block.at({rects[0].left() + quarter, y}).position,
                      right = block.at({rects[0].right() - quarter, y}).position;
            const Range edges{character.from, placeBehind(mixture, i)};
            ASSERT_EQ((Range{std::min(left, right), std::max(left, right)}), edges)
                << "round " << round << ", character " << i << " of " << mixture.text.toStdString();
            ASSERT_EQ(block.characterAt(rects[0].center()), character.from) << "round " << round << ", character " << i;
            ++tried;
        }
    }
    EXPECT_GT(tried, 20'000);
}

TEST_F(Blocks, RowsHoldTheWholeTextWithinTheirWidth) {
    Random random(8);
    for (int round = 0; round < 300; ++round) {
        const Mixture mixture = randomMixture(random);
        const TextBlock block(mixture.text, mixture.looks, frame);
        int reached = 0;
        for (const auto& row : block.rows()) {
            ASSERT_EQ(row.shown.from, reached);
            reached = row.shown.to;
        }
        ASSERT_EQ(reached, block.shownText().size());
        TextBlock resized(mixture.text, mixture.looks,
                          {.width = 120, .indent = 20, .height = 24, .baseline = 17, .before = 6, .after = 3});
        resized.setWidth(300);
        ASSERT_EQ(resized.rows(), block.rows()) << "broken anew, round " << round;
    }
    const std::pair<QString, QString> sentences[] = {
        {"a few words, the longest of them: extraordinarily", "extraordinarily"},
        {"1,234.56 in all", "1,234.56"},
    };
    for (const auto& [sentence, word] : sentences) {
        const TextBlock words(sentence, {int(sentence.size()), plain()}, frame);
        EXPECT_NEAR(words.widestWord(), widthOf(word, font(15)), 3);
    }
    const QString text =
        "Some ordinary words, of which a column holds just a few, and Averylongwordthatdoesnotfitintoasinglerowofitsown.";
    const TextBlock block(text, {int(text.size()), plain()}, frame);
    EXPECT_GE(block.rows().size(), 3u);
    for (const QRectF& rect : block.rects({0, int(text.size())})) EXPECT_LE(rect.right(), 301 + 5) << "a blank may hang over";
}

TEST_F(Blocks, ABoxMakesRoomAndChipsStartInsideTheColumn) {
    Mixture mixture;
    mixture.add("a", *plain());
    mixture.add("![](b)", *plain(Show::Box));
    const TextBlock block(mixture.text, mixture.looks, frame);
    const auto row = block.rows().front();
    EXPECT_EQ(row.baseline, 40 - 5 + 3 + frame.before);
    EXPECT_EQ(block.height(), 38 + 8 + frame.before + frame.after);
    EXPECT_EQ(block.boxes({1, 7}).front().rect.height(), 40);
    EXPECT_EQ(block.caret({0}).left(), 20);

    TextLook chip = *plain();
    chip.hasChip = chip.isCode = true;
    EXPECT_EQ(TextBlock(u"code", {4, std::make_shared<TextLook>(chip)}, frame).caret({0}).left(), 24);
}

TEST_F(Blocks, ThePlaceBetweenTwoRowsHasTwoSides) {
    const QString text = "one two three four five six seven eight nine ten eleven twelve";
    const TextBlock block(text, {int(text.size()), plain()}, frame);
    ASSERT_GT(block.rows().size(), 1u);
    const int between = block.rows()[1].shown.from;
    EXPECT_EQ(block.rowOf({between}), 1);
    EXPECT_EQ(block.rowOf({between, true}), 0);
    EXPECT_LT(block.caret({between, true}).top(), block.caret({between}).top());
    EXPECT_EQ(block.at({299, 20}), (TextPlace{between, true}));
}

TEST_F(Blocks, HugeTextsTakeTheirTimeOnce) {
    const auto milliseconds = [](const QString& text, TextLooks looks) {
        const auto start = std::clock();           // of the processor: other programs may be busy
        const TextBlock block(text, std::move(looks), frame);
        EXPECT_GT(block.height(), 0);
        return 1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC;
    };
    const QString solid(100'000, u'x'), prose = QString("many words ").repeated(90'000);
    EXPECT_LT(milliseconds(solid, {int(solid.size()), plain()}), 1000);
    EXPECT_LT(milliseconds(prose, {int(prose.size()), plain()}), 4000);
    EXPECT_LT(milliseconds(solid, {int(solid.size()), plain(Show::Box)}), 50) << "hidden text costs nothing";
}

}  // namespace
}  // namespace qorv
