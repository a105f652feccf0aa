// Class diagrams: classes with their members, relations, notes, namespaces.

#pragma once

#include "mermaid/DiagramText.h"
#include "mermaid/Drawing.h"
#include "mermaid/layered/Graph.h"

namespace qorv::Mermaid {

QString angleGenerics(QStringView);                // "List~int~" as "List<int>"

namespace ClassDiagram {

using Layered::Direction;

struct Member {
    QString text;
    bool isAbstract = false, isStatic = false;
    bool operator==(const Member&) const = default;
};

struct Class {
    QString id;
    QString label;                                 // the id, until it gets one
    QString generic = {};
    int space = -1;                                // its namespace
    QStringList annotations = {};
    std::vector<Member> attributes = {}, methods = {};
    QStringList classes = {};                      // of its style
    Style style = {};
};

struct Relation {                                  // between indices of classes
    int from = 0, to = 0;
    Ends ends;
    bool isDashed = false;
    QString label;
    QString fromCount, toCount;                    // "1", "0..*"
};

struct Note {
    QString text;
    int about = -1;                                // a class
};

struct Namespace {
    QString id, title;
    int parent = -1;
};

struct Diagram {
    Direction direction = Direction::down;
    std::vector<Class> classes;
    std::vector<Relation> relations;
    std::vector<Note> notes;
    std::vector<Namespace> namespaces;
    ClassDefinitions styles;
};

Diagram read(const NumberedLines&);                // throws MermaidError
Drawing draw(const Diagram&, const Fonts&);        // throws Layered::TooLarge

}  // namespace ClassDiagram
}  // namespace qorv::Mermaid
