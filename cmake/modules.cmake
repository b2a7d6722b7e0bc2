# What every program and shared object that uses the platform layer is made with, inside this
# project and outside it.

# vantrel_module(target): makes the target a module that the platform layer knows.
function(vantrel_module target)
    target_link_libraries(${target} PRIVATE VANRTL::platform)
    # Last, so that the module's static objects are built before it starts.
    target_link_libraries(${target} PRIVATE $<TARGET_OBJECTS:VANRTL::startup>)
endfunction()
