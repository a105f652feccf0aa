// The Log and the commit graph.
#pragma once

#include "platform/tasks/observe.h"
#include "settings/Settings.h"

#include <QMap>
#include <QString>

#include <optional>

namespace qorv {

struct HistorySettings {
    Observed<Settings::LogDetails> logDetails = Settings::LogDetails::all;
    Observed<double> logDetailsWidth = 460;
    Observed<std::optional<double>> logDetailsHeight;
    Observed<std::optional<double>> logMessageHeight;
    Observed<Settings::AuthorAvatars> authorAvatars = Settings::AuthorAvatars::github;
    Observed<bool> gitGraphMaximized = false;
    Observed<std::optional<double>> gitGraphBranchesWidth;
    Observed<bool> gitGraphDetails = true;
    Observed<std::optional<double>> gitGraphDetailsWidth;
    Observed<QMap<QString, QMap<QString, bool>>> branchFavorites;        // by project key and branch: set or cleared by the user
};

}  // namespace qorv
