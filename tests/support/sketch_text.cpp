// Writing a drawing down as a sketch file.

#include "tests/support/sketch_runner.h"

#include "tests/support/sketch_arguments.h"
#include "tests/support/sketch_curves.h"
#include "tests/support/sketch_patterns.h"
#include "tests/support/sketch_sets.h"
#include "tests/support/sketch_splines.h"
#include "tests/support/sketch_words.h"

#include <sstream>

namespace sketch_solver::test {

std::string dimension_text(const dimension &d, int digits) {
    // Has to return before the general form: `dimension_words` has no entry for this code, and
    // `word_for` requires one. It names two other dimensions before its geometry.
    if (d.type == GRX_EQUAL_PARAMETER)
        return d.name + ": equal_parameter " + d.meeting[0]->name + ' ' + d.meeting[1]->name + ' ' +
               d.ends[0]->name + '\n';
    std::ostringstream text;
    text << d.name << ": " << word_for(dimension_words, d.type);
    for (const geometry *end : d.ends)
        text << ' ' << end->name;
    if (d.type == GRX_PATTERNED)
        text << ' ' << d.multiplier;
    // The value is divided by its unit for the file. A dimension without a value ends after its
    // geometries.
    text << (d.has_value() ? text_of({d.value / unit_of(d)}, digits) : "") << '\n';
    // Help and direction are statements of their own, which refer to the dimension by name and so
    // follow the line that introduces it.
    for (const help_point &help : d.help)
        text << "help " << d.name << ' ' << help.on->name
             << text_of(takes_help_parameter(*help.on) ? std::vector{help.parameter}
                                                       : std::vector{help.point.x, help.point.y},
                        digits)
             << '\n';
    if (d.direction_line)
        text << (d.direction_kind == GRX_PARALLEL_TO_LINE ? "along " : "across ") << d.name << ' '
             << d.direction_line->name << '\n';
    else if (d.direction_kind == GRX_FIXED_DIRECTION)
        text << "along " << d.name << text_of({d.direction.x, d.direction.y}, digits) << '\n';
    return text.str();
}

// Writes names before their uses: plain geometries first, then sets with their members, patterns,
// and dimensions last. Erased entries are skipped throughout, and numbers are written with
// `exact_digits`.
std::string sketch_text(sketch &drawing) {
    std::ostringstream text;
    for (const geometry &g : drawing.geometries())
        if (!g.erased && !is_set(g) && !is_pattern(g))
            text << (g.kind == GRX_SPLINE
                         ? spline_statement(g)
                         : std::string(word_for(geometry_words, g.kind)) + ' ' + g.name +
                               (g.parent ? ' ' + g.parent->name : "") + text_of(g.numbers(), exact_digits))
                 << (g.closed ? " closed" : "")
                 << (g.fixed_at                      ? " fixed"
                     : drawing.status(g) == G_FROZEN ? " frozen"
                                                     : "")
                 << '\n';
    for (const geometry &set : drawing.geometries()) {
        if (set.erased || !is_set(set))
            continue;
        text << set_word(set) << ' ' << set.name;
        // Walks through the whole drawing and not through `set.members`, so that members appear in
        // the order of the drawing.
        for (const geometry &member : drawing.geometries())
            if (!member.erased && member.set == &set)
                text << ' ' << member.name;
        text << '\n';
        // The line of a set is a list of names, so its state follows as a separate `fix` or
        // `freeze` statement.
        if (set.fixed_at || drawing.status(set) == G_FROZEN)
            text << (set.fixed_at ? "fix " : "freeze ") << set.name << '\n';
    }

    for (const geometry &pattern : drawing.geometries())
        if (!pattern.erased && is_pattern(pattern))
            text << "pattern " << pattern.name << ' ' << pattern.defining->name << '\n';
    for (const dimension &d : drawing.dimensions())
        if (!d.erased)
            text << dimension_text(d, exact_digits);
    return text.str();
}

} // namespace sketch_solver::test
