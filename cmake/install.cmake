include(GNUInstallDirs)
install(TARGETS qorvel RUNTIME DESTINATION ${CMAKE_INSTALL_BINDIR})
install(TARGETS gitwaits LIBRARY DESTINATION lib/qorvel)       # where git/Command.cpp looks, seen from the program
install(FILES resources/qorvel.svg DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/scalable/apps)
if(TARGET qorvel-html2pdf)
  install(TARGETS qorvel-html2pdf RUNTIME DESTINATION ${CMAKE_INSTALL_BINDIR})
endif()

# The menu's entry names the program's place: a desktop has ~/.local/bin on its PATH only if that was there at the login. The
# prefix is known when it is installed, not before.
install(CODE "set(entry \"${CMAKE_SOURCE_DIR}/Qorv/qorvel.desktop\")
  set(programs \"${CMAKE_INSTALL_BINDIR}\")
  set(applications \"${CMAKE_INSTALL_DATADIR}/applications\")")
install(CODE [[
  set(program ${CMAKE_INSTALL_PREFIX}/${programs}/qorvel)
  string(REPLACE "%" "%%" program "${program}")
  if(program MATCHES "[^-+%./A-Za-z0-9_]")
    set(program "\"${program}\"")
  endif()
  set(folder ${CMAKE_INSTALL_PREFIX}/${applications})
  configure_file(${entry} $ENV{DESTDIR}${folder}/qorvel.desktop @ONLY)
  message(STATUS "Installing: $ENV{DESTDIR}${folder}/qorvel.desktop")

  # Until this list is made anew, addresses such as qorvel://main lead nowhere. A package does that where it is installed.
  find_program(update_desktop_database update-desktop-database)
  if(update_desktop_database AND "$ENV{DESTDIR}" STREQUAL "")
    execute_process(COMMAND ${update_desktop_database} ${folder})
  endif()
]])
