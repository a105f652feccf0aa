#include "model/ViewerModel.h"

#include "canvas/CodeScrollContainer.h"

namespace qorv {

ViewerModel::ViewerModel(Settings& settings) : settings(settings) {}

ViewerModel::~ViewerModel() {
    if (container) container->canvas->delegate = nullptr;
}

}  // namespace qorv
