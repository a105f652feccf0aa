/*
 * Turns the source of a formula into MathML for a browser. MathML::write() has the source parsed
 * into a tree, and a Writer walks it, appending markup to one string in document order. node()
 * picks the overload for a node, and the overloads come back to node() through list(), row() or
 * child() for their contents. A Context goes down by value and mirrors the style that the browser
 * will have at that place, so decisions about limits and sizes agree with it. The source is kept
 * inside the result as an annotation.
 */
#include "math/MathML.h"

#include "math/MathGlyphs.h"
#include "math/MathParser.h"
#include "math/MathTypesetter.h"

#include "platform/text/text.h"

namespace qorv {

namespace {

// A thin space, 3 of the 18 parts of an em, and so the width that list() looks for in mathGap().
constexpr char thinSpace[] = "<mspace width=\"0.1667em\"/>";

// Looks through scripts, so that "lim" with something below it is still treated as an operator.
// The base of scripts must not be empty. The pointer leads into the node and lives as long as it
// does.
const MathOperator* operatorOf(const MathNode& node) {
    const auto* scripts = node.as<MathScripts>();
    return (scripts ? scripts->base.front() : node).as<MathOperator>();
}
// True for operators written as words, such as "sin", and false for null or for signs such as "∑".
bool isNamed(const MathOperator* op) { return op && !op->isSymbol; }

// A visitor over the kinds of nodes. The overloads share one signature because std::visit calls
// them all alike; isSign matters just for atoms. One Writer serves one formula, since its output
// is never cleared.
class Writer {
   public:
    // What a node inherits from around it. As it is passed by value, a change made for the
    // contents ends with them and doesn't reach the next sibling.
    struct Context {
        MathLevel level = MathLevel::text;
        std::optional<MathVariant> variant = {};
        Context at(MathLevel other) const { return {other, variant}; }
        // Display and text lead to script, the two smaller levels to scriptScript. The comparison
        // relies on MathLevel running from the largest to the smallest.
        Context scripts() const { return at(level <= MathLevel::text ? MathLevel::script : MathLevel::scriptScript); }
    };

    // A tag at the end of the list is taken out first, or it would be written as part of the
    // formula. It then gets a math element of its own next to the formula, and a span holds both.
    QString formula(MathList nodes, const QString& source, bool isDisplay) {
        std::optional<MathTag> tag;
        if (!nodes.empty() && nodes.back().as<MathTag>()) {
            tag = std::get<MathTag>(std::move(nodes.back()));
            nodes.pop_back();
        }
        const QString math = "<math xmlns=\"http://www.w3.org/1998/Math/MathML\"";
        if (tag) out += "<span class=\"math-tagged\">";
        out += math + (isDisplay ? " display=\"block\"" : "") + "><semantics><mrow>";
        list(nodes, {isDisplay ? MathLevel::display : MathLevel::text});
        out += "</mrow><annotation encoding=\"application/x-tex\">" + source.toHtmlEscaped() + "</annotation></semantics></math>";
        if (!tag) return out;
        out += "<span class=\"math-tag\">" + math + "><mrow>";
        if (tag->hasParentheses) out += "<mtext>(</mtext>";
        list(tag->body, {});
        if (tag->hasParentheses) out += "<mtext>)</mtext>";
        return out + "</mrow></math></span></span>";
    }

    void operator()(const MathAtom& atom, Context context, bool isSign) {
        const QString text = atom.text.toHtmlEscaped();
        if (atom.kind == MathClass::open || atom.kind == MathClass::close) {
            // Browsers let brackets grow with their row by default. Plain ones must keep their
            // size; growing is left to MathFenced.
            out += "<mo stretchy=\"false\">" + text + "</mo>";
        } else if (atom.kind != MathClass::ord) {
            // A browser takes "−" for a sign between two things wherever something stands before it.
            out += (isSign ? "<mo form=\"prefix\">" : "<mo>") + text + "</mo>";
        } else if (atom.text == u"′") {
            // Operators get spaces by default, and the zeros keep the prime close to what it
            // follows.
            out += "<mo lspace=\"0\" rspace=\"0\">′</mo>";
        } else {
            word(atom.text, context.variant);
        }
    }
    void operator()(const MathGroup& group, Context context, bool) { row(group.body, context); }
    void operator()(const MathClassed& classed, Context context, bool) { row(classed.body, context); }
    // The inner alphabet replaces the outer one; the two are not combined.
    void operator()(const MathAlphabet& alphabet, Context context, bool) {
        child(alphabet.body, {context.level, alphabet.variant});
    }
    void operator()(const MathText& text, Context, bool) {
        QString style;
        if (text.variant == MathVariant::italic) style = "font-style:italic";
        if (text.variant == MathVariant::bold) style = "font-weight:bold";
        if (text.variant == MathVariant::sansSerif) style = "font-family:sans-serif";
        if (text.variant == MathVariant::monospace) style = "font-family:monospace";
        QString words = text.text;                     // blanks at the ends would be dropped
        // The first loop goes in from the left, the second from the right, so " a b " keeps its
        // inner blank and gets a no-break space at both ends. For text of blanks alone the first
        // loop has done everything.
        for (qsizetype i = 0; i < words.size() && words[i] == ' '; i++) words[i] = QChar::Nbsp;
        for (qsizetype i = words.size(); i > 0 && words[i - 1] == ' '; i--) words[i - 1] = QChar::Nbsp;
        out += (style.isEmpty() ? "<mtext>" : "<mtext style=\"" + style + "\">") + words.toHtmlEscaped() + "</mtext>";
    }
    // Needs at least one of sub and sup. They are written in the order base, lower, upper, because
    // the elements tell their children apart by position alone.
    void operator()(const MathScripts& scripts, Context context, bool) {
        const MathNode& base = scripts.base.front();
        const auto* op = base.as<MathOperator>();
        const auto* accented = base.as<MathAccented>();
        // Scripts go above and below for operators with limits in effect here, and for a brace
        // whose sole script is on its own side, where it is the label. An overbrace with a
        // subscript gets both scripts at the side.
        const bool isAround =
            op ? op->limits == MathLimits::always || (op->limits == MathLimits::display && context.level == MathLevel::display)
               : accented && ((accented->accent == MathAccent::overBrace && !scripts.sub) ||
                              (accented->accent == MathAccent::underBrace && !scripts.sup));
        const QString name = scripts.sub && scripts.sup ? (isAround ? "munderover" : "msubsup")
                             : scripts.sub              ? (isAround ? "munder" : "msub")
                                                        : (isAround ? "mover" : "msup");
        out += '<' + name + '>';
        // An operator skips node(), since its own overload couldn't know that limits stand around
        // it.
        if (op) operatorMarkup(*op, isAround);
        else node(base, context, false);
        if (scripts.sub) child(*scripts.sub, context.scripts());
        if (scripts.sup) child(*scripts.sup, context.scripts());
        out += "</" + name + '>';
    }
    void operator()(const MathOperator& op, Context, bool) { operatorMarkup(op, false); }
    void operator()(const MathFraction& fraction, Context context, bool) {
        using enum MathFracKind;
        const MathFracKind kind = fraction.kind;
        // The plain kinds follow the style around them; the others set it and say so to the
        // browser with an mstyle.
        const bool isFixed = kind != frac && kind != binom, isLarge = kind == dfrac || kind == cfrac || kind == dbinom;
        const bool isBinomial = kind == binom || kind == dbinom || kind == tbinom;
        if (isFixed) {
            out += isLarge ? "<mstyle displaystyle=\"true\" scriptlevel=\"0\">"
                           : "<mstyle displaystyle=\"false\" scriptlevel=\"0\">";
            context.level = isLarge ? MathLevel::display : MathLevel::text;
        }
        // Numerator and denominator go one step down. A fraction in display has its parts in text,
        // one nested in these has them in script. This affects whether limits inside stand around
        // or at the side.
        const Context inner = kind == cfrac                         ? context
                              : context.level == MathLevel::display ? context.at(MathLevel::text)
                                                                    : context.scripts();
        // Parentheses and fraction are three elements, and the row makes them one for parents that
        // count their children.
        if (isBinomial) out += "<mrow>";
        if (isBinomial) fence("(", "prefix");
        out += isBinomial ? "<mfrac linethickness=\"0\">" : "<mfrac>";
        child(fraction.num, inner);
        child(fraction.den, inner);
        out += "</mfrac>";
        if (isBinomial) fence(")", "postfix");
        if (isBinomial) out += "</mrow>";
        if (isFixed) out += "</mstyle>";
    }
    void operator()(const MathRoot& root, Context context, bool) {
        out += root.index ? "<mroot>" : "<msqrt>";
        // mroot needs exactly two children, the body before the index, so the body may need a row
        // of its own. msqrt takes any number and gets the list directly.
        if (root.index) {
            child(root.body, context);
            child(*root.index, context.at(MathLevel::scriptScript));
        } else {
            list(root.body, context);
        }
        out += root.index ? "</mroot>" : "</msqrt>";
    }
    // The row limits how far the delimiters grow: they fit what stands between them, not the rest
    // of the formula.
    void operator()(const MathFenced& fenced, Context context, bool) {
        out += "<mrow>";
        fence(fenced.left, "prefix");
        list(fenced.body, context);
        fence(fenced.right, "postfix");
        out += "</mrow>";
    }
    void operator()(const MathMiddle& middle, Context, bool) {
        // Stretches with the row of the surrounding MathFenced, into which list() writes it
        // directly.
        out += "<mo stretchy=\"true\" lspace=\"0.05em\" rspace=\"0.05em\">" + middle.delimiter.toHtmlEscaped() + "</mo>";
    }
    void operator()(const MathBig& big, Context, bool) {
        static constexpr const char* sizes[] = {"1.2em", "1.8em", "2.4em", "3em"};
        // The clamp keeps the index within the four sizes. Equal minimum and maximum fix the
        // height, so size 4 is 3em whatever stands beside it.
        const QString size = sizes[std::clamp(big.size, 1, 4) - 1];
        const char* form = big.kind == MathClass::rel     ? " form=\"infix\""
                           : big.kind == MathClass::open  ? " form=\"prefix\""
                           : big.kind == MathClass::close ? " form=\"postfix\""
                                                          : "";
        out += QString("<mo") + form + " stretchy=\"true\" minsize=\"" + size + "\" maxsize=\"" + size + "\">" +
               big.delimiter.toHtmlEscaped() + "</mo>";
    }
    void operator()(const MathAccented& accented, Context context, bool) {
        const bool isBrace = accented.accent == MathAccent::overBrace || accented.accent == MathAccent::underBrace;
        const bool isBelow = accented.accent == MathAccent::underline || accented.accent == MathAccent::underBrace;
        // The index is the accent itself, so a new MathAccent needs its sign at the same position.
        // The test against wideHat further down depends on that order too: vec and overRightArrow
        // share an arrow, but just the second one stretches.
        static constexpr const char* signs[] = {       // in the order of MathAccent; the last eight grow with what they cover
            "^", "ˇ", "~", "ˊ", "ˋ", "˙", "¨", "˘", "ˉ", "→", "˚", "^", "~", "‾", "‾", "→", "←", "⏞", "⏟"};
        out += isBelow ? "<munder" : "<mover";
        out += isBrace ? ">" : isBelow ? " accentunder=\"true\">" : " accent=\"true\">";
        child(accented.body, context);
        out += accented.accent >= MathAccent::wideHat ? "<mo stretchy=\"true\">" : "<mo stretchy=\"false\">";
        out += QString(signs[int(accented.accent)]) + (isBelow ? "</mo></munder>" : "</mo></mover>");
    }
    // Needs over or under, or both. As with scripts, the lower part has to be written before the
    // upper one.
    void operator()(const MathStack& stack, Context context, bool) {
        const QString name = stack.over && stack.under ? "munderover" : stack.over ? "mover" : "munder";
        out += '<' + name + '>';
        child(stack.base, context);
        if (stack.under) child(*stack.under, context.scripts());
        if (stack.over) child(*stack.over, context.scripts());
        out += "</" + name + '>';
    }
    void operator()(const MathSpace& space, Context, bool) {
        // Four decimals, then the zeros go: 18 gives "1.0000" and finally "1", 4.5 gives "0.25".
        // Since there is always a decimal point, the zeros of a whole number such as 10 are not
        // touched. A tiny negative width ends as "-0" and is written as "0".
        QString width = QString::number(space.width / 18, 'f', 4);
        while (width.endsWith('0')) width.chop(1);
        if (width.endsWith('.')) width.chop(1);
        out += "<mspace width=\"" + (width == "-0" ? "0" : width) + "em\"/>";
    }
    void operator()(const MathStyled& styled, Context context, bool) {
        // In the order of MathLevel, which is the index. The script level is absolute, so the
        // style holds however deep the node is nested.
        static constexpr const char* opens[] = {
            "<mstyle displaystyle=\"true\" scriptlevel=\"0\">", "<mstyle displaystyle=\"false\" scriptlevel=\"0\">",
            "<mstyle displaystyle=\"false\" scriptlevel=\"1\">", "<mstyle displaystyle=\"false\" scriptlevel=\"2\">"};
        out += opens[int(styled.level)];
        list(styled.body, context.at(styled.level));
        out += "</mstyle>";
    }
    void operator()(const MathColored& colored, Context context, bool) {
        // Without a colour the mstyle stays as a mere wrapper, so the contents are still one
        // element.
        out += colored.color ? "<mstyle mathcolor=\"" + QColor(*colored.color).name() + "\">" : "<mstyle>";
        list(colored.body, context);
        out += "</mstyle>";
    }
    void operator()(const MathArray& array, Context context, bool);
    void operator()(const MathPhantom& phantom, Context context, bool) {
        out += "<mphantom>";
        list(phantom.body, context);
        out += "</mphantom>";
    }
    void operator()(const MathBoxed& boxed, Context context, bool) {
        out += "<mrow style=\"border:0.05em solid;padding:0.3em\"><mstyle displaystyle=\"true\" scriptlevel=\"0\">";
        // The level in the context has to match the mstyle written just before, as in MathStyled.
        list(boxed.body, context.at(MathLevel::display));
        out += "</mstyle></mrow>";
    }
    // Reached for a tag that formula() didn't take off the end; its body is shown in place,
    // without parentheses.
    void operator()(const MathTag& tag, Context context, bool) { child(tag.body, context); }
    // What wasn't understood stays visible in red, escaped like other text.
    void operator()(const MathUnknown& unknown, Context, bool) {
        out += "<mtext mathcolor=\"#cc0000\">" + unknown.text.toHtmlEscaped() + "</mtext>";
    }

   private:
    void node(const MathNode& node, Context context, bool isSign) {
        // MathNode derives from a variant, and the cast hands std::visit that base.
        std::visit([&](const auto& kind) { (*this)(kind, context, isSign); }, static_cast<const MathNode::variant&>(node));
    }

    // The spaces around "sin" are written out, since browsers set it as a plain word.
    void list(const MathList& nodes, Context context) {
        // Spaces have no class, so the classes are fewer than the nodes and need an index of their
        // own. For "a", a space, "sin" and "x", i runs from 0 to 3 while atom is 0, 1, 1, 2.
        std::vector<MathClass> classes;
        for (const MathNode& node : nodes)
            if (!node.as<MathSpace>()) classes.push_back(classOf(node));
        const auto settled = settledClasses(classes);
        for (size_t i = 0, atom = 0; i < nodes.size(); i++) {
            const MathNode& current = nodes[i];
            const bool isSpace = current.as<MathSpace>(), isWord = isNamed(operatorOf(current));
            const bool touchesLeft = i > 0 && !nodes[i - 1].as<MathSpace>(),
                       touchesRight = i + 1 < nodes.size() && !nodes[i + 1].as<MathSpace>();
            // Reads the neighbour to the right, so left + 1 must exist. The callers make sure of
            // it by testing touchesLeft or touchesRight first.
            const auto isThin = [&](size_t left) { return mathGap(settled[left], settled[left + 1]).width == 3; };
            // A word operator on the left has already written the gap behind itself, so another
            // one here would double it. After a sign or punctuation the space is left to the
            // browser.
            if (isWord && touchesLeft && settled[atom - 1] != MathClass::op && settled[atom - 1] != MathClass::punct &&
                isThin(atom - 1))
                out += thinSpace;
            // A class that was changed by its surroundings marks a sign, as with the minus in
            // "−x", where nothing stands before it.
            node(current, context, !isSpace && classes[atom] != settled[atom]);
            // The invisible function application tells readers of the markup that the word applies
            // to what follows; at the end of a list there is nothing to apply it to.
            if (isWord && i + 1 < nodes.size()) out += "<mo>&#x2061;</mo>";
            if (isWord && touchesRight && isThin(atom)) out += thinSpace;
            if (!isSpace) atom++;
        }
    }
    void row(const MathList& nodes, Context context) {
        out += "<mrow>";
        list(nodes, context);
        out += "</mrow>";
    }
    // Where exactly one element is expected.
    void child(const MathList& nodes, Context context) {
        // An empty list becomes an empty row, so the parent still has the number of children it
        // needs. A lone "−", as in a superscript, is not marked as a prefix.
        if (nodes.size() == 1) node(nodes.front(), context, false);
        else row(nodes, context);
    }

    void fence(const QString& delimiter, const char* form) {
        // The dot is the delimiter that shows nothing, so no element is written for it.
        if (delimiter != u".")
            out += QString("<mo fence=\"true\" form=\"") + form + "\" stretchy=\"true\">" + delimiter.toHtmlEscaped() + "</mo>";
    }
    // Browsers slant an mi of one letter, so a single-letter name needs the normal variant, while
    // "sin" is upright anyway. With movablelimits left on, a browser would move the limits to the
    // side outside display style, although isAround has already settled their place.
    void operatorMarkup(const MathOperator& op, bool isAround) {
        if (!op.isSymbol)
            out += (scalars(op.text).size() == 1 ? "<mi mathvariant=\"normal\">" : "<mi>") + op.text.toHtmlEscaped() + "</mi>";
        else out += (isAround ? "<mo movablelimits=\"false\">" : "<mo>") + op.text + "</mo>";
    }

    void word(const QString& text, std::optional<MathVariant> variant) {
        const std::u32string letters = scalars(text);
        const char32_t first = letters.empty() ? U' ' : letters.front();
        // From bold on, the variants are shown by other characters; normal and italic are left to
        // the mi element. This relies on the order of MathVariant.
        const bool isMapped = variant && *variant >= MathVariant::bold;
        QString shown = text;
        if (isMapped) {
            std::u32string styled;
            // A character that the alphabet lacks stays as it is.
            for (const char32_t c : letters) styled += MathGlyphs::styled(c, *variant).value_or(c);
            shown = qorv::text(styled);
        }
        // The test looks at the text before mapping, so bold digits still make a number.
        if (std::ranges::all_of(letters, [](char32_t c) { return (c >= '0' && c <= '9') || c == '.'; })) {
            out += "<mn>" + shown.toHtmlEscaped() + "</mn>";
            return;
        }
        // Asks whether the browser's slant for a single letter does the right thing. "x" without
        // an alphabet is slanted and needs no attribute, "Γ" has to be kept upright. A mapped
        // letter carries its style in itself, but one that had no mapped form must be kept from
        // slanting.
        const bool isUsual = !variant   ? MathGlyphs::isItalicLetter(first)
                             : isMapped ? shown != text
                                        : *variant == MathVariant::italic && isAlphabetic(first);
        out += (letters.size() == 1 && !isUsual ? "<mi mathvariant=\"normal\">" : "<mi>") + shown.toHtmlEscaped() + "</mi>";
    }

    // Grows in document order, so an overload has to write its end tag after its contents have
    // been visited.
    QString out;
};

// Writes matrices, cases and aligned equations as one table. The environment's name decides on
// fences, alignment and style, the column specification on sides and rules. An unlisted name gives
// a centred table without fences.
void Writer::operator()(const MathArray& array, Context context, bool) {
    const auto isOneOf = [&](std::initializer_list<const char*> names) {
        return std::ranges::any_of(names, [&](const char* name) { return array.env == QLatin1StringView(name); });
    };
    const bool isAligned = isOneOf({"aligned", "align", "align*", "split"}), isCases = isOneOf({"cases", "rcases"});
    const bool isLarge = isAligned || isOneOf({"gathered", "gather", "gather*", "equation", "equation*"}) ||
                         (array.env == "lines" && context.level == MathLevel::display);
    // Left and right delimiter in one string; the dot stands for the side without one, as on the
    // right of "cases".
    static const QHash<QString, QString> fences = {{"pmatrix", "()"}, {"bmatrix", "[]"}, {"Bmatrix", "{}"}, {"vmatrix", "||"},
                                                   {"Vmatrix", "‖‖"}, {"cases", "{."},   {"rcases", ".}"}};
    const QString ends = fences.value(array.env);
    // For other tables the larger of the two values is the smaller style: display becomes text,
    // while script remains script.
    const Context inner = context.at(isLarge ? MathLevel::display : std::max(MathLevel::text, context.level));

    // For each column its side and the rules before it; the last entry has those behind the last column.
    struct Column { MathColumn side = MathColumn::center; int rules = 0; };
    std::vector<Column> columns(1);
    // A rule counts for the column that comes next, and a side completes that column and opens
    // another. "|l|r" gives left with one rule, right with one rule, and a last entry with none.
    // The number of real columns is therefore one less than the size.
    for (const MathColumn column : array.columns) {
        if (column == MathColumn::rule) columns.back().rules++;
        else columns.back().side = column, columns.emplace_back();
    }
    // No rules give an empty string, one a solid line, two or more a double one.
    const auto border = [](const char* side, int rules) {
        return rules == 0 ? QString() : QString("border-%1:%2").arg(side, rules == 1 ? "0.06em solid" : "0.18em double");
    };

    if (!ends.isEmpty()) out += "<mrow>";
    if (!ends.isEmpty()) fence(ends.first(1), "prefix");
    if (array.env == "smallmatrix") out += "<mstyle scriptlevel=\"1\">";
    out += "<mtable>";
    for (size_t row = 0; row < array.rows.size(); row++) {
        out += "<mtr>";
        for (size_t i = 0; i < array.rows[row].size(); i++) {
            const bool isSpecified = i + 1 < columns.size();
            QStringList style;
            if (isSpecified && columns[i].side == MathColumn::left) style += "text-align:left";
            if (isSpecified && columns[i].side == MathColumn::right) style += "text-align:right";
            if (isCases) style += "text-align:left";
            // Even columns lean right and odd ones left, without padding between them, so in "a &=
            // b" the two halves meet at the mark.
            if (isAligned) style += i % 2 ? "text-align:left;padding-left:0" : "text-align:right;padding-right:0";
            if (isSpecified) style += border("left", columns[i].rules);
            if (i + 2 == columns.size()) style += border("right", columns.back().rules);
            // Entry n of lines counts the rules above row n, and the last entry those below the
            // table, so there must be one more entry than rows.
            style += border("top", array.lines[row]);
            if (row + 1 == array.rows.size()) style += border("bottom", array.lines.back());
            // Sides without a rule have added empty strings, which would leave stray semicolons
            // and give plain cells a style attribute.
            style.removeAll(QString());
            out += style.isEmpty() ? "<mtd>" : "<mtd style=\"" + style.join(';') + "\">";
            // A table turns display style off for its cells, so it has to be switched on again in
            // each one, in step with inner.
            if (isLarge) out += "<mstyle displaystyle=\"true\" scriptlevel=\"0\">";
            if (isAligned && i % 2) out += "<mi></mi>";                        // "= b" is spaced as if something stood before it
            list(array.rows[row][i], inner);
            out += isLarge ? "</mstyle></mtd>" : "</mtd>";
        }
        out += "</mtr>";
    }
    out += "</mtable>";
    if (array.env == "smallmatrix") out += "</mstyle>";
    if (!ends.isEmpty()) fence(ends.sliced(1), "postfix");
    if (!ends.isEmpty()) out += "</mrow>";
}

}  // namespace

// Every call has a Writer of its own, which starts with empty output. The parser and the writer
// must be given the same isDisplay.
QString MathML::write(const QString& source, bool isDisplay) {
    return Writer().formula(MathParser::parse(source, isDisplay), source, isDisplay);
}

}  // namespace qorv
