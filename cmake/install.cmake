include(GNUInstallDirs)
install(TARGETS qorvel RUNTIME DESTINATION ${CMAKE_INSTALL_BINDIR})
install(FILES Qorv/qorvel.desktop Qorv/qorvel-folder.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications)
install(FILES resources/qorvel.svg DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/scalable/apps)
