# The files that `entries` names go into the program, to be loaded with Q_INIT_RESOURCE(name).
function(embed target name entries)
  set(qrc ${CMAKE_BINARY_DIR}/${name}.qrc)
  file(CONFIGURE OUTPUT ${qrc} CONTENT "<RCC><qresource>\n${entries}</qresource></RCC>\n" @ONLY)
  add_custom_command(
    OUTPUT ${name}.cpp
    COMMAND Qt6::rcc --name ${name} --output ${name}.cpp ${qrc}
    DEPENDS ${qrc} ${ARGN}
    VERBATIM)
  target_sources(${target} PRIVATE ${CMAKE_BINARY_DIR}/${name}.cpp)
  set_source_files_properties(${CMAKE_BINARY_DIR}/${name}.cpp PROPERTIES SKIP_PRECOMPILE_HEADERS ON)
endfunction()

# Puts the symbols that resources/symbols.txt lists, and the application's icon, into the program.

set(symbol_list ${CMAKE_SOURCE_DIR}/resources/symbols.txt)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${symbol_list})
file(STRINGS ${symbol_list} symbol_lines REGEX "^[^#]")
string(REGEX MATCHALL "[^ ;]+" symbols "${symbol_lines}")

set(drawings ${CMAKE_SOURCE_DIR}/resources/qorvel.svg)
set(entries "<file alias=\"qorvel.svg\">${drawings}</file>\n")
foreach(symbol IN LISTS symbols)
  if(symbol MATCHES "^(.+)=(.+)$")
    set(name ${CMAKE_MATCH_1})
    set(drawing /usr/share/bootstrap-icons/svg/${CMAKE_MATCH_2}.svg)
  else()
    set(name ${symbol})
    set(drawing ${CMAKE_SOURCE_DIR}/resources/symbols/${symbol}.svg)
  endif()
  list(APPEND drawings ${drawing})
  string(APPEND entries "<file alias=\"symbols/${name}.svg\">${drawing}</file>\n")
endforeach()

embed(qorv_platform drawings "${entries}" ${drawings})

# The fonts of formulas, whose measures the typesetter has in its tables. Everything else is set in the system's.
file(GLOB fonts CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/resources/fonts/*.ttf)
set(entries "")
foreach(font IN LISTS fonts)
  cmake_path(GET font FILENAME name)
  string(APPEND entries "<file alias=\"fonts/${name}\">${font}</file>\n")
endforeach()
embed(qorv_platform fonts "${entries}" ${fonts})

# And the licences of others, for the window about the program.

file(GLOB licences CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/resources/licences/*.txt)
set(entries "")
foreach(licence IN LISTS licences)
  cmake_path(GET licence FILENAME name)
  string(APPEND entries "<file alias=\"licences/${name}\">${licence}</file>\n")
endforeach()
embed(qorv_app licences "${entries}" ${licences})
