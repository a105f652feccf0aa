// What the AI tool is asked, always in English, and how a terminal tab runs it for a review.

#pragma once

#include "platform/text/limitedtext.h"

#include <QStringList>

namespace qorv::Prompts {

// `subjects` are those of recent commits, whose language and style the message takes over.
QString commitMessage(const LimitedText& changes, const QStringList& subjects, bool inChinese, qsizetype budget);
QString review(const LimitedText& commit, bool inChinese);

// A shell script that gives the file to the command and then goes on as another program. Ctrl+C ends the command, not the tab.
QString reviewScript(const QString& command, const QString& file, const QStringList& next);

}  // namespace qorv::Prompts
