/*
 * Recognises and decodes character references in two steps. referenceLength looks only at the
 * shape of what stands at the start of a text and tells how long it is. referredCharacter takes
 * exactly that slice, drops its first and last unit without looking at them, and finds the
 * character by name or from the digits. So the second relies on the first having accepted the
 * slice. The table of names is built once, at the first named reference, from the two constant
 * lists.
 */
#include "markdown/CharacterReferences.h"

#include "markdown/MarkdownMarkers.h"

#include <QHash>

#include <algorithm>
#include <utility>

namespace qorv {

namespace {

// From U+00A0 to U+00FF.
constexpr QStringView latinNames =
    u"nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn sup2 sup3 acute "
    u"micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave Aacute Acirc Atilde Auml Aring AElig "
    u"Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash "
    u"Ugrave Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc atilde auml aring aelig ccedil egrave eacute "
    u"ecirc euml igrave iacute icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave uacute ucirc "
    u"uuml yacute thorn yuml ";

// Case counts here: "dagger" is 0x2020 and "Dagger" 0x2021, so a name must not be lowered before
// it is looked up.
constexpr std::pair<QStringView, char32_t> otherNames[] = {
    {u"quot", 0x22}, {u"amp", 0x26}, {u"lt", 0x3C}, {u"gt", 0x3E}, {u"OElig", 0x152}, {u"oelig", 0x153}, {u"Scaron", 0x160},
    {u"scaron", 0x161}, {u"Yuml", 0x178}, {u"fnof", 0x192}, {u"circ", 0x2C6}, {u"tilde", 0x2DC}, {u"Alpha", 0x391},
    {u"Beta", 0x392}, {u"Gamma", 0x393}, {u"Delta", 0x394}, {u"Epsilon", 0x395}, {u"Zeta", 0x396}, {u"Eta", 0x397},
    {u"Theta", 0x398}, {u"Iota", 0x399}, {u"Kappa", 0x39A}, {u"Lambda", 0x39B}, {u"Mu", 0x39C}, {u"Nu", 0x39D}, {u"Xi", 0x39E},
    {u"Omicron", 0x39F}, {u"Pi", 0x3A0}, {u"Rho", 0x3A1}, {u"Sigma", 0x3A3}, {u"Tau", 0x3A4}, {u"Upsilon", 0x3A5},
    {u"Phi", 0x3A6}, {u"Chi", 0x3A7}, {u"Psi", 0x3A8}, {u"Omega", 0x3A9}, {u"alpha", 0x3B1}, {u"beta", 0x3B2},
    {u"gamma", 0x3B3}, {u"delta", 0x3B4}, {u"epsilon", 0x3B5}, {u"zeta", 0x3B6}, {u"eta", 0x3B7}, {u"theta", 0x3B8},
    {u"iota", 0x3B9}, {u"kappa", 0x3BA}, {u"lambda", 0x3BB}, {u"mu", 0x3BC}, {u"nu", 0x3BD}, {u"xi", 0x3BE},
    {u"omicron", 0x3BF}, {u"pi", 0x3C0}, {u"rho", 0x3C1}, {u"sigmaf", 0x3C2}, {u"sigma", 0x3C3}, {u"tau", 0x3C4},
    {u"upsilon", 0x3C5}, {u"phi", 0x3C6}, {u"chi", 0x3C7}, {u"psi", 0x3C8}, {u"omega", 0x3C9}, {u"thetasym", 0x3D1},
    {u"upsih", 0x3D2}, {u"piv", 0x3D6}, {u"ensp", 0x2002}, {u"emsp", 0x2003}, {u"thinsp", 0x2009}, {u"zwnj", 0x200C},
    {u"zwj", 0x200D}, {u"lrm", 0x200E}, {u"rlm", 0x200F}, {u"ndash", 0x2013}, {u"mdash", 0x2014}, {u"lsquo", 0x2018},
    {u"rsquo", 0x2019}, {u"sbquo", 0x201A}, {u"ldquo", 0x201C}, {u"rdquo", 0x201D}, {u"bdquo", 0x201E}, {u"dagger", 0x2020},
    {u"Dagger", 0x2021}, {u"bull", 0x2022}, {u"hellip", 0x2026}, {u"permil", 0x2030}, {u"prime", 0x2032}, {u"Prime", 0x2033},
    {u"lsaquo", 0x2039}, {u"rsaquo", 0x203A}, {u"oline", 0x203E}, {u"frasl", 0x2044}, {u"euro", 0x20AC}, {u"image", 0x2111},
    {u"weierp", 0x2118}, {u"real", 0x211C}, {u"trade", 0x2122}, {u"alefsym", 0x2135}, {u"larr", 0x2190}, {u"uarr", 0x2191},
    {u"rarr", 0x2192}, {u"darr", 0x2193}, {u"harr", 0x2194}, {u"crarr", 0x21B5}, {u"lArr", 0x21D0}, {u"uArr", 0x21D1},
    {u"rArr", 0x21D2}, {u"dArr", 0x21D3}, {u"hArr", 0x21D4}, {u"forall", 0x2200}, {u"part", 0x2202}, {u"exist", 0x2203},
    {u"empty", 0x2205}, {u"nabla", 0x2207}, {u"isin", 0x2208}, {u"notin", 0x2209}, {u"ni", 0x220B}, {u"prod", 0x220F},
    {u"sum", 0x2211}, {u"minus", 0x2212}, {u"lowast", 0x2217}, {u"radic", 0x221A}, {u"prop", 0x221D}, {u"infin", 0x221E},
    {u"ang", 0x2220}, {u"and", 0x2227}, {u"or", 0x2228}, {u"cap", 0x2229}, {u"cup", 0x222A}, {u"int", 0x222B},
    {u"there4", 0x2234}, {u"sim", 0x223C}, {u"cong", 0x2245}, {u"asymp", 0x2248}, {u"ne", 0x2260}, {u"equiv", 0x2261},
    {u"le", 0x2264}, {u"ge", 0x2265}, {u"sub", 0x2282}, {u"sup", 0x2283}, {u"nsub", 0x2284}, {u"sube", 0x2286},
    {u"supe", 0x2287}, {u"oplus", 0x2295}, {u"otimes", 0x2297}, {u"perp", 0x22A5}, {u"sdot", 0x22C5}, {u"lceil", 0x2308},
    {u"rceil", 0x2309}, {u"lfloor", 0x230A}, {u"rfloor", 0x230B}, {u"lang", 0x2329}, {u"rang", 0x232A}, {u"loz", 0x25CA},
    {u"spades", 0x2660}, {u"clubs", 0x2663}, {u"hearts", 0x2665}, {u"diams", 0x2666}};

// The keys are views into the constant lists above, which live as long as the program, so no name
// is copied. The hash is made at the first call and shared by later ones.
const QHash<QStringView, char32_t>& namedCharacters() {
    static const auto characters = [] {
        QHash<QStringView, char32_t> all;
        char32_t next = 0xA0;
        // A name's place in the list is its code: "nbsp" is 0xA0, "iexcl" 0xA1, and so on to
        // "yuml" at 0xFF. One name added or left out would shift those behind it. The list ends
        // with a blank, which would give an empty name if empty parts were kept.
        for (const QStringView name : latinNames.split(u' ', Qt::SkipEmptyParts)) all.insert(name, next++);
        for (const auto& [name, character] : otherNames) all.insert(name, character);
        return all;
    }();
    return characters;
}

}  // namespace

qsizetype referenceLength(QStringView text) {
    using namespace markers;
    if (!text.startsWith(u'&')) return 0;
    // The semicolon must be among the first 34 units, which leaves at most 32 for the name. An "&"
    // in a long text is thus decided quickly.
    const qsizetype end = text.first(std::min<qsizetype>(text.size(), 34)).indexOf(u';');
    // Covers a missing semicolon (-1) and "&;" (1). From here on text[1] and text[2] can be read:
    // in "&#;" the latter is the semicolon.
    if (end < 2) return 0;
    // An empty stretch does not match, so "&#;" and "&#x;" are refused.
    const auto all = [&](qsizetype from, auto matches) {
        return from < end && std::all_of(text.begin() + from, text.begin() + end, [&](QChar c) { return matches(c.unicode()); });
    };
    const bool isNumber = text[1] == u'#';
    const bool isHex = isNumber && lowered(text[2].unicode()) == 'x';
    // With the semicolon at 9 or before, there are at most six hexadecimal digits (from 3 to 8) or
    // seven decimal ones (from 2 to 8), so the number fits in 32 bits. "&#160;" has its semicolon
    // at 5 and gives 6.
    const bool isSound =
        isHex      ? end <= 9 && all(3, [](char16_t c) { return is(c, Digit) || (lowered(c) >= 'a' && lowered(c) <= 'f'); })
        : isNumber ? end <= 9 && all(2, [](char16_t c) { return is(c, Digit); })
                   : is(text[1].unicode(), Letter) && all(1, [](char16_t c) { return is(c, Letter | Digit); });
    return isSound ? end + 1 : 0;
}

// Needs at least the "&" and the ";", since both are cut off unchecked.
std::optional<char32_t> referredCharacter(QStringView reference) {
    const QStringView name = reference.sliced(1).chopped(1);
    if (!name.startsWith(u'#')) {
        const auto found = namedCharacters().constFind(name);
        return found == namedCharacters().constEnd() ? std::nullopt : std::optional(*found);
    }
    const bool isHex = name.size() > 1 && markers::lowered(name[1].unicode()) == 'x';
    // "#xA0" is read as "A0" in base 16 and "#160" as "160" in base 10; both give 160. Digits that
    // cannot be read give 0, which is refused below.
    const char32_t character = name.sliced(isHex ? 2 : 1).toUInt(nullptr, isHex ? 16 : 10);
    // Leaves out control characters, tab and line feed among them, as well as halves of surrogate
    // pairs and numbers beyond the last code point.
    const bool isShown = character >= U' ' && character <= 0x10FFFF && !QChar::isSurrogate(character) &&
                         QChar::category(character) != QChar::Other_Control;
    return isShown ? std::optional(character) : std::nullopt;
}

}  // namespace qorv
