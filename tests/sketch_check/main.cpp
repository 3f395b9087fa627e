// sketch_check [--print] FILE...: solves sketch files and checks what they expect.

#include "tests/support/sketch_runner.h"

#include <filesystem>
#include <fstream>
#include <iostream>

namespace {

using sketch_solver::test::sketch_failure;
using sketch_solver::test::sketch_runner;

std::optional<sketch_failure> check_file(const std::string &path, bool print) {
    // Passing an error code keeps is_directory from throwing; a path that cannot be examined just
    // counts as no directory.
    std::error_code unused;
    std::ifstream text(path);
    if (!text || std::filesystem::is_directory(path, unused))
        return sketch_failure{0, "cannot be read"};
    return sketch_runner(text, print ? &std::cout : nullptr).run_and_close();
}

} // namespace

int main(int argc, char **argv) {
    std::vector<std::string> paths(argv + 1, argv + argc);
    // The option may stand anywhere among the paths, and is taken out before they are counted.
    const bool print = std::erase(paths, "--print") > 0;
    if (paths.empty()) {
        std::cerr << "usage: sketch_check [--print] FILE...\n";
        return 2;
    }

    bool all_passed = true;
    for (const std::string &path : paths) {
        if (const auto failure = check_file(path, print)) {
            std::cout << "FAILED " << path << ':' << failure->line << ": " << failure->reason << std::endl;
            all_passed = false;
        } else {
            std::cout << "ok " << path << std::endl;
        }
    }
    // 1 means that some file failed, 2 that none was named.
    return all_passed ? 0 : 1;
}
