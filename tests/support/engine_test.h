#pragma once

#include "engine/evaluation/call_frame.h"

#include <gtest/gtest.h>

namespace sketch_solver {

/// For tests of single engine classes: makes an instance (resolutions 1e-6 and 1e-10) and a partition
/// current, in the mode in which solving shows and moves the result.
class engine_test : public testing::Test {
protected:
    engine_test() {
        solving.mode_record.zero_tolerance = 1e-13;
        solving.mode_record.mode = MODE_RESULT;
    }

    resolution_context context{1e-6, 1e-10};
    solving_context solving;

private:
    instance_scope scope_{context};
    partition_frame frame_{solving};
};

} // namespace sketch_solver
