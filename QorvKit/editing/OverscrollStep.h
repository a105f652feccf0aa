// Going on to the next file by pushing past the end of this one. Holding the wheel or the touchpad there fills a bar with the
// neighbour's name; when it is full, that file opens. Knows nothing of views: events and times go in, what to do comes out.
//
// Times are those of `seconds()`.

#pragma once

#include <QString>

#include <functional>
#include <optional>

namespace qorv {

struct OverscrollStep {
    enum class Edge { top, bottom };

    // What the bar shows. All numbers go from 0 to 1.
    struct Hint {
        Edge edge = Edge::bottom;
        double shown = 0;                          // how far the bar has come in
        double progress = 0;                       // how full it is
        double opacity = 1;
        QString neighbour;
        bool operator==(const Hint&) const = default;
    };
    struct Outcome {
        bool forward = true;                       // false: the event was swallowed and must not scroll
        std::optional<Hint> hint = {};
        std::optional<Edge> trigger = {};          // open the neighbour there
    };
    using Neighbour = std::function<std::optional<QString>(Edge)>;

    // How far the content is scrolled, and how far it can be.
    struct Place {
        double offset = 0, most = 0;
    };

    // One turn of a plain wheel. `scroll` lets the content move.
    Outcome step(const std::function<void()>& scroll, const Neighbour& neighbour, double dx, double dy, double now, Place place);

    struct Gesture {
        enum Phase { began, moved, ended };
        Phase phase = moved;
        bool momentum = false;
    };
    // One event of a device that tells when fingers touch it. `scroll` moves the content, perhaps past its end, and answers
    // where it then is.
    Outcome pull(const std::function<Place()>& scroll, const Neighbour& neighbour, Gesture gesture, double now);

    Outcome tick(double now, Place place);         // 60 times a second while a hint is shown
    void forget();                                 // another file is shown; the rest of the gesture stays swallowed

    static std::optional<Edge> overscrolledEdge(Place place);

   private:
    struct Hold {
        Edge edge;
        std::optional<QString> neighbour;
        bool isWheel;
        double elapsed, countedTo, lastTurn;

        double limit(double now) const;
        void countTo(double now);
    };
    struct Retreat {
        Edge edge;
        QString neighbour;
        double elapsed, since;
        double left(double now) const;
    };

    void hold(Edge edge, bool isWheel, const Neighbour& neighbour, double now);
    void endHold(double now);
    Outcome advance(double now);
    std::optional<Hint> retreatHint(double now);

    std::optional<Hold> held;
    std::optional<Retreat> retreat;
    bool consumed = false, wheelConsumed = false;  // the gesture has opened a file: what follows of it does nothing
    std::optional<double> lastWheelTime;
};

}  // namespace qorv
