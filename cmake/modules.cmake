# What every program and shared object that uses the platform layer is made with, inside this
# project and outside it.

# vantrel_module(target): makes the target a module that the platform layer knows.
function(vantrel_module target)
    target_link_libraries(${target} PRIVATE VANRTL::platform)
endfunction()
