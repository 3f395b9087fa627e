// The entry point of the Windows DLL. The runtime has run the static initialisers before it is called.

#if defined(_WIN32) && defined(SKETCH_SOLVER_SHARED)

#include <windows.h>

extern "C" BOOL WINAPI DllMain(HINSTANCE library, DWORD reason, LPVOID) {
    // The library keeps nothing for a thread. The call fails where the runtime does, which is harmless.
    if (reason == DLL_PROCESS_ATTACH)
        DisableThreadLibraryCalls(library);
    return TRUE;
}

#endif
