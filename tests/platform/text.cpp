#include "platform/text/text.h"

#include <gtest/gtest.h>

#include <QCollator>
#include <QRandomGenerator>

namespace qorv {

void PrintTo(const TextRange& range, std::ostream* out) { *out << range.at << "+" << range.length; }

namespace {

TEST(Decode, ReplacesEachMaximalIllFormedSequenceOnce) {
    const struct {
        QByteArray bytes;
        QString text;
    } cases[] = {
        {"a\xC3\xA4\xE4\xB8\xAD\xF0\x9F\x98\x80z", u"aä中😀z"_qs},
        {"\xEF\xBB\xBFx", u"\uFEFFx"_qs},                             // the mark stays
        {"\xE4\xB8", u"\uFFFD"_qs},                                   // cut off: one, not two
        {"\xF0\x9F\x98" "a", u"\uFFFDa"_qs},
        {"\xC0\xAF", u"\uFFFD\uFFFD"_qs},                             // overlong
        {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"_qs},                   // a surrogate
        {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"_qs},         // beyond U+10FFFF
        {QByteArray("0123456789abcdef\xFFghi\0j", 22), u"0123456789abcdef\uFFFDghi"_qs + QChar(0) + u'j'},
    };
    for (const auto& [bytes, text] : cases) EXPECT_EQ(decode(bytes), text) << bytes.toHex().constData();
}

TEST(Encodings, AreStrictInBothDirections) {
    const QString text = u"aä中😀"_qs;
    for (const Encoding encoding : {Encoding::Utf8, Encoding::Utf16LE, Encoding::Utf16BE, Encoding::Gb18030}) {
        const auto bytes = encode(text, encoding);
        ASSERT_TRUE(bytes);
        EXPECT_EQ(decode(*bytes, encoding), text);
        EXPECT_FALSE(decode(QByteArrayView(*bytes).chopped(1), encoding)) << "cut off in encoding " << int(encoding);
        EXPECT_FALSE(encode(u"a"_qs + QChar(0xD800), encoding)) << "half a pair in encoding " << int(encoding);
        EXPECT_EQ(decode("", encoding), QString());
    }
    EXPECT_EQ(encode(u"é", Encoding::Utf16BE), QByteArray("\0\xE9", 2));
    EXPECT_FALSE(decode("\xFF\xFF", Encoding::Gb18030));
}

TEST(Lines, CutWhereTheCallerSays) {
    const QString text = u"a\r\nb\rc\n\u2028d"_qs;
    const auto cut = [&](Breaks breaks) {
        QStringList parts;
        for (const QStringView line : lines(text, breaks)) parts += line.toString();
        return parts.join(u'|');
    };
    EXPECT_EQ(cut(Breaks::Lf), u"a\r|b\rc|\u2028d"_qs);
    EXPECT_EQ(cut(Breaks::Text), u"a|b|c|\u2028d"_qs);
    EXPECT_EQ(cut(Breaks::All), u"a|b|c||d"_qs);
    EXPECT_EQ(cut(Breaks::Each), u"a||b|c||d"_qs);
    EXPECT_EQ(byteLines("a\n\nb"), (QList<QByteArrayView>{"a\n", "\n", "b"}));
    EXPECT_EQ(lines({}, Breaks::Lf).size(), 1);
}

TEST(Trimming, KnowsBlanksFromLineBreaks) {
    EXPECT_EQ(trimBlanks(u"\t\u00A0\u3000 a b \n"), u"a b \n");
    EXPECT_EQ(trim(u"\n \u2028a b\u0085\t"), u"a b");
    EXPECT_EQ(dropLineEnd(u"a \n\n"_qs), u"a \n"_qs);
}

TEST(Folding, IgnoresCaseAccentsAndWidth) {
    EXPECT_EQ(foldForSearch(u"Çafé ＡＢＣ ﬁn STRASSE straße ｶﾞ İ"), u"cafe abc fin strasse strasse カ i"_qs);
    const QString half(QChar(0xD801));                                 // must not spoil whole pairs that come later
    EXPECT_EQ(foldForSearch(half) + foldForSearch(u"𐐀"), half + u"𐐨"_qs);
}

TEST(Names, StandAsInAFileManager) {
    const QStringList sorted = {"_x",     ".git",     "a b",     "a-b",      "a.b", "file01", "file1",  "file2",
                                "File9",  "file10",   "file10a", "fileä",    "Z",   u"中"_qs};
    QStringList names = sorted;
    std::reverse(names.begin(), names.end());
    std::stable_sort(names.begin(), names.end(), [](const QString& a, const QString& b) { return compareNames(a, b) < 0; });
    EXPECT_EQ(names.join(' ').toStdString(), sorted.join(' ').toStdString());
    EXPECT_LT(compareNames(u"README", u"readme"), 0);                  // a tie but for the case: by code units
    EXPECT_EQ(compareNames(u"same", u"same"), 0);
}

// Plain names are compared without the full rules, and long lists by their keys: all three must agree.
TEST(Names, AreOrderedAlikeByTableRulesAndKeys) {
    QCollator rules(QLocale("en_US"));
    rules.setNumericMode(true);
    rules.setCaseSensitivity(Qt::CaseInsensitive);
    rules.setIgnorePunctuation(false);
    QRandomGenerator random(7);
    const QString characters = u"0019aAbBzZ _-./~'\"(+$^`|"_qs;
    const auto name = [&] {
        QString text;
        for (int length = random.bounded(1, 7); length > 0; length--) text += characters[random.bounded(int(characters.size()))];
        return text;
    };
    const auto sign = [](int order) { return (order > 0) - (order < 0); };
    for (int i = 0; i < 20'000; i++) {
        const QString a = name(), b = name();
        const int order = compareNames(a, b);
        const int byRules = rules.compare(a, b);
        ASSERT_EQ(sign(order), sign(byRules ? byRules : a.compare(b))) << qPrintable(a) << " against " << qPrintable(b);
        ASSERT_EQ(sign(order), sign(nameKey(a).compare(nameKey(b)))) << qPrintable(a) << " against " << qPrintable(b);
    }
}

TEST(Characters, AreWhatAReaderSees) {
    const QStringList parts = {"a", u"é"_qs, u"👨‍👩‍👧"_qs, u"🇩🇪"_qs, u"🇨🇳"_qs, "\r\n", u"中"_qs, u"각"_qs, u"👍🏽"_qs, u"❤️"_qs, "z"};
    const QString text = parts.join(QString());
    std::vector<TextRange> expected;
    for (qsizetype at = 0; const QString& part : parts) expected.push_back({std::exchange(at, at + part.size()), part.size()});
    EXPECT_EQ(characters(text), expected);
    for (const TextRange& range : expected) {
        for (qsizetype at = range.at; at < range.end(); at++) {
            EXPECT_EQ(characterStart(text, at), range.at) << at;
            EXPECT_EQ(characterEnd(text, at), range.end()) << at;
        }
    }
    EXPECT_EQ(firstCharacters(text, 3), parts.mid(0, 3).join(QString()));
    EXPECT_EQ(lastCharacters(text, 8), parts.mid(3).join(QString()));
    EXPECT_EQ(countCharacters(text), parts.size());
}

TEST(Characters, HaveTheirProperties) {
    EXPECT_TRUE(isAlphabetic(0x2160));                                 // a Roman numeral is no letter but alphabetic
    EXPECT_EQ(columnWidth(u"a\tb中é😀"), 4 + 1 + 2 + 1 + 2);
}

TEST(Utf8Map, AnswersOnlyWhereACharacterBegins) {
    const QString text = u"aä😀z"_qs;                                  // offsets 0, 1, 3, 7; positions 0, 1, 2, 4
    const Utf8Map map(text);
    EXPECT_EQ(map.position(3), 2);
    EXPECT_EQ(map.position(7), 4);
    EXPECT_EQ(map.position(8), 5);
    for (const int inside : {-1, 2, 4, 5, 6, 9}) EXPECT_FALSE(map.position(inside)) << inside;
    EXPECT_EQ(utf8Length(text), text.toUtf8().size());
    EXPECT_EQ(cutBytes(text, 6), u"aä"_qs);
}

TEST(Fill, LeavesMarksInTheDataAlone) {
    EXPECT_EQ(fill("%2 and %1, 100%, %3", "%2", u"50%1"_qs), "50%1 and %2, 100%, %3");
}

TEST(Shell, QuotesAndRefusesControlCharacters) {
    EXPECT_EQ(quoteShell(u"it's $HOME"), "'it'\\''s $HOME'");
    EXPECT_FALSE(canBeTyped(u"a\u0015b"));                             // Control-U empties the line before it
    EXPECT_TRUE(canBeTyped(u"ä b"));
}

TEST(Passwords, AreMaskedWhereverAnAddressStands) {
    EXPECT_EQ(maskPassword("no 'https://me:p@ss:w@host:80/a:b@c' or ssh://me@host:22/x"),
              u"no 'https://me:•••@host:80/a:b@c' or ssh://me@host:22/x"_qs);
    EXPECT_EQ(maskPassword("https://ghx_0123456789abcdefABCDEF@host/a"), u"https://•••@host/a"_qs);
}

TEST(Percent, RefusesBadEscapes) {
    EXPECT_EQ(percentDecode(u"a%20%C3%a4%FF"), QByteArray("a \xC3\xA4\xFF"));
    for (const QString& bad : {"%", "%2", "%zz", "%+1"}) EXPECT_FALSE(percentDecode(bad)) << qPrintable(bad);
    EXPECT_EQ(percentEncode("a b/\xFF", "/"), "a%20b/%FF");
}

}  // namespace
}  // namespace qorv
