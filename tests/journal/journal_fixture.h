#pragma once

#include "engine/base/journal_writer.h"
#include "engine/interface/debug_functions.h"
#include "tests/support/sketch.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <sstream>

namespace sketch_solver::test {

using text_lines = std::vector<std::string>;

inline std::string contents(const std::filesystem::path &file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
}

inline text_lines lines_of(const std::string &text) {
    text_lines lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);)
        lines.push_back(line);
    return lines;
}

/// Runs in an empty folder of its own, in a process that has not chosen its journal method yet.
class journal_fixture : public testing::Test {
protected:
    journal_fixture() {
        std::filesystem::create_directory(folder_);
        std::filesystem::current_path(folder_);
        debug_reset_journal();
    }
    ~journal_fixture() override {
        std::filesystem::current_path(project_folder);
        std::filesystem::remove_all(folder_);
    }

    /// An object of the application is called in capitals, its handle in small letters.
    template <class Object>
    Object &name(Object &object, const void *handle, std::string capitals) {
        names_[pointer_text(&object)] = capitals;
        for (char &letter : capitals)
            letter = static_cast<char>(std::tolower(letter));
        names_[pointer_text(handle)] = capitals;
        return object;
    }
    geometry &name(geometry &g, const char *text) { return name(g, g.handle, text); }
    dimension &name(dimension &d, const char *text) {
        return name(d, d.handle ? static_cast<void *>(d.handle) : d.radius_handle, text);
    }

    /// Three points at given distances: A and the line L are fixed, and B lies on L.
    void draw_triangle(sketch &drawing) {
        name(drawing.engine(), nullptr, "S");
        geometry &a = name(drawing.point({0, 0}), "A"), &l = name(drawing.line({0, 0}, {1, 0}), "L");
        geometry &b = name(drawing.point({9, 1}), "B"), &c = name(drawing.point({3, 6}), "C");
        drawing.fix(a);
        drawing.fix(l);
        name(drawing.add(GRX_COINCIDENT, {&b, &l}), "BL");
        name(drawing.distance(a, b, 10), "AB");
        name(drawing.distance(a, c, 8), "AC");
        name(drawing.distance(b, c, 6), "BC");
    }

    /// With every pointer replaced by its name, or by a star when it has none.
    std::string named(std::string text) const {
        for (std::size_t at = 0; (at = text.find('%', at)) != std::string::npos; ++at) {
            const std::size_t length = text.find_first_of(" \n", at) - at;
            const auto found = names_.find(text.substr(at, length));
            text.replace(at + 1, length - 1, found == names_.end() ? "*" : found->second);
        }
        return text;
    }

    /// The lines of a journal, joined where they were cut, without the header and the text of the snapshots.
    text_lines journal_lines(const std::filesystem::path &file) const {
        text_lines joined;
        bool in_snapshot = false, is_cut = false;
        for (const std::string &line : lines_of(contents(file))) {
            if (std::exchange(in_snapshot, in_snapshot && line != "#XMIT END") || line.empty())
                continue;
            in_snapshot = line.starts_with("#XMIT START");
            (is_cut ? joined.back() : joined.emplace_back()) += line;
            if ((is_cut = line.ends_with('\\')))
                joined.back().pop_back();
        }
        std::erase_if(joined, [](const std::string &line) {
            return line.starts_with("# Journal") || line.starts_with("# GRX2") || line.starts_with("# Build");
        });
        for (std::string &line : joined)
            line = named(line);
        return joined;
    }

    const std::filesystem::path project_folder = std::filesystem::current_path();

private:
    const std::filesystem::path folder_ =
        std::filesystem::temp_directory_path() / ("sketch_journal_" + std::to_string(std::random_device()()));
    std::map<std::string, std::string> names_;
};

} // namespace sketch_solver::test
