// State diagrams: states, composite states with their regions, transitions, notes.

#pragma once

#include "mermaid/DiagramText.h"
#include "mermaid/Drawing.h"
#include "mermaid/layered/Graph.h"

namespace qorv::Mermaid::StateDiagram {

using Layered::Direction;

enum class Kind { state, start, end, fork, choice, note };     // a join looks like a fork

struct State {
    QString id;                                    // empty for a note
    QString label;                                 // the id, until it gets one
    Kind kind = Kind::state;
    int scope = -1;                                // the composite in which it was first mentioned
    int composite = -1;                            // what it is made of
    QStringList descriptions = {};
    QStringList classes = {};
    Style style = {};
};

struct Composite {
    int state = -1;                                // none for a region, one of several parts that run side by side
    int parent = -1;
    std::optional<Direction> direction = {};
    bool isRegion() const { return state < 0; }
};

struct Transition {                                // between indices of states
    int from = 0, to = 0;
    QString label;
};

struct Note {
    int note = 0, state = 0;
    bool isLeft = false;
};

struct Chart {
    Direction direction = Direction::down;
    std::vector<State> states;
    std::vector<Composite> composites;
    std::vector<Transition> transitions;
    std::vector<Note> notes;
    ClassDefinitions classes;
};

Chart read(const NumberedLines&);                  // throws MermaidError
Drawing draw(const Chart&, const Fonts&);          // throws Layered::TooLarge

}  // namespace qorv::Mermaid::StateDiagram
