// What programs say in whole texts (OSC, DCS): titles, colours, links, the clipboard, and questions about us.

#include "platform/text/text.h"
#include "terminal/Emulator.h"
#include "terminal/RemoteLogin.h"

namespace qorv {

namespace {

constexpr qsizetype longestTitle = 256, longestAddress = 4096;

QString withoutControls(QString text, qsizetype longest) {
    // Format characters go as well, since some of them reverse the order in which text is read.
    // They are removed before the cut and so don't use up the length.
    text.removeIf([](QChar c) { return isControl(c.unicode()) || c.category() == QChar::Other_Format; });
    return firstCharacters(text, longest);
}

// "rgb:12/34/56" with one to four digits each, or "#123456".
std::optional<QRgb> colourFrom(QByteArrayView text) {
    auto channel = [](const QByteArray& digits) {
        bool isNumber = false;
        int value = digits.toInt(&isNumber, 16);
        // -1 stands for unreadable, which includes an empty part. The limit of four digits also
        // keeps the shift below within an int.
        if (!isNumber || value < 0 || digits.size() > 4) return -1;
        // Scaled by the largest number with as many digits: "8" gives 255 * 8 / 15 = 136, "80"
        // gives 128 and "ffff" gives 255.
        return 255 * value / ((1 << (4 * digits.size())) - 1);
    };
    QList<QByteArray> parts;
    if (text.startsWith("rgb:"))
        parts = text.sliced(4).toByteArray().split('/');
    else if (text.startsWith('#') && text.size() == 7)
        parts = {text.sliced(1, 2).toByteArray(), text.sliced(3, 2).toByteArray(), text.sliced(5, 2).toByteArray()};
    if (parts.size() != 3) return {};
    int red = channel(parts[0]), green = channel(parts[1]), blue = channel(parts[2]);
    if (red < 0 || green < 0 || blue < 0) return {};
    return qRgb(red, green, blue);
}

}  // namespace

void Emulator::osc(QByteArrayView whole, bool endedByBell) {
    qsizetype semicolon = whole.indexOf(';');
    bool isNumber = false;
    // Without a semicolon the whole text is the number, as in a bare "104", and the rest is empty.
    int number = whole.first(semicolon < 0 ? whole.size() : semicolon).toByteArray().toInt(&isNumber);
    if (!isNumber) return;
    QByteArrayView rest = semicolon < 0 ? QByteArrayView() : whole.sliced(semicolon + 1);
    // An answer ends the way its question did, as the program may wait for just that ending.
    const QByteArray end = endedByBell ? "\a" : "\x1b\\";
    switch (number) {
        case 0:
        case 2:  // title
            return setTitle(decode(rest));
        case 4:  // a colour of the palette
            return setPaletteColours(rest, end);
        case 8:  // link
            return setLink(rest);
        case 10:
        case 11:
        case 12:  // foreground, background, cursor
            return setSpecialColours(number, rest, end);
        case 52:  // clipboard
            return copyFrom(rest);
        case shellNumberSequence:
            if (const qint64 shell = rest.toByteArray().toLongLong(&isNumber); isNumber && shell > 0) shellNumber(shell);
            return;
        case 104:  // back to the palette
            if (rest.isEmpty()) {
                // Foreground, background and cursor are kept in the same map from 256 on, and
                // stay.
                std::erase_if(colours, [](auto& colour) { return colour.first < 256; });
                recoloured = rows.now();
            }
            // An empty rest gives one empty part here, which is no number and does nothing.
            for (const QByteArray& one : rest.toByteArray().split(';')) {
                if (int colour = one.toInt(&isNumber); isNumber && colour < 256) forgetColour(colour);
            }
            return;
        case 110:
            return forgetColour(foregroundNumber);
        case 111:
            return forgetColour(backgroundNumber);
        case 112:
            return forgetColour(cursorNumber);
        default:                                   // what follows may be a secret
            unknown(']' + QByteArray::number(number) + ";...");
    }
}

void Emulator::setTitle(const QString& title) {
    name = withoutControls(title, longestTitle);
    titleChanged();
}

void Emulator::setLink(QByteArrayView rest) {
    qsizetype semicolon = rest.indexOf(';');
    if (semicolon < 0) return;
    QByteArrayView address = rest.sliced(semicolon + 1);
    // The address begins behind the first semicolon, so it may contain others. One that is too
    // long gives no link at all, as a shortened one would lead elsewhere. The number goes into the
    // pen, so the link holds for text written from now on.
    rows.pen().look.link =
        address.size() > longestAddress ? 0 : rows.linkNumber(withoutControls(decode(address), longestAddress));
    rows.penChanged();
}

// Never a question: what is in the clipboard concerns no program.
void Emulator::copyFrom(QByteArrayView rest) {
    qsizetype semicolon = rest.indexOf(';');
    if (semicolon < 0 || rest.sliced(semicolon + 1) == "?") return;
    // A single wrong character discards the whole text, so no half of it reaches the clipboard.
    auto bytes =
        QByteArray::fromBase64Encoding(rest.sliced(semicolon + 1).toByteArray(), QByteArray::AbortOnBase64DecodingErrors);
    if (!bytes) return;
    // Empty text is dropped too, so a program can't empty the clipboard this way.
    if (auto text = decode(*bytes, Encoding::Utf8); text && !text->isEmpty()) copy(*text);
}

// Colours

void Emulator::setPalette(const TerminalPalette& palette) {
    // An equal palette must not move the time of the last change, or everything would count as
    // recoloured.
    if (palette == base) return;
    rows.tick();
    base = palette;
    recoloured = rows.now();
}

QRgb Emulator::own(int number, QRgb otherwise) const {
    auto colour = colours.find(number);
    return colour == colours.end() ? otherwise : colour->second;
}

QRgb Emulator::colourNumber(int number) const {
    // What the program has set goes before the palette, so it also outlasts setPalette().
    if (!colours.empty()) {
        if (auto colour = colours.find(number); colour != colours.end()) return colour->second;
    }
    if (number < 16) return base.ansi[number];
    if (number >= 232) {
        // The last 24 numbers are greys from 8 to 238, in steps of 10.
        int grey = 8 + 10 * (number - 232);
        return qRgb(grey, grey, grey);
    }
    auto level = [](int step) { return step == 0 ? 0 : 55 + 40 * step; };
    number -= 16;
    // A cube of 6 * 6 * 6 colours. 208 becomes 192, which gives the steps 5, 2 and 0, and so red
    // 255, green 135 and blue 0.
    return qRgb(level(number / 36), level(number / 6 % 6), level(number % 6));
}

QRgb Emulator::colour(Colour colour, QRgb otherwise) const {
    switch (colour.kind()) {
        case Colour::Default:
            return otherwise;
        case Colour::Palette:
            // The mask keeps the number within 0 to 255, which colourNumber() relies on.
            return colourNumber(int(colour.number()) & 0xFF);
        case Colour::Rgb:
            break;
    }
    // number() has removed the kind from the top byte, where QRgb keeps its opacity.
    return 0xFF000000 | colour.number();
}

void Emulator::setPaletteColours(QByteArrayView rest, const QByteArray& end) {
    auto parts = rest.toByteArray().split(';');
    // Numbers and colours come in pairs: "1;#ff0000;2;?" sets colour 1 and asks for colour 2. A
    // last number without a partner is ignored.
    for (int i = 0; i + 1 < parts.size(); i += 2) {
        bool isNumber = false;
        int number = parts[i].toInt(&isNumber);
        // The question is put together again from the number that was read, so the answer repeats
        // no text of the program.
        if (isNumber && number >= 0 && number < 256)
            setOrTellColour(number, parts[i + 1], "4;" + QByteArray::number(number), end);
    }
}

// Further colours in one command belong to the next numbers.
void Emulator::setSpecialColours(int first, QByteArrayView rest, const QByteArray& end) {
    for (const QByteArray& part : rest.toByteArray().split(';')) {
        if (first > 12) return;
        // 10, 11 and 12 become 256, 257 and 258. An empty part sets nothing but still counts:
        // "10;;#000000" changes only the background.
        setOrTellColour(foregroundNumber + first - 10, part, QByteArray::number(first), end);
        first++;
    }
}

void Emulator::setOrTellColour(int number, QByteArrayView wanted, const QByteArray& question, const QByteArray& end) {
    if (wanted == "?") {
        QRgb now = number == foregroundNumber   ? foreground()
                   : number == backgroundNumber ? background()
                   : number == cursorNumber     ? cursorColour()
                                                : colourNumber(number);
        // Times 257 doubles the byte: 0x12 becomes "1212", and 5 becomes "505", padded to "0505".
        // Sent back to us, colourFrom() turns it into the same byte again.
        auto channel = [](int value) { return QByteArray::number(value * 257, 16).rightJustified(4, '0'); };
        answer("\x1b]" + question + ";rgb:" + channel(qRed(now)) + '/' + channel(qGreen(now)) + '/' + channel(qBlue(now)) + end);
        return;
    }
    // A colour that can't be read leaves the old one in place.
    if (auto colour = colourFrom(wanted)) {
        colours[number] = *colour;
        recoloured = rows.now();
    }
}

void Emulator::forgetColour(int number) {
    colours.erase(number);
    recoloured = rows.now();
}

// Requests (XTGETTCAP, DECRQSS): vim and others ask what we can do. An unknown one is refused without repeating it.

void Emulator::dcs(const Sequence& head, QByteArrayView what) {
    if (head.intermediate == '+' && head.finalByte == 'q') return answer("\x1bP0+r\x1b\\");
    if (head.intermediate != '$' || head.finalByte != 'q') return unknown('P' + head.text());
    QByteArray state;
    if (what == "m") state = describeLook();
    // The screen counts rows from 0, the protocol from 1.
    if (what == "r") state = QByteArray::number(rows.topMargin() + 1) + ';' + QByteArray::number(rows.bottomMargin() + 1);
    // Block, underline and bar are 2, 4 and 6, the numbers for shapes that don't blink.
    if (what == " q") state = QByteArray::number(2 + 2 * int(mode.cursorShape));
    if (state.isEmpty()) return answer("\x1bP0$r\x1b\\");
    // There is a state only if the request was one of the three texts above, so repeating it here
    // sends nothing that the program could choose freely.
    answer("\x1bP1$r" + state + what.toByteArray() + "\x1b\\");
}

}  // namespace qorv
