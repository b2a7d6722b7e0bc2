# What every program and shared object that uses the platform layer is made with, inside this
# project and outside it.

# vantrel_module(target): makes the target a module that the platform layer knows. It comes after the
# target's other libraries, whose static objects belong to the module as well.
function(vantrel_module target)
    target_link_libraries(${target} PRIVATE VANRTL::startup VANRTL::platform)
    # Installed programs find the libraries in the folder "lib" beside their own, and shared objects
    # beside themselves.
    set_property(TARGET ${target} APPEND PROPERTY INSTALL_RPATH $ORIGIN $ORIGIN/../lib)
    set_property(TARGET ${target} PROPERTY VANTREL_MODULE TRUE)
    # Otherwise a shared object with a static object in an inline function would never be unloaded.
    target_compile_options(${target} PRIVATE $<$<CXX_COMPILER_ID:GNU>:-fno-gnu-unique>)
endfunction()

# vantrel_resources(target file.rc ...): gives the target the resources that the files describe. They
# may include the target's headers, for their constants, and know its definitions. Those of a static
# library are for the modules that it is linked into.
function(vantrel_resources target)
    list(TRANSFORM ARGN PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/ REGEX "^[^/]")
    set(object ${CMAKE_CURRENT_BINARY_DIR}/${target}.resources.o)
    set(folders $<TARGET_PROPERTY:VANRTL::platform,INTERFACE_INCLUDE_DIRECTORIES>
        $<TARGET_PROPERTY:${target},INCLUDE_DIRECTORIES>)
    set(definitions $<TARGET_PROPERTY:${target},COMPILE_DEFINITIONS>)
    add_custom_command(
        OUTPUT ${object}
        COMMAND ${CMAKE_COMMAND} -E env CXX=${CMAKE_CXX_COMPILER}
            $<TARGET_FILE:VANRTL::vantrel-rc> "$<$<BOOL:${folders}>:-I$<JOIN:${folders},;-I>>"
            "$<$<BOOL:${definitions}>:-D$<JOIN:${definitions},;-D>>"
            -M ${object}.d -o ${object} ${ARGN}
        DEPENDS ${ARGN} VANRTL::vantrel-rc
        DEPFILE ${object}.d
        COMMENT "Compiling the resources of ${target}"
        COMMAND_EXPAND_LISTS VERBATIM)
    target_sources(${target} PRIVATE ${object})
    get_target_property(type ${target} TYPE)
    if(type STREQUAL "STATIC_LIBRARY")
        # Nothing in the object is called, so the linker would leave it in the library.
        target_link_libraries(${target} INTERFACE $<BUILD_INTERFACE:${object}>)
    else()
        cmake_language(EVAL CODE "cmake_language(DEFER CALL vantrel_need_module ${target})")
    endif()
endfunction()

# Only modules that the layer knows have resources.
function(vantrel_need_module target)
    get_target_property(is_module ${target} VANTREL_MODULE)
    if(NOT is_module)
        message(FATAL_ERROR "${target} has resources, so it needs vantrel_module(${target}), too")
    endif()
endfunction()

# vantrel_types(target file.tlb): checks the type library of a program or shared object, and puts it
# beside that, where it is looked for.
function(vantrel_types target file)
    cmake_path(ABSOLUTE_PATH file)
    set(module $<TARGET_FILE_DIR:${target}>/$<TARGET_FILE_NAME:${target}>)
    set(done ${CMAKE_CURRENT_BINARY_DIR}/${target}.types)
    add_custom_command(
        OUTPUT ${done}
        COMMAND VANRTL::vantrel-rc -o $<PATH:REPLACE_EXTENSION,LAST_ONLY,${module},.tlb> ${file}
        COMMAND ${CMAKE_COMMAND} -E touch ${done}
        DEPENDS ${file} VANRTL::vantrel-rc
        COMMENT "Checking the types of ${target}"
        VERBATIM)
    target_sources(${target} PRIVATE ${done})
endfunction()
