# Cross-builds for 32-bit Windows with Debian's g++-mingw-w64-i686-posix.

set(CMAKE_SYSTEM_NAME Windows)
set(CMAKE_SYSTEM_PROCESSOR x86)
set(CMAKE_C_COMPILER i686-w64-mingw32-gcc-posix)
set(CMAKE_CXX_COMPILER i686-w64-mingw32-g++-posix)

# The same rounding as on every other platform: x87 keeps more digits in registers than in memory.
set(CMAKE_CXX_FLAGS_INIT "-msse2 -mfpmath=sse")
