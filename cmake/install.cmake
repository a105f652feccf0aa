include(GNUInstallDirs)
install(TARGETS qorvel RUNTIME DESTINATION ${CMAKE_INSTALL_BINDIR})
install(TARGETS gitwaits LIBRARY DESTINATION lib/qorvel)       # where git/Command.cpp looks, seen from the program
install(FILES Qorv/qorvel.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications)
install(FILES resources/qorvel.svg DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/scalable/apps)
if(TARGET qorvel-html2pdf)
  install(TARGETS qorvel-html2pdf RUNTIME DESTINATION ${CMAKE_INSTALL_BINDIR})
endif()

# Until this list is made anew, addresses such as qorvel://main lead nowhere. A package does that where it is installed.
install(CODE [[
  find_program(update_desktop_database update-desktop-database)
  if(update_desktop_database AND "$ENV{DESTDIR}" STREQUAL "")
    execute_process(COMMAND ${update_desktop_database} ${CMAKE_INSTALL_PREFIX}/share/applications)
  endif()
]])
