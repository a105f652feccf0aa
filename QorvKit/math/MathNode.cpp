/*
 * Gives a node its spacing class from its own kind, then corrects a row of such classes by their
 * neighbours. The first step sees one node alone, so the second is what turns a sign such as a
 * leading minus into an ordinary one.
 */
#include "math/MathNode.h"

namespace qorv {

MathClass classOf(const MathNode& node) {
    if (const auto* atom = node.as<MathAtom>()) return atom->kind;
    if (const auto* classed = node.as<MathClassed>()) return classed->kind;
    // x^2 spaces like x. front() relies on the base holding a node.
    if (const auto* scripts = node.as<MathScripts>()) return classOf(scripts->base.front());
    if (node.as<MathOperator>()) return MathClass::op;
    if (node.as<MathFenced>()) return MathClass::inner;
    if (const auto* big = node.as<MathBig>()) return big->kind;
    if (const auto* stack = node.as<MathStack>()) {
        if (stack->isRelation) return MathClass::rel;
        const auto* only = stack->base.size() == 1 ? stack->base.front().as<MathAtom>() : nullptr;
        return only && (only->kind == MathClass::bin || only->kind == MathClass::rel) ? only->kind : MathClass::ord;
    }
    if (const auto* array = node.as<MathArray>()) {
        for (const char* enclosed : {"pmatrix", "bmatrix", "Bmatrix", "vmatrix", "Vmatrix", "cases", "rcases"})
            if (array->env == QLatin1StringView(enclosed)) return MathClass::inner;
    }
    return MathClass::ord;
}

std::vector<MathClass> settledClasses(std::vector<MathClass> classes) {
    using enum MathClass;
    for (size_t i = 0; i < classes.size(); i++) {
        if (classes[i] != bin) continue;
        // Runs from left to right over values already changed: bin bin ord becomes ord bin ord,
        // because the second sign finds an ord before it.
        const bool lacksLeft = i == 0 || classes[i - 1] == op || classes[i - 1] == bin || classes[i - 1] == rel ||
                               classes[i - 1] == open || classes[i - 1] == punct;
        const bool lacksRight =
            i + 1 == classes.size() || classes[i + 1] == rel || classes[i + 1] == close || classes[i + 1] == punct;
        if (lacksLeft || lacksRight) classes[i] = ord;
    }
    return classes;
}

}  // namespace qorv
