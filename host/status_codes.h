#pragma once

#include <cstdint>

/// The result of an operation: 32 bits wide everywhere, negative for a failure. Windows has the same names.
#if defined(_WIN32)
using HRESULT = long;
#else
using HRESULT = std::int32_t;
#endif

#if !defined(S_OK)
inline constexpr HRESULT S_OK = 0;
/// No failure, but no clean result either: nothing to do, nothing found, a value beyond its usual range.
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_NOTIMPL = static_cast<HRESULT>(0x80004001U);
inline constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005U);
inline constexpr HRESULT E_UNEXPECTED = static_cast<HRESULT>(0x8000FFFFU);
inline constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000EU);
inline constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057U);
#endif

#if !defined(FAILED)
constexpr bool FAILED(HRESULT status) { return status < 0; }
constexpr bool SUCCEEDED(HRESULT status) { return status >= 0; }
#endif
