# One static library for each area of QorvKit, linked to the area below it. New files are found by themselves.

set(QORV_LIBRARIES Qt6::Core Qt6::Gui Qt6::GuiPrivate Qt6::Widgets Qt6::Svg Qt6::Network Qt6::DBus
                   ICU::uc ICU::i18n OpenSSL::Crypto Threads::Threads xcb)

add_library(qorv_headers STATIC ${CMAKE_SOURCE_DIR}/cmake/headers.cpp)
target_link_libraries(qorv_headers PUBLIC ${QORV_LIBRARIES})
target_include_directories(qorv_headers PUBLIC ${CMAKE_SOURCE_DIR}/QorvKit)
target_precompile_headers(qorv_headers PRIVATE ${CMAKE_SOURCE_DIR}/cmake/headers.h)

# What acts on a window is made of views, which are half of the work of compiling it. Its store stays out: a field more there
# would compile all of this anew.
add_library(qorv_window_headers STATIC ${CMAKE_SOURCE_DIR}/cmake/headers.cpp)
target_link_libraries(qorv_window_headers PUBLIC qorv_headers)
target_precompile_headers(qorv_window_headers PRIVATE ${CMAKE_SOURCE_DIR}/cmake/window-headers.h)

# An update of the system's packages changes their headers but leaves old time stamps on them, so that nobody would
# notice that a precompiled header is out of date. dpkg's lists of the packages' files do get new ones.
file(GLOB package_lists CONFIGURE_DEPENDS
     /var/lib/dpkg/info/qt6-base-dev*.list /var/lib/dpkg/info/libstdc++-*-dev*.list /var/lib/dpkg/info/libc6-dev*.list
     /var/lib/dpkg/info/linux-libc-dev*.list /var/lib/dpkg/info/libclang-common-*-dev*.list)
foreach(target qorv_headers qorv_window_headers)
  set_property(SOURCE ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.cxx
               PROPERTY OBJECT_DEPENDS ${package_lists})
endforeach()

function(qorv_compile_quickly target)
  if(target MATCHES "_(store|ui|app)$|-(store|ui|app)$|drive|gallery")
    target_precompile_headers(${target} REUSE_FROM qorv_window_headers)
  else()
    target_precompile_headers(${target} REUSE_FROM qorv_headers)
  endif()
endfunction()

set(below qorv_headers)
foreach(area IN LISTS QORV_AREAS)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/QorvKit/${area}/*.cpp)
  if(sources)
    add_library(qorv_${area} STATIC ${sources})
    target_link_libraries(qorv_${area} PUBLIC ${below})
    qorv_compile_quickly(qorv_${area})
  else()
    add_library(qorv_${area} INTERFACE)
    target_link_libraries(qorv_${area} INTERFACE ${below})
  endif()
  set(below qorv_${area})
endforeach()

set_property(SOURCE ${CMAKE_SOURCE_DIR}/QorvKit/app/AboutView.cpp ${CMAKE_SOURCE_DIR}/QorvKit/app/QorvelApp.cpp
                    ${CMAKE_SOURCE_DIR}/QorvKit/terminal/Shell.cpp
             PROPERTY COMPILE_DEFINITIONS QORV_VERSION="${PROJECT_VERSION}")

set(QORV_AVATAR_HOST "" CACHE STRING "Host that is asked for pictures of commit authors, by their e-mail addresses; empty: none")
set_property(SOURCE ${CMAKE_SOURCE_DIR}/QorvKit/ui/log/AuthorPictures.cpp PROPERTY COMPILE_DEFINITIONS QORV_AVATAR_HOST="${QORV_AVATAR_HOST}")

add_library(QorvKit INTERFACE)
target_link_libraries(QorvKit INTERFACE ${below})
