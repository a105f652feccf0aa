// Who wrote a commit, as a small disc: the picture, else the initial on two colours that are always the same for a name.

#pragma once

#include "git/history/Commit.h"
#include "settings/Settings.h"
#include "view/view.h"

namespace qorv {

struct AuthorAvatar : Component {
    QString name, email;
    bool github;                                   // ask the service for a picture
    double size;                                   // at interface size 13

    View body();
};

// As the user has chosen to see authors: perhaps not at all.
View CommitAvatar(const Commit&, Settings::AuthorAvatars, bool onGitHub, double size);

}  // namespace qorv
