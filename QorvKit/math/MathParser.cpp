/*
 * Turns the source of a formula into its tree by recursive descent, with one position that moves
 * forward through the text. Tokens are not stored: they are read at the position when wanted. A
 * list gathers nodes up to a token that ends it and leaves that token unread, so that its caller
 * can judge whether it fits there. Scripts, primes and \limits change the node already at the end
 * of the list. A failure is thrown as a MathError with its place in the source, and no part of the
 * tree comes back.
 */
#include "math/MathParser.h"

#include "math/MathCommands.h"

#include "platform/text/text.h"

#include <QRegularExpression>

namespace qorv {

namespace {

struct Token {
    enum class Kind { character, command, end } kind = Kind::end;
    char32_t character = 0;
    QString name;                                      // of a command, without its backslash
    Range range;

    bool is(char32_t c) const { return kind == Kind::character && character == c; }
    bool isCommand(const char* wanted) const { return kind == Kind::command && name == QLatin1StringView(wanted); }
    bool isLineBreak() const { return isCommand("\\") || isCommand("newline") || isCommand("cr"); }
    // list stops at these without taking them, since its caller alone knows whether a row, a fence
    // or an environment is open. argument refuses them too.
    bool endsList() const {
        return isLineBreak() || isCommand("end") || isCommand("right") || isCommand("middle") || isCommand("hline");
    }
    // None of these can be an argument by itself. "{" is absent because it opens one, and "]"
    // because its meaning depends on endsAtBracket.
    bool isSyntax() const { return kind == Kind::character && (is('}') || is('$') || is('&') || is('^') || is('_')); }
};

bool isLetter(QChar c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool isDigit(QChar c) { return c >= '0' && c <= '9'; }

class Reader {
   public:
    explicit Reader(const QString& source) : source(source) {}

    MathList formula(bool isDisplay) {
        std::vector<MathList> lines = {list()};
        for (;;) {
            const Token next = take();
            if (next.kind == Token::Kind::end) break;
            if (next.isLineBreak()) {
                skipRowSpace();
                lines.push_back(list());
            } else if (next.isCommand("right")) {
                throw MathError{"\\right without \\left", next.range};
            } else if (next.isCommand("middle")) {
                throw MathError{"\\middle outside \\left…\\right", next.range};
            } else if (next.isCommand("end")) {
                throw MathError{"\\end without \\begin", next.range};
            } else if (next.isCommand("hline")) {
                throw MathError{"\\hline outside an array", next.range};
            } else {
                // "$", "&" and "}" are all that can arrive here: "^" and "_" are taken by list,
                // "]" ends no list at this level, and the commands that end one are handled above.
                throw MathError{next.is('$')   ? "$ inside mathematics"
                                : next.is('&') ? "& outside an array"
                                               : "Unmatched }",
                                next.range};
            }
        }
        MathList whole;
        if (lines.size() == 1) {
            whole = std::move(lines.front());
        } else {
            // lines has one entry more than there are rows, for the rule below the last. A
            // trailing "\\" counts here: "a\\" gives two rows, the second empty, and three zeros.
            MathArray rows{.env = "lines", .lines = std::vector<int>(lines.size() + 1)};
            for (auto& line : lines) rows.rows.push_back({std::move(line)});
            whole.push_back(std::move(rows));
        }
        // A \tag may stand deep inside the formula. It is kept aside until now because it has to
        // be the last node of the whole, and because isDisplay is known here and not in command.
        if (tag) {
            if (!isDisplay) throw MathError{"\\tag works only in displayed formulas", tagRange};
            whole.push_back(std::move(*tag));
        }
        return whole;
    }

   private:
    // Bounds every recursion.
    struct Nested {
        explicit Nested(Reader& reader) : reader(reader) {
            // The check comes before the count is raised, as a constructor that throws gets no
            // destructor to lower it again. A plain "{" costs one level and "x^{" two, one for the
            // argument and one for its list.
            if (reader.depth == 100) throw MathError{"Formula nested too deeply", {reader.at, reader.at}};
            reader.depth++;
        }
        ~Nested() { reader.depth--; }
        Nested(const Nested&) = delete;
        Reader& reader;
    };
    // "]" ends a list only directly in the index of a root.
    struct Brackets {
        // Keeps the old value and puts it back, so the constructs can nest. In "\sqrt[{a]b}]{x}"
        // the braces switch the flag off, the first "]" is an ordinary character, and the second
        // one ends the index.
        Brackets(Reader& reader, bool endList) : reader(reader), before(reader.endsAtBracket) { reader.endsAtBracket = endList; }
        ~Brackets() { reader.endsAtBracket = before; }
        Brackets(const Brackets&) = delete;
        Reader& reader;
        bool before;
    };

    // ---- Tokens ----

    void skipSpace() {
        for (; at < source.size(); at++) {
            // The minus one makes up for the at++ of the loop: the next round sees the line feed
            // itself, or at lands exactly on the size of the source.
            if (source[at] == '%') at = lineEnd() - 1;                         // a comment
            else if (source[at] != ' ' && source[at] != '\t' && source[at] != '\n' && source[at] != '\r') return;
        }
    }

    int lineEnd() const {
        const auto feed = source.indexOf('\n', at);
        return int(feed < 0 ? source.size() : feed);
    }

    // Neither skips blanks nor moves at. text relies on that, because blanks and "%" are tokens to
    // it.
    Token tokenAt(int place) const {
        Token token{.range = {place, place}};
        if (place >= source.size()) return token;
        int end = place;
        // Reads one code point and moves end by one or two units, so no pair is cut in half. A
        // surrogate without its partner becomes U+FFFD.
        const auto scalar = [&] {
            const QChar unit = source[end++];
            if (!unit.isSurrogate()) return char32_t(unit.unicode());
            if (unit.isHighSurrogate() && end < source.size() && source[end].isLowSurrogate())
                return QChar::surrogateToUcs4(unit, source[end++]);
            return char32_t(0xFFFD);
        };
        if (source[place] == '\\') {
            token.kind = Token::Kind::command;
            end++;
            if (end < source.size() && isLetter(source[end])) {
                while (end < source.size() && isLetter(source[end])) end++;
            } else if (end < source.size()) {
                // Called just to move end: the character behind the backslash may take two units.
                scalar();
            }
            // A run of letters, or exactly one other character: "\alpha2" gives "alpha" and "\{"
            // gives "{". A backslash that ends the source gives an empty name.
            token.name = source.sliced(place + 1, end - place - 1);
        } else {
            token.kind = Token::Kind::character;
            token.character = scalar();
        }
        token.range.to = end;
        return token;
    }

    Token peek() {
        // Blanks and comments are passed for good, even if the caller then leaves the token
        // unread. takeIf does the same when it finds another character.
        skipSpace();
        return tokenAt(at);
    }
    Token take() {
        const Token token = peek();
        at = token.range.to;
        return token;
    }
    bool takeIf(char32_t c) {
        const Token token = peek();
        if (token.is(c)) at = token.range.to;
        return token.is(c);
    }

    QString textOf(Range range) const { return source.sliced(range.from, range.length()); }
    MathError missingArgument(Range wants) const { return {"Missing argument for " + textOf(wants), wants}; }

    // "\\[2pt]": the space between rows does not count. But a row may begin with an interval.
    void skipRowSpace() {
        // Needs a number and a unit, so "[2pt]" goes but a row that starts with "[0,1]" keeps it.
        // The possessive quantifiers never go back, so a text that does not fit fails quickly.
        static const QRegularExpression length(
            "^\\[\\s*+[+-]?+(?=[0-9.])[0-9]*+(?:\\.[0-9]*+)?+\\s*+(?:pt|em|ex|mm|cm|in|mu|px|pc|bp)\\s*+\\]");
        skipSpace();
        const QStringView next = QStringView(source).sliced(at).first(std::min<qsizetype>(40, source.size() - at));
        // Without a match the length is 0 and at stays where it is.
        at += int(length.match(next).capturedLength());
    }

    // ---- Lists ----

    MathList list() {
        const Nested nested(*this);
        MathList nodes;
        for (;;) {
            // Each round returns or takes at least one token, so the loop comes to an end. An
            // empty list is valid, as in "{}" or between two "&".
            const Token next = peek();
            if (next.kind == Token::Kind::end || next.is('}') || next.is('$') || next.is('&') ||
                (endsAtBracket && next.is(']')) || next.endsList())
                return nodes;
            if (next.is('\'')) {
                primes(next.range, nodes);
            } else if (next.is('^') || next.is('_')) {
                at = next.range.to;
                script(next, nodes);
            } else if (auto node = item(nodes)) {
                nodes.push_back(std::move(*node));
            }
        }
    }

    // One thing of a list; none where a command only changed what stands before it.
    std::optional<MathNode> item(MathList& before) {
        const Token next = take();
        if (next.kind == Token::Kind::end) return {};
        if (next.kind == Token::Kind::command) return command(next, before);
        if (next.is('{')) return MathGroup{bracedList(next.range)};
        // A quarter of an em, at 18 units to the em.
        if (next.is('~')) return MathSpace{4.5};
        // A number is one atom, so "12^2" raises the whole 12. A dot belongs to it only before
        // another digit: "3.14" is one atom, while "3." leaves the dot to be read as a sign of its
        // own.
        if (isDigit(source[next.range.from])) {
            while (at < source.size() &&
                   (isDigit(source[at]) || (source[at] == '.' && at + 1 < source.size() && isDigit(source[at + 1]))))
                at++;
            return MathAtom{MathClass::ord, textOf({next.range.from, at})};
        }
        if (const auto op = MathCommands::op(next.character)) return *op;
        auto sign = MathCommands::character(next.character);
        return MathAtom{sign.kind, sign.text};
    }

    MathList argument(Range wants) {
        const Token next = peek();
        if (next.kind == Token::Kind::end || next.endsList() || next.isSyntax() || (endsAtBracket && next.is(']')))
            throw missingArgument(wants);
        if (next.is('{')) {
            at = next.range.to;
            return bracedList(next.range);
        }
        // item would take the whole run of digits. "\frac12" needs them apart, as 1 over 2.
        if (next.kind == Token::Kind::character && next.character >= '0' && next.character <= '9') {  // "x^23" raises the 2 alone
            at = next.range.to;
            return {MathAtom{MathClass::ord, textOf(next.range)}};
        }
        // item gets an empty list rather than the nodes before the command, so a \limits in an
        // argument cannot reach outside it. A command that makes no node leaves the argument
        // empty.
        MathList nodes;
        if (auto node = item(nodes)) nodes.push_back(std::move(*node));
        return nodes;
    }
    MathList nestedArgument(Range wants) {
        // In "\sqrt\sqrt\sqrt x" an argument leads to the next one without any list between them,
        // so list alone would not count this depth.
        const Nested nested(*this);
        return argument(wants);
    }

    // Behind the opening brace.
    MathList bracedList(Range brace) {
        const Brackets brackets(*this, false);
        MathList nodes = list();
        // The list may have stopped at something else, such as "&" or \right. The error then
        // points to the opening brace, not to the place where reading stopped.
        if (!takeIf('}')) throw MathError{"Missing } for this {", brace};
        return nodes;
    }

    // Takes the last node as the base. Its scripts stay with it.
    static MathScripts scriptsOn(MathList& nodes) {
        // A script with nothing before it gets an empty group, which keeps the rule that a base is
        // exactly one node.
        if (nodes.empty()) return {{MathGroup{}}, {}, {}};
        MathNode last = std::move(nodes.back());
        nodes.pop_back();
        // In "x_1^2" the second mark finds the node that the first one made and fills its other
        // place, so both scripts end up on one base, in either order.
        if (auto* scripts = std::get_if<MathScripts>(&last)) return std::move(*scripts);
        MathScripts fresh;
        fresh.base.push_back(std::move(last));
        return fresh;
    }

    void script(const Token& mark, MathList& nodes) {
        MathList words = nestedArgument(mark.range);
        const bool isUpper = mark.is('^');
        MathScripts scripts = scriptsOn(nodes);
        auto& place = isUpper ? scripts.sup : scripts.sub;
        // "x^a^b" fails here because the first mark has filled the place. "{x^a}^b" is fine: its
        // last node is a group, which becomes the base of new scripts.
        if (place) throw MathError{isUpper ? "Double superscript" : "Double subscript", mark.range};
        place = std::move(words);
        nodes.push_back(std::move(scripts));
    }

    // The first prime is still unread when this is called. All primes and a "^" right behind them
    // make one superscript: "f''^2" gets ′, ′ and 2 in a single list. In "f^2'" the place is
    // already filled, which is an error.
    void primes(Range first, MathList& nodes) {
        MathList words;
        while (takeIf('\'')) words.push_back(MathAtom{MathClass::ord, "′"});
        if (const Token next = peek(); next.is('^')) {
            at = next.range.to;
            for (auto& node : nestedArgument(next.range)) words.push_back(std::move(node));
        }
        MathScripts scripts = scriptsOn(nodes);
        if (scripts.sup) throw MathError{"Double superscript", first};
        scripts.sup = std::move(words);
        nodes.push_back(std::move(scripts));
    }

    // ---- Commands ----

    std::optional<MathNode> command(const Token& command, MathList& before) {
        using namespace MathCommands;
        // The tests run in order, so a name found in several tables belongs to the first. A branch
        // that returns nothing adds no node to the list.
        const QString& name = command.name;
        const Range range = command.range;
        if (auto sign = symbol(name)) return MathAtom{sign->kind, sign->text};
        if (auto found = op(name)) return *found;
        if (const auto width = space(name)) return MathSpace{*width};
        if (const auto kind = accent(name)) return MathAccented{*kind, nestedArgument(range)};
        if (const auto variant = alphabet(name)) return MathAlphabet{*variant, nestedArgument(range)};
        // A switch holds up to the end of the list it stands in. The inner list takes the
        // remaining nodes and leaves the ending token, at which the outer list ends as well. level
        // and \color do the same: in "{a \color{red} b} c" the body is b alone.
        if (const auto variant = alphabetSwitch(name)) return MathAlphabet{*variant, list()};
        if (const auto variant = textAlphabet(name)) {
            MathList pieces = textArgument(*variant, range);
            // A command can return one node only, so several pieces need a group. Empty text
            // becomes an empty group.
            if (pieces.size() == 1) return std::move(pieces.front());
            return MathGroup{std::move(pieces)};
        }
        if (const auto kind = atomClass(name)) return MathClassed{*kind, nestedArgument(range)};
        if (const auto found = level(name)) return MathStyled{*found, list()};
        if (const auto big = bigSize(name)) return MathBig{big->size, big->kind, delimiterAfter(range)};
        if (const auto kind = fraction(name)) {
            MathList num = nestedArgument(range);
            return MathFraction{*kind, std::move(num), nestedArgument(range)};
        }
        if (name == "sqrt") return root(range);
        if (name == "left") return fenced(range);
        if (name == "begin") return environment(range);
        if (name == "substack") return stackedLines(range);
        if (name == "operatorname") {
            // The star has to be taken first, or it would be read as the argument.
            const MathLimits limits = takeIf('*') ? MathLimits::display : MathLimits::never;
            return MathOperator{operatorText(nestedArgument(range)), false, limits};
        }
        // classOf counts a group as ord, so the room on both sides is written out as spaces.
        if (name == "bmod") return MathGroup{{MathSpace{5}, MathText{MathVariant::normal, "mod"}, MathSpace{5}}};
        if (name == "pmod") return modulus(nestedArgument(range));
        if (name == "limits" || name == "nolimits" || name == "displaylimits") {
            // Works on an operator directly before it. Once a script is attached the last node is
            // a MathScripts, and the command then changes nothing and raises no error.
            if (auto* last = before.empty() ? nullptr : std::get_if<MathOperator>(&before.back()))
                last->limits = name == "limits"     ? MathLimits::always
                               : name == "nolimits" ? MathLimits::never
                                                    : MathLimits::display;
            return {};
        }
        if (name == "not") return negation();
        if (name == "overset" || name == "underset" || name == "stackrel") {
            // The first argument is the small one, above or below, and the second is the base.
            // \stackrel differs from \overset in isRelation alone, which makes classOf answer rel
            // whatever the base is.
            MathStack stack{.isRelation = name == "stackrel"};
            (name == "underset" ? stack.under : stack.over) = nestedArgument(range);
            stack.base = nestedArgument(range);
            return stack;
        }
        if (name == "color") {
            const auto colour = color(bracedName(range));
            return MathColored{colour, list()};
        }
        if (name == "textcolor") {
            const auto colour = color(bracedName(range));
            return MathColored{colour, nestedArgument(range)};
        }
        if (name == "xrightarrow" || name == "xleftarrow") {
            const char* sign = name == "xrightarrow" ? "⟶" : "⟵";
            // The optional bracket comes first in the source but goes below: "\xrightarrow[n]{f}"
            // has n under the arrow and f over it.
            MathStack arrow{.under = bracketed(), .base = {MathAtom{MathClass::rel, sign}}, .isRelation = true};
            arrow.over = nestedArgument(range);
            return arrow;
        }
        if (name == "hspace") {
            takeIf('*');
            return MathSpace{widthOf(bracedName(range))};
        }
        // The argument is read just to get past it, so a missing brace is still an error.
        if (name == "label" || name == "vphantom") return bracedName(range), std::nullopt;
        if (name == "nonumber" || name == "notag") return {};
        if (name == "boxed") return MathBoxed{nestedArgument(range)};
        if (name == "phantom" || name == "hphantom") return MathPhantom{nestedArgument(range)};
        if (name == "tag") {
            const bool hasParentheses = !takeIf('*');
            MathList words = textArgument(MathVariant::normal, range);
            // The tag belongs to the Reader and not to a row or list, so a second one is refused
            // wherever it stands.
            if (tag) throw MathError{"Only one \\tag in a formula", range};
            tag = MathTag{std::move(words), hasParentheses};
            tagRange = range;
            return {};
        }
        // Its arguments are not known either. They stay in the list: "\foo{x}" gives the unknown
        // command and then a group with x.
        return MathUnknown{'\\' + name};
    }

    // "(mod n)", with room before it.
    static MathGroup modulus(MathList words) {
        MathGroup group;
        group.body.push_back(MathSpace{12});
        group.body.push_back(MathAtom{MathClass::open, "("});
        group.body.push_back(MathText{MathVariant::normal, "mod"});
        group.body.push_back(MathSpace{6});
        std::ranges::move(words, std::back_inserter(group.body));
        group.body.push_back(MathAtom{MathClass::close, ")"});
        return group;
    }

    std::optional<MathList> bracketed() {
        const Token next = peek();
        // No bracket gives no value, while "[]" gives an empty list, so the two stay distinct in
        // the tree.
        if (!next.is('[')) return {};
        at = next.range.to;
        const Brackets brackets(*this, true);
        MathList words = list();
        if (!takeIf(']')) throw MathError{"Missing ] for this [", next.range};
        return words;
    }

    MathRoot root(Range range) {
        auto index = bracketed();
        return {std::move(index), nestedArgument(range)};
    }

    // In the units of MathSpace, with ten points to the em.
    static double widthOf(const QString& length) {
        static const QHash<QString, double> units = {{"mu", 1},   {"em", 18},  {"ex", 7.7}, {"pt", 1.8},
                                                     {"px", 1.4}, {"mm", 5.1}, {"cm", 51},  {"in", 130}};
        // The last two characters are the unit: "1cm" gives 1 × 51 units. An unknown unit or a
        // text that is no number gives 0. The limit holds for the number and not for the width, so
        // "200pt" becomes 50 × 1.8 = 90 units.
        const qsizetype number = std::max<qsizetype>(0, length.size() - 2);
        return std::clamp(length.first(number).toDouble(), -50.0, 50.0) * units.value(length.sliced(number), 0);
    }

    QString delimiterAfter(Range wants) {
        const Token next = peek();
        // Characters and commands are looked up apart, as "(" and "\{" are both allowed. The end
        // of the source has neither and leads to the same error.
        const auto found = next.kind == Token::Kind::command ? MathCommands::delimiter(next.name)
                           : next.kind == Token::Kind::character ? MathCommands::delimiter(next.character) : std::nullopt;
        if (!found) throw MathError{"Missing delimiter after " + textOf(wants), wants};
        at = next.range.to;
        return *found;
    }

    MathFenced fenced(Range left) {
        MathFenced pair{.left = delimiterAfter(left)};
        // A fence may stand in the index of a root. Without this a "]" in its body would end the
        // list, and \right would seem to be missing.
        const Brackets brackets(*this, false);
        pair.body = list();
        for (;;) {
            const Token next = take();
            if (next.isCommand("right")) {
                pair.right = delimiterAfter(next.range);
                return pair;
            }
            if (!next.isCommand("middle")) throw MathError{"Missing \\right for this \\left", left};
            // The parts around each \middle are joined in one flat body, with the MathMiddle nodes
            // marking the borders.
            pair.body.push_back(MathMiddle{delimiterAfter(next.range)});
            for (auto& node : list()) pair.body.push_back(std::move(node));
        }
    }

    // What stands below a sum in several lines.
    MathArray stackedLines(Range wants) {
        const Token brace = take();
        if (!brace.is('{')) throw missingArgument(wants);
        const Nested nested(*this);
        const Brackets brackets(*this, false);
        // lines starts with one entry and gets another with every row, so it stays one longer than
        // rows.
        MathArray rows{.env = "lines", .lines = {0}};
        for (;;) {
            rows.rows.push_back({list()});
            rows.lines.push_back(0);
            const Token next = take();
            if (next.is('}')) return rows;
            if (!next.isLineBreak()) throw MathError{"Missing } for this {", brace.range};
            skipRowSpace();
        }
    }

    // Those that look like another one.
    static QString usualName(const QString& environment) {
        static const QHash<QString, QString> names = {{"alignat", "align"}, {"alignat*", "align*"}, {"multline", "gather"},
                                                      {"multline*", "gather*"}, {"dcases", "cases"},
                                                      {"eqnarray", "array"}, {"eqnarray*", "array"}};
        return names.value(environment, environment);
    }

    // "[t]": which row stands beside what is around. Here the middle does.
    void skipPosition() {
        const Token next = peek();
        // Exactly these three are taken. A body that begins with another bracket, such as "[x]",
        // keeps it.
        const QString position = source.mid(next.range.from, 3);
        if (position == "[t]" || position == "[b]" || position == "[c]") at = next.range.from + 3;
    }

    MathArray environment(Range begin) {
        const QString name = bracedName(begin);
        // env holds the usual name, while name stays as written: the extra argument of alignat,
        // the columns of eqnarray and the comparison with \end depend on it.
        MathArray array{.env = usualName(name), .lines = {0}};
        if (!MathCommands::isEnvironment(array.env)) throw MathError{"Unknown environment " + name, {begin.from, at}};
        if (name == "array" || name == "aligned" || name == "gathered") skipPosition();
        if (name.startsWith("alignat")) bracedName(begin);     // the number of its columns
        if (name.startsWith("eqnarray")) {
            // The source of eqnarray names no columns. A brace here would already belong to its
            // first cell, so nothing is read.
            array.columns = {MathColumn::right, MathColumn::center, MathColumn::left};
        } else if (array.env == "array") {
            int braces = 0;                                                    // "@{…}" stands for room between two columns
            for (const QChar c : bracedName(begin)) {
                // In "c@{c}|r" the second c lies at depth 1 and is passed over, which leaves
                // center, rule and right.
                braces += (c == '{') - (c == '}');
                if (braces > 0) continue;
                if (c == 'l') array.columns.push_back(MathColumn::left);
                if (c == 'c') array.columns.push_back(MathColumn::center);
                if (c == 'r') array.columns.push_back(MathColumn::right);
                if (c == '|' || c == ':') array.columns.push_back(MathColumn::rule);
            }
        }
        const Brackets brackets(*this, false);
        std::vector<MathList> row;
        for (;;) {
            while (row.empty() && peek().isCommand("hline")) {
                take();
                array.lines.back()++;
            }
            row.push_back(list());
            const Token next = take();
            if (next.is('&')) continue;
            if (next.isLineBreak()) {
                skipRowSpace();
                array.rows.push_back(std::exchange(row, {}));
                array.lines.push_back(0);
                continue;
            }
            if (next.isCommand("hline")) throw MathError{"\\hline must start a row", next.range};
            if (!next.isCommand("end")) throw MathError{"Missing \\end{" + name + "}", begin};
            const QString ended = bracedName(next.range);
            // Compares the names as written: \begin{dcases} is not closed by \end{cases}, though
            // both give the same env.
            if (ended != name)
                throw MathError{"\\begin{" + name + "} ended by \\end{" + ended + "}", {next.range.from, at}};
            // The finished rows have added their entries to lines, so the empty row can go and
            // lines is still one longer than rows. An environment without any content keeps its
            // one empty row.
            if (!array.rows.empty() && row.size() == 1 && row.front().empty()) return array;        // behind a last "\\"
            array.rows.push_back(std::move(row));
            array.lines.push_back(0);
            return array;
        }
    }

    QString bracedName(Range wants) {
        const Token next = peek();
        if (!next.is('{')) throw missingArgument(wants);
        qsizetype end = next.range.to;
        // Counts raw braces without reading tokens, so one behind a backslash counts too.
        // "{a{b}c}" gives "a{b}c". If the count never falls to 0, end reaches the size of the
        // source and the error follows.
        for (int braces = 1; end < source.size(); end++) {
            braces += (source[end] == '{') - (source[end] == '}');
            if (braces == 0) break;
        }
        if (end == source.size()) throw MathError{"Missing } for this {", next.range};
        at = int(end) + 1;
        return trim(QStringView(source).sliced(next.range.to, end - next.range.to)).toString();
    }

    MathNode negation() {
        const Token next = peek();
        std::optional<MathCommands::Sign> sign;
        if (next.kind == Token::Kind::character && !next.is('{') && !next.isSyntax())
            sign = MathCommands::character(next.character);
        if (next.kind == Token::Kind::command) sign = MathCommands::symbol(next.name);
        // What follows has no sign to negate, for example a group or the end. It stays unread, and
        // the combining stroke stands alone as a relation.
        if (!sign) return MathAtom{MathClass::rel, QChar(0x338)};
        at = next.range.to;
        return MathAtom{sign->kind, MathCommands::negated(sign->text)};
    }

    static QString operatorText(const MathList& nodes) {
        QString words;
        for (const auto& node : nodes) {
            // In the name of an operator these two are a hyphen and a star, not signs of
            // arithmetic. Nodes of a kind not listed here, such as fractions or scripts, add
            // nothing to the name.
            if (const auto* atom = node.as<MathAtom>()) words += QString(atom->text).replace("−", "-").replace("∗", "*");
            if (const auto* text = node.as<MathText>()) words += text->text;
            if (const auto* group = node.as<MathGroup>()) words += operatorText(group->body);
            if (const auto* alphabet = node.as<MathAlphabet>()) words += operatorText(alphabet->body);
            if (const auto* classed = node.as<MathClassed>()) words += operatorText(classed->body);
            if (node.as<MathSpace>()) words += ' ';
        }
        return words;
    }

    // ---- Text ----

    MathList textArgument(MathVariant variant, Range wants) {
        const Token next = take();
        // Without braces one character is the whole text. A command cannot take its place and
        // counts as a missing argument.
        if (next.kind != Token::Kind::character || next.isSyntax()) throw missingArgument(wants);
        MathList pieces;
        if (next.is('{')) text(variant, next.range, pieces);
        else pieces.push_back(MathText{variant, QString::fromUcs4(&next.character, 1)});
        return pieces;
    }

    // Behind its opening brace; blanks count here.
    void text(MathVariant variant, Range brace, MathList& pieces) {
        const Nested nested(*this);
        QString words;
        // Has to run before anything else is added to pieces, or the words gathered so far would
        // land behind it. Empty words make no piece.
        const auto flush = [&] {
            if (!words.isEmpty()) pieces.push_back(MathText{variant, std::exchange(words, {})});
        };
        for (;;) {
            const Token next = tokenAt(at);
            if (next.kind == Token::Kind::end) throw MathError{"Missing } for this {", brace};
            at = next.range.to;
            if (next.kind == Token::Kind::command) {
                textCommand(next, words, pieces, flush);
            } else if (next.is('}')) {
                return flush();
            } else if (next.is('{')) {
                flush();
                // Inner braces add to the same pieces and make no group: "a{b}c" gives three texts
                // in a row.
                text(variant, next.range, pieces);
            } else if (next.is('$')) {
                flush();
                const Brackets brackets(*this, false);
                // "$" ends any list, so the formula stops at its own closing sign. Reading goes on
                // right behind that sign, and a blank there counts as text again.
                for (auto& node : list()) pieces.push_back(std::move(node));
                if (!takeIf('$')) throw MathError{"Missing $ for this $", next.range};
            } else if (next.is('%')) {
                // Stops on the line feed, which the next round reads as a character of the text.
                at = lineEnd();
            } else if (next.is('-')) {
                // at is already behind the first dash, so the two units after it decide. "----"
                // gives "—" and then "-".
                const int dashes = source.mid(at, 2) == "--" ? 3 : source.mid(at, 1) == "-" ? 2 : 1;
                at += dashes - 1;
                words += dashes == 3 ? "—" : dashes == 2 ? "–" : "-";
            } else if (next.is('~')) {
                words += QChar(QChar::Nbsp);
            } else if (isWhite(next.character)) {
                // A run of blanks becomes one. After a flush words is empty, so a blank behind a
                // formula is kept.
                if (!words.endsWith(' ')) words += ' ';
            } else {
                words += QString::fromUcs4(&next.character, 1);
            }
        }
    }

    template <class Flush>
    void textCommand(const Token& command, QString& words, MathList& pieces, Flush flush) {
        const QString& name = command.name;
        if (const auto variant = MathCommands::textAlphabet(name)) {
            flush();
            for (auto& piece : textArgument(*variant, command.range)) pieces.push_back(std::move(piece));
            return;
        }
        // The test of the size keeps out the empty name, which contains would find in any string.
        if (name.size() == 1 && QString("$%&#_{} ").contains(name)) words += name;
        else if (name == "textbackslash") words += '\\';
        else if (name == "ldots" || name == "dots" || name == "textellipsis") words += "…";
        else if (name != "\\" && name != "newline") {
            // A line break in text leaves nothing behind. What remains is a space or an unknown
            // command, and either is a node of its own.
            flush();
            if (const auto width = MathCommands::space(name)) pieces.push_back(MathSpace{*width});
            else pieces.push_back(MathUnknown{'\\' + name});
        }
        // Blanks behind letters merely end the name: "\ldots b" gives "…b", but "\% b" keeps its
        // blank. The return above passes this by, so a blank behind a styled argument is kept as
        // well.
        if (name.isEmpty() || isLetter(name[0]))
            while (at < source.size() && QStringView(u" \t\n\f\r").contains(source[at])) at++;
    }

    // A reference, so the string has to outlive the Reader.
    const QString& source;
    int at = 0;                                        // in UTF-16 units, as errors tell it
    int depth = 0;
    // Set through Brackets alone, so that it returns to its old value even when an error is
    // thrown.
    bool endsAtBracket = false;
    std::optional<MathTag> tag;
    // Has a meaning only while tag holds a value.
    Range tagRange;
};

}  // namespace

// A new Reader for each call: no position, depth or tag of an earlier formula is left over, even
// after an error.
MathList MathParser::parse(const QString& source, bool isDisplay) { return Reader(source).formula(isDisplay); }

}  // namespace qorv
