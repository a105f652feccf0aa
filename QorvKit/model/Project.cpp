#include "model/Project.h"

namespace qorv {

}  // namespace qorv
