# Flags for every target, the linker, and the compiler cache.

find_program(QORV_CCACHE ccache)
if(QORV_CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  # Precompiled headers are only cached when time stamps do not count.
  set(CMAKE_CXX_COMPILER_LAUNCHER
      ${CMAKE_COMMAND} -E env CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${QORV_CCACHE})
endif()

add_compile_options(
  -Wall -Wextra -Werror
  -Werror=missing-designated-field-initializers -Werror=reorder-init-list
  -Wno-missing-field-initializers -Wno-unused-parameter
  -U__DEPRECATED  # std::stable_sort of libstdc++ 12 calls what it marks as deprecated itself
  "SHELL:-Xclang -fno-pch-timestamp")
add_compile_definitions(QT_NO_KEYWORDS QT_NO_CAST_TO_ASCII)
add_link_options(-fuse-ld=mold -Wl,--as-needed)

if(QORV_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-omit-frame-pointer -fno-sanitize=vptr)
  add_link_options(-fsanitize=address,undefined)
endif()
