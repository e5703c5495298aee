# Joins test files into one source, so that what they all instantiate is compiled once:
# cmake -D OUTPUT=... -D SOURCES=a.cpp,b.cpp -P Batch.cmake
# Every file has a namespace of its own there; what the files include comes first, outside of these.
string(REPLACE "," ";" sources "${SOURCES}")
set(includes)
set(bodies)
foreach(source IN LISTS sources)
    file(STRINGS ${source} found REGEX "^#include ")
    list(APPEND includes ${found})
    get_filename_component(name ${source} NAME_WE)
    string(APPEND bodies "namespace ${name}File {\n#include \"${source}\"\n}\n")
endforeach()
list(REMOVE_DUPLICATES includes)
list(JOIN includes "\n" includes)
file(WRITE ${OUTPUT} "${includes}\n${bodies}")
