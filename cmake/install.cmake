include(GNUInstallDirs)
install(TARGETS qorvel RUNTIME DESTINATION ${CMAKE_INSTALL_BINDIR})
install(FILES ${CMAKE_SOURCE_DIR}/Qorv/qorvel.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications)
