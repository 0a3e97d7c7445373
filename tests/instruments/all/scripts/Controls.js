// One control of each type. A button stands in Notes.js, the tiles in Panels.js.

place (Content.addAudioWaveform ("AudioFile", 0, 0));
place (Content.addComboBox ("Menu", 0, 0));
place (Content.addImage ("Image", 0, 0));
place (Content.addKnob ("Knob", 0, 0));
place (Content.addLabel ("Label", 0, 0));
place (Content.addPanel ("Panel", 0, 0));
place (Content.addSliderPack ("Sliders", 0, 0));
place (Content.addTable ("Table", 0, 0));
place (Content.addViewport ("List", 0, 0));
