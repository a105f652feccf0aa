/*
 * Maps a path to the description of its language, kept as data in a static table: words, comment
 * signs, quotes and switches. The first lookup builds two hashes from the file names and
 * extensions in the rows. forPath asks these, then tries the beginnings of names, and ends at the
 * entry for plain text. It hands out references to static objects, so callers may keep them and
 * compare addresses, as indentUnit does to recognise Go and makefiles. WordSet turns a list of
 * words in the same blank-separated form into a set.
 */
#include "diff/LanguageSpec.h"

#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <QHash>

#include <span>

namespace qorv {

namespace {

// Breaks a blank-separated list into its words. Empty parts have to go: a row without file names
// would otherwise add the empty string as a key, and an empty name would find the last such row.
// Skipping them also makes a doubled blank or one at the end harmless. The text is read as
// Latin-1, so the lists have to keep to that.
QStringList split(const char* words) { return QString::fromLatin1(words).split(u' ', Qt::SkipEmptyParts); }

// The languages other than plain text, in one array that lives as long as the program. Names keeps
// pointers to its rows and forPath returns references to them, so a copy of a row is no substitute
// where its identity counts: both Shell rows carry the same name, and indentUnit knows a makefile
// by the address alone.
std::span<const LanguageSpec> languages() {
    using Family = LanguageSpec::Family;
    // The signs of line comments come first, then the opening and the closing sign of a block. PHP
    // lists two line signs; Python has one and no block. In the Lua row the block opening begins
    // with the line sign itself, so the longer of the two has to be tried first when they are
    // read.
    static const LanguageSpec::Comments slashes = {{"//"}, "/*", "*/"};
    // Shared by the two Shell rows, one for scripts and one for makefiles, so a word added here
    // counts in both. Apart from their names and extensions the rows differ in multilineQuotes,
    // which only the one for scripts sets.
    static const char* const shellKeywords =
        "if then else elif fi for while until do done case esac function in select time return exit export local readonly "
        "declare unset shift source alias echo printf read set cd eval exec trap true false";
    // A row states only what departs from the defaults of LanguageSpec. Its fields have to keep
    // the order in which the struct declares them, as C++ demands of designated initialisers.
    // Neighbouring literals are joined with nothing between them, so each but the last needs a
    // blank at its end: without it infix and init in the Kotlin row would become one word,
    // infixinit. Extensions are in lower case because forPath lowers what it looks up; file names
    // keep their case, which is why Makefile and makefile are both listed.
    static const LanguageSpec table[] = {
        {.name = "Kotlin", .extensions = "kt kts",
         .keywords = "abstract actual annotation as break by catch class companion const constructor continue crossinline "
                     "data delegate do dynamic else enum expect external false final finally for fun get if import in infix "
                     "init inline inner interface internal is lateinit noinline null object open operator out override "
                     "package private protected public reified return sealed set super suspend tailrec this throw true try "
                     "typealias typeof val value var vararg when where while field it",
         .defKeywords = "fun", .comments = slashes, .tripleQuotes = true, .annotations = true},
        {.name = "Java", .extensions = "java aidl",
         .keywords = "abstract assert break case catch class const continue default do else enum extends final finally for "
                     "goto if implements import instanceof interface native new package private protected public return "
                     "static strictfp super switch synchronized this throw throws transient try volatile while true false "
                     "null record sealed permits yield non-sealed",
         .typeKeywords = "boolean byte char double float int long short void var",
         .comments = slashes, .tripleQuotes = true, .annotations = true, .declByShape = true},
        {.name = "Swift", .extensions = "swift",
         .keywords = "actor any as associatedtype async await break case catch class continue convenience default defer "
                     "deinit didSet do dynamic else enum extension fallthrough false fileprivate final for func get guard if "
                     "import in indirect infix init inout internal is isolated lazy let mutating nil nonisolated nonmutating "
                     "open operator optional override postfix precedencegroup prefix private protocol public repeat required "
                     "rethrows return self Self set some static struct subscript super switch throw throws true try typealias "
                     "unowned var weak where while willSet consuming borrowing macro",
         .defKeywords = "func", .comments = slashes, .quotes = "\"", .tripleQuotes = true, .annotations = true,
         .preprocessor = true},
        {.name = "JavaScript", .extensions = "js jsx ts tsx mjs cjs mts cts vue svelte",
         .keywords = "abstract any as async await boolean break case catch class const constructor continue debugger declare "
                     "default delete do else enum export extends false finally for from function get if implements import in "
                     "infer instanceof interface is keyof let module namespace never new null number object of package "
                     "private protected public readonly require return satisfies set static string super switch symbol this "
                     "throw true try type typeof undefined unique unknown var void while with yield",
         .defKeywords = "function", .comments = slashes, .quotes = "\"'`", .multilineQuotes = "`", .annotations = true,
         .patterns = true, .templates = true},
        {.name = "Python", .extensions = "py pyi pyw bzl bazel", .fileNames = "BUILD WORKSPACE",
         .keywords = "False None True and as assert async await break case class continue def del elif else except finally "
                     "for from global if import in is lambda match nonlocal not or pass raise return self try while with "
                     "yield",
         .defKeywords = "def class", .comments = {{"#"}}, .tripleQuotes = true, .annotations = true},
        {.name = "Go", .extensions = "go",
         .keywords = "break case chan const continue default defer else fallthrough for func go goto if import interface map "
                     "package range return select struct switch type var true false nil iota any",
         .typeKeywords = "bool byte complex64 complex128 error float32 float64 int int8 int16 int32 int64 rune string uint "
                         "uint8 uint16 uint32 uint64 uintptr",
         .defKeywords = "func", .comments = slashes, .quotes = "\"'`", .multilineQuotes = "`", .rawQuotes = "`",
         .goReceivers = true},
        {.name = "Rust", .extensions = "rs",
         .keywords = "as async await break const continue crate dyn else enum extern false fn for if impl in let loop match "
                     "mod move mut pub ref return self Self static struct super trait true type unsafe use where while union "
                     "macro_rules",
         .typeKeywords = "bool char f32 f64 i8 i16 i32 i64 i128 isize str u8 u16 u32 u64 u128 usize",
         .defKeywords = "fn", .comments = slashes, .multilineQuotes = "\"", .lifetimes = true,
         .rawStrings = LanguageSpec::RawStrings::Rust},
        {.name = "C/C++", .extensions = "c h cc cpp cxx hpp hh hxx m mm inl metal glsl vert frag",
         .keywords = "alignas alignof and asm break case catch class co_await co_return co_yield concept const const_cast "
                     "consteval constexpr constinit continue decltype default delete do dynamic_cast else enum explicit "
                     "export extern false final for friend goto if inline mutable namespace new noexcept not nullptr operator "
                     "or override private protected public register reinterpret_cast requires return sizeof static "
                     "static_assert static_cast struct switch template this thread_local throw true try typedef typeid "
                     "typename union using virtual volatile while NULL nil self super id instancetype YES NO",
         .typeKeywords = "auto bool char char8_t char16_t char32_t double float int long short signed unsigned void wchar_t "
                         "size_t BOOL",
         .comments = slashes, .annotations = true, .preprocessor = true, .declByShape = true,
         .rawStrings = LanguageSpec::RawStrings::Cpp},
        {.name = "C#", .extensions = "cs",
         .keywords = "abstract as async await base break case catch checked class const continue default delegate do else "
                     "enum event explicit extern false finally fixed for foreach get goto if implicit in interface internal "
                     "is lock namespace new null operator out override params partial private protected public readonly "
                     "record ref return sealed set sizeof stackalloc static struct switch this throw true try typeof "
                     "unchecked unsafe using virtual volatile when where while yield",
         .typeKeywords = "bool byte char decimal double dynamic float int long object sbyte short string uint ulong ushort "
                         "var void",
         .comments = slashes, .preprocessor = true, .declByShape = true},
        {.name = "Dart", .extensions = "dart",
         .keywords = "abstract as assert async await base break case catch class const continue covariant default deferred do "
                     "else enum export extends extension external factory false final finally for get hide if implements "
                     "import in interface is late library mixin new null on operator part required rethrow return sealed set "
                     "show static super switch sync this throw true try typedef when while with yield",
         .typeKeywords = "bool double dynamic int num var void",
         .comments = slashes, .tripleQuotes = true, .annotations = true, .declByShape = true},
        {.name = "Groovy", .extensions = "gradle groovy", .fileNames = "Jenkinsfile",
         .keywords = "abstract as assert break case catch class const continue def default do else enum extends false final "
                     "finally for goto if implements import in instanceof interface native new null package private protected "
                     "public return static super switch synchronized this throw throws trait transient true try volatile "
                     "while",
         .typeKeywords = "boolean byte char double float int long short void var",
         .defKeywords = "def", .comments = slashes, .tripleQuotes = true, .annotations = true},
        {.name = "Ruby", .extensions = "rb podspec gemspec rake", .fileNames = "Podfile Gemfile Fastfile Rakefile Appfile",
         .keywords = "alias and begin break case class def defined? do else elsif end ensure false for if in module next nil "
                     "not or redo rescue retry return self super then true undef unless until when while yield require "
                     "include attr_accessor",
         .defKeywords = "def class module", .comments = {{"#"}}},
        {.name = "PHP", .extensions = "php",
         .keywords = "abstract and array as break callable case catch class clone const continue declare default do echo else "
                     "elseif empty enddeclare endfor endforeach endif endswitch endwhile enum extends false final finally fn "
                     "for foreach function global goto if implements include include_once instanceof insteadof interface "
                     "isset list match namespace new null or print private protected public readonly require require_once "
                     "return static switch throw trait true try unset use var while xor yield",
         .defKeywords = "function", .comments = {{"//", "#"}, "/*", "*/"}, .dollarVars = true},
        {.name = "Shell", .extensions = "sh bash zsh fish command",
         .fileNames = "Dockerfile gradlew .zshrc .bashrc .bash_profile", .nameStart = "Dockerfile",
         .keywords = shellKeywords, .comments = {{"#"}}, .quotes = "\"'`", .multilineQuotes = "\"'", .rawQuotes = "'",
         .shellWords = true, .dollarVars = true},
        // Outside of its commands a quote is a letter: $(error You don't have it)
        {.name = "Shell", .extensions = "mk", .fileNames = "Makefile makefile GNUmakefile",
         .keywords = shellKeywords, .comments = {{"#"}}, .quotes = "\"'`", .rawQuotes = "'",
         .shellWords = true, .dollarVars = true},
        {.name = "SQL", .extensions = "sql",
         .keywords = "add all alter and as asc begin between by case check column commit constraint create cross database "
                     "default delete desc distinct drop else end exists foreign from full group having if in index inner "
                     "insert into is join key left like limit not null offset on or order outer primary references right "
                     "rollback select set table then transaction union unique update values view when where with",
         .typeKeywords = "bigint blob boolean char date datetime decimal double float int integer real text time timestamp "
                         "varchar",
         .comments = {{"--"}, "/*", "*/"}, .caseInsensitive = true},
        {.name = "CSS", .extensions = "css scss less sass",
         .keywords = "important inherit initial unset none auto",
         .comments = slashes, .annotations = true, .bareAddresses = true},
        {.name = "Lua", .extensions = "lua",
         .keywords = "and break do else elseif end false for function goto if in local nil not or repeat return then true "
                     "until while",
         .defKeywords = "function", .comments = {{"--"}, "--[[", "]]"}},
        {.name = "Protobuf", .extensions = "proto",
         .keywords = "syntax package import option message enum service rpc returns repeated optional required oneof map "
                     "reserved extend extensions stream true false public weak",
         .typeKeywords = "bool bytes double fixed32 fixed64 float int32 int64 sfixed32 sfixed64 sint32 sint64 string uint32 "
                         "uint64",
         .comments = slashes},
        {.name = "JSON", .extensions = "json json5 jsonc webmanifest map arb",
         .keywords = "true false null",
         .comments = slashes, .quotes = "\"", .propertyKeys = true},
        {.name = "CMake", .extensions = "cmake", .fileNames = "CMakeLists.txt",
         .keywords = "if else elseif endif foreach endforeach while endwhile function endfunction macro endmacro set return "
                     "include ON OFF TRUE FALSE AND OR NOT",
         .comments = {{"#"}}, .quotes = "\"", .dollarVars = true},

        // These have scanners with rules of their own.
        {.name = "XML", .family = Family::markup,
         .extensions = "xml html htm xhtml svg plist storyboard xib iml xsd xsl xslt pom csproj jsp vsdx"},
        {.name = "YAML", .family = Family::yaml, .extensions = "yaml yml"},
        {.name = "Markdown", .family = Family::markdown, .extensions = "md markdown mdx"},
        {.name = "Config", .family = Family::keyValue,
         .extensions = "properties ini toml cfg conf env pro gitconfig editorconfig lock",
         .fileNames = ".gitignore .gitattributes .gitmodules", .nameStart = ".env"},
    };
    // The last four rows set a family, and highlightLine sends them to the scanners for markup,
    // YAML, Markdown and key-value texts. Of the scanners only scanCode is given the spec, so
    // keywords or quotes added to one of these four rows would not change its colours.
    return table;
}

// An index over the table. The values point at rows of the static array, so nothing is owned and
// nothing has to be freed. The keys are whole file names and whole extensions; beginnings of names
// cannot be looked up this way and are left to a search through the rows in forPath.
struct Names {
    QHash<QString, const LanguageSpec*> byFileName, byExtension;

    Names() {
        for (const LanguageSpec& language : languages()) {
            // insert replaces an entry that is there already: if two rows listed the same name or
            // extension, the later row would win without a message. An extension that moves to
            // another language therefore has to leave its old row.
            for (const QString& name : split(language.fileNames)) byFileName.insert(name, &language);
            for (const QString& extension : split(language.extensions)) byExtension.insert(extension, &language);
        }
    }
};

}  // namespace

// Takes the words in the form the table uses. `longest` is measured in UTF-16 units, the same
// measure that contains applies to the word it is asked for.
WordSet::WordSet(const char* text) {
    for (const QString& word : split(text)) {
        words.insert(word);
        longest = std::max(longest, word.size());
    }
}

// Finds whole words only, and minds their case: a list in lower case does not contain SELECT, so a
// caller that ignores case has to lower the word first. The length is tested before the hash is
// computed. In a set of the Lua keywords the longest is function with 8 units, so a name of 9 or
// more is turned down without being hashed.
bool WordSet::contains(QStringView word) const {
    // fromRawData wraps the units of the view without copying them. That is enough for a lookup,
    // as the string is gone before the view can be; it must not be stored.
    return word.size() <= longest && words.contains(QString::fromRawData(word.data(), word.size()));
}

// The one description outside the table, so no file name or extension leads to it directly. Its
// family makes highlightLine return no spans and leave the state alone, and makes highlightLines
// return no list at all, even for a text that has lines. Being static, it has one address, like
// the rows.
const LanguageSpec& LanguageSpec::text() {
    static const LanguageSpec text = {.name = "Text", .family = Family::plain};
    return text;
}

// Always gives a description, with text() for what nothing matches. The steps go from the most
// exact to the loosest: CMakeLists.txt is found by its whole name, although txt is in no row;
// Dockerfile.dev has an extension that no row lists and is found by its beginning; .env.json is
// JSON and not Config, since the extension is asked before the beginning.
const LanguageSpec& LanguageSpec::forPath(const QString& path) {
    // Built at the first call and only read afterwards. C++ lets one thread initialise it while
    // others that arrive meanwhile wait.
    static const Names names;
    const QString name = lastName(path);
    // value gives a null pointer for a missing key and adds nothing to the hash. The case has to
    // fit here: MAKEFILE is not found and ends as plain text.
    if (const LanguageSpec* language = names.byFileName.value(name)) return *language;
    // Lowered to fit the keys, so README.MD and readme.md are both Markdown.
    if (const LanguageSpec* language = names.byExtension.value(lower(extension(name)))) return *language;
    // Two rows have a nameStart, Shell and Config. Any name starts with an empty text, so without
    // the test of the first character the first row, Kotlin, would claim every name that gets this
    // far. If more than one beginning fitted, the earlier row would win, unlike in the hashes.
    for (const LanguageSpec& language : languages())
        if (*language.nameStart && name.startsWith(QLatin1String(language.nameStart))) return language;
    return text();
}

}  // namespace qorv
