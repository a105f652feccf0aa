/*
 * Checks which language a path selects and how its text is coloured. coloured writes the spans of
 * every line into one string, and check compares it with the expected one, so a piece too many
 * fails like a missing one. A State carries what is still open, such as a comment or a string,
 * from each line to the next. The last tests look at these states themselves and compare a run
 * over a long text with one made line by line.
 */
#include "diff/Highlighter.h"

#include <gtest/gtest.h>

#include <random>

namespace qorv {
namespace {

using Mode = Highlighter::State::Mode;

// Each coloured piece with the first letters of its kind before it; " / " stands between lines.
QString coloured(const QString& path, const QString& text) {
    // Indexed by the value of TokenKind, so the order has to follow that enum and a new kind needs
    // an entry here.
    static const QStringList kinds = {"?", "key", "str", "com", "num", "ann", "fun", "con", "tag", "att"};
    const QStringList lines = text.split('\n');
    QStringList shown;
    for (qsizetype i = 0; const QList<SyntaxSpan>& spans : Highlighter::highlightLines(lines, LanguageSpec::forPath(path))) {
        QStringList pieces;
        for (const SyntaxSpan& span : spans) pieces += kinds[int(span.kind)] + "‹" + lines[i].mid(span.start, span.length) + "›";
        // A line without colours adds an empty piece, which shows as two blanks between the
        // slashes.
        shown += pieces.join(' ');
        ++i;
    }
    return shown.join(" / ");
}

struct Case {
    const char *path, *text, *expected;
};

void check(std::initializer_list<Case> cases) {
    for (const Case& each : cases) EXPECT_EQ(coloured(each.path, each.text), QString(each.expected)) << each.text;
}

TEST(LanguageSpec, IsFoundByNameThenExtension) {
    // Whole names go before extensions and keep their case, so cmakelists.txt is plain text, while
    // extensions ignore it, as in Main.KT. A further extension may decide instead of the name:
    // Podfile.lock is not Ruby. Only the last part of a path counts, so the .cs of a directory
    // does not.
    const std::pair<const char*, const char*> cases[] = {
        {"src/CMakeLists.txt", "CMake"}, {"cmakelists.txt", "Text"},   {"Makefile", "Shell"},        {"MAKEFILE", "Text"},
        {"a/Main.KT", "Kotlin"},         {".env", "Config"},           {".env.local", "Config"},     {"prod.env", "Config"},
        {"Dockerfile.dev", "Shell"},     {"docker-compose.yml", "YAML"}, {"Podfile", "Ruby"},        {"Podfile.lock", "Config"},
        {"package-lock.json", "JSON"},   {"view.mm", "C/C++"},         {"App.vue", "JavaScript"},    {"README", "Text"},
        {"archive.tar.gz", "Text"},      {"x.cs/notes", "Text"},       {".gitignore", "Config"},     {"", "Text"},
    };
    for (const auto& [path, name] : cases) EXPECT_EQ(LanguageSpec::forPath(path).name, QString(name)) << path;
    // Addresses are compared because unknown files must share the one object for plain text.
    EXPECT_EQ(&LanguageSpec::forPath("README"), &LanguageSpec::text());
}

TEST(Highlighter, TellsDeclaredNamesFromCalls) {
    // A name is coloured where it is declared, with generics or a receiver before or behind it
    // skipped: List<A<B>>.go marks go alone. A call such as run(1) or the second of in Java stays
    // plain. A keyword keeps its own colour even where a name is expected, as of in TypeScript.
    check({
        {"a.kt", "fun go() = run(1)", "key‹fun› fun‹go› num‹1›"},
        {"a.kt", "fun List<A<B>>.go()", "key‹fun› fun‹go›"},
        {"a.kt", "fun Text.Part.go()", "key‹fun› fun‹go›"},
        {"a.ts", "function of<T>(x)", "key‹function› key‹of›"},
        {"a.rs", "fn id<T>() {}", "key‹fn› fun‹id›"},
        {"a.go", "func (s *Stack) Push(x int) {", "key‹func› fun‹Push› key‹int›"},
        {"a.py", "class Tree(Base):", "key‹class› fun‹Tree›"},
        {"a.java", "static List<int[]> of(int n) { return of(1); }",
         "key‹static› key‹int› fun‹of› key‹int› key‹return› num‹1›"},
        {"a.c", "char **names(void); go(x); MAX_2 + X", "key‹char› fun‹names› key‹void› con‹MAX_2›"},
        {"a.swift", "func go() { open(a) }", "key‹func› fun‹go› key‹open›"},
    });
}

TEST(Highlighter, KnowsWhatIsSpecialToALanguage) {
    // In JavaScript a slash begins a regular expression behind a bracket or return, but divides
    // behind a name, a closing bracket or i++; inside [ ] it does not end the expression. A string
    // in JSON is a key if a colon follows. A quote in Rust may begin a lifetime, so 'a stays plain
    // and 'x' does not. A number takes no sign, so 1e+5 comes out as 1e and 5.
    check({
        {"a.h", "  # include <a.h> // b", "ann‹# include› com‹// b›"},
        {"a.h", "a #b", ""},
        {"a.java", "@org.Test int ü1", "ann‹@org.Test› key‹int›"},
        {"a.sql", "SELECT Name FROM t -- all", "key‹SELECT› key‹FROM› com‹-- all›"},
        {"a.cmake", "if(ON) IF(on ${A B} $x)", "key‹if› key‹ON› con‹IF› con‹${A B}› con‹$x›"},
        {"a.sh", "echo ${x $ $1 $-", "key‹echo› con‹${x $ $1 $-›"},
        {"a.php", "$a # b", "con‹$a› com‹# b›"},
        {"a.json", "{\"a\" : \"b:\", \"c\\\"\": true}", "att‹\"a\"› str‹\"b:\"› att‹\"c\\\"\"› key‹true›"},
        {"a.rs", "&'a str 'x' '\\n' 'é' '😀' '", "key‹str› str‹'x'› str‹'\\n'› str‹'é'› str‹'😀'›"},
        {"a.c", "0x1F 1_000 1.5 .5 10px 1e+5 1é", "num‹0x1F› num‹1_000› num‹1.5› num‹.5› num‹10px› num‹1e› num‹5› num‹1›"},
        {"a.c", "/* 你好 😀 */ \"é\" int", "com‹/* 你好 😀 */› str‹\"é\"› key‹int›"},
        {"a.txt", "int a", ""},
        {"a.cpp", "1'000'000 + 'a'", "num‹1'000'000› str‹'a'›"},
        {"a.js", "a.replace(/[/'\\]]\\/\"/g, b) / 2 // c", "str‹/[/'\\]]\\/\"/g› num‹2› com‹// c›"},
        {"a.js", "return /'/; a / b / '1'; i++ / 2 / 3; <b>'</b>", "key‹return› str‹/'/› str‹'1'› num‹2› num‹3› str‹'</b>›"},
        {"a.css", "url(https://a.b) // c", "com‹// c›"},
        {"a.lua", "--[[ a\nb ]] if -- c", "com‹--[[ a› / com‹b ]]› key‹if› com‹-- c›"},
        {"a.js", "#!/usr/bin/env node '", "com‹#!/usr/bin/env node '›"},
    });
}

TEST(Highlighter, CarriesWhatIsOpenToTheNextLine) {
    check({
        {"a.c", "a /*/ b\n\nif */ if\nif", "com‹/*/ b› /  / com‹if */› key‹if› / key‹if›"},
        {"a.c", "'a\nif", "str‹'a› / key‹if›"},
        {"a.py", "\"\"\"a\"b\n' \\\"\"\"\n\"\"\" if\n'''if'''",
         "str‹\"\"\"a\"b› / str‹' \\\"\"\"› / str‹\"\"\"› key‹if› / str‹'''if'''›"},
        {"a.js", "`a\n\"` if `", "str‹`a› / str‹\"`› key‹if› str‹`›"},
        {"a.sh", "echo it\\'s $# a#b 'c\\' if # d", "key‹echo› str‹'c\\'› key‹if› com‹# d›"},
        {"a.sh", "cat <<-'END' | if\nit's\n\tEND\nif 1<<2", "str‹'END'› key‹if› / str‹it's› /  / key‹if› num‹1› num‹2›"},
        {"a.sh", "x=$(((1) << 3))\nif $'it\\'s'\nif ((1)); cat <<E\nif",
         "num‹1› num‹3› / key‹if› str‹'it\\'s'› / key‹if› num‹1› / str‹if›"},
        {"a.sh", "a=${b+\"${b}\"} if\nc=`awk '\nif'`\nif",
         "con‹${b+\"${b}\"}› key‹if› / str‹`awk '› / str‹if'› str‹`› / key‹if›"},
        {"Makefile", "$(error You don't)\nif", "str‹'t)› / key‹if›"},
        {"a.go", "a := `b\\` + \"c\\\"\"", "str‹`b\\`› str‹\"c\\\"\"›"},
        {"a.js", "`a ${b ? `'` : {}} if` if", "str‹`a ${b ? `'` : {}} if`› key‹if›"},
        {"a.js", "`${a(() => `\nb`)}` if", "str‹`${a(() => `› / str‹`)}`› key‹if›"},
        {"a.cpp", "auto s = R\"x(a)\"\n\" )x\" int", "key‹auto› str‹R\"x(a)\"› / str‹\" )x\"› key‹int›"},
        {"a.rs", "r#\"a\"\n\\\"# if \"a\nif\" if", "str‹r#\"a\"› / str‹\\\"#› key‹if› str‹\"a› / str‹if\"› key‹if›"},
        {"a.sh", "\"a\nif\" if `a\nif", "str‹\"a› / str‹if\"› key‹if› str‹`a› / key‹if›"},
    });
}

TEST(Highlighter, ReadsMarkup) {
    // A > inside quotes does not close a tag, not even on the next line. The text of a script
    // stays plain until </SCRIPT in either case, so a <b opens nothing there. An entity name may
    // have eleven letters, not twelve.
    check({
        {"a.html", "<!DOCTYPE html><br/></div>", "tag‹<!DOCTYPE› att‹html› tag‹>› tag‹<br› tag‹/>› tag‹</div› tag‹>›"},
        {"a.xml", "<a xmlns:b=\"x\" :c='\n/>' d>e",
         "tag‹<a› con‹xmlns:› att‹b› str‹\"x\"› att‹:c› str‹'› / str‹/>'› att‹d› tag‹>›"},
        {"a.xml", "&amp; & x; &abcdefghijk; &abcdefghijkl;", "con‹&amp;› con‹&abcdefghijk;›"},
        {"a.xml", "a<!-- <b>\n--><b>", "com‹<!-- <b>› / com‹-->› tag‹<b› tag‹>›"},
        {"a.xml", "<!DOCTYPE a [\n<!-- don't -->\n]><b>", "tag‹<!DOCTYPE› att‹a› / com‹<!-- don't -->› / tag‹<b› tag‹>›"},
        {"a.xml", "<![CDATA[ <b>\n]]>]]>", "tag‹<![CDATA[› / tag‹]]>›"},
        {"a.xml", "1 < b", ""},
        {"a.html", "<script\nsrc='a'>if (a <b) '\n<!-- </p>\n</SCRIPT><b>",
         "tag‹<script› / att‹src› str‹'a'› tag‹>› /  / tag‹</SCRIPT› tag‹>› tag‹<b› tag‹>›"},
    });
}

TEST(Highlighter, ReadsMarkdown) {
    // A fence is closed by at least as many marks as opened it and nothing behind them: after four
    // backticks, three are too few and ````x has text, but five will do. Backticks further along
    // the line make ```a``` inline code, whereas a fence of tildes may have one behind it.
    check({
        {"a.md", "#a\n > b\n- **c** *d*\n1. `e\n1) f", "key‹#a› / com‹> b› / key‹-› con‹**c**› / key‹1.› str‹`e› / "},
        {"a.md", "[a](b) [c]() [d] **e `f`", "fun‹b› str‹`f`›"},
        {"a.md", "  ````js\n# a\n\n~~~\n```\n````x\n`````\n# b",
         "str‹  ````js› / str‹# a› /  / str‹~~~› / str‹```› / str‹````x› / str‹`````› / key‹# b›"},
        {"a.md", "```a``` b\n1. - ~~~ `\n# a\n~~~\n# b",
         "str‹``› str‹`a`› str‹``› / str‹1. - ~~~ `› / str‹# a› / str‹~~~› / key‹# b›"},
    });
}

TEST(Highlighter, ReadsConfiguration) {
    // A # begins a note only after a blank or at the start of a line, so a#b is a plain value.
    check({
        {"a.yml", "- - name: value # note\nkey: a#b\n# c\n\"q\": 1\na:b: &x-1 *x & [no, on]",
         "key‹name› com‹# note› / key‹key› / com‹# c› / str‹\"q\"› num‹1› / key‹a:b› ann‹&x-1› ann‹*x› key‹on›"},
        {"a.yml", "a: yes On FALSE TRUE1 1.5e3 -42 0x10 a1.2 0x1F - '\\'' \"b",
         "key‹a› key‹yes› key‹On› key‹FALSE› num‹1.5e3› num‹-42› num‹0x10› str‹'\\''› str‹\"b›"},
        {"a.ini", "[core] # a\n  name = value\n!a\n! a\n;b\n*.o\nx:1",
         "tag‹[core]› com‹# a› / key‹name› /  / com‹! a› / com‹;b› /  / key‹x› num‹1›"},
    });
}

TEST(Highlighter, PassesOverLongLines) {
    const QString longest = QString("é").repeated(2000);
    const auto colours =
        Highlighter::highlightLinesWithStates({"/*", longest, longest + "a", "*/ if"}, LanguageSpec::forPath("a.c"));
    // 2000 characters are still coloured, 2001 are not, though the open comment passes through the
    // skipped line. The limit counts characters, not bytes, of which é takes two in UTF-8.
    EXPECT_EQ(colours.spans[1].size(), 1);
    EXPECT_EQ(colours.spans[2].size(), 0);
    EXPECT_EQ(colours.spans[3].size(), 2);
    EXPECT_EQ(colours.states[3].mode, Mode::blockComment);
    EXPECT_EQ(colours.states[4], Highlighter::State());
}

TEST(Highlighter, ColoursLongTextsLikeShortOnes) {
    const QStringList lines = {"int a = 1;", "/* open", "still \"open\"", "closed */ int b;", "", "// \"",
                               "auto s = R\"(x)\";", "'a' \"b\""};
    const LanguageSpec& language = LanguageSpec::forPath("a.cpp");
    for (int rare : {1, 50, 3000}) {               // how long a comment may stay open
        std::mt19937 random(rare);
        // One line in about rare is drawn from entries 1 to 3, which open, continue or close a
        // comment; the others are entry 0 or 4 to 7, which leave it as it is.
        QStringList text;
        while (text.size() < 40'000) text += lines[random() % rare == 0 ? 1 + random() % 3 : random() % 2 * (4 + random() % 4)];
        const auto colours = Highlighter::highlightLinesWithStates(text, language);
        ASSERT_EQ(colours.states.size(), text.size() + 1);
        Highlighter::State state;
        for (qsizetype line = 0; line < text.size(); ++line) {
            // Compared before highlightLine, which moves the state on to the end of the line.
            ASSERT_EQ(colours.states[line], state) << line;
            ASSERT_EQ(colours.spans[line], Highlighter::highlightLine(text[line], language, state)) << line;
        }
        ASSERT_EQ(colours.states.last(), state);
    }
}

}  // namespace
}  // namespace qorv
