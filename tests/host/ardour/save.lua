-- A session with the plug-in on a track, and two of its knobs turned.
AudioEngine:set_backend ("None (Dummy)", "", "")
local session = create_session (os.getenv ("SESSION"), "test", 48000)
AudioEngine:start (false)

local plugin = ARDOUR.LuaAPI.new_plugin (session, "Bellquist EP", ARDOUR.PluginType.VST3, "")
local tracks = session:new_audio_track (1, 2, nil, 1, "EP", ARDOUR.PresentationInfo.max_order, ARDOUR.TrackMode.Normal, true)

for track in tracks:iter () do
    track:add_processor_by_index (plugin, 0, nil, true)
end

sleep (1)
ARDOUR.LuaAPI.set_processor_param (plugin, 0, 0.9)
ARDOUR.LuaAPI.set_processor_param (plugin, 6, 0.66)
sleep (1)

print (string.format ("Knobs: %.2f %.2f", ARDOUR.LuaAPI.get_processor_param (plugin, 0, false), ARDOUR.LuaAPI.get_processor_param (plugin, 6, false)))
session:save_state ("", false, false, false, false, false)
close_session ()
quit ()
