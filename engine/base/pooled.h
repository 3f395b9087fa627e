#pragma once

#include "engine/base/block_pool.h"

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
            pool_ = new block_pool;
        return pool_->allocate(size);
    }

    static void operator delete(void *memory, std::size_t size) {
        pool_->deallocate(memory, size);
        if (pool_->is_idle()) {
            delete pool_;
            pool_ = nullptr;
        }
    }

private:
    // Lives as long as its objects do, which may be longer than any static object.
    static inline block_pool *pool_ = nullptr;
#endif
};

} // namespace sketch_solver
