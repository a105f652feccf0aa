// Cuts what a program prints into texts, controls and escape sequences (CSI, OSC, DCS). What they mean is its reader's business.

#pragma once

#include <QByteArray>
#include <QByteArrayView>

#include <array>

namespace qorv {

// A control sequence (CSI) such as ESC [ ? 1 ; 2 h, or the head of a DCS.
struct Sequence {
    static constexpr int most = 32;                // further parameters are dropped

    char privateMarker = 0, intermediate = 0, finalByte = 0;                 // private marker and intermediate byte: 0 is none
    int count = 0;                                 // at least 1 once it is complete
    std::array<quint16, most> values;
    quint32 given = 0, joined = 0;                 // bits: the parameter is not empty; a colon stands before it

    bool has(int i) const { return i < count && given >> i & 1; }
    bool belongsToLast(int i) const { return i < count && joined >> i & 1; }
    int value(int i, int otherwise = 0) const { return has(i) ? values[i] : otherwise; }
    int number(int i = 0) const { return std::max(1, value(i, 1)); }         // for counts and places: 0 means 1
    QByteArray text() const;                       // "?1;2h"
};

class Parser {
   public:
    struct Reader {
        virtual void text(QByteArrayView ascii) = 0;                         // 20 to 7E only
        virtual void character(char32_t) = 0;                                // from U+00A0 on
        virtual void control(uchar) = 0;                                     // 00 to 1F
        virtual void escape(char intermediate, char finalByte) = 0;
        virtual void csi(const Sequence&) = 0;                               // ESC [
        virtual void osc(QByteArrayView, bool endedByBell) = 0;              // ESC ]
        virtual void dcs(const Sequence&, QByteArrayView) = 0;               // ESC P

       protected:
        ~Reader() = default;
    };

    // Any cut: what is unfinished goes on in the next call.
    void feed(QByteArrayView, Reader&);

   private:
    enum class State {
        Ground, Escape, EscapeIntermediate,
        Parameters, Intermediate, Ignored,                                   // of CSI and DCS
        OscText, DcsText, Skipped, TextEnd,
    };

    const uchar* ground(const uchar* at, const uchar* end, Reader&);
    const uchar* wholeCsi(const uchar* at, const uchar* end, Reader&);
    const uchar* finishCharacter(const uchar* at, const uchar* end, Reader&);
    void take(uchar, Reader&);
    void takeEscape(uchar, Reader&);
    void takeSequence(uchar, Reader&);
    void takeText(uchar, Reader&);
    void begin(State, bool dcs);
    void run(Reader&, char finalByte);

    State state = State::Ground;
    State textState = State::Ground;               // the one whose text may just have ended
    Sequence current;
    bool isDcs = false, isTooLong = false;
    char intermediate = 0;
    QByteArray collected;
    std::array<uchar, 4> piece;                    // the beginning of a character whose rest has not come yet
    int pieceLength = 0;
};

}  // namespace qorv
