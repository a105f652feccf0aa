#pragma once

#include "view/view.h"

namespace qorv {

View UnpushedMark();                               // beside a commit that is on no remote branch yet

}  // namespace qorv
