# Runs when the plug-in of an instrument was built: gives it the name that product.json says, in the folder VST3 of its PLACE, to which the link
# "plugin" there leads. Hosts that play the former one keep it. Who moves it elsewhere leaves a link to nothing: then the build makes it again.
cmake_path (GET BINARY PARENT_PATH built)
cmake_path (GET built FILENAME architecture)
file (READ ${PLACE}/resources/name name)
set (plugin "${PLACE}/VST3/${name}.vst3")

file (REMOVE_RECURSE ${PLACE}/VST3)
file (MAKE_DIRECTORY "${plugin}/Contents/${architecture}")
file (CREATE_LINK ${BINARY} "${plugin}/Contents/${architecture}/${name}.so" COPY_ON_ERROR)
file (COPY ${built}/../Resources DESTINATION "${plugin}/Contents")
file (CREATE_LINK "VST3/${name}.vst3" ${PLACE}/plugin SYMBOLIC)
