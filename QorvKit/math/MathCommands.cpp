/*
 * Tells what a command name or a typed character means in a formula, by looking it up in constant
 * tables. Small vocabularies go through find(), a linear search by name. Signs are far more
 * numerous and sit in the two hashes of Symbols, one keyed by command name and one by the sign
 * itself, which are filled from one list on first use. An empty optional says that a name isn't of
 * the kind asked for, so a caller can put the same name to several functions in turn. Nothing here
 * changes after it has been built.
 */
#include "math/MathCommands.h"

#include <QHash>

namespace qorv::MathCommands {

namespace {

// A row of the lookup tables. The name is a view of a string literal, which lets the tables be
// constexpr.
template <class Value>
struct Named { std::string_view name; Value value; };

// Compares row by row and returns the first match, so of two rows with one name the later would
// never be found. Names are compared as Latin-1, hence a table name must not hold characters
// beyond that. Case counts: "Vert" and "vert" are different rows.
template <class Value, size_t count>
std::optional<Value> find(const Named<Value> (&table)[count], const QString& name) {
    for (const auto& row : table)
        if (name == QLatin1StringView(row.name.data(), qsizetype(row.name.size()))) return row.value;
    return {};
}

// Each name with its sign. Where a sign stands in several classes, it counts for the first when it is typed.
constexpr struct { MathClass kind; const char* signs; } symbols[] = {
    {MathClass::bin, R"(pm ±  mp ∓  times ×  div ÷  cdot ⋅  ast ∗  star ⋆  circ ∘  bullet ∙  oplus ⊕  ominus ⊖  otimes ⊗  oslash ⊘
         odot ⊙  cup ∪  cap ∩  sqcup ⊔  sqcap ⊓  uplus ⊎  vee ∨  lor ∨  wedge ∧  land ∧  setminus ∖  smallsetminus ∖  wr ≀
         diamond ⋄  bigtriangleup △  bigtriangledown ▽  triangleleft ◃  triangleright ▹  lhd ⊲  rhd ⊳  unlhd ⊴  unrhd ⊵
         dagger †  ddagger ‡  amalg ⨿  bigcirc ◯  ltimes ⋉  rtimes ⋊  boxplus ⊞  boxminus ⊟  boxtimes ⊠  boxdot ⊡
         dotplus ∔  divideontimes ⋇  intercal ⊺  barwedge ⊼  veebar ⊻)"},
    {MathClass::rel, R"(leq ≤  le ≤  geq ≥  ge ≥  neq ≠  ne ≠  equiv ≡  approx ≈  approxeq ≊  sim ∼  simeq ≃  cong ≅  propto ∝
         ll ≪  gg ≫  prec ≺  succ ≻  preceq ⪯  succeq ⪰  subset ⊂  supset ⊃  subseteq ⊆  supseteq ⊇  subsetneq ⊊  supsetneq ⊋
         sqsubset ⊏  sqsupset ⊐  sqsubseteq ⊑  sqsupseteq ⊒  in ∈  ni ∋  owns ∋  notin ∉  mid ∣  nmid ∤  parallel ∥
         nparallel ∦  perp ⊥  vdash ⊢  dashv ⊣  models ⊨  vDash ⊨  Vdash ⊩  smile ⌣  frown ⌢  asymp ≍  doteq ≐  bowtie ⋈
         Join ⋈  coloneqq ≔  eqqcolon ≕  leqslant ⩽  geqslant ⩾  lesssim ≲  gtrsim ≳  triangleq ≜  nleq ≰  ngeq ≱  nless ≮
         ngtr ≯  nsim ≁  ncong ≇  nsubseteq ⊈  nsupseteq ⊉  lt <  gt >  to →  rightarrow →  leftarrow ←  gets ←
         leftrightarrow ↔  Rightarrow ⇒  Leftarrow ⇐  Leftrightarrow ⇔  longrightarrow ⟶  longleftarrow ⟵
         longleftrightarrow ⟷  Longrightarrow ⟹  Longleftarrow ⟸  Longleftrightarrow ⟺  implies ⟹  impliedby ⟸  iff ⟺
         mapsto ↦  longmapsto ⟼  hookrightarrow ↪  hookleftarrow ↩  uparrow ↑  downarrow ↓  updownarrow ↕  Uparrow ⇑
         Downarrow ⇓  Updownarrow ⇕  nearrow ↗  searrow ↘  swarrow ↙  nwarrow ↖  rightharpoonup ⇀  rightharpoondown ⇁
         leftharpoonup ↼  leftharpoondown ↽  rightleftharpoons ⇌  leftrightharpoons ⇋  leadsto ⇝  rightsquigarrow ⇝
         twoheadrightarrow ↠  twoheadleftarrow ↞  rightrightarrows ⇉  leftleftarrows ⇇  circlearrowleft ↺
         circlearrowright ↻  nrightarrow ↛  nleftarrow ↚  nRightarrow ⇏  nLeftarrow ⇍  nleftrightarrow ↮
         nLeftrightarrow ⇎  leqq ≦  geqq ≧  lll ⋘  ggg ⋙  trianglelefteq ⊴  trianglerighteq ⊵  multimap ⊸  rightleftarrows ⇄
         leftrightarrows ⇆  curvearrowleft ↶  curvearrowright ↷  therefore ∴  because ∵)"},
    {MathClass::ord, R"(alpha α  beta β  gamma γ  delta δ  epsilon ϵ  varepsilon ε  zeta ζ  eta η  theta θ  vartheta ϑ  iota ι
         kappa κ  varkappa ϰ  lambda λ  mu μ  nu ν  xi ξ  omicron ο  pi π  varpi ϖ  rho ρ  varrho ϱ  sigma σ  varsigma ς  tau τ
         upsilon υ  phi ϕ  varphi φ  chi χ  psi ψ  omega ω  digamma ϝ  Gamma Γ  Delta Δ  Theta Θ  Lambda Λ  Xi Ξ  Pi Π
         Sigma Σ  Upsilon Υ  Phi Φ  Psi Ψ  Omega Ω  infty ∞  partial ∂  nabla ∇  forall ∀  exists ∃  nexists ∄  neg ¬
         lnot ¬  emptyset ∅  varnothing ⌀  hbar ℏ  hslash ℏ  ell ℓ  Re ℜ  Im ℑ  wp ℘  aleph ℵ  beth ℶ  gimel ℷ  prime ′
         backprime ‵  angle ∠  measuredangle ∡  triangle △  triangledown ▿  top ⊤  bot ⊥  vdots ⋮  surd √  flat ♭
         natural ♮  sharp ♯  clubsuit ♣  diamondsuit ♢  heartsuit ♡  spadesuit ♠  checkmark ✓  square □  Box □
         blacksquare ■  lozenge ◊  blacklozenge ⧫  bigstar ★  complement ∁  Finv Ⅎ  mho ℧  eth ð  imath ı  jmath ȷ  S §
         P ¶  copyright ©  pounds £  degree °  vert |  Vert ‖  | ‖  backslash \  # #  $ $  % %  & &  _ _)"},
    {MathClass::open, R"(langle ⟨  lbrace {  { {  lbrack [  lfloor ⌊  lceil ⌈  lgroup ⟮  lvert |  lVert ‖)"},
    {MathClass::close, R"(rangle ⟩  rbrace }  } }  rbrack ]  rfloor ⌋  rceil ⌉  rgroup ⟯  rvert |  rVert ‖)"},
    {MathClass::punct, R"(colon :  cdotp ⋅  ldotp .)"},
    {MathClass::inner, R"(ldots …  dots …  dotsc …  dotso …  cdots ⋯  dotsb ⋯  dotsm ⋯  ddots ⋱)"},
};

// Both directions of the symbol list: named answers for a command such as "leq", typed gives the
// class of a sign that was entered directly, such as "≤".
struct Symbols {
    QHash<QString, Sign> named;
    QHash<QString, MathClass> typed;

    Symbols() {
        for (const auto& group : symbols) {
            // simplified() turns line breaks and runs of blanks into single blanks, so the words
            // alternate strictly between name and sign. A name without its sign would shift all
            // pairs after it in that group.
            const QStringList words = QString::fromUtf8(group.signs).simplified().split(' ');
            for (qsizetype i = 0; i + 1 < words.size(); i += 2) {
                named.insert(words[i], {words[i + 1], group.kind});
                // The order of the groups decides here. "⊥" is listed as perp among the relations
                // and later as bot among the ordinary signs, so a typed "⊥" is a relation, while
                // the command bot still gives an ordinary one through named.
                if (!typed.contains(words[i + 1])) typed.insert(words[i + 1], group.kind);
            }
        }
    }
    // The hashes are built at the first call and shared from then on. The language makes the
    // initialisation of a local static safe between threads, and nobody can alter the tables
    // afterwards, since they are handed out as const.
    static const Symbols& all() {
        static const Symbols only;
        return only;
    }
};

// The row order matters for typed signs: "int" and "intop" share "∫", and op(char32_t) takes the
// first, the one without limits.
constexpr Named<std::pair<char16_t, bool>> largeOperators[] = {        // true: with limits
    {"sum", {u'∑', true}}, {"prod", {u'∏', true}}, {"coprod", {u'∐', true}}, {"bigcup", {u'⋃', true}}, {"bigcap", {u'⋂', true}},
    {"bigoplus", {u'⨁', true}}, {"bigotimes", {u'⨂', true}}, {"bigodot", {u'⨀', true}}, {"biguplus", {u'⨄', true}},
    {"bigsqcup", {u'⨆', true}}, {"bigvee", {u'⋁', true}}, {"bigwedge", {u'⋀', true}}, {"int", {u'∫', false}},
    {"iint", {u'∬', false}}, {"iiint", {u'∭', false}}, {"oint", {u'∮', false}}, {"oiint", {u'∯', false}},
    {"oiiint", {u'∰', false}}, {"intop", {u'∫', true}}};

constexpr Named<bool> namedOperators[] = {                             // true: with limits
    {"sin", false}, {"cos", false}, {"tan", false}, {"cot", false}, {"sec", false}, {"csc", false}, {"arcsin", false},
    {"arccos", false}, {"arctan", false}, {"sinh", false}, {"cosh", false}, {"tanh", false}, {"coth", false}, {"log", false},
    {"ln", false}, {"lg", false}, {"exp", false}, {"arg", false}, {"deg", false}, {"dim", false}, {"hom", false},
    {"ker", false}, {"lim", true}, {"liminf", true}, {"limsup", true}, {"max", true}, {"min", true}, {"sup", true},
    {"inf", true}, {"det", true}, {"gcd", true}, {"Pr", true}};

// Limits stand above and below just in display style; elsewhere, and for operators without limits,
// the scripts go to the side.
MathLimits limitsOf(bool hasLimits) { return hasLimits ? MathLimits::display : MathLimits::never; }

}  // namespace

// Returns a copy of the sign, so the caller holds nothing that belongs to the shared table.
std::optional<Sign> symbol(const QString& name) {
    const auto& named = Symbols::all().named;
    const auto found = named.constFind(name);
    return found == named.constEnd() ? std::nullopt : std::optional(*found);
}

// Classes for characters typed as they are, which can differ from those of the commands: a typed
// ":" is a relation, whereas the command colon is punctuation.
Sign character(char32_t c) {
    switch (c) {
        case '(':
        case '[': return {QChar(char16_t(c)), MathClass::open};
        case ')':
        case ']':
        case '!':
        case '?': return {QChar(char16_t(c)), MathClass::close};
        case '+': return {"+", MathClass::bin};
        // The hyphen and the asterisk are replaced by the mathematical minus and asterisk
        // operator; the other cases keep the character.
        case '-': return {"−", MathClass::bin};
        case '*': return {"∗", MathClass::bin};
        case ',':
        case ';': return {QChar(char16_t(c)), MathClass::punct};
        case ':':
        case '<':
        case '=':
        case '>': return {QChar(char16_t(c)), MathClass::rel};
        default: break;
    }
    const QString text = QString::fromUcs4(&c, 1);
    // ASCII must not reach the hash. It has "." as punctuation, from ldotp, and a decimal point in
    // "3.14" would then no longer count as ordinary. A sign beyond ASCII that isn't listed is
    // ordinary too.
    return {text, c < 128 ? MathClass::ord : Symbols::all().typed.value(text, MathClass::ord)};
}

QString negated(const QString& relation) {
    // Relation and negation alternate, so the search looks at even positions and answers with the
    // neighbour: "∈" at one place gives "∉" at the next. New entries must come in pairs of single
    // UTF-16 units.
    static constexpr char16_t pairs[] = u"=≠<≮>≯≤≰≥≱∈∉∋∌⊂⊄⊃⊅⊆⊈⊇⊉≡≢∼≁≃≄≅≇≈≉∣∤∥∦≺⊀≻⊁⊢⊬⊨⊭→↛←↚↔↮⇒⇏⇐⇍⇔⇎∃∄";
    for (int i = 0; relation.size() == 1 && pairs[i]; i += 2)
        if (relation[0] == pairs[i]) return QChar(pairs[i + 1]);
    // Without a ready-made negation, a combining long slash is laid over whatever was given. This
    // also happens to text that isn't exactly one unit long.
    return relation + QChar(0x338);
}

std::optional<MathOperator> op(const QString& name) {
    if (const auto large = find(largeOperators, name)) return MathOperator{QChar(large->first), true, limitsOf(large->second)};
    // The condition asks whether a row was found, not what it holds. For "sin" the answer is an
    // optional with false inside, which still counts as found. The two-word names get their blank
    // here, so "limsup" is shown as "lim sup".
    if (const auto hasLimits = find(namedOperators, name))
        return MathOperator{name == "liminf" ? "lim inf" : name == "limsup" ? "lim sup" : name, false, limitsOf(*hasLimits)};
    return {};
}

std::optional<MathOperator> op(char32_t typed) {
    // The large operators all lie above this bound, so letters, digits and common signs leave
    // before the search.
    if (typed < 0x2200) return {};
    for (const auto& row : largeOperators)
        if (row.value.first == typed) return MathOperator{QChar(row.value.first), true, limitsOf(row.value.second)};
    return {};
}

// Widths are in eighteenths of an em: "quad" with 18 is one em, "," with 3 a sixth of it. Negative
// widths pull the neighbours together.
std::optional<double> space(const QString& name) {
    static constexpr Named<double> table[] = {
        {",", 3}, {"thinspace", 3}, {":", 4}, {">", 4}, {"medspace", 4}, {";", 5}, {"thickspace", 5}, {"!", -3},
        {"negthinspace", -3}, {"negmedspace", -4}, {"negthickspace", -5}, {" ", 4.5}, {"space", 4.5}, {"nobreakspace", 4.5},
        {"enspace", 9}, {"enskip", 9}, {"quad", 18}, {"qquad", 36}};
    return find(table, name);
}

// The wide forms are values of their own, apart from "hat" and "tilde", because they stretch over
// what they cover.
std::optional<MathAccent> accent(const QString& name) {
    using enum MathAccent;
    static constexpr Named<MathAccent> table[] = {
        {"hat", hat}, {"check", check}, {"tilde", tilde}, {"acute", acute}, {"grave", grave}, {"dot", dot}, {"ddot", ddot},
        {"breve", breve}, {"bar", bar}, {"vec", vec}, {"mathring", ring}, {"widehat", wideHat}, {"widetilde", wideTilde},
        {"overline", overline}, {"underline", underline}, {"overrightarrow", overRightArrow},
        {"overleftarrow", overLeftArrow}, {"overbrace", overBrace}, {"underbrace", underBrace}};
    return find(table, name);
}

// Several commands share a variant, such as "mathcal" and "mathscr", so the name can't be
// recovered from the answer.
std::optional<MathVariant> alphabet(const QString& name) {
    using enum MathVariant;
    static constexpr Named<MathVariant> table[] = {
        {"mathrm", normal}, {"mathup", normal}, {"mathit", italic}, {"mathnormal", italic}, {"mathbf", bold},
        {"boldsymbol", boldItalic}, {"bm", boldItalic}, {"mathsf", sansSerif}, {"mathtt", monospace}, {"mathcal", script},
        {"mathscr", script}, {"mathfrak", fraktur}, {"mathbb", doubleStruck}, {"pmb", boldItalic},
        {"bold", bold}, {"frak", fraktur}, {"Bbb", doubleStruck}};
    return find(table, name);
}

// Kept apart from alphabet() because these take no argument, and a caller has to know which of the
// two kinds it has met.
std::optional<MathVariant> alphabetSwitch(const QString& name) {
    using enum MathVariant;
    static constexpr Named<MathVariant> table[] = {
        {"rm", normal}, {"it", italic}, {"bf", bold}, {"sf", sansSerif}, {"tt", monospace}, {"cal", script}};
    return find(table, name);
}

// The variants used here are the ones for which MathML.cpp has a style in its overload for
// MathText. Another variant would be written there without any styling.
std::optional<MathVariant> textAlphabet(const QString& name) {
    using enum MathVariant;
    static constexpr Named<MathVariant> table[] = {
        {"text", normal}, {"textrm", normal}, {"textnormal", normal}, {"textup", normal}, {"mbox", normal}, {"hbox", normal},
        {"textbf", bold}, {"textit", italic}, {"textsl", italic}, {"emph", italic}, {"textsf", sansSerif},
        {"texttt", monospace}};
    return find(table, name);
}

std::optional<MathClass> atomClass(const QString& name) {
    using enum MathClass;
    static constexpr Named<MathClass> table[] = {{"mathord", ord}, {"mathop", MathClass::op}, {"mathbin", bin}, {"mathrel", rel},
                                                 {"mathopen", open}, {"mathclose", close}, {"mathpunct", punct},
                                                 {"mathinner", inner}};
    return find(table, name);
}

// The value script is a MathLevel here and a MathVariant in alphabet(), which is why each using
// enum stays inside its function.
std::optional<MathLevel> level(const QString& name) {
    using enum MathLevel;
    static constexpr Named<MathLevel> table[] = {
        {"displaystyle", display}, {"textstyle", text}, {"scriptstyle", script}, {"scriptscriptstyle", scriptScript}};
    return find(table, name);
}

std::optional<MathFracKind> fraction(const QString& name) {
    using enum MathFracKind;
    static constexpr Named<MathFracKind> table[] = {{"frac", frac}, {"dfrac", dfrac}, {"tfrac", tfrac}, {"cfrac", cfrac},
                                                    {"binom", binom}, {"dbinom", dbinom}, {"tbinom", tbinom}};
    return find(table, name);
}

// Splits a name into size and side. "Biggl" ends in "l", so it is opening and the remaining "Bigg"
// gives 4; "big" ends in none of the three letters and is looked up whole as 1, ordinary. This
// works because no base name ends in "l", "r" or "m". "bigcap" is found in neither form, and an
// empty name is looked up as it is and not found.
std::optional<BigSize> bigSize(const QString& name) {
    static constexpr Named<int> sizes[] = {{"big", 1}, {"Big", 2}, {"bigg", 3}, {"Bigg", 4}};
    const char last = name.isEmpty() ? ' ' : name.back().toLatin1();
    const MathClass kind = last == 'l'   ? MathClass::open
                           : last == 'r' ? MathClass::close
                           : last == 'm' ? MathClass::rel
                                         : MathClass::ord;
    const auto size = find(sizes, kind == MathClass::ord ? name : name.chopped(1));
    return size ? std::optional(BigSize{*size, kind}) : std::nullopt;
}

// Answers for commands that can stand where a delimiter is expected. The table holds single UTF-16
// units, so a sign above U+FFFF wouldn't fit.
std::optional<QString> delimiter(const QString& name) {
    static constexpr Named<char16_t> table[] = {
        {"{", u'{'}, {"lbrace", u'{'}, {"}", u'}'}, {"rbrace", u'}'}, {"lbrack", u'['}, {"rbrack", u']'}, {"langle", u'⟨'},
        {"rangle", u'⟩'}, {"vert", u'|'}, {"lvert", u'|'}, {"rvert", u'|'}, {"|", u'‖'}, {"Vert", u'‖'}, {"lVert", u'‖'},
        {"rVert", u'‖'}, {"lfloor", u'⌊'}, {"rfloor", u'⌋'}, {"lceil", u'⌈'}, {"rceil", u'⌉'}, {"backslash", u'\\'},
        {"uparrow", u'↑'}, {"downarrow", u'↓'}, {"updownarrow", u'↕'}, {"Uparrow", u'⇑'}, {"Downarrow", u'⇓'},
        {"Updownarrow", u'⇕'}};
    const auto found = find(table, name);
    return found ? std::optional<QString>(QChar(*found)) : std::nullopt;
}

std::optional<QString> delimiter(char32_t typed) {
    // As delimiters, the signs for less and greater mean angle brackets, unlike in character(),
    // where they are relations.
    if (typed == '<') return "⟨";
    if (typed == '>') return "⟩";
    // The bound has to be tested before the cast, which would otherwise cut U+10028 down to "(".
    // The dot is accepted as the delimiter that shows nothing; a typed brace is not in the list,
    // only the command for it is.
    if (typed > 0xFFFF || !QStringView(u"()./[]|⟨⟩⌈⌉⌊⌋↑↓↕⇑⇓⇕‖").contains(QChar(char16_t(typed)))) return {};
    return QChar(char16_t(typed));
}

// Takes six hex digits with or without "#", three digits just with it, or a listed name in any
// case. "#F00" is red, but "F00" is looked up as a name and gives nothing, as does an empty
// string.
std::optional<QRgb> color(const QString& specification) {
    const bool hasMark = specification.startsWith('#');
    // The bool serves as a number: one character is skipped if the mark is there, none otherwise.
    const QStringView digits = QStringView(specification).sliced(hasMark);
    const bool isHex = std::ranges::all_of(digits, [](QChar c) { return QStringView(u"0123456789abcdefABCDEF").contains(c); });
    if (isHex && (digits.size() == 6 || (hasMark && digits.size() == 3))) return QColor('#' + digits.toString()).rgb();
    static const QStringList known =
        QString("black white red green blue cyan magenta yellow gray grey darkgray lightgray orange purple brown pink lime olive "
                "teal navy maroon violet silver gold indigo aqua fuchsia crimson coral salmon tomato turquoise skyblue royalblue "
                "steelblue darkblue darkred darkgreen forestgreen seagreen orangered goldenrod chocolate plum orchid tan")
            .split(' ');
    const QString name = specification.toLower();
    return known.contains(name) ? std::optional(QColor(name).rgb()) : std::nullopt;        // Qt's names have the values of CSS
}

// Case tells environments apart, as with "bmatrix" and "Bmatrix". The MathML writer picks fences
// and alignment by the same names, so one added here alone would come out as a plain table. The
// "lines" it also knows is not accepted by this test.
bool isEnvironment(const QString& name) {
    static const QStringList known = {
        "matrix", "pmatrix", "bmatrix", "Bmatrix", "vmatrix", "Vmatrix", "smallmatrix", "cases", "rcases", "array",
        "aligned", "align", "align*", "split", "gathered", "gather", "gather*", "equation", "equation*"};
    return known.contains(name);
}

}  // namespace qorv::MathCommands
