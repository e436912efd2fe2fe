# The toolkit's modules, compiled once into a static library that everything links.
find_package(JUCE CONFIG REQUIRED)

add_library(toolkit STATIC)
target_sources(toolkit PRIVATE ${CMAKE_CURRENT_LIST_DIR}/Toolkit.cpp)
target_link_libraries(toolkit PRIVATE
  juce::juce_audio_basics juce::juce_audio_devices juce::juce_audio_formats juce::juce_audio_utils
  juce::juce_core juce::juce_cryptography juce::juce_data_structures juce::juce_events juce::juce_graphics
  juce::juce_gui_basics juce::juce_gui_extra juce::juce_opengl)
target_compile_options(toolkit PRIVATE -w)
set_source_files_properties(${JUCE_MODULES_DIR}/juce_core/juce_core.cpp PROPERTIES
  COMPILE_DEFINITIONS readdir=readdirForToolkit) # see core/Files.cpp
set_source_files_properties(${JUCE_MODULES_DIR}/juce_opengl/juce_opengl.cpp PROPERTIES
  COMPILE_DEFINITIONS glXSwapBuffers=glXSwapBuffersForToolkit) # see view3d/render/DisplayCheck.cpp

# How to compile against the modules, without linking them: the program's library holds them already.
add_library(toolkit_headers INTERFACE)
target_compile_definitions(toolkit_headers INTERFACE
  JUCE_WEB_BROWSER=0 JUCE_USE_CURL=1 JUCE_STANDALONE_APPLICATION=1 JUCE_MODAL_LOOPS_PERMITTED=1
  JUCE_DONT_DECLARE_PROJECTINFO=1 JUCE_DISPLAY_SPLASH_SCREEN=0 JUCE_REPORT_APP_USAGE=0
  $<TARGET_PROPERTY:toolkit,COMPILE_DEFINITIONS>)
target_include_directories(toolkit_headers SYSTEM INTERFACE $<TARGET_PROPERTY:toolkit,INCLUDE_DIRECTORIES>)
target_include_directories(toolkit_headers INTERFACE ${CMAKE_SOURCE_DIR})
target_compile_definitions(toolkit PRIVATE
  JUCE_WEB_BROWSER=0 JUCE_USE_CURL=1 JUCE_STANDALONE_APPLICATION=1 JUCE_MODAL_LOOPS_PERMITTED=1
  JUCE_DONT_DECLARE_PROJECTINFO=1 JUCE_DISPLAY_SPLASH_SCREEN=0 JUCE_REPORT_APP_USAGE=0)
target_link_libraries(toolkit INTERFACE toolkit_headers)

find_package(Threads REQUIRED)
target_link_libraries(toolkit INTERFACE
  curl crypt fontconfig jpeg png z FLAC vorbisfile vorbisenc vorbis ogg freetype asound X11 Xext Xinerama Xrandr GL dl Threads::Threads)

# The precompiled header of all own code.
add_library(pch STATIC ${CMAKE_CURRENT_LIST_DIR}/Pch.cpp)
target_link_libraries(pch PUBLIC toolkit)
target_precompile_headers(pch PRIVATE ${CMAKE_CURRENT_LIST_DIR}/Pch.h)
# The compiler cache knows it by this line instead of reading its 200 MB for each file.
file(SHA256 ${CMAKE_CURRENT_LIST_DIR}/Pch.h contents)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_CURRENT_LIST_DIR}/Pch.h)
file(WRITE ${CMAKE_BINARY_DIR}/CMakeFiles/pch.dir/cmake_pch.hxx.gch.sum "${contents} ${JUCE_VERSION}\n")

# Typefaces that the program carries with it, so that texts look and cut the same on every machine.
set(dejavu /usr/share/fonts/truetype/dejavu)
set(hack /usr/share/fonts/truetype/hack)
juce_add_binary_data(fonts HEADER_NAME EmbeddedFonts.h NAMESPACE EmbeddedFonts SOURCES
  ${dejavu}/DejaVuSans.ttf ${dejavu}/DejaVuSans-Bold.ttf
  ${dejavu}/DejaVuSansMono.ttf ${dejavu}/DejaVuSansMono-Bold.ttf
  ${dejavu}/DejaVuSansMono-Oblique.ttf ${dejavu}/DejaVuSansMono-BoldOblique.ttf
  ${hack}/Hack-Regular.ttf ${hack}/Hack-Bold.ttf)
