// Controls that change notes and a module.

const var octave = place (Content.addButton ("Octave", 0, 0));
const var quiet = place (Content.addButton ("Quiet", 0, 0));

inline function transpose()
{
    if (octave.getValue())
        Message.setTransposeAmount (12);
}

inline function setQuiet (component, value)
{
    Synth.setAttribute (0, value ? 0.5 : 1.0);
}

quiet.setControlCallback (setQuiet);
