#pragma once

#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace sketch_solver::test {

inline std::vector<std::filesystem::path> sketch_files() {
    std::vector<std::filesystem::path> files;
    for (const auto &entry : std::filesystem::recursive_directory_iterator("tests/sketches"))
        if (entry.path().extension() == ".sketch")
            files.push_back(entry.path());
    EXPECT_FALSE(files.empty());
    std::ranges::sort(files);
    return files;
}

/// The text of a sketch file; unless `cached`, for an engine that asks the application for every number.
inline std::istringstream read_sketch(const std::filesystem::path &file, bool cached) {
    std::ifstream source(file);
    std::string head, rest = cached ? "" : "option GRX_OP_CACHE_FRUSTUM_OFF\n";
    for (std::string line; std::getline(source, line);)
        (line.starts_with("resolution") ? head : rest) += line + '\n';
    return std::istringstream(head + rest);
}

} // namespace sketch_solver::test
