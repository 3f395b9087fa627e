/*
 * Records engine sessions in journal files and compares the text with what was called. The fixture
 * joins cut lines and replaces pointers by names, so a line reads the same in each run; the
 * helpers here then strip call numbers, look for lines in order, or pair calls with their returns.
 * Several tests replace the status callback to act in the middle of a solve, by calling the
 * engine, restarting the journal or throwing. Others check that neither journalling nor its
 * failure affects a result.
 */
#include "tests/journal/journal_fixture.h"

#include "tests/support/sketch_runner.h"

#include <algorithm>
#include <clocale>

namespace sketch_solver::test {
namespace {

using journal = journal_fixture;

// The line must hold something other than blanks, or there is no position to look at.
bool is_comment(const std::string &line) { return line[line.find_first_not_of(' ')] == '#'; }

/// Keeps the indentation.
text_lines without_numbers(text_lines lines) {
    for (std::string &line : lines) {
        const std::size_t start = line.find_first_not_of(' ');
        // Removes the number and the one blank after it, so "    12 %S -> x" becomes "    %S ->
        // x". Comments carry no number and stay whole.
        if (!is_comment(line))
            line.erase(start, line.find(' ', start) + 1 - start);
    }
    return lines;
}

/// Whether the `expected` lines come in this order, with or without others between them.
testing::AssertionResult holds_in_order(const text_lines &lines, const std::string &expected) {
    auto next = lines.begin();
    for (const std::string &line : lines_of(expected)) {
        // Each search starts behind the line found last, so a line expected twice, such as a call
        // and its return without a result, must also occur twice.
        next = std::find(next, lines.end(), line);
        if (next++ == lines.end())
            return testing::AssertionFailure()
                   << "missing: " << line << "\nin " << testing::PrintToString(lines);
    }
    return testing::AssertionSuccess();
}

/// The calls that have no return. Numbers must rise from call to call, and returns must nest.
text_lines unpaired_calls(const text_lines &lines) {
    // Used as a stack. A line with the number on top is the return of that call; another number
    // must be a new call and exceed the last. The numbers 1 2 2 1 leave nothing open, whereas in 1
    // 2 1 the second 1 does not match the 2 on top and is reported as a call out of order.
    text_lines open;
    long long last = -1;
    for (const std::string &line : lines) {
        if (is_comment(line))
            continue;
        if (const long long number = std::stoll(line); !open.empty() && number == std::stoll(open.back())) {
            open.pop_back();
        } else {
            EXPECT_GT(number, std::exchange(last, number)) << line;
            open.push_back(line);
        }
    }
    return open;
}

text_lines snapshots_in(const text_lines &lines) {
    // The prefix is 12 characters long, and the last underscore ends the name: what follows it is
    // dropped, while the underscore inside "start_eval" is kept.
    text_lines markers;
    for (const std::string &line : lines)
        if (line.starts_with("#XMIT START "))
            markers.push_back(line.substr(12, line.rfind('_') - 12));
    return markers;
}

/// Lets `drawing` do something of its own whenever it hears of a geometry's status.
void on_status(sketch &drawing, std::function<void(geometry &)> action) {
    // The callback is a plain function pointer and can capture nothing, so the action is kept
    // here. There is one for the whole process: a later call replaces it for each sketch set up
    // this way. What an action captures by reference must live as long as the sketch can report a
    // status.
    static std::function<void(geometry &)> current;
    current = std::move(action);
    frustum_functions table = sketch::callbacks();
    // With no function given here, the engine falls back on its default, which the first test
    // expects to see in the journal.
    table.directed_distance = nullptr;
    table.g_status = [](g_status_code, g_status_code, void *g) { current(*static_cast<geometry *>(g)); };
    drawing.engine().register_frustum_functions(&table);
}

TEST_F(journal, tells_a_session_call_by_call) {
    sketch drawing;
    dimension_system &engine = drawing.engine();
    // Calls back into the engine during a solve, which produces the calls nested one level deeper
    // below.
    on_status(drawing, [&](geometry &g) { engine.status_g(g.handle); });
    // Set before the journal starts, yet expected in it: creation, callbacks and options are
    // written at the start of the file.
    engine.set_option(GRX_OP_STATUS_410);
    ASSERT_EQ(engine.journal_by_name("t.jou", JOURNAL_ON, 0), 1);
    draw_triangle(drawing);
    engine.evaluate();
    drawing.set_value(drawing.dimensions()[2], 7);
    engine.re_evaluate();
    EXPECT_EQ(engine.journal_by_name(nullptr, JOURNAL_ON, 0), 0);
    // The journal is off by now, so this solve must leave no trace after the last line.
    engine.evaluate();

    // Names are filled in when the file is read, so lines written before an object was named show
    // its name too.
    const text_lines lines = without_numbers(journal_lines("t.jou"));
    // Each call is written before it runs and again when it returns, the second time with its
    // result if it has one. Small letters are handles, capitals the application's objects, and a
    // star is a pointer without a name. The first number is 1e-6 written with 17 digits.
    EXPECT_TRUE(holds_in_order(lines, R"(%S -> GRX_dimension_system ( 9.9999999999999995e-07 10000 %* )
%S -> GRX_set_option ( GRX_OP_STATUS_410 )
%S -> GRX_set_option ( GRX_OP_STATUS_410 )
%S -> GRX_journal_by_name ( 1 0 )
%S -> GRX_journal_by_name ( 1 0 )
%S -> GRX_add_g ( %A )
    GRX_g_identify ( %A )
    GRX_g_identify ( %A ) : GRX_POINT
    GRX_point_point ( %* %A )
    GRX_point_point ( &( 0 0 ) %A )
%S -> GRX_add_g ( %A ) : %a
    GRX_line_direction ( &( 1 0 ) %L )
%S -> GRX_fix ( %a )
    GRX_g_status ( G_UNKNOWN G_FIXED %A )
        %S -> GRX_status_g ( %a )
        %S -> GRX_status_g ( %a ) : G_FIXED
    GRX_g_status ( G_UNKNOWN G_FIXED %A )
    GRX_new_underdefined_status ( 0 0 %A )
%S -> GRX_fix ( %a )
%S -> GRX_add_d ( %AB %a %b )
    GRX_dimension_type ( %AB ) : GRX_DISTANCE
    GRX_dimension_value ( %AB ) : 10
    GRX_directed_distance ( %AB %* %* )
    # No function registered - using default.
    GRX_directed_distance ( %AB %* %* ) : GRX_NOT_DIRECTED
%S -> GRX_add_d ( %AB %a %b ) : %ab
%S -> GRX_evaluate ( 0 NULL GRX_STANDARD_SOLVE )
    GRX_g_status ( G_UNKNOWN G_WELL_DEFINED %B )
    GRX_g_status ( G_UNKNOWN G_WELL_DEFINED %C )
    GRX_d_status ( D_UNKNOWN D_SOLVED %AC )
    GRX_d_status ( D_UNKNOWN D_SOLVED %AB )
    GRX_d_status ( D_UNKNOWN D_SOLVED %BC )
    GRX_d_status ( D_UNKNOWN D_SOLVED %BL )
%S -> GRX_evaluate ( 0 NULL GRX_STANDARD_SOLVE ) : GRX_FULL_EVAL
%S -> GRX_changed_d ( %ac CHANGED_UNTIL_RE_EVALUATE )
    GRX_d_status ( D_SOLVED D_UNKNOWN %AC )
%S -> GRX_re_evaluate ( 0 NULL TRUE GRX_STANDARD_SOLVE ) : GRX_FULLY_INCREMENTAL_EVAL)"));
    EXPECT_TRUE(
        lines[2].starts_with(R"(%S -> GRX_register_frustum_functions0 ( { { "g_identify" %* } { "point_p)"));
    EXPECT_NE(lines[2].find(R"({ "dimension_value" %* } { "directed_distance" NULL })"), std::string::npos);
    // One brace opens the table, which leaves 67 for what it holds.
    EXPECT_EQ(std::ranges::count(lines[2], '{'), 68);
    EXPECT_EQ(lines[3], lines[2] + " : TRUE");
    EXPECT_EQ(lines.back(), "%S -> GRX_journal_by_name ( 0 0 )");
    // Stopping the journal is itself written with its return before the file is left, so no call
    // stays open.
    EXPECT_EQ(unpaired_calls(journal_lines("t.jou")), text_lines());

    // Started again, the file is continued.
    const std::string before = contents("t.jou");
    engine.journal_by_name("t.jou", JOURNAL_ON, 0);
    EXPECT_TRUE(contents("t.jou").starts_with(before));
    // Searching from the old length on shows that the header was not written a second time.
    EXPECT_EQ(contents("t.jou").find("# GRX2 version 433l\n", before.size()), std::string::npos);
}

TEST_F(journal, shows_outputs_only_where_they_were_written) {
    sketch drawing;
    draw_triangle(drawing);
    dimension_system &engine = drawing.engine();
    geometry &c = drawing.geometries()[3];
    engine.journal_by_name("t.jou", JOURNAL_ON, 0);

    g_node *nodes[8];
    double point[2], matrix[9], offset = 0;
    int freedoms = 0;
    // Both ends of AB fit into 8 places. With room for 1 in the next call only A is written,
    // though the count returned is still 2, so the journal must list no more than the capacity.
    engine.get_g_of_d(drawing.dimensions()[1].handle, 8, nodes, nullptr);
    engine.get_g_of_d(drawing.dimensions()[1].handle, 1, nodes, nullptr);
    engine.get_g_of_r(nullptr, nodes, nullptr);
    engine.help_point(c.handle, nullptr, point);
    engine.enquire_transform(c.handle, matrix, &offset, nullptr, &offset);
    engine.constraint_balance(&freedoms, nullptr, nullptr);
    // Two geometries are announced without a list, and 9 is no mode that the engine accepts. Both
    // arguments are marked as errors, and nothing is evaluated.
    engine.evaluate(2, nullptr, static_cast<solve_mode>(9));
    drawing.drag(c, motion({1, 2}), GRX_DT_TRANSLATION);

    // Joined into one text, because the expected help_point piece spans a call and its return.
    std::string text;
    for (const std::string &line : without_numbers(journal_lines("t.jou")))
        text += line + '\n';
    for (const char *expected :
         {"GRX_get_g_of_d ( %ab 8 [ %a %b ] NULL ) : 2", "GRX_get_g_of_d ( %ab 1 [ %a ] NULL ) : 2",
          "GRX_get_g_of_r ( NULL %* NULL ) : 0",
          "GRX_help_point ( %c NULL %* )\n%S -> GRX_help_point ( %c NULL %* )",
          " 1 0 ] [ 0 0 1 ] ] &1 NULL ) : 0", "GRX_constraint_balance ( &4 NULL NULL )",
          "GRX_evaluate ( 2 ERROR-> NULL ERROR-> 9 ) : GRX_NOT_EVAL",
          "GRX_dynamic_evaluateg ( 1 [ %c ] [ [ [ 1 ",
          "[ GRX_DT_TRANSLATION ] &GRX_DRAG_SUCCEEDED GRX_DRAG_POSSIBLE"})
        EXPECT_NE(text.find(expected), std::string::npos) << expected;
}

TEST_F(journal, takes_the_snapshots_that_its_flags_ask_for) {
    // Flag 2 brackets evaluations and moves, and 8 takes a snapshot when the journal starts. In
    // 12, which is 8 + 4, re-evaluations and drags are bracketed as well. The markers must match
    // exactly and in order, so a superfluous snapshot fails too.
    const struct {
        int flags;
        text_lines markers;
    } cases[] = {{1, {}},
                 {2, {"start_eval", "end_eval", "start_move_eval", "end_move_eval"}},
                 {8, {"start_journal"}},
                 {12,
                  {"start_journal", "start_eval", "end_eval", "start_re_eval", "end_re_eval",
                   "start_dyn_eval", "end_dyn_eval", "start_move_eval", "end_move_eval"}}};
    for (const auto &test : cases) {
        const std::string file = std::to_string(test.flags) + ".jou";
        sketch drawing;
        draw_triangle(drawing);
        // Started after drawing, so the file must first state what is already there: A, L, B and
        // C, and the dimensions BL, AB, AC and BC.
        drawing.engine().journal_by_name(file.c_str(), test.flags, 0);
        drawing.engine().evaluate();
        drawing.engine().re_evaluate();
        drawing.drag(drawing.geometries()[3], motion({1, 0}));
        drawing.move(drawing.geometries()[3], motion({1, 0}));
        EXPECT_EQ(snapshots_in(journal_lines(file)), test.markers) << test.flags;
        EXPECT_NE(contents(file).find(
                      "# The initial state of this GRX is non-empty. \n# Number of geometry nodes: 4\n"
                      "# Number of dimension nodes: 4\n# Number of radius nodes: 0\n"
                      "# Number of equation nodes: 0\n"),
                  std::string::npos);
    }
    EXPECT_NE(contents("8.jou").find("# end of data \n#XMIT END\n\n"), std::string::npos);
}

TEST_F(journal, is_shared_by_the_instances_that_start_it_by_name) {
    sketch first;
    auto second = std::make_unique<sketch>();
    draw_triangle(first);
    name(second->engine(), nullptr, "T");
    EXPECT_EQ(first.engine().journal_by_name("t.jou", 1, 0), 1);
    EXPECT_EQ(first.engine().journal_by_name("t.jou", 3, 0), 1);
    // Succeeds, but joins the open t.jou instead of creating a file of its own. The other two ways
    // to start a journal are refused meanwhile.
    EXPECT_EQ(second->engine().journal_by_name("u.jou", 1, 0), 1);
    EXPECT_FALSE(std::filesystem::exists("u.jou"));
    EXPECT_EQ(first.engine().journal("v.jou"), 0);
    EXPECT_EQ(first.engine().journal_by_ptr(stderr, 1, 0), 0);

    // A call of T inside a callback of S, hence the indentation of eight blanks in the shared
    // file. The action uses `second`, so `first` must not be evaluated after the reset below.
    on_status(first, [&](geometry &) { second->engine().last_evaluation_type(); });
    first.engine().evaluate();
    // Only `first` leaves here. The file stays open for `second`, whose deletion is still
    // recorded.
    first.engine().journal_by_name(nullptr, 0, 0);
    second.reset();
    EXPECT_TRUE(
        holds_in_order(without_numbers(journal_lines("t.jou")),
                       "        %T -> GRX_last_evaluation_type ( ) : GRX_NOT_EVAL\n"
                       "%T -> GRX_delete_dimension_system ( )\n%T -> GRX_delete_dimension_system ( )"));

    // The last to go has closed the file, so another name opens another.
    EXPECT_EQ(first.engine().journal_by_name("u.jou", 1, 0), 1);
    EXPECT_TRUE(std::filesystem::exists("u.jou"));
}

TEST_F(journal, is_toggled_under_any_name) {
    sketch drawing;
    dimension_system &engine = name(drawing.engine(), nullptr, "S");
    EXPECT_EQ(engine.journal(nullptr), 0);
    EXPECT_EQ(engine.journal("no folder/t.jou"), 0);
    EXPECT_EQ(engine.journal("grx.jou"), 1);
    const std::string odd = "C:\\tmp\\a \"b\" it's?\n\t" + std::string(200, 'n') + '\\';
    // While a journal is on, the name does not matter: the call turns it off and returns 0, and
    // the name only shows up as an argument.
    EXPECT_EQ(engine.journal(odd.c_str()), 0);

    // Backslash, quotes, question mark, newline and tab are escaped as in a C string. Turning the
    // journal off also writes a closing deletion line, although the engine lives on.
    EXPECT_TRUE(holds_in_order(without_numbers(journal_lines("grx.jou")),
                               "%S -> GRX_journal ( )\n%S -> GRX_journal ( ) : TRUE\n"
                               "%S -> GRX_journal2 ( \"C:\\\\tmp\\\\a \\\"b\\\" it\\'s\\?\\n\\t" +
                                   std::string(200, 'n') +
                                   "\\\\\" ) : FALSE\n%S -> GRX_delete_dimension_system0 ( )"));
    const text_lines physical = lines_of(contents("grx.jou"));
    EXPECT_TRUE(std::ranges::all_of(physical, [](const std::string &line) { return line.size() <= 79; }));
    // A full line is 78 characters and the backslash that marks the cut, 79 in all. The 200
    // letters appear in the call and again in its return.
    EXPECT_GE(std::ranges::count(physical, std::string(78, 'n') + '\\'), 2);
}

TEST_F(journal, survives_being_stopped_and_started_inside_a_callback) {
    // Declared before the sketch, so it is destroyed after the engine that writes to it.
    const owned_file file(std::fopen("own.jou", "w"));
    sketch drawing;
    draw_triangle(drawing);
    dimension_system &engine = drawing.engine();
    engine.journal_by_ptr(file.get(), JOURNAL_SNAPSHOTS, 0);
    // The journal is replaced while the evaluation and this very callback are still open in it, so
    // their returns meet another journal than their calls did.
    on_status(drawing, [&](geometry &) {
        engine.journal_by_ptr(nullptr, 0, 0);
        engine.journal_by_ptr(file.get(), JOURNAL_START_SNAPSHOT, 0);
    });
    engine.evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_EQ(drawing.breach_after_solve(), "");
    engine.reset(false);
    // The file is still open here, so the last line is found only if it has already been flushed.
    EXPECT_EQ(without_numbers(journal_lines("own.jou")).back(), "%S -> GRX_reset ( FALSE )");
}

TEST_F(journal, leaves_the_calls_open_that_an_exception_passes) {
    sketch drawing;
    draw_triangle(drawing);
    on_status(drawing, [](geometry &) { throw std::runtime_error("from the application"); });
    drawing.engine().journal_by_name("t.jou", JOURNAL_ON, 0);
    EXPECT_THROW(drawing.engine().evaluate(), std::runtime_error);
    // Must appear without indentation at the end, which shows that the depth went back to zero
    // although two calls never returned.
    drawing.engine().reset(true);

    // B is the first geometry to be reported, so the exception passes its status callback and then
    // the evaluation around it.
    EXPECT_EQ(without_numbers(unpaired_calls(journal_lines("t.jou"))),
              (text_lines{"%S -> GRX_evaluate ( 0 NULL GRX_STANDARD_SOLVE )",
                          "    GRX_g_status ( G_UNKNOWN G_WELL_DEFINED %B )"}));
    EXPECT_EQ(without_numbers(journal_lines("t.jou")).back(), "%S -> GRX_reset ( TRUE )");
}

TEST_F(journal, that_cannot_be_written_does_not_disturb_the_solve) {
    // A folder of this name keeps a file of the same name from being created, so even the journal
    // that can be written ends up without snapshots.
    std::filesystem::create_directory("grx_temp.xmt");
    // A missing folder, an empty name, a Linux device on which each write fails for lack of space,
    // and an ordinary file. The result of starting is not checked, since the device can be opened
    // and fails only later.
    for (const char *file : {"no folder/t.jou", "", "/dev/full", "t.jou"}) {
        sketch drawing;
        draw_triangle(drawing);
        drawing.engine().journal_by_name(file, JOURNAL_SNAPSHOTS, 0);
        drawing.engine().evaluate();
        EXPECT_TRUE(drawing.is_solved()) << file;
    }
    EXPECT_EQ(snapshots_in(journal_lines("t.jou")), text_lines());
    EXPECT_EQ(unpaired_calls(journal_lines("t.jou")), text_lines());
}

TEST_F(journal, writes_a_decimal_point_in_every_locale) {
    // The second name is tried only when the first is not installed; setlocale returns null then
    // and changes nothing.
    if (!std::setlocale(LC_NUMERIC, "de_DE.UTF-8") && !std::setlocale(LC_NUMERIC, "German"))
        GTEST_SKIP() << "no locale with a decimal comma is installed";
    sketch drawing;
    drawing.engine().journal_by_name("t.jou", JOURNAL_SNAPSHOTS, 0);
    drawing.point({0.5, 1.25});
    drawing.engine().evaluate();
    // The locale belongs to the whole process, so it is put back before the checks.
    std::setlocale(LC_NUMERIC, "C");
    // The first text comes from a recorded call and the second from a snapshot, which are both to
    // be free of decimal commas.
    EXPECT_NE(contents("t.jou").find("&( 0.5 1.25 )"), std::string::npos);
    EXPECT_NE(contents("t.jou").find("FVALUE 0.5 1.25 "), std::string::npos);
}

TEST_F(journal, changes_no_result_of_any_sketch_file) {
    int files = 0;
    for (const auto &entry :
         std::filesystem::recursive_directory_iterator(project_folder / "tests/sketches")) {
        if (entry.path().extension() != ".sketch")
            continue;
        // Gives the printed results, or the reason for a failure, so a sketch that fails must fail
        // in the same way with and without a journal.
        const auto printed = [&](int flags) {
            std::ifstream text(entry.path());
            std::ostringstream results;
            sketch_runner runner(text, &results);
            // Starts the journal as soon as the runner has created a sketch, before the file's
            // commands fill it.
            runner.on_creation = [flags](sketch &drawing) {
                drawing.engine().journal_by_name("t.jou", flags, 3);
            };
            const std::optional<sketch_failure> failure = runner.run_and_close();
            return failure ? failure->reason : results.str();
        };
        EXPECT_EQ(printed(JOURNAL_SNAPSHOTS_ALWAYS), printed(0)) << entry.path();
        // Reading a journal back is done for each eighth file only.
        if (++files % 8 == 0) {
            EXPECT_EQ(unpaired_calls(journal_lines("t.jou")), text_lines()) << entry.path();
        }
        // A journal started again under the same name continues its file, so without this the next
        // sketch would be added to this one.
        std::filesystem::remove("t.jou");
    }
    // Without it, a folder that holds no sketch files would let the test pass with nothing
    // compared.
    EXPECT_GT(files, 0);
}

} // namespace
} // namespace sketch_solver::test
