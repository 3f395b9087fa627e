#pragma once

#include <cstddef>
#include <memory_resource>
#include <new>

namespace sketch_solver {

/// Gives the objects of one family of classes memory of their own. An evaluation makes dozens of passes, each
/// over all nodes of one kind. Once a sketch outgrows the cache these run at the speed of memory, which is
/// several times higher when the nodes lie side by side than when the general heap has interleaved them.
template <class Family>
class pooled {
#ifndef __SANITIZE_ADDRESS__ // The sanitizer can only watch objects that come from the heap one by one.
public:
    static void *operator new(std::size_t size) {
        if (!pool_)
            pool_ = new std::pmr::unsynchronized_pool_resource(limits, std::pmr::new_delete_resource());
        void *memory = pool_->allocate(size);
        ++live_;
        return memory;
    }

    static void operator delete(void *memory, std::size_t size) {
        pool_->deallocate(memory, size);
        if (--live_ == 0) {
            delete pool_;
            pool_ = nullptr;
        }
    }

private:
    /// Chunks that went on doubling would leave up to half of the memory unused.
    static constexpr std::pmr::pool_options limits{.max_blocks_per_chunk = 1024,
                                                   .largest_required_pool_block = 0};

    // Lives as long as its objects do, which may be longer than any static object.
    static inline std::pmr::unsynchronized_pool_resource *pool_ = nullptr;
    static inline std::size_t live_ = 0;
#endif
};

} // namespace sketch_solver
