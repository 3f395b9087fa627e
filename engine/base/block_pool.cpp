/*
 * Hands out blocks of whole cache lines, with a shelf for each line count that reuses freed blocks
 * before it cuts fresh ones from a chunk.
 */
#include "engine/base/block_pool.h"

#include <algorithm>
#include <new>

namespace sketch_solver {

void *block_pool::allocate(std::size_t size) {
    // 70 bytes take 2 lines.
    const std::size_t lines = lines_for(size);
    if (shelves_.size() <= lines)
        shelves_.resize(lines + 1);
    shelf &source = shelves_[lines];
    void *block = source.freed;
    if (block) {
        source.freed = source.freed->next;
    } else {
        if (source.fresh_blocks == 0)
            add_chunk(source, lines);
        block = source.fresh;
        source.fresh += lines;
        --source.fresh_blocks;
    }
    ++used_;
    return block;
}

void block_pool::deallocate(void *block, std::size_t size) {
    shelf &target = shelves_[lines_for(size)];
    // The link overwrites the block's own memory. `size` must equal that of the allocation, or the
    // block lands on a wrong shelf.
    target.freed = new (block) freed_block{target.freed};
    --used_;
}

void block_pool::add_chunk(shelf &filled, std::size_t lines) {
    // Chunks that went on doubling would leave up to half of the memory unused.
    constexpr std::size_t largest_chunk = 1024;
    chunks_.push_back(std::make_unique_for_overwrite<line[]>(filled.next_chunk * lines));
    filled.fresh = chunks_.back().get();
    filled.fresh_blocks = filled.next_chunk;
    // Chunks hold 8, 16, 32 and so on up to 1024 blocks.
    filled.next_chunk = std::min(2 * filled.next_chunk, largest_chunk);
}

} // namespace sketch_solver
