find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
include(GoogleTest)

set(XELTO_WARNINGS -Wall -Wextra)
if(CMAKE_CXX_COMPILER_VERSION VERSION_LESS 13) # a newer compiler may warn of more, and the program must still build
  list(APPEND XELTO_WARNINGS -Werror)
endif()

# xelto_folder(name): all sources below the folder, its tests and benchmarks apart, as one static library.
function(xelto_folder name)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${name}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "/(tests|bench)/")
  add_library(${name} STATIC ${sources})
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
  target_link_libraries(${name} PUBLIC toolkit fonts)
  target_compile_options(${name} PRIVATE ${XELTO_WARNINGS})
  target_precompile_headers(${name} REUSE_FROM pch)
  set_property(GLOBAL APPEND PROPERTY XELTO_FOLDERS ${name})
endfunction()

# The program itself: one shared library of all folders, and the launcher that loads it. Other programs see the functions of
# Api.h alone: no name of theirs replaces one inside.
function(xelto_library)
  set(api ${CMAKE_SOURCE_DIR}/automation/api/Api.h)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${api})
  file(READ ${api} header)
  string(REGEX MATCHALL "\n    [A-Za-z0-9_* ]+ \\(" functions "${header}")
  list(TRANSFORM functions REPLACE ".*[ *]([A-Za-z0-9_]+) \\(" "\\1")
  set(visible ${CMAKE_BINARY_DIR}/visible.map)
  file(CONFIGURE OUTPUT ${visible} CONTENT "{ global: ${functions}; local: *; };\n")

  get_property(folders GLOBAL PROPERTY XELTO_FOLDERS)
  add_library(libxelto SHARED)
  set_target_properties(libxelto PROPERTIES OUTPUT_NAME xelto LINKER_LANGUAGE CXX)
  foreach(folder IN LISTS folders)
    target_sources(libxelto PRIVATE $<TARGET_OBJECTS:${folder}>)
  endforeach()
  target_link_libraries(libxelto PRIVATE $<LINK_LIBRARY:WHOLE_ARCHIVE,toolkit> fonts ${ARGN})
  target_link_options(libxelto PRIVATE -Wl,--no-undefined -Wl,--version-script=${visible})
  set_target_properties(libxelto PROPERTIES LINK_DEPENDS ${visible})

  file(GLOB launcher CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/launcher/*.cpp)
  add_executable(xelto ${launcher})
  target_compile_options(xelto PRIVATE ${XELTO_WARNINGS})
  target_link_libraries(xelto PRIVATE dl)
  add_dependencies(xelto libxelto)
endfunction()

# xelto_tests(name FOLDER folder [WHOLE]): the tests below the folder in one executable, the benchmarks in another.
# Without WHOLE, only what the tests refer to is linked: so a part shows that it stands without the application.
# Suites whose name holds "RealTime" measure real time and run alone.
function(xelto_tests name)
  cmake_parse_arguments(ARG "WHOLE" "FOLDER" "" ${ARGN})
  file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${ARG_FOLDER}/*.cpp)
  set(benches ${tests})
  list(FILTER tests INCLUDE REGEX "/tests/")
  list(FILTER benches INCLUDE REGEX "/bench/")
  get_property(folders GLOBAL PROPERTY XELTO_FOLDERS)
  if(ARG_WHOLE)
    list(JOIN folders "," all)
    set(folders "$<LINK_LIBRARY:WHOLE_ARCHIVE,${all}>")
  endif()
  set(libs testsupport ${folders} toolkit)
  if(tests)
    add_executable(${name} ${tests} ${CMAKE_SOURCE_DIR}/testsupport/Watchdog.cpp)
    target_compile_options(${name} PRIVATE ${XELTO_WARNINGS} -Wno-dangling-else) # an assertion below a bare if
    target_precompile_headers(${name} REUSE_FROM pch)
    target_link_libraries(${name} PRIVATE ${libs} GTest::gmock GTest::gtest GTest::gtest_main)
    # Without a display the toolkit takes :0, which may be that of another test.
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
                         TEST_FILTER "-*RealTime*" PROPERTIES TIMEOUT 300 ENVIRONMENT DISPLAY=:none)
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
                         TEST_FILTER "*RealTime*" TEST_LIST ${name}_serial PROPERTIES RUN_SERIAL TRUE TIMEOUT 300 ENVIRONMENT DISPLAY=:none)
  endif()
  if(benches AND NOT XELTO_SANITIZE)
    string(REGEX REPLACE "_tests$" "_bench" bench ${name})
    add_executable(${bench} EXCLUDE_FROM_ALL ${benches})
    target_compile_options(${bench} PRIVATE ${XELTO_WARNINGS})
    target_precompile_headers(${bench} REUSE_FROM pch)
    target_link_libraries(${bench} PRIVATE ${libs} benchmark::benchmark benchmark::benchmark_main)
    set_property(GLOBAL APPEND PROPERTY XELTO_BENCHES ${bench})
  endif()
endfunction()

# What tests share: a display of their own, temporary folders.
file(GLOB support CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/testsupport/*.cpp)
list(FILTER support EXCLUDE REGEX "Watchdog") # part of each test program
add_library(testsupport STATIC ${support})
target_link_libraries(testsupport PUBLIC toolkit_headers)
target_compile_options(testsupport PRIVATE ${XELTO_WARNINGS})
target_precompile_headers(testsupport REUSE_FROM pch)
# Only one file knows where it lies, so that the compiler cache serves every checkout.
set_source_files_properties(${CMAKE_SOURCE_DIR}/testsupport/Paths.cpp PROPERTIES COMPILE_DEFINITIONS
  "XELTO_SOURCE_DIR=\"${CMAKE_SOURCE_DIR}\";XELTO_BINARY_DIR=\"${CMAKE_BINARY_DIR}\"")

# A motion controller in software, for trying the program without a machine.
add_executable(fake_controller EXCLUDE_FROM_ALL testsupport/fakecontroller/Main.cpp)
target_compile_options(fake_controller PRIVATE ${XELTO_WARNINGS})
target_precompile_headers(fake_controller REUSE_FROM pch)
target_link_libraries(fake_controller PRIVATE testsupport devices machine settings core toolkit)
