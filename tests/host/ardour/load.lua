-- The knobs as the saved session has them.
AudioEngine:set_backend ("None (Dummy)", "", "")
AudioEngine:start (false)
local session = load_session (os.getenv ("SESSION"), "test")
sleep (1)

for route in session:get_routes ():iter () do
    local plugin = route:nth_plugin (0)

    if not plugin:isnil () then
        print (string.format ("Knobs: %.2f %.2f", ARDOUR.LuaAPI.get_processor_param (plugin, 0, false), ARDOUR.LuaAPI.get_processor_param (plugin, 6, false)))
    end
end

close_session ()
quit ()
