/*
 * Runs a generator and a check over consecutive seeds, and sees to it that a run which crashes or
 * hangs still leaves its file in the output. `run_seeds` sets the signal handlers and a watchdog
 * thread, then stores each seed, has its lines made and hands them to `passes`. `begin_run` stores
 * the text and counts the run; handler and watchdog print what these shared variables hold and end
 * the process. A check that skips `begin_run` would be reported with the text of an earlier run,
 * and would not restart the watchdog's clock.
 */
#include "tests/support/seeded_run.h"

#include <array>
#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <optional>
#include <thread>
#include <utility>

// A sanitizer's finding has to end in the handler below, so that its seed is known.
extern "C" const char *__asan_default_options() { return "abort_on_error=1"; }
extern "C" const char *__ubsan_default_options() { return "abort_on_error=1"; }

namespace sketch_solver::test {

namespace {

using namespace std::chrono_literals;
using wall_clock = std::chrono::steady_clock;

constexpr const char *usage = "usage: %s [--seed FIRST] [--count N] [--seconds S] [--keep-going]\n"
                              "       %s --show SEED\n"
                              "Without --count and --seconds it runs until something fails.\n";

/// A run that takes longer hangs, even under the sanitizers on a busy machine.
constexpr auto longest_run = 300s;

struct run_options {
    unsigned first_seed = 1;
    unsigned long count = std::numeric_limits<unsigned long>::max();
    std::optional<std::chrono::seconds> duration;
    bool keeps_going = false;
    bool only_shows = false;
};

std::optional<run_options> read_options(int argc, char **argv) {
    run_options options;
    for (int i = 1; i < argc; ++i) {
        const std::string name = argv[i];
        if (name == "--keep-going") {
            options.keeps_going = true;
            continue;
        }
        char *end = nullptr;
        // The option's number is the next argument. Where there is none, `end` stays null, and
        // `12x` leaves it at the `x`; both lead to the usage text.
        const unsigned long number = ++i < argc ? std::strtoul(argv[i], &end, 10) : 0;
        if (!end || end == argv[i] || *end != '\0')
            return std::nullopt;
        options.only_shows = options.only_shows || name == "--show";
        if (name == "--seed" || name == "--show")
            options.first_seed = static_cast<unsigned>(number);
        else if (name == "--count")
            options.count = number;
        else if (name == "--seconds")
            options.duration.emplace(number);
        else
            return std::nullopt;
    }
    return options;
}

std::string file_of(const sketch_lines &lines) {
    std::string text;
    for (const std::string &line : lines)
        text += line + '\n';
    return text;
}

void print_file(unsigned seed, const char *reason, const std::string &file) {
    std::printf("# seed %u: %s\n%s\n", seed, reason, file.c_str());
    // Handler and watchdog go on to `_Exit`, which need not write out what is still buffered.
    std::fflush(stdout);
}

/// What is running, for when it does not come back.
std::atomic<unsigned> running_seed;
std::string running_file;
std::atomic<unsigned> runs_begun;

void report_crash(int signal) {
    print_file(running_seed, signal == SIGABRT ? "aborted" : "crashed", running_file);
    std::_Exit(EXIT_FAILURE);
}

#ifdef _WIN32
void catch_crashes() {
    std::signal(SIGABRT, report_crash);
    std::signal(SIGSEGV, report_crash);
}
#else
/// On a stack of its own, since a crash may have used up the other.
void catch_crashes() {
    static std::array<char, 1 << 16> reserve;
    const stack_t spare{.ss_sp = reserve.data(), .ss_flags = 0, .ss_size = reserve.size()};
    sigaltstack(&spare, nullptr);
    struct sigaction action {};
    action.sa_handler = report_crash;
    action.sa_flags = SA_ONSTACK;
    sigaction(SIGABRT, &action, nullptr);
#ifndef __SANITIZE_ADDRESS__
    // Under the address sanitizer this signal is left to it: it reports, then aborts as asked
    // above, and so arrives at the SIGABRT handler.
    sigaction(SIGSEGV, &action, nullptr);
#endif
}
#endif

void watch_for_hangs(std::stop_token stop) {
    unsigned seen = runs_begun;
    for (auto since = wall_clock::now(); !stop.stop_requested(); std::this_thread::sleep_for(50ms)) {
        // A new count restarts the clock, so that the limit is for one run and not for the whole
        // loop.
        if (std::exchange(seen, runs_begun.load()) != runs_begun)
            since = wall_clock::now();
        if (wall_clock::now() - since > longest_run) {
            print_file(running_seed, "hangs", running_file);
            std::_Exit(EXIT_FAILURE);
        }
    }
}

} // namespace

// The answer refers to `running_file` itself, so the next call changes it under whoever still
// holds it.
const std::string &begin_run(const sketch_lines &lines) {
    running_file = file_of(lines);
    ++runs_begun;
    return running_file;
}

void print_failure(unsigned seed, const std::string &reason, const sketch_lines &lines) {
    print_file(seed, reason.c_str(), file_of(lines));
}

void shrink(sketch_lines &lines, const std::function<bool(const sketch_lines &)> &still_fails) {
    for (std::size_t size_before = 0; lines.size() != size_before;) {
        size_before = lines.size();
        // From the back, since erasing a line moves only those behind it, which this pass has
        // already tried. Of a, b and c with only b needed, the first pass drops c and a; the
        // second drops nothing and so ends the loop.
        for (auto left_out = std::ssize(lines) - 1; left_out >= 0; --left_out) {
            sketch_lines shorter = lines;
            shorter.erase(shorter.begin() + left_out);
            if (still_fails(shorter))
                lines = std::move(shorter);
        }
    }
}

int run_seeds(const seeded_program &program, int argc, char **argv) {
    const std::optional<run_options> options = read_options(argc, argv);
    if (!options) {
        std::fprintf(stderr, usage, program.name, program.name);
        return 2;
    }
    if (options->only_shows) {
        std::fputs(file_of(program.generate(options->first_seed)).c_str(), stdout);
        return EXIT_SUCCESS;
    }

    catch_crashes();
    // On return its destructor asks for a stop and joins, which waits for the rest of a 50 ms
    // sleep.
    const std::jthread watchdog(watch_for_hangs);

    const auto start = wall_clock::now();
    unsigned long done = 0, failed = 0;
    // The time is looked at between seeds, so a seed once begun is finished even when the duration
    // has run out.
    while (done < options->count && (failed == 0 || options->keeps_going) &&
           (!options->duration || wall_clock::now() - start < *options->duration)) {
        const unsigned seed = options->first_seed + static_cast<unsigned>(done++);
        running_seed = seed;
        failed += program.passes(seed, program.generate(seed)) ? 0 : 1;
    }
    std::printf("# %lu %s from seed %u, %lu failed\n", done, program.things, options->first_seed, failed);
    return failed == 0 ? EXIT_SUCCESS : EXIT_FAILURE;
}

} // namespace sketch_solver::test
