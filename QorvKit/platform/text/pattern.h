// Regular expressions that know all of Unicode: "\b" and "\w" are right beside "ü".

#pragma once

#include "platform/tasks/error.h"
#include "platform/text/text.h"

#include <QRegularExpression>

#include <optional>
#include <vector>

namespace qorv {

struct PatternOptions {
    bool ignoreCase = false;
    bool wholeWords = false;                       // no letter, digit or "_" beside them, but for scripts without spaces
    bool literal = false;                          // the text itself, no expression
    bool wholeText = false;                        // an expression of our own, run over long texts: it may take its time
};

struct PatternError : Error {};

class Pattern {
   public:
    // The whole match and then its groups; a group that took no part stands at -1.
    using Match = std::vector<TextRange>;

    static Pattern make(const QString& expression, PatternOptions = {});        // throws PatternError

    // An expression such as (a+)+$ gives up on a line after a moment, which counts as no match.
    std::optional<Match> first(QStringView text, qsizetype from = 0) const;
    std::optional<Match> at(QStringView text, qsizetype place) const;       // that begins exactly there

   private:
    explicit Pattern(QRegularExpression compiled) : expression(std::move(compiled)) {}
    std::optional<Match> find(QStringView text, qsizetype from, QRegularExpression::MatchOptions options) const;
    QRegularExpression expression;
};

}  // namespace qorv
