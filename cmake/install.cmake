# The program, its icon, and the entry by which desktops find it and open talvena-hub: links with it.
include(GNUInstallDirs)
install(TARGETS talvena-hub)
install(FILES desktop/talvena-hub.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications)
install(FILES desktop/talvena-hub.svg DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/scalable/apps)
# The licences of the npm packages in the page, collected by its build.
install(FILES ui/dist/THIRD-PARTY-NOTICES.md DESTINATION ${CMAKE_INSTALL_DOCDIR})

# Desktops read who opens a link from an index of these entries. Packages (DESTDIR) leave that to their own tools.
install(CODE [[
  if(NOT DEFINED ENV{DESTDIR})
    find_program(indexer update-desktop-database)
    if(indexer)
      execute_process(COMMAND ${indexer} ${CMAKE_INSTALL_PREFIX}/share/applications)
    else()
      message(WARNING "Without update-desktop-database (package desktop-file-utils) desktops won't open talvena-hub: links.")
    endif()
  endif()
]])
