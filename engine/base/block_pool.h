#pragma once

#include <cstddef>
#include <memory>
#include <vector>

namespace sketch_solver {

/// Memory for many small objects. Blocks of one size lie side by side, each on cache lines of its own, and
/// what is freed is reused first. The memory is given back when the pool dies.
class block_pool {
public:
    void *allocate(std::size_t size);
    void deallocate(void *block, std::size_t size);
    /// No block is in use.
    bool is_idle() const { return used_ == 0; }

private:
    static constexpr std::size_t cache_line = 64;
    struct alignas(cache_line) line {
        std::byte bytes[cache_line];
    };
    struct freed_block {
        freed_block *next;
    };
    /// The blocks of one size.
    struct shelf {
        freed_block *freed = nullptr;
        line *fresh = nullptr; ///< never used yet, as are all behind it in the newest chunk
        std::size_t fresh_blocks = 0;
        std::size_t next_chunk = 8; ///< in blocks
    };

    static std::size_t lines_for(std::size_t size) { return (size + cache_line - 1) / cache_line; }
    void add_chunk(shelf &filled, std::size_t lines);

    std::vector<shelf> shelves_; ///< by the number of lines in a block
    std::vector<std::unique_ptr<line[]>> chunks_;
    std::size_t used_ = 0;
};

} // namespace sketch_solver
