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

set(qrc ${CMAKE_BINARY_DIR}/drawings.qrc)
file(CONFIGURE OUTPUT ${qrc} CONTENT "<RCC><qresource>\n${entries}</qresource></RCC>\n" @ONLY)
add_custom_command(
  OUTPUT drawings.cpp
  COMMAND Qt6::rcc --name drawings --output drawings.cpp ${qrc}
  DEPENDS ${qrc} ${drawings}
  VERBATIM)
target_sources(qorv_platform PRIVATE ${CMAKE_BINARY_DIR}/drawings.cpp)
set_source_files_properties(${CMAKE_BINARY_DIR}/drawings.cpp PROPERTIES SKIP_PRECOMPILE_HEADERS ON)
