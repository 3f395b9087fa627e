/*
 * Takes and returns thousands of blocks of mixed sizes and checks that held blocks keep their
 * bytes, start at multiples of 64 and leave the pool idle once all are returned. Each block is
 * filled with its mark, so an overlapping write shows up as a foreign byte.
 */
#include "engine/base/block_pool.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace sketch_solver {
namespace {

struct held_block {
    void *memory;
    std::size_t size;
    unsigned char mark;

    bool is_intact() const {
        const auto *bytes = static_cast<const unsigned char *>(memory);
        return std::all_of(bytes, bytes + size, [this](unsigned char byte) { return byte == mark; });
    }
};

TEST(block_pool, blocks_in_use_never_overlap) {
    block_pool pool;
    std::vector<held_block> held;
    const auto take = [&](std::size_t size) {
        // The mark wraps round after 255, but blocks taken one after another still differ.
        held.push_back({pool.allocate(size), size, static_cast<unsigned char>(held.size() + 1)});
        std::memset(held.back().memory, held.back().mark, size);
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(held.back().memory) % 64, 0u);
    };
    for (int round = 0; round < 3; ++round) {
        for (int i = 0; i < 3000; ++i)
            take(std::size_t(40 + 97 * (i % 9)));
        // Returning every second block leaves gaps between held ones for the next round to fill.
        for (std::size_t i = 0; i < held.size(); i += 2) {
            EXPECT_TRUE(held[i].is_intact());
            pool.deallocate(held[i].memory, held[i].size);
            // Sizes run from 40 to 816, so zero can flag a returned block.
            held[i].size = 0;
        }
        std::erase_if(held, [](const held_block &block) { return block.size == 0; });
    }
    EXPECT_TRUE(std::ranges::all_of(held, &held_block::is_intact));
    for (const held_block &block : held)
        pool.deallocate(block.memory, block.size);
    EXPECT_TRUE(pool.is_idle());
}

} // namespace
} // namespace sketch_solver
