// Controls that change notes and a module.

const var octave = place (Content.addButton ("Octave", 0, 0));
const var level = place (Content.addButton ("Level", 0, 0));

inline function transpose()
{
    if (octave.getValue())
        Message.setTransposeAmount (12);
}

inline function setLevel (component, value)
{
    Synth.setAttribute (0, value > 0.5 ? 1.0 : 0.8);
}

level.setControlCallback (setLevel);
