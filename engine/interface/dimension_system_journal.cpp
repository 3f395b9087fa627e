// The entries that start and stop the journal, and the one that writes a transmit file.

#include "engine/interface/api_call.h"
#include "engine/interface/dimension_system.h"
#include "engine/interface/journal/journal_files.h"
#include "engine/interface/journal/sketch_census.h"
#include "engine/interface/journal/snapshots.h"
#include "engine/interface/journal/xmit_writer.h"

namespace sketch_solver {

namespace {

constexpr std::string_view default_journal_name = "grx.jou";

void no_work() {}

int normalised(int flags) {
    if (flags & JOURNAL_SNAPSHOTS_ALWAYS)
        flags |= JOURNAL_SNAPSHOTS;
    if (flags & (JOURNAL_SNAPSHOTS | JOURNAL_START_SNAPSHOT))
        flags |= JOURNAL_ON;
    return flags;
}

std::array<option_code, 8> codes_of(const option_record &options) {
    return {options.cache_frustum ? GRX_OP_CACHE_FRUSTUM_ON : GRX_OP_CACHE_FRUSTUM_OFF,
            options.analyse_unsolved ? GRX_OP_ANALYSE_UNSOLVED_ON : GRX_OP_ANALYSE_UNSOLVED_OFF,
            options.analyse_overdefined ? GRX_OP_ANALYSE_OVERDEFINED_ON : GRX_OP_ANALYSE_OVERDEFINED_OFF,
            options.solve_non_algebraic ? GRX_OP_SOLVE_NON_ALGEBRAIC_ON : GRX_OP_SOLVE_NON_ALGEBRAIC_OFF,
            options.poll_abort ? GRX_OP_ABORT_ON : GRX_OP_ABORT_OFF,
            options.allow_zero_radius ? GRX_OP_ALLOW_ZERO_RADIUS_ON : GRX_OP_ALLOW_ZERO_RADIUS_OFF,
            options.status_version,
            options.solve_like_433c ? GRX_OP_SOLVE_LIKE_433C : GRX_OP_DO_NOT_SOLVE_LIKE_433C};
}

/// A journal begins with the construction of its instance, and says what has been added unrecorded.
void write_initial_state(dimension_system_impl &impl, bool with_snapshot) {
    const resolution_context &context = impl.context;
    const void *application = context.application == impl.owner ? nullptr : context.application;
    operation(impl, "GRX_dimension_system", context.linear_resolution, impl.model_size, application)
        .run(no_work);

    const auto call = api_call::enquiry(impl);
    if (!call.admitted())
        return;
    const sketch_census census(impl);
    if (census.geometries.empty() && census.equations.empty())
        return;
    const auto count = [](const std::string &what, const auto &nodes) {
        return "# Number of " + what + " nodes: " + std::to_string(nodes.size()) + '\n';
    };
    context.journal->write_verbatim("# The initial state of this GRX is non-empty. \n" +
                                    count("geometry", census.geometries) +
                                    count("dimension", census.dimensions) + count("radius", census.radii) +
                                    count("equation", census.equations));
    if (with_snapshot)
        write_start_snapshot(impl, snapshot_occasion::journal_start);
}

/// The calls that would give a new instance the callbacks and options of this one.
void write_system_state(const dimension_system_impl &impl) {
    frustum_functions registered = impl.context.callbacks;
    set_default_frustum_functions(registered, false);
    operation(impl, "GRX_register_frustum_functions0", &registered).run([] { return true; });

    const std::array present = codes_of(impl.context.options), defaults = codes_of({});
    for (std::size_t slot = 0; slot < present.size(); ++slot)
        if (present[slot] != defaults[slot])
            operation(impl, "GRX_set_option", present[slot]).run(no_work);
}

/// `open` answers the writer on which to start; null when the journal cannot start.
template <class Open>
int switch_journal(dimension_system_impl &impl, const char *label, int flags, int samples, Open open) {
    impl.journal_flags = normalised(flags);
    impl.journal_samples = samples;
    const bool is_on = impl.journal_flags & JOURNAL_ON;
    if (is_on) {
        std::shared_ptr<journal_writer> writer = open();
        if (!writer)
            return 0;
        if (std::exchange(impl.context.journal, writer) != writer)
            write_initial_state(impl, impl.journal_flags & JOURNAL_START_SNAPSHOT);
    }
    write_system_state(impl);
    operation(impl, label, impl.journal_flags, samples).run(no_work);
    if (!is_on)
        impl.context.journal.reset();
    return is_on;
}

} // namespace

int dimension_system::journal_by_name(const char *file_name, int flags, int samples) {
    if (!choose_journal_method(journal_method::by_name))
        return 0;
    return switch_journal(*impl_, "GRX_journal_by_name", file_name ? flags : 0, samples,
                          [&] { return open_shared_journal(file_name); });
}

int dimension_system::journal_by_ptr(std::FILE *file, int flags, int samples) {
    if (!choose_journal_method(journal_method::by_pointer))
        return 0;
    return switch_journal(*impl_, "GRX_journal_by_ptr", file ? flags : 0, samples, [&] {
        auto writer = std::make_shared<journal_writer>(file);
        writer->write_header();
        return writer;
    });
}

int dimension_system::journal(const char *file_name) {
    if (!choose_journal_method(journal_method::toggle))
        return 0;
    const bool has_name = file_name && *file_name;
    const bool starts = !impl_->context.journal;
    if (starts) {
        if (!has_name || !(impl_->context.journal = open_shared_journal(file_name)))
            return 0;
        write_initial_state(*impl_, false);
    }

    write_system_state(*impl_);
    const auto answer = [starts] { return starts; };
    if (has_name && file_name != default_journal_name)
        operation(*impl_, "GRX_journal2", file_name).run(answer);
    else
        operation(*impl_, "GRX_journal").run(answer);

    if (!starts) {
        operation(*impl_, "GRX_delete_dimension_system0").run(no_work);
        impl_->context.journal.reset();
    }
    return starts;
}

bool dimension_system::debug_xmit(const char *file_name, int samples) const {
    return operation(*impl_, "GRX_debug_xmit", file_name, samples).run([&] {
        const auto call = api_call::enquiry(*impl_);
        return call.admitted() && file_name &&
               write_transmit_file(*impl_, file_name, samples, xmit_source::application);
    });
}

} // namespace sketch_solver
