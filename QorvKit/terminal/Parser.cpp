/*
 * Splits the bytes from a program into text, control characters and sequences and hands each to a
 * Reader as soon as it is complete. Input may be cut anywhere: the state, the collected text and
 * an unfinished UTF-8 character are kept until the next feed. Plain text and simple sequences that
 * lie whole in the input take a fast way from the ground state; everything else goes byte by byte
 * through take. Malformed or overlong sequences are still followed to their end, so that their
 * remains do not show up as text.
 */
#include "terminal/Parser.h"

#include "platform/text/utf8.h"

#include <QtEndian>

#include <bit>
#include <cstring>

namespace qorv {

namespace {

constexpr qsizetype longestText = 1'400'000;  // a megabyte for the clipboard, in base64
constexpr char32_t replacement = 0xFFFD;

bool isPrintable(uchar byte) { return byte >= 0x20 && byte < 0x7F; }

// The end of the printable ASCII from here, eight bytes at a time. Borrows and carries only spoil bytes behind the first hit.
const uchar* endOfText(const uchar* at, const uchar* end) {
    constexpr quint64 ones = 0x0101010101010101, high = 0x8080808080808080;
    for (; end - at >= 8; at += 8) {
        quint64 eight = qFromLittleEndian<quint64>(at);
        // A byte below 0x20 borrows into its high bit, 0x7F plus one reaches it, and larger bytes
        // already have it. Loaded as little endian, the first byte is lowest: an ESC in third
        // place sets bit 23, and 23 / 8 gives 2.
        if (quint64 hits = ((eight - 0x20 * ones) | (eight + ones) | eight) & high) return at + std::countr_zero(hits) / 8;
    }
    while (at < end && isPrintable(*at)) at++;
    return at;
}

void addDigit(Sequence& sequence, uchar digit) {
    int i = sequence.count - 1;
    if (i >= Sequence::most) return;
    // Capped at each digit, so a long number can neither overflow the int nor wrap in its 16 bits.
    sequence.values[i] = quint16(std::min(65535, sequence.value(i) * 10 + digit - '0'));
    sequence.given |= 1u << i;
}

void addParameter(Sequence& sequence, bool joined) {
    // The count may go one past the limit. The digits of surplus parameters then fall outside and
    // are dropped, instead of being added to the last valid one; `run` brings the count back.
    if (sequence.count > Sequence::most) return;
    if (joined && sequence.count < Sequence::most) sequence.joined |= 1u << sequence.count;
    sequence.count++;
}

}  // namespace

QByteArray Sequence::text() const {
    QByteArray all;
    if (privateMarker) all += privateMarker;
    for (int i = 0; i < count; i++) {
        if (i > 0) all += belongsToLast(i) ? ':' : ';';
        if (has(i)) all += QByteArray::number(values[i]);
    }
    if (intermediate) all += intermediate;
    return all + finalByte;
}

void Parser::feed(QByteArrayView bytes, Reader& reader) {
    auto* at = reinterpret_cast<const uchar*>(bytes.data());
    auto* const end = at + bytes.size();
    // What was left of a character has to be completed before anything else is read.
    if (pieceLength > 0) at = finishCharacter(at, end, reader);
    while (at < end) {
        if (state == State::Ground)
            at = ground(at, end, reader);
        else
            take(*at++, reader);
    }
}

// As much as belongs together, from the ground state.
const uchar* Parser::ground(const uchar* at, const uchar* end, Reader& reader) {
    if (isPrintable(*at)) {
        const uchar* next = endOfText(at, end);
        reader.text({at, next});
        return next;
    }
    if (*at == 0x1B) {
        if (end - at > 2 && at[1] == '[') {
            // On failure the reader has not been told anything, so the same bytes can be taken
            // again one by one.
            if (const uchar* next = wholeCsi(at + 2, end, reader)) return next;
        }
        state = State::Escape;
        intermediate = 0;
        return at + 1;
    }
    if (*at < 0x20) reader.control(*at);
    if (*at < 0x80) return at + 1;

    auto next = utf8::step(at, end);
    // Invalid up to the very end may just be cut off, provided the first byte can begin a longer
    // character at all. It is kept for the next feed rather than replaced.
    if (!next.valid && at + next.length == end && next.length < 4 && *at >= 0xC2 && *at <= 0xF4) {
        std::copy(at, end, piece.begin());
        pieceLength = next.length;
        return end;
    }
    // Scalars from 0x80 to 0x9F are valid UTF-8 but control characters, and are dropped without a
    // replacement.
    if (!next.valid)
        reader.character(replacement);
    else if (next.scalar >= 0xA0)
        reader.character(next.scalar);
    return at + next.length;
}

const uchar* Parser::finishCharacter(const uchar* at, const uchar* end, Reader& reader) {
    while (at < end) {
        piece[pieceLength++] = *at++;
        auto next = utf8::step(piece.data(), piece.data() + pieceLength);
        // Still a mere beginning: wait for another byte, perhaps in the next feed.
        if (!next.valid && next.length == pieceLength) continue;
        if (next.valid && next.scalar >= 0xA0) reader.character(next.scalar);
        if (!next.valid) {
            reader.character(replacement);
            // It is read again from the ground state, since it may be an ESC or begin the next
            // character.
            at--;  // the last byte does not belong to it
        }
        pieceLength = 0;
        break;
    }
    return at;
}

// The common case, a sequence that lies whole in what has come: digits and semicolons, then its final byte. Nothing otherwise.
const uchar* Parser::wholeCsi(const uchar* at, const uchar* end, Reader& reader) {
    Sequence whole;
    whole.count = 1;
    quint32 value = 0;
    bool given = false;
    for (; at < end; at++) {
        if (*at >= '0' && *at <= '9') {
            value = std::min(65535u, value * 10 + *at - '0');
            given = true;
            continue;
        }
        // Markers, colons, intermediates and control characters are left to the slow way.
        if (*at != ';' && (*at < 0x40 || *at > 0x7E)) return nullptr;
        whole.values[whole.count - 1] = quint16(value);
        whole.given |= quint32(given) << (whole.count - 1);
        if (*at != ';') {
            whole.finalByte = char(*at);
            reader.csi(whole);
            return at + 1;
        }
        if (whole.count++ == Sequence::most) return nullptr;
        value = 0;
        given = false;
    }
    return nullptr;
}

void Parser::take(uchar byte, Reader& reader) {
    // The byte after an ESC within a text. A backslash ends the text; with any other byte the ESC
    // has begun a new sequence, and the byte is then handled as its second one.
    if (state == State::TextEnd) {
        bool finished = byte == '\\';
        // Another sequence may begin where a text was broken off; only an OSC counts then.
        if (textState == State::OscText && !isTooLong) reader.osc(collected, false);
        if (textState == State::DcsText && !isTooLong && finished) reader.dcs(current, collected);
        state = finished ? State::Ground : State::Escape;
        intermediate = 0;
        if (finished) return;
    }
    // CAN and SUB break off whatever is under way, including a text, which is then not delivered.
    if (byte == 0x18 || byte == 0x1A) {
        state = State::Ground;
        return;
    }
    bool inText = state == State::OscText || state == State::DcsText || state == State::Skipped;
    if (byte == 0x1B) {
        textState = state;
        state = inText ? State::TextEnd : State::Escape;
        intermediate = 0;
        return;
    }
    if (inText) return takeText(byte, reader);
    if (byte >= 0x7F) return;
    // Control characters inside a sequence take effect at once, and the sequence goes on after
    // them.
    if (byte < 0x20) return reader.control(byte);
    if (state == State::Escape || state == State::EscapeIntermediate)
        takeEscape(byte, reader);
    else
        takeSequence(byte, reader);
}

void Parser::takeEscape(uchar byte, Reader& reader) {
    if (byte < 0x30) {
        // 0x7F cannot come from the input, as `take` drops it, so it matches no known sequence.
        intermediate = state == State::Escape ? char(byte) : char(0x7F);  // no sequence with two is known
        state = State::EscapeIntermediate;
        return;
    }
    if (state == State::Escape) {
        switch (byte) {
            case '[':
                return begin(State::Parameters, false);
            case 'P':
                return begin(State::Parameters, true);
            case ']':
                return begin(State::OscText, false);
            case 'X':
            case '^':
            case '_':
                return begin(State::Skipped, false);
        }
    }
    state = State::Ground;
    reader.escape(intermediate, char(byte));
}

void Parser::begin(State next, bool dcs) {
    state = next;
    isDcs = dcs;
    isTooLong = false;
    collected.clear();
    current = {};
    // A sequence without digits still has one parameter, an empty one.
    current.count = 1;
}

void Parser::takeSequence(uchar byte, Reader& reader) {
    if (byte >= 0x40) return run(reader, char(byte));
    if (state == State::Ignored) return;
    if (byte < 0x30) {
        current.intermediate = state == State::Parameters ? char(byte) : char(0x7F);
        state = State::Intermediate;
        return;
    }
    // Parameters may not follow an intermediate. The sequence is then read on to its final byte
    // without effect.
    if (state == State::Intermediate) {
        state = State::Ignored;
    } else if (byte <= '9') {
        addDigit(current, byte);
    } else if (byte <= ';') {
        addParameter(current, byte == ':');
    } else if (current.count == 1 && !current.given && !current.privateMarker) {
        current.privateMarker = char(byte);
    } else {
        state = State::Ignored;
    }
}

void Parser::run(Reader& reader, char finalByte) {
    bool ignored = state == State::Ignored;
    current.finalByte = finalByte;
    current.count = std::min(current.count, Sequence::most);
    // For a DCS the final byte only ends the head. The text that follows must be swallowed even
    // when the head was malformed, or it would appear on the screen.
    state = !isDcs ? State::Ground : ignored ? State::Skipped : State::DcsText;
    if (!isDcs && !ignored) reader.csi(current);
}

void Parser::takeText(uchar byte, Reader& reader) {
    // BEL closes an OSC only; in a DCS it is part of the text. The flag tells the reader which of
    // the two endings was used.
    if (state == State::OscText && byte == 0x07) {
        state = State::Ground;
        if (!isTooLong) reader.osc(collected, true);
        return;
    }
    if (state == State::Skipped || isTooLong) return;
    // A text over the limit is emptied and never delivered, but the state stays until its end
    // arrives.
    isTooLong = collected.size() == longestText;
    if (isTooLong)
        collected.clear();
    else
        collected += char(byte);
}

}  // namespace qorv
