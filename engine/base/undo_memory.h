#pragma once

#include <optional>
#include <utility>

namespace sketch_solver {

/// Why numbers are handed to the application.
enum class hand_over {
    first_solution, ///< of those that an undo to the initial solution takes back together
    further_solution,
    undo_to_previous,
    undo_to_initial,
};

constexpr bool is_undo(hand_over occasion) {
    return occasion == hand_over::undo_to_previous || occasion == hand_over::undo_to_initial;
}

/// The application's own numbers from before the solver changed them. Inverting the motions leads back only
/// to within rounding; these lead back exactly.
template <class Numbers>
class undo_memory {
public:
    explicit undo_memory(const Numbers &untouched) : initial_(untouched), previous_(untouched) {}

    /// A solution that has been undone is forgotten with the plan that led to it.
    void begin_plan() { is_undone_to_initial_ = false; }

    /// To be called before every hand-over. For an undo, answers the numbers to go back to and keeps
    /// `present` in their place, for the undo that takes this one back.
    std::optional<Numbers> exchange(hand_over occasion, const Numbers &present) {
        if (is_undo(occasion)) {
            const bool to_initial = occasion == hand_over::undo_to_initial;
            is_undone_to_initial_ = to_initial && !is_undone_to_initial_;
            return std::exchange(to_initial ? initial_ : previous_, present);
        }
        // The solution that was undone is still the one before this.
        const bool follows_undone = std::exchange(is_undone_to_initial_, false);
        previous_ = follows_undone ? initial_ : present;
        if (follows_undone || occasion == hand_over::first_solution)
            initial_ = present;
        return std::nullopt;
    }

private:
    Numbers initial_;
    Numbers previous_;
    bool is_undone_to_initial_ = false;
};

} // namespace sketch_solver
