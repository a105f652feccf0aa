# Flags for every target, the linker, and the compiler cache.

find_program(QORV_CCACHE ccache)
if(QORV_CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  # Relative paths and no time stamps: two checkouts share what they compiled.
  set(CMAKE_CXX_COMPILER_LAUNCHER
      ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime CCACHE_PCH_EXTSUM=1 ${QORV_CCACHE})
endif()

add_compile_options(
  -Wall -Wextra -Werror
  -Werror=missing-designated-field-initializers -Werror=reorder-init-list
  -Wno-missing-field-initializers -Wno-unused-parameter
  "SHELL:-Xclang -fno-pch-timestamp" -ffile-prefix-map=${CMAKE_SOURCE_DIR}=.)
add_compile_definitions(QT_NO_KEYWORDS QT_NO_CAST_TO_ASCII)
add_link_options(-fuse-ld=mold)

if(QORV_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-omit-frame-pointer -fno-sanitize=vptr)
  add_link_options(-fsanitize=address,undefined)
endif()
