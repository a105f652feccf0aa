// What stands on both sides of a comparison, in the form in which they are compared.

#pragma once

#include "git/comparing/ComparedVersions.h"
#include "git/comparing/EarlyDiff.h"

#include <memory>

namespace qorv {

struct BothSides {
    SideBytes left = {}, right = {};
    DiffDocument::Form form = DiffDocument::Form::kept;
    std::unique_ptr<Git::EarlyDiff> early = {};    // begun before they were here. None: both texts are needed first

    static BothSides read(const DiffRequest&, const ComparedVersions&);
};

}  // namespace qorv
