// The history of a file or of some of its lines, in the log.

#pragma once

#include <QString>

#include <optional>

namespace qorv {

class AppStore;
struct HistoryFilter;
struct LogQuery;
class Project;

namespace History {

void showHistory(AppStore&, const HistoryFilter&, Project&, const std::optional<QString>& commit = {});  // which is then selected
void showHistoryOfFile(AppStore&, const QString& path, Project&);        // of the working tree
void showHistoryOfViewedFile(AppStore&);
void showHistoryOfSelection(AppStore&);            // the lines selected in the viewer
void openAnnotation(AppStore&, const QString& commit);                   // that a line of the viewer comes from
void clearHistory(AppStore&);                      // back to the whole log
void openLog(AppStore&, const LogQuery&, Project&, const std::optional<QString>& commit = {});

}  // namespace History
}  // namespace qorv
