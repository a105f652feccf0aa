# Flags for every target, the linker, and the compiler cache.

find_program(QORV_CCACHE ccache)
if(QORV_CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  # Precompiled headers are only cached when time stamps do not count. By the preprocessed text alone the cache
  # would take two versions of a header that differ in comments for one, and hand out the precompiled header of the
  # other, which the compiler refuses. The namespace leaves such entries of older builds behind.
  set(CMAKE_CXX_COMPILER_LAUNCHER
      ${CMAKE_COMMAND} -E env CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
      CCACHE_DEPEND=1 CCACHE_NAMESPACE=qorvel-by-dependencies ${QORV_CCACHE})
endif()

# The next compiler's new warning must not stop somebody's first build.
option(QORV_STRICT "Take every warning for an error" "$ENV{CI}")

add_compile_options(
  -Wall -Wextra $<$<BOOL:${QORV_STRICT}>:-Werror>
  -Werror=missing-designated-field-initializers -Werror=reorder-init-list
  -Wno-missing-field-initializers
  -U__DEPRECATED  # std::stable_sort of libstdc++ 12 calls what it marks as deprecated itself
  "SHELL:-Xclang -fno-pch-timestamp")
# Some successors of what later Qt versions deprecate are newer than the oldest Qt that this builds with.
add_compile_definitions(QT_NO_KEYWORDS QT_NO_CAST_TO_ASCII QT_WARN_DEPRECATED_UP_TO=0x060400)
# Whoever works on the program hears of what Qt takes for impossible.
add_compile_definitions($<$<BOOL:${QORV_TESTS}>:QT_FORCE_ASSERTS>)
add_link_options(-fuse-ld=mold -Wl,--as-needed)

if(QORV_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-omit-frame-pointer -fno-sanitize=vptr)
  add_link_options(-fsanitize=address,undefined)
endif()
