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

    /// To be called before every hand-over. For an undo, answers the numbers to go back to and keeps
    /// `present` in their place, for the undo that takes this one back.
    std::optional<Numbers> exchange(hand_over occasion, const Numbers &present) {
        if (is_undo(occasion))
            return std::exchange(occasion == hand_over::undo_to_initial ? initial_ : previous_, present);
        if (occasion == hand_over::first_solution)
            initial_ = present;
        previous_ = present;
        return std::nullopt;
    }

private:
    Numbers initial_;
    Numbers previous_;
};

} // namespace sketch_solver
